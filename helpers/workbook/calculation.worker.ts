// The thread that calculates one workbook. It is replaced after any failure, since an engine that broke down stays broken.

import { workerData } from 'node:worker_threads'
import type { SidecarRecalcResult, SidecarRequests } from '../../main/xlsx/contract'
import { Calculation, loadEngine, type UntriedFormulas } from './calculation'
import { WorkbookError } from './package'
import { answerJobs } from './threads'

type Request = SidecarRequests['recalc_cells'] & SidecarRequests['open'] & { isOther: boolean; untried?: UntriedFormulas }

loadEngine(workerData as WebAssembly.Module)

let calculation: Calculation | undefined
let language: string | undefined

answerJobs({
  recalc_cells: calculate,
  /** Answers how many formulas the workbook has. */
  async try_formulas(request: Request) {
    await calculate(request)
    return calculation!.formulaCount
  },
})

async function calculate(request: Request): Promise<SidecarRecalcResult> {
  if (request.isOther || calculation?.isWornOut || request.locale !== language) close()
  language = request.locale
  try {
    calculation ??= await Calculation.open(request, request)
    const result = await calculation.recalculate(request)
    if (!calculation.isOutgrown) return result
    const { lastRow } = calculation
    close()
    calculation = await Calculation.open(request, { ...request, lastRow })
    return await calculation.recalculate(request)
  } catch (cause) {
    // Chains of formulas that take all its stack, or the thread's, or results that take all its memory.
    if (!(cause instanceof WebAssembly.RuntimeError || cause instanceof RangeError)) throw cause
    throw new WorkbookError('too-large', 'The workbook is too large to be calculated.', { cause })
  }
}

function close(): void {
  calculation?.close()
  calculation = undefined
}
