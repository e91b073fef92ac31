// How a picture of an older drawing (VML) is shown: its place and size stand in the style of its shape.

import { firstTag, intAttr, rawAttr, readAttr } from '../../../office-graphics/markup'
import { present, type ImageCrop, type ImageMeta } from '../../model'
import { positive } from '../formats/property-values'
import { H_ALIGNS, V_ALIGNS, isPageArea } from './anchors'
import { cropOf, paragraphAlignOf } from './picture-meta'
import { sizePx } from './units'
import { isAbsolute, vmlLengthEmu, vmlStyleOf, type VmlStyle } from './vml-style'

/**
 * An inch has 1440 twips and 96 pixels.
 */
const TWIPS_PER_PX = 15

/**
 * The wrap, the offsets and the alignment on the page are added only for an absolute shape; size
 * and crop are read for every shape.
 */
export function vmlImageMeta(xml: string): ImageMeta {
  const style = vmlStyleOf(readAttr(firstTag(xml, 'v:shape'), 'style'))
  return present<ImageMeta>({
    imageWidthPx: sizePx(vmlLengthEmu(style, 'width')),
    imageHeightPx: sizePx(vmlLengthEmu(style, 'height')),
    imageAlign: paragraphAlignOf(xml),
    ...(isAbsolute(style) && vmlAnchorMeta(style)),
    imageCrop: vmlCrop(xml),
  })
}

/** The size of an older drawing; an embedded object may say it in twips instead. */
export function vmlSizePx(xml: string): { widthPx?: number; heightPx?: number } {
  const style = vmlStyleOf(readAttr(firstTag(xml, 'v:shape'), 'style'))
  const object = firstTag(xml, 'w:object')
  // `w:dxaOrig="4320"` gives 4320 / 15 = 288 pixels. A missing attribute counts as 0, and fewer
  // than 8 twips round to 0 too.
  const original = (name: string): number | undefined => positive(Math.round((intAttr(object, name) ?? 0) / TWIPS_PER_PX))
  // Each side falls back on its own. That happens for a width that is missing, zero, without a
  // unit or too small to fill a pixel.
  return {
    widthPx: sizePx(vmlLengthEmu(style, 'width')) ?? original('w:dxaOrig'),
    heightPx: sizePx(vmlLengthEmu(style, 'height')) ?? original('w:dyaOrig'),
  }
}

/** Values with an "f" count 65,536ths. */
export function vmlCrop(xml: string): ImageCrop | undefined {
  const image = firstTag(xml, 'v:imagedata')
  const side = (name: string): number => {
    // `16384f` gives 16384 / 65536 = 0.25, the same as a plain `0.25`. Text that does not match as
    // a whole, such as `25%`, crops nothing on that side.
    const written = /^([+-]?(?:\d+\.?\d*|\.\d+))(f?)$/.exec(rawAttr(image, name)?.trim() ?? '')
    return written ? Number(written[1]) / (written[2] ? 65_536 : 1) : 0
  }
  return cropOf(side('cropleft'), side('croptop'), side('cropright'), side('cropbottom'))
}

function vmlAnchorMeta(style: VmlStyle): ImageMeta {
  // An alignment is passed on only when both axes refer to the page area and both have a known
  // value. If one of them fails, neither is set and the offsets alone tell the place.
  const isOnPage = ['horizontal', 'vertical'].every(axis => isPageArea(style.get(`mso-position-${axis}-relative`)))
  const posH = H_ALIGNS.find(align => align === style.get('mso-position-horizontal'))
  const posV = V_ALIGNS.find(align => align === style.get('mso-position-vertical'))
  // The sign of `z-index` is tested as text, so a shape without a `z-index` lies in front.
  return {
    imageWrap: style.get('z-index')?.startsWith('-') ? 'behind' : 'front',
    imageOffsetXEmu: vmlLengthEmu(style, 'margin-left'),
    imageOffsetYEmu: vmlLengthEmu(style, 'margin-top'),
    ...(isOnPage && posH && posV && { imagePosH: posH, imagePosV: posV }),
  }
}
