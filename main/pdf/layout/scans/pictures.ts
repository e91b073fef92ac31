// What a scan shows beside letters and rules: signatures, stamps, logos and photographs.

import type { RgbaImage } from '../../pdfium'
import { rectHeight, rectUnionAll, rectWidth, touchingGroups, type Rect } from '../measures'

/** In points. */
const CELL = 4
/** A share of a cell. */
const LEAST_INK = 0.15
/** Between parts of one picture. */
const GAP = 6
/** Specks are no pictures; a word that nobody could read is one. */
const LEAST_WIDTH = 14
const LEAST_HEIGHT = 6
const LEAST_CELLS = 6
/** Shadows of the scanner lie along the edges. */
const EDGE = 24

/** All boxes are in points, from the upper-left corner. */
export function picturesBeside(
  ink: Uint8Array,
  { width, height }: Pick<RgbaImage, 'width' | 'height'>,
  scale: number,
  letters: readonly Rect[],
): Rect[] {
  const page = { width: width / scale, height: height / scale }
  return touchingGroups(inkedCells(ink, width, height, scale, letters), GAP).flatMap(group => {
    const box = rectUnionAll(group.map(cell => cell.box))
    const [across, down] = [rectWidth(box), rectHeight(box)]
    const isShadow =
      Math.min(across, down) < EDGE && (box.x0 < EDGE || box.y0 < EDGE || box.x1 > page.width - EDGE || box.y1 > page.height - EDGE)
    return isShadow || group.length < LEAST_CELLS || across < LEAST_WIDTH || down < LEAST_HEIGHT ? [] : [box]
  })
}

function inkedCells(ink: Uint8Array, width: number, height: number, scale: number, letters: readonly Rect[]): { box: Rect }[] {
  const size = Math.round(CELL * scale)
  const columns = Math.ceil(width / size)
  const counts = new Uint32Array(columns * Math.ceil(height / size))
  for (let row = 0, pixel = 0; row < height; row++) {
    const first = Math.floor(row / size) * columns
    for (let column = 0; column < width; column++, pixel++) if (ink[pixel]) counts[first + Math.floor(column / size)]!++
  }
  const points = size / scale
  for (const { x0, y0, x1, y1 } of letters) {
    for (let row = Math.floor(y0 / points); row <= y1 / points; row++) {
      for (let column = Math.floor(x0 / points); column <= x1 / points; column++) counts[row * columns + column] = 0
    }
  }
  return [...counts.entries()].flatMap(([cell, count]) => {
    const [x0, y0] = [(cell % columns) * points, Math.floor(cell / columns) * points]
    return count >= LEAST_INK * size * size ? { box: { x0, y0, x1: x0 + points, y1: y0 + points } } : []
  })
}
