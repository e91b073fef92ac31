// How tables and pivot tables colour their cells. What a cell has of its own counts more.

import { present } from '../../../../common'
import {
  LAST_COLUMN,
  type BorderEdge,
  type CellArea,
  type CellStyle,
  type WorksheetPivotTable,
  type WorksheetTable,
} from '../../../../main/xlsx/contract'
import { builtInLook, parseA1Area } from '../../../../main/xlsx/package'
import type { Book } from '../../book/book'
import { filteredOut } from '../../book/filters-now'
import { themeColorAt } from '../../book/theme'
import type { CellLooks } from '../../grid/scene'
import type { Sheet } from '../../model/workbook'
import { contains } from '../../model/selection'

/**
 * The tables are recoloured once here, while at() works out a style for one cell whenever it is
 * asked. Where no table covers the cell, it returns undefined.
 */
export function tableLooks(book: Book, sheet: Sheet): CellLooks {
  const tables = book.feature(sheet, 'tables').map(table => inPresentTheme(book, table))
  const stripeOf = stripesOf(book, sheet)
  return {
    at(row, column) {
      const table = tables.find(({ range }) => contains(range, { row, column }))
      return table && { isUnderlay: true, style: present(tableStyle(table, row, column, stripeOf(table, row))) }
    },
  }
}

/**
 * Keeps the counts by sheet object and then by table, so they outlive one call of tableLooks. They
 * are not recounted for the same object: a changed filter has to arrive with a new sheet object.
 */
const knownStripes = new WeakMap<Sheet, Map<number, number[]>>()

/** Counts the rows of a table that its filter leaves: they take turns, whatever is hidden between them. */
function stripesOf(book: Book, sheet: Sheet): (table: WorksheetTable, row: number) => number {
  // Without a filter function the count is plain distance from the first body row, and nothing is
  // stored.
  const isHidden = filteredOut(book, sheet)
  const known = knownStripes.get(sheet) ?? new Map<number, number[]>()
  knownStripes.set(sheet, known)
  return ({ range, headerRowCount }, row) => {
    const first = range.startRow + headerRowCount
    if (!isHidden) return row - first
    // Turns the table's top left cell into one number. Multiplying by the full width of a sheet
    // keeps row 1, column 0 apart from row 0, column 1.
    const place = range.startRow * (LAST_COLUMN + 1) + range.startColumn
    const stripes = known.get(place) ?? [0]
    known.set(place, stripes)
    // Extends the list only as far as the row asked for. A row's count is that of the row above,
    // plus one if that row is visible; with first = 1 and row 2 hidden, rows 1 to 4 get 0, 1, 1,
    // 2.
    for (let at = stripes.length; at <= row - first; at++) stripes.push(stripes[at - 1]! + (isHidden(first + at - 1) ? 0 : 1))
    return stripes[row - first]!
  }
}

/**
 * Works like tableLooks, but the area comes from the text of outputRef; a pivot table whose
 * reference gives no area is left out.
 */
export function pivotLooks(book: Book, sheet: Sheet): CellLooks {
  const placed = book.feature(sheet, 'pivotTables').flatMap(({ record }) => {
    const area = parseA1Area(record.outputRef)
    return area ? [{ pivot: inPresentTheme(book, record), area }] : []
  })
  return {
    at(row, column) {
      const found = placed.find(({ area }) => contains(area, { row, column }))
      return found && { isUnderlay: true, style: present(pivotStyle(found.pivot, found.area, row)) }
    },
  }
}

/** The colours of a built-in look that came with the file, or were made here, are those of the theme then. */
function inPresentTheme<Table extends { styleName?: string | undefined }>(book: Book, table: Table): Table {
  // Only theme colours set in the workbook lead to a new look. Otherwise the table keeps the
  // colours it has.
  const look = book.workbook.theme?.colors && builtInLook(table.styleName ?? '', themeColorAt(book))
  // A table need not use all of its look.
  return look ? { ...table, ...Object.fromEntries(Object.entries(look).filter(([part]) => part in table)) } : table
}

type Look = { [Name in keyof CellStyle]?: CellStyle[Name] | undefined }

