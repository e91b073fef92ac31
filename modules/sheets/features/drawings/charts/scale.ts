// The values of an axis: its ends, and the marks that people read.

export interface Scale {
  min: number
  max: number
  marks: readonly number[]
  /** From 0 at the least to 1 at the greatest value. */
  at: (value: number) => number
}

const STEPS = [1, 2, 2.5, 5, 10]

export function valueScale(
  values: readonly number[],
  { min, max, majorUnit }: { min?: number; max?: number; majorUnit?: number },
  marks = 5,
): Scale {
  const [least, most] = values.reduce<[number, number]>(
    ([low, high], value) => [Math.min(low, value), Math.max(high, value)],
    [Infinity, -Infinity],
  )
  // Bars and areas stand on zero, and so does most else; only values far from it get an axis of their own.
  const isFar = least > 0 && (most - least) / most < 1 / 6
  const from = min ?? (Number.isFinite(least) ? (isFar ? least : Math.min(0, least)) : 0)
  const to = max ?? (Number.isFinite(most) ? Math.max(0, most) : 1)
  const size = to > from ? to - from : Math.abs(from) || 1
  const step = majorUnit ?? niceStep(size / marks)
  const low = min ?? Math.floor(round(from / step)) * step
  const high = max ?? Math.max(low + step, Math.ceil(round((to > from ? to : from + size) / step)) * step)
  const count = Math.min(100, Math.floor(round((high - low) / step)))
  return {
    min: low,
    max: high,
    marks: Array.from({ length: count + 1 }, (_, at) => round(low + at * step)),
    at: value => (value - low) / (high - low || 1),
  }
}

function niceStep(rough: number): number {
  const power = 10 ** Math.floor(Math.log10(rough))
  return power * (STEPS.find(step => step * power >= rough * 0.999) ?? 10)
}

function round(number: number): number {
  return Number(number.toPrecision(12))
}
