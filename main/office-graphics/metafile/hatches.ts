// Tiles for hatched areas.

import type { Context, DrawingTools } from './surface'

/** Sides of a tile, in widths of its lines. */
const SIZE = 8

/** Each pattern by the ends of its lines in a tile of one by one. */
const PATTERNS: readonly (readonly number[])[] = [
  [0, 0.5, 1, 0.5],
  [0.5, 0, 0.5, 1],
  [-0.1, -0.1, 1.1, 1.1, -0.1, 0.9, 0.1, 1.1, 0.9, -0.1, 1.1, 0.1],
  [-0.1, 1.1, 1.1, -0.1, -0.1, 0.1, 0.1, -0.1, 0.9, 1.1, 1.1, 0.9],
  [0, 0.5, 1, 0.5, 0.5, 0, 0.5, 1],
  [-0.1, -0.1, 1.1, 1.1, -0.1, 1.1, 1.1, -0.1],
]

/** Without a colour for the back, what is behind shines through. */
export function hatchTile(tools: DrawingTools, pattern: number, line: string, back: string | undefined, lineWidth: number): Context {
  const size = Math.round(SIZE * lineWidth)
  const tile = tools.canvas(size, size)
  if (back !== undefined) {
    tile.fillStyle = back
    tile.fillRect(0, 0, size, size)
  }
  tile.strokeStyle = line
  tile.lineWidth = lineWidth
  const ends = PATTERNS[pattern] ?? []
  for (let at = 0; at < ends.length; at += 4) {
    tile.moveTo(ends[at]! * size, ends[at + 1]! * size)
    tile.lineTo(ends[at + 2]! * size, ends[at + 3]! * size)
  }
  tile.stroke()
  return tile
}
