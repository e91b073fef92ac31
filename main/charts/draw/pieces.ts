// Lines are broken where values are missing, unless the chart lets them pass.

import type { ChartModel } from '../model'

/** `placeOf` counts the missing ones, too. Nothing can be drawn through a single point. */
export function piecesOf<Point>({ blanks }: ChartModel, points: readonly Point[], placeOf: (point: Point) => number): Point[][] {
  const pieces: Point[][] = []
  let before: number | undefined
  for (const point of points) {
    const place = placeOf(point)
    if (before === undefined || (blanks !== 'span' && place !== before + 1)) pieces.push([])
    pieces.at(-1)!.push(point)
    before = place
  }
  return pieces.filter(({ length }) => length > 1)
}
