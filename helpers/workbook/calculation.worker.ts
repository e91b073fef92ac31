// The thread that calculates one workbook. It is replaced after any failure, since an engine that broke down stays broken.

import type { SidecarRequests } from '../../main/xlsx/contract'
import { Calculation } from './calculation'
import { WorkbookError } from './package'
import { answerJobs } from './threads'

let calculation: Calculation | undefined

answerJobs({
  async recalc_cells(request: SidecarRequests['recalc_cells'] & Omit<SidecarRequests['open'], 'path'>) {
    if (calculation?.isWornOut) {
      calculation.close()
      calculation = undefined
    }
    try {
      calculation ??= await Calculation.open(request)
      return await calculation.recalculate(request)
    } catch (cause) {
      // Chains of formulas that take all its stack, or results that take all its memory.
      if (!(cause instanceof WebAssembly.RuntimeError)) throw cause
      throw new WorkbookError('too-large', 'The workbook is too large to be calculated.', { cause })
    }
  },
})
