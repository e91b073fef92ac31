/*
 * Compares the text told for a value and its format code, with undefined where nothing is to be
 * told.
 */
import { expect, test } from 'vitest'
import { toldNumber } from '.'

test('a date is told so that nobody can take its day for its month', () => {
  // 0.1 + 0.2 is slightly above 0.3 and gives "30%" only through rounding to 15 digits.
  for (const [value, code, expected] of [
    [46_056, 'dd/mm/yyyy', '2026-02-03'],
    [46_056, 'm/d/yy', '2026-02-03'],
    [46_056.375, 'dd/mm/yyyy hh:mm', '2026-02-03 09:00'],
    [0.75, 'h:mm AM/PM', '18:00'],
    [0.23, '0%', '23%'],
    [0.1 + 0.2, '0.0%', '30%'],
    [46_056, 'General', undefined],
    [900, '#,##0.00 "days"', undefined],
    [1.5, '[h]:mm', undefined],
    [5, '[Red]0.00', undefined],
  ] as const) {
    expect(toldNumber(value, code), `${value} as ${code}`).toBe(expected)
  }
})
