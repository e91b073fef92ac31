// The background of a slide, and slides of other programs that paint theirs with a rectangle.

import { element, findElements, firstTag, tagAt, type Attributes } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import type { Stroke } from '../../../office-graphics/paints'
import type { ElementTransform, ShapeElement, Slide, SlideElement, SlideSize, TextBody } from '../../model'
import { elementSpid } from '../animations/animations'
import { buildFillXml, type FillPatch } from '../shapes/fills'

/** A picture goes by its relationship to the slide. */
export type BackgroundPatch = FillPatch | { imageRid: string; tile: boolean }

/** Two pixels. */
const COVER_TOL = 19_050

/** Changes the background in a slide's `bodyPrefix`. */
export function patchSlideBackgroundXml(bodyPrefix: string, patch: BackgroundPatch): string {
  const fill = typeof patch === 'object' && 'imageRid' in patch ? pictureFillXml(patch) : buildFillXml(patch)
  return withBackground(bodyPrefix, `<p:bg><p:bgPr>${fill}<a:effectLst/></p:bgPr></p:bg>`)
}

/** The slide shows the background of its layout again. */
export function removeSlideBackgroundXml(bodyPrefix: string): string {
  return withBackground(bodyPrefix, '')
}

/**
 * Such a rectangle would be selected by every click on the empty page. Takes away those under everything else, and gives the slide
 * their colour. False when there is none.
 */
export function promoteSlideBackground(slide: Slide, size: SlideSize): boolean {
  let color: string | undefined
  while (slide.elements[0]) {
    const [first] = slide.elements
    if (!isPromotableBackgroundShape(first, size) || isAnimated(slide, first)) break
    color = first.fill.color
    slide.elements.shift()
  }
  if (color === undefined) return false
  slide.bodyPrefix = patchSlideBackgroundXml(slide.bodyPrefix, color)
  slide.background = { type: 'solid', color }
  slide.bgOwn = true
  slide.structureDirty = true
  return true
}

/** Also pictures and other fills, which are drawn like a background but stay elements. */
export function isBackgroundLikeElement(candidate: SlideElement, size: SlideSize): boolean {
  if (('placeholder' in candidate && candidate.placeholder) || candidate.transform.rot !== 0) return false
  if (!fillsPage(candidate.transform, size, 1.5)) return false
  if (candidate.type === 'picture') return !candidate.media && strokeInvisible(candidate.stroke)
  if (candidate.type !== 'shape' && candidate.type !== 'text') return false
  return ['solid', 'gradient', 'image'].includes(candidate.fill?.type ?? '') && isBareRectangle(candidate)
}

type Promotable = ShapeElement & { fill: { type: 'solid'; color: string } }

function isPromotableBackgroundShape(candidate: SlideElement, size: SlideSize): candidate is Promotable {
  if ((candidate.type !== 'shape' && candidate.type !== 'text') || candidate.placeholder) return false
  const { fill, shadow, glow, transform } = candidate
  const isUpright = transform.rot === 0 && !transform.flipH && !transform.flipV
  const isOpaque = fill?.type === 'solid' && /^#?[0-9a-f]{6}(?:ff)?$/i.test(fill.color)
  return isOpaque && isUpright && !shadow && !glow && isBareRectangle(candidate) && fillsPage(transform, size, 1.05)
}

function isBareRectangle({ presetGeometry = 'rect', customGeometry, stroke, text }: ShapeElement): boolean {
  return presetGeometry === 'rect' && !customGeometry && strokeInvisible(stroke) && !hasWords(text)
}

/** What reaches far beyond the page is not meant as its background. */
function fillsPage(transform: ElementTransform, size: SlideSize, mostArea: number): boolean {
  const { cx, cy } = transform.offset
  return coversPage(transform, size, { cx: COVER_TOL, cy: COVER_TOL }) && cx * cy <= size.cx * size.cy * mostArea
}

/** `gap` is how far from the edges it may end. */
export function coversPage({ offset: { x, y, cx, cy } }: ElementTransform, size: SlideSize, gap: SlideSize): boolean {
  return x <= gap.cx && y <= gap.cy && x + cx >= size.cx - gap.cx && y + cy >= size.cy - gap.cy
}

export function hasWords(text: TextBody | undefined): boolean {
  return text?.paragraphs.some(({ runs }) => runs.some(run => run.text.trim() !== '')) === true
}

function strokeInvisible(stroke: Stroke | undefined): boolean {
  if (!stroke || stroke.width === 0 || stroke.fill.type === 'none') return true
  return stroke.fill.type === 'solid' && /^(?:none|#?[0-9a-f]{6}00)$/i.test(stroke.fill.color)
}

function isAnimated({ bodySuffix }: Slide, shape: SlideElement): boolean {
  const spid = elementSpid(shape)
  return spid === null || bodySuffix.includes(`spid="${spid}"`)
}

/** `attributes` are those of the fill. */
export function pictureFillXml({ imageRid, tile }: { imageRid: string; tile: boolean }, attributes: Attributes = {}): string {
  const place = tile
    ? element('a:tile', { tx: 0, ty: 0, sx: 100_000, sy: 100_000, flip: 'none', algn: 'tl' })
    : '<a:stretch><a:fillRect/></a:stretch>'
  return element('a:blipFill', attributes, element('a:blip', { 'r:embed': imageRid }) + place)
}

function withBackground(bodyPrefix: string, insert: string): string {
  const [old] = findElements(bodyPrefix, 'p:bg')
  if (old) return applySplices(bodyPrefix, [{ from: old.from, to: old.to, insert }])
  const tag = firstTag(bodyPrefix, 'p:cSld')
  if (tag === undefined) return bodyPrefix
  const at = tagAt(bodyPrefix, 'p:cSld') + tag.length
  return applySplices(bodyPrefix, [{ from: at, to: at, insert }])
}
