// What a person does in a workbook within some minutes, one thing after the other, and what has become of it.

import { readFileSync } from 'node:fs'
import { errorText } from '../../common'
import { LAST_COLUMN, LAST_ROW, type CellArea, type CellScalar } from '../../main/xlsx/contract'
import { toA1Address } from '../../main/xlsx/package'
import { filteredOut } from '../../modules/sheets/book/filters-now'
import { readRows } from '../../modules/sheets/book/read-cells'
import { copyCells, pasteCopied, type CopiedCells, type PasteWhat } from '../../modules/sheets/editing/clipboard'
import { clearAll, clearContents, toggleMerge } from '../../modules/sheets/editing/contents'
import { removeDuplicates } from '../../modules/sheets/editing/duplicates'
import { fillArea, fillFromEdge } from '../../modules/sheets/editing/fill'
import { toggleStyle } from '../../modules/sheets/editing/formats'
import { refusalOf, sheetRefusal } from '../../modules/sheets/editing/guard'
import { deleteSelected, insertIntoLists, setHidden } from '../../modules/sheets/editing/rows-columns'
import { canCopySheet, copySheet, deleteSheet, insertSheet, setSheetHidden } from '../../modules/sheets/editing/sheets'
import { sortSelection } from '../../modules/sheets/editing/sort'
import type { SheetsEditor } from '../../modules/sheets/editor/sheets-editor'
import { growTableOver } from '../../modules/sheets/features/tables/grow-table'
import type { SheetCells } from '../../modules/sheets/formula/cell-ranges'
import { cellsOfName, definedNames } from '../../modules/sheets/formula/defined-names'
import { editCells } from '../../modules/sheets/model/edits/cells'
import type { Lines } from '../../modules/sheets/model/edits/lines'
import { moveSheet, renameSheet } from '../../modules/sheets/model/edits/sheets'
import { areaOf, lastRange } from '../../modules/sheets/model/selection'
import type { Place } from '../../modules/sheets/model/steps'
import { numbersFrom } from './random-numbers'
import { openSheetsDesk, type SheetsDesk } from './sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from './sheets-editor'

export { openSheetsDesk }

/** By the names of sheets and the addresses of cells. Errors are null. */
export type ShownCells = Record<string, Record<string, { value: string | number | null; isFormula: boolean }>>

export interface WorkedWorkbook {
  /** One line for each act. */
  log: readonly string[]
  /** Before the first. */
  opened: ShownCells
  /** What was cut and is nowhere. */
  lost: readonly string[]
  /** Cells that are not as in the file once all is undone. */
  notUndone: readonly string[]
  /** After all acts. */
  shown: ShownCells
  /** Missing when it could not be saved. */
  bytes?: Uint8Array
  /** Rules, charts and names that are others when the saved file is opened. */
  notKept?: readonly string[]
  failure?: string
}

const ACTS = 20
const MOST_CELLS = 60_000

/** Undefined for workbooks that are too large to be read whole each time. The file is called as `name`, in a folder of the desk. */
export async function workIn(desk: SheetsDesk, name: string, bytes: Uint8Array, seed: number): Promise<WorkedWorkbook | undefined> {
  const path = desk.file(name, bytes)
  const editor = await openSheetsEditor(desk, path)
  try {
    const sizes = editor.book.workbook.sheets.map(sheet => editor.book.usedArea(sheet))
    if (sizes.reduce((sum, { endRow, endColumn }) => sum + (endRow + 1) * (endColumn + 1), 0) > MOST_CELLS) return undefined
    const opened = await shownCells(editor)
    const random = numbersFrom(seed)
    const [log, lost]: string[][] = [[], []]
    for (let act = 0; act < ACTS; act++) {
      log!.push(await doSomething(editor, random, lost!))
      // A change that no save could write is taken back.
      await editor.calculation.accepted()
    }
    while (editor.snapshot.canUndo) editor.undo()
    const notUndone = differences(opened, await shownCells(editor))
    while (editor.snapshot.canRedo) editor.redo()
    const shown = await shownCells(editor)
    const acts = { log: log!, lost: lost!, opened, notUndone }
    try {
      const beside = besideCells(editor)
      await saveSheetsEditor(editor)
      const bytes = readFileSync(path)
      const again = await openSheetsEditor(desk, desk.file(`again-${name}`, bytes))
      const kept = besideCells(again)
      again.close()
      const notKept = [...new Set([...Object.keys(beside), ...Object.keys(kept)])]
        .filter(one => beside[one] !== kept[one])
        .map(one => `${one}: ${kept[one]} instead of ${beside[one]}`)
      return { ...acts, shown, bytes, notKept }
    } catch (error) {
      return { ...acts, shown, failure: errorText(error) }
    }
  } finally {
    editor.close()
    for (const { id, kind } of desk.shell.tabs()) if (kind === 'sheets') await desk.shell.closeTab(id)
  }
}

