// The one way in which files of the user and of the program are written: a reader sees the old bytes or the new ones.

import { randomBytes } from 'node:crypto'
import { closeSync, constants, fsyncSync, openSync, renameSync, rmSync, writeSync } from 'node:fs'
import { access, copyFile, link, open, readdir, readlink, realpath, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { threadId } from 'node:worker_threads'
import { CodedError, errorCode, forReading, type ReadonlyBytes } from '../../common'

export interface AtomicWriteOptions {
  /**
   * The new bytes lie flushed beside the target and replace it next; the file will bear this time, or a later one when it is written in
   * place. What this throws leaves the target as it was.
   */
  beforeReplace?: (mtimeMs: number) => Promise<void>
  /**
   * Keeps the bytes safe elsewhere while they are written in place, which happens only when the target refuses to be replaced
   * (another program holds it open, or its folder allows no renaming). Without it such a write fails.
   */
  keepSafe?: () => Promise<unknown>
  /** The rights of the new file; those of the old one when not given. */
  mode?: number
}

const RETRYABLE_RENAME_CODES = ['EPERM', 'EACCES', 'EBUSY']
const RENAME_RETRIES = 4
const FIRST_RETRY_MS = 50
const FIRST_SYNC_RETRY_MS = 10
const TEMPORARY_END = /^[0-9a-f]{12}\.tmp$/
/** No write takes that long, on this machine or on another that shares the folder. */
const INTERRUPTED_AFTER_MS = 60 * 60 * 1000
/** As many as the systems follow themselves. */
const MOST_LINKS = 40

/** What file systems without hard links answer; "EISDIR" is Node's word for it on memory sticks under Windows. */
const NO_LINKS = ['ENOSYS', 'ENOTSUP', 'EOPNOTSUPP', 'EPERM', 'EXDEV', 'EISDIR']

/** The places of files that are written for the first time (`withNewFile`): they replace nothing, whoever writes them. */
export const newPlaces = new Set<string>()

/** A link stays a link: the file that it points to is replaced. The new file has the rights of the old one. */
export async function writeFileAtomic(path: string, content: ReadonlyBytes | string, options: AtomicWriteOptions = {}): Promise<void> {
  const target = await followLinks(path)
  const old = await stat(target).catch(() => undefined)
  const temporary = temporaryBeside(target)
  let consent: Promise<void> | undefined
  const ask = (mtimeMs: number): Promise<void> => (consent = options.beforeReplace?.(mtimeMs) ?? Promise.resolve())
  // A file that its owner has locked could be replaced all the same.
  if (old) await access(target, constants.W_OK)
  try {
    await writeFlushed(temporary, content, options.mode ?? (old && old.mode & 0o777))
    await ask((await stat(temporary)).mtimeMs)
    if (newPlaces.has(path)) await moveToFreeName(temporary, target)
    else await renamePatiently(temporary, target)
    newPlaces.delete(path)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined)
    if (!old || !options.keepSafe || !RETRYABLE_RENAME_CODES.includes(errorCode(error) ?? '')) throw error
    await (consent ?? ask(Date.now()))
    await options.keepSafe()
    await writeInPlace(target, Buffer.from(typeof content === 'string' ? content : forReading(content)))
  }
}

/** The copy is there as a whole or not at all. Fails with "EEXIST" when the name is taken. */
export async function copyToFreeName(path: string, target: string): Promise<void> {
  const isTaken = await stat(target).catch(() => undefined)
  if (isTaken) throw new CodedError('EEXIST', `${target} exists`)
  const temporary = temporaryBeside(target)
  try {
    await copyFile(path, temporary, constants.COPYFILE_EXCL)
    await moveToFreeName(temporary, target)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined)
    throw error
  }
}

/** Fails with "EEXIST" when the name is taken; a plain renaming would replace what stands there. */
export async function moveToFreeName(path: string, target: string): Promise<void> {
  try {
    await link(path, target)
  } catch (error) {
    if (!NO_LINKS.includes(errorCode(error) ?? '')) throw error
    await copyFile(path, target, constants.COPYFILE_EXCL)
  }
  try {
    await rm(path)
  } catch (error) {
    await rm(target, { force: true })
    throw error
  }
}

