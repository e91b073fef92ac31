// Unsaved work, kept in the program's own folder: as a whole workbook, also that of old ones, or as the text file that a save would write.

import type { WorkbookSaveRequest } from '../../contract'
import type { SheetsContext, SheetsView } from '../context'
import { makeWorkbookBytes } from './make-workbook'
import { packRequest } from './packed-request'
import { csvBytes, readTextFile } from './text-file'

/** False when none could be made. */
export async function writeRecoveryCopy(context: SheetsContext, view: SheetsView, asked: WorkbookSaveRequest): Promise<boolean> {
  const request = await packRequest(view, asked)
  const { workbook, path } = view
  const isWanted = (): boolean => !view.isClosed && view.workbook === workbook
  if (workbook?.session.id !== request.sessionId || !workbook.hasRecovery || !path) return false
  try {
    const makeBytes = async (): Promise<Uint8Array | undefined> => {
      if (!isWanted()) return undefined
      const bytes = workbook.csv
        ? await csvBytes(context, { request, workbook }, await readTextFile(view, workbook))
        : await makeWorkbookBytes(context, view, request)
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
