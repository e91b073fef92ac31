// Where the letters of a text stand on the slide, and which letter stands at a point. The layout leaves out blanks at the ends of lines,
// so it is held beside the text.

import type { TextLayout, TextLine, TextRun } from '../../../main/slides/render/text/channels'
import type { Rect } from '../deck/places'
import { compare, inOrder, type TextPlace, type TextRange } from './edited-text'

interface Piece {
  run: TextRun
  from: number
  to: number
}

export interface PlacedLine {
  line: TextLine
  para: number
  from: number
  /** Behind the blanks that nobody sees. */
  to: number
  /** The last place for the cursor: behind a full line it would stand in the next one. */
  last: number
  /** In the order of reading. */
  pieces: Piece[]
}

export interface Caret {
  x: number
  top: number
  height: number
}

/** The width of the first `count` characters of a piece. */
export type MeasureStart = (run: TextRun, count: number) => number

/** `texts` are those of the paragraphs. */
export function placeLines({ lines }: TextLayout, texts: readonly string[]): PlacedLine[] {
  let para = -1
  let at = 0
  const placed = lines.map(line => {
    if (line.paraStart) {
      para++
      at = 0
    }
    const text = texts[para] ?? ''
    const from = at
    const runs = line.runs.filter(run => !run.isBullet && run.text !== '')
    const pieces = runs
      .toSorted((a, b) => (a.logicalOrder ?? 0) - (b.logicalOrder ?? 0))
      .map(run => {
        const piece = { run, from: at, to: Math.min(text.length, at + run.text.length) }
        at = piece.to
        return piece
      })
    if (line.trailingSpace) while (at < text.length && text[at] !== '\n' && text[at]!.trim() === '') at++
    const to = at
    if (line.softBreakAfter !== undefined && text[at] === '\n') at++
    return { line, para, from, to, last: to, pieces }
  })
  for (const [index, line] of placed.entries()) {
    const next = placed[index + 1]
    if (next?.para === line.para && next.from === line.to) line.last = Math.max(line.from, line.to - 1)
  }
  return placed
}

/** At the end of a full line the caret stands at the start of the next one, where typing goes on. */
export function lineAt(lines: readonly PlacedLine[], { para, offset }: TextPlace): PlacedLine | undefined {
  const own = lines.filter(line => line.para === para)
  return own.findLast(({ from }) => from <= offset) ?? own[0]
}

export function caretAt(lines: readonly PlacedLine[], place: TextPlace, measure: MeasureStart): Caret | undefined {
  const found = lineAt(lines, place)
  return found && { x: xOf(found, place.offset, measure), top: found.line.top, height: found.line.height }
}

export function placeAt(lines: readonly PlacedLine[], x: number, y: number, measure: MeasureStart): TextPlace {
  const found = lines.find(({ line }) => y < line.top + line.height) ?? lines.at(-1)
  return found ? placeInLine(found, x, measure) : { para: 0, offset: 0 }
}

export function placeInLine(line: PlacedLine, x: number, measure: MeasureStart): TextPlace {
  let best = line.from
  let distance = Infinity
  for (let offset = line.from; offset <= line.last; offset++) {
    const next = Math.abs(xOf(line, offset, measure) - x)
    if (next >= distance) continue
    distance = next
    best = offset
  }
  return { para: line.para, offset: best }
}

/** One for each line that the range touches. */
export function rangeRects(lines: readonly PlacedLine[], range: TextRange, measure: MeasureStart): Rect[] {
  const [start, end] = inOrder(range)
  if (compare(start, end) === 0) return []
  return lines.flatMap(line => {
    const { para, from, to } = line
    const first = Math.max(from, para === start.para ? start.offset : para < start.para ? Infinity : 0)
    const last = Math.min(to, para === end.para ? end.offset : para > end.para ? -1 : Infinity)
    if (first > last) return []
    const { top: y, height: h } = line.line
    const edges = [xOf(line, first, measure), xOf(line, last, measure)]
    // An empty line within the range shows that it belongs to it.
    const least = para < end.para && last === to ? h / 4 : 0
    const w = Math.max(least, Math.abs(edges[1]! - edges[0]!))
    return w > 0 ? [{ x: Math.min(...edges), y, w, h }] : []
  })
}

function xOf({ line, pieces, from }: PlacedLine, offset: number, measure: MeasureStart): number {
  const piece = pieces.find(({ to }) => offset <= to) ?? pieces.at(-1)
  if (!piece) return (line.runs.find(run => !run.isBullet)?.x ?? line.marLPx ?? 0) + blanksWidth(line.runs[0], offset - from)
  const { run } = piece
  const inside = Math.min(Math.max(0, offset - piece.from), run.text.length)
  const width = inside === run.text.length ? run.widthPx : measure(run, inside)
  const beyond = blanksWidth(run, offset - piece.to)
  return run.rtl ? run.x + run.widthPx - width - beyond : run.x + width + beyond
}

/** A quarter of the size is what a blank takes in most fonts. */
function blanksWidth(run: TextRun | undefined, count: number): number {
  return Math.max(0, count) * (run?.fontSizePx ?? 0) * 0.25
}
