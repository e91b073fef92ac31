/*
 * Moves the notes of a sheet along with its cells and hands a save all of them, not just the
 * changed ones.
 */
import type { WorkbookNoteState, WorksheetMetadata } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import type { Place } from '../steps'

type Answer = NonNullable<WorkbookNoteState['notes'][number]['answers']>[number]

/** `answers`: what the user has added to its conversation. `was`: where the file has it, in present places. New ones have none. */
export type Note = WorksheetMetadata['comments'][number] & { answers?: readonly Answer[]; was?: Place }

export const NOTES: Feature<readonly Note[]> = {
  inFile: ({ record }) => record.comments.map(note => ({ ...note, was: { row: note.row, column: note.column } })),
  follow: (notes, follower) =>
    notes.flatMap(({ was, ...note }) => {
      // A note goes with its cell. If only its old place is gone, it stays but loses `was`, like a
      // new one.
      const [place, old] = [follower.place(note), was && follower.place(was)]
      return place ? { ...note, ...place, ...(old && { was: old }) } : []
    }),
  // The conversation is left out and only added answers are told. A sheet without notes still
  // sends an empty list.
  save: (notes, _, sheetId, { noteStates }) =>
    void noteStates.push({
      sheetId,
      notes: notes.map(({ conversation: _said, answers, was, ...note }) => ({
        ...note,
        ...(answers && { answers: [...answers] }),
        ...(was && (was.row !== note.row || was.column !== note.column) && { was }),
      })),
    }),
}
