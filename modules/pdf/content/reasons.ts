import type { PdfRefusal, PdfRefusalCode, PdfSkips } from '../../../main/pdf/edit/channels'
import type { PdfKey } from '../strings'

const WORDS: Record<PdfRefusalCode, PdfKey> = {
  'text-not-found': 'textNotFound',
  script: 'scriptNotWritten',
  letters: 'lettersMissing',
  picture: 'pictureNotRead',
  'too-long': 'entryCut',
}

/** Their letters are drawn in another order than they are read, so the host does not find them. */
const FROM_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u

/** Why the host refuses an edit of `text`, as the user reads it. */
export function reasonText({ code }: Pick<PdfRefusal, 'code'>, text = ''): PdfKey {
  if (code === 'text-not-found' && FROM_RIGHT.test(text)) return 'scriptNotWritten'
  return code ? WORDS[code] : 'notChangeable'
}

/** What the host could not write of all that it was given. */
export function firstSkip({ skippedTextEdits, skippedTextInserts, skippedImageEdits, cutFormValues }: PdfSkips): PdfRefusal | undefined {
  return (cutFormValues ?? skippedTextEdits ?? skippedTextInserts ?? skippedImageEdits)?.[0]
}
