// Who calculates which workbook. One thread does for all, as long as it is quick: a formula that never ends holds up only its own workbook.

import { errorCode } from '../../common'
import type { SidecarRequests } from '../../main/xlsx/contract'
import type { UntriedFormulas } from './calculation'
import { HarmfulEdits } from './harmful-edits'
import { findHarmful } from './harmful-formulas'
import { Thread } from './threads'

/** The engine calls itself once for each cell of a chain. */
const LIMITS = { maxOldGenerationSizeMb: 3072, stackSizeMb: 512 }

/** Each may take a few gigabytes. */
const MOST_THREADS = 4

/** Afterwards the memory of a calculated workbook is given back. */
const IDLE_MS = 10_000

type Opened = SidecarRequests['open']
type Request = SidecarRequests['recalc_cells']

interface Calculator {
  /** For which it was last asked. */
  workbook: Opened
  /** That of the engine. Opened again, a workbook is another one: its file may have changed. */
  calculated?: Opened
  thread?: Thread
  waiting: number
  last: Promise<unknown>
}

export class Calculations {
  #calculators: readonly Calculator[] = []
  #engine: WebAssembly.Module | undefined
  /** New formulas that break the engine down, by the path of their workbook. */
  readonly #harmful = new Map<string, HarmfulEdits>()
  /** Those that its file has. */
  readonly #untried = new Map<string, UntriedFormulas>()

  /** `opened`: how the workbook was opened, if it still is. */
  calculate(request: Request, signal: AbortSignal, opened?: Opened): Promise<Uint8Array> {
    const known = this.#calculators.find(({ workbook }) => (opened ? workbook === opened : workbook.path === request.path))
    const workbook = opened ?? known?.workbook ?? { path: request.path, locale: 'en' }
    const calculator = known ?? this.#freeCalculator(workbook)
    calculator.workbook = workbook
    calculator.waiting++
    const results = calculator.last
      .then(() => this.#calculate(calculator, workbook, request, signal))
      .finally(() => {
        calculator.waiting--
        // One is kept for whoever comes next.
        for (const one of this.#calculators) if (one !== calculator && one.waiting === 0) this.#end(one)
      })
    calculator.last = results.catch(() => undefined)
    return results
  }

  /** The thread is fast by now, and often the next workbook is opened right away. */
  leave(workbook: Opened): void {
    this.#harmful.delete(workbook.path)
    const left = this.#calculators.find(({ calculated }) => calculated === workbook)
    if (!left) return
    if (left.waiting > 0) return endThread(left)
    const end = (): void => {
      if (left.calculated === workbook && left.waiting === 0) this.#end(left)
    }
    setTimeout(end, IDLE_MS).unref()
  }

  #freeCalculator(workbook: Opened): Calculator {
    const [leastBusy] = this.#calculators.toSorted((a, b) => a.waiting - b.waiting)
    if (leastBusy && (leastBusy.waiting === 0 || this.#calculators.length >= MOST_THREADS)) return leastBusy
    const calculator: Calculator = { workbook, waiting: 0, last: Promise.resolve() }
    this.#calculators = [...this.#calculators, calculator]
    return calculator
  }

  #end(calculator: Calculator): void {
    this.#calculators = this.#calculators.filter(one => one !== calculator)
    endThread(calculator)
  }

  async #calculate(calculator: Calculator, workbook: Opened, request: Request, signal: AbortSignal): Promise<Uint8Array> {
    signal.throwIfAborted()
    const { path } = request
    this.#engine ??= (await import('./calculation')).compileEngine()
    calculator.thread ??= new Thread('calculation', LIMITS, this.#engine)
    const isOther = calculator.calculated !== workbook
    calculator.calculated = workbook
    const harmful = this.#harmful.get(path) ?? new HarmfulEdits()
    this.#harmful.set(path, harmful)
    const edits = harmful.without(request.edits)
    const untried = this.#untried.get(path)
    try {
      const results = await calculator.thread.run('recalc_cells', { ...workbook, ...request, edits, isOther, untried }, signal)
      harmful.allWentWell(edits)
      return results
    } catch (error) {
      // An engine that broke down stays broken.
      endThread(calculator)
      if (errorCode(error) !== 'too-large') throw error
      if (
        !harmful.blame(edits) &&
        !(await this.#leaveOutHarmful({ ...workbook, ...request, edits: harmful.without(request.edits) }, signal))
      )
        throw error
      return this.#calculate(calculator, workbook, request, signal)
    }
  }

  /** False when it is none of the file's own formulas. */
  async #leaveOutHarmful(request: Opened & Request, signal: AbortSignal): Promise<boolean> {
    const found = await findHarmful(this.#untried.get(request.path), async untried => {
      const thread = new Thread('calculation', LIMITS, this.#engine)
      try {
        const count = await thread.run('try_formulas', { ...request, reads: [], untried }, AbortSignal.any([signal]))
        return Number(Buffer.from(count).toString())
      } catch (error) {
        if (errorCode(error) !== 'too-large') throw error
        return undefined
      } finally {
        thread.close()
      }
    })
    if (found) this.#untried.set(request.path, found)
    return found !== undefined
  }
}

function endThread(calculator: Calculator): void {
  calculator.thread?.close()
  calculator.thread = undefined
  calculator.calculated = undefined
}
