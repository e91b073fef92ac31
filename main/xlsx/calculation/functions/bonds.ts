// Bonds: the days of their coupons, what they cost and what they bring.

import { DIV0, NUM, type Scalar } from '../values'
import { afterMonths, basis, date, dayOf, days360, lengthOfMonth, serialOf, yearsBetween } from './calendar'
import { number, whole } from './kinds'
import { optional, row, type Context, type FunctionRow, type Kind } from './row'
import { rootNear } from './solve'
import { sum } from './summaries'

/** Coupons in a year: one, two or four. */
const frequency: Kind<number> = {
  isSingle: true,
  read(value, context) {
    const found = whole.read(value, context)
    if (![1, 2, 4].includes(found)) throw NUM
    return found
  },
}

/** Where a day lies between the coupons of a bond. */
interface Coupons {
  previous: number
  next: number
  /** From then until the bond is due. */
  count: number
  /** The days of the whole period, from its beginning, and to its end. */
  days: number
  daysBefore: number
  daysAfter: number
}

function couponsOf(settlement: number, maturity: number, perYear: number, kind: number, context: Context): Coupons {
  const months = 12 / perYear
  const { year, month, day } = dayOf(maturity, context)
  /** The last day of a month stays one. */
  const isEnd = day === lengthOfMonth(year, month)
  const couponBefore = (count: number): number =>
    isEnd ? serialOf({ year, month: month - count * months + 1, day: 0 }, context) : afterMonths(maturity, -count * months, context)
  const { year: fromYear, month: fromMonth } = dayOf(settlement, context)
  let count = Math.max(0, Math.floor(((year - fromYear) * 12 + month - fromMonth) / months) - 1)
  while (couponBefore(count) > settlement) count++
  const [previous, next] = [couponBefore(count), couponBefore(count - 1)]
  const daysBetween = (from: number, to: number): number =>
    kind === 0 || kind === 4 ? days360(dayOf(from, context), dayOf(to, context), kind === 4) : to - from
  const days = kind === 1 ? next - previous : kind === 3 ? 365 / perYear : 360 / perYear
  const daysBefore = daysBetween(previous, settlement)
  return { previous, next, count, days, daysBefore, daysAfter: kind === 0 || kind === 4 ? days - daysBefore : next - settlement }
}

function ofCoupons(apply: (coupons: Coupons) => Scalar): FunctionRow {
  return row([date, date, frequency, optional(basis, 0)], ([settlement, maturity, perYear, kind], context) =>
    settlement >= maturity ? NUM : apply(couponsOf(settlement, maturity, perYear, kind, context)),
  )
}

interface Bond {
  rate: number
  redemption: number
  perYear: number
}

function priceOf({ rate, redemption, perYear }: Bond, yearly: number, { count, days, daysBefore, daysAfter }: Coupons): number {
  const [coupon, part, gain] = [(100 * rate) / perYear, daysAfter / days, yearly / perYear]
  const accrued = (coupon * daysBefore) / days
  if (count === 1) return (redemption + coupon) / (1 + part * gain) - accrued
  const growth = 1 + gain
  return redemption / growth ** (count - 1 + part) + sum(Array.from({ length: count }, (_, at) => coupon / growth ** (at + part))) - accrued
}

/** On an average, until all is paid. */
function durationOf(rate: number, yearly: number, perYear: number, { count, days, daysAfter }: Coupons): number {
  const payments = Array.from({ length: count }, (_, at) => {
    const periods = at + daysAfter / days
    return { periods, worth: ((100 * rate) / perYear + (at === count - 1 ? 100 : 0)) / (1 + yearly / perYear) ** periods }
  })
  return sum(payments.map(({ periods, worth }) => periods * worth)) / sum(payments.map(({ worth }) => worth)) / perYear
}

function duration(isModified: boolean): FunctionRow {
  return row(
    [date, date, number, number, frequency, optional(basis, 0)],
    ([settlement, maturity, rate, yearly, perYear, kind], context) => {
      if (rate < 0 || yearly < 0 || settlement >= maturity) return NUM
      const years = durationOf(rate, yearly, perYear, couponsOf(settlement, maturity, perYear, kind, context))
      return isModified ? years / (1 + yearly / perYear) : years
    },
  )
}

/** Papers without coupons: the part of a year between two days counts, and two amounts. */
function ofYears(apply: (years: number, first: number, second: number) => Scalar): FunctionRow {
  return row([date, date, number, number, optional(basis, 0)], ([settlement, maturity, first, second, kind], context) =>
    settlement >= maturity || first <= 0 || second <= 0 ? NUM : apply(yearsBetween(settlement, maturity, kind, context), first, second),
  )
}

