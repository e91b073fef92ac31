// The mark of a cell that has a note.

import type { CellLooks } from '../../grid/scene'
import type { Note } from './state'

const MARK_PX = 6
const MARK_COLOR = '#c9372c'

export function noteLooks(notes: readonly Note[]): CellLooks {
  const places = new Set(notes.map(({ row, column }) => `${row},${column}`))
  return {
    at: (row, column) =>
      places.has(`${row},${column}`)
        ? {
            paint(context, { x, y, width }) {
              const right = x + width - 1
              context.fillStyle = MARK_COLOR
              context.beginPath()
              context.moveTo(right - MARK_PX, y)
              context.lineTo(right, y)
              context.lineTo(right, y + MARK_PX)
              context.fill()
            },
          }
        : undefined,
  }
}
