// Whether a page or a file holds a document. Anything else would destroy the file that it replaces.

import { ZipArchive } from '../../files/zip'

/** Bytes that hold a whole archive; its directory stands at the end. */
export function isSoundDocx(bytes: Uint8Array): boolean {
  try {
    return ZipArchive.open(bytes).entries().length > 0
  } catch {
    return false
  }
}
