// Answers the pages of the editor.

import { text, wholeNumber } from '../../../common'
import { answerPages, checked, type Check } from '../../../runtime/channel-table'
import {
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
} from '../contract'
import { SHEETS } from './channels'
import { sessionOf, type SheetsContext } from './context'
import { openWorkbook } from './open-workbook'
import { readPivotDefinition, recalculate } from './read-workbook'
import { closeSession } from './sessions'

/**
 * One check shared by the handlers that take a whole save request. `checkOf` is a function
 * declaration, so it can be called above the place where it is written.
 */
const saveRequest = checkOf(workbookSaveRequestSchema)

/**
 * Call it once the context has its helper, which is taken out here and then used by all the read
 * handlers.
 */
export function answerSheetsRequests(context: SheetsContext): void {
  const { shell, helper } = context
  // Each handler gets the view first, then the arguments of the page. The array given to `checked`
  // has one check per argument, in order, and a handler relies on its request having passed.
  answerPages(shell.runtime.channels, SHEETS, context.views, {
    openWorkbook: view => openWorkbook(context, view),
    openDraft: checked([saveRequest], (view, request) => notYet(view, request)),
    closeWorkbook: checked([text], (view, sessionId) => closeSession(context, view, sessionId)),

    readRange: checked([checkOf(workbookRangeRequestSchema)], (view, request) => {
      // The result is dropped: the call is there to tie the session id to this view before the
      // helper is asked. It has to stay ahead of the request, which goes to the helper as the page
      // sent it, once checked.
      sessionOf(view, request.sessionId)
      return helper.request('read_range', request)
    }),
    readSheet: checked([checkOf(workbookSheetRequestSchema)], (view, request) => {
      sessionOf(view, request.sessionId)
      return helper.request('read_sheet', request)
    }),
    readFormulaCells: checked([checkOf(workbookFormulaCellsRequestSchema)], (view, request) => {
      sessionOf(view, request.sessionId)
      return helper.request('read_formula_cells', request)
    }),
    readMedia: checked([checkOf(workbookMediaRequestSchema)], (view, request) => {
      // Media follow the same order as the cells: first the session, then the helper, whose answer
      // goes back unchanged.
      sessionOf(view, request.sessionId)
      return helper.request('read_media', request)
    }),
    recalculate: checked([checkOf(workbookRecalcRequestSchema)], (view, request) => recalculate(context, view, request)),
    readPivotDefinition: checked([checkOf(workbookPivotRequestSchema)], (view, request) => readPivotDefinition(view, request)),

    pickPicture: notYet,
    readPicture: checked([text], (view, request) => notYet(view, request)),

    save: checked([saveRequest], (view, request) => notYet(view, request)),
    beginSaveEdits: checked([checkOf(workbookSaveEditsBeginSchema)], (view, request) => notYet(view, request)),
    addSaveEdits: checked([checkOf(workbookSaveEditsChunkSchema)], (view, request) => notYet(view, request)),
    abortSaveEdits: checked([checkOf(workbookSaveEditsAbortSchema)], (view, request) => notYet(view, request)),
    writeRecoveryCopy: checked([saveRequest], (view, request) => notYet(view, request)),
    nameUntitled: checked([text], (view, request) => notYet(view, request)),

    exportPdf: checked([checkOf(workbookExportPdfRequestSchema)], (view, request) => notYet(view, request)),
    print: checked([checkOf(workbookExportPdfRequestSchema)], (view, request) => notYet(view, request)),
    exportCsv: checked([checkOf(workbookExportCsvRequestSchema)], (view, request) => notYet(view, request)),
    askCsvFormat: notYet,

    reportPendingEdits: checked([wholeNumber], (view, count) => void (view.pendingEdits = count)),
    stopCalculating: notYet,
  })
}

/** What the page and this host have agreed on, and the host does not do yet. */
function notYet(...asked: readonly unknown[]): never {
  // Returning `never` lets it stand in for a handler of any result type. The number is the count
  // of arguments, 2 where it is called with the view and a request.
  throw new Error(`This is not built yet (${asked.length}).`)
}

/**
 * Anything with a `parse` will do, so this does not depend on the schema library. `parse` has to
 * throw on a bad value; what it returns, not what was sent, is what the handler receives.
 */
function checkOf<Value>(schema: { parse: (value: unknown) => Value }): Check<Value> {
  return value => schema.parse(value)
}
