import type { PdfKey } from '../strings'

/** Why the host refuses an edit, in its words, and what the user reads. */
const REASONS: readonly (readonly [start: string, text: PdfKey])[] = [
  ['the edited text could not be located', 'textNotFound'],
  ['text in this script', 'scriptNotWritten'],
  ['the replacement contains characters', 'lettersMissing'],
  ['the picture', 'pictureNotRead'],
]

export function reasonText(reason: string): PdfKey {
  return REASONS.find(([start]) => reason.startsWith(start))?.[1] ?? 'notChangeable'
}
