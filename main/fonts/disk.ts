// The one file of this folder that reads and writes the disk. Font files come and go, and may hold anything.

import { closeSync, fstatSync, mkdirSync, openSync, readFileSync, readSync, readdirSync, statSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { errorCode, parseRecord, type JsonRecord } from '../../common'
import { writeFileAtomic, writeFileAtomicSync } from '../files'
import { FontFileError, type ReadAt } from './sfnt'

export interface FileStamp {
  mtimeMs: number
  size: number
}

export interface FolderEntry extends FileStamp {
  name: string
  path: string
  isFolder: boolean
}

const FONT_FILE = /\.(?:ttf|otf|ttc|otc)$/i

/** Nothing when a file is missing, cannot be read or is damaged; an error of ours is thrown on. */
export function unlessUnreadable<Result>(work: () => Result): Result | undefined {
  try {
    return work()
  } catch (error) {
    const isOfFile = error instanceof FontFileError || error instanceof RangeError || errorCode(error) !== undefined
    if (isOfFile) return undefined
    throw error
  }
}

/** The files and folders in it; empty for one that cannot be listed. Links count as what they point to. */
export function listFolder(folder: string): FolderEntry[] {
  const names = unlessUnreadable(() => readdirSync(folder)) ?? []
  return names.flatMap(name => {
    const path = join(folder, name)
    const status = unlessUnreadable(() => statSync(path))
    return status?.isFile() || status?.isDirectory()
      ? [{ name, path, isFolder: status.isDirectory(), mtimeMs: status.mtimeMs, size: status.size }]
      : []
  })
}

/** The font files in a folder and in those below it, as many levels as `depth` says. */
export function fontFiles(folder: string, depth: number): FolderEntry[] {
  return listFolder(folder).flatMap(entry => {
    if (entry.isFolder) return depth > 0 ? fontFiles(entry.path, depth - 1) : []
    return FONT_FILE.test(entry.name) ? [entry] : []
  })
}

export function fileStamp(path: string): FileStamp {
  const { mtimeMs, size } = statSync(path)
  return { mtimeMs, size }
}

export function readFontFile(path: string): Buffer {
  return readFileSync(path)
}

/** Reads a few places of a file, which may be large. */
export function inFontFile<Result>(path: string, read: (readAt: ReadAt) => Result): Result {
  const file = openSync(path, 'r')
  try {
    const { size } = fstatSync(file)
    return read((position, length) => {
      // Before memory is taken for what a damaged file says.
      if (position + length > size) throw new FontFileError('short read')
      const bytes = Buffer.alloc(length)
      if (readSync(file, bytes, 0, length, position) < length) throw new FontFileError('short read')
      return bytes
    })
  } finally {
    closeSync(file)
  }
}

/** Empty when there is no such file yet, or none that can be read. */
export function readJsonFile(path: string): JsonRecord {
  return parseRecord(unlessUnreadable(() => readFileSync(path, 'utf8')) ?? '')
}

/** Where the caller cannot wait. */
export function writeFontFileSync(path: string, content: Uint8Array | string): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileAtomicSync(path, content)
}

export async function writeFontFile(path: string, content: Uint8Array | string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFileAtomic(path, content)
}
