// The picture of a run.

import { findChild, serializeXNode, type XNode } from '../../../office-graphics/xml'
import { firstTag, firstTagAttr, hasTag, rawAttr, readAttr } from '../../../office-graphics/markup'
import { present, type RunImage } from '../../model'
import { positionOf } from './anchors'
import { withDrawablePictures } from './media'
import { imageMeta } from './picture-meta'
import { vmlCrop, vmlImageMeta, vmlSizePx } from './vml-picture'
import { isAbsolute, vmlStyleOf } from './vml-style'

/** Nothing when the run has no picture, or one that the map does not hold. */
export function runPictureOf(run: XNode, mediaByRid: ReadonlyMap<string, string>): RunImage | undefined {
  // A run without alternate content gets an empty node for `choice`, so the loop below looks in it
  // and finds nothing.
  const choices = findChild(run, 'mc:AlternateContent')
  const choice = findChild(choices ?? {}, 'mc:Choice') ?? {}
  // The kind of element counts before its place: a `w:drawing` inside the choice is tried before a
  // `w:pict` directly in the run. A reader that returns nothing does not end the search.
  for (const [name, pictureOf] of READERS) {
    for (const host of [run, choice]) {
      const node = findChild(host, name)
      const picture = node && pictureOf(serializeXNode(node), mediaByRid)
      // What other readers see instead goes with it.
      if (picture) return host === choice ? { ...picture, xml: serializeXNode(choices!) } : picture
    }
  }
  return undefined
}

/**
 * The order is the order of preference in `runPictureOf`.
 */
const READERS = [
  ['w:drawing', drawingPicture],
  ['w:pict', vmlPicture],
  ['w:object', vmlPicture],
] as const

/** With any of these it is more than one picture. */
export const MORE_THAN_PICTURE = ['w:txbxContent', 'wps:wsp', 'wpg:wgp', 'wpc:wpc', 'lc:lockedCanvas', 'v:group']

/**
 * The search covers the whole text of the element, so a picture nested beside a text box or in a
 * group is refused as well.
 */
function isPictureAlone(xml: string): boolean {
  return !MORE_THAN_PICTURE.some(name => hasTag(xml, name))
}

/** A picture that text does not flow around. */
function vmlLeavesTextFlow(xml: string): boolean {
  // A missing `w10:wrap`, or one without a type, counts as `none`.
  return (rawAttr(firstTag(xml, 'w10:wrap'), 'type') ?? 'none') === 'none'
}

function drawingPicture(xml: string, mediaByRid: ReadonlyMap<string, string>): RunImage | undefined {
  // The changed text serves only to find the blip. The size, the place and the `xml` that is kept
  // come from the text as it was passed in.
  const blip = firstTag(withDrawablePictures(xml), 'a:blip')
  const dataUrl = mediaByRid.get(readAttr(blip, 'r:embed') ?? readAttr(blip, 'r:link') ?? '')
  if (!dataUrl || !isPictureAlone(xml)) return undefined
  const meta = imageMeta(xml)
  const vertical = positionOf(xml, 'V')
  // Only an anchored drawing gets a `wrap`. Without one, `pinRunImages` and `separatePictures`
  // pass the picture over, so one in the line keeps its place.
  return present<RunImage>({
    dataUrl,
    xml,
    widthPx: meta.imageWidthPx,
    heightPx: meta.imageHeightPx,
    border: meta.imageBorder,
    crop: meta.imageCrop,
    ...(hasTag(xml, 'wp:anchor') && {
      wrap: meta.imageWrap,
      offsetXEmu: meta.imageOffsetXEmu,
      offsetYEmu: meta.imageOffsetYEmu,
      wrapDistTopEmu: meta.imageWrapDistTopEmu,
      wrapDistBottomEmu: meta.imageWrapDistBottomEmu,
      wrapDistLeftEmu: meta.imageWrapDistLeftEmu,
      wrapDistRightEmu: meta.imageWrapDistRightEmu,
      noOverlap: meta.imageNoOverlap,
      lineCenterV: (vertical.relativeFrom === 'line' && vertical.align === 'center') || undefined,
    }),
  })
}

function vmlPicture(xml: string, mediaByRid: ReadonlyMap<string, string>): RunImage | undefined {
  const dataUrl = mediaByRid.get(firstTagAttr(xml, 'v:imagedata', 'r:id') ?? '')
  if (!dataUrl || !isPictureAlone(xml)) return undefined
  const style = vmlStyleOf(readAttr(firstTag(xml, 'v:shape'), 'style'))
  // The wrap and the offsets are taken only when the shape is absolute and text does not flow
  // around it. Otherwise `meta` is empty and the picture counts as one in the line. Since
  // `vmlAnchorMeta` gives `front` or `behind` only, `separatePictures` does not move pictures read
  // here.
  const meta = isAbsolute(style) && vmlLeavesTextFlow(xml) ? vmlImageMeta(xml) : {}
  return present<RunImage>({
    dataUrl,
    xml,
    ...vmlSizePx(xml),
    wrap: meta.imageWrap,
    offsetXEmu: meta.imageOffsetXEmu,
    offsetYEmu: meta.imageOffsetYEmu,
    crop: vmlCrop(xml),
  })
}
