// The mark of a cell that has a note.

import { cornerMark } from '../../grid/corner-mark'
import type { CellLooks } from '../../grid/scene'
import type { Note } from '../../model/features/notes'

const MARK_COLOR = '#c9372c'

export function noteLooks(notes: readonly Note[]): CellLooks {
  // Places become texts such as "4,1", since a Set compares objects by identity. Each cell then
  // takes one lookup, however many notes there are.
  const places = new Set(notes.map(({ row, column }) => `${row},${column}`))
  return {
    at: (row, column) =>
      places.has(`${row},${column}`) ? { paint: (context, box) => cornerMark(context, box, 'right', MARK_COLOR) } : undefined,
  }
}
