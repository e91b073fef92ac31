// Outlines.

import { editChild, element, setAttrs } from '../../../office-graphics/markup'
import { readDash, type GradientStop, type Stroke } from '../../../office-graphics/paints'
import { rootOf } from '../../../office-graphics/xml'
import { solidFill } from './colors'
import { buildFillXml } from './fills'
import { FILL_TAGS, editShapeProperty } from './shape-parts'

export interface StrokePatch {
  color: string
  widthEmu: number
  /** "solid" takes a pattern of dashes away; what is left out stays. */
  dash?: string
  cap?: 'flat' | 'rnd' | 'sq'
  join?: 'round' | 'bevel' | 'miter'
  /** "sng" is a single line. */
  compound?: 'sng' | 'dbl' | 'thickThin' | 'thinThick' | 'tri'
  gradient?: { stops: readonly GradientStop[]; angle: number }
  /** What a line begins and ends with. */
  headEnd?: LineEndType
  tailEnd?: LineEndType
}

type LineEndType = 'none' | 'triangle' | 'stealth' | 'diamond' | 'oval' | 'arrow'

const LINE_ORDER = [...FILL_TAGS, 'a:prstDash', 'a:custDash', 'a:round', 'a:bevel', 'a:miter', 'a:headEnd', 'a:tailEnd', 'a:extLst']

const JOIN_XML = { round: '<a:round/>', bevel: '<a:bevel/>', miter: '<a:miter lim="800000"/>' }
const CAPS = { flat: 'flat', round: 'rnd', square: 'sq' } as const

/** Null takes the line away, and keeps what it would look like. */
export function patchElementStroke(xml: string, patch: StrokePatch | null): string {
  return editShapeProperty(xml, 'a:ln', (old = '<a:ln/>') => {
    const filled = editChild(old, LINE_ORDER, FILL_TAGS, () => lineFillXml(patch))
    return patch ? styledLine(filled, patch) : filled
  })
}

/** Null for no line, and for one that is painted with a picture or pattern. */
export function modelStrokeToPatch(stroke: Stroke | undefined): StrokePatch | null {
  if (!stroke || (stroke.fill.type !== 'solid' && stroke.fill.type !== 'gradient')) return null
  // Named even where there is none, so that an old pattern does not outlive the edit.
  const { fill, width, dash = 'solid', cap, join, compound = 'sng' } = stroke
  const color = fill.type === 'solid' ? fill.color : (fill.stops[0]?.color ?? '#000000')
  return {
    color,
    widthEmu: width,
    dash,
    compound,
    ...(cap && { cap: CAPS[cap] }),
    ...(join && { join }),
    ...(fill.type === 'gradient' && { gradient: { stops: fill.stops, angle: fill.angle ?? 0 } }),
  }
}

function lineFillXml(patch: StrokePatch | null): string {
  if (!patch) return '<a:noFill/>'
  return patch.gradient ? buildFillXml(patch.gradient) : solidFill(patch.color)
}

function styledLine(line: string, { widthEmu, cap, compound, dash, join, headEnd, tailEnd }: StrokePatch): string {
  let xml = setAttrs(line, { w: Math.round(widthEmu), cap, cmpd: compound === 'sng' ? null : compound })
  if (dash === 'solid') xml = editChild(xml, LINE_ORDER, ['a:prstDash', 'a:custDash'], () => undefined)
  // Dashes of the line's own stay while nobody chooses others.
  else if (dash && dash !== readDash(rootOf(xml)))
    xml = editChild(xml, LINE_ORDER, ['a:prstDash', 'a:custDash'], () => element('a:prstDash', { val: dash }))
  if (join) xml = editChild(xml, LINE_ORDER, ['a:round', 'a:bevel', 'a:miter'], () => JOIN_XML[join])
  for (const [name, type] of Object.entries({ 'a:headEnd': headEnd, 'a:tailEnd': tailEnd })) {
    if (type) xml = editChild(xml, LINE_ORDER, name, () => (type === 'none' ? undefined : element(name, { type, w: 'med', len: 'med' })))
  }
  return xml
}
