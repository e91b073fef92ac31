// The thread that calculates one workbook. It is replaced after any failure, since an engine that broke down stays broken.

import { workerData } from 'node:worker_threads'
import type { SidecarRecalcResult, SidecarRequests } from '../../main/xlsx/contract'
import { Calculation, loadEngine, type UntriedFormulas } from './calculation'
import { Calculation as TreeCalculation } from './evaluation'
import { WorkbookError } from './package'
import { answerJobs } from './threads'

type Request = SidecarRequests['recalc_cells'] & SidecarRequests['open'] & { isOther: boolean; untried?: UntriedFormulas }

loadEngine(workerData as WebAssembly.Module)

let calculation: Calculation | undefined
/** Calculates the workbooks that it knows whole. */
let trees: TreeCalculation | undefined
/** Whether the engine has the workbook: its formulas, or typed ones, have something that only it knows. */
let isForEngine = false
let language: string | undefined

answerJobs({
  recalc_cells: calculate,
  /** Answers how many formulas the workbook has. */
  async try_formulas(request: Request) {
    await withTold(() => calculateInEngine(request))
    return calculation!.formulaCount
  },
})

async function calculate(request: Request): Promise<SidecarRecalcResult> {
  if (request.isOther || request.locale !== language) {
    close()
    isForEngine = request.untried !== undefined
  }
  language = request.locale
  return withTold(async () => (await calculateTrees(request)) ?? (await calculateInEngine(request)))
}

async function withTold<Result>(calculating: () => Promise<Result>): Promise<Result> {
  try {
    return await calculating()
  } catch (cause) {
    // Chains of formulas that take all its stack, or the thread's, or results that take all its memory.
    if (!(cause instanceof WebAssembly.RuntimeError || cause instanceof RangeError)) throw cause
    throw new WorkbookError('too-large', 'The workbook is too large to be calculated.', { cause })
  }
}

async function calculateTrees(request: Request): Promise<SidecarRecalcResult | undefined> {
  if (isForEngine) return undefined
  trees ??= await TreeCalculation.openKnown(request)
  const result = await trees?.recalculate(request)
  if (trees && !trees.hasLacked) return result
  trees = undefined
  isForEngine = true
  return undefined
}

async function calculateInEngine(request: Request): Promise<SidecarRecalcResult> {
  if (calculation?.isWornOut) close()
  calculation ??= await Calculation.open(request, request)
  const result = await calculation.recalculate(request)
  if (!calculation.isOutgrown) return result
  const { lastRow } = calculation
  close()
  calculation = await Calculation.open(request, { ...request, lastRow })
  return await calculation.recalculate(request)
}

function close(): void {
  calculation?.close()
  calculation = undefined
  trees = undefined
}
