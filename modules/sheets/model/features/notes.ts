import type { WorksheetMetadata } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'

export type Note = WorksheetMetadata['comments'][number]

export const NOTES: Feature<readonly Note[]> = {
  inFile: ({ record }) => record.comments,
  follow: (notes, follower) =>
    notes.flatMap(note => {
      const place = follower.place(note)
      return place ? { ...note, ...place } : []
    }),
  save: (notes, _, sheetId, { noteStates }) =>
    void noteStates.push({ sheetId, notes: notes.map(({ conversation: _said, ...note }) => note) }),
}
