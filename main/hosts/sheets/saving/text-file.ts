// Text files keep what nobody has changed as it was written.

import { UnsoundFileError, forReading, getUiLang, type ReadonlyBytes } from '../../../../common'
import type { WorkbookFormulaCellsResult } from '../../../xlsx/contract'
import type { OpenWorkbook, SheetsContext } from '../context'
import { inCsvWorker } from '../in-csv-worker'
import { legacyCsvCharset } from '../sessions/open-workbook'
import type { PackedRequest } from './packed-request'

interface TextSaving {
  request: PackedRequest
  workbook: OpenWorkbook
}

/** The file as it was, with the changes of its sheet alone. Where that has gone, another one is written in the same way. */
export async function csvBytes({ helper }: SheetsContext, { request, workbook }: TextSaving): Promise<Uint8Array> {
  const { csvContent = '', editTexts, structuralOps, bulkConstantFills = [], sheetOps, formulaValues } = request
  const { csv, session } = workbook
  // The caller must pass a workbook that was opened from a text file, as csv is not checked.
  const { sheetId, original } = csv!
  const writing = [legacyCsvCharset(getUiLang()), getUiLang()] as const
  // The sheet may be gone from the session already or be removed by this very request. Then no
  // line of the original can be matched, and the page's content is written in full.
  const isGone = !session.sheetNames.has(sheetId) || sheetOps.some(op => op.kind === 'remove-sheet' && op.sheetId === sheetId)
  if (isGone) return inCsvWorker('rewriteCsv', original, csvContent, ...writing)
  // These values come from the session's workbook, before the request's changes. They go along
  // beside the new results, so that the worker has both.
  const stored = await helper.request('read_formula_cells', { sessionId: session.id, sheetId })
  const { cells: formulas } = JSON.parse(stored) as WorkbookFormulaCellsResult
  // A text file holds one sheet, so changes to others are left out.
  const isItsOwn = (change: { sheetId: string }): boolean => change.sheetId === sheetId
  const changes = {
    ops: structuralOps.filter(isItsOwn),
    fills: bulkConstantFills.filter(isItsOwn),
    formulas: formulas.map(({ row, column, value }) => ({ row, column, value })),
    results: formulaValues.filter(isItsOwn).map(({ row, column, value }) => ({ row, column, value })),
  }
  return inCsvWorker('updateCsv', original, csvContent, { ...changes, editTexts, sheetId }, ...writing)
}

/**
 * Checks the bytes just made: if an edited text cannot be found in them, the save fails with that
 * text.
 */
export async function readBackCsv({ request, workbook }: TextSaving, made: ReadonlyBytes): Promise<void> {
  const missing = await inCsvWorker(
    'missingText',
    forReading(made),
    request.editTexts,
    workbook.csv!.sheetId,
    legacyCsvCharset(getUiLang()),
  )
  // A cell may be very long, so the message quotes at most 100 characters.
  if (missing !== undefined) throw new UnsoundFileError('incomplete', `the text file lacks "${missing.slice(0, 100)}"`)
}
