// Loans, savings, payments over time, and what things lose in value.

import { DIV0, NUM, type Scalar } from '../values'
import { basis, date, yearsBetween } from './calendar'
import { number, numbers, numbersByRow, truth, whole, within } from './kinds'
import { fifteenDigits } from './order'
import { optional, rest, row, type FunctionRow } from './row'
import { rootNear } from './solve'
import { sum } from './summaries'

/** Each is calculated where one stands on the other. */
const MOST_PERIODS = 100_000

interface Loan {
  /** The rate of one period. */
  rate: number
  periods: number
  payment: number
  present: number
  future: number
  /** Payments are made at the beginning of each period (1) or at its end (0). */
  isAtBeginning: number
}

/** What one grows to, and what payments of one do. Exact where the rate is nearly nothing. */
function growthOf({ rate, periods, isAtBeginning }: Pick<Loan, 'rate' | 'periods' | 'isAtBeginning'>): {
  ofOne: number
  ofPayments: number
} {
  if (rate === 0) return { ofOne: 1, ofPayments: periods }
  if (rate <= -1) return { ofOne: (1 + rate) ** periods, ofPayments: ((1 + rate * isAtBeginning) * ((1 + rate) ** periods - 1)) / rate }
  const gained = Math.expm1(periods * Math.log1p(rate))
  return { ofOne: 1 + gained, ofPayments: ((1 + rate * isAtBeginning) * gained) / rate }
}

/** What is left of all: nothing, if the loan is right. */
function balance(loan: Loan): number {
  const { ofOne, ofPayments } = growthOf(loan)
  return loan.present * ofOne + loan.payment * ofPayments + loan.future
}

function paymentOf(loan: Omit<Loan, 'payment'>): number {
  const { ofOne, ofPayments } = growthOf(loan)
  return -(loan.present * ofOne + loan.future) / ofPayments
}

function periodsOf(rate: number, payment: number, present: number, future: number, isAtBeginning: number): number {
  if (rate === 0) return -(present + future) / payment
  const each = (payment * (1 + rate * isAtBeginning)) / rate
  return Math.log((each - future) / (each + present)) / Math.log1p(rate)
}

function rateOf(loan: Omit<Loan, 'rate'>, guess: number): Scalar {
  return rootNear(guess, -1, rate => balance({ ...loan, rate }))
}

/** The part of a payment that is interest. */
function interestOf(period: number, loan: Omit<Loan, 'payment'>): number {
  const { rate, isAtBeginning } = loan
  if (isAtBeginning && period === 1) return 0
  const payment = paymentOf(loan)
  const before = balance({ ...loan, payment, future: 0, periods: period - 1 })
  return (-before * rate) / (1 + rate * isAtBeginning)
}

const atBeginning = optional(truth01(), 0)
const amount = optional(number, 0)

function truth01(): typeof number {
  return { isSingle: true, read: (value, context) => Number(number.read(value, context) !== 0) }
}

/** IPMT and PPMT. */
function partOfPayment(part: (interest: number, payment: number) => number): FunctionRow {
  return row([number, whole, number, number, amount, atBeginning], ([rate, period, periods, present, future, isAtBeginning]) => {
    if (period < 1 || period > periods) return NUM
    const loan = { rate, periods, present, future, isAtBeginning }
    return part(interestOf(period, loan), paymentOf(loan))
  })
}

/** CUMIPMT and CUMPRINC. */
function partOfPayments(part: (interest: number, payment: number) => number): FunctionRow {
  return row(
    [number, number, number, whole, within(whole, 1, MOST_PERIODS), truth01()],
    ([rate, periods, present, first, last, isAtBeginning]) => {
      if (rate <= 0 || periods <= 0 || present <= 0 || first < 1 || last < first || last > periods) return NUM
      const loan = { rate, periods, present, future: 0, isAtBeginning }
      const payment = paymentOf(loan)
      return sum(Array.from({ length: last - first + 1 }, (_, at) => part(interestOf(first + at, loan), payment)))
    },
  )
}

function presentValue(rate: number, flows: readonly number[]): number {
  return sum(flows.map((flow, at) => flow / (1 + rate) ** (at + 1)))
}

function hasBothSigns(flows: readonly number[]): boolean {
  return flows.some(flow => flow > 0) && flows.some(flow => flow < 0)
}

