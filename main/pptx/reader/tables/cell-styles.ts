// Where a cell stands decides which parts of its table's style it takes.

import { joined, present } from '../../../../common'
import type { Stroke } from '../../../office-graphics/paints'
import type { CellBorders, TableFlags, TableStyleDef, TableStylePart, TableStylePartName } from '../../model'

const ONE_ROW = /Row$|H$/
const ONE_COLUMN = /Col$|V$/

/** The first grid column that the cell covers counts. */
export interface CellPlace {
  row: number
  column: number
  rowCount: number
  columnCount: number
}

/** Later parts win, each in what it says. */
export function cellPartStyle(style: TableStyleDef, flags: TableFlags, place: CellPlace): TableStylePart {
  return joined<TableStylePart>(...partsAt(flags, place).map(part => (part && style[part]) || {}))
}

/** A line between two cells belongs to the one above or to the left, so none is drawn twice. */
export function cellStyleBorders(style: TableStyleDef, flags: TableFlags, place: CellPlace): CellBorders {
  const { row, column, rowCount, columnCount } = place
  const line = (side: Side, at = place): FoundLine => lineAt(style, flags, at, side)
  const between = (own: FoundLine, next: FoundLine | false): Stroke | undefined =>
    (next && next.rank > own.rank ? next : own).line ?? undefined
  return present<CellBorders>({
    l: column === 0 ? between(line('l'), false) : undefined,
    r: between(line('r'), column < columnCount - 1 && line('l', { ...place, column: column + 1 })),
    t: row === 0 ? between(line('t'), false) : undefined,
    b: between(line('b'), row < rowCount - 1 && line('t', { ...place, row: row + 1 })),
  })
}

type Side = keyof CellBorders

interface FoundLine {
  /** The rank of the part that tells it. */
  rank: number
  line?: Stroke | null
}

/** Bands and the outer rows and columns have edges of their own inside of the table. */
function lineAt(style: TableStyleDef, flags: TableFlags, place: CellPlace, side: Side): FoundLine {
  const { row, column, rowCount, columnCount } = place
  const isUpright = side === 'l' || side === 'r'
  const isOuter = { l: column === 0, r: column === columnCount - 1, t: row === 0, b: row === rowCount - 1 }[side]
  let found: FoundLine = { rank: -1 }
  for (const [rank, part] of partsAt(flags, place).entries()) {
    const lines = part ? style[part]?.lines : undefined
    const isEdge = isOuter || (part && (isUpright ? ONE_COLUMN : ONE_ROW).test(part))
    const line = lines?.[isEdge ? side : isUpright ? 'insideV' : 'insideH']
    if (line !== undefined) found = { rank, line }
  }
  return found
}

/** From the weakest to the strongest; each kind keeps its place in the list. */
function partsAt(flags: TableFlags, { row, column, rowCount, columnCount }: CellPlace): (TableStylePartName | false)[] {
  const isFirstRow = flags.firstRow && row === 0
  const isLastRow = flags.lastRow && row === rowCount - 1
  const isFirstCol = flags.firstCol && column === 0
  const isLastCol = flags.lastCol && column === columnCount - 1
  const isOdd = (index: number, hasHeader: boolean): boolean => (index - (hasHeader ? 1 : 0)) % 2 === 1
  return [
    'wholeTbl',
    flags.bandRow && !isFirstRow && !isLastRow && (isOdd(row, flags.firstRow) ? 'band2H' : 'band1H'),
    flags.bandCol && !isFirstCol && !isLastCol && (isOdd(column, flags.firstCol) ? 'band2V' : 'band1V'),
    isLastCol && 'lastCol',
    isFirstCol && 'firstCol',
    isLastRow && 'lastRow',
    isFirstRow && 'firstRow',
  ]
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
