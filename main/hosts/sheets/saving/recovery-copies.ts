// Unsaved work, kept in the program's own folder: as a whole workbook, also that of old ones, or as the text file that a save would write.

import type { WorkbookSaveRequest } from '../../../xlsx/contract'
import type { SheetsContext, SheetsView } from '../context'
import { makeWorkbookBytes } from './make-workbook'
import { packRequest } from './packed-request'
import { csvBytes } from './text-file'

/** False when none could be made. */
export async function writeRecoveryCopy(context: SheetsContext, view: SheetsView, asked: WorkbookSaveRequest): Promise<boolean> {
  const request = await packRequest(view, asked)
  const { workbook, file } = view
  const isWanted = (): boolean => view.workbook === workbook
  if (workbook?.session.id !== request.sessionId || !workbook.hasRecovery) return false
  return file.keep(async () => {
    if (!isWanted()) return undefined
    const bytes = workbook.csv ? await csvBytes(context, { request, workbook }) : await makeWorkbookBytes(context, view, request)
    return isWanted() ? bytes : undefined
  })
}