/** The rate that leaves nothing is the same for larger amounts, and found alike. */
function innerRate(flows: readonly number[], years: readonly number[], guess: number): Scalar {
  if (!hasBothSigns(flows) || guess <= -1) return NUM
  const size = Math.max(...flows.map(Math.abs))
  return rootNear(guess, -1, rate => sum(flows.map((flow, at) => flow / size / (1 + rate) ** years[at]!)))
}

function yearsAfterFirst(days: readonly number[]): number[] {
  return days.map(day => (Math.trunc(day) - Math.trunc(days[0]!)) / 365)
}

/** Doubly declining: what a period takes of the value that the ones before have left. */
function declining(cost: number, salvage: number, life: number, period: number, factor: number): number {
  const rate = Math.min(1, factor / life)
  const [before, after] = [rate === 1 ? (period === 1 ? cost : 0) : cost * (1 - rate) ** (period - 1), cost * (1 - rate) ** period]
  return Math.max(0, before - Math.max(after, salvage))
}

/** Goes over to even parts as soon as these are larger. Of a period that begins or ends in between only its share counts. */
function variablyDeclining(
  cost: number,
  salvage: number,
  life: number,
  start: number,
  end: number,
  factor: number,
  isEvenLater: boolean,
): number {
  let [total, left, even] = [0, cost - salvage, 0]
  for (let period = 1; period <= Math.ceil(end); period++) {
    const part = declining(cost, salvage, life, period, factor)
    if (isEvenLater && even === 0 && left / (life - period + 1) > part) even = left / (life - period + 1)
    const taken = even || part
    left -= taken
    total += taken * Math.max(0, Math.min(end, period) - Math.max(start, period - 1))
  }
  return total
}

/** The rate has three decimals. The first year may have fewer months; then one more follows the last. */
function fixedDeclining(cost: number, salvage: number, life: number, period: number, months: number): Scalar {
  if (cost < 0 || salvage < 0 || life <= 0 || period < 1 || months < 1 || months > 12 || period > life + Number(months < 12)) return NUM
  if (cost === 0) return 0
  const rate = Math.round((1 - (salvage / cost) ** (1 / life)) * 1000) / 1000
  const first = (cost * rate * months) / 12
  if (period === 1) return first
  const left = (cost - first) * (1 - rate) ** (period - 2)
  return period > life ? (left * rate * (12 - months)) / 12 : left * rate
}

const positive = within(number, 0)

