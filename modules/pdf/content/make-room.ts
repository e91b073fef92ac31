// A paragraph that has grown may stand over the text below it. Then that text can go down, as far as the page has room.

import { isItemLabel } from '../../../main/pdf/labels'
import type { Box } from '../engine/messages'
import { isFlat } from './cells'
import type { TextBlock } from './text-blocks'

export interface Placed {
  box: Box
  block?: Pick<TextBlock, 'lines'>
}

/** White space beyond this gives way before anything else moves. */
const MOST_GAP_PT = 36
/** On a full page, paragraphs come closer to each other, so far at most. */
const CLOSER = [1, 0.9, 0.8, 0.7, 0.6, 0.5]
/** From the paper's edge, where nothing stands at the foot of the page. */
const MARGIN_PT = 36
/** Page numbers and the like stay where they are: they stand so far down, and so far from the text. */
const FOOT_PT = 72
const FOOT_GAP_PT = 18
/** Rows of a table stay where their lines are drawn, and come no closer than this. */
const TABLE_GAP_PT = 3
const LEAST_CELLS = 3
const SAME_TOP_PT = 1
/** A share of a line's height. */
const LETTERS_FREE = 0.2
const LEAST_ROWS = 3
/** A share of the texts in a column. */
const LEAST_PAIRED = 0.6
/** The number of a paragraph stands beside it, as a text of its own. */
const NUMBER_PT = 60

/** By how much more than the height of letters does anyway. */
export function isOver([left, top, right, bottom]: Box, other: Box): boolean {
  const shared = Math.min(bottom, other[3]) - Math.max(top, other[1])
  return Math.min(right, other[2]) > Math.max(left, other[0]) && shared > (bottom - top) / 3
}

/**
 * How far each text below has to go down when one that ended at `end` reaches down to the bottom of `grown`. Nothing when the page has no
 * room for that.
 */
export function roomBelow<Text extends Placed>(
  grown: Box,
  end: number,
  texts: readonly Text[],
  pageHeight: number,
): Map<Text, number> | undefined {
  const below = rowsOf(texts.filter(({ box }) => isBelow(box, grown, end)))
  const foot = below.find(({ top }, at) => top > pageHeight - FOOT_PT && top - (below[at - 1]?.bottom ?? end) > FOOT_GAP_PT)
  const table = below.find(row => isOfTable(row, grown, texts))
  const ends = [foot && { row: foot, most: foot.top - FOOT_GAP_PT / 2 }, table && { row: table, most: table.top - TABLE_GAP_PT }]
  const [first] = ends.flatMap(found => found ?? []).toSorted((one, other) => one.row.top - other.row.top)
  const rows = below.slice(0, first && below.indexOf(first.row))
  const most = first?.most ?? pageHeight - MARGIN_PT
  const movesFor = (part: number): Map<Text, number> | undefined => {
    const moves = new Map<Text, number>()
    let [before, bottom] = [end, grown[3]]
    for (const row of rows) {
      const gap = Math.min(MOST_GAP_PT, row.top - before)
      // Where lines stand close to each other, the boxes of their letters meet.
      const down = bottom + (gap < 0 ? gap : part * gap) - row.top
      if (down <= 0) return moves
      for (const text of row.texts) moves.set(text, down)
      before = row.bottom
      bottom = row.bottom + down
    }
    return bottom <= most ? moves : undefined
  }
  const column = rows.flatMap(row => row.texts)
  const beside = areRows(grown, texts) ? texts.filter(text => !column.includes(text) && text.box[1] < most) : []
  for (const part of CLOSER) {
    const moves = movesFor(part)
    if (!moves || coversOthersBelow(moves, texts)) continue
    const all = withRows(moves, column, beside)
    return [...all].every(([{ box }, down]) => box[3] + down <= most) && !coversOthersBelow(all, texts) ? all : moves
  }
  return undefined
}

/** Whether what stands in the column of `grown` begins beside other texts: clauses in two languages do, and articles in columns seldom. */
function areRows<Text extends Placed>(grown: Box, texts: readonly Text[]): boolean {
  const column = texts.filter(({ box }) => isAcross(box, grown))
  const beside = texts.filter(text => !column.includes(text))
  const paired = column.filter(({ box }) => beside.some(other => beginTogether(other.box, box)))
  return paired.length >= Math.max(LEAST_ROWS, LEAST_PAIRED * column.length)
}

