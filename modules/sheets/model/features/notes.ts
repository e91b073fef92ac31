import type { WorkbookNoteState, WorksheetMetadata } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'

type Answer = NonNullable<WorkbookNoteState['notes'][number]['answers']>[number]

/** `answers`: what the user has added to its conversation. */
export type Note = WorksheetMetadata['comments'][number] & { answers?: readonly Answer[] }

export const NOTES: Feature<readonly Note[]> = {
  inFile: ({ record }) => record.comments,
  follow: (notes, follower) =>
    notes.flatMap(note => {
      const place = follower.place(note)
      return place ? { ...note, ...place } : []
    }),
  save: (notes, _, sheetId, { noteStates }) =>
    void noteStates.push({
      sheetId,
      notes: notes.map(({ conversation: _said, answers, ...note }) => ({ ...note, ...(answers && { answers: [...answers] }) })),
    }),
}
