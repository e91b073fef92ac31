// Text files keep what nobody has changed as it was written.

import { readFile } from 'node:fs/promises'
import { UnsoundFileError, forReading, getUiLang, type ReadonlyBytes } from '../../../../common'
import { readBackText, sha256Hex } from '../../shared'
import type { WorkbookFormulaCellsResult } from '../../../xlsx/contract'
import { markedUtf8 } from '../../../xlsx/csv'
import type { OpenWorkbook, SheetsContext, SheetsView } from '../context'
import { inCsvWorker } from '../in-csv-worker'
import { legacyCsvCharset } from '../sessions/open-workbook'
import type { PackedRequest } from './packed-request'

interface TextSaving {
  request: PackedRequest
  workbook: OpenWorkbook
}

/** As it was when it said the same as the session. Undefined when it was deleted or changed, or nobody knows what it says. */
export async function readTextFile({ path }: SheetsView, { csv }: OpenWorkbook): Promise<Uint8Array | undefined> {
  if (csv?.original || csv?.hash === undefined) return csv?.original
  const bytes = await readFile(path!).catch(() => undefined)
  return bytes && (await sha256Hex(bytes)) === csv.hash ? bytes : undefined
}

/** The file as it is, with the changes of its sheet alone. */
export async function csvBytes(
  { helper }: SheetsContext,
  { request, workbook }: TextSaving,
  file: Uint8Array | undefined,
): Promise<Uint8Array> {
  const { csvContent = '', editTexts, structuralOps, bulkConstantFills = [], sheetOps, formulaValues } = request
  const { csv, session } = workbook
  const { sheetId } = csv!
  const isGone = !session.sheetNames.has(sheetId) || sheetOps.some(op => op.kind === 'remove-sheet' && op.sheetId === sheetId)
  if (!file || isGone) return markedUtf8(csvContent)
  const stored = await helper.request('read_formula_cells', { sessionId: session.id, sheetId })
  const { cells: formulas } = JSON.parse(stored) as WorkbookFormulaCellsResult
  const isItsOwn = (change: { sheetId: string }): boolean => change.sheetId === sheetId
  const changes = {
    ops: structuralOps.filter(isItsOwn),
    fills: bulkConstantFills.filter(isItsOwn),
    formulas: formulas.map(({ row, column, value }) => ({ row, column, value })),
    results: formulaValues.filter(isItsOwn).map(({ row, column, value }) => ({ row, column, value })),
  }
  return inCsvWorker('updateCsv', file, csvContent, { ...changes, editTexts, sheetId }, legacyCsvCharset(getUiLang()), getUiLang())
}

export async function readBackCsv({ request, workbook }: TextSaving, made: ReadonlyBytes, old: Uint8Array | undefined): Promise<void> {
  const { csvContent = '', editTexts } = request
  const text = `\ufeff${csvContent}`
  if (!old) return readBackText(made, text)
  const missing = await inCsvWorker('missingText', forReading(made), editTexts, workbook.csv!.sheetId, legacyCsvCharset(getUiLang()))
  if (missing !== undefined) throw new UnsoundFileError('incomplete', `the text file lacks "${missing.slice(0, 100)}"`)
}
