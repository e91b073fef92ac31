// From a page's save request to the user's file. The new workbook is made apart and opened before it takes the old one's place, so a save
// that ends well always has a workbook to go on with.

import { readFile } from 'node:fs/promises'
import { parse } from 'node:path'
import { ToldError } from '../../../../common'
import type { ReadonlyBytes } from '../../../../common'
import { readBackOfficeFile, replaceFile, tFiles, sha256Hex, type KnownFile, type Replacement } from '../../../hosts/shared'
import { tm, tellWriteFailure } from '../../../shell'
import type { WorkbookSaveRequest, WorkbookSaveResult } from '../../contract'
import { RefusedError } from '../../package'
import type { OpenWorkbook, SheetsContext, SheetsView, WorkbookSession } from '../context'
import { makeWorkbook, refuse } from './make-workbook'
import { packRequest, type PackedRequest } from './packed-request'
import { readBackWorkbook } from './read-back'
import { csvBytes, readBackCsv, readTextFile } from './text-file'
import { describeWorkbook } from '../sessions/open-workbook'
import { closeSession, openSession } from '../sessions/sessions'
import { tSheets } from '../texts'

/** The file got another name while the workbook was on its way: a second one of the old name must not appear. */
class FileRenamed extends Error {}

interface Saving {
  request: PackedRequest
  workbook: OpenWorkbook
  /** Missing when the workbook goes back to where it came from. */
  chosenPath?: string
  askedAt: number
  /** The page goes on with its session, and sends all edits again with the next save. */
  keepsSession: boolean
}

export async function saveDocument(
  context: SheetsContext,
  view: SheetsView,
  asked: WorkbookSaveRequest,
  keepsSession = false,
): Promise<WorkbookSaveResult> {
  const askedAt = context.recovery.now()
  const request = await packRequest(view, asked)
  const { workbook, path } = view
  if (!workbook || workbook.session.id !== request.sessionId) throw new Error('Unknown workbook session.')
  const isInPlace = request.mode === 'save' && path !== undefined && workbook.format !== 'old'
  const chosenPath = isInPlace ? undefined : await askForPlace(context, view, workbook)
  if (!isInPlace && chosenPath === undefined) return { canceled: true }
  if (chosenPath && /\.csv$/i.test(chosenPath)) {
    // The page has the text of its sheets, and writes it by `exportCsv`.
    view.chosenPlaces.csv.add(chosenPath)
    return { canceled: true, csvSaveAsPath: chosenPath }
  }
  try {
    return await context.saves.take(chosenPath ?? path!, () =>
      write(context, view, { request, workbook, chosenPath, askedAt, keepsSession }),
    )
  } catch (error) {
    console.error('[sheets] a workbook could not be saved:', error)
    if (error instanceof RefusedError) return { canceled: true, refused: error.refusal }
    tellWriteFailure(error)
  }
}

/** A workbook with macros stays one; all others may become text files. */
async function askForPlace({ shell }: SheetsContext, { page, path }: SheetsView, { format }: OpenWorkbook): Promise<string | undefined> {
  const hasMacros = /\.xlsm$/i.test(path ?? '')
  const base = path === undefined ? tm('untitledSheet') : parse(path).name
  const title = format === 'csv' ? tSheets('csvSaveAsNotice') : tFiles('dlgSaveAs')
  const filters = hasMacros
    ? [{ name: tSheets('filterXlsm'), extensions: ['xlsm'] }]
    : [
        { name: tm('filterExcel'), extensions: ['xlsx'] },
        { name: tSheets('filterCsv'), extensions: ['csv'] },
      ]
  return shell.fileDialogs.saveDocument({ title, startPath: `${base}.${hasMacros ? 'xlsm' : 'xlsx'}`, filters }, page)
}

