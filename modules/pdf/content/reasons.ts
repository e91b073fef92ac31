import type { PdfRefusal, PdfRefusalCode, PdfSkips } from '../../../main/pdf/edit/channels'
import type { PdfKey } from '../strings'

const WORDS: Record<PdfRefusalCode, PdfKey> = {
  'text-not-found': 'textNotFound',
  script: 'scriptNotWritten',
  letters: 'lettersMissing',
  picture: 'pictureNotRead',
  'too-long': 'entryCut',
}

/** Why the host refuses an edit, as the user reads it. */
export function reasonText({ code }: Pick<PdfRefusal, 'code'>): PdfKey {
  return code ? WORDS[code] : 'notChangeable'
}

/** What the host could not write of all that it was given. */
export function firstSkip({ skippedTextEdits, skippedTextInserts, skippedImageEdits, cutFormValues }: PdfSkips): PdfRefusal | undefined {
  return (cutFormValues ?? skippedTextEdits ?? skippedTextInserts ?? skippedImageEdits)?.[0]
}
