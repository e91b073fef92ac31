// Opens the ZIP container of a modern office file, with bounds on what it claims to hold.

import { CodedError } from '../../../common'
import { ZipArchive, isTextBomb } from '../../files/zip'

/** A text of that size is the most that the runtime can hold. */
const MOST_PART_BYTES = 400 * 1024 * 1024

export function openPackage(bytes: Uint8Array): ZipArchive {
  const zip = ZipArchive.open(bytes)
  const tooLarge = zip.entries().find(part => part.path.endsWith('.xml') && (part.size > MOST_PART_BYTES || isTextBomb(part)))
  if (tooLarge) throw new CodedError('too-large', `${tooLarge.path} claims ${tooLarge.size} bytes`)
  return zip
}
