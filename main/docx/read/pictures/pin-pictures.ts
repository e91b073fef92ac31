// Floating pictures that are anchored to the page itself get their place on it.

import { firstTag, hasTag, readAttr } from '../../../office-graphics/markup'
import { present, type AnchorMeta, type DocRun, type ImageMeta, type ImagePlacement } from '../../model'
import { drawingAnchorMeta, isPageArea, marginPlaceOf, pagePlaceOf } from './anchors'
import { isAbsolute, vmlAnchorOf, vmlStyleOf } from './vml-style'

/** Changes the pictures of the runs. */
export function pinRunImages(runs: readonly DocRun[], { section, firstPage }: ImagePlacement): void {
  if (!section) return
  for (const { image } of runs) {
    if (!image?.wrap) continue
    const anchor = runImageAnchorMeta(image.xml)
    if (!anchor) continue
    const fromMargins = marginPlaceOf(anchor, section)
    if (fromMargins) image.fromMargins = fromMargins
    const isOver = image.wrap === 'front' || image.wrap === 'behind'
    if (!firstPage || !isOver || !isPageArea(anchor.relH) || !isPageArea(anchor.relV)) continue
    const { xEmu, yEmu } = pagePlaceOf(anchor, section)
    image.pageXEmu = xEmu
    image.pageYEmu = yEmu
  }
}

/** The place of a picture in a paragraph of its own. */
export function imageMarginPlace(xml: string, { section }: ImagePlacement): Pick<ImageMeta, 'imageFromMargins'> {
  const anchor = section && runImageAnchorMeta(xml)
  return present({ imageFromMargins: anchor && marginPlaceOf(anchor, section) })
}

/** Nothing for a picture that flows with the text. */
export function runImageAnchorMeta(xml: string): AnchorMeta | undefined {
  if (hasTag(xml, 'wp:anchor')) return drawingAnchorMeta(xml)
  const style = vmlStyleOf(readAttr(firstTag(xml, 'v:shape'), 'style'))
  return isAbsolute(style) ? vmlAnchorOf(style) : undefined
}
