import { expect, test } from 'vitest'
import { serialOfDay } from '../../../common'
import { continuationOf } from './series'

const serial = (date: string): number => {
  const [year, month, day] = date.split('-').map(Number)
  return serialOfDay(year!, month!, day!)!
}

test('dates go on by days, or by months where they are due on the same day of each', () => {
  for (const [dates, next] of [
    [['2026-01-30'], ['2026-01-31', '2026-02-01']],
    [
      ['2026-01-05', '2026-01-12'],
      ['2026-01-19', '2026-01-26'],
    ],
    [
      ['2026-01-31', '2026-02-28'],
      ['2026-03-31', '2026-04-30'],
    ],
    [
      ['2026-01-30', '2026-02-28'],
      ['2026-03-30', '2026-04-30'],
    ],
    [
      ['2026-11-15', '2027-02-15'],
      ['2027-05-15', '2027-08-15'],
    ],
    [
      ['2026-03-15', '2026-02-15'],
      ['2026-01-15', '2025-12-15'],
    ],
    [
      ['2026-01-01', '2026-02-03'],
      ['2026-03-08', '2026-04-10'],
    ],
  ] as const) {
    for (const daysBefore of [0, 1462]) {
      const goOn = continuationOf(
        dates.map(date => serial(date) - daysBefore),
        'en',
        daysBefore,
      )
      expect([goOn(1), goOn(2)]).toEqual(next.map(date => serial(date) - daysBefore))
    }
  }
})

test('a date that only tells its month or year goes on by these', () => {
  const next = (monthsApart: number, ...dates: string[]): unknown[] => {
    const goOn = continuationOf(dates.map(serial), 'en', 0, monthsApart)
    return [goOn(1), goOn(2), goOn(-1)]
  }
  expect(next(1, '2025-01-01')).toEqual(['2025-02-01', '2025-03-01', '2024-12-01'].map(serial))
  expect(next(12, '2025-01-01')).toEqual(['2026-01-01', '2027-01-01', '2024-01-01'].map(serial))
  expect(next(1, '2025-01-01', '2025-04-01')).toEqual(['2025-07-01', '2025-10-01', '2024-10-01'].map(serial))
})

test('months with their year go on into the next year, as they are written', () => {
  for (const [texts, locale, next] of [
    [['Nov 2026'], 'en', ['Dec 2026', 'Jan 2027']],
    [['janeiro de 2026'], 'pt', ['fevereiro de 2026', 'março de 2026']],
    [['JAN/2026', 'ABR/2026'], 'pt', ['JUL/2026', 'OUT/2026']],
    // No month, and no year.
    [['Case 2026'], 'en', ['Case 2027', 'Case 2028']],
    [['May 26'], 'en', ['May 27', 'May 28']],
  ] as const) {
    const goOn = continuationOf(texts, locale)
    expect([goOn(1), goOn(2)]).toEqual(next)
  }
  expect(continuationOf(['Jan 2026'], 'en')(-1)).toBe('Dec 2025')
})

test('what is numbered goes on by its numbers, also where these come first', () => {
  for (const [texts, next] of [
    [['FT 2026/009'], ['FT 2026/010', 'FT 2026/011']],
    [['1.ª prestação'], ['2.ª prestação', '3.ª prestação']],
    [
      ['1st quarter', '2nd quarter'],
      ['3rd quarter', '4th quarter'],
    ],
    [['10 days'], ['10 days', '10 days']],
    [
      ['1.º andar', '2.º piso'],
      ['1.º andar', '2.º piso'],
    ],
  ] as const) {
    const goOn = continuationOf(texts, 'pt')
    expect([goOn(1), goOn(2)]).toEqual(next)
  }
})
