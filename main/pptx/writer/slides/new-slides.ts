// The text of new slides, layouts, masters and notes.

import { element } from '../../../office-graphics/markup'
import { A_NS, P_NS, R_NS } from '../../../office-graphics/package'
import type { LayoutPlaceholder } from '../../reader'
import { placedAt } from '../new-elements/placed'
import { PART_START } from '../parts'
import { xfrmXml } from '../shapes/transforms'
import { generateParagraphXml } from '../text/paragraphs'

export interface SlidePart {
  /** Attributes of the root. */
  attributes?: Record<string, string>
  name?: string
  background?: string
  shapes?: string
  /** What follows the shapes; without this the colours of the master hold. */
  end?: string
}

export const PART_NAMESPACES = { 'xmlns:a': A_NS, 'xmlns:r': R_NS, 'xmlns:p': P_NS }

/** The usual one: texts are dark, and lie on light. */
export const COLOUR_MAP =
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" ' +
  'accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>'

const EMPTY_SPTREE =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>' +
  '<a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>'

/** Without shapes; its layout's placeholders are shown as long as nobody fills them. */
export const BLANK_SLIDE_XML = slidePartXml('p:sld')

export function slidePartXml(root: string, part: SlidePart = {}): string {
  const { attributes, name, background = '', shapes = '', end = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>' } = part
  const content = element('p:cSld', { name }, background + element('p:spTree', {}, EMPTY_SPTREE + shapes))
  return PART_START + element(root, { ...PART_NAMESPACES, ...attributes }, content + end)
}

export function buildSlideXmlWithPlaceholders(placeholders: readonly LayoutPlaceholder[]): string {
  return slidePartXml('p:sld', { shapes: placeholders.map((placeholder, at) => placeholderSpXml(placeholder, at + 2)).join('') })
}

/** Where they differ from those of the master. */
export interface PlaceholderLook {
  anchor?: 'ctr' | 'b'
  /** The levels of the paragraphs. */
  levels?: string
  /** What a layout shows in its place. */
  prompt?: string
}

/** An empty one, in which a long text gets smaller instead of running off the slide. */
export function placeholderSpXml(
  { type, idx, sz, orient, x, y, cx, cy }: LayoutPlaceholder,
  id: number,
  look: PlaceholderLook = {},
): string {
  const placeholder = element('p:ph', { type: type || undefined, orient, sz, idx: idx || undefined })
  const nonVisual =
    element('p:cNvPr', { id, name: `ph${idx || 0}` }) + '<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>' + element('p:nvPr', {}, placeholder)
  const place = xfrmXml(placedAt({ x, y, cx, cy }))
  const body = element('a:bodyPr', { anchor: look.anchor }, '<a:normAutofit/>')
  const text = element(
    'p:txBody',
    {},
    body + element('a:lstStyle', {}, look.levels ?? '') + generateParagraphXml({ runs: look.prompt ? [{ text: look.prompt }] : [] }),
  )
  return element('p:sp', {}, element('p:nvSpPr', {}, nonVisual) + element('p:spPr', {}, place) + text)
}
