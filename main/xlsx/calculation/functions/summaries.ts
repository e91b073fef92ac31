// What many numbers come to, however a function found them.

import { Sum } from '../sum'
import { DIV0, NA, NUM, type Fail } from '../values'
import { fifteenDigits } from './order'

export type Summary = (all: readonly number[]) => number | Fail

export function sum(all: readonly number[]): number {
  return Sum.of(all).value
}

export function product(all: readonly number[]): number {
  return all.length === 0 ? 0 : all.reduce((total, one) => total * one, 1)
}

export const mean: Summary = all => (all.length === 0 ? DIV0 : sum(all) / all.length)

export function largest(all: readonly number[]): number {
  return all.reduce((most, one) => Math.max(most, one), all[0] ?? 0)
}

export function smallest(all: readonly number[]): number {
  return all.reduce((least, one) => Math.min(least, one), all[0] ?? 0)
}

/** The squares of what lies between each number and the mean, together. */
export function sumOfSquares(all: readonly number[]): number {
  const middle = sum(all) / all.length
  return sum(all.map(one => (one - middle) ** 2))
}

/** The variance of all there are, or of a sample. */
export const variance: Summary = all => (all.length === 0 ? DIV0 : sumOfSquares(all) / all.length)
export const sampleVariance: Summary = all => (all.length < 2 ? DIV0 : sumOfSquares(all) / (all.length - 1))
export const deviation: Summary = all => rootOf(variance(all))
export const sampleDeviation: Summary = all => rootOf(sampleVariance(all))

export const median: Summary = all => percentile(all, 0.5)

/** The one that is there most often; of several the first. */
export function mode(all: readonly number[]): number | Fail {
  return modes(all)[0] ?? NA
}

export function modes(all: readonly number[]): number[] {
  const counts = new Map<number, number>()
  for (const one of all) counts.set(one, (counts.get(one) ?? 0) + 1)
  const most = Math.max(2, largest([...counts.values()]))
  return [...counts].filter(([, count]) => count === most).map(([one]) => one)
}

export function nthLargest(all: readonly number[], place: number): number | Fail {
  return ascending(all).at(-Math.ceil(place)) ?? NUM
}

export function nthSmallest(all: readonly number[], place: number): number | Fail {
  return place < 1 ? NUM : (ascending(all)[Math.ceil(place) - 1] ?? NUM)
}

/** `part` of the numbers lie below it. */
export function percentile(all: readonly number[], part: number): number | Fail {
  return part < 0 || part > 1 ? NUM : between(all, part * (all.length - 1))
}

/** As if there were another number before the first and behind the last. */
export function percentileExclusive(all: readonly number[], part: number): number | Fail {
  const place = fifteenDigits(part * (all.length + 1)) - 1
  return place < 0 || place > all.length - 1 ? NUM : between(all, place)
}

const sorted = new WeakMap<readonly number[], readonly number[]>()

export function ascending(all: readonly number[]): readonly number[] {
  let found = sorted.get(all)
  if (!found) sorted.set(all, (found = all.toSorted((a, b) => a - b)))
  return found
}

function between(all: readonly number[], place: number): number | Fail {
  if (all.length === 0) return NUM
  const numbers = ascending(all)
  const [before, after] = [numbers[Math.floor(place)]!, numbers[Math.ceil(place)]!]
  return before + (after - before) * (place - Math.floor(place))
}

function rootOf(value: number | Fail): number | Fail {
  return typeof value === 'number' ? Math.sqrt(value) : value
}