/** Papers that pay all interest at their end. */
function atMaturity(apply: (years: { whole: number; before: number; after: number }, rate: number, amount: number) => Scalar): FunctionRow {
  return row([date, date, date, number, number, optional(basis, 0)], ([settlement, maturity, issue, rate, amount, kind], context) => {
    if (settlement >= maturity || rate < 0 || amount < 0) return NUM
    const years = (from: number, to: number): number => yearsBetween(from, to, kind, context)
    return apply({ whole: years(issue, maturity), before: years(issue, settlement), after: years(settlement, maturity) }, rate, amount)
  })
}

/** Treasury bills run for a year at most. */
function treasuryBill(apply: (days: number, given: number) => Scalar): FunctionRow {
  return row([date, date, number], ([settlement, maturity, given], context) =>
    settlement >= maturity || given <= 0 || maturity > afterMonths(settlement, 12, context) ? NUM : apply(maturity - settlement, given),
  )
}

/** As a bond with a coupon every half year brings it. */
function equalToBond(days: number, discount: number): Scalar {
  if (days <= 182) return (365 * discount) / (360 - discount * days)
  const price = 1 - (discount * days) / 360
  const year = days / (days === 366 ? 366 : 365)
  return price <= 0 ? NUM : (-2 * year + 2 * Math.sqrt(year ** 2 - (2 * year - 1) * (1 - 1 / price))) / (2 * year - 1)
}

export const BONDS = {
  COUPDAYBS: ofCoupons(({ daysBefore }) => daysBefore),
  COUPDAYS: ofCoupons(({ days }) => days),
  COUPDAYSNC: ofCoupons(({ daysAfter }) => daysAfter),
  COUPNCD: ofCoupons(({ next }) => next),
  COUPPCD: ofCoupons(({ previous }) => previous),
  COUPNUM: ofCoupons(({ count }) => count),
  PRICE: row(
    [date, date, number, number, number, frequency, optional(basis, 0)],
    ([settlement, maturity, rate, yearly, redemption, perYear, kind], context) =>
      settlement >= maturity || rate < 0 || yearly < 0 || redemption <= 0
        ? NUM
        : priceOf({ rate, redemption, perYear }, yearly, couponsOf(settlement, maturity, perYear, kind, context)),
  ),
  YIELD: row(
    [date, date, number, number, number, frequency, optional(basis, 0)],
    ([settlement, maturity, rate, price, redemption, perYear, kind], context) => {
      if (settlement >= maturity || rate < 0 || price <= 0 || redemption <= 0) return NUM
      const coupons = couponsOf(settlement, maturity, perYear, kind, context)
      return rootNear(rate || 0.05, -perYear, yearly => priceOf({ rate, redemption, perYear }, yearly, coupons) - price)
    },
  ),
  DURATION: duration(false),
  MDURATION: duration(true),
  ACCRINT: row(
    [date, date, date, number, optional(number, 1000), frequency, optional(basis, 0), optional(number, 1)],
    ([issue, , settlement, rate, par, , kind], context) =>
      issue >= settlement || rate <= 0 || par <= 0 ? NUM : par * rate * yearsBetween(issue, settlement, kind, context),
  ),
  ACCRINTM: row([date, date, number, optional(number, 1000), optional(basis, 0)], ([issue, settlement, rate, par, kind], context) =>
    issue >= settlement || rate <= 0 || par <= 0 ? NUM : par * rate * yearsBetween(issue, settlement, kind, context),
  ),
  DISC: ofYears((years, price, redemption) => (1 - price / redemption) / years),
  INTRATE: ofYears((years, investment, redemption) => (redemption / investment - 1) / years),
  RECEIVED: ofYears((years, investment, discount) => (discount * years === 1 ? DIV0 : investment / (1 - discount * years))),
  PRICEDISC: ofYears((years, discount, redemption) => redemption * (1 - discount * years)),
  YIELDDISC: ofYears((years, price, redemption) => (redemption / price - 1) / years),
  PRICEMAT: atMaturity(({ whole, before, after }, rate, yearly) => 100 * ((1 + whole * rate) / (1 + after * yearly) - before * rate)),
  YIELDMAT: atMaturity(({ whole, before, after }, rate, price) => ((1 + whole * rate) / (price / 100 + before * rate) - 1) / after),
  TBILLEQ: treasuryBill(equalToBond),
  TBILLPRICE: treasuryBill((days, discount) => 100 * (1 - (discount * days) / 360)),
  TBILLYIELD: treasuryBill((days, price) => (((100 - price) / price) * 360) / days),
}
