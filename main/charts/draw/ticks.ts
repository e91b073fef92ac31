// The values that an axis is marked at.

import type { ChartAxisModel } from '../model'

export interface AxisRange {
  min: number
  max: number
  /** Each step multiplies by so much, instead of adding. */
  logBase?: number
}

export interface Ticks extends AxisRange {
  ticks: number[]
  step: number
}

export interface TickOptions {
  /** The smallest and the largest value, or the bounds that the file fixes. */
  from: number
  to: number
  /** Bounds that are not fixed are moved outwards to a tick. */
  isFromFixed?: boolean
  isToFixed?: boolean
  /** Charts without columns have wider steps. */
  isLegacy?: boolean
  maxIntervals?: number
  /** Nothing is left free above the largest value. */
  hasNoHeadroom?: boolean
  majorUnit?: number
  logBase?: number
}

const HEADROOM = 0.05
const LEGACY_INTERVALS = 8
const MOST_OF_A_UNIT = 200
/** Files may fix bounds and units that would give thousands of millions. */
export const MOST_TICKS = 1000

/** What an axis has to show, and what its file fixes. */
export function boundsOf(values: readonly number[], axis: ChartAxisModel = {}, isPercent = false): TickOptions {
  const { min, max, majorUnit, logBase } = axis
  const lowest = logBase ? values.filter(value => value > 0).reduce((low, value) => Math.min(low, value), 1) : least(values)
  return {
    from: min ?? (isPercent ? (lowest < 0 ? -100 : 0) : lowest),
    to: max ?? (isPercent ? 100 : most(values)),
    isFromFixed: isPercent || min !== undefined,
    isToFixed: isPercent || max !== undefined,
    majorUnit,
    logBase,
  }
}

export function ppTicks(options: TickOptions): Ticks {
  const { from, to, isFromFixed = false, isToFixed = false, hasNoHeadroom = false, logBase } = options
  if (logBase && from > 0) return powerTicks(options, logBase)
  const low = isFromFixed ? from : Math.min(from, 0)
  const high = to > low ? to : low + 1
  const span = high - low
  const target = {
    min: !isFromFixed && low < 0 ? low - HEADROOM * span : low,
    max: !isToFixed && high > 0 && !hasNoHeadroom ? high + HEADROOM * span : high,
  }
  const step = stepFor(target.max - target.min, options)
  const min = isFromFixed ? low : Math.floor(target.min / step) * step
  const max = isToFixed ? high : Math.ceil(target.max / step) * step
  const ticks: number[] = []
  for (let at = min; at <= max + step * 1e-6 && ticks.length < MOST_TICKS; at += step) {
    ticks.push(round12(at))
    // Beside a huge number a small step changes nothing.
    if (at + step === at) break
  }
  return { min, max, ticks, step }
}

function powerTicks({ from, to, isFromFixed, isToFixed }: TickOptions, logBase: number): Ticks {
  const powerOf = (value: number): number => round12(Math.log(value) / Math.log(logBase))
  const low = Math.floor(powerOf(from))
  const high = Math.max(Math.ceil(powerOf(Math.max(to, from))), low + 1)
  const ticks = Array.from({ length: Math.min(high - low + 1, MOST_TICKS) }, (_, at) => Number((logBase ** (low + at)).toPrecision(12)))
  const [min, max] = [isFromFixed ? from : ticks[0]!, isToFixed ? to : ticks.at(-1)!]
  return { min, max, ticks: ticks.filter(tick => tick >= min && tick <= max), step: logBase, logBase }
}

/** The place of a value on an axis, from 0 to 1. */
export function shareOf(value: number, { min, max, logBase }: AxisRange): number {
  if (logBase) return Math.log(Math.max(value, min) / min) / (Math.log(max / min) || 1)
  return (value - min) / (max - min || 1)
}

export function clampTo(value: number, { min, max }: AxisRange): number {
  return Math.min(Math.max(value, min), max)
}

/** Sums of decimal fractions end in digits that nobody wrote. */
export function round12(value: number): number {
  return Math.round(value * 1e12) / 1e12
}

/** Together with 0. A chart may have more values than a call takes arguments. */
export function most(values: readonly number[]): number {
  return values.reduce((found, value) => Math.max(found, value), 0)
}

export function least(values: readonly number[]): number {
  return values.reduce((found, value) => Math.min(found, value), 0)
}

function stepFor(range: number, { majorUnit, isLegacy, maxIntervals = Infinity }: TickOptions): number {
  if (majorUnit !== undefined && majorUnit > 0 && range / majorUnit <= MOST_OF_A_UNIT) return majorUnit
  let step = isLegacy ? roundedUp(range / LEGACY_INTERVALS, [1, 2, 5]) : unitOf(range)
  while (Math.ceil(range / step) > maxIntervals) step = roundedUp(step * 1.0001, [1, 2, 5])
  return step
}

/** A fifth, half or whole of the power of ten in the range. */
function unitOf(range: number): number {
  const power = powerOf(range)
  const ratio = range / power
  return ratio >= 5 ? power : power / (ratio >= 2 ? 2 : 5)
}

function roundedUp(value: number, digits: readonly number[]): number {
  const power = powerOf(value)
  return (digits.find(digit => value / power <= digit) ?? 10) * power
}

function powerOf(value: number): number {
  return 10 ** Math.floor(Math.log10(Math.max(value, 1e-12)))
}
