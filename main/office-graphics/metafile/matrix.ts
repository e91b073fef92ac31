// Transforms in the plane: a point (x, y) lands at (a·x + c·y + e, b·x + d·y + f), as in metafiles and on canvases.

export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number]

export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0]

/** What `first` does, and after it `then`. */
export function multiply(first: Matrix, then: Matrix): Matrix {
  const [a, b, c, d, e, f] = first
  const [A, B, C, D, E, F] = then
  return [a * A + b * C, a * B + b * D, c * A + d * C, c * B + d * D, e * A + f * C + E, e * B + f * D + F]
}

export function mapPoint([a, b, c, d, e, f]: Matrix, x: number, y: number): [x: number, y: number] {
  return [a * x + c * y + e, b * x + d * y + f]
}

export function moved(x: number, y: number): Matrix {
  return [1, 0, 0, 1, x, y]
}

export function scaled(x: number, y: number): Matrix {
  return [x, 0, 0, y, 0, 0]
}

/** How much longer lengths become, on average of all directions. */
export function scaleOf([a, b, c, d]: Matrix): number {
  return Math.sqrt(Math.abs(a * d - b * c))
}

/** From the place and size of a rectangle to those of another. */
export function fitted(from: Box, to: Box): Matrix {
  const [x, y] = [(to.right - to.left) / (from.right - from.left || 1), (to.bottom - to.top) / (from.bottom - from.top || 1)]
  return [x, 0, 0, y, to.left - from.left * x, to.top - from.top * y]
}

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}
