/*
 * Holds styleOf to taking English number formats unchanged and refusing those in foreign signs or
 * bare words.
 */
import { expect, test } from 'vitest'
import { styleOf } from './style-of'

test('a number format that would hide the number, or show another one, is refused', () => {
  const good = [
    '#,##0.00 €',
    '0.0%',
    'yyyy-mm-dd',
    'dd/mm/yyyy hh:mm AM/PM',
    '0.00E+00',
    '0 "days"',
    '[$€-816] #,##0.00',
    '@',
    'General',
    '_-* #,##0.00_-',
  ]
  for (const numberFormat of good) expect(styleOf({ numberFormat }, '')).toEqual({ numberFormat })
  for (const numberFormat of ['#.##0,00 €', 'dd/mm/aaaa', 'EUR', 'Currency', '#,##0.00 EUR', 'percent']) {
    // The second argument of expect names the format in the message when a round fails.
    expect(() => styleOf({ numberFormat }, ''), numberFormat).toThrow('is no English number format')
  }
})
