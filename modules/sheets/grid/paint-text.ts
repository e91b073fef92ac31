// The text of one cell at its place.

import type { Cell } from '../book/book'
import type { CellText, TextLine } from './cell-text'
import type { Box } from './layout'
import { readableOn } from './palette'
import type { Scene } from './scene'

export interface TextPlace {
  cell: Cell
  text: CellText | undefined
  box: Box
  /** Missing where the text fits, or must stay inside. */
  overflow?: Box
  indentPx: number
}

/** Between a cell's edges and its text. */
export const PADDING = 3
/** The width of the buttons in the header cells of a filter, which cover the cell's end. */
export const CELL_BUTTON_PX = 17
const INDENT_PX = 9
/** Texts with these letters are read in the direction in which they begin. */
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
/** Hebrew, Arabic and their kin, told by the first letter. */
const RUNS_FROM_RIGHT = new RegExp(`^[^\\p{L}]*${RIGHT_TO_LEFT.source}`, 'u')
const LOGICAL = new Set([
  '#N/A',
  '#DIV/0!',
  '#VALUE!',
  '#REF!',
  '#NAME?',
  '#NUM!',
  '#NULL!',
  '#SPILL!',
  '#CALC!',
  '#ERROR!',
  '#N/IMPL!',
  '#CIRC!',
])

/** Numbers stand at the end, truth values and errors in the middle, texts at the start. */
export function textAlignment({ value, style }: Cell): 'left' | 'center' | 'right' {
  const { horizontalAlignment: own } = style
  if (own === 'left' || own === 'center' || own === 'right') return own
  if (own === 'centerContinuous' || own === 'distributed') return 'center'
  if (own === 'justify' || own === 'fill') return 'left'
  if (typeof value === 'number') return 'right'
  if (typeof value === 'boolean' || isErrorValue(value)) return 'center'
  return RUNS_FROM_RIGHT.test(value ?? '') ? 'right' : 'left'
}

function isErrorValue(value: Cell['value']): value is string {
  return typeof value === 'string' && LOGICAL.has(value)
}

export function paintText(scene: Scene, place: TextPlace): void {
  const { context, layout } = scene
  const { cell, text, box, overflow } = place
  if (!text) return
  const clip = overflow ?? box
  // A text in the middle may find room on one side alone.
  const isTight = overflow || text.width > clip.width - 2 * PADDING || text.height > clip.height || cell.style.textRotation !== undefined
  if (overflow) hideLinesBelow(scene, place, overflow)
  if (isTight) {
    context.save()
    context.beginPath()
    context.rect(clip.x, clip.y, clip.width - 1, clip.height - 1)
    context.clip()
  }
  if (cell.style.textRotation) paintTurned(scene, place, text, cell.style.textRotation)
  else {
    const isNumber = typeof cell.value === 'number' && !text.fill
    const room = cell.style.shrinkToFit ? box.width - 2 * PADDING : isNumber ? box.width - PADDING - 2 : Infinity
    const scale = Math.min(1, room / text.width)
    let y = topOf(cell, box, text.height * scale)
    for (const line of text.lines) {
      paintLine(scene, line, leftOf(place, line.width * scale, layout.options.zoom), y + line.ascent * scale, cell, scale)
      y += (line.ascent + line.descent) * scale
    }
    if (text.fill) paintFilled(scene, place, text.fill, y - text.lines.at(-1)!.descent)
  }
  if (isTight) context.restore()
}

function topOf({ style }: Cell, { y, height }: Box, textHeight: number): number {
  const { verticalAlignment = 'bottom' } = style
  // What does not fit begins at the top, so that its first line can be read.
  if (verticalAlignment === 'top' || textHeight > height) return y + 1
  if (verticalAlignment === 'center' || verticalAlignment === 'distributed' || verticalAlignment === 'justify')
    return y + (height - textHeight) / 2
  return y + height - textHeight - 1
}

function leftOf({ cell, box, indentPx }: TextPlace, width: number, zoom: number): number {
  const alignment = textAlignment(cell)
  const indent = (cell.style.indent ?? 0) * INDENT_PX * zoom
  if (alignment === 'center') return box.x + indentPx / 2 + (box.width - width) / 2
  if (alignment === 'right') return box.x + box.width - 1 - PADDING - indent - width
  return box.x + PADDING + indent + indentPx
}

