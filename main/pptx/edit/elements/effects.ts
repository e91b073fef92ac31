// Shadow, glow, reflection and soft edge, in the XML of an element.

import { editChild, element, firstTag, intAttr } from '../../../office-graphics/markup'
import type { Glow, Reflection, Shadow } from '../../model'
import { editShapeProperty, srgbClrXml, thousandths, thousandthsOfAll } from '../../writer'

/** Null takes an effect away; those that are left out stay. */
export interface EffectsPatch {
  /**
   * The element is written anew, so fields left out take the defaults in shadowXml and not the
   * values of the old shadow.
   */
  shadow?: (Pick<Shadow, 'color'> & Partial<Omit<Shadow, 'inner'>> & { inner?: boolean }) | null
  glow?: Glow | null
  reflection?: Partial<Reflection> | null
  softEdge?: number | null
}

const SHADOWS = ['a:innerShdw', 'a:outerShdw', 'a:prstShdw']
/**
 * The schema fixes this order for the children of a:effectLst, so a new effect has to be put
 * between its neighbours.
 */
const EFFECT_ORDER = ['a:blur', 'a:fillOverlay', 'a:glow', ...SHADOWS, 'a:reflection', 'a:softEdge']

/** Nothing for an element without properties of its own. */
export function withEffects(xml: string, patch: EffectsPatch): string | undefined {
  // Stays false when editShapeProperty never calls back, which is how an element without
  // properties is told from one that needed no change.
  let isThere = false
  const edited = editShapeProperty(xml, ['a:effectLst', 'a:effectDag'], old => {
    isThere = true
    // An a:effectDag is not patched but gives way to a list that starts empty.
    const list = withPatch(old?.startsWith('<a:effectLst') ? old : '<a:effectLst/>', patch)
    // Without a list of its own a shape has the effects that its theme gives it.
    return list !== '<a:effectLst/>' || hasThemeEffects(xml) ? list : undefined
  })
  return isThere ? edited : undefined
}

function withPatch(old: string, { shadow, glow, reflection, softEdge }: EffectsPatch): string {
  let list = old
  const put = (names: string | readonly string[], value: unknown, write: () => string): void => {
    // All three shadow names go in as one group, so a new inner shadow takes the place of an old
    // outer one.
    if (value !== undefined) list = editChild(list, EFFECT_ORDER, names, () => (value === null ? undefined : write()))
  }
  put(SHADOWS, shadow, () => shadowXml(shadow!))
  put('a:glow', glow, () => element('a:glow', { rad: length(glow!.radius) }, srgbClrXml(glow!.color)))
  put('a:reflection', reflection, () => reflectionXml(reflection!))
  put('a:softEdge', softEdge, () => element('a:softEdge', { rad: length(softEdge!) }))
  // A list that lost its last child may be left as a pair of tags, which the comparison in
  // withEffects would not know as empty.
  return list.replace(/^<a:effectLst><\/a:effectLst>$/, '<a:effectLst/>')
}

function shadowXml({ color, inner, ...shadow }: NonNullable<EffectsPatch['shadow']>): string {
  const { blurRad, dist, dirDeg = 0, sx = 1, sy = 1, kxDeg = 0, kyDeg = 0, algn } = shadow
  // The angle is brought into 0 to 360 first: -90 becomes 270 and is written as 16200000.
  const place = { blurRad: length(blurRad) || undefined, dist: length(dist) || undefined, dir: angle(((dirDeg % 360) + 360) % 360) }
  // Scale, skew and alignment are dropped here, as only the outer shadow has them.
  if (inner) return element('a:innerShdw', place, srgbClrXml(color))
  const scale = { sx: sx === 1 ? undefined : thousandths(sx), sy: sy === 1 ? undefined : thousandths(sy) }
  const skew = { kx: angle(kxDeg) || undefined, ky: angle(kyDeg) || undefined }
  return element('a:outerShdw', { ...place, ...scale, ...skew, algn, rotWithShape: 0 }, srgbClrXml(color))
}

/** The reflection lies upside down below the element and fades out. */
function reflectionXml({ blurRad, startA = 1, endPos = 1, dist }: Partial<Reflection>): string {
  return element('a:reflection', {
    blurRad: length(blurRad) || undefined,
    stA: thousandthsOfAll(startA),
    endA: 300,
    endPos: thousandthsOfAll(endPos),
    dist: length(dist) || undefined,
    dir: 5_400_000,
    sy: -100_000,
    algn: 'bl',
    rotWithShape: 0,
  })
}

function hasThemeEffects(xml: string): boolean {
  // An index of 0 or no reference at all means that the theme adds nothing.
  return (intAttr(firstTag(xml, 'a:effectRef'), 'idx') ?? 0) > 0
}

function length(emu = 0): number {
  // Negative lengths become 0, which shadows and reflections leave out but glow and soft edge
  // write.
  return Math.max(0, Math.round(emu))
}

function angle(degrees: number): number {
  return Math.round(degrees * 60_000)
}