/** What stands beside a text of the column goes down with it, and so does what follows there. */
function withRows<Text extends Placed>(
  moves: ReadonlyMap<Text, number>,
  column: readonly Text[],
  beside: readonly Text[],
): Map<Text, number> {
  const all = new Map(moves)
  const isBeside = ({ box }: Text): boolean => column.some(text => beginTogether(text.box, box))
  const first = Math.min(...beside.filter(isBeside).map(({ box }) => box[1]))
  for (const text of beside) {
    const row = column.findLast(({ box }) => box[1] < text.box[1] + SAME_TOP_PT)
    const down = row && moves.get(row)
    if (down !== undefined && text.box[1] >= first) all.set(text, down)
  }
  return all
}

function beginTogether([, top]: Box, other: Box): boolean {
  return Math.abs(top - other[1]) < SAME_TOP_PT
}

/** What stands below the grown text may be wider than that, and have others below it which stay. */
function coversOthersBelow<Text extends Placed>(moves: ReadonlyMap<Text, number>, texts: readonly Text[]): boolean {
  const others = texts.filter(text => !moves.has(text))
  return [...moves].some(([{ box }, down]) => {
    const [left, top, right, bottom] = box
    return others.some(other => !isOver(box, other.box) && isOver([left, top + down, right, bottom + down], other.box))
  })
}

/**
 * How far up a text has to go that ended at `end` and has reached the line below its cell since. Nothing when that is too far, or when it
 * stands in no cell.
 */
export function riseInCell([left, top, right, bottom]: Box, end: number, lineHeight: number, rules: readonly Box[]): number | undefined {
  const across = rules.filter(rule => isFlat(rule) && isAcross(rule, [left, top, right, bottom]))
  // Most letters leave that much free, above as well as below.
  const free = LETTERS_FREE * lineHeight
  const floor = Math.min(...across.map(rule => rule[1]).filter(y => y > end - SAME_TOP_PT))
  const ceiling = Math.max(...across.map(rule => rule[3]).filter(y => y < top + SAME_TOP_PT))
  const up = Math.max(0, bottom - free - floor)
  return top - up >= ceiling - free && (up === 0 || ceiling > -Infinity) ? up : undefined
}

/** In the column of `text`, which ends at `end`. */
export function isBelow(box: Box, text: Box, end: number): boolean {
  const [left, top, right, bottom] = box
  if (top < end - (bottom - top) / 2) return false
  const [from] = text
  const isNumber = right <= from && right > from - NUMBER_PT && right - left < NUMBER_PT
  return isNumber || isAcross(box, text)
}

function isAcross([left, , right]: Box, [from, , to]: Box): boolean {
  return Math.min(right, to) > Math.max(left, from)
}

/**
 * Several texts on one line, whether all of them stand below the text that grew or not. The number of a paragraph is none of them, also where
 * a clause has it in two languages.
 */
function isOfTable<Text extends Placed>({ top, texts }: Row<Text>, grown: Box, all: readonly Text[]): boolean {
  const beside = all.filter(text => Math.abs(text.box[1] - top) < SAME_TOP_PT && !texts.includes(text))
  const below = texts.filter(({ box }) => isAcross(box, grown))
  const labels = [...texts, ...beside].map(({ block }) => block?.lines[0]?.text ?? '').filter(isItemLabel)
  return new Set(labels).size === labels.length && beside.length + below.length >= LEAST_CELLS
}

interface Row<Text> {
  top: number
  bottom: number
  texts: Text[]
}

function rowsOf<Text extends Placed>(texts: readonly Text[]): Row<Text>[] {
  const rows: Row<Text>[] = []
  for (const text of texts.toSorted((one, other) => one.box[1] - other.box[1])) {
    const [, top, , bottom] = text.box
    const row = rows.at(-1)
    if (row && top < row.bottom - (bottom - top) / 2) {
      row.texts.push(text)
      row.bottom = Math.max(row.bottom, bottom)
    } else rows.push({ top, bottom, texts: [text] })
  }
  return rows
}
