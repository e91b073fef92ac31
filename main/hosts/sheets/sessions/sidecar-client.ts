// The client of the workbook helper, a program of its own that all tabs share. It is started when it is first needed, and again
// after it ended. Its sessions end with it, and are opened again when somebody needs them.

import { spawn, type ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { CodedError, errorText, recordOf } from '../../../../common'
import {
  PROTOCOL_VERSION,
  SIDECAR_RESULTS,
  lineReader,
  sidecarReplyLineSchema,
  type SidecarCommand,
  type SidecarRequests,
  type SidecarResults,
} from '../../../xlsx/contract'

const REQUEST_TIMEOUT_MS = 30_000
const LONG_TIMEOUT_MS = 180_000
/** Commands that write whole files, or calculate. */
const LONG_COMMANDS: readonly SidecarCommand[] = ['convert_workbook', 'recalc_cells']
/** Reads that nobody waits for once their session closes. */
const CANCELLABLE_READS: readonly SidecarCommand[] = ['read_range', 'read_cells', 'read_sheet', 'read_formula_cells', 'read_media']
/** How much of the helper's complaints is kept, in characters. */
const ERROR_TAIL_LENGTH = 8192
const FAILED = 'XLSX sidecar request failed.'
const PREWARM_FAILED = '[sheets] XLSX sidecar prewarm failed:'

interface Pending {
  command: SidecarCommand
  sessionId?: string
  timeout: NodeJS.Timeout
  resolve(result: unknown): void
  reject(error: Error): void
}

/** One run of the program, with the requests that it has to answer: the end of an old run touches no newer one. */
interface Run {
  process: ChildProcess
  pending: Map<string, Pending>
  errorTail: string
}

interface Session {
  how: SidecarRequests['open']
  /** Where it is open. */
  run: Run | undefined
  /** While it is opened again. */
  opening?: Promise<unknown>
}

export interface SidecarClientOptions {
  /** For tests. */
  timeoutMs?: Partial<Record<SidecarCommand, number>>
}

export class XlsxSidecarClient {
  readonly binaryPath: string
  readonly #timeoutMs: Partial<Record<SidecarCommand, number>>
  readonly #sessions = new Map<string, Session>()
  #run: Run | undefined

  /** Starts nothing yet. */
  constructor(binaryPath: string, { timeoutMs = {} }: SidecarClientOptions = {}) {
    this.binaryPath = binaryPath
    this.#timeoutMs = timeoutMs
  }

  /** Starts the helper ahead of the first request. A failure is told by that request. */
  start(): void {
    try {
      this.#ensureStarted()
    } catch (error) {
      console.warn(PREWARM_FAILED, error)
    }
  }

  /** Ends the helper. Whatever still waits for an answer fails. */
  stop(): void {
    const run = this.#run
    if (!run) return
    this.#run = undefined
    run.process.kill()
    rejectPending(run, new Error('XLSX sidecar stopped.'))
  }

  /** Asks for something, and checks the answer against the contract. The signal ends the work too. */
  async request<Command extends keyof SidecarResults>(
    command: Command,
    fields: SidecarRequests[Command],
    signal?: AbortSignal,
  ): Promise<SidecarResults[Command]> {
    const opening = this.#openAgain(fields)
    // Otherwise it is sent at once, so that whoever closes the session next can cancel it.
    if (opening) await opening
    const result = SIDECAR_RESULTS[command].parse(await this.#send(command, fields, signal)) as SidecarResults[Command]
    if (command === 'open') {
      const { sessionId } = result as SidecarResults['open']
      this.#sessions.set(sessionId, { how: { ...(fields as SidecarRequests['open']), sessionId }, run: this.#run })
    }
    return result
  }

  async close(sessionId: string): Promise<void> {
    const session = this.#sessions.get(sessionId)
    this.#sessions.delete(sessionId)
    if (session && session.run !== this.#run) return
    for (const [requestId, { command, sessionId: owner }] of this.#run?.pending ?? []) {
      if (owner === sessionId && CANCELLABLE_READS.includes(command)) this.sendCancel(requestId)
    }
    await this.#send('close', { sessionId })
  }

  /** Nobody waits for the answer to this. */
  sendCancel(targetRequestId: string): void {
    if (this.#run) writeLine(this.#run, 'cancel', randomUUID(), { targetRequestId }, () => undefined)
  }

  /** The session that a request is about, when it ended with an earlier run. */
  #openAgain(fields: object): Promise<unknown> | undefined {
    const { sessionId, path } = fields as { sessionId?: string; path?: string }
    const session =
      sessionId === undefined ? [...this.#sessions.values()].find(({ how }) => how.path === path) : this.#sessions.get(sessionId)
    if (!session) return undefined
    const run = this.#ensureStarted()
    if (session.run !== run) {
      session.run = run
      session.opening = this.#send('open', session.how).finally(() => (session.opening = undefined))
    }
    return session.opening
  }

  #send<Command extends SidecarCommand>(command: Command, fields: SidecarRequests[Command], signal?: AbortSignal): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const run = this.#ensureStarted()
      const requestId = randomUUID()
      const timeoutMs = this.#timeoutMs[command] ?? (LONG_COMMANDS.includes(command) ? LONG_TIMEOUT_MS : REQUEST_TIMEOUT_MS)
      const timeout = setTimeout(() => {
        run.pending.delete(requestId)
        if (command !== 'close' && run === this.#run) this.sendCancel(requestId)
        reject(new Error('XLSX sidecar request timed out.'))
      }, timeoutMs)
      const sessionId = 'sessionId' in fields ? fields.sessionId : undefined
      run.pending.set(requestId, { command, sessionId, timeout, resolve, reject })
      writeLine(run, command, requestId, fields, error => takePending(run, requestId)?.reject(error))
      signal?.addEventListener('abort', () => {
        const abandoned = takePending(run, requestId)
        if (!abandoned) return
        if (run === this.#run) this.sendCancel(requestId)
        abandoned.reject(signal.reason as Error)
      })
    })
  }

  #ensureStarted(): Run {
    if (this.#run && !this.#run.process.killed) return this.#run
    const run: Run = { process: this.#spawn(), pending: new Map(), errorTail: '' }
    this.#run = run
    const { process } = run
    process.stdout?.on(
      'data',
      lineReader(line => handleLine(run, line)),
    )
    process.stderr?.setEncoding('utf8').on('data', (text: string) => addToTail(run, text))
    // Each request learns of its own failed write; without a listener the error would end this program.
    process.stdin?.on('error', () => undefined)
    const forget = (error: Error): void => {
      if (this.#run === run) this.#run = undefined
      rejectPending(run, error)
    }
    process.on('error', error => {
      if (run.pending.size === 0) console.warn(PREWARM_FAILED, error)
      forget(error)
    })
    process.on('close', (code, signal) => {
      const tail = run.errorTail.trim()
      const end = tail ? `XLSX sidecar exited: ${tail}` : `XLSX sidecar exited with code ${code} and signal ${signal}.`
      forget(new CodedError('ended', end))
    })
    return run
  }

  #spawn(): ChildProcess {
    // A helper may be a script for the runtime that this program runs on.
    const [program, ...args] = /\.m?js$/.test(this.binaryPath) ? [process.execPath, this.binaryPath] : [this.binaryPath]
    try {
      return spawn(program!, args, { stdio: 'pipe', windowsHide: true })
    } catch (cause) {
      throw new Error(`XLSX sidecar failed to start (${this.binaryPath}): ${errorText(cause)}`, { cause })
    }
  }
}

function writeLine(run: Run, command: SidecarCommand, requestId: string, fields: object, onError: (error: Error) => void): void {
  const line = JSON.stringify({ version: PROTOCOL_VERSION, requestId, command, ...fields })
  run.process.stdin?.write(`${line}\n`, error => {
    if (error) onError(error)
  })
}

/** A line that cannot be read answers nothing. It shows up when the helper ends. */
function handleLine(run: Run, line: string): void {
  const reply = parseReply(line)
  if (!reply) return addToTail(run, `[stdout] ${line}\n`)
  const pending = takePending(run, reply.requestId)
  if (!pending) return
  if (reply.ok) return pending.resolve(reply.result)
  const { message, code } = recordOf(reply.error)
  pending.reject(new CodedError(typeof code === 'string' ? code : 'failed', typeof message === 'string' ? message : FAILED))
}

function parseReply(line: string): ReturnType<typeof sidecarReplyLineSchema.parse> | undefined {
  try {
    return sidecarReplyLineSchema.safeParse(JSON.parse(line)).data
  } catch {
    return undefined
  }
}

function addToTail(run: Run, text: string): void {
  run.errorTail = (run.errorTail + text).slice(-ERROR_TAIL_LENGTH)
}

function takePending(run: Run, requestId: string): Pending | undefined {
  const pending = run.pending.get(requestId)
  run.pending.delete(requestId)
  clearTimeout(pending?.timeout)
  return pending
}

function rejectPending(run: Run, error: Error): void {
  for (const requestId of run.pending.keys()) takePending(run, requestId)?.reject(error)
}
