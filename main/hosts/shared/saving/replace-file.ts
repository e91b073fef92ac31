// Replaces the file of an open document: never what another program has written there meanwhile, and never by less than it should hold.

import { readFile } from 'node:fs/promises'
import { UnsoundFileError, errorText, type ReadonlyBytes } from '../../../../common'
import { writeFileAtomic, type AtomicWriteOptions } from '../../../files'
import { sha256Hex } from './digest'
import { diskChangedExternally, readFileStatus, stateOf, writtenState, type DiskState } from './disk-state'

/** Stays the same record when the file gets another name, so that a save that is under way still finds it. */
export interface KnownFile {
  /** As the document last read or wrote it; without it nothing is compared. */
  diskState?: DiskState
}

export interface Replacement extends Omit<AtomicWriteOptions, 'beforeReplace'> {
  /** The new bytes lie flushed beside the file and replace it next; `coming` is what it will be then. */
  beforeReplace?: (coming: DiskState) => Promise<void>
  /** Called when the file may be replaced, since it can take long. */
  makeBytes: () => Promise<ReadonlyBytes>
  /**
   * Reads what was made as the next program will. Throws `UnsoundFileError` when it cannot be opened or does not hold what it should:
   * the old file stays, and what can be opened is kept safe.
   */
  readBack: (bytes: ReadonlyBytes) => Promise<unknown>
  /** Another program has changed the file. True to replace it all the same. */
  whenChanged: () => Promise<boolean>
}

class ChangedMeanwhile extends Error {}

/** False when another program's change stays. Fails when the file cannot be written, and when its drive is gone. */
export async function replaceFile(path: string, file: KnownFile, replacement: Replacement): Promise<boolean> {
  const { makeBytes, readBack, whenChanged, beforeReplace, ...options } = replacement
  let known = file.diskState
  for (;;) {
    if (await diskChangedExternally(path, known)) {
      if (!(await whenChanged())) return false
      known = await presentState(path)
    }
    const bytes = await makeBytes()
    try {
      await readBack(bytes)
    } catch (error) {
      // An earlier copy is worth more than one that nobody can open.
      const isUnreadable = error instanceof UnsoundFileError && error.code === 'unreadable'
      if (!isUnreadable) await options.keepSafe?.()
      // A check that breaks down has not found the file sound, either.
      throw error instanceof UnsoundFileError ? error : new UnsoundFileError('incomplete', errorText(error), { cause: error })
    }
    const hash = await sha256Hex(bytes)
    try {
      await writeFileAtomic(path, bytes, {
        ...options,
        beforeReplace: async mtimeMs => {
          // Much time may have gone by since the first look.
          if (await diskChangedExternally(path, known)) throw new ChangedMeanwhile()
          await beforeReplace?.({ mtimeMs, size: bytes.length, hash })
        },
      })
    } catch (error) {
      if (error instanceof ChangedMeanwhile) continue
      throw error
    }
    file.diskState = await writtenState(path, bytes, hash)
    return true
  }
}

/** What the user has agreed to lose, and no more. */
async function presentState(path: string): Promise<DiskState | undefined> {
  const status = await readFileStatus(path)
  const bytes = status && (await readFile(path).catch(() => undefined))
  return bytes && stateOf(path, status, bytes)
}
