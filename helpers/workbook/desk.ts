// Who does what is asked. Each opened workbook has a thread of its own, so that a hostile file harms nobody else and its memory is
// free at once when it closes. Calculating has threads of its own.

import { randomUUID } from 'node:crypto'
import { CodedError } from '../../common'
import type { SidecarCommand, SidecarRequestLine, SidecarRequests } from '../../main/xlsx/contract'
import { Calculations } from './calculations'
import { convertInThread } from './convert-in-thread'
import { Thread } from './threads'

export class RequestError extends CodedError<'cancelled' | 'no-session' | 'unknown-command'> {}

const WORKBOOK_LIMITS = { maxOldGenerationSizeMb: 3072 }

/** After a workbook was opened, until the next one gets its thread; and how long that waits for it. */
const SETTLED_MS = 300
const SPARE_MS = 120_000

type Answers = { [Command in SidecarCommand]: (fields: SidecarRequests[Command], signal: AbortSignal) => Promise<string | Uint8Array> }

export class WorkbookDesk {
  readonly #running = new Map<string, AbortController>()
  readonly #workbooks = new Map<string, { request: SidecarRequests['open']; thread: Thread }>()
  /** Started for the next workbook. */
  #spare: Thread | undefined
  #spareTimer: NodeJS.Timeout | undefined
  readonly #calculations = new Calculations()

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
      if (workbook) this.#calculations.leave(workbook.request)
      return '{}'
    },
    convert_workbook: convertInThread,
    recalc_cells: (fields, signal) => this.#calculations.calculate(fields, signal, this.#requestFor(fields.path)),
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

  /** How a workbook was opened that still is. */
  #requestFor(path: string | undefined): SidecarRequests['open'] | undefined {
    return [...this.#workbooks.values()].find(({ request }) => request.path === path)?.request
  }

  #thread(sessionId: string): Thread {
    const workbook = this.#workbooks.get(sessionId)
    if (!workbook) throw new RequestError('no-session', 'Unknown workbook session.')
    return workbook.thread
  }
}
