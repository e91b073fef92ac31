// Default interest and penalties by the day, in rows that a person can check: each is an amount, a rate and a number of days.

export interface InterestRate {
  /** The first day on which it holds, such as "2026-01-01". */
  from: string
  /** A year, or a day for penalties of a contract. */
  percent: number
}

export interface InterestCase {
  amount: number
  /** The first and the last day of the delay. */
  from: string
  to: string
  rates: readonly InterestRate[]
  /** Days by which a rate is divided: 365 for those of a year, 1 for those of a day. */
  daysOfRate: number
  /** What was paid meanwhile: from the next day on less is owed. */
  payments?: readonly { date: string; amount: number }[]
  /** The most that can be asked for, in percent of the amount. */
  mostPercent?: number
}

export interface InterestRow {
  from: string
  to: string
  days: number
  amount: number
  percent: number
  interest: number
}

export interface Interest {
  rows: readonly InterestRow[]
  /** The sum of the rows. */
  sum: number
  /** The sum, or the most that can be asked for. */
  total: number
}

const DAY_MS = 86_400_000

export function interestOf({ amount, from, to, rates, daysOfRate, payments = [], mostPercent }: InterestCase): Interest {
  const [first, last] = [dayOf(from), dayOf(to)]
  if (last < first) throw new Error('The delay ends before it begins')
  if (!(amount > 0)) throw new Error('The amount must be above 0')
  const numbers = [...rates.map(({ percent }) => percent), ...payments.map(payment => payment.amount), mostPercent ?? 0]
  if (!numbers.every(Number.isFinite)) throw new Error('Rates and payments are plain numbers, such as 1250.5')
  const known = rates.map(rate => ({ day: dayOf(rate.from), percent: rate.percent })).toSorted((a, b) => a.day - b.day)
  if (!known[0] || known[0].day > first) throw new Error(`No rate is known for ${from}`)
  const paid = payments.map(payment => ({ day: dayOf(payment.date) + 1, amount: payment.amount }))
  const changes = [...known, ...paid].map(({ day }) => day).filter(day => day > first && day <= last)
  const starts = [...new Set([first, ...changes])].toSorted((a, b) => a - b)
  const rows = starts.flatMap((start, index): InterestRow[] => {
    const end = (starts[index + 1] ?? last + 1) - 1
    const owed = cents(amount - paid.filter(({ day }) => day <= start).reduce((sum, payment) => sum + payment.amount, 0))
    const { percent } = known.findLast(({ day }) => day <= start)!
    const days = end - start + 1
    if (owed <= 0) return []
    return [
      { from: isoOf(start), to: isoOf(end), days, amount: owed, percent, interest: cents((owed * percent * days) / 100 / daysOfRate) },
    ]
  })
  const sum = cents(rows.reduce((total, { interest }) => total + interest, 0))
  const most = mostPercent === undefined ? Infinity : cents((amount * mostPercent) / 100)
  return { rows, sum, total: Math.min(sum, most) }
}

/** Halves go up, though 1.005 lies a little below. */
function cents(amount: number): number {
  return Math.round(Number((amount * 100).toFixed(6))) / 100
}

/** Counted from 1970. */
function dayOf(date: string): number {
  const time = /^\d{4}-\d\d-\d\d$/.test(date) ? Date.parse(`${date}T00:00:00Z`) : Number.NaN
  if (Number.isNaN(time) || isoOf(time / DAY_MS) !== date) throw new Error(`"${date}" is no date such as 2026-03-31`)
  return time / DAY_MS
}

function isoOf(day: number): string {
  return new Date(day * DAY_MS).toISOString().slice(0, 10)
}
