// Puts a pivot table on its sheet: its cells, and what a save must know of them, in one step.

import type { CellArea, WorkbookStyleEdit, WorksheetPivotTable } from '../../../../main/xlsx/contract'
import { builtInLook, parseA1Area, toRef } from '../../../../main/xlsx/package'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { editCells, type CellEdit } from '../../model/edits/cells'
import { withFeature } from '../../model/edits/features'
import { setLineLook } from '../../model/edits/lines'
import { addSheet, blankSheet } from '../../model/edits/sheets'
import type { Place } from '../../model/steps'
import type { Sheet, Workbook } from '../../model/workbook'
import type { Frame } from '../../grid/paint-overlays'
import { cellSelection, contains } from '../../model/selection'
import type { Book } from '../../book/book'
import { readEntered } from '../../book/read-cells'
import { formatOfSum } from '../../book/styles'
import { themeColorAt } from '../../book/theme'
import { computePivot, type PivotCell, type PivotResult, type PivotWords } from '../../model/features/pivots/compute'
import type { Measure, PivotDesign } from '../../model/features/pivots/design'
import { inFile, type SourceTable } from './source'
import type { MadePivot, PivotSource, SheetPivot } from '../../model/features/pivot-tables'

export interface PivotTexts extends PivotWords {
  all: string
  /** What stands above the values of a field. */
  measure: (agg: Measure['agg'], field: string) => string
}

/** As a save writes new ones. */
const STYLE = 'PivotStyleLight16'
const PERCENT = '0.00%'
/** Where a new one begins on its sheet; fields to filter by find room above it. */
const FIRST_ROW = 2
const USUAL_CHARACTERS = 9
const MOST_CHARACTERS = 40
/** Letters that the file format allows. */
const LONGEST_CAPTION = 255

/** On a sheet of its own, after the one that is shown. */
export function addPivot(
  editor: SheetsEditor,
  {
    design: unnamed,
    source,
    table,
    sheetName,
    name,
  }: { design: PivotDesign; source: PivotSource; table: SourceTable; sheetName: string; name: string },
  texts: PivotTexts,
): void {
  const design = withCaptions(unnamed, unnamed, texts)
  const result = computePivot(design, table, texts)
  const sheet = blankSheet(crypto.randomUUID(), sheetName)
  const start = { row: FIRST_ROW, column: 0 }
  const { snapshot, book } = editor
  const at = snapshot.workbook.sheets.findIndex(({ id }) => id === snapshot.sheetId) + 1
  const look = builtInLook(STYLE, themeColorAt(book)) ?? {}
  const { headerFill, headerFontColor } = look
  const pivot: SheetPivot = {
    record: {
      path: sheet.id,
      cachePath: null,
      outputRef: toRef(areaOf(result, start)),
      styleName: STYLE,
      styled: true,
      rowGrandTotals: true,
      firstDataRow: design.columns.length + 1,
      ...(headerFill && { headerFill }),
      ...(headerFontColor && { headerFontColor }),
    },
    made: { design, source, name, rows: result.rows, columns: result.columns },
  }
  const edits = cellsOf(result, start, design, table, texts)
  const fill = (workbook: Workbook): Workbook => withRoom(editCells(addSheet(workbook, sheet, at), sheet.id, edits), sheet.id, result, 0)
  editor.edit(workbook => withFeature(fill(workbook), sheet.id, 'pivotTables', [pivot]), {
    sheetId: sheet.id,
    selection: cellSelection(start),
  })
}

export interface PivotChange {
  was: PivotDesign
  design: PivotDesign
  source: PivotSource
  table: SourceTable
  /** The file's layout holds, and only the values are new. */
  isOnlyFilled: boolean
}

