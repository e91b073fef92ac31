// Where a drawing is anchored, and the place on the page that this means.

import { integerOf } from '../../../office-graphics/xml'
import { EMU_PER_TWIP } from '../../../office-graphics/geometry'
import { firstTag, flagAttr, hasTag, intAttr, rawAttr, tagAt } from '../../../office-graphics/markup'
import { present, presentOrNone, type AnchorMeta, type AnchorPagePos, type MarginPlace, type SectionSettings } from '../../model'

/** The alignments that a page can show; "inside" and "outside" need facing pages. */
export const H_ALIGNS = ['left', 'center', 'right'] as const
export const V_ALIGNS = ['top', 'center', 'bottom'] as const
const TEXT_WRAPS = ['wp:wrapSquare', 'wp:wrapTight', 'wp:wrapThrough', 'wp:wrapTopAndBottom']

export function drawingAnchorMeta(drawingXml: string): AnchorMeta {
  const anchor = firstTag(drawingXml, 'wp:anchor')
  if (!anchor) return {}
  const horizontal = positionOf(drawingXml, 'H')
  const vertical = positionOf(drawingXml, 'V')
  const extent = firstTag(drawingXml, 'wp:extent')
  // Later wraps belong to drawings inside the text of this one.
  const graphic = drawingXml.indexOf('<a:graphic')
  const ownPart = graphic < 0 ? drawingXml : drawingXml.slice(0, graphic)
  // Other programs say "behind" also of drawings that text flows around, and then it means nothing.
  const behind = flagAttr(anchor, 'behindDoc') && !TEXT_WRAPS.some(name => hasTag(ownPart, name))
  return present<AnchorMeta>({
    anchored: true,
    offsetXEmu: horizontal.offset,
    offsetYEmu: vertical.offset,
    relH: horizontal.relativeFrom,
    alignH: horizontal.align,
    pctH: horizontal.percent,
    relV: vertical.relativeFrom,
    alignV: vertical.align,
    pctV: vertical.percent,
    extentXEmu: intAttr(extent, 'cx'),
    extentYEmu: intAttr(extent, 'cy'),
    noWrap: behind || hasTag(drawingXml, 'wp:wrapNone') || undefined,
    behind: behind || undefined,
    topBottom: hasTag(ownPart, 'wp:wrapTopAndBottom') || undefined,
  })
}

/** The place of a drawing that is aligned, or put at a percentage, against the page or its margins. */
export function resolveAnchorPagePos(anchor: AnchorMeta, section: SectionSettings | undefined): AnchorPagePos | undefined {
  if (!section) return undefined
  // With a single column, the column is what lies between the margins.
  const relH = anchor.relH === 'column' && section.columns <= 1 && anchor.pctH === undefined ? 'margin' : anchor.relH
  if (!isPageArea(relH) || (anchor.pctH === undefined && anchor.alignH === undefined)) return undefined

  const width = anchor.extentXEmu ?? 0
  const pageWidth = section.pageWidth * EMU_PER_TWIP
  const left = section.marginLeft * EMU_PER_TWIP
  const right = section.marginRight * EMU_PER_TWIP
  const referenceWidth = relH === 'page' ? pageWidth : pageWidth - left - right
  const x = (relH === 'page' ? 0 : left) + offsetWithin(referenceWidth, width, anchor.pctH, anchor.alignH)
  return present<AnchorPagePos>({
    xEmu: x - left,
    outsideColumn: x + width <= left || x >= pageWidth - right,
    yEmu: verticalOffset(anchor, section),
  })
}

/** Where the drawing stands on whatever page its paragraph is on. */
export function marginPlaceOf(anchor: AnchorMeta, section: SectionSettings): MarginPlace | undefined {
  const { xEmu, yEmu } = pagePlaceOf(anchor, section)
  const countsAcross = isPageArea(anchor.relH) || resolveAnchorPagePos(anchor, section) !== undefined
  return presentOrNone<MarginPlace>({
    xEmu: countsAcross ? xEmu - section.marginLeft * EMU_PER_TWIP : undefined,
    yEmu: isPageArea(anchor.relV) ? yEmu - section.marginTop * EMU_PER_TWIP : undefined,
  })
}

/** Where the drawing stands on the page, from its top left corner. Both its references must be the page or the margins. */
export function pagePlaceOf(anchor: AnchorMeta, section: SectionSettings): { xEmu: number; yEmu: number } {
  const left = section.marginLeft * EMU_PER_TWIP
  const top = section.marginTop * EMU_PER_TWIP
  const aligned = resolveAnchorPagePos(anchor, section)
  const y = verticalOffset(anchor, section)
  return {
    xEmu: aligned ? aligned.xEmu + left : (anchor.relH === 'margin' ? left : 0) + (anchor.offsetXEmu ?? 0),
    yEmu: y === undefined ? (anchor.relV === 'margin' ? top : 0) + (anchor.offsetYEmu ?? 0) : y + top,
  }
}

export function isPageArea(reference: string | undefined): reference is 'page' | 'margin' {
  return reference === 'page' || reference === 'margin'
}

interface AxisPosition {
  relativeFrom?: string
  align?: string
  offset?: number
  percent?: number
}

/** The first position element of the axis is the anchor's own. */
export function positionOf(drawingXml: string, axis: 'H' | 'V'): AxisPosition {
  const start = tagAt(drawingXml, `wp:position${axis}`)
  if (start < 0) return {}
  const end = drawingXml.indexOf(`</wp:position${axis}>`, start)
  const position = end < 0 ? '' : drawingXml.slice(start, end)
  return {
    relativeFrom: rawAttr(firstTag(position, `wp:position${axis}`), 'relativeFrom'),
    align: /<wp:align>\s*(\w+)/.exec(position)?.[1],
    offset: integerOf(/<wp:posOffset>\s*(-?\d+)/.exec(position)?.[1]),
    percent: integerOf(new RegExp(`<wp14:pctPos${axis}Offset>\\s*(-?\\d+)`).exec(position)?.[1]),
  }
}

/** From the top margin, of a drawing that is aligned, or put at a percentage, against the page or its margins. */
export function verticalOffset(anchor: AnchorMeta, section: SectionSettings): number | undefined {
  if (!isPageArea(anchor.relV) || (anchor.pctV === undefined && anchor.alignV === undefined)) return undefined
  const pageHeight = section.pageHeight * EMU_PER_TWIP
  const top = section.marginTop * EMU_PER_TWIP
  const referenceHeight = anchor.relV === 'page' ? pageHeight : pageHeight - top - section.marginBottom * EMU_PER_TWIP
  const offset = offsetWithin(referenceHeight, anchor.extentYEmu ?? 0, anchor.pctV, anchor.alignV)
  return anchor.relV === 'page' ? offset - top : offset
}

function offsetWithin(reference: number, size: number, percent: number | undefined, align: string | undefined): number {
  if (percent !== undefined) return Math.round((reference * percent) / 100_000)
  if (align === 'center') return Math.round((reference - size) / 2)
  return align === 'right' || align === 'bottom' || align === 'outside' ? reference - size : 0
}
