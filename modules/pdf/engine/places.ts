// From the page's own space to the place where it is shown, and back.

import type { Box, Matrix, PageShape } from './messages'

export function mapPoint([a, b, c, d, e, f]: Matrix, [x, y]: readonly [number, number]): [number, number] {
  return [a * x + c * y + e, b * x + d * y + f]
}

/** The box around the mapped one, its smaller numbers first. */
export function mapBox(matrix: Matrix, [x1, y1, x2, y2]: Box): Box {
  const [[ax, ay], [bx, by]] = [mapPoint(matrix, [x1, y1]), mapPoint(matrix, [x2, y2])]
  return [Math.min(ax, bx), Math.min(ay, by), Math.max(ax, bx), Math.max(ay, by)]
}

/** As the one maps places, and then the other. */
export function combined(first: Matrix, [a, b, c, d, e, f]: Matrix): Matrix {
  const map = (x: number, y: number): [number, number] => [a * x + c * y, b * x + d * y]
  const [x, y] = map(first[4], first[5])
  return [...map(first[0], first[1]), ...map(first[2], first[3]), x + e, y + f]
}

/** From the page as the file shows it to the same page after quarter turns, clockwise. */
export function turnedView({ width, height }: PageShape, turns = 0): Matrix {
  const views: readonly Matrix[] = [
    [1, 0, 0, 1, 0, 0],
    [0, 1, -1, 0, height, 0],
    [-1, 0, 0, -1, width, height],
    [0, -1, 1, 0, 0, width],
  ]
  return views[turns]!
}

export function inverse([a, b, c, d, e, f]: Matrix): Matrix {
  const size = a * d - b * c
  return [d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size]
}

/** The points of numbers that follow each other as x, y, x, y. */
export function pointsOf(numbers: ArrayLike<number>): [x: number, y: number][] {
  return Array.from({ length: Math.floor(numbers.length / 2) }, (_, at) => [numbers[at * 2]!, numbers[at * 2 + 1]!])
}
