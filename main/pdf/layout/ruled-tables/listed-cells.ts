// Many invoices and accounts draw all rows of a table as one tall cell for each column. What belongs together stands beside each other there,
// so each line of amounts becomes a row of its own, to which its label belongs whatever somebody writes into it.

import { rectUnionAll } from '../measures'
import type { IrLine, IrTableCell, IrTextBlock } from '../records'
import { hasFiguresAlone, withoutBreak } from '../text'

/** A day or an amount that a narrow column has cut. */
const GOES_ON = /\d[-–/.,]\s*$/
/** A head, such as the currency, may stand above them. */
const LEAST_AMOUNTS = 2 / 3
const SAME_BASELINE_EMS = 0.3
const MOST_BELOW_PT = 2

/** A stretch of the row with whole paragraphs: none goes on in the next one. */
interface Band {
  first: number
  last: number
  top: number
  bottom: number
}

/** The rows that a reader sees in one; the same row when it is no list. */
export function listedRows(row: readonly IrTableCell[]): IrTableCell[][] {
  const lists = row.map(linesOf).filter(isListOfAmounts)
  if (lists.length === 0) return [[...row]]
  const hasAmount = (line: IrLine): boolean => lists.some(list => list.some(other => areBeside(line, other)))
  const cells = row.map(cell => ({ ...cell, blocks: cell.blocks.flatMap(block => labelByLabel(block, hasAmount)) }))
  const bands = bandsOf(cells)
  if (bands.length < 2 || cells.some(({ vMerge }) => vMerge)) return [cells]
  return bands.map((band, index) => cells.map(cell => partOf(cell, band, { above: bands[index - 1], below: bands[index + 1] })))
}

function linesOf({ blocks }: IrTableCell): IrLine[] {
  return blocks.flatMap(block => (block.kind === 'text' ? block.lines : []))
}

function isListOfAmounts(lines: readonly IrLine[]): boolean {
  const texts = lines.map(({ spans }) => spans.map(({ text }) => text).join(''))
  if (texts.slice(0, -1).some(text => GOES_ON.test(text))) return false
  const amounts = texts.filter(hasFiguresAlone)
  return amounts.length > 1 && amounts.length >= LEAST_AMOUNTS * lines.length
}

function areBeside(one: IrLine, other: IrLine): boolean {
  return Math.abs(one.baseline - other.baseline) < toleranceOf(one)
}

function toleranceOf({ spans }: IrLine): number {
  return SAME_BASELINE_EMS * (spans[0]?.fontSize ?? 0)
}

/** An amount stands beside the first line of its label, or beside the last. */
function labelByLabel(block: IrTextBlock, hasAmount: (line: IrLine) => boolean): IrTextBlock[] {
  const { lines } = block
  const marked = lines.map(hasAmount)
  const begins = (index: number): boolean => index === 0 || (marked[0] ? marked[index]! : marked[index - 1]!)
  const starts = lines.flatMap((_, index) => (begins(index) ? index : []))
  if (starts.length === 1) return [block]
  return starts.map((start, index) => {
    const own = lines.slice(start, starts[index + 1]).map((line, at) => (at === 0 ? withoutBreak(line) : line))
    return { ...block, lines: own, box: rectUnionAll(own.map(({ box }) => box)), firstLineIndentPt: 0 }
  })
}

/** From above. Paragraphs beside each other are in one. */
function bandsOf(cells: readonly IrTableCell[]): Band[] {
  const paragraphs = cells
    .flatMap(({ blocks }) => blocks)
    .map(({ lines, box }) => {
      const baselines = lines.map(({ baseline }) => baseline)
      const tolerance = toleranceOf(lines[0]!)
      return { first: Math.max(...baselines), last: Math.min(...baselines) - tolerance, top: box.y1, bottom: box.y0 }
    })
    .toSorted((a, b) => b.first - a.first)
  const bands: Band[] = []
  for (const { first, last, top, bottom } of paragraphs) {
    const band = bands.at(-1)
    if (!band || first < band.last) bands.push({ first, last, top, bottom })
    else Object.assign(band, { last: Math.min(band.last, last), top: Math.max(band.top, top), bottom: Math.min(band.bottom, bottom) })
  }
  return bands
}

function partOf(cell: IrTableCell, band: Band, { above, below }: { above?: Band | undefined; below?: Band | undefined }): IrTableCell {
  const { vAlign: _, softEdges, ruleBelow, ...rest } = cell
  const top = above ? endOf(above, band) : cell.box.y1
  const [first, ...others] = cell.blocks.filter(({ lines }) => lines[0]!.baseline <= band.first && lines[0]!.baseline >= band.last)
  const isAtFoot = first !== undefined && first.box.y1 < (band.top + band.bottom) / 2
  return {
    ...rest,
    // Empty lines above a row stay above it.
    blocks: first ? [above && !isAtFoot ? { ...first, spacingBeforePt: top - band.top } : first, ...others] : [],
    box: { ...cell.box, y1: top, y0: below ? endOf(band, below) : cell.box.y0 },
    softEdges: { ...softEdges, ...(above && { top: true }), ...(below && { bottom: true }) },
    ...(isAtFoot && { vAlign: 'bottom' }),
    ...(ruleBelow && !below && { ruleBelow }),
  }
}

/** Right below its text, at whose foot an amount may stand. */
function endOf(band: Band, below: Band): number {
  return band.bottom - Math.min((band.bottom - below.top) / 2, MOST_BELOW_PT)
}
