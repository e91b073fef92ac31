// Who does what is asked. Each opened workbook has a thread of its own, so that a hostile file harms nobody else and its memory is
// free at once when it closes. Calculating has one more thread, for the workbook that it was asked of last.

import { randomUUID } from 'node:crypto'
import { CodedError, errorCode } from '../../common'
import type { SidecarCommand, SidecarRequestLine, SidecarRequests } from '../../main/xlsx/contract'
import type { UntriedFormulas } from './calculation'
import { HarmfulEdits } from './harmful-edits'
import { findHarmful } from './harmful-formulas'
import { Thread, tooLarge } from './threads'

export class RequestError extends CodedError<'cancelled' | 'no-session' | 'unknown-command'> {}

const WORKBOOK_LIMITS = { maxOldGenerationSizeMb: 3072 }

/** Of the whole program, which converts nothing else meanwhile. */
const MOST_CONVERSION_BYTES = 4 * 2 ** 30

/** The engine calls itself once for each cell of a chain. */
const CALCULATION_LIMITS = { maxOldGenerationSizeMb: 3072, stackSizeMb: 512 }

/** Afterwards the memory of a calculated workbook is given back. */
const IDLE_MS = 10_000

/** After a workbook was opened, until the next one gets its thread; and how long that waits for it. */
const SETTLED_MS = 300
const SPARE_MS = 120_000

interface CalculationThread {
  /** How the workbook was opened that it calculated last. Opened again, it is another one: its file may have changed. */
  workbook: SidecarRequests['open']
  thread: Thread
}

type Answers = { [Command in SidecarCommand]: (fields: SidecarRequests[Command], signal: AbortSignal) => Promise<string | Uint8Array> }

export class WorkbookDesk {
  readonly #running = new Map<string, AbortController>()
  readonly #workbooks = new Map<string, { request: SidecarRequests['open']; thread: Thread }>()
  /** Started for the next workbook. */
  #spare: Thread | undefined
  #spareTimer: NodeJS.Timeout | undefined
  #engine: WebAssembly.Module | undefined
  #calculation: CalculationThread | undefined
  #lastCalculation: Promise<unknown> = Promise.resolve()
  readonly #harmful = new HarmfulEdits()
  /** Formulas of the files that break the engine down, by path. */
  readonly #untried = new Map<string, UntriedFormulas>()

  /** The result as JSON. */
  async answer({ requestId, command, ...fields }: SidecarRequestLine): Promise<string | Uint8Array> {
    const answer = this.#answers[command] as Answers['open'] | undefined
    if (!answer) throw new RequestError('unknown-command', `Unknown command "${command as string}".`)
    const controller = new AbortController()
    this.#running.set(requestId, controller)
    try {
      return await answer(fields as SidecarRequests['open'], controller.signal)
    } finally {
      this.#running.delete(requestId)
    }
  }

  readonly #answers: Answers = {
    open: async (fields, signal) => {
      const thread = this.#takeThread()
      const { sessionId = randomUUID() } = fields
      try {
        const result = await thread.run('open', { ...fields, sessionId }, signal)
        this.#workbooks.set(sessionId, { request: fields, thread })
        return result
      } catch (error) {
        thread.close()
        throw error
      }
    },
    read_range: (fields, signal) => this.#thread(fields.sessionId).run('read_range', fields, signal),
    read_cells: (fields, signal) => this.#thread(fields.sessionId).run('read_cells', fields, signal),
    read_sheet: (fields, signal) => this.#thread(fields.sessionId).run('read_sheet', fields, signal),
    read_formula_cells: (fields, signal) => this.#thread(fields.sessionId).run('read_formula_cells', fields, signal),
    read_media: (fields, signal) => this.#thread(fields.sessionId).run('read_media', fields, signal),
    close: async ({ sessionId }) => {
      const workbook = this.#workbooks.get(sessionId)
      this.#workbooks.delete(sessionId)
      workbook?.thread.close()
      if (workbook && this.#calculation?.workbook === workbook.request) this.#leaveCalculation(this.#calculation)
      return '{}'
    },
    convert_workbook: async (fields, signal) => {
      const thread = new Thread('conversion', WORKBOOK_LIMITS)
      // Pictures, which files claim to be of any size, lie outside of what limits a thread.
      const watch = setInterval(() => process.memoryUsage.rss() > MOST_CONVERSION_BYTES && thread.close(tooLarge()), 100)
      try {
        return await thread.run('convert', fields, signal)
      } finally {
        clearInterval(watch)
        thread.close()
      }
    },
    recalc_cells: (fields, signal) => {
      const calculation = this.#lastCalculation.then(() => this.#calculate(fields, signal))
      this.#lastCalculation = calculation.catch(() => undefined)
      return calculation
    },
    cancel: async ({ targetRequestId }) => {
      this.#running.get(targetRequestId)?.abort(new RequestError('cancelled', 'The request was cancelled.'))
      return '{}'
    },
  }