/** The values are called as the user's language does, unless somebody has named them. `was` knows the fields by their names until now. */
function withCaptions(design: PivotDesign, was: PivotDesign, { measure: captionOf }: PivotTexts): PivotDesign {
  const usual = ({ agg, fieldIndex, calcName }: Measure, { fieldNames }: PivotDesign): string =>
    captionOf(agg, calcName ?? fieldNames[fieldIndex]!).slice(0, LONGEST_CAPTION)
  const values = design.values.map(measure => {
    const isNamed = measure.caption !== undefined && measure.caption !== usual(measure, was)
    return isNamed ? measure : { ...measure, caption: usual(measure, design) }
  })
  return { ...design, values }
}

/** A format that somebody has given to the cells of a value stays, also in new rows and in other programs. */
function withShownFormats({ book, sheet }: SheetsEditor, { record }: SheetPivot, { was, design, table }: PivotChange): PivotDesign {
  const { startRow, endColumn } = parseA1Area(record.outputRef)!
  const row = startRow + (record.firstDataRow ?? 1)
  const values = design.values.map(measure => {
    const at = was.values.findIndex(
      one => one.fieldIndex === measure.fieldIndex && one.agg === measure.agg && one.numFmt === measure.numFmt,
    )
    if (at < 0) return measure
    const shown = book.cell(sheet, { row, column: endColumn - was.values.length + 1 + at }).style.numberFormat ?? 'General'
    const usual = styleOf({ value: null, measure: at }, was, table).numberFormat ?? 'General'
    return shown === usual || shown === 'General' ? measure : { ...measure, numFmt: shown }
  })
  return { ...design, values }
}

/** Cells that stand in the way; nothing is changed then. */
export async function changePivot(
  editor: SheetsEditor,
  pivot: SheetPivot,
  change: PivotChange,
  texts: PivotTexts,
): Promise<CellArea | undefined> {
  const { was, source, table, isOnlyFilled } = change
  const { book, sheet } = editor
  const old = parseA1Area(pivot.record.outputRef)!
  const design = withCaptions(withShownFormats(editor, pivot, change), was, texts)
  const result = await withShownWords(editor, old, { ...change, design }, words => computePivot(design, table, { ...texts, ...words }))
  const oldPages = was.pages.length
  // Above a new pivot table there may be too little room for its filters.
  const shift = pivot.made?.name === undefined ? 0 : Math.max(0, design.pages.length + 1 - old.startRow)
  const start = { row: old.startRow + shift, column: old.startColumn }
  const area = areaOf(result, start)
  const taken = await takenCell(editor, pivot, old, area)
  if (taken) return { startRow: taken.row, endRow: taken.row, startColumn: taken.column, endColumn: taken.column }

  const cleared: CellEdit[] = []
  for (let row = Math.max(0, old.startRow - oldPages - 1); row <= old.endRow; row++) {
    for (let column = old.startColumn; column <= old.endColumn; column++) {
      const isOutput = row >= old.startRow
      const isPage = !isOutput && row < old.startRow - 1 && column < old.startColumn + 2
      if ((isOutput || isPage) && !(isOnlyFilled && contains(area, { row, column }))) {
        cleared.push({ row, column, content: { value: null }, isStyleReset: true })
      }
    }
  }
  const { name, fileRef } = pivot.made ?? {}
  const inFile = fileRef ?? fileRecord(book, sheet, pivot.record.path)?.outputRef
  const made: MadePivot = {
    design,
    source,
    rows: result.rows,
    columns: result.columns,
    ...(name !== undefined ? { name } : { fileRef: resized(inFile!, area) }),
    ...(isOnlyFilled && { isOnlyFilled }),
  }
  const next: SheetPivot = { record: { ...pivot.record, outputRef: toRef(area), firstDataRow: design.columns.length + 1 }, made }
  const pivots = book.feature(sheet, 'pivotTables').map(one => (one === pivot ? next : one))
  const isSameSize = area.endRow === old.endRow && area.endColumn === old.endColumn
  const edits = cellsOf(result, start, design, table, texts).map((edit): CellEdit => {
    if (!isOnlyFilled || !contains(old, edit)) return edit
    // What the user has made of their looks stays, but totals may stand in other rows by now.
    const { row, column, content, style } = edit
    return { row, column, ...(content && { content }), ...(!isSameSize && { style: { bold: style?.bold ?? false } }) }
  })
  editor.edit(workbook => {
    const filled = editCells(editCells(workbook, sheet.id, cleared), sheet.id, edits)
    // Beside a table of the file may be others, whose columns are as they should be.
    const fitting = name === undefined ? filled : withRoom(filled, sheet.id, result, start.column)
    return withFeature(fitting, sheet.id, 'pivotTables', pivots)
  })
  return undefined
}

