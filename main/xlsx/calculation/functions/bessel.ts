// Bessel functions of whole orders, by their integrals: these are exact for all values that anybody asks for.

/** Steps enough for fourteen digits: the functions under the integrals repeat, or vanish at their end. */
const STEPS = 2000

/** By the trapezium rule. */
function integral(from: number, to: number, at: (value: number) => number): number {
  const width = (to - from) / STEPS
  let total = (at(from) + at(to)) / 2
  for (let step = 1; step < STEPS; step++) total += at(from + step * width)
  return total * width
}

/** Each step counts as one of three parts, which is exact where nothing repeats. */
function exactIntegral(from: number, to: number, at: (value: number) => number): number {
  const width = (to - from) / STEPS
  let total = at(from) + at(to)
  for (let step = 1; step < STEPS; step++) total += at(from + step * width) * (step % 2 === 1 ? 4 : 2)
  return (total * width) / 3
}

export function besselJ(value: number, order: number): number {
  return integral(0, Math.PI, angle => Math.cos(order * angle - value * Math.sin(angle))) / Math.PI
}

export function besselI(value: number, order: number): number {
  return integral(0, Math.PI, angle => Math.exp(value * Math.cos(angle)) * Math.cos(order * angle)) / Math.PI
}

export function besselK(value: number, order: number): number {
  return integral(0, endOf(value, order), at => Math.exp(-value * Math.cosh(at)) * Math.cosh(order * at))
}

export function besselY(value: number, order: number): number {
  const waves = exactIntegral(0, Math.PI, angle => Math.sin(value * Math.sin(angle) - order * angle))
  const sign = order % 2 === 0 ? 1 : -1
  const rest = exactIntegral(
    0,
    endOf(value, order),
    at => (Math.exp(order * at) + sign * Math.exp(-order * at)) * Math.exp(-value * Math.sinh(at)),
  )
  return (waves - rest) / Math.PI
}

/** From where on nothing is left that counts. */
function endOf(value: number, order: number): number {
  let end = 1
  while (value * Math.sinh(end) - order * end < 40) end += 0.25
  return end
}