async function shownCells(editor: SheetsEditor): Promise<ShownCells> {
  const shown: ShownCells = {}
  for (const sheet of editor.book.workbook.sheets) {
    // Other programs compute pivot tables anew, in their own words.
    if (editor.book.feature(sheet, 'pivotTables').length > 0) continue
    const cells: ShownCells[string] = {}
    for await (const { row, cells: ofRow } of readRows(editor, sheet)) {
      for (const { column, cell } of ofRow) {
        const value = plain(cell.value)
        if (value !== '') cells[toA1Address(row, column)] = { value, isFormula: cell.formula !== undefined }
      }
    }
    shown[sheet.name] = cells
  }
  return shown
}

/** What reads cells without being one. */
function besideCells({ book }: SheetsEditor): Record<string, string> {
  const found: Record<string, string> = {}
  // Who has lost his cells may still say where they were.
  const gone = (formula = ''): string => formula.replaceAll(/[^,(]*#REF!/g, '#REF!')
  for (const sheet of book.workbook.sheets) {
    for (const kind of ['validation', 'conditionalFormats'] as const) {
      const rules = book.feature(sheet, kind).map(({ ranges, formulas }) => JSON.stringify([ranges, formulas]))
      found[`${kind} of ${sheet.name}`] = rules.sort().join()
    }
    const charts = book.feature(sheet, 'drawings').flatMap(({ chart }) => (chart ? [chart.series.map(one => gone(one.valuesRef))] : []))
    found[`charts of ${sheet.name}`] = JSON.stringify(charts)
    found[`pivot tables of ${sheet.name}`] = String(book.feature(sheet, 'pivotTables').length)
  }
  for (const { name, formula } of definedNames(book)) if (!name.startsWith('_xl')) found[`name ${name}`] = gone(formula)
  return found
}

function plain(value: CellScalar): string | number | null {
  if (typeof value === 'boolean') return Number(value)
  return typeof value === 'string' && /^#[A-Z/0]+[!?A]$/.test(value) ? null : (value ?? '')
}

function differences(before: ShownCells, after: ShownCells): string[] {
  return Object.entries(before).flatMap(([sheet, cells]) => {
    const now = after[sheet] ?? {}
    const places = [...new Set([...Object.keys(cells), ...Object.keys(now)])]
    // Results may be others by now: of dates, say, or where the file had none.
    const isOther = (place: string): boolean => {
      const [old, next] = [cells[place], now[place]]
      return old?.isFormula !== next?.isFormula || (!old?.isFormula && old?.value !== next?.value)
    }
    return places.filter(isOther).map(place => `${sheet}!${place} is ${now[place]?.value} instead of ${cells[place]?.value}`)
  })
}

/** Of cells that were cut, what does not stand where they are now. */
function missing({ book, sheet, snapshot }: SheetsEditor, { cells }: CopiedCells): CellScalar[] {
  const { startRow, startColumn } = lastRange(snapshot.selection)
  return cells.flatMap((ofRow, down) =>
    ofRow.flatMap((cell, across) => {
      const now = book.cell(sheet, { row: startRow + down, column: startColumn + across })
      // Headers of tables are texts.
      return !cell || cell.formula || cell.value === null || String(now.value) === String(cell.value) ? [] : cell.value
    }),
  )
}

type Below = (limit: number) => number

async function doSomething(editor: SheetsEditor, random: Below, lost: string[]): Promise<string> {
  const sheets = editor.snapshot.workbook.sheets.filter(sheet => !sheet.isHidden && !editor.book.fileSheet(sheet)?.record.hasNoCells)
  const sheet = sheets[random(sheets.length)]!
  editor.showSheet(sheet.id)
  const { endRow, endColumn } = editor.book.usedArea(sheet)
  const somewhere = (): Place => ({ row: random(Math.min(endRow + 2, LAST_ROW)), column: random(Math.min(endColumn + 2, LAST_COLUMN)) })
  const place = somewhere()
  const area = areaOf(place, { row: place.row + random(3), column: place.column + random(2) })
  const select = (range: CellArea): void => editor.select({ active: { row: range.startRow, column: range.startColumn }, ranges: [range] })
  const write = (at: Place, value: CellScalar): void =>
    editor.edit(workbook => editCells(workbook, sheet.id, [{ ...at, content: { value } }]))
  const paste = async (isCut: boolean, { at = somewhere(), to = sheet, what = 'all' as PasteWhat } = {}): Promise<void> => {
    const isFiltered = [sheet, to].some(one => filteredOut(editor.book, one) !== undefined)
    const copy = await copyCells(editor, isCut)
    editor.showSheet(to.id)
    select(areaOf(at, at))
    if (!copy || (await pasteCopied(editor, copy.copied, what))) return
    // Rows that a filter hides stay behind.
    if (isCut && !isFiltered) lost.push(...missing(editor, copy.copied).map(value => `${value} of ${sheet.name}`))
    await growTableOver(editor, lastRange(editor.snapshot.selection))
  }
  /** What something beside the cells reads, any of it first. */
  const readCells = async (): Promise<SheetCells[]> => {
    const { book } = editor
    const charts = sheets.flatMap(one => book.feature(one, 'drawings').flatMap(({ chart }) => chart?.series ?? []))
    const references = [...charts.flatMap(one => one.valuesRef ?? []), ...definedNames(book).map(({ formula }) => formula)]
    const tables = sheets.flatMap(one => book.feature(one, 'tables').map(({ range }) => ({ sheetId: one.id, area: range })))
    const found = [...references.flatMap(text => cellsOfName(book, text, sheet.id) ?? []), ...tables]
    const seen = found.filter(({ sheetId }) => sheets.some(({ id }) => id === sheetId))
    const first = random(Math.max(1, seen.length))
    return [...seen.slice(first), ...seen.slice(0, first)]
  }
  const deleteRead = async (lines: Lines): Promise<void> => {
    const [found] = await readCells()
    if (!found) return
    const { startRow, endRow, startColumn, endColumn } = found.area
    const row = startRow + random(Math.min(endRow - startRow + 1, 20))
    const column = startColumn + random(endColumn - startColumn + 1)
    editor.showSheet(found.sheetId)
    if (sheetRefusal(editor)) return
    select(areaOf({ row, column }, { row: Math.min(endRow, row + random(3)), column }))
    await deleteSelected(editor, lines)
  }
  const [table] = editor.book.feature(sheet, 'tables')
  const header = table && {
    row: table.range.startRow,
    column: table.range.startColumn + random(table.range.endColumn - table.range.startColumn + 1),
  }
  const acts: Record<string, () => unknown> = {
    number: () => write(place, random(1000)),
    text: () => write(place, ['Total', 'constructor', '12-B', ''][random(4)]!),
    sum: () => {
      const text = `SUM(${toA1Address(0, place.column)}:${toA1Address(Math.max(0, place.row - 1), place.column)})`
      if (place.row > 0)
        editor.edit(now => editCells(now, sheet.id, [{ ...place, content: { value: null, formula: { text, steps: now.steps.length } } }]))
    },
    renameColumn: () => header && !refusalOf(editor, [areaOf(header, header)]) && write(header, `Column ${random(100)} (new)`),
    moveOverTotal: async () => {
      const below = { row: area.endRow + 1, column: area.startColumn }
      const formula = { text: `SUM(${toA1Address(area.endRow, area.startColumn)})*2`, steps: editor.snapshot.workbook.steps.length }
      if (refusalOf(editor, [areaOf(below, below)])) return
      editor.edit(now => editCells(now, sheet.id, [{ ...below, content: { value: null, formula } }]))
      await paste(true, { at: { ...below, row: area.startRow + 1 } })
    },
    clear: () => clearContents(editor),
    cut: () => paste(true),
    copy: () => paste(false),
    fillDown: () => fillFromEdge(editor, 'row'),
    drag: () => fillArea(editor, area, { ...area, endRow: area.endRow + 2 }, false),
    bold: () => toggleStyle(editor, 'bold'),
    sort: () => sortSelection(editor, random(2) > 0),
    insertRows: () => insertIntoLists(editor, 'rows'),
    insertColumns: () => insertIntoLists(editor, 'columns'),
    deleteRows: () => deleteSelected(editor, 'rows'),
    deleteColumns: () => deleteSelected(editor, 'columns'),
    merge: () => toggleMerge(editor),
    clearAll: () => clearAll(editor),
    removeDuplicates: () => removeDuplicates(editor),
    hideRows: () => setHidden(editor, random(3) > 0, 'rows'),
    turn: () => paste(false, { what: 'transposed' }),
    copyValues: () => paste(false, { what: 'values' }),
    cutToSheet: () => paste(true, { to: sheets[random(sheets.length)]! }),
    copyToSheet: () => paste(false, { to: sheets[random(sheets.length)]! }),
    insertSheet: () => insertSheet(editor, number => `New ${number}`),
    copySheet: () => canCopySheet(editor, sheet) && copySheet(editor, sheet, number => `Copy's ${number}`),
    renameSheet: () => editor.edit(now => renameSheet(now, sheet.id, `Fees & more ${now.steps.length}`)),
    moveSheet: () => editor.edit(now => moveSheet(now, sheet.id, random(now.sheets.length))),
    hideSheet: () => sheets.length > 1 && setSheetHidden(editor, sheet, true),
    deleteSheet: () => sheets.length > 1 && deleteSheet(editor, sheet),
    // Charts, names and tables read them.
    deleteReadRows: () => deleteRead('rows'),
    deleteReadColumns: () => deleteRead('columns'),
    deleteReadSheet: async () => {
      const [found] = await readCells()
      if (found && sheets.length > 1) await deleteSheet(editor, editor.book.sheet(found.sheetId))
    },
    undo: () => editor.undo(),
  }
  const names = Object.keys(acts)
  const name = names[random(names.length)]!
  select(area)
  const changesLines = name.startsWith('insert') || name.startsWith('delete')
  const refusal = changesLines ? sheetRefusal(editor) : refusalOf(editor, [name === 'drag' ? { ...area, endRow: area.endRow + 2 } : area])
  if (!refusal) await acts[name]!()
  const [from, to] = [toA1Address(area.startRow, area.startColumn), toA1Address(area.endRow, area.endColumn)]
  return `${refusal ? 'refused: ' : ''}${name} ${sheet.name}!${from}:${to}`
}