export function pivotAt({ book, sheet }: SheetsEditor, place: Place): SheetPivot | undefined {
  return book.feature(sheet, 'pivotTables').find(({ record, made }) => {
    const area = parseA1Area(record.outputRef)
    const pages = made?.design.pages.length ?? 0
    return area && contains({ ...area, startRow: Math.max(0, area.startRow - (pages > 0 ? pages + 1 : 0)) }, place)
  })
}

/** The cells that name the fields of the rows, from which these are filtered. Of a table of the file only the first is known. */
export function pivotFieldsOn(book: Book, sheet: Sheet): { place: Place; isActive: boolean }[] {
  return book.feature(sheet, 'pivotTables').flatMap(({ record: { outputRef, firstDataRow = 1 }, made }) => {
    const area = parseA1Area(outputRef)
    if (!area) return []
    const fields = made?.design.rows ?? [undefined]
    return fields.map((field, at) => ({
      place: { row: area.startRow + firstDataRow - 1, column: area.startColumn + at },
      isActive: field?.filter !== undefined || (field?.hidden?.length ?? 0) > 0,
    }))
  })
}

/** Around the one whose panel is open. */
export function pivotFrames(editor: SheetsEditor): Frame[] {
  const { drawing, selection } = editor.snapshot
  const here = drawing === undefined ? pivotAt(editor, selection.active) : undefined
  const area = here && parseA1Area(here.record.outputRef)
  return area ? [{ area }] : []
}

function areaOf({ cells }: PivotResult, { row, column }: Place): CellArea {
  return { startRow: row, startColumn: column, endRow: row + cells.length - 1, endColumn: column + cells[0]!.length - 1 }
}

/** Columns as wide as their longest text, roughly: digits and letters are no more than one character wide. */
function withRoom(workbook: Workbook, sheetId: string, { cells }: PivotResult, startColumn: number): Workbook {
  return cells[0]!.reduce((now, _, across) => {
    const longest = Math.max(...cells.map(row => String(row[across]!.value ?? '').length))
    const size = Math.min(MOST_CHARACTERS, longest + 2)
    return size > USUAL_CHARACTERS ? setLineLook(now, sheetId, 'columns', startColumn + across, startColumn + across, { size }) : now
  }, workbook)
}

/** The first cell of the file's place stays. */
function resized(fileRef: string, { startRow, startColumn, endRow, endColumn }: CellArea): string {
  const old = parseA1Area(fileRef)!
  return toRef({ ...old, endRow: old.startRow + endRow - startRow, endColumn: old.startColumn + endColumn - startColumn })
}

