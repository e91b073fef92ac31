// Which looks each character of a replaced text has: those that the user gave it, and else the colours that the page prints it in.

import type { PdfTextEdit, PdfTextStyleRun } from '../channels'
import { BLANK, commonEnds, foldMap, indexOfUnits } from './fold-text'

/** What is missing is as in the rest of the text. */
export interface CharStyle extends Omit<PdfTextStyleRun, 'start' | 'end'> {
  /** PDFium's handle of the page's font that the character is drawn in, unless `font` names another. */
  pageFont?: number
  /** Of a letter that is larger or smaller than others on the page, unless `size` says more. Before the text's matrix. */
  pageSize?: number
}

/** One for each code unit of a text; nothing where it has no looks of its own. */
export type CharStyles = readonly (CharStyle | undefined)[]

export type RgbColor = NonNullable<CharStyle['color']>

export interface ColoredText {
  text: string
  color: RgbColor | undefined
}

export interface StyleSegment {
  text: string
  style: CharStyle | undefined
  /** From the start of the line, before the text's matrix. */
  xPt: number
}

/** The width of a character in a style; nothing when its font does not tell. */
export type Advance = (character: string, style: CharStyle | undefined) => number | undefined

export function editStyleRuns({ styleRuns, colorRuns }: PdfTextEdit): PdfTextStyleRun[] {
  return styleRuns ?? colorRuns ?? []
}

/** The runs count the characters that the user sees; `plannedText` is what will be drawn. */
export function plannedCharStyles(edit: PdfTextEdit, plannedText: string): CharStyles | undefined {
  const runs = editStyleRuns(edit).map(({ start, end, ...style }) => ({ start, end, style }))
  const [seen, planned] = [foldMap(edit.newText), foldMap(plannedText)]
  const shift = runs.length === 0 ? -1 : indexOfUnits(planned.units, seen.units)
  if (shift < 0) return undefined
  const styles: (CharStyle | undefined)[] = Array.from({ length: plannedText.length })
  for (const at of seen.units.keys()) {
    const place = seen.idx[at]!
    const style = runs.find(({ start, end }) => start <= place && place < end)?.style
    if (style) styles.fill(style, planned.idx[at + shift], planned.end[at + shift])
  }
  return withBlanks(styles, plannedText)
}

/** What `drawn` prints in several colours keeps them in `text`, as far as both begin and end alike. */
export function matchCharColors(drawn: readonly ColoredText[], text: string): (RgbColor | undefined)[] | undefined {
  const colors = new Map(drawn.flatMap(({ color }) => (color ? [[color.join(), color]] : [])))
  if (drawn.length < 2 || colors.size < 2) return undefined
  const old = drawn.flatMap(piece =>
    foldMap(piece.text).units.map(unit => ({ unit, color: piece.color && colors.get(piece.color.join()) })),
  )
  const next = foldMap(text)
  const { head, tail } = commonEnds(
    old.map(({ unit }) => unit),
    next.units,
  )
  const found: (RgbColor | undefined)[] = Array.from({ length: text.length })
  const tailStart = next.units.length - tail
  for (const at of next.units.keys()) {
    if (at >= head && at < tailStart) continue
    const { color } = old[at < head ? at : at + old.length - next.units.length]!
    if (color) found.fill(color, next.idx[at], next.end[at])
  }
  return found.some(color => color) ? found : undefined
}

/** The user's looks over the page's colours. */
export function overlayStyles(
  colors: readonly (RgbColor | undefined)[] | undefined,
  styles: CharStyles | undefined,
  text: string,
): CharStyles | undefined {
  if (!colors && !styles) return undefined
  const all = Array.from({ length: text.length }, (_, at) => {
    const [color, style] = [colors?.[at], styles?.[at]]
    return color && !style?.color ? { ...style, color } : style
  })
  return withBlanks(all, text)
}

export function styledBeyondColor({ font, size, bold, italic }: CharStyle): boolean {
  return [font, size, bold, italic].some(value => value !== undefined)
}

/** Pieces of one look. A font that does not tell its widths leaves the line in one piece, without looks of its own. */
export function segmentLine(line: string, styles: CharStyles | undefined, advance: Advance): StyleSegment[] {
  const segments: StyleSegment[] = []
  let xPt = 0
  let at = 0
  for (const character of line) {
    const style = styles?.[at]
    const last = segments.at(-1)
    if (last && styleKeyOf(last.style) === styleKeyOf(style)) last.text += character
    else segments.push({ text: character, style, xPt })
    xPt += styles ? (advance(character, style) ?? NaN) : 0
    at += character.length
  }
  const isMeasured = segments.every(segment => !Number.isNaN(segment.xPt))
  return isMeasured && segments.length > 0 ? segments : [{ text: line, style: undefined, xPt: 0 }]
}

function styleKeyOf(style: CharStyle | undefined): string {
  return style ? JSON.stringify([style.color, style.font, style.size, style.bold, style.italic, style.pageFont, style.pageSize]) : ''
}

/** A blank looks like the character before it. Nothing when no character has looks of its own. */
function withBlanks(styles: readonly (CharStyle | undefined)[], text: string): CharStyles | undefined {
  const filled = [...styles]
  for (let at = 1; at < text.length; at++) if (text[at] !== '\n' && BLANK.test(text[at]!)) filled[at] ??= filled[at - 1]
  return filled.some(style => style) ? filled : undefined
}