async function write(context: SheetsContext, view: SheetsView, saving: Saving): Promise<WorkbookSaveResult> {
  const { request, workbook, chosenPath, askedAt } = saving
  const { snapshotPath, touchedEntries, changedEntries } = await makeWorkbook(context, view, request, true)
  const bytes = await readFile(snapshotPath)
  const isText = chosenPath === undefined && workbook.csv !== undefined
  // While the helper opens it.
  const before = { source: workbook.session.snapshotPath, touched: changedEntries }
  const soundness = isText ? undefined : readBackOfficeFile(bytes, before)
  soundness?.catch(() => undefined)
  const { session, file } = await openSession(context, view, snapshotPath, sha256Hex(bytes)).catch(refuse)
  const oldPath = view.path
  const textFile = isText ? await readTextFile(view, workbook) : undefined
  try {
    if (!isText) {
      const readBack = () => Promise.all([soundness, readBackWorkbook(context.helper, file, request, workbook.session.sheetNames)])
      await replaceUserFile(context, view, saving, { makeBytes: async () => bytes, readBack })
    } else if (request.csvContent !== undefined) {
      const readBack = (made: ReadonlyBytes): Promise<void> => readBackCsv(saving, made, textFile)
      await replaceUserFile(context, view, saving, { makeBytes: () => csvBytes(context, saving, textFile), readBack })
    }
  } catch (error) {
    await closeSession(context, view, session.id)
    throw error
  }
  goOn(context, view, saving, session, textFile)
  for (const name of new Set([oldPath, view.path])) {
    if (name !== undefined) await context.recovery.clearRecoveryCopy(name, { by: view.page.id, askedAt })
  }
  if (!view.isClosed) context.shell.documents.saved(view.page, view.path!)
  return { canceled: false, file: describeWorkbook(view, file), touchedEntries }
}

/** With the saved workbook, or with the one from which the save began. */
function goOn(
  context: SheetsContext,
  view: SheetsView,
  { request, workbook, chosenPath, keepsSession }: Saving,
  saved: WorkbookSession,
  textFile: Uint8Array | undefined,
): void {
  const { hasRecovery } = workbook
  const csv = chosenPath === undefined ? workbook.csv : undefined
  const hash = request.csvContent === undefined ? undefined : view.file.diskState?.hash
  view.workbook = {
    session: keepsSession ? workbook.session : saved,
    format: csv ? 'csv' : 'workbook',
    isRestored: false,
    hasRecovery,
    // The session that goes on does not say what was saved: without the file from before, the next save writes the whole sheet again.
    ...(csv && { csv: { sheetId: csv.sheetId, ...(keepsSession ? { original: textFile } : { hash }) } }),
  }
  const outdated = keepsSession ? [saved.id] : [...view.sessions.keys()].filter(id => id !== saved.id)
  for (const id of outdated) void closeSession(context, view, id)
}

/** In place it is written where it lies by then; elsewhere the user has chosen what goes. */
async function replaceUserFile(
  { recovery }: SheetsContext,
  view: SheetsView,
  { chosenPath, askedAt }: Saving,
  { makeBytes, readBack }: { makeBytes: () => Promise<Uint8Array>; readBack: Replacement['readBack'] },
): Promise<void> {
  const by = view.page.id
  const file: KnownFile = chosenPath === undefined ? view.file : {}
  for (;;) {
    const path = chosenPath ?? view.path!
    let bytes: Uint8Array | undefined
    try {
      await replaceFile(path, file, {
        makeBytes: async () => (bytes = await makeBytes()),
        readBack,
        whenChanged: () => Promise.reject(new ToldError(tSheets('errDiskChanged'))),
        async beforeReplace(mtimeMs) {
          await recovery.dateLikeFile(path, mtimeMs, { by, askedAt })
          if (view.isClosed) throw new Error('The workbook was given up while it was saved.')
          if (chosenPath === undefined && view.path !== path) throw new FileRenamed()
        },
        keepSafe: () => recovery.keepSafe(path, async () => bytes, by, askedAt),
      })
    } catch (error) {
      if (error instanceof FileRenamed) continue
      throw error
    }
    // From here on it follows a rename.
    if (chosenPath !== undefined) {
      view.path = path
      view.file = file
    }
    return
  }
}
