// One running program for each user-data folder: it listens on a socket there, and later starts hand their data to it.

import { createHash, randomBytes } from 'node:crypto'
import { lstatSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { emitter } from './signal'
import type { Signal } from './types'

export interface Lock {
  /** Holds it at once if nobody does. Later starts that come now are heard after `take`. */
  claim(): Promise<boolean>
  /** True when it is held from now on; false when the running program has taken over `data`. */
  take(data: unknown): Promise<boolean>
  /** What later starts hand over. */
  readonly received: Signal<unknown>
  /** The program ends: later starts wait until the lock is free instead of handing over their data. */
  refuse(): void
  release(): void
}

/** Unix allows 103 to 107 bytes for the path of a socket, which has a longer name of its own at first. */
const LONGEST_SOCKET_PATH = 95

/** The running program may be busy for a while; what it was sent waits for it in the socket. */
const ANSWER_TIMEOUT_MS = 5_000

/** A program that is ending frees its lock soon. */
const ATTEMPTS = 40
const ATTEMPT_PAUSE_MS = 150

/** A start is through with it at once, unless it has died there. */
const LONGEST_EXCHANGE_MS = 2_000

const MOST_BYTES = 4_000_000
/** JSON has no line break of its own. The other side cannot close its half instead: a pipe of Windows closes as a whole, without an answer. */
const END = '\n'
const TAKEN = 'taken'

export const LOCK_NAME = 'lock'

/** The program that holds the lock neither takes what it is handed nor ends. */
export class StillEndingError extends Error {
  override readonly name = 'StillEndingError'
}

/** A program of this user listens there. */
export async function isHeld(folder: string): Promise<boolean> {
  if (process.platform === 'win32') return isAnswered(socketPath(folder))
  const path = join(folder, LOCK_NAME)
  try {
    return lstatSync(path).uid === process.getuid?.() && (await isAnswered(path))
  } catch {
    return false
  }
}

export function createLock(folder: string): Lock {
  const received = emitter<unknown>()
  const early: Socket[] = []
  let server: Server | undefined
  let isTaken = false
  let isRefusing = false

  const connected = (socket: Socket): void => {
    // The other program may end before it has read the answer.
    socket.on('error', () => socket.destroy())
    if (isTaken) serve(socket)
    else early.push(socket)
  }

  const serve = (socket: Socket): void => {
    let text = ''
    socket.setEncoding('utf8').on('data', (part: string) => {
      text += part
      if (isRefusing || text.length > MOST_BYTES) return void socket.destroy()
      if (!text.endsWith(END)) return
      const message = parse(text)
      if (!message) return void socket.destroy()
      socket.end(TAKEN)
      received.emit(message.data)
    })
  }

  const claim = async (): Promise<boolean> => {
    // It keeps no program alive that has nothing else to do.
    server ??= (await listen(socketPath(folder), connected))?.unref()
    return server !== undefined
  }

  return {
    received,
    claim,
    async take(data) {
      for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
        if (await claim()) {
          isTaken = true
          // Whoever has taken the lock listens first.
          setImmediate(() => early.splice(0).forEach(serve))
          return true
        }
        if (await handOver(socketPath(folder), JSON.stringify({ data }))) return false
        await wait(ATTEMPT_PAUSE_MS)
      }
      throw new StillEndingError('another copy of the program is ending, but does not come to its end')
    },
    refuse: () => void (isRefusing = true),
    release: () => {
      if (server) removeSocket(folder)
      server?.close()
      server = undefined
      isTaken = false
    },
  }
}

function socketPath(folder: string): string {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 24)
  // A pipe of Windows goes with its program.
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, LOCK_NAME)
  return Buffer.byteLength(path) <= LONGEST_SOCKET_PATH ? path : join(privateFolder(), name)
}

function removeSocket(folder: string): void {
  if (process.platform === 'win32') return
  try {
    rmSync(socketPath(folder), { force: true })
  } catch (error) {
    // The next start replaces it, as it does after a crash.
    console.warn('[runtime] the lock stays:', error)
  }
}

/** Everybody may write into the temporary folder, so the one in it must be the user's own. */
function privateFolder(): string {
  const uid = process.getuid!()
  const path = join(tmpdir(), `locks-${uid}`)
  mkdirSync(path, { recursive: true, mode: 0o700 })
  const found = lstatSync(path)
  if (!found.isDirectory() || found.uid !== uid || (found.mode & 0o077) !== 0) throw new Error(`${path} belongs to somebody else`)
  return path
}

/** Nothing when another program listens there, or is about to. */
async function listen(path: string, serve: (socket: Socket) => void): Promise<Server | undefined> {
  if (process.platform === 'win32') return listenAt(path, serve)
  const before = identityOf(path)
  if (before !== undefined && (await isAnswered(path))) return undefined
  // Others find the socket only once it listens: before that it looks like the rest of a dead program.
  const own = `${path}.${randomBytes(3).toString('hex')}`
  const server = await listenAt(own, serve)
  let isThere = false
  try {
    isThere = server !== undefined && exchange(path, before, own)
  } finally {
    if (!isThere) server?.close()
  }
  return isThere ? server : undefined
}

/** Nothing when the path is in use. */
function listenAt(path: string, serve: (socket: Socket) => void): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer(serve)
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error)))
    server.listen(path, () => resolve(server))
  })
}

/** False for the rest of a dead program. */
function isAnswered(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = createConnection(path, () => {
      resolve(true)
      socket.destroy()
    })
    // So many others ask at once that a living program has no room for this one.
    socket.on('error', (error: NodeJS.ErrnoException) => resolve(error.code === 'EAGAIN'))
  })
}

/** False when the program ends, or has ended. */
function handOver(path: string, text: string): Promise<boolean> {
  return new Promise(resolve => {
    let isConnected = false
    const socket = createConnection(path, () => {
      isConnected = true
      socket.write(text + END)
    })
    // Sent is sent: a program that only thinks for long will read it.
    socket.setTimeout(ANSWER_TIMEOUT_MS, () => {
      resolve(isConnected)
      socket.destroy()
    })
    socket.on('data', () => resolve(true))
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(false))
  })
}

/** Nothing for what no start has sent. */
function parse(text: string): { data: unknown } | undefined {
  try {
    return JSON.parse(text) as { data: unknown }
  } catch {
    return undefined
  }
}

function identityOf(path: string): string | undefined {
  const found = statSync(path, { throwIfNoEntry: false })
  return found && `${found.ino} ${found.birthtimeMs}`
}

/**
 * Puts a socket in the place of the rest of a dead program, or of nothing. Many starts may find the same rest: a folder that only one of
 * them can make keeps the slower ones from taking away the socket of the quickest.
 */
function exchange(path: string, before: string | undefined, own: string): boolean {
  const turn = `${path}.turn`
  try {
    mkdirSync(turn)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    const begun = statSync(turn, { throwIfNoEntry: false })?.mtimeMs ?? Infinity
    if (Date.now() - begun > LONGEST_EXCHANGE_MS) rmSync(turn, { recursive: true, force: true })
    return false
  }
  try {
    if (identityOf(path) !== before) return false
    renameSync(own, path)
    return true
  } finally {
    rmSync(turn, { recursive: true, force: true })
  }
}
