// Loaded before a program that is to be interrupted, and into its threads and helpers. From the moment when there is a log, every call
// that changes files is written into it; at one of them the program is killed, or the disk is full from then on.

import fs from 'node:fs'
import promises, { type FileHandle } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'

/**
 * "never" lets all calls pass. "before" kills the program just before the call, "half" when half of its bytes are written. "full" lets
 * the call and all later ones fail that need room; a full disk still takes the half of them, and new names. In all cases a file whose
 * name says that it is held open cannot be replaced.
 */
export type Interruption = 'never' | 'before' | 'half' | 'full'

type Call = (...args: unknown[]) => unknown

const { INTERRUPTION, INTERRUPTED_CALL, INTERRUPTION_LOG = '' } = process.env
const { appendFileSync, existsSync, lstatSync, readFileSync, writeFileSync, writeSync } = fs

/** Their bytes need room. */
const WRITES = ['writeFile', 'appendFile', 'write', 'writev', 'copyFile']
const FOLDERS = ['mkdir', 'mkdtemp']
const REMOVALS = ['rm', 'rmdir', 'unlink']
const OTHERS = ['open', 'link', 'symlink', 'rename', 'truncate', 'ftruncate', 'chmod', 'fchmod', 'utimes', 'futimes']

let isWithin = false

for (const name of [...WRITES, ...FOLDERS, ...REMOVALS, ...OTHERS]) {
  watch(promises, name)
  watch(fs, name, { hasCallback: true })
  watch(fs, `${name}Sync`, { isSync: true })
}
const handle = await promises.open(process.execPath)
for (const name of ['writeFile', 'appendFile', 'write', 'writev', 'truncate', 'chmod', 'utimes']) {
  watch(Object.getPrototypeOf(handle) as object, name)
}
await handle.close()
syncBuiltinESMExports()

function watch(owner: object, key: string, { hasCallback = false, isSync = false } = {}): void {
  const calls = owner as Record<string, Call | undefined>
  const original = calls[key]
  const name = key.replace('Sync', '')
  if (!original) return
  calls[key] = function (this: unknown, ...args: unknown[]): unknown {
    const goOn = (): unknown => withoutWatch(() => original.apply(this, args))
    const fail = (code: string): unknown => {
      const error = Object.assign(new Error(`${code}: ${name}`), { code, syscall: name })
      if (isSync) throw error
      return hasCallback ? process.nextTick(args.at(-1) as Call, error) : Promise.reject(error)
    }
    if (isWithin || !existsSync(INTERRUPTION_LOG) || !changes(name, args)) return goOn()
    if (name === 'rename' && /held open/.test(String(args[1]))) return fail('EBUSY')
    const paths = args.filter(arg => typeof arg === 'string' && arg.startsWith('/'))
    const line = [WRITES.includes(name) ? 'write' : 'change', name, ...paths].join(' ')
    withoutWatch(() => appendFileSync(INTERRUPTION_LOG, `${line}\n`))
    const number = readFileSync(INTERRUPTION_LOG, 'utf8').split('\n').length - 1
    const isDue = INTERRUPTION === 'full' ? number >= Number(INTERRUPTED_CALL) : number === Number(INTERRUPTED_CALL)
    if (INTERRUPTION === 'never' || !isDue) return goOn()
    if (INTERRUPTION !== 'full') {
      if (INTERRUPTION === 'half') withoutWatch(() => writeHalf(this, name, args))
      // Its threads and helpers go with it.
      return process.kill(0, 'SIGKILL')
    }
    if (![...WRITES, ...FOLDERS].includes(name) || isWithinFile(this, args)) return goOn()
    if (WRITES.includes(name) && !withoutWatch(() => writeHalf(this, name, args))) return goOn()
    return fail('ENOSPC')
  }
}

/** Some of these functions call others of them. */
function withoutWatch<Result>(work: () => Result): Result {
  const before = isWithin
  isWithin = true
  try {
    return work()
  } finally {
    isWithin = before
  }
}

/** Some calls are made in case that there is something to do. */
function changes(name: string, [path, flags]: readonly unknown[]): boolean {
  const isThere = (): boolean => typeof path === 'string' && lstatSync(path, { throwIfNoEntry: false }) !== undefined
  if (name === 'open')
    return typeof flags === 'number' ? (flags & (fs.constants.O_CREAT | fs.constants.O_TRUNC)) !== 0 : /[wa]/.test(String(flags))
  if (name === 'mkdir') return !isThere()
  return !REMOVALS.includes(name) || isThere()
}

/** It writes over what is there, which needs no room. */
function isWithinFile(self: unknown, [, , length, position]: readonly unknown[]): boolean {
  const { fd } = (self ?? {}) as Partial<FileHandle>
  return fd !== undefined && typeof position === 'number' && position + Number(length) <= fs.fstatSync(fd).size
}

/** False when the call fails for another reason, such as a name that is taken. */
function writeHalf(self: unknown, name: string, args: readonly unknown[]): boolean {
  // An open file is asked itself, or named first by its number.
  const [file, content, options, length, position] =
    (self as FileHandle | undefined)?.fd === undefined ? args : [(self as FileHandle).fd, ...args]
  try {
    if (name === 'copyFile') {
      writeFileSync(content as string, halfOf(readFileSync(file as string)), { flag: options ? 'wx' : 'w' })
      return true
    }
    const all = typeof content === 'string' ? Buffer.from(content) : (content as Uint8Array)
    // A part of them, by its start and its length.
    const bytes = halfOf(typeof options === 'number' ? all.subarray(options, options + Number(length ?? all.length)) : all)
    if (typeof file === 'number') writeSync(file, bytes, 0, bytes.length, (position as number | undefined) ?? null)
    else
      writeFileSync(file as string, bytes, {
        flag: (options as { flag?: string } | undefined)?.flag ?? (name === 'appendFile' ? 'a' : 'w'),
      })
    return true
  } catch {
    return false
  }
}

function halfOf(bytes: Uint8Array): Uint8Array {
  return bytes.subarray(0, bytes.length >> 1)
}
