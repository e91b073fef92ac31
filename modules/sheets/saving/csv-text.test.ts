/*
 * Checks `plainText` with a decimal comma for numbers in various formats.
 */
import { expect, test } from 'vitest'
import { PLAIN_STYLE } from '../../../main/xlsx/contract'
import { plainText } from './csv-text'

test('amounts keep the zeros at their end in a text file, and no number loses a figure', () => {
  // 410 * 0.12 is cut to 15 digits, 49.2, then padded to 49,20. Two decimals would make another
  // number of 0.125, so it stays whole.
  for (const [value, numberFormat, expected] of [
    [88848.9, '0.00', '88848,90'],
    [1234, '#,##0.00', '1234,00'],
    [0.125, '0.00', '0,125'],
    [410 * 0.12, '0.00', '49,20'],
    [1300.5, '+#,##0.00;-#,##0.00', '1300,50'],
    [1.5, undefined, '1,5'],
    [1.5, '0.0%', '1,5'],
    [46387, 'dd/mm/yyyy', '31/12/2026'],
  ] as const)
    expect(
      plainText({ value, style: { ...PLAIN_STYLE, ...(numberFormat && { numberFormat }) } }, { separators: { decimal: ',', group: '.' } }),
    ).toBe(expected)
})
