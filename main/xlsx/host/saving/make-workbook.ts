// The workbook as a page has it: the session's private copy with everything that the user has done since.

import { readFile } from 'node:fs/promises'
import { sessionOf, type SheetsContext, type SheetsView } from '../context'
import { systemShortDate } from '../sessions/sessions'
import type { PackedRequest } from './packed-request'
import { saveRequestedWorkbook } from './save-workbook'

export interface MadeWorkbook {
  /** A private file, which whoever asked for it removes. */
  snapshotPath: string
  touchedEntries: string[]
  /** The same with those that came and went. */
  changedEntries: string[]
}

export async function makeWorkbook(context: SheetsContext, view: SheetsView, request: PackedRequest): Promise<MadeWorkbook> {
  const { snapshotPath: sourcePath, sheetNames } = sessionOf(view, request.sessionId)
  const snapshotPath = context.copies.newPlace()
  const order = { sourcePath, targetPath: snapshotPath, request, sheetNames, shortDateFormat: systemShortDate(context) }
  const { touchedEntries, addedEntries, removedEntries } = await saveRequestedWorkbook(order)
  return { snapshotPath, touchedEntries, changedEntries: [...touchedEntries, ...addedEntries, ...removedEntries] }
}

export async function makeWorkbookBytes(context: SheetsContext, view: SheetsView, request: PackedRequest): Promise<Uint8Array> {
  const { snapshotPath } = await makeWorkbook(context, view, request)
  try {
    return await readFile(snapshotPath)
  } finally {
    await context.copies.remove(snapshotPath)
  }
}
