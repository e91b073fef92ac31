// The pages of a group become a sheet: tables cell by cell, each paragraph a row of its own. Pictures have no place in cells.

import type { StyleEditBorder, WorkbookStyleEdit } from '../../xlsx/contract'
import { toRef } from '../../xlsx/package'
import { detectCellHAlign, rectWidth, sum, type IrPage, type IrTable, type IrTableCell, type IrTextBlock } from '../layout'
import { cellAt, columnStarts, noteMarksOf, partedText, rowHeightsPt, rowSpanOf, type NoteMarks } from '../rebuild'
import { blockText, cellText, fontOf } from './cell-texts'
import { columnReader, type CellValue } from './cell-values'
import { boundsOfTables, lastColumnUnder, planColumnSlots, slotWidthsPt, type ColumnSlots, type TableBounds } from './column-slots'
import { splitBandRows } from './split-rows'

/** The format's own limit. */
const MAX_ROW_HEIGHT_PT = 409
/** Rows are high enough for it by themselves; not every program makes them higher for a heading. */
const USUAL_SIZE_PT = 11
const LINE_HEIGHT = 1.25
const DIGIT_EMS = 0.56
const CELL_PADDING_PT = 6
/** Programs set text a little wider, so that a long one takes a line more. */
const SPARE_LINE_FROM = 4

export interface Sheet {
  name: string
  /** By number, from above; their cells from the left. */
  rows: Map<number, SheetCell[]>
  merges: string[]
  /** By row. */
  rowHeightsPt: Map<number, number>
  /** From the left; the last column has none. */
  colWidthsPt: number[]
}

export interface SheetCell {
  column: number
  style: WorkbookStyleEdit
  value?: CellValue
}

type ReadValue = (text: string) => CellValue

export function layOutSheet(pages: readonly IrPage[], readValue: ReadValue, hasDecimalComma: boolean): Sheet {
  const [first, last] = [pages[0]!, pages.at(-1)!]
  const name = first === last ? `Page ${first.index + 1}` : `Pages ${first.index + 1}-${last.index + 1}`
  if (first.scanned || first.degraded) {
    const kind = first.scanned ? 'scanned page' : `degraded page (${first.degradedReason ?? 'unknown'})`
    const value = { text: `${name}: ${kind} — not convertible to cells` }
    return { ...emptySheet(name), rows: new Map([[0, [{ column: 0, style: {}, value }]]]) }
  }
  const bounds = boundsOfTables(pages)
  const slots = planColumnSlots(pages, bounds)
  const writer = new SheetWriter({ ...emptySheet(name), colWidthsPt: slotWidthsPt(slots) }, { bounds, slots, readValue, hasDecimalComma })
  for (const page of pages) writer.write(page)
  return writer.sheet
}

export function emptySheet(name: string): Sheet {
  return { name, rows: new Map(), merges: [], rowHeightsPt: new Map(), colWidthsPt: [] }
}

interface SheetPlan {
  bounds: TableBounds
  slots: ColumnSlots
  readValue: ReadValue
  /** Where these pages come from. */
  hasDecimalComma: boolean
}

class SheetWriter {
  readonly sheet: Sheet
  readonly #plan: SheetPlan
  /** The next free one. */
  #row = 0
  #isAfterTable = false
  /** What reads the texts in the columns of the last table that began. */
  #readers: readonly ReadValue[] = []

  constructor(sheet: Sheet, plan: SheetPlan) {
    this.sheet = sheet
    this.#plan = plan
  }

  write({ blocks, footnotes = [] }: IrPage): void {
    const marks = noteMarksOf(footnotes)
    for (const block of blocks) {
      if (block.kind === 'text') this.#writeText(block, marks)
      else if (block.kind === 'table') this.#writeTable(block, marks)
    }
    for (const { marker, blocks: texts } of footnotes) {
      for (const [index, block] of texts.entries()) this.#writeText(block, marks, index === 0 ? `${marker} ` : '')
    }
  }

  #writeText(block: IrTextBlock, marks: NoteMarks, lead = ''): void {
    const [first, ...others] = partedText(block)
    const row = this.#row
    this.#writeParagraph(first!, marks, lead)
    let column = this.#plan.slots.get(first!.box.x0)!
    for (const other of row === this.#row ? [] : others) {
      const value = this.#plan.readValue(blockText(other, marks).trim())
      // Above a wide column, several may stand beside each other.
      column = Math.max(column + 1, this.#plan.slots.get(other.box.x0)!)
      this.#put(row, { column, style: { ...fontOf([other]), ...lookOf(value) }, value })
    }
  }

