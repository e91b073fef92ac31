// One running program for each user-data folder: it listens on a socket there, and later starts hand their data to it.

import { createHash } from 'node:crypto'
import { lstatSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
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

/** Unix allows 104 to 108 bytes for the path of a socket. */
const LONGEST_SOCKET_PATH = 100

/** The running program may be busy for a while; what it was sent waits for it in the socket. */
const ANSWER_TIMEOUT_MS = 5_000

/** A program that is ending frees its lock soon. */
const ATTEMPTS = 40
const ATTEMPT_PAUSE_MS = 150

const MOST_BYTES = 4_000_000
const TAKEN = 'taken'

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
    if (isRefusing) return void socket.destroy()
    let text = ''
    socket.setEncoding('utf8').on('data', (part: string) => {
      text += part
      if (text.length > MOST_BYTES) socket.destroy()
    })
    socket.on('end', () => {
      const message = parse(text)
      if (!message) return socket.destroy()
      socket.end(TAKEN)
      received.emit(message.data)
    })
  }

  const claim = async (): Promise<boolean> => {
    const path = socketPath(folder)
    // It keeps no program alive that has nothing else to do.
    server ??= (await listen(path, connected))?.unref()
    if (server) return true
    const before = identityOf(path)
    if (await isAnswered(path)) return false
    removeStale(path, before)
    server = (await listen(path, connected))?.unref()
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
      throw new Error('another copy of the program is ending, but does not come to its end')
    },
    refuse: () => void (isRefusing = true),
    release: () => {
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
  const path = join(folder, 'lock')
  return Buffer.byteLength(path) <= LONGEST_SOCKET_PATH ? path : join(privateFolder(), name)
}

/** Everybody may write into the temporary folder, so the one in it must be the user's own. */
function privateFolder(): string {
  const { uid } = userInfo()
  const path = join(tmpdir(), `locks-${uid}`)
  mkdirSync(path, { recursive: true, mode: 0o700 })
  const found = lstatSync(path)
  if (!found.isDirectory() || found.uid !== uid || (found.mode & 0o077) !== 0) throw new Error(`${path} belongs to somebody else`)
  return path
}

/** Nothing when the path is in use, by a living program or by the rest of a dead one. */
function listen(path: string, serve: (socket: Socket) => void): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer({ allowHalfOpen: true }, serve)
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
    socket.on('error', () => resolve(false))
  })
}

/** False when the program ends, or has ended. */
function handOver(path: string, text: string): Promise<boolean> {
  return new Promise(resolve => {
    let isConnected = false
    const socket = createConnection(path, () => {
      isConnected = true
      socket.end(text)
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

/** Nothing when the other program has died while it was speaking. */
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

/** Two starts may find the same rest of a dead program; the slower one must not take away the socket that the quicker one made. */
function removeStale(path: string, before: string | undefined): void {
  if (process.platform === 'win32' || identityOf(path) !== before) return
  const aside = `${path}.${process.pid}`
  try {
    renameSync(path, aside)
  } catch (error) {
    // Another start was quicker.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return
    throw error
  }
  if (identityOf(aside) === before) rmSync(aside, { force: true })
  else renameSync(aside, path)
}