export const MONEY = {
  PMT: row([number, number, number, amount, atBeginning], ([rate, periods, present, future, isAtBeginning]) =>
    periods === 0 ? NUM : paymentOf({ rate, periods, present, future, isAtBeginning }),
  ),
  FV: row(
    [number, number, number, amount, atBeginning],
    ([rate, periods, payment, present, isAtBeginning]) => -balance({ rate, periods, payment, present, future: 0, isAtBeginning }),
  ),
  /** Back through time, so that large rates and many periods leave nothing instead of too much. */
  PV: row([number, number, number, amount, atBeginning], ([rate, periods, payment, future, isAtBeginning]) => {
    const { ofOne, ofPayments } = growthOf({ rate, periods: -periods, isAtBeginning })
    return payment * ofPayments - future * ofOne
  }),
  NPER: row([number, number, number, amount, atBeginning], ([rate, payment, present, future, isAtBeginning]) =>
    periodsOf(rate, payment, present, future, isAtBeginning),
  ),
  RATE: row(
    [number, number, number, amount, atBeginning, optional(number, 0.1)],
    ([periods, payment, present, future, isAtBeginning, guess]) => rateOf({ periods, payment, present, future, isAtBeginning }, guess),
  ),
  IPMT: partOfPayment(interest => interest),
  PPMT: partOfPayment((interest, payment) => payment - interest),
  ISPMT: row([number, number, number, number], ([rate, period, periods, present]) => present * rate * (period / periods - 1)),
  CUMIPMT: partOfPayments(interest => interest),
  CUMPRINC: partOfPayments((interest, payment) => payment - interest),

  NPV: row([number, rest(numbersByRow)], ([rate, flows]) => (rate === -1 ? DIV0 : presentValue(rate, flows.flat()))),
  IRR: row([numbersByRow, optional(number, 0.1)], ([flows, guess]) =>
    innerRate(
      flows,
      flows.map((_, at) => at),
      guess,
    ),
  ),
  MIRR: row([numbersByRow, number, number], ([flows, cost, gain]) => {
    if (!flows.some(flow => flow < 0)) return DIV0
    const [paid, got] = [flows.map(flow => Math.min(flow, 0)), flows.map(flow => Math.max(flow, 0))]
    const years = flows.length - 1
    return ((-presentValue(gain, got) * (1 + gain) ** flows.length) / (presentValue(cost, paid) * (1 + cost))) ** (1 / years) - 1
  }),
  XNPV: row([number, numbersByRow, numbersByRow], ([rate, flows, days]) => {
    if (flows.length !== days.length || days.some(day => day < days[0]!) || rate <= -1) return NUM
    const years = yearsAfterFirst(days)
    return sum(flows.map((flow, at) => flow / (1 + rate) ** years[at]!))
  }),
  XIRR: row([numbersByRow, numbersByRow, optional(number, 0.1)], ([flows, days, guess]) =>
    flows.length !== days.length || days.some(day => day < days[0]!) ? NUM : innerRate(flows, yearsAfterFirst(days), guess),
  ),

  EFFECT: row([number, whole], ([rate, periods]) => (rate <= 0 || periods < 1 ? NUM : (1 + rate / periods) ** periods - 1)),
  NOMINAL: row([number, whole], ([rate, periods]) => (rate <= 0 || periods < 1 ? NUM : ((1 + rate) ** (1 / periods) - 1) * periods)),
  RRI: row([number, number, number], ([periods, present, future]) => (periods <= 0 ? NUM : (future / present) ** (1 / periods) - 1)),
  PDURATION: row([number, number, number], ([rate, present, future]) =>
    rate <= 0 || present <= 0 || future <= 0 ? NUM : Math.log(future / present) / Math.log(1 + rate),
  ),
  FVSCHEDULE: row([number, numbers], ([present, rates]) => rates.reduce((value, rate) => value * (1 + rate), present)),
  /** "1.02" read as one and two sixteenths, and the reverse. */
  DOLLARDE: row([number, within(whole, 0)], ([value, parts]) => {
    if (parts === 0) return DIV0
    const digits = 10 ** Math.ceil(Math.log10(parts))
    return Math.trunc(value) + (fifteenDigits(value - Math.trunc(value)) * digits) / parts
  }),
  DOLLARFR: row([number, within(whole, 0)], ([value, parts]) => {
    if (parts === 0) return DIV0
    const digits = 10 ** Math.ceil(Math.log10(parts))
    return Math.trunc(value) + ((value - Math.trunc(value)) * parts) / digits
  }),

  SLN: row([number, number, number], ([cost, salvage, life]) => (life === 0 ? DIV0 : (cost - salvage) / life)),
  SYD: row([number, number, number, number], ([cost, salvage, life, period]) =>
    life <= 0 || period < 1 || period > life ? NUM : ((cost - salvage) * (life - period + 1) * 2) / (life * (life + 1)),
  ),
  DB: row([number, number, number, whole, optional(whole, 12)], ([cost, salvage, life, period, months]) =>
    fixedDeclining(cost, salvage, life, period, months),
  ),
  DDB: row([positive, positive, positive, number, optional(positive, 2)], ([cost, salvage, life, period, factor]) =>
    period < 1 || period > life || factor === 0 ? NUM : declining(cost, salvage, life, period, factor),
  ),
  VDB: row(
    [positive, positive, positive, positive, within(number, 0, MOST_PERIODS), optional(positive, 2), optional(truth, false)],
    ([cost, salvage, life, start, end, factor, isNeverEven]) =>
      end < start || end > life ? NUM : variablyDeclining(cost, salvage, life, start, end, factor, !isNeverEven),
  ),
  AMORLINC: row(
    [number, date, date, number, whole, number, optional(basis, 0)],
    ([cost, bought, end, salvage, period, rate, kind], context) => {
      const first = cost * rate * yearsBetween(bought, end, kind, context)
      if (period === 0) return first
      const each = cost * rate
      const full = Math.floor((cost - salvage - first) / each)
      return period <= full ? each : period === full + 1 ? cost - salvage - each * full - first : 0
    },
  ),
  AMORDEGRC: row(
    [number, date, date, number, whole, number, optional(basis, 0)],
    ([cost, bought, end, salvage, period, given, kind], context) => {
      const life = 1 / given
      const rate = given * (life < 3 ? 1 : life < 5 ? 1.5 : life <= 6 ? 2 : 2.5)
      let part = Math.round(cost * rate * yearsBetween(bought, end, kind, context))
      let value = cost - part
      for (let at = 0; at < period; at++) {
        const next = Math.round(value * rate)
        if (next === 0) return 0
        if (value - next < salvage) return period - at <= 1 ? Math.round(value / 2) : 0
        part = next
        value -= part
      }
      return part
    },
  ),
}