/** Removes what writes of this file have left beside it because the program was killed. Never fails. */
export async function removeInterruptedWrites(path: string): Promise<void> {
  const target = await followLinks(path).catch(() => path)
  const start = temporaryStart(target)
  const isTemporary = (name: string): boolean => name.startsWith(start) && TEMPORARY_END.test(name.slice(start.length))
  const removeOld = async (name: string): Promise<void> => {
    const file = join(dirname(target), name)
    if ((await stat(file)).mtimeMs < Date.now() - INTERRUPTED_AFTER_MS) await rm(file)
  }
  const names = await readdir(dirname(target)).catch(() => [])
  await Promise.allSettled(names.filter(isTemporary).map(removeOld))
}

/** For small files of the program's own state, so that reading, changing and writing them is one step. */
export function writeFileAtomicSync(target: string, content: ReadonlyBytes | string, mode?: number): void {
  // Always of the same name: what a killed program has left is used up by the next write.
  const temporary = temporaryBeside(target, threadId.toString(16).padStart(12, '0'))
  try {
    const file = openSync(temporary, 'w', mode)
    try {
      const bytes = typeof content === 'string' ? Buffer.from(content) : forReading(content)
      for (let at = 0; at < bytes.length;) at += writeSync(file, bytes, at)
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
    renamePatientlySync(temporary, target)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}

/** Tries again for a while: scanners and synchronising programs hold a file for a moment only. */
export async function renamePatiently(from: string, to: string): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (attempt === RENAME_RETRIES || !RETRYABLE_RENAME_CODES.includes(errorCode(error) ?? '')) throw error
      await wait(FIRST_RETRY_MS * 2 ** attempt)
    }
  }
}

/** As above, for a shorter while: nothing else goes on meanwhile. */
function renamePatientlySync(from: string, to: string): void {
  for (let attempt = 0; ; attempt++) {
    try {
      return renameSync(from, to)
    } catch (error) {
      if (attempt === RENAME_RETRIES || !RETRYABLE_RENAME_CODES.includes(errorCode(error) ?? '')) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, FIRST_SYNC_RETRY_MS * 2 ** attempt)
    }
  }
}

/** Also a link whose file has gone leads to its place: written where the link itself lies, the document would be in two places. */
export async function followLinks(path: string): Promise<string> {
  let place = path
  for (let step = 0; step < MOST_LINKS; step++) {
    const [real, link] = await Promise.all([realpath(place).catch(() => undefined), readlink(place).catch(() => undefined)])
    if (real !== undefined) return real
    if (link === undefined) return place
    place = resolve(await realpath(dirname(place)), link)
  }
  return path
}

/** What lies beyond the old end comes first, since only that needs room: a full disk leaves the old content as it was. */
async function writeInPlace(path: string, bytes: Buffer): Promise<void> {
  const file = await open(path, 'r+')
  const writeFrom = async (start: number, end: number): Promise<void> => {
    for (let at = start; at < end;) at += (await file.write(bytes, at, end - at, at)).bytesWritten
    await file.sync()
  }
  try {
    const { size } = await file.stat()
    try {
      await writeFrom(size, bytes.length)
    } catch (error) {
      await file.truncate(size)
      throw error
    }
    await writeFrom(0, Math.min(size, bytes.length))
    await file.truncate(bytes.length)
    await file.sync()
  } finally {
    await file.close()
  }
}

async function writeFlushed(path: string, content: ReadonlyBytes | string, mode?: number): Promise<void> {
  const file = await open(path, 'wx', mode)
  try {
    // What was asked for at the opening is narrowed by the process's own mask.
    if (mode !== undefined) await file.chmod(mode)
    await file.writeFile(typeof content === 'string' ? content : forReading(content))
    await file.sync()
  } finally {
    await file.close()
  }
}

function temporaryBeside(target: string, digits = randomBytes(6).toString('hex')): string {
  return join(dirname(target), `${temporaryStart(target)}${digits}.tmp`)
}

/** The name is cut so that its mark and ending fit into what file systems allow, 255 bytes. */
function temporaryStart(target: string): string {
  const name = Buffer.from(basename(target))
    .subarray(0, 200)
    .toString()
    .replace(/\uFFFD+$/, '')
  return `.${name}.`
}
