// Opens the ZIP container of a modern office file, with bounds on what it claims to hold.

import { CodedError } from '../../../common'
import { ZipArchive } from '../../files/zip'

/** A text of that size is the most that the runtime can hold. */
const MOST_PART_BYTES = 400 * 1024 * 1024

export function openPackage(bytes: Uint8Array): ZipArchive {
  const zip = ZipArchive.open(bytes)
  const largest = zip.entries().find(({ path, size }) => path.endsWith('.xml') && size > MOST_PART_BYTES)
  if (largest) throw new CodedError('too-large', `${largest.path} claims ${largest.size} bytes`)
  return zip
}
