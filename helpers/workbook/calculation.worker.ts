// The thread that calculates one workbook. It is replaced after any failure, since an engine that broke down stays broken.

import { workerData } from 'node:worker_threads'
import type { SidecarRequests } from '../../main/xlsx/contract'
import { Calculation, loadEngine } from './calculation'
import { WorkbookError } from './package'
import { answerJobs } from './threads'

loadEngine(workerData as WebAssembly.Module)

let calculation: Calculation | undefined

answerJobs({
  async recalc_cells(request: SidecarRequests['recalc_cells'] & SidecarRequests['open'] & { isOther: boolean }) {
    if (request.isOther || calculation?.isWornOut) {
      calculation?.close()
      calculation = undefined
    }
    try {
      calculation ??= await Calculation.open(request)
      return await calculation.recalculate(request)
    } catch (cause) {
      // Chains of formulas that take all its stack, or the thread's, or results that take all its memory.
      if (!(cause instanceof WebAssembly.RuntimeError || cause instanceof RangeError)) throw cause
      throw new WorkbookError('too-large', 'The workbook is too large to be calculated.', { cause })
    }
  },
})
