// The thread of one opened workbook.

import type { SidecarRequests } from '../../main/xlsx/contract'
import { answerJobs } from './threads'
import { OpenWorkbook } from './workbook'

/**
 * Set by `open` and used by all other jobs, so these may come only after its answer. `Thread` sees
 * to that by sending one job at a time.
 */
let workbook: OpenWorkbook

answerJobs({
  async open({ sessionId, ...request }: SidecarRequests['open'] & { sessionId: string }) {
    workbook = await OpenWorkbook.open(request)
    return workbook.describe(sessionId, request)
  },
  read_range: (request: SidecarRequests['read_range']) => workbook.readRange(request),
  // A string already, which `answerJobs` encodes once more: the receiver parses twice.
  read_cells: async (request: SidecarRequests['read_cells']) => JSON.stringify(await workbook.readCells(request)),
  read_sheet: (request: SidecarRequests['read_sheet']) => workbook.readSheet(request),
  read_formula_cells: async (request: SidecarRequests['read_formula_cells']) => JSON.stringify(await workbook.readFormulaCells(request)),
  read_media: (request: SidecarRequests['read_media']) => workbook.readMedia(request),
})
