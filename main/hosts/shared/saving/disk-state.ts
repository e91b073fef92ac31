// Tells whether another program has changed a file since this one read or wrote it.

import { readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { CodedError, type ReadonlyBytes } from '../../../../common'
import { followLinks } from '../../../files'
import { sha256Hex } from './digest'

export interface FileStatus {
  mtimeMs: number
  size: number
}

export interface DiskState extends FileStatus {
  /** SHA-256 of the file's bytes, in hexadecimal digits. */
  hash: string
  /** The number of the drive that holds the file's folder. It means nothing to a later run. */
  drive?: number
}

/** Where a document expects no file: one that has come since is the work of others. */
export const NO_FILE: DiskState = { mtimeMs: 0, size: -1, hash: '' }

/** Nothing when the file cannot be looked at. */
export async function readFileStatus(path: string): Promise<FileStatus | undefined> {
  return stat(path).then(
    ({ mtimeMs, size }) => ({ mtimeMs, size }),
    () => undefined,
  )
}

/**
 * The state of a file with these bytes, whose hash may be `known`, and which was looked at before they were read: a change that comes in
 * between is noticed at the next save.
 */
export async function stateOf(path: string, status: FileStatus, bytes: ReadonlyBytes, known?: string): Promise<DiskState> {
  const [hash, drive] = await Promise.all([known ?? sha256Hex(bytes), driveOf(path).catch(() => undefined)])
  return { ...status, hash, ...(drive !== undefined && { drive }) }
}

/** After the bytes were written there. A file that has been renamed since is known by its bytes alone. */
export async function writtenState(path: string, bytes: ReadonlyBytes, hash?: string): Promise<DiskState> {
  return stateOf(path, (await readFileStatus(path)) ?? { mtimeMs: 0, size: bytes.length }, bytes, hash)
}

/**
 * Without a known state, or without the file, there is nothing that a save would destroy. Fails when the file has gone with its
 * drive: a folder of the same name would take it, and it would be missing where the user looks for it.
 */
export async function diskChangedExternally(path: string, known: DiskState | undefined): Promise<boolean> {
  const status = await readFileStatus(path)
  if (!known) return false
  if (!status) {
    if (known.drive !== undefined && known.drive !== (await driveOf(path))) throw new CodedError('ENOENT', `the drive of ${path} is gone`)
    return false
  }
  if (status.mtimeMs === known.mtimeMs && status.size === known.size) return false
  if (status.size !== known.size) return true
  // Synchronising programs touch files without changing them.
  const bytes = await readFile(path).catch(() => undefined)
  return !bytes || (await sha256Hex(bytes)) !== known.hash
}

async function driveOf(path: string): Promise<number> {
  return (await stat(dirname(await followLinks(path)))).dev
}
