// The thread that calculates one workbook. It is replaced after any failure, since an engine that broke down stays broken.

import type { SidecarRequests } from '../../main/xlsx/contract'
import { Calculation } from './calculation'
import { answerJobs } from './threads'

let calculation: Calculation | undefined

answerJobs({
  async recalc_cells(request: SidecarRequests['recalc_cells'] & Omit<SidecarRequests['open'], 'path'>) {
    if (calculation?.isWornOut) {
      calculation.close()
      calculation = undefined
    }
    calculation ??= await Calculation.open(request)
    return calculation.recalculate(request)
  },
})
