// Texts, placed as the record says and not as the font would have it: the font may be another one here.

import { decodeSymbolChar } from '../../symbols'
import { mapPoint, multiply, type Box, type Matrix } from '../matrix'
import { rectangle } from '../path'
import { trace, type Context } from '../surface'
import { changeClip } from '../clip'
import type { DeviceContext } from './device-context'
import type { Font } from './objects'

export interface TextOrder {
  text: string
  /** The reference point, in logical coordinates. */
  x: number
  y: number
  /** How far each letter reaches, in logical units; as the font has it when absent. */
  advances?: readonly number[]
  /** In logical coordinates. */
  box?: Box
  isBoxFilled?: boolean
  isClipped?: boolean
}

const MOVES_POSITION = 1
const RIGHT = 2
const CENTRE = 6
const BOTTOM = 8
const BASELINE = 24

/** Scripts whose letters join or turn around: their texts are drawn in one piece. */
const JOINED = /[\u0590-\u08ff\u0900-\u0eff\u1780-\u17ff\ufb1d-\ufdff\ufe70-\ufeff]/
/** Letters are never drawn narrower than this share of their width. */
const MOST_SQUEEZED = 0.4

export function drawText(dc: DeviceContext, order: TextOrder): void {
  const { state, surface } = dc
  const { font, textAlign, position } = state
  const matrix = dc.matrix
  const box = order.box && rectangle(order.box).mapped(matrix)
  if (box && order.isBoxFilled && !dc.isMuted) {
    const context = surface.under(state.clip)
    context.fillStyle = state.backColour
    trace(context, box)
    context.fill()
  }
  if (order.text === '') return
  const clip = box && order.isClipped ? changeClip(state.clip, { path: box, rule: 'nonzero' }, 'intersect') : state.clip
  const context = surface.under(clip)
  const { ascent, descent, size } = setFont(context, font, Math.hypot(matrix[2], matrix[3]), dc)
  const movesPosition = (textAlign & MOVES_POSITION) !== 0
  const [x, y] = movesPosition ? position : [order.x, order.y]
  const angle = (-font.angleDegrees * Math.PI) / 180
  const [right, down] = mapPoint([...matrix.slice(0, 4), 0, 0] as unknown as Matrix, Math.cos(angle), Math.sin(angle))
  const unit = Math.hypot(right, down)
  const words = placedWords(context, font, order, unit)
  const width = words.at(-1)!.to
  const shift = (textAlign & CENTRE) === CENTRE ? -width / 2 : (textAlign & RIGHT) !== 0 ? -width : 0
  const base = (textAlign & BASELINE) === BASELINE ? 0 : (textAlign & BOTTOM) !== 0 ? -descent : ascent
  if (movesPosition) {
    const direction = shift < 0 ? -1 : 1
    state.position = [x + (direction * width * Math.cos(angle)) / unit, y + (direction * width * Math.sin(angle)) / unit]
  }
  if (dc.isMuted) return
  const turn = angle + turnOf(state.world)
  const [sin, cos] = [Math.sin(turn), Math.cos(turn)]
  const place = multiply([1, 0, 0, 1, shift, base], [cos, sin, -sin, cos, ...mapPoint(matrix, x, y)])
  context.setTransform(...place)
  if (state.isOpaque && !order.isBoxFilled) {
    context.fillStyle = state.backColour
    context.fillRect(0, -ascent, width, ascent + descent)
  }
  context.fillStyle = state.textColour
  const thickness = Math.max(dc.device.thinnest, size / 14)
  if (font.isUnderlined) context.fillRect(0, size * 0.1, width, thickness)
  if (font.isStruck) context.fillRect(0, -size * 0.28, width, thickness)
  // Letters that are too wide for the text's room are squeezed, and room that is left goes between them.
  const natural = words.reduce((sum, word) => sum + context.measureText(word.text).width, 0)
  const squeeze = Math.min(1, Math.max(MOST_SQUEEZED, width / natural))
  context.letterSpacing = `${Math.max(0, (width - natural) / order.text.length)}px`
  for (const word of words) {
    context.setTransform(...multiply([squeeze, 0, 0, 1, word.from, 0], place))
    context.fillText(word.text, 0, 0)
  }
  context.letterSpacing = '0px'
}

interface Word {
  text: string
  /** In pixels from the start of the text. */
  from: number
  to: number
}

/** Each word begins where it was meant to, whatever the font makes of those before it. */
function placedWords(context: Context, font: Font, { text, advances }: TextOrder, unit: number): Word[] {
  const shown = text.replace(/[^]/g, letter => decodeSymbolChar(font.family, letter.charCodeAt(0)) ?? letter)
  if (!advances || advances.length < text.length || shown.length !== text.length) {
    return [{ text: shown, from: 0, to: context.measureText(shown).width }]
  }
  const ends = [0]
  for (const advance of advances) ends.push(ends.at(-1)! + Math.abs(advance) * unit)
  const pieces = JOINED.test(shown) ? [{ 0: shown, index: 0 }] : [...shown.matchAll(/\S+|\s+/g)]
  return pieces.map(({ 0: word, index }) => ({ text: word, from: ends[index]!, to: ends[index + word.length]! }))
}

/** `unit` is the height of a logical unit in pixels. */
function setFont(
  context: Context,
  { family, height, weight, isItalic }: Font,
  unit: number,
  dc: DeviceContext,
): { ascent: number; descent: number; size: number } {
  const set = (size: number): TextMetrics => {
    context.font = `${isItalic ? 'italic ' : ''}${weight || 400} ${size}px ${dc.surface.tools.fontFamily(family)}`
    return context.measureText('x')
  }
  context.textBaseline = 'alphabetic'
  context.textAlign = 'left'
  const wanted = Math.abs(height || 12) * unit
  let size = wanted
  if (height > 0) {
    // Of a whole line.
    const { fontBoundingBoxAscent, fontBoundingBoxDescent } = set(100)
    size = (wanted * 100) / (fontBoundingBoxAscent + fontBoundingBoxDescent || 100)
  }
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = set(size)
  return { ascent, descent, size }
}

/** Texts follow a turn. Mirrors only move them: they stay readable. */
function turnOf([a, b, c, d]: Matrix): number {
  return b !== 0 || c !== 0 || (a < 0 && d < 0) ? Math.atan2(b, a) : 0
}
