/*
 * Checks how filters decide on a cell by its value and its shown text: patterns, comparisons typed
 * in a local writing, and chosen values beside periods. The last test covers the grouping of days
 * into months that long lists use.
 */
import { expect, test } from 'vitest'
import { formatValue, valueWriting } from '../../../../main/xlsx/number-format'
import { comparedText, comparedValue } from '../operands'
import { byMonths } from './by-months'
import { matcherOf } from './filtering'

test('conditions find texts with any signs in them, and no pattern of a file holds the page up', () => {
  // The star has to reach past the first "-12" in "Lot 7-12-12", and "?" takes an emoji as one
  // character, though it has two code units. In the last case the final "b" is missing, so a
  // matcher that tried every way to share 255 letters among 120 stars would not come to an end.
  const cases: [pattern: string, text: string, isShown: boolean][] = [
    ['Silva-Costa', 'silva-costa', true],
    ['*(a.b)*', 'x (a.b) [c]', true],
    ['*(a.b)*', 'x (aab)', false],
    ['L?t*-12', 'Lot 7-12-12', true],
    ['L?t', 'Lt', false],
    ['*ab', 'aab', true],
    ['*', '', true],
    ['?', '😀', true],
    [`${'*a'.repeat(120)}b`, 'a'.repeat(255), false],
  ]
  // Without an operator the comparison is `equal`.
  const shown = cases.map(([val, text]) => matcherOf({ colId: 0, customs: { filters: [{ val }] } })(text, text))
  expect(shown).toEqual(cases.map(([, , isShown]) => isShown))
})

test('dates and amounts are compared as they are typed, and shown so again', () => {
  const [portuguese, british] = [valueWriting('pt', 'dd/mm/yyyy'), valueWriting('en', 'dd/mm/yyyy')]
  const DATE = 'dd/mm/yyyy'
  // With a decimal comma "20000,5" is 20000.5, so 60.74 is not greater, though it would be when
  // compared as text. A number is neither less nor greater than "Costa".
  for (const [typed, writing, code, operator, value, isShown] of [
    ['01/06/2025', british, DATE, 'greaterThanOrEqual', 45_809, true],
    ['01/06/2025', british, DATE, 'greaterThanOrEqual', 45_064, false],
    ['20000,5', portuguese, '#,##0.00', 'greaterThan', 60.74, false],
    ['20000,5', portuguese, '#,##0.00', 'greaterThan', 20_000.75, true],
    ['1.250,5', portuguese, '#,##0.00', 'equal', 1250.5, true],
    ['Costa', portuguese, undefined, 'greaterThan', 'Silva', true],
    ['Costa', portuguese, undefined, 'lessThan', 12, false],
  ] as const) {
    const val = comparedValue(typed, writing)
    const shows = matcherOf({ colId: 0, customs: { filters: [{ val, operator }] } })
    expect(shows(value, formatValue(value, code, writing)), `${value} ${operator} ${typed}`).toBe(isShown)
    // What is shown for a stored comparison has to be read back as the same value, or opening and
    // confirming it would change the filter.
    expect(comparedValue(comparedText(val, writing, code), writing)).toBe(val)
  }
})

test('chosen months show their days, beside chosen texts and empty cells', () => {
  // The period is January 2026, with `to` as the first day after it: 46,053.9 is still late on the
  // 31st, and 46,054 is out. "N/A" is found by its text in spite of the capitals, and the empty
  // cell goes by `blank`.
  const shows = matcherOf({ colId: 0, values: ['n/a'], blank: false, periods: [{ from: 46_023, to: 46_054 }] })
  const cells = [
    [46_023, '01/01/2026'],
    [46_053.9, '31/01/2026'],
    [46_054, '01/02/2026'],
    ['n/a', 'N/A'],
    [null, ''],
  ] as const
  expect(cells.map(([value, text]) => shows(value, text))).toEqual([true, true, false, true, false])
})

test('days are gathered by their months, and other values stay', () => {
  const writing = valueWriting('pt', 'dd/mm/yyyy')
  // Months come in the order of their first day in the list, named in the language of the format.
  // What is no date, even the empty text, is a key of its own.
  const months = byMonths(['28/02/2025', '01/03/2025', '31/03/2025', 'n/a', ''], writing, writing)
  expect([...months]).toEqual([
    ['fevereiro 2025', ['28/02/2025']],
    ['março 2025', ['01/03/2025', '31/03/2025']],
    ['n/a', ['n/a']],
    ['', ['']],
  ])
})