/** What somebody has called the fields and the total on the sheet stays, whatever his language or program. */
async function withShownWords(
  { book, sheet }: SheetsEditor,
  old: CellArea,
  { was, design, isOnlyFilled }: PivotChange,
  compute: (words: Partial<PivotTexts>) => PivotResult,
): Promise<PivotResult> {
  const textsOfRow = async (row: number): Promise<(string | undefined)[]> => {
    const texts: (string | undefined)[] = []
    for await (const { cells } of readEntered(book, sheet, { ...old, startRow: row, endRow: row })) {
      for (const { column, cell } of cells) if (typeof cell.value === 'string') texts[column - old.startColumn] = cell.value
    }
    return texts
  }
  const [grandTotal] = await textsOfRow(old.endRow)
  const result = compute(grandTotal ? { grandTotal } : {})
  // Several fields may share one column in other programs.
  if (!isOnlyFilled && was.rows.length > 1) return result
  const [columnNames, rowNames] = [await textsOfRow(old.startRow), await textsOfRow(old.startRow + was.columns.length)]
  const cells = result.cells.map(line => [...line])
  const keep = (row: number, column: number, text: string | undefined): void => {
    if (text) cells[row]![column] = { ...cells[row]![column]!, value: text }
  }
  for (const [at, { field }] of design.rows.entries()) {
    if (field === was.rows[at]?.field) keep(design.columns.length, at, rowNames[at])
  }
  // The names of these stand side by side, behind the caption of the values.
  const isAsWide = design.rows.length === was.rows.length
  for (const [at, { field }] of design.columns.entries()) {
    const column = design.rows.length + at
    if (isAsWide && field === was.columns[at]?.field && cells[0]![column]) keep(0, column, columnNames[column])
  }
  return { ...result, cells }
}

function fileRecord(book: Book, sheet: Sheet, tablePath: string): WorksheetPivotTable | undefined {
  return book.fileSheet(sheet)?.record.pivotTables.find(({ path }) => path === tablePath)
}

/** A save looks at the cells of the file, so both must be free. */
async function takenCell(
  { book, sheet, file }: SheetsEditor,
  { record, made }: SheetPivot,
  old: CellArea,
  area: CellArea,
): Promise<Place | undefined> {
  for (let row = area.startRow; row <= area.endRow; row++) {
    for (let column = area.startColumn; column <= area.endColumn; column++) {
      if (!contains(old, { row, column }) && book.cell(sheet, { row, column }).value !== null) return { row, column }
    }
  }
  if (made?.name !== undefined || sheet.source === undefined || (area.endRow <= old.endRow && area.endColumn <= old.endColumn))
    return undefined
  // The pivot table may have been larger there, and then grows into cells of its own.
  const own = parseA1Area(fileRecord(book, sheet, record.path)?.outputRef ?? '')
  for await (const rows of file.cells.readArea(sheet.source, inFile(sheet, area))) {
    for (const { row: rowId, cells } of rows) {
      for (const { column: columnId, value } of cells) {
        const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
        if (value === null || row === undefined || column === undefined || contains(old, { row, column })) continue
        if (own && contains(own, { row: rowId, column: columnId })) continue
        return { row, column }
      }
    }
  }
  return undefined
}

function cellsOf(result: PivotResult, start: Place, design: PivotDesign, table: SourceTable, { all }: PivotTexts): CellEdit[] {
  const pages = design.pages.flatMap((field, at): CellEdit[] => {
    const row = start.row - 1 - design.pages.length + at
    return [
      { row, column: start.column, content: { value: design.fieldNames[field]! } },
      { row, column: start.column + 1, content: { value: all } },
    ]
  })
  const output = result.cells.flatMap((cells, down) =>
    cells.map((cell, across): CellEdit => {
      const style = styleOf(cell, design, table)
      const place = { row: start.row + down, column: start.column + across, content: { value: cell.value } }
      return Object.keys(style).length > 0 ? { ...place, style } : place
    }),
  )
  return [...pages, ...output]
}

function styleOf(
  { measure, field, isTotal, isHead }: PivotCell,
  { values }: PivotDesign,
  { numberFormats }: SourceTable,
): WorkbookStyleEdit {
  const shown = measure === undefined ? undefined : values[measure]!
  const own = shown?.numFmt ?? (shown?.showDataAs ? PERCENT : undefined)
  const ofField = shown?.agg === 'count' ? undefined : numberFormats[shown?.fieldIndex ?? field ?? -1]
  const numberFormat = own ?? (ofField && shown?.agg === 'sum' ? formatOfSum(ofField) : ofField)
  return {
    ...(numberFormat && numberFormat !== 'General' && { numberFormat }),
    ...(isTotal && { bold: true }),
    ...(isHead && { horizontalAlignment: 'right' }),
  }
}
