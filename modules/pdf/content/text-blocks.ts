// Pages have no paragraphs, only letters. What looks like one is edited as one.

import type { Box, PageText } from '../engine/messages'

export interface TextLine {
  text: string
  /** As the file has it, where that differs: with accents beside their letters. */
  drawn?: string
  /** As the page is shown. */
  box: Box
}

export interface TextBlock {
  lines: readonly TextLine[]
  box: Box
  /** Where full lines end, in a text that is stretched to its column's edge. */
  fullTo?: number
}

const LINE_END = /[\r\n]/
/** All of a line's height: a wider gap parts columns, and a number from its paragraph. */
const COLUMN_GAP = 1.2
const LEAST_LEADING = 0.7
const MOST_LEADING = 1.7
const SAME_LEADING = 0.2
const SAME_HEIGHT = 0.2
const SAME_EDGE = 0.7
const MOST_INDENT = 4
const LEAST_FULL_LINES = 3
/** Of a column's lines that go on in the next one: where fewer end at one place, they do so by chance. */
const LEAST_FULL_SHARE = 1 / 3
const SAME_END_PT = 1
/** Amounts in a table end at one place, too. */
const PROSE = /(?:\S+\s+){3}\S/
/** Fonts of signs have bullets at the places of all kinds of characters. */
const BULLET = String.raw`[^\p{L}\p{N}\s"'“”„«»‘’(\[{¿¡…]`
/** Of an item, whose other lines begin further in. */
const LABEL = new RegExp(String.raw`^(?:\(?[\p{L}\p{N}]{1,4}(?:\.\d+)*[.)]|${BULLET})\s`, 'u')
/** It stands apart from its item. A small "o" is a bullet there, too. */
const LONE_LABEL = new RegExp(String.raw`^(?:\(?[\p{L}\p{N}]{1,4}(?:\.\d+)*[.)]|${BULLET}|o)$`, 'u')