function paintLine(
  { context, palette }: Scene,
  { pieces, ascent }: TextLine,
  left: number,
  baseline: number,
  { style }: Cell,
  scale: number,
): void {
  let x = left
  for (const { text: plain, font, color, width, underline, isStruck, raise = 0 } of pieces) {
    const text = RIGHT_TO_LEFT.test(plain) ? `\u2068${plain}\u2069` : plain
    context.font = font
    // Over a filled cell a text has the colour that was chosen for it there.
    const ink = color ?? (style.fillColor ? '#000000' : palette.text)
    context.fillStyle = palette.isDark && !style.fillColor ? readableOn(palette.surface, ink) : ink
    const y = baseline - raise
    if (scale === 1) context.fillText(text, x, y)
    else {
      context.save()
      context.translate(x, y)
      context.scale(scale, scale)
      context.fillText(text, 0, 0)
      context.restore()
    }
    const thickness = Math.max(1, Math.round(ascent / 14))
    if (underline) context.fillRect(x, Math.round(y + 2 * thickness), width * scale, thickness)
    if (underline === 'double') context.fillRect(x, Math.round(y + 4 * thickness), width * scale, thickness)
    if (isStruck) context.fillRect(x, Math.round(y - ascent * scale * 0.3), width * scale, thickness)
    x += width * scale
  }
}

/** What stands before the filling begins at the cell's other edge; the filling's character repeats between them. */
function paintFilled(
  scene: Scene,
  { cell, box, text }: TextPlace,
  { leading, character }: NonNullable<CellText['fill']>,
  baseline: number,
): void {
  paintLine(scene, leading, box.x + PADDING, baseline, cell, 1)
  const [piece] = leading.pieces
  if (character === ' ' || !piece) return
  const width = scene.measure.width(piece.font, character)
  const room = box.width - 2 * PADDING - leading.width - (text?.width ?? 0)
  const filling = { ...piece, text: character.repeat(Math.max(0, Math.floor(room / width))) }
  paintLine(scene, { ...leading, pieces: [filling] }, box.x + PADDING + leading.width, baseline, cell, 1)
}

/** Counter-clockwise to 90 degrees, from 91 on clockwise; 255 puts one letter below the other. */
function paintTurned(scene: Scene, place: TextPlace, text: CellText, rotation: number): void {
  const { context } = scene
  const { box, cell } = place
  if (rotation === 255) return paintStacked(scene, place, text)
  const degrees = rotation <= 90 ? -rotation : rotation - 90
  const angle = (degrees * Math.PI) / 180
  const [width, height] = [text.width, text.height]
  const boundHeight = Math.abs(width * Math.sin(angle)) + Math.abs(height * Math.cos(angle))
  const boundWidth = Math.abs(width * Math.cos(angle)) + Math.abs(height * Math.sin(angle))
  const alignment = cell.style.horizontalAlignment === undefined && Math.abs(degrees) === 90 ? 'center' : textAlignment(cell)
  const centreX =
    alignment === 'center'
      ? box.x + box.width / 2
      : alignment === 'right'
        ? box.x + box.width - PADDING - boundWidth / 2
        : box.x + PADDING + boundWidth / 2
  context.save()
  context.translate(centreX, topOf(cell, box, boundHeight) + boundHeight / 2)
  context.rotate(angle)
  let y = -height / 2
  for (const line of text.lines) {
    paintLine(scene, line, -line.width / 2, y + line.ascent, cell, 1)
    y += line.ascent + line.descent
  }
  context.restore()
}

function paintStacked(scene: Scene, { box, cell }: TextPlace, { lines }: CellText): void {
  const [line] = lines
  const letters =
    line?.pieces.flatMap(piece => Array.from(piece.text, text => ({ ...piece, text, width: scene.measure.width(piece.font, text) }))) ?? []
  if (!line) return
  const step = line.ascent + line.descent
  let y = topOf(cell, box, letters.length * step)
  for (const letter of letters) {
    paintLine(scene, { ...line, pieces: [letter] }, box.x + (box.width - letter.width) / 2, y + line.ascent, cell, 1)
    y += step
  }
}

/** A text that runs on hides the lines between the cells that it covers. */
function hideLinesBelow({ context, layout, palette }: Scene, { box }: TextPlace, overflow: Box): void {
  const { columns, isMirrored } = layout.options
  context.fillStyle = palette.surface
  const from = layout.placeAt(overflow.x + 1, box.y + 1).column
  const to = layout.placeAt(overflow.x + overflow.width - 2, box.y + 1).column
  for (let column = Math.min(from, to); column < Math.max(from, to) && column < columns.count; column++) {
    const { x, width } = layout.columnBox(column)
    context.fillRect(isMirrored ? x : x + width - 1, box.y, 1, box.height - 1)
  }
}