  /** The next one starts while nobody waits: a row that is inserted opens a draft, and most of its time would be spent on a thread. */
  #takeThread(): Thread {
    const thread = this.#spare ?? new Thread('workbook', WORKBOOK_LIMITS)
    this.#spare = undefined
    clearTimeout(this.#spareTimer)
    this.#spareTimer = setTimeout(() => {
      this.#spare = new Thread('workbook', WORKBOOK_LIMITS)
      this.#spareTimer = setTimeout(() => {
        this.#spare?.close()
        this.#spare = undefined
      }, SPARE_MS)
    }, SETTLED_MS)
    return thread
  }

  /** After a failure the thread is replaced: an engine that broke down stays broken. */
  async #calculate(fields: SidecarRequests['recalc_cells'], signal: AbortSignal): Promise<Uint8Array> {
    signal.throwIfAborted()
    const known = this.#calculation?.workbook
    const workbook = this.#requestFor(fields.path) ?? (known?.path === fields.path ? known : { path: fields.path, locale: 'en' })
    this.#engine ??= (await import('./calculation')).compileEngine()
    this.#calculation ??= { workbook, thread: new Thread('calculation', CALCULATION_LIMITS, this.#engine) }
    const isOther = this.#calculation.workbook !== workbook
    this.#calculation.workbook = workbook
    const edits = this.#harmful.without(fields.path, fields.edits)
    const untried = this.#untried.get(fields.path)
    try {
      const results = await this.#calculation.thread.run('recalc_cells', { ...workbook, ...fields, edits, isOther, untried }, signal)
      this.#harmful.allWentWell(fields.path, edits)
      return results
    } catch (error) {
      this.#endCalculation()
      if (errorCode(error) !== 'too-large') throw error
      if (!this.#harmful.blame(fields.path, edits) && !(await this.#leaveOutHarmful(workbook, fields, signal))) throw error
      return this.#calculate(fields, signal)
    }
  }

  /** False when it is none of the file's own formulas. */
  async #leaveOutHarmful(
    workbook: SidecarRequests['open'],
    fields: SidecarRequests['recalc_cells'],
    signal: AbortSignal,
  ): Promise<boolean> {
    const request = { ...workbook, ...fields, edits: this.#harmful.without(fields.path, fields.edits), reads: [] }
    const found = await findHarmful(this.#untried.get(fields.path), async untried => {
      const thread = new Thread('calculation', CALCULATION_LIMITS, this.#engine)
      try {
        return Number(Buffer.from(await thread.run('try_formulas', { ...request, untried }, AbortSignal.any([signal]))).toString())
      } catch (error) {
        if (errorCode(error) !== 'too-large') throw error
        return undefined
      } finally {
        thread.close()
      }
    })
    if (found) this.#untried.set(fields.path, found)
    return found !== undefined
  }

  /** How a workbook was opened that still is. */
  #requestFor(path: string | undefined): SidecarRequests['open'] | undefined {
    return [...this.#workbooks.values()].find(({ request }) => request.path === path)?.request
  }

  /** The thread is fast by now, and often the next workbook is opened right away. */
  #leaveCalculation(left: CalculationThread): void {
    const { workbook } = left
    const end = (): void => {
      if (this.#calculation === left && left.workbook === workbook) this.#endCalculation()
    }
    if (left.thread.isBusy) end()
    else setTimeout(end, IDLE_MS).unref()
  }

  #endCalculation(): void {
    this.#calculation?.thread.close()
    this.#calculation = undefined
  }

  #thread(sessionId: string): Thread {
    const workbook = this.#workbooks.get(sessionId)
    if (!workbook) throw new RequestError('no-session', 'Unknown workbook session.')
    return workbook.thread
  }
}