  #writeParagraph(block: IrTextBlock, marks: NoteMarks, lead: string): void {
    this.#isAfterTable = false
    const text = blockText(block, marks)
    if (text.trim() === '') return
    const value = this.#plan.readValue(lead + text)
    const column = this.#plan.slots.get(block.box.x0)!
    const font = fontOf([block])
    const endColumn = lastColumnUnder(block.box, this.#plan.slots)
    const { length } = block.lines
    const isWrapped = length > 1
    const lines = length >= SPARE_LINE_FROM ? length + 1 : length
    const height = Math.min(lines * font.fontSize! * LINE_HEIGHT, MAX_ROW_HEIGHT_PT)
    if (isWrapped || font.fontSize! > USUAL_SIZE_PT) this.sheet.rowHeightsPt.set(this.#row, height)
    // As one line it would run over many pages.
    if (isWrapped && endColumn > column)
      this.sheet.merges.push(toRef({ startRow: this.#row, endRow: this.#row, startColumn: column, endColumn }))
    const look: WorkbookStyleEdit = isWrapped ? { wrapText: true, verticalAlignment: 'top' } : {}
    this.#put(this.#row++, { column, style: { ...font, ...lookOf(value), ...look }, value })
  }

  /** One that runs on follows what was written before, without its header. */
  #writeTable(whole: IrTable, marks: NoteMarks): void {
    const { edges, isContinued, hasHeadAgain } = this.#plan.bounds.get(whole)!
    const table = splitBandRows(hasHeadAgain ? { ...whole, rows: whole.rows.slice(1) } : whole)
    if (this.#isAfterTable && !isContinued) this.#row++
    this.#isAfterTable = true
    const columns = edges.map(x => this.#plan.slots.get(x)!)
    for (const [index, height] of rowHeightsPt(table).entries()) {
      const needed = Math.max(height, ...table.rows[index]!.map(heightNeeded))
      this.sheet.rowHeightsPt.set(this.#row + index, Math.min(needed, MAX_ROW_HEIGHT_PT))
    }
    // What one page leaves open, such as which number of a date is the month, the others tell.
    const parts = isContinued ? [] : [table, ...this.#continuationsOf(whole)]
    if (!isContinued) {
      this.#readers = columns.map((_, column) => {
        const texts = parts.flatMap(part => textsOfColumn(part, column, marks))
        return columnReader(texts, this.#plan.readValue, this.#plan.hasDecimalComma)
      })
    }
    const readers = this.#readers
    for (const [index, row] of table.rows.entries()) {
      const starts = columnStarts(row)
      for (const [at, cell] of row.entries()) this.#writeCell(table, cell, { row: index, start: starts[at]!, columns, readers }, marks)
    }
    this.#row += table.rows.length
  }

  #continuationsOf(table: IrTable): IrTable[] {
    const tables = [...this.#plan.bounds]
    const after = tables.slice(tables.findIndex(([other]) => other === table) + 1)
    const end = after.findIndex(([, { isContinued }]) => !isContinued)
    return after
      .slice(0, end < 0 ? undefined : end)
      .map(([part, { hasHeadAgain }]) => (hasHeadAgain ? { ...part, rows: part.rows.slice(1) } : part))
  }

  #writeCell(table: IrTable, cell: IrTableCell, { row, start, columns, readers }: GridPlace, marks: NoteMarks): void {
    const span = Math.max(1, cell.gridSpan)
    const area = {
      startRow: this.#row + row,
      endRow: this.#row + row + (cell.vMerge === 'restart' ? rowSpanOf(table, row, start) : 1) - 1,
      startColumn: columns[start]!,
      endColumn: columns[start + span]! - 1,
    }
    const frame = { ...(cell.fill && { fillColor: `#${cell.fill}` }), ...bordersOf(table, cell, start) }
    const put = (written: SheetCell) => this.#put(area.startRow, written)
    if (cell.vMerge === 'continue') put({ column: area.startColumn, style: frame })
    else {
      const text = cellText(cell, marks)
      const value = readers[start]!(text)
      const lines = cell.blocks.flatMap(block => block.lines)
      const textPt = lines.length === 1 ? rectWidth(lines[0]!.box) : 0
      const next = table.rows[row]![table.rows[row]!.indexOf(cell) + 1]
      // A text runs over the next cell when that is empty, but not out of merged ones.
      const runsOver = next?.blocks.length === 0 && textPt > sum(this.sheet.colWidthsPt.slice(area.startColumn, area.endColumn + 1))
      if (area.endRow > area.startRow || (area.endColumn > area.startColumn && !runsOver)) this.sheet.merges.push(toRef(area))
      const align = (table.confidence === undefined && detectCellHAlign(cell.box, lines)) || cell.blocks[0]?.align
      const style: WorkbookStyleEdit = {
        ...fontOf(cell.blocks, cell.fill),
        ...frame,
        ...lookOf(value),
        ...(cell.blocks.some(block => block.lines.length > 1) && { wrapText: true }),
        verticalAlignment: cell.vAlign ?? 'top',
        ...('text' in value && (align === 'center' || align === 'right') && { horizontalAlignment: align }),
      }
      put({ column: area.startColumn, style, ...(text !== '' && { value }) })
      // A number that does not fit is not shown.
      if ('number' in value) this.#makeRoom(area, text.length * (style.fontSize ?? USUAL_SIZE_PT) * DIGIT_EMS)
      else if (next && next.blocks.length > 0) this.#makeRoom(area, textPt)
    }
    for (let column = area.startColumn + 1; column <= area.endColumn; column++) put({ column, style: frame })
  }

  /** In the last of its columns. */
  #makeRoom({ startColumn, endColumn }: { startColumn: number; endColumn: number }, textPt: number): void {
    const widths = this.sheet.colWidthsPt
    const missing = textPt + CELL_PADDING_PT - sum(widths.slice(startColumn, endColumn + 1))
    if (widths[endColumn] !== undefined && missing > 0) widths[endColumn] += missing
  }

  #put(row: number, cell: SheetCell): void {
    const cells = this.sheet.rows.get(row)
    if (!cells) this.sheet.rows.set(row, [cell])
    // A column without any width shares the next one's place, and readers refuse a sheet with two cells in one.
    else if (cells.at(-1)!.column < cell.column) cells.push(cell)
  }
}

/** Lines on paper stand closer than those of a sheet. One that runs over several rows has room. */
function heightNeeded({ blocks, vMerge }: IrTableCell): number {
  const lines = blocks.flatMap(block => block.lines)
  const sizes = lines.flatMap(line => line.spans.map(span => span.fontSize))
  return vMerge || lines.length === 0 ? 0 : lines.length * Math.max(...sizes) * LINE_HEIGHT
}

interface GridPlace {
  row: number
  /** In the table's grid. */
  start: number
  /** The sheet's column for each edge of the grid. */
  columns: readonly number[]
  /** What reads the texts that begin at each edge. */
  readers: readonly ReadValue[]
}

/** Without cells that reach into the next one. */
function textsOfColumn({ rows }: IrTable, column: number, marks: NoteMarks): string[] {
  return rows.flatMap(row => {
    const cell = cellAt(row, column)
    return cell && cell.gridSpan <= 1 && cell.vMerge !== 'continue' ? cellText(cell, marks) : []
  })
}

function lookOf(value: CellValue): WorkbookStyleEdit {
  if ('text' in value) return value.text.includes('\n') ? { wrapText: true } : {}
  return value.format ? { numberFormat: value.format } : {}
}

/** A table that was found without rules has none, but for the one beside which it was found. */
function bordersOf(
  { confidence, sepRule, borderColor = '000000', colWidthsPt }: IrTable,
  cell: IrTableCell,
  start: number,
): WorkbookStyleEdit {
  const line: StyleEditBorder = { style: 'thin', color: `#${borderColor}` }
  const { softEdges = {} } = cell
  if (confidence === undefined) {
    return {
      ...(!softEdges.top && { borderTop: line }),
      ...(!softEdges.right && { borderRight: line }),
      ...(!softEdges.bottom && { borderBottom: line }),
      ...(!softEdges.left && { borderLeft: line }),
    }
  }
  if (cell.ruleBelow) return { borderBottom: { style: 'thin', color: `#${cell.ruleBelow}` } }
  if (!sepRule) return {}
  const isLast = start + Math.max(1, cell.gridSpan) >= colWidthsPt.length
  return { ...(start > 0 && { borderLeft: line }), ...(!isLast && { borderRight: line }) }
}
