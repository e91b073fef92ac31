// The workbook as a page has it: the session's private copy with everything that the user has done since.

import { readFile, rm } from 'node:fs/promises'
import type { WorkbookSaveRequest } from '../../contract'
import { changesOfRequest } from './changes-of-request'
import { sessionOf, type SheetsContext, type SheetsView } from '../context'
import { saveWorkbook } from './save-workbook'
import { snapshotPlace, systemShortDate } from '../sessions/sessions'

export interface MadeWorkbook {
  /** A private file, which whoever asked for it removes. */
  snapshotPath: string
  touchedEntries: string[]
}

export async function makeWorkbook(context: SheetsContext, view: SheetsView, request: WorkbookSaveRequest): Promise<MadeWorkbook> {
  const session = sessionOf(view, request.sessionId)
  const changes = changesOfRequest(request, session.sheetNames, systemShortDate(context))
  const snapshotPath = snapshotPlace(context)
  const { touchedEntries } = await saveWorkbook({ sourcePath: session.snapshotPath, targetPath: snapshotPath, changes })
  return { snapshotPath, touchedEntries }
}

export async function makeWorkbookBytes(context: SheetsContext, view: SheetsView, request: WorkbookSaveRequest): Promise<Uint8Array> {
  const { snapshotPath } = await makeWorkbook(context, view, request)
  try {
    return await readFile(snapshotPath)
  } finally {
    await rm(snapshotPath, { force: true })
  }
}

/** Takes the edits that came ahead of the request. */
export function withTransferredEdits({ transfers }: SheetsView, request: WorkbookSaveRequest): WorkbookSaveRequest {
  const { editsTransferId, sessionId, edits } = request
  if (editsTransferId === undefined) return request
  if (edits.length > 0) throw new Error('Save request mixes inline and transferred edits.')
  return { ...request, edits: transfers.take(editsTransferId, sessionId) }
}