/**
 * Decides in the order header, totals, body. The stripe is read for body rows only, so its value
 * for a header row, which lies before the first count, does not matter.
 */
function tableStyle(table: WorksheetTable, row: number, column: number, stripe: number): Look {
  const { range, headerRowCount, totalsRowCount = 0, showRowStripes, showColumnStripes, styleName } = table
  const isHeader = row < range.startRow + headerRowCount
  // With endRow 6 and one totals row, only row 6 is above 5. With none, no row of the range
  // passes.
  const isTotal = row > range.endRow - totalsRowCount
  const [isLeft, isRight] = [column === range.startColumn, column === range.endColumn]
  // A table with just a borderColor gets thin lines of that colour; the more specific style and
  // colour come first.
  const around = edgeOf(table.wholeTableBorderStyle ?? (table.borderColor && 'thin'), table.wholeTableBorderColor ?? table.borderColor)
  const across = edgeOf(table.innerHorizontalBorderStyle, table.innerHorizontalBorderColor)
  const down = edgeOf(table.innerVerticalBorderStyle, table.innerVerticalBorderColor)
  // Outer sides take the frame's line and inner sides the lines between cells, so a table of one
  // cell is framed all round.
  const borders: Look = {
    borderTop: row === range.startRow ? around : across,
    borderBottom: row === range.endRow ? around : across,
    borderLeft: isLeft ? around : down,
    borderRight: isRight ? around : down,
  }
  if (isHeader) {
    const below = edgeOf(table.headerBottomBorderStyle ?? (table.borderColor && 'thin'), table.headerBottomBorderColor ?? table.borderColor)
    const fontColor = (isLeft && table.firstHeaderCellFontColor) || table.headerFontColor
    return { ...borders, borderBottom: below ?? across, fillColor: table.headerFill, fontColor, bold: styleName ? true : undefined }
  }
  if (isTotal) {
    const above = edgeOf(table.totalRowBorderStyle ?? (table.borderColor && 'thin'), table.totalRowBorderColor ?? table.borderColor)
    const fill = table.totalRowFill ?? table.wholeTableFill
    return {
      ...borders,
      borderTop: above ?? across,
      fillColor: fill,
      fontColor: table.totalRowFontColor ?? table.bodyFontColor,
      bold: true,
    }
  }
  // Counts begin at 0, so the first body row is the first, or odd, stripe.
  const isOddRow = stripe % 2 === 0
  const isOddColumn = (column - range.startColumn) % 2 === 0
  // The first fill that exists wins: edge columns, then row stripes, then column stripes, then the
  // whole table. A row stripe without a fill therefore lets the column stripe through.
  const fillColor =
    (isLeft && table.firstColumnFill) ||
    (isRight && table.lastColumnFill) ||
    (showRowStripes && (isOddRow ? table.stripeFill : table.secondRowStripeFill)) ||
    (showColumnStripes && (isOddColumn ? table.columnStripeFill : table.secondColumnStripeFill)) ||
    table.wholeTableFill
  return { ...borders, fillColor, fontColor: table.bodyFontColor }
}

/**
 * Stripes count from the top of the area, header included: with one header row, the first data row
 * has offset 1 and stays plain, the next takes stripeFill. A wholeTableFill replaces the stripes
 * altogether.
 */
function pivotStyle(pivot: WorksheetPivotTable, area: CellArea, row: number): Look {
  const { firstDataRow = 1, rowGrandTotals = true, headerFill, headerFontColor, wholeTableFill, stripeFill, styled } = pivot
  if (row < area.startRow + firstDataRow) return { fillColor: headerFill, fontColor: headerFontColor, bold: styled }
  if (rowGrandTotals && row === area.endRow) return { fillColor: headerFill ?? wholeTableFill, fontColor: headerFontColor, bold: styled }
  return { fillColor: wholeTableFill ?? ((row - area.startRow) % 2 === 0 ? stripeFill : undefined) }
}

/**
 * A line needs both a style and a colour; with one of them missing the caller's fallback applies.
 */
function edgeOf(style: string | undefined, color: string | undefined): BorderEdge | undefined {
  return style && color ? { style, color } : undefined
}
