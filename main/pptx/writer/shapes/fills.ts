// Fills, new and in place of old ones.

import { editChild, element, rawAttr, setAttrs } from '../../../office-graphics/markup'
import type { Fill, GradientFill, GradientStop, Sides } from '../../../office-graphics/paints'
import { recolored, srgbClrXml } from './colors'
import { FILL_TAGS, editShapeProperty } from './shape-parts'
import { thousandths, thousandthsOfAll } from './thousandths'

/** "none", a colour, a gradient, or a whole element such as a picture's. */
export type FillPatch = string | GradientPatch | { rawFillXml: string }

export interface GradientPatch extends Partial<Omit<GradientFill, 'stops'>> {
  stops: readonly GradientStop[]
  /** A round one, where `path` does not tell. */
  radial?: boolean
}

const GRADIENT_ORDER = ['a:gsLst', 'a:lin', 'a:path', 'a:tileRect']
const MIDDLE: Sides = { l: 0.5, t: 0.5, r: 0.5, b: 0.5 }

/** Pictures and patterns come from the file and are never written anew. */
export function modelFillToPatch(fill: Fill | undefined): FillPatch | undefined {
  switch (fill?.type) {
    case 'none':
      return 'none'
    case 'solid':
      return fill.color
    case 'gradient':
      return fill
    default:
      return undefined
  }
}

export function patchElementFill(xml: string, patch: FillPatch): string {
  return editShapeProperty(xml, FILL_TAGS, old => patchFillNodeXml(old, patch))
}

/** What the patch does not name stays: the transparency of a colour, how a gradient turns with its shape. */
function patchFillNodeXml(old: string | undefined, patch: FillPatch): string {
  if (typeof patch === 'string') return patch === 'none' ? '<a:noFill/>' : recolored(old, patch)
  if ('rawFillXml' in patch) return patch.rawFillXml
  return patchGradFillXml(old?.startsWith('<a:gradFill') ? old : '<a:gradFill rotWithShape="1"/>', patch)
}

export function buildFillXml(patch: FillPatch): string {
  return patchFillNodeXml(undefined, patch)
}

function patchGradFillXml(old: string, patch: GradientPatch): string {
  const stops = patch.stops.map(({ pos, color }) => element('a:gs', { pos: thousandthsOfAll(pos) }, srgbClrXml(color)))
  const colored = editChild(old, GRADIENT_ORDER, 'a:gsLst', () => element('a:gsLst', {}, stops.join('')))
  return editChild(colored, GRADIENT_ORDER, ['a:lin', 'a:path'], shade => shadeXml(shade, patch))
}

/** The way that the colours run. */
function shadeXml(old: string | undefined, { angle = 0, path, radial, fillTo }: GradientPatch): string {
  const kind = path ?? (radial ? 'circle' : undefined)
  if (!kind) return setAttrs(old?.startsWith('<a:lin') ? old : '<a:lin scaled="1"/>', { ang: Math.round(angle) })
  if (old?.startsWith('<a:path') && !fillTo && (!path || rawAttr(old, 'path') === path)) return old
  return element('a:path', { path: kind }, element('a:fillToRect', sidesXml(fillTo ?? MIDDLE)))
}

function sidesXml({ l, t, r, b }: Sides) {
  return { l: thousandths(l), t: thousandths(t), r: thousandths(r), b: thousandths(b) }
}
