// Texts, placed as the record says and not as the font would have it: the font may be another one here. They are set in units of the
// device, so that a picture which is shown wider than it was made has wider letters.

import { decodeSymbolChar } from '../../symbols'
import { mapPoint, moved, multiply, scaleOf, type Box, type Matrix } from '../matrix'
import { rectangle } from '../path'
import { trace, type Context } from '../surface'
import { changeClip } from '../clip'
import type { DeviceContext } from './device-context'
import { FIRST_FONT, type Font } from './objects'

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
  const box = order.box && rectangle(order.box).mapped(dc.matrix)
  if (box && order.isBoxFilled && !dc.isMuted) {
    const context = surface.under(state.clip)
    context.fillStyle = state.backColour
    trace(context, box)
    context.fill()
  }
  if (order.text === '') return
  const clip = box && order.isClipped ? changeClip(state.clip, { path: box, rule: 'nonzero' }, 'intersect') : state.clip
  const context = surface.under(clip)
  const face = setFont(context, dc)
  const line = placeLine(context, dc, order, face)
  if (dc.isMuted) return
  context.setTransform(...line.place)
  const thinnest = dc.device.thinnest / scaleOf(dc.device.toPixels)
  if (state.isOpaque && !order.isBoxFilled) {
    context.fillStyle = state.backColour
    context.fillRect(0, -face.ascent, line.width, face.ascent + face.descent)
  }
  context.fillStyle = state.textColour
  const thickness = Math.max(thinnest, face.size / 14)
  if (state.font.isUnderlined) context.fillRect(0, face.size * 0.1, line.width, thickness)
  if (state.font.isStruck) context.fillRect(0, -face.size * 0.28, line.width, thickness)
  writeWords(context, line)
}

interface Face {
  /** In units of the device, above and below the line that letters stand on. */
  ascent: number
  descent: number
  size: number
}

interface Line {
  words: readonly Word[]
  /** In units of the device. */
  width: number
  /** From there to pixels: puts the start of the line that letters stand on to where it belongs. */
  place: Matrix
}

/** Moves the current position past the text, where that is asked for. */
function placeLine(context: Context, { state, toDevice, device }: DeviceContext, order: TextOrder, { ascent, descent }: Face): Line {
  const { font, textAlign, position } = state
  const angle = (-font.angleDegrees * Math.PI) / 180
  const [a, b, c, d] = toDevice
  const unit = Math.hypot(a * Math.cos(angle) + c * Math.sin(angle), b * Math.cos(angle) + d * Math.sin(angle))
  const words = placedWords(context, font, order, unit)
  const width = words.at(-1)!.to
  const x = (textAlign & CENTRE) === CENTRE ? -width / 2 : (textAlign & RIGHT) !== 0 ? -width : 0
  const y = (textAlign & BASELINE) === BASELINE ? 0 : (textAlign & BOTTOM) !== 0 ? -descent : ascent
  const movesPosition = (textAlign & MOVES_POSITION) !== 0
  const start = movesPosition ? position : ([order.x, order.y] as const)
  if (movesPosition) {
    const length = (x < 0 ? -width : width) / unit
    state.position = [start[0] + length * Math.cos(angle), start[1] + length * Math.sin(angle)]
  }
  const turn = angle + turnOf(state.world)
  const [sin, cos] = [Math.sin(turn), Math.cos(turn)]
  const place = multiply(moved(x, y), [cos, sin, -sin, cos, ...mapPoint(toDevice, ...start)])
  return { words, width, place: multiply(place, device.toPixels) }
}

/** Letters that are too wide for the text's room are squeezed, and room that is left goes between them. */
function writeWords(context: Context, { words, width, place }: Line): void {
  const natural = words.reduce((sum, { text }) => sum + context.measureText(text).width, 0)
  const letters = words.reduce((sum, { text }) => sum + text.length, 0)
  const squeeze = Math.min(1, Math.max(MOST_SQUEEZED, width / natural))
  context.letterSpacing = `${Math.max(0, (width - natural) / letters)}px`
  for (const { text, from } of words) {
    context.setTransform(...multiply([squeeze, 0, 0, 1, from, 0], place))
    context.fillText(text, 0, 0)
  }
  context.letterSpacing = '0px'
}

interface Word {
  text: string
  /** In units of the device from the start of the text. */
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

function setFont(context: Context, { state, surface, toDevice }: DeviceContext): Face {
  const { family, height, weight, isItalic } = state.font
  const set = (size: number): Face => {
    context.font = `${isItalic ? 'italic ' : ''}${weight || 400} ${size}px ${surface.tools.fontFamily(family)}`
    const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = context.measureText('x')
    return { ascent, descent, size }
  }
  context.textBaseline = 'alphabetic'
  context.textAlign = 'left'
  const wanted = Math.abs(height || FIRST_FONT.height) * Math.hypot(toDevice[2], toDevice[3])
  if (height <= 0) return set(wanted)
  // The height is that of a whole line.
  const { ascent, descent, size } = set(100)
  return set((wanted * size) / (ascent + descent || size))
}

/** Texts follow a turn. Mirrors only move them: they stay readable. */
function turnOf([a, b, c, d]: Matrix): number {
  return b !== 0 || c !== 0 || (a < 0 && d < 0) ? Math.atan2(b, a) : 0
}
