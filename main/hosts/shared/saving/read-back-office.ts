// The check that every office file passes before it replaces the user's: the package opens, its parts unpack and are well-formed.

import { readFile } from 'node:fs/promises'
import { UnsoundFileError, errorCode, errorText, type ReadonlyBytes } from '../../../../common'
import { workerCaller } from '../../../files'
import { ZipArchive } from '../../../files/zip'
import { comparePackage, readBackPackage, type PackageBefore } from '../../../office-graphics/package'
import type { PackageReadingJobs } from './package-reading.worker'

const inReadingWorker = workerCaller<PackageReadingJobs>(import.meta.url, 'package-reading')

/** Read within some milliseconds; a thread for it would take longer to begin. */
const SMALL_BYTES = 200_000

export interface DocumentBefore {
  /** The file that it came from. Its parts are not looked at again where the new one has them as they were. */
  source?: string
  /** The parts that a save of it means to write, add or remove; all others have to stay as they were. */
  touched?: readonly string[]
  /** What was opened, since the file may have gone, be damaged, have a password, or have lost what an undo has brought back. */
  opened?: () => ReadonlyBytes | undefined
}

/** A part that was malformed before may stay so. */
export async function readBackOfficeFile(bytes: ReadonlyBytes, { source, touched, opened }: DocumentBefore): Promise<void> {
  const old = source === undefined ? undefined : await readFile(source).catch(() => undefined)
  try {
    await readBack(bytes, old && isPackage(old) ? { bytes: old, touched } : undefined)
  } catch (error) {
    const first = errorCode(error) === 'unreadable' ? opened?.() : undefined
    if (!first || !isPackage(first)) throw error
    await readBack(bytes, { bytes: first })
  }
}

async function readBack(bytes: ReadonlyBytes, before: PackageBefore | undefined): Promise<void> {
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

/** A file with a password is another kind of container, and others may have left a piece of one. */
function isPackage(bytes: ReadonlyBytes): boolean {
  try {
    return ZipArchive.open(bytes).entries().length > 0
  } catch {
    return false
  }
}
