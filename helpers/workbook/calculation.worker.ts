// The thread that calculates one workbook.

import type { SidecarRecalcResult, SidecarRequests } from '../../main/xlsx/contract'
import { Calculation } from './calculation'
import { answerJobs } from './threads'

type Request = SidecarRequests['recalc_cells'] & SidecarRequests['open'] & { isOther: boolean }

let calculation: Calculation | undefined
let language: string | undefined

answerJobs({
  async recalc_cells(request: Request): Promise<SidecarRecalcResult> {
    // A request marked `isOther`, or one in another locale, drops the kept calculation, so that a
    // new one is opened below. Otherwise the same one goes on and takes in just what differs from
    // last time.
    if (request.isOther || request.locale !== language) calculation = undefined
    language = request.locale
    calculation ??= await Calculation.open(request)
    return calculation.recalculate(request)
  },
})
