// The check that every office file passes before it replaces the user's: the package opens, its parts unpack and are well-formed.

import { UnsoundFileError, errorCode, errorText, type ReadonlyBytes } from '../../../../common'
import { readWholeFile, workerCaller } from '../../../files'
import { ZipArchive } from '../../../files/zip'
import { comparePackage, readBackPackage, type PackageBefore } from '../../../office-graphics/package'
import type { PackageReadingJobs } from './package-reading.worker'

const inReadingWorker = workerCaller<PackageReadingJobs>(import.meta.url, 'package-reading')

/** Read within some milliseconds; a thread for it would take longer to begin. */
const SMALL_BYTES = 1_000_000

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
  const old = source === undefined ? undefined : await readWholeFile(source).catch(() => undefined)
  try {
    await readBack(bytes, old && packageIn(old, touched))
  } catch (error) {
    const first = errorCode(error) === 'unreadable' ? opened?.() : undefined
    const before = first && packageIn(first)
    if (!before) throw error
    await readBack(bytes, before)
  }
}

async function readBack(bytes: ReadonlyBytes, old: OpenedBefore | undefined): Promise<void> {
  const before = old?.before
  const compared = comparePackage(bytes, old?.archive)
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

interface OpenedBefore {
  before: PackageBefore
  archive: ZipArchive
}

/** Nothing in a file with a password, which is another kind of container, and in a piece of one that others may have left. */
function packageIn(bytes: ReadonlyBytes, touched?: readonly string[]): OpenedBefore | undefined {
  try {
    const archive = ZipArchive.open(bytes)
    return archive.entries().length > 0 ? { before: { bytes, touched }, archive } : undefined
  } catch {
    return undefined
  }
}
