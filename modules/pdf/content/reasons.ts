import type { PdfRefusal, PdfRefusalCode } from '../../../main/pdf/edit/channels'
import type { PdfKey } from '../strings'

const WORDS: Record<PdfRefusalCode, PdfKey> = {
  'text-not-found': 'textNotFound',
  script: 'scriptNotWritten',
  letters: 'lettersMissing',
  picture: 'pictureNotRead',
}

/** Why the host refuses an edit, as the user reads it. */
export function reasonText({ code }: Pick<PdfRefusal, 'code'>): PdfKey {
  return code ? WORDS[code] : 'notChangeable'
}
