// The check that every office file passes before it replaces the user's: the package opens, its parts unpack and are well-formed.

import { readFile } from 'node:fs/promises'
import { UnsoundFileError, errorCode, errorText, type ReadonlyBytes } from '../../../../common'
import { workerCaller } from '../../../files'
import { comparePackage, readBackPackage } from '../../../office-graphics/package'
import type { PackageReadingJobs } from './package-reading.worker'

const inReadingWorker = workerCaller<PackageReadingJobs>(import.meta.url, 'package-reading')

/** Read within some milliseconds; a thread for it would take longer to begin. */
const SMALL_BYTES = 200_000

/** `source` is the file that the document came from: what was malformed in it may stay so. */
export async function readBackOfficeFile(bytes: ReadonlyBytes, source: string | undefined, touched?: readonly string[]): Promise<void> {
  const old = source === undefined ? undefined : await readFile(source).catch(() => undefined)
  const before = old && isPackage(old) ? { bytes: old, touched } : undefined
  const compared = comparePackage(bytes, before)
  if (compared.changedSize <= SMALL_BYTES) {
    await readBackPackage(bytes, before, compared)
    return
  }
  try {
    await inReadingWorker('readBack', bytes, before)
  } catch (error) {
    const code = errorCode(error)
    throw code === 'unreadable' || code === 'incomplete' ? new UnsoundFileError(code, errorText(error)) : error
  }
}

/** A file with a password is another kind of container. */
function isPackage(bytes: ReadonlyBytes): boolean {
  return bytes[0] === 0x50 && bytes[1] === 0x4b
}
