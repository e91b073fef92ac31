// Where a cell stands decides which parts of its table's style it takes.

import { joined } from '../../../../common'
import type { CellBorders, TableFlags, TableStyleDef, TableStylePart, TableStylePartName } from '../../model'

/** The first grid column that the cell covers counts. */
export interface CellPlace {
  row: number
  column: number
  rowCount: number
  columnCount: number
}

/** Later parts win, each in what it says. */
export function cellPartStyle(style: TableStyleDef, flags: TableFlags, place: CellPlace): TableStylePart {
  const { row, column, rowCount, columnCount } = place
  const isFirstRow = flags.firstRow && row === 0
  const isLastRow = flags.lastRow && row === rowCount - 1
  const isFirstCol = flags.firstCol && column === 0
  const isLastCol = flags.lastCol && column === columnCount - 1
  const isOdd = (index: number, hasHeader: boolean): boolean => (index - (hasHeader ? 1 : 0)) % 2 === 1
  const parts: (TableStylePartName | false)[] = [
    'wholeTbl',
    flags.bandRow && !isFirstRow && !isLastRow && (isOdd(row, flags.firstRow) ? 'band2H' : 'band1H'),
    flags.bandCol && !isFirstCol && !isLastCol && (isOdd(column, flags.firstCol) ? 'band2V' : 'band1V'),
    isLastCol && 'lastCol',
    isFirstCol && 'firstCol',
    isLastRow && 'lastRow',
    isFirstRow && 'firstRow',
  ]
  return joined<TableStylePart>(...parts.map(part => (part && style[part]) || {}))
}

/** A line between two cells belongs to the one above or to the left, so none is drawn twice. */
export function cellStyleBorders(style: TableStyleDef, flags: TableFlags, place: CellPlace): CellBorders {
  const { row, column, rowCount, columnCount } = place
  const isLastRow = row === rowCount - 1
  const isLastCol = column === columnCount - 1
  const { insideH, insideV, outer = {}, firstRowBottom, lastRowTop } = style
  return joined<CellBorders>(
    { b: isLastRow ? undefined : insideH, r: isLastCol ? undefined : insideV },
    {
      t: row === 0 ? outer.t : undefined,
      b: isLastRow ? outer.b : undefined,
      l: column === 0 ? outer.l : undefined,
      r: isLastCol ? outer.r : undefined,
    },
    {
      b: flags.firstRow && row === 0 && rowCount > 1 ? firstRowBottom : undefined,
      t: flags.lastRow && isLastRow && rowCount > 1 ? lastRowTop : undefined,
    },
  )
}

/** The first grid column of each cell. Some files leave out the cells that a wide one covers. */
export function tableRowGridCols(row: readonly { gridSpan?: number; merged?: boolean }[]): number[] {
  let column = 0
  return row.map(({ gridSpan = 1 }, index) => {
    const first = column
    const covered = row.slice(index + 1, index + gridSpan)
    const coversCells = gridSpan > 1 && covered.length === gridSpan - 1 && covered.every(({ merged }) => merged)
    column += coversCells ? 1 : gridSpan
    return first
  })
}
