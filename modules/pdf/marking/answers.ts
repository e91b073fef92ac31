// What people answer to a note, the document's or their own.

import type { PdfNote } from '../../../main/pdf/edit/channels'

export interface Reply {
  id: string
  text: string
  author: string
  createdMs: number
}

/** Each lies where the note does. */
export function answersTo(
  note: Pick<PdfNote, 'pageIndex' | 'color' | 'at' | 'replyToLocalId' | 'replyToSaved'>,
  replies: readonly Reply[] = [],
): PdfNote[] {
  return replies.map(({ text, author, createdMs }) => ({ ...note, kind: 'note', contents: text, createdMs, ...(author && { author }) }))
}
