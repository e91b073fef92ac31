// The small triangle in a corner that tells that a cell has something to say.

import type { Box } from './layout'

const SIZE_PX = 6

export function cornerMark(context: CanvasRenderingContext2D, { x, y, width }: Box, side: 'left' | 'right', color: string): void {
  const corner = side === 'left' ? x : x + width - 1
  context.fillStyle = color
  context.beginPath()
  context.moveTo(corner + (side === 'left' ? SIZE_PX : -SIZE_PX), y)
  context.lineTo(corner, y)
  context.lineTo(corner, y + SIZE_PX)
  context.fill()
}
