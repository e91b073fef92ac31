// Fills, outlines, effects and pictures as ops name them.

import type { Sides } from '../../../office-graphics/paints'
import type { FillPatch, GradientPatch, StrokePatch } from '../../writer'
import type { EffectsPatch } from '../elements/effects'
import type { ImageSource } from '../elements/images'
import type { EditOp } from './edit-op'
import {
  between,
  isFields,
  isText,
  oneOf,
  readFields,
  requireBoolean,
  requireFinite,
  requireGradientStops,
  requireHexColor,
  requireLength,
  takeBytes,
  type FieldCheck,
} from './fields'
import { ensure, insist, needs } from './refusals'

/** The widest line that the format allows, in EMU. */
export const MAX_LINE = 20_116_800
/**
 * 21,600,000 units. Both gradient readers bring their angles into this range through `inTurn`.
 */
const FULL_TURN = 360 * 60_000
const DASHES = 'solid dot dash lgDash dashDot lgDashDot lgDashDotDot sysDash sysDot sysDashDot sysDashDotDot'.split(' ')
const LINE_ENDS = ['none', 'triangle', 'stealth', 'diamond', 'oval', 'arrow']

/**
 * The checks that `readEffects` hands to `readFields`, looked up by the effect's own name, which
 * also starts the path in refusals. A soft edge has no entry because it is a bare length and not
 * an object.
 */
const EFFECT_FIELDS: Record<'shadow' | 'glow' | 'reflection', Record<string, FieldCheck>> = {
  shadow: {
    color: requireHexColor,
    blurRad: requireLength,
    dist: requireLength,
    dirDeg: requireFinite,
    inner: requireBoolean,
    sx: between(-100, 100),
    sy: between(-100, 100),
    kxDeg: between(-89, 89),
    kyDeg: between(-89, 89),
    algn: oneOf('tl', 't', 'tr', 'l', 'ctr', 'r', 'bl', 'b', 'br'),
  },
  glow: { color: requireHexColor, radius: requireLength },
  reflection: { blurRad: requireLength, startA: requireFinite, endPos: requireFinite, dist: requireLength },
}

/**
 * Takes three forms: the word "none", a colour as text, or a gradient object. Any other text has
 * to pass as a colour, so a misspelt "none" is refused there and never reaches the gradient
 * checks.
 */
export function readFill(op: EditOp): FillPatch {
  const { fill } = op
  if (fill === 'none') return fill
  if (typeof fill === 'string') {
    requireHexColor(op, fill, 'fill')
    return fill
  }
  needs(op, isFields(fill), '"fill": "none", a "#RRGGBB" color, or a gradient patch object.')
  requireGradientStops(op, fill.stops)
  const fields = readFields<Omit<GradientPatch, 'stops' | 'type' | 'scaled' | 'fillTo'>>(op, fill, '', {
    angle: requireFinite,
    path: oneOf('circle', 'rect', 'shape'),
    radial: requireBoolean,
  })
  const focus = readFields<Sides>(op, fill.fillTo, 'fillTo.', { l: requireFinite, t: requireFinite, r: requireFinite, b: requireFinite })
  // A side that the op leaves out falls to the middle: `{ l: 0.2 }` becomes l 0.2 with t, r and b
  // at 0.5.
  const { l = 0.5, t = 0.5, r = 0.5, b = 0.5 } = focus
  // The angle is always written, as 0 if the op has none, while `fillTo` is there only if the op
  // brought one. Otherwise the defaults above would pass for a wish of the sender.
  return { ...fields, stops: fill.stops, angle: inTurn(fields.angle), ...(isFields(fill.fillTo) && { fillTo: { l, t, r, b } }) }
}

