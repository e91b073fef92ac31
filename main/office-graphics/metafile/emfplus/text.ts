// Texts of EMF+: whole ones in a box, or glyphs each at its place.

import { multiply, type Box, type Matrix } from '../matrix'
import type { Context } from '../surface'
import type { PlusBrush } from './brushes'
import type { PlusFont, PlusFormat } from './objects'
import { lineStyle } from './painting'
import type { PlusContext } from './plus-context'

export interface StringOrder {
  text: string
  font: PlusFont
  brush: PlusBrush
  /**
   * Without a width the text is not wrapped; without a height its top is the line that the text is
   * aligned to.
   */
  box: Box
  format?: PlusFormat
}

export interface GlyphsOrder {
  codes: readonly number[]
  options: number
  font: PlusFont
  brush: PlusBrush
  /** An x and a y for each, on the line that the letters stand on. */
  points: readonly number[]
  matrix: Matrix
}

/**
 * Both serve across and down; other values mean the left or the top.
 */
const MIDDLE = 1
const END = 2
/** Sizes of the font between two lines. */
const LINE_HEIGHT = 1.15

/**
 * The font must be set before anything is measured, as margins, wrapping and alignment depend on
 * it.
 */
export function drawString(dc: PlusContext, { text, font, brush, box, format }: StringOrder): void {
  const context = dc.surface.under(dc.state.clip)
  const size = setFont(dc, context, font, brush)
  const margin = (format?.margin ?? 0) * size
  const room = box.right - box.left - 2 * margin
  const lines = text.split(/\r\n?|\n/).flatMap(line => (format?.isOneLine || room <= 0 ? [line] : wrapped(context, line, room)))
  const height = lines.length * size * LINE_HEIGHT
  const shift = format?.lineAlign === MIDDLE ? 0.5 : format?.lineAlign === END ? 1 : 0
  const { fontBoundingBoxAscent: ascent } = context.measureText('x')
  // Letters stand on y, hence the ascent. Two lines of size 10 are 23 high, so in the middle of a
  // box of 50 they begin 13.5 below its top. In a box without height they are centred on its top,
  // or end there.
  let y = box.top + (box.bottom > box.top ? (box.bottom - box.top - height) * shift : -height * shift) + ascent
  for (const line of lines) {
    const { width } = context.measureText(line)
    const x =
      format?.align === MIDDLE ? (box.left + box.right - width) / 2 : format?.align === END ? box.right - margin - width : box.left + margin
    write(context, line, x, y, width, font, size)
    y += size * LINE_HEIGHT
  }
}

/**
 * Without this bit the codes are numbers of glyphs, and 29 is added: 36 becomes 65, the letter A.
 */
const IS_TEXT = 1
const ONE_PLACE = 4

export function drawGlyphs(dc: PlusContext, { codes, options, font, brush, points, matrix }: GlyphsOrder): void {
  const context = dc.surface.under(dc.state.clip)
  const size = setFont(dc, context, font, brush)
  // Must follow setFont, which sets the transform without the matrix of the glyphs.
  context.setTransform(...multiply(matrix, dc.matrix))
  // Common fonts begin with a few glyphs of their own and go on with the letters of ASCII.
  const letters = codes.map(code => String.fromCharCode((options & IS_TEXT) !== 0 ? code : code + 29))
  // With one place for all, the letters are drawn as a single text at the first point, and the
  // canvas spaces them.
  const pieces = (options & ONE_PLACE) !== 0 ? [letters.join('')] : letters
  for (const [index, piece] of pieces.entries()) {
    write(context, piece, points[index * 2]!, points[index * 2 + 1]!, context.measureText(piece).width, font, size)
  }
}

/** Sets the transform too. Answers the size in the drawing's own units. */
function setFont(dc: PlusContext, context: Context, font: PlusFont, brush: PlusBrush): number {
  // The size is in units of the page because the transform set below scales it to pixels;
  // converting it here as well would scale it twice.
  const size = dc.inPageUnits(font.size, font.unit)
  context.font = `${font.isItalic ? 'italic ' : ''}${font.isBold ? 'bold ' : ''}${size}px ${dc.surface.tools.fontFamily(font.family)}`
  context.textAlign = 'left'
  context.textBaseline = 'alphabetic'
  context.fillStyle = lineStyle(context, brush)
  context.setTransform(...dc.matrix)
  return size
}

/**
 * Here y is the line the letters stand on. At size 14 the underline lies 1.4 below it and is 1
 * thick.
 */
function write(context: Context, text: string, x: number, y: number, width: number, font: PlusFont, size: number): void {
  context.fillText(text, x, y)
  if (font.isUnderlined) context.fillRect(x, y + size * 0.1, width, size / 14)
  if (font.isStruck) context.fillRect(x, y - size * 0.28, width, size / 14)
}

/**
 * Each word keeps the spaces after it, but they do not count when the line is measured. A word
 * wider than the room gets a line of its own and is not split.
 */
function wrapped(context: Context, text: string, room: number): string[] {
  const lines: string[] = []
  let line = ''
  for (const word of text.match(/\S+\s*|\s+/g) ?? []) {
    if (line !== '' && context.measureText((line + word).trimEnd()).width > room) {
      lines.push(line)
      line = ''
    }
    line += word
  }
  // An empty text still gives one empty line, so blank lines keep their height.
  return [...lines, line]
}
