// The gamma, beta and error functions, on which distributions stand, to fourteen digits.

import { between } from './solve'

const MOST_TERMS = 200_000
const ENOUGH = 1e-16
/** So that no fraction is divided by nothing. */
const TINY = 1e-300
/** By Lanczos, for a shift of 607/128. */
const SHIFT = 607 / 128
const FACTORS = [
  0.9999999999999971, 57.15623566586292, -59.59796035547549, 14.136097974741746, -0.4919138160976202, 0.00003399464998481189,
  0.00004652362892704858, -0.00009837447530487956, 0.0001580887032249125, -0.00021026444172410488, 0.00021743961811521265,
  -0.0001643181065367639, 0.00008441822398385275, -0.000026190838401581408, 0.0000036899182659531625,
]

/** For numbers above 0. */
export function logGamma(value: number): number {
  const series = FACTORS.reduce((total, factor, at) => (at === 0 ? factor : total + factor / (value + at)), 0)
  const shifted = value + SHIFT + 0.5
  return (value + 0.5) * Math.log(shifted) - shifted + Math.log((Math.sqrt(2 * Math.PI) * series) / value)
}

export function gamma(value: number): number {
  if (Number.isInteger(value) && value > 0 && value <= 171) {
    let result = 1
    for (let factor = 2; factor < value; factor++) result *= factor
    return result
  }
  return value < 0.5 ? Math.PI / (Math.sin(Math.PI * value) * gamma(1 - value)) : Math.exp(logGamma(value))
}

export function logBeta(a: number, b: number): number {
  return logGamma(a) + logGamma(b) - logGamma(a + b)
}

/** The part of the gamma function below `value`, and that above it: the smaller one is exact. */
export function gammaParts(shape: number, value: number): { below: number; above: number } {
  if (value <= 0) return { below: 0, above: 1 }
  const scale = Math.exp(shape * Math.log(value) - value - logGamma(shape))
  if (value < shape + 1) {
    let [term, total] = [1 / shape, 1 / shape]
    for (let at = 1; at < MOST_TERMS && term > total * ENOUGH; at++) total += term *= value / (shape + at)
    const below = total * scale
    return { below, above: 1 - below }
  }
  const above = scale * fraction(value + 1 - shape, at => [-at * (at - shape), value + 2 * at + 1 - shape])
  return { below: 1 - above, above }
}

/** 1 / (first + a1 / (b1 + a2 / (b2 + …))), by Lentz. */
function fraction(first: number, step: (at: number) => readonly [number, number]): number {
  let [lower, upper] = [1 / (first || TINY), 1 / TINY]
  let result = lower
  for (let at = 1; at < MOST_TERMS; at++) {
    const [above, below] = step(at)
    lower = 1 / (above * lower + below || TINY)
    upper = below + above / upper || TINY
    const change = lower * upper
    result *= change
    if (Math.abs(change - 1) < ENOUGH * 4) break
  }
  return result
}

/** The part of the beta function below `value`, which lies between 0 and 1. */
export function betaPart(value: number, a: number, b: number): number {
  if (value <= 0) return 0
  if (value >= 1) return 1
  if (value > (a + 1) / (a + b + 2)) return 1 - betaPart(1 - value, b, a)
  const scale = Math.exp(a * Math.log(value) + b * Math.log1p(-value) - logBeta(a, b)) / a
  const found = fraction(1, at => {
    const half = Math.floor(at / 2)
    const above =
      at % 2 === 0
        ? (half * (b - half) * value) / ((a + 2 * half - 1) * (a + 2 * half))
        : (-(a + half) * (a + b + half) * value) / ((a + 2 * half) * (a + 2 * half + 1))
    return [above, 1]
  })
  return scale * found
}

export function errorFunction(value: number): number {
  return Math.sign(value) * gammaParts(0.5, value * value).below
}

/** 1 less the error function, exact where nearly nothing is left. */
export function errorComplement(value: number): number {
  const { below, above } = gammaParts(0.5, value * value)
  return value < 0 ? 1 + below : above
}

export function normalBelow(value: number): number {
  return errorComplement(-value / Math.SQRT2) / 2
}

export function normalDensity(value: number): number {
  return Math.exp((-value * value) / 2) / Math.sqrt(2 * Math.PI)
}

/** Below which this part of a normal distribution lies. */
export function normalAt(part: number): number {
  if (part > 0.5) return -normalAt(1 - part)
  return part === 0.5 ? 0 : between(-39, 0, value => normalBelow(value) - part)
}
