// Whether a new workbook holds what its save was asked for. The helper reads it, which shares nothing with what wrote it.

import { UnsoundFileError } from '../../../../common'
import type { CellScalar, PackedCells, WorkbookCellEdit, WorkbookFile } from '../../../xlsx/contract'
import { LONGEST_TEXT, MAX_RANGE_CELLS } from '../../../xlsx/contract'
import { toA1Address, withoutColumns, withoutFutureFunctionMarkers } from '../../../xlsx/package'
import type { XlsxSidecarClient } from '../sessions/sidecar-client'
import { sheetsAfter } from './changes-of-request'
import { unpackEdits, type PackedRequest } from './packed-request'

type Written = Pick<WorkbookCellEdit, 'row' | 'column' | 'value' | 'formula'>

/** Edits that are read back of each list. Reading a million cells again would take as long as the save. */
const MOST_READ = 2_000

/** `stored` are the sheets of the workbook before, by the ids that the request has. */
export async function readBackWorkbook(
  helper: XlsxSidecarClient,
  file: Pick<WorkbookFile, 'sessionId' | 'sheets'>,
  request: PackedRequest,
  stored: ReadonlyMap<string, string>,
): Promise<void> {
  const names = sheetsAfter(request, stored)
  const wanted = [...names.values()]
  const found = file.sheets.map(({ name }) => name)
  if (wanted.length !== found.length || wanted.some((name, at) => name !== found[at])) lacks(`the sheets ${wanted.join(', ')}`)
  for (const [sheetId, cells] of cellsToRead(request)) {
    const sheet = file.sheets.find(({ name }) => name === names.get(sheetId))
    if (!sheet) continue
    // The header of a table shows the names of its columns, whatever was entered.
    const headers = sheet.tables.map(({ range }) => range.startRow)
    const checked = cells.filter(({ row }) => !headers.includes(row))
    for (const block of blocksOf(checked)) await readBlock(helper, file.sessionId, sheet, block)
  }
}

/** The first and the last edits by the ids of their sheets, but for cells that something else may have filled since. */
function cellsToRead({ editTexts, formulaValues, pivotAdditions, pivotRefreshUpdates }: PackedRequest): Map<string, Written[]> {
  const { edits, valueRows } = unpackEdits(editTexts.length > 2 ? [editTexts[0]!, editTexts.at(-1)!] : editTexts)
  const filled = new Set([...pivotAdditions, ...pivotRefreshUpdates].map(({ sheetId }) => sheetId))
  const spills = new Set(formulaValues.flatMap(({ sheetId, results }) => (results ? sheetId : [])))
  const written = new Map<string, Written[]>()
  const add = (sheetId: string, cell: Written): void => {
    if (filled.has(sheetId) || (cell.value === null && !cell.formula && spills.has(sheetId))) return
    const cells = written.get(sheetId)
    if (cells) cells.push(cell)
    else written.set(sheetId, [cell])
  }
  for (const { sheetId, writeValue, ...cell } of chosen(edits)) if (writeValue) add(sheetId, cell)
  for (const { sheetId, row, column, values } of chosen(valueRows)) add(sheetId, { row, column, value: values[0]! })
  return written
}

function chosen<T>(list: readonly T[]): readonly T[] {
  return list.length <= MOST_READ ? list : [...list.slice(0, MOST_READ / 2), ...list.slice(-MOST_READ / 2)]
}

/** Cells that can be read at once. */
function blocksOf(cells: readonly Written[]): Written[][] {
  const blocks: Written[][] = []
  let rows = { first: 0, last: 0 }
  let columns = { first: 0, last: 0 }
  for (const cell of cells) {
    const nextRows = { first: Math.min(rows.first, cell.row), last: Math.max(rows.last, cell.row) }
    const nextColumns = { first: Math.min(columns.first, cell.column), last: Math.max(columns.last, cell.column) }
    const size = (nextRows.last - nextRows.first + 1) * (nextColumns.last - nextColumns.first + 1)
    const block = blocks.at(-1)
    if (block && size <= MAX_RANGE_CELLS) {
      block.push(cell)
      ;[rows, columns] = [nextRows, nextColumns]
    } else {
      blocks.push([cell])
      rows = { first: cell.row, last: cell.row }
      columns = { first: cell.column, last: cell.column }
    }
  }
  return blocks
}

async function readBlock(
  helper: XlsxSidecarClient,
  sessionId: string,
  { id: sheetId, name }: { id: string; name: string },
  cells: readonly Written[],
): Promise<void> {
  const [rows, columns] = [cells.map(({ row }) => row), cells.map(({ column }) => column)]
  const range = {
    startRow: rows.reduce((a, b) => Math.min(a, b)),
    endRow: rows.reduce((a, b) => Math.max(a, b)),
    startColumn: columns.reduce((a, b) => Math.min(a, b)),
    endColumn: columns.reduce((a, b) => Math.max(a, b)),
  }
  const packed = JSON.parse(await helper.request('read_cells', { sessionId, sheetId, range })) as PackedCells
  const width = range.endColumn - range.startColumn + 1
  const placeOfRow = new Map(packed.rows.map((row, at) => [row + range.startRow, at * width]))
  const formulas = new Map(packed.more.map(({ at, formula }) => [at, formula]))
  // The last content of a cell that was written twice counts.
  for (const [place, { row, column, value, formula }] of new Map(cells.map(cell => [toA1Address(cell.row, cell.column), cell]))) {
    const at = placeOfRow.has(row) ? placeOfRow.get(row)! + column - range.startColumn : -1
    const isThere = formula !== undefined ? isSameFormula(formula, formulas.get(at)) : isSameValue(value, packed.values[at] ?? null)
    if (!isThere) lacks(`${name}!${place}`)
  }
}

/** Signs in which both may differ: apostrophes around names of sheets, and what files say for "@" and "A1#". */
const WAYS_OF_WRITING = /[\s'@#()]|\b(?:SINGLE|ANCHORARRAY)(?=\()/gi

/** Columns are called by now what the headers say. */
function isSameFormula(asked: string, found = ''): boolean {
  const [a, b] = [asked.replace(/^=/, ''), found].map(formula =>
    withoutColumns(withoutFutureFunctionMarkers(formula)).replaceAll(WAYS_OF_WRITING, ''),
  )
  return a!.toLowerCase() === b!.toLowerCase()
}

function isSameValue(asked: CellScalar, found: CellScalar): boolean {
  if (typeof asked !== 'string') return (asked ?? '') === (found ?? '')
  // Half a letter of two units is not written, and cells part lines in one way.
  const text = withoutHalves(asked).replaceAll('\r\n', '\n').slice(0, LONGEST_TEXT)
  return text === withoutHalves(String(found ?? ''))
}

/** Halves of letters become U+FFFD, which stands for what nobody can read. */
function withoutHalves(text: string): string {
  return Buffer.from(text).toString().replaceAll('\uFFFD', '')
}

function lacks(what: string): never {
  throw new UnsoundFileError('incomplete', `the new workbook lacks ${what}`)
}
