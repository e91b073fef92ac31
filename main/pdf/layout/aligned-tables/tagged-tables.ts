// Tables that a tagged document names, such as a printed web page: their cells may stand closer to each other than words do.

import { groupedBy } from '../../../../common'
import { intersectArea, median, rectUnionAll, type Interval, type Rect } from '../measures'
import type { CellTag, TableTag } from '../../pdfium'
import type { ShapeFill, TextUnit, UnitRow } from '../records'
import { isPrintable, makeUnit } from '../units'
import { tableOfRows } from './build-table'
import type { Candidate } from './candidates'
import type { FoundTables } from './detect-pass'

/** Letters may reach a little out of their cells. */
const ROOM_PT = 1

/** A table counts only if the page shows what the tags say. Nothing is found within `claimedBoxes`. */
export function detectTaggedTables(units: TextUnit[], fills: readonly ShapeFill[], claimedBoxes: readonly Rect[]): FoundTables {
  // Units without one clear table are grouped under undefined and drop out, as do tables that hold
  // others. When a table fails a check, its units stay among the remaining ones.
  const found = [...groupedBy(units, tableOf)].flatMap(([tag, own]) => {
    const candidate = tag && !tag.holdsTables ? candidateOf(tag, own) : undefined
    const isFree = candidate && !claimedBoxes.some(claimed => intersectArea(candidate.box, claimed) > 0)
    return isFree ? [{ own, table: tableOfRows(candidate, fills, 1) }] : []
  })
  const claimed = new Set(found.flatMap(({ own }) => own))
  return { tables: found.map(({ table }) => table), remainingUnits: units.filter(unit => !claimed.has(unit)) }
}

function tableOf({ chars }: TextUnit): TableTag | undefined {
  // A unit whose letters lie in two tables, or partly outside of any, gives two values and belongs
  // to none.
  const tables = new Set(chars.filter(isPrintable).map(({ cell }) => cell?.table))
  return tables.size === 1 ? [...tables][0] : undefined
}

function candidateOf({ cellCounts }: TableTag, units: readonly TextUnit[]): Candidate | undefined {
  const cells = [...groupedBy(units.flatMap(splitAtCells), ({ cell }) => cell)].map(([cell, pieces]) => {
    const own = pieces.map(({ unit }) => unit)
    return { cell, units: own, box: rectUnionAll(own.map(({ box }) => box)) }
  })
  const columnCount = Math.max(...cellCounts)
  const columns = Array.from({ length: columnCount }, (_, column): Interval[] => {
    // In a row with fewer cells, one may reach across several columns, so such rows don't tell
    // where columns stand. With counts of 1, 3 and 3, the first row is left out here.
    const own = cells.filter(({ cell }) => cell.column === column && cellCounts[cell.row] === columnCount)
    // A column without text in these rows vanishes, so places in `columns` may differ from the
    // column numbers of the tags.
    return own.length === 0 ? [] : [{ lo: Math.min(...own.map(({ box }) => box.x0)), hi: Math.max(...own.map(({ box }) => box.x1)) }]
  }).flat()
  const grouped = [...groupedBy(cells, ({ cell }) => cell.row)].toSorted(([one], [other]) => one - other).map(([, row]) => row)
  const rows = grouped.map((row): UnitRow => {
    const own = row.flatMap(cell => cell.units)
    return { units: own, box: rectUnionAll(own.map(({ box }) => box)), baseline: Math.max(...own.map(({ baseline }) => baseline)) }
  })
  const areInOrder =
    columns.slice(1).every(({ lo }, index) => lo >= columns[index]!.hi - ROOM_PT) &&
    rows.slice(1).every(({ box }, index) => box.y1 <= rows[index]!.box.y0 + ROOM_PT)
  if (columns.length < 2 || rows.length < 2 || !areInOrder) return undefined
  // Cells are placed by their left edge, not by their tag: with columns from 50 and 150, a cell at
  // 149.5 is in the second. What begins before the first column goes into it.
  const columnAt = ({ x0 }: Rect) =>
    Math.max(
      0,
      columns.findLastIndex(({ lo }) => lo <= x0 + ROOM_PT),
    )
  const entries = grouped.map(row => columns.map((_, column) => row.find(({ box }) => columnAt(box) === column)))
  // `find` gives one cell for each column, so a second cell in the same place would be lost. Fewer
  // entries than cells show this, and the table is refused.
  if (entries.flat().filter(Boolean).length < cells.length) return undefined
  return { rows, box: rectUnionAll(rows.map(({ box }) => box)), columns, entries, fontSize: median(units.map(({ fontSize }) => fontSize)) }
}

function splitAtCells({ chars, lineIndex }: TextUnit): { cell: CellTag; unit: TextUnit }[] {
  let last: CellTag | undefined
  // Spaces go with the printed character before them; those at the start of a unit have no cell
  // and are dropped. This needs the characters to be visited in order.
  const own = groupedBy(chars, char => (last = isPrintable(char) ? char.cell : last))
  return [...own].flatMap(([cell, letters]) => (cell ? [{ cell, unit: makeUnit(letters, lineIndex) }] : []))
}