/** Null for no outline. */
export function readStroke(op: EditOp): StrokePatch | null {
  const { stroke } = op
  // Only an explicit null removes the outline. A missing `stroke` is refused, so that a forgotten
  // field does not delete anything.
  needs(op, stroke === null || isFields(stroke), '"stroke": a stroke patch object, or null to remove the outline.')
  if (stroke === null) return null
  // Colour and width are required even if a gradient follows; the gradient is added to them and
  // does not replace them.
  const line = readLine(op, stroke)
  const look = readFields<Omit<StrokePatch, 'color' | 'widthEmu' | 'gradient'>>(op, stroke, 'stroke.', {
    dash: oneOf(...DASHES),
    cap: oneOf('flat', 'rnd', 'sq'),
    join: oneOf('round', 'bevel', 'miter'),
    compound: oneOf('sng', 'dbl', 'thickThin', 'thinThick', 'tri'),
    headEnd: oneOf(...LINE_ENDS),
    tailEnd: oneOf(...LINE_ENDS),
  })
  if (stroke.gradient == null) return { ...line, ...look }
  const { stops, angle } = isFields(stroke.gradient) ? stroke.gradient : {}
  requireGradientStops(op, stops)
  // Unlike in `readFill`, the angle has to be given here.
  requireFinite(op, angle, 'gradient.angle')
  return { ...line, ...look, gradient: { stops, angle: inTurn(angle) } }
}

export function readLine(op: EditOp, stroke: unknown): { color: string; widthEmu: number } {
  const { color, widthEmu } = isFields(stroke) ? stroke : {}
  requireHexColor(op, color, 'stroke.color')
  requireFinite(op, widthEmu, 'stroke.widthEmu')
  ensure(op, widthEmu > 0, '"stroke.widthEmu" must be > 0 (12700 EMU = 1pt).')
  // Zero and negative widths are refused, but one that is too wide is cut down without a word:
  // 30,000,000 becomes 20,116,800.
  return { color, widthEmu: Math.min(MAX_LINE, widthEmu) }
}

/**
 * Keeps three cases apart for each effect: a missing one stays out of the patch, null is passed on
 * as null, and anything else is checked.
 */
export function readEffects(op: EditOp): EffectsPatch {
  const { effects } = op
  const { shadow, glow, reflection, softEdge } = isFields(effects) ? effects : {}
  // Compared with undefined and not by truth, since `{ shadow: null }` is a full request to clear
  // the shadow.
  const isThere = [shadow, glow, reflection, softEdge].some(effect => effect !== undefined)
  needs(op, isThere, '"effects" with at least one of shadow/glow/reflection/softEdge (null clears).')
  // A shadow or glow that is not null must bring its colour. What is no object yields undefined
  // here and so goes to the same check.
  if (shadow != null) requireHexColor(op, isFields(shadow) ? shadow.color : undefined, 'shadow.color')
  if (glow != null) requireHexColor(op, isFields(glow) ? glow.color : undefined, 'glow.color')
  const read = (effect: unknown, name: keyof typeof EFFECT_FIELDS): object | null =>
    effect === null ? null : readFields(op, effect, `${name}.`, EFFECT_FIELDS[name])
  if (softEdge != null) requireLength(op, softEdge, 'softEdge')
  // Spreading false adds no key, so `{ glow: null }` gives a patch with `glow` alone.
  return {
    ...(shadow !== undefined && { shadow: read(shadow, 'shadow') }),
    ...(glow !== undefined && { glow: read(glow, 'glow') }),
    ...(reflection !== undefined && { reflection: read(reflection, 'reflection') }),
    ...(softEdge !== undefined && { softEdge }),
  } as EffectsPatch
}

/** The words are those of a refusal. */
export function readImageSource(op: EditOp, wantsSource: string, wantsExt: string): ImageSource {
  const { source } = op
  // Either bytes or a path will do. If both are there, the bytes win and the path is ignored; only
  // bytes need an `ext` beside them.
  insist(op, isFields(source) && (source.bytes || isText(source.mediaPath)), wantsSource)
  if (!source.bytes) return { mediaPath: source.mediaPath as string }
  const bytes = takeBytes(op, source, 'source.bytes')
  insist(op, isText(source.ext), wantsExt)
  return { bytes, ext: source.ext }
}

/** 60000ths of a degree, from 0 to a full turn. */
export function inTurn(angle = 0): number {
  // The remainder keeps the sign of the angle, hence the added turn and the second remainder:
  // -5,400,000 (-90°) becomes 16,200,000 (270°), and a full turn becomes 0.
  return ((angle % FULL_TURN) + FULL_TURN) % FULL_TURN
}
