// Floating pictures of the first page that are anchored to the page itself get their place on it.

import { firstTag, hasTag, readAttr } from '../../../office-graphics/markup'
import { type AnchorMeta, type DocRun, type ImagePlacement } from '../../model'
import { drawingAnchorMeta, isPageArea, pagePlaceOf } from './anchors'
import { isAbsolute, vmlAnchorOf, vmlStyleOf } from './vml-style'

/** Changes the pictures of the runs. */
export function pinRunImages(runs: readonly DocRun[], { section, firstPage }: ImagePlacement): void {
  if (!firstPage || !section) return
  for (const { image } of runs) {
    if (image?.wrap !== 'front' && image?.wrap !== 'behind') continue
    const anchor = runImageAnchorMeta(image.xml)
    if (!anchor || !isPageArea(anchor.relH) || !isPageArea(anchor.relV)) continue
    const { xEmu, yEmu } = pagePlaceOf(anchor, section)
    image.pageXEmu = xEmu
    image.pageYEmu = yEmu
  }
}

/** Nothing for a picture that flows with the text. */
export function runImageAnchorMeta(xml: string): AnchorMeta | undefined {
  if (hasTag(xml, 'wp:anchor')) return drawingAnchorMeta(xml)
  const style = vmlStyleOf(readAttr(firstTag(xml, 'v:shape'), 'style'))
  return isAbsolute(style) ? vmlAnchorOf(style) : undefined
}
