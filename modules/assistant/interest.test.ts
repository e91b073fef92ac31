/*
 * Holds interestOf to cases that can be worked out by hand: how a delay is split into rows, where
 * a limit ends a penalty, and with which words bad input is refused.
 */
import { expect, test } from 'vitest'
import { interestOf } from './interest'

/**
 * The newer rate stands first, so the right rows also show that the order given does not matter.
 */
const RATES = [
  { from: '2026-07-01', percent: 10 },
  { from: '2026-01-01', percent: 8 },
]

test('each rate and each payment begins a row, and the total is the sum of the rows', () => {
  // What is paid on 10 July still counts as owed that day; the row with 6,000 begins on the 11th.
  const payments = [{ date: '2026-07-10', amount: 4000 }]
  const interest = interestOf({ amount: 10_000, from: '2026-06-21', to: '2026-07-20', rates: RATES, daysOfRate: 365, payments })
  expect(interest).toEqual({
    rows: [
      { from: '2026-06-21', to: '2026-06-30', days: 10, amount: 10_000, percent: 8, interest: 21.92 },
      { from: '2026-07-01', to: '2026-07-10', days: 10, amount: 10_000, percent: 10, interest: 27.4 },
      { from: '2026-07-11', to: '2026-07-20', days: 10, amount: 6000, percent: 10, interest: 16.44 },
    ],
    sum: 65.76,
    total: 65.76,
  })
})

test('a penalty by the day ends at its limit, and nothing is owed on what is paid', () => {
  const penalty = { amount: 50_000, from: '2026-03-01', rates: [{ from: '2026-01-01', percent: 0.5 }], daysOfRate: 1, mostPercent: 10 }
  // First and last day both count, so the same date twice is one day.
  expect(interestOf({ ...penalty, to: '2026-03-01' }).total).toBe(250)
  // 61 days at 250 make 15,250, and 10 percent of 50,000 are 5,000.
  expect(interestOf({ ...penalty, to: '2026-04-30' })).toMatchObject({ sum: 15_250, total: 5000 })
  expect(interestOf({ ...penalty, to: '2026-03-09', payments: [{ date: '2026-02-28', amount: 50_000 }] })).toMatchObject({
    rows: [],
    total: 0,
  })
})

test('what cannot be calculated says why', () => {
  const given = { amount: 1, from: '2026-01-01', to: '2026-01-02', rates: RATES, daysOfRate: 365 }
  // Each change spoils one thing in a case that is otherwise valid.
  for (const [change, reason] of [
    [{ from: '2025-12-31' }, 'No rate is known for 2025-12-31'],
    [{ to: '2025-12-01' }, 'ends before it begins'],
    [{ to: '2026-02-30' }, '"2026-02-30" is no date'],
    [{ amount: 0 }, 'above 0'],
    [{ payments: [{ date: '2026-01-01', amount: Number('1.000,00') }] }, 'plain numbers'],
  ] as const)
    expect(() => interestOf({ ...given, ...change }), reason).toThrow(reason)
})
