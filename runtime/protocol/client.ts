// Speaks the browser's DevTools protocol over two pipes: JSON messages, each ended by a NUL byte.

import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** The browser itself, or one target in it: a window's document, a page in a frame, a worker. */
export interface Session {
  /**
   * Fails with a `ProtocolError` when the browser refuses, and when the target goes away before it has answered. There is no
   * time limit: a page that hangs does not answer.
   */
  send<Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']): Promise<Commands[Method]['returnType']>
  /** Answers a function that ends the listening. */
  on<Name extends keyof Events>(name: Name, handler: (event: Events[Name][0]) => void): () => void
  /** The session of a target that this one reported with `Target.attachedToTarget`. */
  child(sessionId: string): Session
  readonly isClosed: boolean
  /** Called for everything that the target tells, with the length of its text. `isWanted`: somebody has listened to events of this name. */
  told?: (length: number, isWanted: boolean) => void
}

export class ProtocolError extends Error {
  override readonly name = 'ProtocolError'
}

/** For calls that nobody awaits: their target may be gone, which others notice. */
export function ignoreGone(error: unknown): void {
  if (!(error instanceof ProtocolError)) throw error
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string; data?: string }
}

interface Call {
  session: OpenSession
  method: string
  resolve(result: unknown): void
  reject(error: Error): void
}

interface OpenSession extends Session {
  receive(name: string, event: unknown): void
  close(): void
}

const NUL = 0

/** In bytes. Reading a shorter message takes no time. */
const LONG_MESSAGE = 100_000
/** An event begins with its name and ends with its session. */
const EVENT_START = /^\{"method":"([\w.]+)"/
const EVENT_END = /"sessionId":"(\w+)"\}$/
const ENDS_LENGTH = 100

/** The session of the browser itself. It closes when the pipe does. */
export function connect(input: Readable, output: Writable): Session {
  const calls = new Map<number, Call>()
  const sessions = new Map<string, OpenSession>()
  /** The names of the events that somebody has listened to. */
  const wanted = new Set<string>()
  let lastId = 0

  const openSession = (sessionId?: string): OpenSession => {
    const handlers = new Map<string, Set<(event: never) => void>>()
    let isClosed = false
    const session: OpenSession = {
      get isClosed() {
        return isClosed
      },
      send: (method, ...[params]) =>
        new Promise((resolve, reject) => {
          if (isClosed) return reject(new ProtocolError(`${method}: the target is gone`))
          const id = ++lastId
          calls.set(id, { session, method, resolve: resolve as Call['resolve'], reject })
          output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
        }),
      on: (name, handler) => {
        wanted.add(name)
        const listening = handlers.get(name) ?? new Set()
        handlers.set(name, listening.add(handler))
        return () => void listening.delete(handler)
      },
      child: id => sessions.get(id) ?? openSession(id),
      receive: (name, event) => handlers.get(name)?.forEach(handler => handler(event as never)),
      close: () => {
        isClosed = true
        if (sessionId !== undefined) sessions.delete(sessionId)
        for (const [id, call] of calls) {
          if (call.session !== session) continue
          calls.delete(id)
          call.reject(new ProtocolError(`${call.method}: the target is gone`))
        }
      },
    }
    if (sessionId !== undefined) sessions.set(sessionId, session)
    return session
  }

  const receive = ({ id, sessionId, method, params, result, error }: Message, length: number): void => {
    if (id !== undefined) {
      const call = calls.get(id)
      calls.delete(id)
      if (error) call?.reject(new ProtocolError(`${call.method}: ${error.message}${error.data ? ` (${error.data})` : ''}`))
      else call?.resolve(result)
      return
    }
    const session = sessionId === undefined ? browser : sessions.get(sessionId)
    session?.told?.(length, true)
    session?.receive(method!, params)
    if (method === 'Target.detachedFromTarget') sessions.get((params as { sessionId: string }).sessionId)?.close()
  }

  /** Nobody reads what a page writes to its console, which may be megabytes. False for what has to be read. */
  const passOver = (bytes: Buffer): boolean => {
    const name = EVENT_START.exec(bytes.toString('latin1', 0, ENDS_LENGTH))?.[1]
    if (name === undefined || wanted.has(name)) return false
    const sessionId = EVENT_END.exec(bytes.toString('latin1', bytes.length - ENDS_LENGTH))?.[1]
    sessions.get(sessionId ?? '')?.told?.(bytes.length, false)
    return true
  }

  const browser = openSession()
  readMessages(input, receive, passOver)
  input.once('close', () => [browser, ...sessions.values()].forEach(session => session.close()))
  // A write to a browser that has just ended fails; the closing pipe tells the same.
  output.on('error', () => undefined)
  return browser
}

function readMessages(input: Readable, receive: (message: Message, length: number) => void, passOver: (bytes: Buffer) => boolean): void {
  let begun: Buffer[] = []
  input.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(NUL); end >= 0; end = chunk.indexOf(NUL, start)) {
      const last = chunk.subarray(start, end)
      const bytes = begun.length > 0 ? Buffer.concat([...begun, last]) : last
      begun = []
      start = end + 1
      if (bytes.length > LONG_MESSAGE && passOver(bytes)) continue
      const text = bytes.toString()
      try {
        receive(JSON.parse(text) as Message, text.length)
      } catch (error) {
        // Thrown here, it would take the messages behind it along.
        setImmediate(() => {
          throw error
        })
      }
    }
    if (start < chunk.length) begun.push(chunk.subarray(start))
  })
  input.on('error', () => undefined)
}
