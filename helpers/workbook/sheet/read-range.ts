// A rectangle of a worksheet, and all its formulas.

import {
  MAX_RANGE_CELLS,
  type CellRange,
  type PackedCells,
  type WorkbookCellRecord,
  type WorkbookFormulaCellsResult,
  type WorkbookRangeResult,
  type WorkbookRowRecord,
} from '../../../main/xlsx/contract'
import { rawAttr } from '../../../main/office-graphics/markup'
import { WorkbookError, children, flagOf, indexOf, numberOf } from '../package'
import { readCells, type CellContext } from './cells'
import { featuresIn, type SheetFeatures } from './features'
import { rowsBetween, type SheetRow, type Worksheet } from './worksheet'

/** In characters. An answer is one text, which cannot be longer than twice this. */
const MAX_TEXT_OF_RANGE = 200_000_000

/**
 * Cells and rows past MAX_RANGE_CELLS are left out of the answer, but the loop goes on and their
 * text still counts, so a large range can fail in countText even when few of its cells would be
 * returned. The counter runs before the push and must be the same one for the whole range.
 */
export function readRange(sheet: Worksheet, features: SheetFeatures, range: CellRange, context: CellContext): WorkbookRangeResult {
  const cells: WorkbookCellRecord[] = []
  const rows: WorkbookRowRecord[] = []
  const countText = textCounter()
  for (const row of rowsBetween(sheet, range.startRow, range.endRow)) {
    const record = readRow(sheet, row, context)
    if (record && rows.length < MAX_RANGE_CELLS) rows.push(record)
    for (const cell of readCells(sheet, row, context, range)) {
      countText(cell)
      if (cells.length < MAX_RANGE_CELLS) cells.push(cell)
    }
  }
  // Null when the sheet has no rows.
  const lastRow = sheet.rows.at(-1)?.row ?? null
  return { cells, rows, ...featuresIn(features, range), ...features.wholeSheet, indexedThroughRow: lastRow, indexingComplete: true }
}

/**
 * Packs the range into parallel arrays: each entry of rows owns the next width slots of values and
 * styles, and whatever does not fit a slot goes to more under the same index.
 */
export function readPackedCells(sheet: Worksheet, range: CellRange, context: CellContext): PackedCells {
  const { startRow, endRow, startColumn, endColumn } = range
  const width = endColumn - startColumn + 1
  const packed: PackedCells = { rows: [], values: [], styles: [], more: [] }
  const { rows, values, styles, more } = packed
  const countText = textCounter()
  const isFormattedColumn = formattedColumns(sheet)
  for (const row of rowsBetween(sheet, startRow, endRow)) {
    const start = values.length
    const tag = sheet.xml.slice(row.element.from, row.element.contentFrom)
    // The search for the word is a cheap test that spares most rows the parsing. Format 0 does not
    // count, since readRowLook leaves it out.
    const isFormattedRow = tag.includes('customFormat') && readRowLook(tag, context.styleCount)?.styleIndex !== undefined
    for (const cell of readCells(sheet, row, context, range, column => isFormattedRow || isFormattedColumn(column))) {
      countText(cell)
      // Slots are added at the first cell of a row, so rows without cells take no room. As width
      // is at least 1, this happens once for each row.
      if (values.length === start) {
        rows.push(row.row - startRow)
        for (let column = 0; column < width; column++) {
          values.push(null)
          styles.push(0)
        }
      }
      // With startColumn 1 and a width of 3, a cell of column 3 in the second packed row has start
      // 3 and lands at 3 + 3 - 1 = 5.
      const at = start + cell.column - startColumn
      const { formula, rich } = cell
      values[at] = cell.value
      styles[at] = cell.styleIndex ?? 0
      // A cell may look plain although its row or column does not.
      const isPlain = cell.value === null && cell.styleIndex === undefined
      // An entry with nothing but its index marks a cell that exists and is plain; its slot alone,
      // null and 0, would look like a gap.
      if (formula !== undefined || rich || isPlain) more.push({ at, ...(formula !== undefined && { formula }), ...(rich && { rich }) })
    }
  }
  return packed
}

function formattedColumns({ frame }: Worksheet): (column: number) => boolean {
  const columns = children(frame, 'cols').flatMap(list => children(list, 'col'))
  // The file counts columns from 1 and includes both ends: min 2 and max 4 become 1 to 3. Format 0
  // is left out.
  const spans = columns.flatMap(({ attributes: { min, max, style } }) =>
    (indexOf(style) ?? 0) > 0 ? [[Number(min) - 1, Number(max) - 1]] : [],
  )
  return column => spans.some(([from, to]) => column >= from! && column <= to!)
}

export function readFormulaCells(sheet: Worksheet, context: CellContext): WorkbookFormulaCellsResult {
  const cells: WorkbookCellRecord[] = []
  const { finder, rows } = sheet
  for (const row of rows) {
    // Searching the row's text first avoids reading the cells of rows without formulas.
    if (!finder.next('f', row.element.contentFrom, row.element.contentTo)) continue
    for (const cell of readCells(sheet, row, context)) {
      if (cell.formula === undefined) continue
      // Checked before the push, so a sheet with exactly MAX_RANGE_CELLS formulas is still
      // complete; only one more makes it truncated.
      if (cells.length === MAX_RANGE_CELLS) return { cells, indexingComplete: true, truncated: true }
      cells.push(cell)
    }
  }
  return { cells, indexingComplete: true, truncated: false }
}

/** Fails once the cells hold more text than an answer can. */
function textCounter(): (cell: WorkbookCellRecord) => void {
  let length = 0
  return ({ value, formula, rich }) => {
    // Rich text counts twice because its letters stand in the value and again in the runs: 5
    // letters add 10.
    length += typeof value === 'string' ? value.length * (rich ? 2 : 1) : 0
    length += formula?.length ?? 0
    if (length > MAX_TEXT_OF_RANGE) throw new WorkbookError('too-large', 'The range holds too much text to be read at once.')
  }
}

/** Undefined for a row that is like all others. */
function readRow({ xml }: Worksheet, { row, element }: SheetRow, { styleCount }: CellContext): WorkbookRowRecord | undefined {
  const look = readRowLook(xml.slice(element.from, element.contentFrom), styleCount)
  return look && { row, ...look }
}

export function readRowLook(tag: string, styleCount: number): Omit<WorkbookRowRecord, 'row'> | undefined {
  const height = numberOf(rawAttr(tag, 'ht'))
  const hidden = flagOf(rawAttr(tag, 'hidden'))
  const outlineLevel = indexOf(rawAttr(tag, 'outlineLevel'), 7)
  const collapsed = flagOf(rawAttr(tag, 'collapsed'))
  // A format number on the row holds only together with customFormat.
  const styleIndex = flagOf(rawAttr(tag, 'customFormat')) ? indexOf(rawAttr(tag, 's'), styleCount - 1) : undefined
  // A height of 0 is a look of its own, while level 0 and format 0 are none. The customHeight flag
  // alone does not make a row special.
  if (height === undefined && !hidden && !outlineLevel && !collapsed && !styleIndex) return undefined
  return {
    ...(height !== undefined && height >= 0 && { height }),
    ...(flagOf(rawAttr(tag, 'customHeight')) && { customHeight: true }),
    hidden,
    ...(outlineLevel && { outlineLevel }),
    ...(collapsed && { collapsed }),
    ...(styleIndex && { styleIndex }),
  }
}
