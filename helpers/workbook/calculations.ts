// Who calculates which workbook. One thread does for all, as long as it is quick: a formula that never ends holds up only its own workbook.

import type { SidecarRequests } from '../../main/xlsx/contract'
import { Thread } from './threads'

/** Functions that users write may call themselves a thousand times. */
const LIMITS = { maxOldGenerationSizeMb: 3072, stackSizeMb: 64 }

/** Each may take a few gigabytes. */
const MOST_THREADS = 4

/** Afterwards the memory of a calculated workbook is given back. */
const IDLE_MS = 10_000

type Opened = SidecarRequests['open']
type Request = SidecarRequests['recalc_cells']

interface Calculator {
  /** For which it was last asked. */
  workbook: Opened
  /** What the thread has calculated. Opened again, a workbook is another one: its file may have changed. */
  calculated?: Opened
  thread?: Thread
  waiting: number
  last: Promise<unknown>
}

export class Calculations {
  #calculators: readonly Calculator[] = []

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
    calculator.thread ??= new Thread('calculation', LIMITS)
    const isOther = calculator.calculated !== workbook
    calculator.calculated = workbook
    try {
      return await calculator.thread.run('recalc_cells', { ...workbook, ...request, isOther }, signal)
    } catch (error) {
      // What was stopped goes on there, and what took all its memory has none left.
      endThread(calculator)
      throw error
    }
  }
}

function endThread(calculator: Calculator): void {
  calculator.thread?.close()
  calculator.thread = undefined
  calculator.calculated = undefined
}
