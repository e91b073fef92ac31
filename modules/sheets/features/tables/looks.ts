// How tables and pivot tables colour their cells. What a cell has of its own counts more.

import type { BorderEdge, CellArea, CellStyle, WorksheetPivotTable, WorksheetTable } from '../../../../main/xlsx/contract'
import { parseA1Area } from '../../../../main/xlsx/package'
import type { CellLooks } from '../../grid/scene'
import { contains } from '../../selection/selection'

export function tableLooks(tables: readonly WorksheetTable[]): CellLooks {
  return {
    at(row, column) {
      const table = tables.find(({ range }) => contains(range, { row, column }))
      return table && { isUnderlay: true, style: withoutGaps(tableStyle(table, row, column)) }
    },
  }
}

export function pivotLooks(pivots: readonly WorksheetPivotTable[]): CellLooks {
  const placed = pivots.flatMap(pivot => {
    const area = parseA1Area(pivot.outputRef)
    return area ? [{ pivot, area }] : []
  })
  return {
    at(row, column) {
      const found = placed.find(({ area }) => contains(area, { row, column }))
      return found && { isUnderlay: true, style: withoutGaps(pivotStyle(found.pivot, found.area, row)) }
    },
  }
}

type Look = { [Name in keyof CellStyle]?: CellStyle[Name] | undefined }

function tableStyle(table: WorksheetTable, row: number, column: number): Look {
  const { range, headerRowCount, totalsRowCount = 0, showRowStripes, showColumnStripes, styleName } = table
  const isHeader = row < range.startRow + headerRowCount
  const isTotal = row > range.endRow - totalsRowCount
  const [isLeft, isRight] = [column === range.startColumn, column === range.endColumn]
  const around = edgeOf(table.wholeTableBorderStyle ?? (table.borderColor && 'thin'), table.wholeTableBorderColor ?? table.borderColor)
  const across = edgeOf(table.innerHorizontalBorderStyle, table.innerHorizontalBorderColor)
  const down = edgeOf(table.innerVerticalBorderStyle, table.innerVerticalBorderColor)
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
  const isOddRow = (row - range.startRow - headerRowCount) % 2 === 0
  const isOddColumn = (column - range.startColumn) % 2 === 0
  const fillColor =
    (isLeft && table.firstColumnFill) ||
    (isRight && table.lastColumnFill) ||
    (showRowStripes && (isOddRow ? table.stripeFill : table.secondRowStripeFill)) ||
    (showColumnStripes && (isOddColumn ? table.columnStripeFill : table.secondColumnStripeFill)) ||
    table.wholeTableFill
  return { ...borders, fillColor, fontColor: table.bodyFontColor }
}

function pivotStyle(pivot: WorksheetPivotTable, area: CellArea, row: number): Look {
  const { firstDataRow = 1, rowGrandTotals = true, headerFill, headerFontColor, wholeTableFill, stripeFill, styled } = pivot
  if (row < area.startRow + firstDataRow) return { fillColor: headerFill, fontColor: headerFontColor, bold: styled }
  if (rowGrandTotals && row === area.endRow) return { fillColor: headerFill ?? wholeTableFill, fontColor: headerFontColor, bold: styled }
  return { fillColor: wholeTableFill ?? ((row - area.startRow) % 2 === 0 ? stripeFill : undefined) }
}

function edgeOf(style: string | undefined, color: string | undefined): BorderEdge | undefined {
  return style && color ? { style, color } : undefined
}

function withoutGaps(look: Look): Partial<CellStyle> {
  return Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined))
}