export function textBlocks(page: PageText): TextBlock[] {
  if (page.isScan) return []
  const blocks: (TextBlock & { lines: TextLine[] })[] = []
  const all = linesOf(page)
  const edges = fullEdges(all)
  // What looks like a label may also be the last word of a paragraph.
  const labelled = all
    .filter(({ text }) => LONE_LABEL.test(text))
    .flatMap(label => {
      const items = all.filter(line => isBefore(label, line))
      return items.length > 0 ? [label, ...items] : []
    })
  const labels = labelled.filter(({ text }) => LONE_LABEL.test(text))
  const startsAnew = new Set([...labelled, ...cellsOf(all.filter(line => !labels.includes(line)))])
  for (const line of all) {
    const block = startsAnew.has(line) ? undefined : blocks.findLast(({ lines }) => follows(lines, line, edges))
    if (!block) blocks.push({ lines: [line], box: line.box })
    else {
      block.lines.push(line)
      block.box = around(block.box, line.box)
    }
  }
  const goingOn = blocks.flatMap(({ lines }) => lines.slice(0, -1))
  for (const block of blocks) block.fullTo = fullEnd(block, goingOn, edges)
  return blocks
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

/** And not of the next one: enough of its lines begin before a text of the column has ended. */
function isOfColumn({ lefts }: Edge, textEnd: number): boolean {
  return lefts.filter(start => start < textEnd).length >= LEAST_FULL_LINES
}

/** Pieces without a wide gap. */
function linesOf({ text, boxes, drawn = {} }: PageText): TextLine[] {
  const lines: TextLine[] = []
  let line: Required<TextLine> | undefined
  /** PDFium sees line ends behind raised numbers, too. */
  let mayEnd = false
  const finish = (): void => {
    if (line && line.text.trim() !== '') {
      const isOther = line.drawn !== line.text
      lines.push({ text: line.text.trimEnd(), ...(isOther && { drawn: line.drawn.trimEnd() }), box: line.box })
    }
    line = undefined
  }
  for (let at = 0; at < text.length; at++) {
    const box = [...boxes.subarray(at * 4, at * 4 + 4)] as unknown as Box
    const [left, top, right, bottom] = box
    if (LINE_END.test(text[at]!)) mayEnd = true
    else if (right <= left || bottom <= top) {
      // A blank that only the gap between two words stands for.
      if (line) line = { ...line, text: line.text + text[at]!, drawn: line.drawn + text[at]! }
    } else {
      const gap = line ? left - line.box[2] : 0
      if (mayEnd && line && (gap < 0 || Math.min(bottom, line.box[3]) - Math.max(top, line.box[1]) < (bottom - top) / 2)) finish()
      mayEnd = false
      // After a divided word, the next line follows without a line end.
      if (gap > COLUMN_GAP * (bottom - top) || gap < top - bottom) finish()
      const own = drawn[at] ?? text[at]!
      if (line) line = { text: line.text + text[at]!, drawn: line.drawn + own, box: around(line.box, box) }
      else if (text[at] !== ' ') line = { text: text[at]!, drawn: own, box }
    }
  }
  finish()
  return lines
}

/** Short texts beside others: what stands below them in a table is another text. */
function cellsOf(lines: readonly TextLine[]): TextLine[] {
  const byPlace = lines.toSorted((one, other) => one.box[1] - other.box[1])
  return byPlace.filter((line, at) => {
    const beside: TextLine[] = []
    const [, top, , bottom] = line.box
    const isBeside = ({ box }: TextLine): boolean => Math.min(bottom, box[3]) - Math.max(top, box[1]) > (bottom - top) / 2
    for (let next = at - 1; next >= 0 && byPlace[next]!.box[1] > top - (bottom - top); next--) beside.push(byPlace[next]!)
    for (let next = at + 1; next < byPlace.length && byPlace[next]!.box[1] < bottom; next++) beside.push(byPlace[next]!)
    const row = beside.filter(isBeside)
    return row.length > 0 && [line, ...row].every(({ text }) => !PROSE.test(text))
  })
}

function isBefore({ box: [, top, right, bottom] }: TextLine, { box }: TextLine): boolean {
  const middle = (top + bottom) / 2
  return right <= box[0] && box[0] - right < MOST_INDENT * (box[3] - box[1]) && middle > box[1] && middle < box[3]
}

/** Whether a paragraph goes on with this line. */
function follows(lines: readonly TextLine[], { text, box }: TextLine, edges: readonly Edge[]): boolean {
  const [last, before] = [lines.at(-1)!, lines.at(-2)]
  const [left, top, right, bottom] = box
  const height = bottom - top
  const [first] = lines as readonly [TextLine]
  if (LABEL.test(text) && LABEL.test(first.text) && Math.abs(first.box[0] - left) < SAME_EDGE * height) return false
  const leading = top - last.box[1]
  const lastHeight = last.box[3] - last.box[1]
  if (Math.abs(height - lastHeight) > SAME_HEIGHT * height) return false
  if (leading < LEAST_LEADING * height || leading > MOST_LEADING * height) return false
  if (before && Math.abs(leading - (last.box[1] - before.box[1])) > SAME_LEADING * height) return false
  const indent = last.box[0] - left
  const isIndented = !before && Math.abs(indent) < MOST_INDENT * height && (indent > 0 || LABEL.test(last.text))
  const isAligned = Math.abs(indent) < SAME_EDGE * height || isIndented
  // Where the next word had room, the paragraph ended.
  const firstWord = /^\S*/.exec(text)![0].length / text.length
  const nextEdge = Math.min(...edges.flatMap(edge => (edge.right > last.box[2] + 1 && isOfColumn(edge, last.box[2]) ? edge.right : [])))
  const room = Math.max(right, ...lines.map(line => line.box[2]), nextEdge === Infinity ? 0 : nextEdge)
  return isAligned && last.box[2] + firstWord * (right - left) > room - SAME_LEADING * height
}

function around(one: Box, other: Box): Box {
  return [Math.min(one[0], other[0]), Math.min(one[1], other[1]), Math.max(one[2], other[2]), Math.max(one[3], other[3])]
}
