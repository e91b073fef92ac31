// Footnotes, which the document numbers anew.

import type { DocRun, NoteRecord } from '../../docx'
import type { IrPage } from '../layout'
import { paragraphRuns } from './runs'

/** What the runs of a note can say. */
const NOTE_FIELDS = ['text', 'bold', 'italic', 'underline', 'strike', 'color', 'sizeHalfPoints', 'fontAscii', 'font'] as const

export function notesToSave(pages: readonly IrPage[]): NoteRecord[] {
  return pages.flatMap(({ footnotes = [] }) =>
    footnotes.map(({ id, blocks }) => {
      const richParas = blocks.map(block =>
        paragraphRuns(block)
          .filter(run => !run.noteRef && run.text !== '')
          .map(noteRun),
      )
      return { id, text: richParas.map(runs => runs.map(run => run.text).join('')).join('\n'), richParas }
    }),
  )
}

function noteRun(run: DocRun) {
  return Object.fromEntries(NOTE_FIELDS.filter(field => run[field] !== undefined).map(field => [field, run[field]])) as Pick<
    DocRun,
    (typeof NOTE_FIELDS)[number]
  >
}
