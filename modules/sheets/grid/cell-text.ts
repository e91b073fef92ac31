// The text of a cell as it is drawn: in lines, each of pieces with one font and colour.

import { fontStack } from '../../../common'
import type { CellStyle, RichRun } from '../../../main/xlsx/contract'
import { roundNumber, showValue, type FormatSettings } from '../../../main/xlsx/number-format'
import type { Cell } from '../book/book'
import type { TextMeasure } from './text-measure'

export interface TextPiece {
  text: string
  font: string
  /** Missing where the page's own colour holds. */
  color?: string
  underline?: 'single' | 'double'
  isStruck?: boolean
  /** Upwards, in pixels. */
  raise?: number
  width: number
}

export interface TextLine {
  pieces: readonly TextPiece[]
  width: number
  ascent: number
  descent: number
}

export interface CellText {
  lines: readonly TextLine[]
  width: number
  height: number
  /** Where a filling of the number format parts the text: what stands before it begins at the cell's edge. */
  fill?: { leading: TextLine; character: string }
}

type Measure = Pick<TextMeasure, 'width' | 'heights'>

export interface TextOptions {
  measure: Measure
  zoom: number
  format: FormatSettings
  /** The width of the cell, without its margins. */
  room: number
  isWrapped: boolean
}

const POINT_PX = 96 / 72
const DEFAULT_SIZE = 11
const DEFAULT_FAMILY = 'Calibri'
const RAISED_SIZE = 0.66
/** In sizes of its letters. */
const LINE_HEIGHT = 1.28
/** Columns count digits that are narrower than those drawn. What would fit else comes nearer to the cell's edge, and is drawn smaller. */
const NUMBER_MARGIN = 2
const DRAWN_WIDER = 1.06

function fontOf(style: Pick<CellStyle, 'fontFamily' | 'fontSize' | 'bold' | 'italic'>, zoom: number): string {
  const { fontFamily = DEFAULT_FAMILY, fontSize = DEFAULT_SIZE, bold, italic } = style
  const sizePx = Math.round(fontSize * POINT_PX * zoom * 100) / 100
  return `${italic ? 'italic ' : ''}${bold ? '700 ' : ''}${sizePx}px ${fontStack([fontFamily])!}`
}

/** Undefined for a cell without text. */
export function cellText({ value, rich, style }: Cell, options: TextOptions): CellText | undefined {
  if (value === null || value === '') return undefined
  const { measure, zoom } = options
  const font = fontOf(style, zoom)
  if (typeof value === 'string' && rich && rich.length > 0) {
    return laidOut(
      rich.map(run => richPiece(run, style, zoom)),
      options,
    )
  }
  const shown = showValue(value, style.numberFormat, options.format)
  const look = { font, ...lookOf(style), ...(shown.color && { color: shown.color }) }
  const piece = (text: string): Omit<TextPiece, 'width'> => ({ text, ...look })
  if (typeof value !== 'string') {
    // A truth value that is cut off, as "VERDADEIRO" is in a usual column, still tells which it is.
    const room = (options.room + NUMBER_MARGIN) * DRAWN_WIDER
    const fits = typeof value === 'boolean' || measure.width(font, shown.text) <= room
    const text = fits ? shown.text : fittingNumber(value, shown.text, style, font, { ...options, room })
    if (shown.fill && text === shown.text) {
      const { at, character } = shown.fill
      const whole = laidOut([piece(text.slice(at))], { ...options, isWrapped: false })
      return { ...whole, fill: { leading: lineOf([piece(text.slice(0, at))], measure), character } }
    }
    return laidOut([piece(text)], { ...options, isWrapped: false })
  }
  return laidOut([piece(shown.text)], options)
}

/** The width of the whole text, also of what stands at the cell's edge. */
export function wholeWidth({ width, fill }: CellText): number {
  return width + (fill?.leading.width ?? 0)
}

/** How high a row has to be for it, at full zoom. Lines have the height that other programs give them, or these would cut the last ones off. */
export function rowHeightFor({ lines, width, height }: CellText, { fontSize = DEFAULT_SIZE, textRotation = 0 }: CellStyle): number {
  const linePx = Math.ceil(fontSize * LINE_HEIGHT) * POINT_PX
  if (textRotation === 255) return lines.flatMap(({ pieces }) => pieces.flatMap(({ text }) => Array.from(text))).length * linePx
  const angle = ((textRotation <= 90 ? textRotation : textRotation - 90) * Math.PI) / 180
  const turned = width * Math.sin(angle) + height * Math.cos(angle)
  return Math.max(turned + 2, textRotation === 0 ? lines.length * linePx : 0)
}

