// The workbook as a page has it: the session's private copy with everything that the user has done since.

import { readFile } from 'node:fs/promises'
import { errorCode, errorText } from '../../../../common'
import { REFUSAL_CODES, type WorkbookRefusal, type WorkbookSaveRequest } from '../../../xlsx/contract'
import { RefusedError } from '../../../xlsx/package'
import { sessionOf, type SheetsContext, type SheetsView } from '../context'
import { systemShortDate } from '../sessions/sessions'
import { packRequest, type PackedRequest } from './packed-request'
import { saveRequestedWorkbook, tryRequestedWorkbook } from './save-workbook'

export interface MadeWorkbook {
  /** A private file, which whoever asked for it removes. */
  snapshotPath: string
  touchedEntries: string[]
  /** The same with those that came and went. */
  changedEntries: string[]
}

/** `isForUser`: his file is made of it. Fails with a `RefusedError`, or as files do. */
export async function makeWorkbook(
  context: SheetsContext,
  view: SheetsView,
  request: PackedRequest,
  isForUser = false,
): Promise<MadeWorkbook> {
  const { snapshotPath: sourcePath, id: _id, ...session } = sessionOf(view, request.sessionId)
  const snapshotPath = context.copies.newPlace(view.page.id)
  const shortDateFormat = systemShortDate(context)
  const order = { ...session, sourcePath, targetPath: snapshotPath, request, shortDateFormat, isForUser }
  const { touchedEntries, addedEntries, removedEntries } = await saveRequestedWorkbook(order).catch(async (error: unknown) => {
    await context.copies.remove(snapshotPath)
    return refuse(error)
  })
  return { snapshotPath, touchedEntries, changedEntries: [...touchedEntries, ...addedEntries, ...removedEntries] }
}

/** Whether a save could write the workbook as it is now: null, or why it could not. */
export async function findRefusal(context: SheetsContext, view: SheetsView, asked: WorkbookSaveRequest): Promise<WorkbookRefusal | null> {
  const request = await packRequest(view, asked)
  const { snapshotPath: sourcePath, id: _id, ...session } = sessionOf(view, request.sessionId)
  const order = { ...session, sourcePath, request, shortDateFormat: systemShortDate(context) }
  return tryRequestedWorkbook(order)
    .then(() => null, refuse)
    .catch(toldRefusal)
}

/** What was refused is an answer. Other failures stay failures. */
export function toldRefusal(error: unknown): WorkbookRefusal {
  if (!(error instanceof RefusedError)) throw error
  console.warn('[sheets] a change was refused:', error.message)
  return error.refusal
}

/** What threads throw has lost its class. A code that is none of a refusal or of the file system is a fault of ours. */
export function refuse(error: unknown): never {
  const code = errorCode(error) ?? ''
  if (/^E[A-Z]+$/.test(code)) throw error
  const known = REFUSAL_CODES.find(one => one === code) ?? 'not-taken'
  throw new RefusedError(errorText(error), { code: known, about: (error as RefusedError).about }, { cause: error })
}

export async function makeWorkbookBytes(context: SheetsContext, view: SheetsView, request: PackedRequest): Promise<Uint8Array> {
  const { snapshotPath } = await makeWorkbook(context, view, request)
  try {
    return await readFile(snapshotPath)
  } finally {
    await context.copies.remove(snapshotPath)
  }
}
