// Tells whether another program has changed a file since this one read or wrote it.

import { readFile, stat } from 'node:fs/promises'
import { sha256Hex } from './digest'

export interface DiskState {
  mtimeMs: number
  size: number
  /** SHA-256 of the file's bytes, in hexadecimal digits. */
  hash: string
}

/** Nothing when the file cannot be looked at. */
export async function readFileStatus(path: string): Promise<Pick<DiskState, 'mtimeMs' | 'size'> | undefined> {
  return stat(path).then(
    ({ mtimeMs, size }) => ({ mtimeMs, size }),
    () => undefined,
  )
}

/** After the bytes were written there. A file that has been renamed since is known by its bytes alone. */
export async function writtenState(path: string, bytes: Uint8Array): Promise<DiskState> {
  const status = (await readFileStatus(path)) ?? { mtimeMs: 0, size: bytes.length }
  return { ...status, hash: await sha256Hex(bytes) }
}

/** Without a known state, or without the file, there is nothing that a save would destroy. */
export async function diskChangedExternally(path: string, known: DiskState | undefined): Promise<boolean> {
  const status = await readFileStatus(path)
  if (!known || !status) return false
  if (status.mtimeMs === known.mtimeMs && status.size === known.size) return false
  if (status.size !== known.size) return true
  // Synchronising programs touch files without changing them.
  const bytes = await readFile(path).catch(() => undefined)
  return !bytes || (await sha256Hex(bytes)) !== known.hash
}
