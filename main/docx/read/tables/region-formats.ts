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
  // Measured in spans, not cells, and taken from the widest row. A row that ends short of this
  // count has no cell in the last column.
  const columns = largest(rows.map(cells => sum(cells.map(cell => cell.colSpan ?? 1))))
  rows.forEach((cells, index) => {
    const isFirstRow = look.firstRow && index === 0
    const isLastRow = look.lastRow && index === rows.length - 1
    // Bands are counted from below a first row that has its own look. There row 0 gets band -1 and
    // no band fill, and row 1 gets band 0 and so `band1Fill`.
    const band = look.firstRow ? index - 1 : index
    const bandFill = look.bandedRows && band >= 0 ? (band % 2 === 0 ? display.band1Fill : display.band2Fill) : undefined
    let column = 0
    for (const cell of cells) {
      const end = column + (cell.colSpan ?? 1)
      // The order is the order of rank, as `addLook` takes the first region that says something.
      // Rows go before columns, and the band fill is put after them all.
      const regions = [
        isFirstRow && display.firstRow,
        isLastRow && display.lastRow,
        look.firstColumn && column === 0 && display.firstCol,
        look.lastColumn && end === columns && display.lastCol,
      ].filter(region => region !== false && region !== undefined)
      // Here a later spread wins, so the same rank is written backwards: columns, last row, first
      // row, and the cell's own lines on top of everything.
      const borders = {
        ...linesInColumn(look.lastColumn && end === columns && display.lastCol, index, rows.length),
        ...linesInColumn(look.firstColumn && column === 0 && display.firstCol, index, rows.length),
        ...linesInRow(isLastRow && display.lastRow, column === 0, end === columns),
        ...linesInRow(isFirstRow && display.firstRow, column === 0, end === columns),
        ...cell.borders,
      }
      if (Object.keys(borders).length > 0) cell.borders = borders
      addLook(cell, bandFill ? [...regions, { fill: bandFill }] : regions, display)
      column = end
    }
  })
}

/** The first region that says something of a cell counts, and the whole table last. */
function addLook(cell: TableCellModel, regions: readonly TableRegionDisplay[], { fill, wholeTable }: TableStyleDisplay): void {
  // Regions are searched by truth, so one that holds `false`, 0 or nothing is passed over and the
  // next is asked.
  const said = <Name extends keyof TableRegionDisplay>(name: Name): TableRegionDisplay[Name] => regions.find(region => region[name])?.[name]
  const isSaid = (name: 'bold' | 'italic'): boolean => Boolean(said(name) ?? wholeTable?.[name])
  const look = present({
    fill: (cell.fill ?? said('fill') ?? fill) || undefined,
    color: (cell.color ?? said('color') ?? wholeTable?.color) || undefined,
    sizeHalfPoints: said('sizeHalfPoints') ?? (wholeTable?.sizeHalfPoints || undefined),
    paraJc: said('paraJc'),
    paraIndent: said('paraIndent'),
    bold: (cell.bold === undefined && isSaid('bold')) || undefined,
    italic: isSaid('italic') || undefined,
  })
  Object.assign(cell, look)
}

/**
 * The region is one row high, so its top and bottom go to each cell. Only the cells at the ends
 * get the outer sides; between cells `insideV` is drawn. A cell over all columns gets both outer
 * sides.
 */
function linesInRow(region: TableRegionDisplay | undefined | false, isFirst: boolean, isLast: boolean): BorderLines {
  const { top, bottom, left, right, insideV } = (region || {}).borders ?? {}
  return present<BorderLines>({ top, bottom, left: isFirst ? left : insideV, right: isLast ? right : insideV })
}

/**
 * The same for a region one column wide: left and right go to each cell, and `insideH` parts the
 * rows.
 */
function linesInColumn(region: TableRegionDisplay | undefined | false, row: number, rows: number): BorderLines {
  const { top, bottom, left, right, insideH } = (region || {}).borders ?? {}
  return present<BorderLines>({ left, right, top: row === 0 ? top : insideH, bottom: row === rows - 1 ? bottom : insideH })
}

export function tableStyleOf(properties: XNode, styles: StyleMap): TableStyleDisplay | undefined {
  return styles.get(valOf(properties, 'w:tblStyle') ?? '')?.tableDisplay
}
