// Paragraphs that show one picture or one chart, and a picture of the file that is replaced by another.

import { EMU_PER_PX } from '../../../office-graphics/geometry'
import { A_NS, CHART_NS, PIC_NS, R_NS, WP_NS } from '../../../office-graphics/package'
import type { ImageWrap } from '../../model'
import {
  editFirst,
  element,
  elementsOf,
  filledElement,
  setAttrs,
  startTagOf,
  tagAt,
  withoutElements,
} from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import { applyImageWrap, type PositionOffset } from './anchor'

/** A picture's file; the rest only counts for a paragraph of its own. */
export interface SaveImage {
  mime: string
  base64: string
  widthPx: number
  heightPx: number
  /** Clockwise. */
  rotDeg?: number
  flipH?: boolean
  flipV?: boolean
  paraSpacing?: { beforeTwips?: number; afterTwips?: number; lineTwips?: number; lineRule?: string }
  align?: string
  /** From the left edge of the text. */
  indentLeftTwips?: number
  /** What follows, such as its caption, stays on its page. */
  keepNext?: boolean
  /** Given, the picture floats. */
  wrap?: ImageWrap
  posOffsetEmu?: PositionOffset
  zOrder?: number
}

/** 6 by 3.5 inches. */
const CHART_EXTENT = { cx: 5_486_400, cy: 3_200_400 }

export function pictureParagraphXml(image: SaveImage, relId: string, drawingId: number): string {
  const xml = `<w:p>${paragraphPropertiesXml(image)}<w:r>${pictureXml(image, relId, drawingId)}</w:r></w:p>`
  return image.wrap ? applyImageWrap(xml, image.wrap, image.posOffsetEmu, image.zOrder) : xml
}

/** A `w:drawing` that stands in a line. */
export function pictureXml(image: SaveImage, relId: string, drawingId: number): string {
  const extent = extentOf(image.widthPx, image.heightPx)
  const rotation = ((Math.round(image.rotDeg ?? 0) % 360) + 360) % 360
  const identity = { id: drawingId, name: `Picture ${drawingId}` }
  const placement = {
    rot: rotation ? rotation * 60_000 : undefined,
    flipH: image.flipH ? '1' : undefined,
    flipV: image.flipV ? '1' : undefined,
  }
  const picture = element(
    'pic:pic',
    { 'xmlns:pic': PIC_NS },
    element('pic:nvPicPr', {}, `${element('pic:cNvPr', identity)}<pic:cNvPicPr/>`) +
      element('pic:blipFill', {}, `${element('a:blip', { 'xmlns:r': R_NS, 'r:embed': relId })}<a:stretch><a:fillRect/></a:stretch>`) +
      element(
        'pic:spPr',
        {},
        element('a:xfrm', placement, `<a:off x="0" y="0"/>${element('a:ext', extent)}`) + '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>',
      ),
  )
  const effects = element('wp:effectExtent', effectExtent(extent, rotation))
  return `<w:drawing>${inlineXml(extent, effects, identity, PIC_NS, picture)}</w:drawing>`
}

export function chartParagraphXml(extentPx: { w: number; h: number } | undefined, relId: string, drawingId: number): string {
  const extent = extentPx ? extentOf(extentPx.w, extentPx.h) : CHART_EXTENT
  const chart = element('c:chart', { 'xmlns:c': CHART_NS, 'xmlns:r': R_NS, 'r:id': relId })
  const inline = inlineXml(extent, '', { id: drawingId, name: `Chart ${drawingId}` }, CHART_NS, chart)
  return `<w:p><w:r><w:drawing>${inline}</w:drawing></w:r></w:p>`
}

/** Points the first picture of the text at another file. What was cut to fit the old one goes: crop, offsets, its form as SVG. */
export function retargetImageBlip(xml: string, relId: string): string {
  const start = tagAt(xml, 'a:blip')
  if (start < 0) return xml
  const fillEnd = xml.slice(start).search(/<\/[\w.-]+:blipFill>/)
  const end = fillEnd < 0 ? xml.length : start + fillEnd
  const fill = editFirst(xml.slice(start, end), 'a:blip', blip => {
    const tag = startTagOf(blip)
    return setAttrs(tag, { 'r:link': null, 'r:embed': relId }) + withoutSvg(blip.slice(tag.length))
  })
  const uncropped = editFirst(fill, 'a:srcRect', () => '')
  return xml.slice(0, start) + editFirst(uncropped, 'a:fillRect', () => '<a:fillRect/>') + xml.slice(end)
}

/** The same picture in another part, where its file has another relationship. */
export function withPictureFile(xml: string, relId: string): string {
  if (tagAt(xml, 'a:blip') < 0) return editFirst(xml, 'v:imagedata', data => setAttrs(data, { 'r:id': relId }))
  // What older readers would see instead has a file of its own.
  return editFirst(withoutElements(xml, 'mc:Fallback'), 'a:blip', blip => {
    const tag = startTagOf(blip)
    return setAttrs(tag, { 'r:link': null, 'r:embed': relId }) + withoutSvg(blip.slice(tag.length))
  })
}

function withoutSvg(blipContent: string): string {
  const svg = elementsOf(blipContent, 'a:ext').find(extension => /:svgBlip[\s/>]/.test(extension))
  return (svg ? blipContent.replace(svg, () => '') : blipContent).replace(/<a:extLst>\s*<\/a:extLst>/, '')
}

function inlineXml(
  extent: { cx: number; cy: number },
  effects: string,
  identity: { id: number; name: string },
  uri: string,
  content: string,
): string {
  return element(
    'wp:inline',
    { 'xmlns:wp': WP_NS, distT: '0', distB: '0', distL: '0', distR: '0' },
    element('wp:extent', extent) +
      effects +
      element('wp:docPr', identity) +
      element('a:graphic', { 'xmlns:a': A_NS }, element('a:graphicData', { uri }, content)),
  )
}

function extentOf(widthPx: number, heightPx: number): { cx: number; cy: number } {
  return { cx: Math.max(1, Math.round(widthPx * EMU_PER_PX)), cy: Math.max(1, Math.round(heightPx * EMU_PER_PX)) }
}

/** How far the corners of a turned picture stand out of its box. */
function effectExtent({ cx, cy }: { cx: number; cy: number }, rotation: number): Record<'l' | 't' | 'r' | 'b', number> {
  const angle = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const side = Math.max(0, Math.round((cx * cos + cy * sin - cx) / 2))
  const top = Math.max(0, Math.round((cx * sin + cy * cos - cy) / 2))
  return { l: side, t: top, r: side, b: top }
}

function paragraphPropertiesXml({ align, indentLeftTwips, keepNext, paraSpacing = {} }: SaveImage): string {
  const { beforeTwips = 0, afterTwips = -1, lineTwips, lineRule } = paraSpacing
  const hasLine = Boolean(lineTwips && lineRule)
  const spacing = {
    'w:before': beforeTwips > 0 ? Math.round(beforeTwips) : undefined,
    'w:after': afterTwips >= 0 ? Math.round(afterTwips) : undefined,
    'w:line': hasLine ? Math.round(lineTwips!) : undefined,
    'w:lineRule': hasLine ? lineRule : undefined,
  }
  const spacingXml = Object.values(spacing).some(value => value !== undefined) ? element('w:spacing', spacing) : ''
  const indentXml = indentLeftTwips ? element('w:ind', { 'w:left': indentLeftTwips }) : ''
  const alignXml = align && align !== 'left' ? valued('w:jc', align) : ''
  return filledElement('w:pPr', (keepNext ? '<w:keepNext/>' : '') + spacingXml + indentXml + alignXml)
}
