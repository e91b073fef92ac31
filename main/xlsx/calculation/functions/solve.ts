// Numbers for which a function comes to nothing: rates of interest, quantiles.

import { NUM } from '../values'

const MOST_STEPS = 100
const ENOUGH = 1e-15

/** The one near `guess`, above `least`. */
export function rootNear(guess: number, least: number, find: (value: number) => number): number {
  return bySlope(guess, least, find) ?? between(...ends(guess, least, find), find)
}

/** `find` must have another sign at each end. */
export function between(low: number, high: number, find: (value: number) => number): number {
  let [from, to] = [low, high]
  const isRising = find(from) < 0
  for (let step = 0; step < 2 * MOST_STEPS && to - from > Math.abs(to) * ENOUGH; step++) {
    const middle = (from + to) / 2
    if (middle === from || middle === to) break
    if (find(middle) < 0 === isRising) from = middle
    else to = middle
  }
  return (from + to) / 2
}

function bySlope(guess: number, least: number, find: (value: number) => number): number | undefined {
  let value = guess
  for (let step = 0; step < MOST_STEPS; step++) {
    const found = find(value)
    const width = Math.max(Math.abs(value), 1e-3) * 1e-6
    const slope = (find(value + width) - find(value - width)) / (2 * width)
    const next = value - found / slope
    if (!Number.isFinite(next) || next <= least) return undefined
    if (Math.abs(next - value) <= Math.max(Math.abs(next), 1e-3) * 1e-13) return next
    value = next
  }
  return undefined
}

/** Steps away from the guess on both sides, until the sign changes. */
function ends(guess: number, least: number, find: (value: number) => number): [number, number] {
  let [low, high, width] = [guess, guess, 0.01]
  const sign = Math.sign(find(guess))
  for (let step = 0; step < MOST_STEPS; step++) {
    const [below, above] = [least + (low - least) * 0.9, high + width]
    if (Math.sign(find(above)) === -sign) return [high, above]
    if (Math.sign(find(below)) === -sign) return [below, low]
    ;[low, high, width] = [below, above, width * 1.5]
  }
  throw NUM
}
