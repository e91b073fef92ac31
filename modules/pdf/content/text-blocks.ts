// Pages have no paragraphs, only letters. What looks like one is edited as one.

import { isAmountOrDate } from '../../../common'
import { beginsItem, beginsItemBelow, endsWithAbbreviation, isItemLabel } from '../../../main/pdf/labels'
import type { Box, PageText } from '../engine/messages'
import { isFlat, isParted } from './cells'

export interface TextLine {
  text: string
  /** As the file has it, where that differs: with accents beside their letters. */
  drawn?: string
  /** As the page is shown. */
  box: Box
  /** Where a line of few words would end if it were not stretched. */
  wordsTo?: number
}

/** Of a line. */
type LinePart = Required<Omit<TextLine, 'wordsTo'>> & TextLine

export interface TextBlock {
  lines: readonly TextLine[]
  box: Box
  /** The way it runs, where that is along the side of the page. */
  turn?: 'up' | 'down'
  /** Where full lines end, in a text that is stretched to its column's edge. */
  fullTo?: number
  /** Where the next text of its line begins. */
  roomTo?: number
  /** What stays when it gets longer, unless that is its start. */
  keeps?: 'end' | 'middle'
}

const LINE_END = /[\r\n]/
/** Letters that stand upright in a column. */
const UPRIGHT = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u
/** All of a line's height: a wider gap parts columns, and a number from its paragraph. */
const COLUMN_GAP = 1.2
/** A share of a line's height: more than a blank. */
const CELL_GAP = 0.45
/** That begin or end at one place. */
const LEAST_CELLS = 3
/** So far may a comma reach below the raised number before it. */
const SAME_LINE = 0.2
/** Between letters of one size that stand on other lines. */
const LEAST_SHIFT = 0.25
const LEAST_LEADING = 0.7
const MOST_LEADING = 1.7
const SAME_LEADING = 0.2
const SAME_HEIGHT = 0.2
const SAME_EDGE = 0.7
const MOST_INDENT = 4
/** A share of the width that others have. */
const MOST_SHORT = 0.4
const LEAST_FULL_LINES = 3
/** A share of the longest line's width, where lines end as their words do. */
const LEAST_FULL = 0.9
/** A share of a column's lines that go on in the next one: where fewer end at one place, they do so by chance. */
const LEAST_FULL_SHARE = 1 / 3
const SAME_END_PT = 1
/** Between the words of a stretched line. */
const SAME_GAP_PT = 0.5
/** A share of a line's height. */
const BLANK = 0.2
/** Amounts in a table end at one place, too. */
const PROSE = /(?:\S+\s+){3}\S/
/** With a letter or a digit, or the dash for none. */
const CELL = /[\p{L}\p{N}]|^[—–-]$/u
const KEY = /:$/
/** A box, and what is chosen with it. */
const TICKED = /^[☐☑☒□■]\s*\p{L}/u
/** Such as the lines of an address: most other lines go on with a small letter now and then. */
const ENTRY = /^[^\p{L}\p{N}]*(?:\p{Lu}|\p{N})/u
const NAMED_ENTRY = /^\p{Lu}[^:]{0,25}:\s/u
const ENDS_SENTENCE = /[.:;!?]$/
const CAPITALS = /^[^\p{Ll}\p{N}]*$/u
const LEAST_ENTRIES = 3
/** Lines of sentences have more words. */
const SHORT_ENTRY = /^(?:\S+\s+){0,5}\S+$/u
/** A share of the width of the page's text: paragraphs are wider. */
const MOST_ENTRY = 0.6
/** A sentence may end with one. */
const NUMBER = /^[^\p{L}]*\d(?:[^\p{L}]*[^\p{L}.])?$/u
/** Such as those below a bill. */
const SUM = /\d[.,]\d{2}[\s€£$]*$/u
const NEAR_ROWS = 4
/** Signs that a sentence may have apart from its words. */
const NO_BULLET = /^[”»‘’[{¿¡…](?:\s|$)/u
/** With its number, in capitals. */
const TITLE = /^(?:\d{1,2}|[IVX]+)[.)]\s[^\p{Ll}]*\p{Lu}{4}[^\p{Ll}]*$/u
/** The label of an item on any level. */
const ITEM = /^\(?(?:[a-z]|\d{1,2}|[ivx]{1,4})[.)]\s/

type GrowingBlock = TextBlock & { lines: TextLine[] }

/** `rules`: the lines that the page has drawn. `cells`: the texts in those that the document names. */
export function textBlocks(page: PageText, rules: readonly Box[] = [], cells: readonly Box[] = []): TextBlock[] {
  if (page.isScan) return []
  const turned = turnedTexts(page)
  const all = linesOf(
    page,
    new Map(turned.map(({ from, to }) => [from, to])),
    rules.filter(rule => !isFlat(rule)),
    cells,
  )
  const cellOf = new Map(cells.length > 0 ? all.map(line => [line, cellAt(cells, line.box)]) : [])
  const edges = fullEdges(all)
  // What looks like a label may also be the last word of a paragraph.
  const labelled = all
    .filter(({ text }) => isLoneLabel(text))
    .flatMap(label => {
      const items = all.filter(line => isBefore(label, line))
      return items.length > 0 ? [label, ...items] : []
    })
  const labels = labelled.filter(({ text }) => isLoneLabel(text))
  const startsAnew = new Set([
    ...labelled,
    ...cellsOf(
      all.filter(line => !labels.includes(line)),
      edges,
    ),
    ...entriesOf(all, edges),
    ...linesAtEnd(all),
  ])
  const divided = (before: readonly GrowingBlock[]): GrowingBlock[] => {
    const found: GrowingBlock[] = []
    for (const line of all) {
      const isNext = ({ lines }: TextBlock): boolean =>
        cellOf.get(lines[0]!) === cellOf.get(line) &&
        follows(lines, line, edges) &&
        !endsShort(lines.at(-1)!, all) &&
        !(lines.length === 1 && isFurtherApart(lines[0]!, line, before))
      const block = startsAnew.has(line) ? undefined : found.findLast(isNext)
      if (!block) found.push({ lines: [line], box: line.box })
      else {
        block.lines.push(line)
        block.box = around(block.box, line.box)
      }
    }
    return found
  }
  const blocks = divided(divided([]))
  const goingOn = blocks.flatMap(({ lines }) => lines.slice(0, -1))
  for (const block of blocks) {
    block.keeps = keptPlace(block, all)
    block.fullTo = block.keeps ? undefined : fullEnd(block, goingOn, edges)
    block.roomTo = block.keeps ? undefined : endOfRoom(block, all)
  }
  return [...blocks, ...turned.map(({ line, turn }) => ({ lines: [line], box: line.box, turn }))]
}

export function textAt<Text extends { box: Box }>(texts: readonly Text[], x: number, y: number): Text | undefined {
  return texts.find(({ box: [left, top, right, bottom] }) => x >= left - 2 && x <= right + 2 && y >= top && y <= bottom)
}

interface Edge {
  right: number
  /** Where the lines begin that end there. */
  lefts: readonly number[]
}

/** Where stretched lines end: at one place, again and again. */
function fullEdges(lines: readonly TextLine[]): Edge[] {
  const edges = new Map<number, number[]>()
  for (const { box } of lines) {
    const right = Math.round(box[2])
    edges.set(right, [...(edges.get(right) ?? []), box[0]])
  }
  return [...edges].flatMap(([right, lefts]) => (lefts.length >= LEAST_FULL_LINES ? { right, lefts } : []))
}

/** Nothing in a text whose lines end as their words do. */
function fullEnd({ lines, box }: TextBlock, goingOn: readonly TextLine[], edges: readonly Edge[]): number | undefined {
  const own = edges.filter(edge => edge.right > box[2] - SAME_END_PT && isOfColumn(edge, box[2]))
  if (own.length === 0) return undefined
  const end = lines.length > 1 ? lines[0]!.box[2] : Math.min(...own.map(({ right }) => right))
  const isFull = (line: TextLine): boolean => Math.abs(line.box[2] - end) < SAME_END_PT
  const column = goingOn.filter(line => line.box[0] < end && line.box[2] > box[0])
  const stretched = column.filter(line => isFull(line) && PROSE.test(line.text)).length
  const isStretched = stretched >= Math.max(LEAST_FULL_LINES, LEAST_FULL_SHARE * column.length)
  return isStretched && lines.slice(0, -1).every(isFull) ? end : undefined
}

/** Where texts of other widths below and above it begin, end or have their middle, too. */
function keptPlace({ lines, box }: TextBlock, all: readonly TextLine[]): TextBlock['keeps'] {
  const [left, , right] = box
  if (lines.length > 1) return undefined
  const others = all.filter(line => Math.abs(line.box[2] - line.box[0] - (right - left)) > SAME_END_PT)
  const short = PROSE.test(lines[0]!.text) ? [] : others.filter(({ text }) => !PROSE.test(text))
  const countAt = (among: readonly TextLine[], place: (start: number, end: number) => number): number =>
    among.filter(line => Math.abs(place(line.box[0], line.box[2]) - place(left, right)) < SAME_END_PT).length
  const middleOf = (start: number, end: number): number => (start + end) / 2
  const starts = countAt(others, start => start)
  const ends = countAt(short, (_, end) => end)
  // Full lines have one middle, too, and a heading over them may have it. A short one among several that begin together has none.
  const mayBeCentred = ({ box: [start, , end] }: TextLine): boolean => {
    const widths = new Set(all.flatMap(({ box }) => (Math.abs(box[0] - start) <= 1 ? Math.round(box[2] - box[0]) : [])))
    return widths.size < LEAST_CELLS || end - start >= LEAST_FULL * Math.max(...widths)
  }
  const middles = mayBeCentred(lines[0]!) ? countAt(others.filter(mayBeCentred), middleOf) : 0
  // One other amount tells as much as two words do.
  const amounts = isAmountOrDate(lines[0]!.text)
    ? countAt(
        short.filter(({ text }) => isAmountOrDate(text)),
        (_, end) => end,
      )
    : 0
  if (Math.max(ends, 2 * amounts) >= LEAST_CELLS - 1 && ends > Math.max(starts, middles)) return 'end'
  if (middles >= LEAST_CELLS - 1 && middles > Math.max(starts, ends)) return 'middle'
  if (linesAtEnd(all).includes(lines[0]!)) return 'end'
  // A heading over the whole text.
  const text = [Math.min(...others.map(line => line.box[0])), Math.max(...others.map(line => line.box[2]))] as const
  const isInMiddle =
    Math.abs(middleOf(...text) - middleOf(left, right)) < 2 * SAME_END_PT && left - text[0] > MOST_INDENT * (box[3] - box[1])
  return starts === 0 && isInMiddle ? 'middle' : undefined
}

function endOfRoom({ lines, box }: TextBlock, all: readonly TextLine[]): number | undefined {
  if (lines.length > 1) return undefined
  const [, top, right, bottom] = box
  const isBeside = (other: Box): boolean =>
    other[0] >= right && Math.min(bottom, other[3]) - Math.max(top, other[1]) > SAME_HEIGHT * (bottom - top)
  const next = Math.min(...all.flatMap(line => (isBeside(line.box) ? line.box[0] : [])))
  return next === Infinity ? undefined : next - CELL_GAP * (bottom - top)
}

/** The date of a letter and the like: they end where the text does, and begin where no other line does. */
function linesAtEnd(all: readonly TextLine[]): TextLine[] {
  const [from, to] = [Math.min(...all.map(({ box }) => box[0])), Math.max(...all.map(({ box }) => box[2]))]
  return all.filter(line => {
    const [left, top, right, bottom] = line.box
    const isApart = to - right < 2 * SAME_END_PT && left - from > MOST_INDENT * (bottom - top)
    return isApart && !all.some(other => other !== line && Math.abs(other.box[0] - left) <= 1)
  })
}

/** And not of the next one: enough of its lines begin before a text of the column has ended. */
function isOfColumn({ lefts }: Edge, textEnd: number): boolean {
  return lefts.filter(start => start < textEnd).length >= LEAST_FULL_LINES
}

interface TurnedText {
  turn: 'up' | 'down'
  line: TextLine
  /** In the page's text. */
  from: number
  to: number
}

/** Letters over or below each other, with no line end between them. */
export function turnedTexts({ text, boxes }: PageText): TurnedText[] {
  const found: TurnedText[] = []
  let run: TurnedText | undefined
  let last: { at: number; box: Box } | undefined
  for (let at = 0; at < text.length; at++) {
    const box = [...boxes.subarray(at * 4, at * 4 + 4)] as unknown as Box
    if (LINE_END.test(text[at]!) || UPRIGHT.test(text[at]!)) run = last = undefined
    else if (box[2] > box[0] && box[3] > box[1]) {
      const turn = last && turnTo(last.box, box)
      if (!turn || (run && run.turn !== turn)) run = undefined
      else if (run) Object.assign(run, { to: at + 1, line: { ...run.line, box: around(run.line.box, box) } })
      else found.push((run = { turn, line: { text: '', box: around(last!.box, box) }, from: last!.at, to: at + 1 }))
      last = { at, box }
    }
  }
  return found.flatMap(one => {
    const words = text.slice(one.from, one.to).trim()
    return words === '' ? [] : { ...one, line: { ...one.line, text: words } }
  })
}

/** Nothing where the other letter does not stand over or below this one, about as near as a blank is wide. */
function turnTo([left, top, right, bottom]: Box, next: Box): TurnedText['turn'] | undefined {
  const size = right - left
  if (Math.abs(next[0] - left) > SAME_LINE * size || Math.abs(next[2] - right) > SAME_LINE * size) return undefined
  const isNear = (gap: number): boolean => gap > -SAME_LINE * size && gap < CELL_GAP * size
  return isNear(top - next[3]) ? 'up' : isNear(next[1] - bottom) ? 'down' : undefined
}

/** Pieces without a wide gap, or a line between them. `leftOut`: where texts begin and end that are no part of them. */
function linesOf(
  { text, boxes, drawn = {} }: PageText,
  leftOut: ReadonlyMap<number, number>,
  sides: readonly Box[],
  cells: readonly Box[],
): TextLine[] {
  const lines: LinePart[][] = []
  /** Parts of a line, between which a cell may begin. */
  let parts: LinePart[] = []
  /** PDFium sees line ends behind raised numbers, too. */
  let mayEnd = false
  let last: Box = [0, 0, 0, 0]
  let lastLetter = last
  let mayBeCell = false
  const finish = (): void => {
    if (parts.length > 0) lines.push(parts)
    parts = []
  }
  for (let at = 0; at < text.length; at++) {
    const end = leftOut.get(at)
    if (end !== undefined) {
      finish()
      at = end - 1
      continue
    }
    const box = [...boxes.subarray(at * 4, at * 4 + 4)] as unknown as Box
    const [left, top, right, bottom] = box
    const line = parts.at(-1)
    const add = (own: string, around: Box): void => {
      parts[parts.length - 1] = { text: line!.text + text[at]!, drawn: line!.drawn + own, box: around }
    }
    if (LINE_END.test(text[at]!)) mayEnd = true
    else if (right <= left || bottom <= top) {
      // A blank that only the gap between two words stands for.
      if (line) add(text[at]!, line.box)
    } else {
      const gap = line ? left - last[2] : 0
      // The cells of a row may stand at half the height of the one that has two lines.
      if (gap > LEAST_SHIFT * (bottom - top) && isShifted(last, box)) finish()
      last = box
      const shared = line ? Math.min(bottom, line.box[3]) - Math.max(top, line.box[1]) : 0
      if (mayEnd && (gap < -SAME_LINE * (bottom - top) || shared < (bottom - top) / 2)) finish()
      mayEnd = false
      // After a divided word, the next line follows without a line end.
      if (gap > COLUMN_GAP * (bottom - top) || gap < top - bottom) finish()
      const own = drawn[at] ?? text[at]!
      mayBeCell ||= gap > CELL_GAP * (bottom - top)
      if (text[at] === ' ') {
        if (parts.length > 0) add(own, line!.box)
        continue
      }
      const isOfOtherCell = cells.length > 0 && cellAt(cells, lastLetter) !== cellAt(cells, box)
      if (parts.length > 0 && left > lastLetter[2] && (isOfOtherCell || isParted(lastLetter, box, sides))) finish()
      lastLetter = box
      if (parts.length > 0 && !mayBeCell) add(own, around(line!.box, box))
      else parts.push({ text: text[at]!, drawn: own, box })
      mayBeCell = false
    }
  }
  finish()
  return partedCells(withStretched(lines)).flatMap(({ text: all, drawn: own, ...line }) =>
    all.trim() === '' ? [] : { ...line, text: all.trimEnd(), ...(own !== all && { drawn: own.trimEnd() }) },
  )
}

/**
 * The words of a short line that is stretched to its column's edge stand as far apart as cells, but all equally far. Two words may also be two
 * cells: there the lines above and below tell.
 */
function withStretched(lines: readonly LinePart[][]): LinePart[][] {
  const prose = lines.filter(parts => PROSE.test(wordsOf(parts)))
  const isFull = (row: readonly LinePart[]): boolean =>
    prose.filter(
      line =>
        Math.abs(line[0]!.box[0] - row[0]!.box[0]) <= SAME_END_PT && Math.abs(line.at(-1)!.box[2] - row.at(-1)!.box[2]) <= SAME_END_PT,
    ).length >= LEAST_FULL_LINES
  const rows = evenRows(lines).map(words => ({ words, text: wordsOf(words.flat()).trim(), isFull: isFull(words.flat()) }))
  return rows.flatMap(({ words, text, isFull: mayBeOne }, at) => {
    const [above, below] = [rows[at - 1], rows[at + 1]]
    const goesOn = above?.isFull && (above.words.length > 2 || (PROSE.test(above.text) && !ENDS_SENTENCE.test(above.text)))
    const isBegun = below?.isFull && (below.words.length > 2 || (PROSE.test(below.text) && isLabelled(text)))
    if (words.length === 1 || !mayBeOne || !(words.length > 2 || goesOn || isBegun)) return words
    const parts = words.flat()
    const box = parts.map(part => part.box).reduce(around)
    const gap = gapBetween(parts[0]!.box, parts[1]!.box) - BLANK * (box[3] - box[1])
    return [[{ text: wordsOf(parts), drawn: parts.map(({ drawn }) => drawn).join(''), box, wordsTo: box[2] - gap * (parts.length - 1) }]]
  })
}

/** Single words that stand equally far from each other on one line are in one row. */
function evenRows(lines: readonly LinePart[][]): LinePart[][][] {
  const rows: LinePart[][][] = []
  let gap = 0
  for (const parts of lines) {
    const row = rows.at(-1)
    const last = row?.at(-1)
    const next = last && isWord(last) && isWord(parts) && wordsOf(last).endsWith(' ') ? gapBetween(last[0]!.box, parts[0]!.box) : 0
    if (next > 0 && (row!.length === 1 || Math.abs(next - gap) <= SAME_GAP_PT)) row!.push(parts)
    else rows.push([parts])
    gap = next
  }
  return rows
}

/** With its label, if it has one. */
function isWord([part, ...others]: readonly TextLine[]): boolean {
  const text = part!.text.trim()
  return others.length === 0 && !(isLabelled(text) ? text.replace(/^\S+\s+/, '') : text).includes(' ')
}

/** Nothing between texts on two lines. */
function gapBetween([, top, right, bottom]: Box, next: Box): number {
  return Math.min(bottom, next[3]) - Math.max(top, next[1]) > (bottom - top) / 2 ? next[0] - right : 0
}

function wordsOf(parts: readonly TextLine[]): string {
  return parts.map(({ text }) => text).join('')
}

/**
 * Cells may stand close to each other. They begin or end where those of other rows do, of which at least one stands apart: in a stretched text
 * words do so by chance, but no line begins or ends there.
 */
function partedCells(lines: readonly (readonly LinePart[])[]): LinePart[] {
  const edges = [0, 2].map(side => {
    const all = new Map<number, { count: number; isEnd: boolean }>()
    for (const parts of lines) {
      for (const part of parts) {
        const x = Math.round(part.box[side]!)
        const known = all.get(x)
        all.set(x, { count: (known?.count ?? 0) + 1, isEnd: known?.isEnd === true || part === (side === 0 ? parts[0] : parts.at(-1)) })
      }
    }
    return all
  })
  const isColumn = (side: 0 | 1, x: number): boolean => {
    const near = [-1, 0, 1].flatMap(off => edges[side]!.get(Math.round(x) + off) ?? [])
    return near.some(({ isEnd }) => isEnd) && near.reduce((sum, { count }) => sum + count, 0) >= LEAST_CELLS
  }
  return lines.flatMap(parts => {
    const whole = wordsOf(parts)
    return parts.reduce<LinePart[]>((cells, part) => {
      const last = cells.at(-1)
      const isCell =
        last &&
        areCells(last.text.trim(), part.text.trim(), whole) &&
        (isColumn(0, part.box[0]) || isColumn(1, last.box[2]) || isBesideAmounts(last, part, lines))
      if (!last || isCell) cells.push(part)
      else cells[cells.length - 1] = { text: last.text + part.text, drawn: last.drawn + part.drawn, box: around(last.box, part.box) }
      return cells
    }, [])
  })
}

/** In statements no cell may stand apart. There, rows close by have their amounts and dates at the same place. */
function isBesideAmounts(one: TextLine, next: TextLine, lines: readonly (readonly TextLine[])[]): boolean {
  const [, top, , bottom] = next.box
  if (![one, next].some(({ text }) => isAmountOrDate(text.trim()))) return false
  const isAlike = ({ box }: TextLine): boolean => Math.abs(box[0] - next.box[0]) <= 1 || Math.abs(box[2] - one.box[2]) <= 1
  const rows = lines.filter(parts => parts.some(part => Math.abs(part.box[1] - top) < NEAR_ROWS * (bottom - top) && isAlike(part)))
  return rows.length >= LEAST_CELLS
}

/** A label belongs to its item, dots lead to a number, and the words of a sentence belong together. */
function areCells(one: string, next: string, line: string): boolean {
  if (TICKED.test(next)) return true
  if (isLoneLabel(one) && !isNumber(next)) return false
  return [one, next].every(text => CELL.test(text)) && (!PROSE.test(line) || [one, next].some(text => isNumber(text) || KEY.test(text)))
}

function isNumber(text: string): boolean {
  return NUMBER.test(text) || isAmountOrDate(text)
}

/** Short texts beside others: what stands below them in a table is another text. */
function cellsOf(lines: readonly TextLine[], edges: readonly Edge[]): TextLine[] {
  const byPlace = lines.toSorted((one, other) => one.box[1] - other.box[1])
  return byPlace.filter((line, at) => {
    const beside: TextLine[] = []
    const [, top, , bottom] = line.box
    const isBeside = ({ box }: TextLine): boolean => Math.min(bottom, box[3]) - Math.max(top, box[1]) > (bottom - top) / 2
    for (let next = at - 1; next >= 0 && byPlace[next]!.box[1] > top - (bottom - top); next--) beside.push(byPlace[next]!)
    for (let next = at + 1; next < byPlace.length && byPlace[next]!.box[1] < bottom; next++) beside.push(byPlace[next]!)
    const row = beside.filter(other => CELL.test(other.text) && isBeside(other) && !isHalfwayUp(other, line, lines))
    // A row of many cells may have one for long texts.
    const most = row.length > 2 ? 1 : 0
    // A row of a statement begins with its date and ends with its amounts.
    const amounts = row.filter(({ text }) => isAmountOrDate(text))
    if (amounts.some(({ box }) => box[2] <= line.box[0]) && amounts.some(({ box }) => box[0] >= line.box[2])) return true
    if (row.length === 0 || goesOn(line, lines, edges)) return false
    return !PROSE.test(line.text) && (isNumber(line.text) || row.filter(({ text }) => PROSE.test(text)).length <= most)
  })
}

/** The last line of a paragraph, which may stand beside that of another: a contract in two languages. */
function goesOn({ text, box: [left, top, , bottom] }: TextLine, lines: readonly TextLine[], edges: readonly Edge[]): boolean {
  const above = lines.findLast(({ box }) => Math.abs(box[0] - left) <= 1 && box[1] < top && top - box[1] < MOST_LEADING * (bottom - top))
  const column = lines.filter(({ box }) => Math.abs(box[0] - left) <= 1)
  // Narrow columns have short lines, too, and what begins with a capital may go on there.
  const isMany = ({ length }: readonly TextLine[]): boolean => length > Math.max(LEAST_FULL_LINES, LEAST_FULL_SHARE * column.length)
  const isText = isMany(column.filter(line => /^\p{Ll}/u.test(line.text))) && isMany(column.filter(line => PROSE.test(line.text)))
  if (!above || !(PROSE.test(above.text) || (isText && above.text.includes(' '))) || ENDS_SENTENCE.test(above.text)) return false
  const end = Math.max(...column.map(({ box }) => box[2]))
  return (
    isFullLine(above, edges) ||
    ((isText || /^\p{Ll}/u.test(text)) && above.box[2] + firstWordWidth({ text, box: [left, top, end, bottom] }) > end)
  )
}

/** Beside a cell of two lines, the second of which is `line`. */
function isHalfwayUp({ box: [, top] }: TextLine, { box }: TextLine, lines: readonly TextLine[]): boolean {
  const height = box[3] - box[1]
  const middle = box[1] - 2 * (box[1] - top)
  return (
    box[1] - top > LEAST_SHIFT * height &&
    lines.some(({ box: above }) => Math.abs(above[0] - box[0]) <= 1 && Math.abs(above[1] - middle) <= 1)
  )
}

function isBefore({ box: [, top, right, bottom] }: TextLine, { box }: TextLine): boolean {
  const middle = (top + bottom) / 2
  return right <= box[0] && box[0] - right < MOST_INDENT * (box[3] - box[1]) && middle > box[1] && middle < box[3]
}

/**
 * Whether a line ends long before others that begin where it does, with nothing beside it: each line of an address is a text of its own. Where
 * no others begin, such as further in and in the cells of a form, a few words are measured by the text around them.
 */
function endsShort({ text, box }: TextLine, all: readonly TextLine[]): boolean {
  const [left, top, right, bottom] = box
  const endOf = (isAlike: (start: number) => boolean): number | undefined => {
    const ends = all.filter(line => isAlike(line.box[0]) && PROSE.test(line.text)).map(line => line.box[2])
    return ends.toSorted((a, b) => b - a)[1]
  }
  const end = endOf(start => Math.abs(start - left) <= 1) ?? (PROSE.test(text) ? undefined : endOf(start => start <= left)) ?? 0
  const isBeside = (line: TextLine): boolean =>
    line.box[0] >= right && line.box[0] < end && Math.min(bottom, line.box[3]) > Math.max(top, line.box[1])
  return right - left < MOST_SHORT * (end - left) && !all.some(isBeside)
}

function cellAt(cells: readonly Box[], [left, top, right, bottom]: Box): Box | undefined {
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  const reach = (bottom - top) / 4
  return cells.find(cell => x >= cell[0] && x <= cell[2] && y >= cell[1] - reach && y <= cell[3] + reach)
}

function isShifted([, top, , bottom]: Box, next: Box): boolean {
  const height = bottom - top
  return Math.abs(next[3] - next[1] - height) < SAME_HEIGHT * height && Math.abs(next[1] - top) > LEAST_SHIFT * height
}

/** Lines below each other of which none goes on: names and addresses, and what a bill or statement says of its owner. */
function entriesOf(all: readonly TextLine[], edges: readonly Edge[]): TextLine[] {
  const width = Math.max(...all.map(({ box }) => box[2])) - Math.min(...all.map(({ box }) => box[0]))
  const runs: TextLine[][] = []
  for (const line of all.toSorted((one, other) => one.box[1] - other.box[1])) {
    const { box } = line
    const height = box[3] - box[1]
    const run = runs.findLast(lines => {
      const last = lines.at(-1)!.box
      const leading = box[1] - last[1]
      const isAlike = Math.abs(last[0] - box[0]) <= 1 && Math.abs(last[3] - last[1] - height) < SAME_HEIGHT * height
      return isAlike && leading > LEAST_LEADING * height && leading < MOST_LEADING * height
    })
    if (run) run.push(line)
    else runs.push([line])
  }
  return runs.flatMap(lines => {
    const said = lines.filter(({ text }) => !CAPITALS.test(text))
    const isNarrow = lines.every(({ box }) => box[2] - box[0] < MOST_ENTRY * width)
    const isStretched =
      edges.some(({ right }) => lines.filter(({ box }) => Math.abs(box[2] - right) <= 1).length >= LEAST_FULL_LINES) ||
      (lines.length >= LEAST_ENTRIES && lines.filter(line => isFullLine(line, edges)).length > 1)
    const end = Math.max(...lines.map(({ box }) => box[2]))
    const hasRoom = lines.some(
      ({ box }, at) => at > 0 && lines[at - 1]!.box[2] + firstWordWidth(lines[at]!) < end - LEAST_SHIFT * (box[3] - box[1]),
    )
    const areNamed = lines.every(({ text }) => NAMED_ENTRY.test(text))
    const areShort = lines.length >= LEAST_ENTRIES && (hasRoom || lines.every(({ text }) => SHORT_ENTRY.test(text)))
    const areEntries = said.length > 1 && (areNamed || (areShort && said.every(({ text }) => ENTRY.test(text))))
    return isNarrow && !isStretched && areEntries ? lines : []
  })
}

/** The other lines of an item begin further in. */
function isLabelled(text: string): boolean {
  return beginsItem(text) && !NO_BULLET.test(text)
}

/** A label that stands apart from its item. A small "o" is a bullet there, too, and a number may be anything. */
function isLoneLabel(text: string): boolean {
  return text === 'o' || (isItemLabel(text) && !/\p{N}$|^\(?\p{L}{2}\)$/u.test(text) && !NO_BULLET.test(text))
}

/** Whether a paragraph goes on with this line. */
function follows(lines: readonly TextLine[], line: TextLine, edges: readonly Edge[]): boolean {
  const { text, box } = line
  const [last, before] = [lines.at(-1)!, lines.at(-2)]
  const [left, top, right, bottom] = box
  const height = bottom - top
  const [first] = lines as readonly [TextLine]
  const isItem = isLabelled(first.text) && isLabelled(text) && beginsItemBelow(text, { first: first.text, before: last.text })
  if (isItem && (Math.abs(first.box[0] - left) < SAME_EDGE * height || ITEM.test(text))) return false
  if (SUM.test(last.text) && SUM.test(text)) return false
  if (TITLE.test(text) && !TITLE.test(last.text)) return false
  const leading = top - last.box[1]
  const lastHeight = last.box[3] - last.box[1]
  if (Math.abs(height - lastHeight) > SAME_HEIGHT * height) return false
  if (leading < LEAST_LEADING * height || leading > MOST_LEADING * height) return false
  if (before && Math.abs(leading - (last.box[1] - before.box[1])) > SAME_LEADING * height) return false
  const indent = last.box[0] - left
  const isIndented = !before && Math.abs(indent) < MOST_INDENT * height && (indent > 0 || isLabelled(last.text))
  const isAligned = Math.abs(indent) < SAME_EDGE * height || isIndented
  // Where the next word had room, the paragraph ended.
  const ends = edges.filter(edge => edge.right > last.box[2] + 1 && isOfColumn(edge, last.box[2]))
  // Centred headings and the cells of a table end at one place, too, but begin further in.
  const own = ends.filter(edge => isOfColumn(edge, left + MOST_INDENT * height))
  const nextEdge = isFullLine(last, edges) ? Infinity : Math.min(...(own.length > 0 ? own : ends).map(edge => edge.right))
  const room = Math.max(right, ...lines.map(above => above.box[2]), nextEdge === Infinity ? 0 : nextEdge)
  return isAligned && (last.wordsTo ?? last.box[2]) + firstWordWidth(line) > room - SAME_LEADING * height
}

/** Than lines of one text are: the subject of a letter, and whom it greets, are two. Where a sentence ends, the closest lines tell. */
function isFurtherApart({ text, box }: TextLine, next: TextLine, found: readonly TextBlock[]): boolean {
  const height = next.box[3] - next.box[1]
  const leadingsOf = (least: number): number[] =>
    found.flatMap(({ lines: [one, other, ...others] }) =>
      other && others.length + 2 >= least && Math.abs(one!.box[3] - one!.box[1] - height) < SAME_HEIGHT * height
        ? other.box[1] - one!.box[1]
        : [],
    )
  const usual = ENDS_SENTENCE.test(text) && ENTRY.test(next.text) ? Math.min(...leadingsOf(2)) : Math.max(...leadingsOf(LEAST_FULL_LINES))
  return Number.isFinite(usual) && next.box[1] - box[1] > usual + SAME_LEADING * height
}

/** Quotations and the like are stretched between edges of their own, while the text around them is wider. */
function isFullLine({ text, box: [left, , right] }: TextLine, edges: readonly Edge[]): boolean {
  const alike = edges.filter(edge => Math.abs(edge.right - right) <= SAME_END_PT).flatMap(({ lefts }) => lefts)
  return PROSE.test(text) && alike.filter(start => Math.abs(start - left) <= SAME_END_PT).length >= LEAST_FULL_LINES
}

function firstWordWidth({ text, box: [left, , right], wordsTo = right }: TextLine): number {
  return (firstWordLength(text) / text.length) * (wordsTo - left)
}

/** "V. Exa." and "J. Reis" stay together. */
function firstWordLength(text: string): number {
  const [word] = /^\S*/.exec(text)!
  const next = text.slice(word.length).search(/\S/)
  return next > 0 && endsWithAbbreviation(word) ? word.length + next + firstWordLength(text.slice(word.length + next)) : word.length
}

function around(one: Box, other: Box): Box {
  return [Math.min(one[0], other[0]), Math.min(one[1], other[1]), Math.max(one[2], other[2]), Math.max(one[3], other[3])]
}
