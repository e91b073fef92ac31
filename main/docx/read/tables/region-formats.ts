// What a table style gives to the cells of a region: the first row, the last column, every other row.

import type { XNode } from '../../../office-graphics/xml'
import { present, type BorderLines, type StyleMap, type TableCellModel, type TableRegionDisplay, type TableStyleDisplay } from '../../model'
import { valOf } from '../formats/property-values'
import { tableLookOf } from '../formats/table-properties'
import { largest, sum } from './column-grid'

/** Fills in what the cells do not say themselves. */
export function applyTableStyleDisplay(rows: readonly TableCellModel[][], properties: XNode, styles: StyleMap): void {
  const display = tableStyleOf(properties, styles)
  if (!display) return
  const look = tableLookOf(properties)
  const columns = largest(rows.map(cells => sum(cells.map(cell => cell.colSpan ?? 1))))
  rows.forEach((cells, index) => {
    const isFirstRow = look.firstRow && index === 0
    const isLastRow = look.lastRow && index === rows.length - 1
    const band = look.firstRow ? index - 1 : index
    const bandFill = look.bandedRows && band >= 0 ? (band % 2 === 0 ? display.band1Fill : display.band2Fill) : undefined
    let column = 0
    for (const cell of cells) {
      const end = column + (cell.colSpan ?? 1)
      const regions = [
        isFirstRow && display.firstRow,
        isLastRow && display.lastRow,
        look.firstColumn && column === 0 && display.firstCol,
        look.lastColumn && end === columns && display.lastCol,
      ].filter(region => region !== false && region !== undefined)
      const borders = {
        ...linesInColumn(look.lastColumn && end === columns && display.lastCol, index, rows.length),
        ...linesInColumn(look.firstColumn && column === 0 && display.firstCol, index, rows.length),
        ...linesInRow(isLastRow && display.lastRow, column === 0, end === columns),
        ...linesInRow(isFirstRow && display.firstRow, column === 0, end === columns),
        ...cell.borders,
      }
      if (Object.keys(borders).length > 0) cell.borders = borders
      const fill = cell.fill ?? regions.find(region => region.fill)?.fill ?? bandFill ?? display.fill
      const color = cell.color ?? regions.find(region => region.color)?.color ?? display.wholeTable?.color
      if (fill) cell.fill = fill
      if (color) cell.color = color
      if (cell.bold === undefined && [...regions, display.wholeTable].some(region => region?.bold)) cell.bold = true
      const size = regions.find(region => region.sizeHalfPoints)?.sizeHalfPoints ?? display.wholeTable?.sizeHalfPoints
      if (size) cell.sizeHalfPoints = size
      if ([...regions, display.wholeTable].some(region => region?.italic)) cell.italic = true
      const paraJc = regions.find(region => region.paraJc)?.paraJc
      if (paraJc) cell.paraJc = paraJc
      const paraIndent = regions.find(region => region.paraIndent)?.paraIndent
      if (paraIndent) cell.paraIndent = paraIndent
      column = end
    }
  })
}

function linesInRow(region: TableRegionDisplay | undefined | false, isFirst: boolean, isLast: boolean): BorderLines {
  const { top, bottom, left, right, insideV } = (region || {}).borders ?? {}
  return present<BorderLines>({ top, bottom, left: isFirst ? left : insideV, right: isLast ? right : insideV })
}

function linesInColumn(region: TableRegionDisplay | undefined | false, row: number, rows: number): BorderLines {
  const { top, bottom, left, right, insideH } = (region || {}).borders ?? {}
  return present<BorderLines>({ left, right, top: row === 0 ? top : insideH, bottom: row === rows - 1 ? bottom : insideH })
}

export function tableStyleOf(properties: XNode, styles: StyleMap): TableStyleDisplay | undefined {
  return styles.get(valOf(properties, 'w:tblStyle') ?? '')?.tableDisplay
}
