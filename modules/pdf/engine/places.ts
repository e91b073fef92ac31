// From the page's own space to the place where it is shown, and back.

import type { Box, Matrix } from './messages'

export function mapPoint([a, b, c, d, e, f]: Matrix, [x, y]: readonly [number, number]): [number, number] {
  return [a * x + c * y + e, b * x + d * y + f]
}

/** The box around the mapped one, its smaller numbers first. */
export function mapBox(matrix: Matrix, [x1, y1, x2, y2]: Box): Box {
  const [[ax, ay], [bx, by]] = [mapPoint(matrix, [x1, y1]), mapPoint(matrix, [x2, y2])]
  return [Math.min(ax, bx), Math.min(ay, by), Math.max(ax, bx), Math.max(ay, by)]
}

export function inverse([a, b, c, d, e, f]: Matrix): Matrix {
  const size = a * d - b * c
  return [d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size]
}
