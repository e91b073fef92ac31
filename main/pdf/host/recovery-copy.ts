// The page's changes for the case of a crash. They belong to the document as the page read it, which is no longer on disk after a save: then
// the copy brings it along, behind the changes' one line.

import type { PdfView } from './context'

const LINE_END = 10

export interface UnsavedWork {
  /** In the page's own words. */
  changes: string
  /** Missing while the file itself is meant. */
  bytes?: Uint8Array
}

export function writeRecoveryCopy({ bytes, hasSaved }: PdfView, changes: string): Uint8Array {
  return hasSaved && bytes ? Buffer.concat([Buffer.from(`${changes}\n`), bytes]) : Buffer.from(changes)
}

export function readRecoveryCopy(copy: Uint8Array): UnsavedWork {
  const end = copy.indexOf(LINE_END)
  const changes = new TextDecoder().decode(end < 0 ? copy : copy.subarray(0, end))
  return end < 0 ? { changes } : { changes, bytes: copy.slice(end + 1) }
}
