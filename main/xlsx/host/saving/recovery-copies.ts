// Unsaved work of workbooks, also of old ones, kept as whole workbooks in the program's own folder.

import type { WorkbookSaveRequest } from '../../contract'
import type { SheetsContext, SheetsView } from '../context'
import { makeWorkbookBytes } from './make-workbook'
import { packRequest } from './packed-request'

/** False when none could be made. */
export async function writeRecoveryCopy(context: SheetsContext, view: SheetsView, asked: WorkbookSaveRequest): Promise<boolean> {
  const request = await packRequest(view, asked)
  const { workbook, path } = view
  const isWanted = (): boolean => !view.isClosed && view.workbook === workbook
  if (workbook?.session.id !== request.sessionId || workbook.format === 'csv' || !workbook.hasRecovery || !path) return false
  try {
    const makeBytes = async (): Promise<Uint8Array | undefined> => {
      const bytes = isWanted() ? await makeWorkbookBytes(context, view, request) : undefined
      return isWanted() ? bytes : undefined
    }
    return await context.recovery.write(path, makeBytes, view.page.id)
  } catch (error) {
    console.warn('[sheets] recovery copy failed:', error)
    return false
  }
}

/** The user gives the changes up. What an earlier session has left is offered again, since he was asked about the later changes alone. */
export async function forgetUnsavedWork({ recovery }: SheetsContext, { path, page, workbook }: SheetsView): Promise<void> {
  // While it opens, the copy waits for the user's answer.
  if (path === undefined || !workbook) return
  if (workbook.isRestored) recovery.putOff(path)
  else await recovery.clearRecoveryCopy(path, { by: page.id, askedAt: Infinity })
}
