// Many invoices and accounts draw all rows of a table as one tall cell for each column. What belongs together stands beside each other there,
// so no line may run on into the next.

import type { IrLine, IrTableCell } from '../records'
import { withoutBreak } from '../text'

const AMOUNT = /^[^\p{L}]*\d[^\p{L}]*$/u
/** A head, such as the currency, may stand above them. */
const LEAST_AMOUNTS = 2 / 3
const SAME_BASELINE_EMS = 0.3

/** Cells of one row. */
export function withListedLines(row: readonly IrTableCell[]): IrTableCell[] {
  const lists = row.map(linesOf).filter(isListOfAmounts)
  if (lists.length === 0) return [...row]
  return row.map(cell => {
    const lines = linesOf(cell)
    const isListed = lines.length > 1 && lists.some(list => lines.every(line => list.some(other => areBeside(line, other))))
    if (!isListed) return cell
    return {
      ...cell,
      blocks: cell.blocks.flatMap(block => {
        if (block.kind !== 'text' || block.lines.length < 2) return block
        return block.lines.map(line => ({ ...block, lines: [withoutBreak(line)], box: line.box, firstLineIndentPt: 0 }))
      }),
    }
  })
}

function linesOf({ blocks }: IrTableCell): IrLine[] {
  return blocks.flatMap(block => (block.kind === 'text' ? block.lines : []))
}

function isListOfAmounts(lines: readonly IrLine[]): boolean {
  const amounts = lines.filter(({ spans }) => AMOUNT.test(spans.map(({ text }) => text).join('')))
  return amounts.length > 1 && amounts.length >= LEAST_AMOUNTS * lines.length
}

function areBeside(one: IrLine, other: IrLine): boolean {
  return Math.abs(one.baseline - other.baseline) < SAME_BASELINE_EMS * (one.spans[0]?.fontSize ?? 0)
}