/** "General" gives up decimals for want of room; every other number is either shown whole or not at all. */
function fittingNumber(
  value: number,
  text: string,
  { numberFormat }: CellStyle,
  font: string,
  { measure, room, format }: TextOptions,
): string {
  if ((numberFormat ?? 'General') === 'General') {
    for (let decimals = 8; decimals >= 0; decimals--) {
      const shorter = showValue(roundNumber(value, decimals), undefined, format).text
      if (shorter !== text && measure.width(font, shorter) <= room) return shorter
    }
    for (const code of ['0.00E+00', '0E+00']) {
      const scientific = showValue(value, code, format).text
      if (measure.width(font, scientific) <= room) return scientific
    }
  }
  return '#'.repeat(Math.max(1, Math.floor(room / measure.width(font, '#'))))
}

function lookOf({ fontColor, underline, doubleUnderline, strikethrough }: CellStyle): Partial<TextPiece> {
  return {
    ...(fontColor && { color: fontColor }),
    ...(underline && { underline: doubleUnderline ? 'double' : 'single' }),
    ...(strikethrough && { isStruck: true }),
  }
}

function richPiece(run: RichRun, style: CellStyle, zoom: number): Omit<TextPiece, 'width'> {
  const { bold, italic, underline, strikethrough, vertAlign, color = style.fontColor } = run
  const size = run.size ?? style.fontSize ?? DEFAULT_SIZE
  const raise = vertAlign === 'superscript' ? 0.35 : vertAlign === 'subscript' ? -0.15 : 0
  return {
    text: run.text,
    font: fontOf({ bold, italic, fontFamily: run.family ?? style.fontFamily, fontSize: vertAlign ? size * RAISED_SIZE : size }, zoom),
    ...(color && { color }),
    ...(underline && { underline: 'single' as const }),
    ...(strikethrough && { isStruck: true }),
    ...(raise !== 0 && { raise: raise * size * POINT_PX * zoom }),
  }
}

function laidOut(pieces: readonly Omit<TextPiece, 'width'>[], { measure, isWrapped, room }: TextOptions): CellText {
  const paragraphs = splitParagraphs(pieces)
  const shown = isWrapped ? paragraphs.flatMap(paragraph => wrap(paragraph, measure, room)) : [paragraphs.flat()]
  const lines = shown.map(line => lineOf(line, measure))
  return {
    lines,
    width: Math.max(...lines.map(({ width }) => width)),
    height: lines.reduce((sum, { ascent, descent }) => sum + ascent + descent, 0),
  }
}

function lineOf(pieces: readonly Omit<TextPiece, 'width'>[], measure: Measure): TextLine {
  const measured = pieces.map(piece => ({ ...piece, width: measure.width(piece.font, piece.text) }))
  const heights = pieces.map(({ font }) => measure.heights(font))
  return {
    pieces: measured,
    width: measured.reduce((sum, { width }) => sum + width, 0),
    ascent: Math.max(...heights.map(({ ascent }) => ascent)),
    descent: Math.max(...heights.map(({ descent }) => descent)),
  }
}

/** At line breaks, which only show in wrapped cells. */
function splitParagraphs(pieces: readonly Omit<TextPiece, 'width'>[]): Omit<TextPiece, 'width'>[][] {
  const paragraphs: Omit<TextPiece, 'width'>[][] = [[]]
  for (const piece of pieces) {
    const [first = '', ...rest] = piece.text.split('\n')
    paragraphs.at(-1)!.push({ ...piece, text: first })
    for (const text of rest) paragraphs.push([{ ...piece, text }])
  }
  return paragraphs
}

const WORDS = /[^\s-]*(?:-+|\s+|$)/g

/** Between words; a word that is longer than the cell is wide breaks anywhere. */
function wrap(paragraph: readonly Omit<TextPiece, 'width'>[], measure: Measure, room: number): Omit<TextPiece, 'width'>[][] {
  const lines: Omit<TextPiece, 'width'>[][] = [[]]
  let used = 0
  let from: unknown
  const add = (piece: Omit<TextPiece, 'width'>, text: string, width: number): void => {
    const line = lines.at(-1)!
    const last = line.at(-1)
    if (last && from === piece) line[line.length - 1] = { ...last, text: last.text + text }
    else line.push({ ...piece, text })
    from = piece
    used += width
  }
  const breakLine = (): void => {
    lines.push([])
    used = 0
  }
  for (const piece of paragraph) {
    for (const [word] of piece.text.matchAll(WORDS)) {
      if (word === '') continue
      const width = measure.width(piece.font, word)
      if (used > 0 && used + measure.width(piece.font, word.trimEnd()) > room) breakLine()
      if (width <= room || measure.width(piece.font, word.trimEnd()) <= room) {
        add(piece, word, width)
        continue
      }
      for (const character of word) {
        const characterWidth = measure.width(piece.font, character)
        if (used > 0 && used + characterWidth > room) breakLine()
        add(piece, character, characterWidth)
      }
    }
    if (piece.text === '' && lines.at(-1)!.length === 0) lines.at(-1)!.push(piece)
  }
  return lines.filter(line => line.length > 0)
}
