// Answers the pages of the editor.

import { pasteAfterPress } from '../shared'
import { bytes, flag, list, oneOf, optional, shortText, text, wholeNumber } from '../../../common'
import { answerPages, checked } from '../../../runtime/channel-table'
import {
  saveEditsChunkSchema,
  workbookExportCsvRequestSchema,
  workbookExportPdfRequestSchema,
  workbookFormulaCellsRequestSchema,
  workbookMediaRequestSchema,
  workbookPivotRequestSchema,
  workbookRangeRequestSchema,
  workbookRecalcRequestSchema,
  workbookSaveEditsAbortSchema,
  workbookSaveEditsBeginSchema,
  workbookSaveEditsChunkSchema,
  workbookSaveRequestSchema,
  workbookSheetRequestSchema,
} from '../../xlsx/contract'
import { SHEETS, SHEETS_COMMANDS } from './channels'
import { checkOf } from './check-of'
import { sessionOf, type SheetsContext } from './context'
import { askCsvFormat, askForPdfPlace, exportCsv, exportPdf, printOnPaper, printPart } from './exports'
import { openDraft, openWorkbook } from './sessions/open-workbook'
import { pickPicture, readNamedPicture } from './pictures'
import { readPivotDefinition, recalculate, stopCalculating } from './sessions/read-workbook'
import { findRefusal } from './saving/make-workbook'
import { writeRecoveryCopy } from './saving/recovery-copies'
import { saveDocument } from './saving/save-document'
import { closeSession } from './sessions/sessions'

const saveRequest = checkOf(workbookSaveRequestSchema)
const saveEditsChunk = checkOf(workbookSaveEditsChunkSchema)
const saveEdits = checkOf(saveEditsChunkSchema)
const exportPdfRequest = checkOf(workbookExportPdfRequestSchema)

export function answerSheetsRequests(context: SheetsContext): void {
  const { shell, helper } = context
  answerPages(shell.runtime.channels, SHEETS, context.views, {
    openWorkbook: view => openWorkbook(context, view),
    findRefusal: checked([saveRequest], (view, request) => findRefusal(context, view, request)),
    openDraft: checked([saveRequest], (view, request) => openDraft(context, view, request)),
    closeWorkbook: checked([text], (view, sessionId) => closeSession(context, view, sessionId)),

    readRange: checked([checkOf(workbookRangeRequestSchema)], (view, request) => {
      sessionOf(view, request.sessionId)
      return helper.request('read_range', request)
    }),
    readCells: checked([checkOf(workbookRangeRequestSchema)], async (view, request) => {
      sessionOf(view, request.sessionId)
      return Buffer.from(await helper.request('read_cells', request))
    }),
    readSheet: checked([checkOf(workbookSheetRequestSchema)], (view, request) => {
      sessionOf(view, request.sessionId)
      return helper.request('read_sheet', request)
    }),
    readFormulaCells: checked([checkOf(workbookFormulaCellsRequestSchema)], async (view, request) => {
      sessionOf(view, request.sessionId)
      return Buffer.from(await helper.request('read_formula_cells', request))
    }),
    readMedia: checked([checkOf(workbookMediaRequestSchema)], (view, request) => {
      sessionOf(view, request.sessionId)
      return helper.request('read_media', request)
    }),
    recalculate: checked([checkOf(workbookRecalcRequestSchema)], (view, request) => recalculate(context, view, request)),
    readPivotDefinition: checked([checkOf(workbookPivotRequestSchema)], (view, request) => readPivotDefinition(view, request)),

    pickPicture: () => pickPicture(shell),
    readPicture: checked([text], ({ page }, path) => readNamedPicture(shell, page, path)),

    save: checked([saveRequest, optional(flag)], (view, request, keepsSession) => saveDocument(context, view, request, keepsSession)),
    beginSaveEdits: checked([checkOf(workbookSaveEditsBeginSchema)], (view, transfer) => {
      sessionOf(view, transfer.sessionId)
      view.transfers.begin(transfer)
    }),
    addSaveEdits: checked([checkOf(workbookSaveEditsChunkSchema.omit({ editsJson: true })), bytes], (view, place, editsBytes) => {
      const chunk = saveEditsChunk({ ...place, editsJson: new TextDecoder().decode(editsBytes) })
      const edits = saveEdits(JSON.parse(chunk.editsJson))
      view.transfers.addChunk(chunk, (Array.isArray(edits) ? edits : edits.valueRows).length)
    }),
    abortSaveEdits: checked([checkOf(workbookSaveEditsAbortSchema)], (view, { transferId, sessionId }) =>
      view.transfers.discard(transferId, sessionId),
    ),
    writeRecoveryCopy: checked([saveRequest], (view, request) => writeRecoveryCopy(context, view, request)),
    nameUntitled: checked([shortText], ({ file }, words) => file.nameAfter(words)),

    choosePdfPlace: checked([shortText], (view, name) => askForPdfPlace(context, view, name)),
    printPart: checked([shortText, exportPdfRequest], (view, printingId, request) => printPart(context, view, printingId, request)),
    exportPdf: checked([exportPdfRequest, text], (view, request, place) => exportPdf(context, view, request, place)),
    print: checked([exportPdfRequest], (view, request) => printOnPaper(context, view, request)),
    exportCsv: checked([checkOf(workbookExportCsvRequestSchema)], (view, request) => exportCsv(context, view, request)),
    askCsvFormat: view => askCsvFormat(context, view),
    paste: ({ page }) => pasteAfterPress(page),

    reportPendingEdits: checked([wholeNumber], (view, count) => void (view.pendingEdits = count)),
    reportCommands: checked([list(oneOf(...SHEETS_COMMANDS))], (view, commands) => {
      view.commands = commands
      shell.menuChanged()
    }),
    stopCalculating,
  })
}
