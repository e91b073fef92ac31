// From a page's save request to the user's file. The new workbook is made apart and opened before it takes the old one's place, so a save
// that ends well always has a workbook to go on with.

import { readFile } from 'node:fs/promises'
import { parse } from 'node:path'
import { ToldError } from '../../../../common'
import { readBackOfficeFile, tFiles, sha256Hex } from '../../shared'
import { tm, tellWriteFailure } from '../../../shell'
import type { WorkbookFile, WorkbookSaveRequest, WorkbookSaveResult } from '../../../xlsx/contract'
import { RefusedError } from '../../../xlsx/package'
import type { OpenWorkbook, SheetsContext, SheetsView, WorkbookSession } from '../context'
import { makeWorkbook, refuse } from './make-workbook'
import { packRequest, type PackedRequest } from './packed-request'
import { readBackWorkbook } from './read-back'
import { csvBytes, readBackCsv } from './text-file'
import { describeWorkbook } from '../sessions/open-workbook'
import { closeSession, openSession } from '../sessions/sessions'
import { tSheets } from '../texts'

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
  const askedAt = view.file.now()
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
    return await write(context, view, { request, workbook, chosenPath, askedAt, keepsSession })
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
  const isText = chosenPath === undefined && workbook.csv !== undefined
  if (isText && request.csvContent === undefined) throw new Error('A text file needs its text.')
  let made: MadeSave | undefined
  try {
    const isSaved = await view.file.save({
      chosenPath,
      askedAt,
      makeBytes: async () => {
        made ??= await makeSave(context, view, saving, isText)
        if (!isText) return made.bytes
        made.text ??= await csvBytes(context, saving)
        return made.text
      },
      readBack: async bytes => {
        const { soundness, file } = made!
        if (isText) return readBackCsv(saving, bytes)
        return Promise.all([soundness, readBackWorkbook(context.helper, file, request, workbook.session.sheetNames)])
      },
      whenChanged: () => Promise.reject(new ToldError(tSheets('errDiskChanged'))),
      written: () => goOn(context, view, saving, made!),
    })
    if (!isSaved) return { canceled: true }
  } catch (error) {
    if (made) await closeSession(context, view, made.session.id)
    throw error
  }
  return { canceled: false, file: describeWorkbook(view, made!.file), touchedEntries: made!.touchedEntries }
}

interface MadeSave {
  bytes: Uint8Array
  touchedEntries: string[]
  session: WorkbookSession
  file: WorkbookFile
  /** What tells whether a workbook is sound. */
  soundness?: Promise<void> | undefined
  /** What a text file says now. */
  text?: Uint8Array
}

async function makeSave(context: SheetsContext, view: SheetsView, { request, workbook }: Saving, isText: boolean): Promise<MadeSave> {
  const { snapshotPath, touchedEntries, changedEntries } = await makeWorkbook(context, view, request, true)
  const bytes = await readFile(snapshotPath)
  // While the helper opens it.
  const before = { source: workbook.session.snapshotPath, touched: changedEntries }
  const soundness = isText ? undefined : readBackOfficeFile(bytes, before)
  soundness?.catch(() => undefined)
  const { session, file } = await openSession(context, view, snapshotPath, sha256Hex(bytes)).catch(refuse)
  return { bytes, touchedEntries, session, file, soundness }
}

/** With the saved workbook, or with the one from which the save began. */
function goOn(
  context: SheetsContext,
  view: SheetsView,
  { workbook, chosenPath, keepsSession }: Saving,
  { session: saved, text }: MadeSave,
): void {
  const { hasRecovery } = workbook
  const csv = chosenPath === undefined ? workbook.csv : undefined
  view.workbook = {
    session: keepsSession ? workbook.session : saved,
    format: csv ? 'csv' : 'workbook',
    isRestored: false,
    hasRecovery,
    ...(csv && { csv: keepsSession ? csv : { ...csv, original: text! } }),
  }
  const outdated = keepsSession ? [saved.id] : [...view.sessions.keys()].filter(id => id !== saved.id)
  for (const id of outdated) void closeSession(context, view, id)
}
