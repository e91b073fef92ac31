// A row that holds what a reader sees as several, because no rules part them, becomes several.

import { rectUnionAll, type IrLine, type IrTable, type IrTableCell, type IrTextBlock } from '../layout'

const SAME_TOP_PT = 2
/** A share of the columns with text. */
const BOUNDARY_COLUMN_SHARE = 0.5
const MIN_COLUMNS = 2
const MIN_ROWS = 3
const MIN_LINES = 4
const MIN_PITCH_PT = 6

interface PlacedLine {
  line: IrLine
  block: IrTextBlock
  column: number
}

export function splitBandRows(table: IrTable): IrTable {
  const rows = table.rows.flatMap(row => splitRow(row) ?? [row])
  // A split row gives at least MIN_ROWS rows, so an equal count means that nothing was split, and
  // the table itself goes back.
  return rows.length === table.rows.length ? table : { ...table, rows }
}

function splitRow(row: readonly IrTableCell[]): IrTableCell[][] | undefined {
  if (row.some(cell => cell.gridSpan > 1 || cell.vMerge)) return undefined
  const lines = row.map(linesOf)
  const filled = lines.filter(column => column.length > 0).length
  if (filled < MIN_COLUMNS || Math.max(...lines.map(column => column.length)) < MIN_LINES) return undefined
  const tops = rowTops(lines.flat(), filled)
  if (tops.length < MIN_ROWS) return undefined
  // What stands above the first full row becomes a row of its own.
  const isAbove = ({ line }: PlacedLine) => line.box.y1 > tops[0]! + SAME_TOP_PT
  const starts = lines.flat().some(isAbove) ? [Infinity, ...tops] : tops
  // Starts run downwards, so the last one that is not below the line wins. With starts 700, 680
  // and 660, a line at 690 continues row 0, while one at 681 is within the tolerance and opens row
  // 1.
  const rowOf = ({ line }: PlacedLine) => starts.findLastIndex(top => line.box.y1 <= top + SAME_TOP_PT)
  const [top, bottom] = [Math.max(...row.map(cell => cell.box.y1)), Math.min(...row.map(cell => cell.box.y0))]
  return starts.map((start, index) => {
    // The bands meet without gaps: each ends where the next starts. The first takes the top of the
    // whole row, which also keeps Infinity out of the boxes.
    const band = { y1: index === 0 ? top : start, y0: starts[index + 1] ?? bottom }
    // Only the cuts made here become soft. The outer top and bottom keep what the cell had.
    const edges = { ...(index > 0 && { top: true as const }), ...(index < starts.length - 1 && { bottom: true as const }) }
    return row.map((cell, column) => ({
      ...cell,
      box: { ...cell.box, ...band },
      blocks: blockOf(lines[column]!.filter(placed => rowOf(placed) === index)),
      softEdges: { ...cell.softEdges, ...edges },
    }))
  })
}

function linesOf({ blocks }: IrTableCell, column: number): PlacedLine[] {
  return blocks.flatMap(block =>
    block.lines.filter(line => line.spans.some(span => span.text.trim() !== '')).map(line => ({ line, block, column })),
  )
}

/** The tops of lines that stand beside each other in enough columns, from above. */
function rowTops(lines: readonly PlacedLine[], filledColumns: number): number[] {
  const groups: { top: number; columns: Set<number> }[] = []
  for (const { line, column } of lines.toSorted((a, b) => b.line.box.y1 - a.line.box.y1)) {
    const last = groups.at(-1)
    // Compared with the highest line of the group, not the previous one, so small steps cannot add
    // up to a tall group.
    if (last && last.top - line.box.y1 <= SAME_TOP_PT) last.columns.add(column)
    else groups.push({ top: line.box.y1, columns: new Set([column]) })
  }
  // Five columns with text need three lines side by side, and two or three columns need two.
  const needed = Math.max(MIN_COLUMNS, Math.ceil(filledColumns * BOUNDARY_COLUMN_SHARE))
  const tops: number[] = []
  for (const { top, columns } of groups) {
    // For the first top the difference is NaN and the comparison false, so the negation lets it
    // in. Turned into `>=`, it would reject every top.
    if (columns.size >= needed && !(tops.at(-1)! - top < MIN_PITCH_PT)) tops.push(top)
  }
  return tops
}

/**
 * Lines of several blocks merge into one, which takes alignment and direction from the block of
 * the first line. A cell without lines in this band stays, with no blocks.
 */
function blockOf(placed: readonly PlacedLine[]): IrTextBlock[] {
  const [first] = placed
  if (!first) return []
  const { align, dir } = first.block
  const lines = placed.map(({ line }) => line)
  return [{ kind: 'text', lines, box: rectUnionAll(lines.map(({ box }) => box)), align, dir, firstLineIndentPt: 0 }]
}
