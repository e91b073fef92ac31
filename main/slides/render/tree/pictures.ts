// Pictures, and what stands behind them.

import { present } from '../../../../common'
import type { PictureElement } from '../../../pptx/model'
import type { PictureNode } from '../channels'
import { flatCameraMirror } from '../geometry'
import { resolveEffects, resolveFill } from '../paints'
import { emuToPx } from '../placing'
import type { RenderBox } from '../placing/channels'
import { pictureClip } from './outlines'
import type { RenderContext } from './render-context'

export function buildPicture(element: PictureElement, box: RenderBox, { vp, media }: RenderContext): PictureNode {
  const { mediaRef, opacity, srcRect, softEdge = 0, fill, duotone, lum, clrChange, scene3d } = element
  const dataUrl = mediaRef ? media?.(mediaRef) : undefined
  const mirror = scene3d && flatCameraMirror(scene3d)
  return present<PictureNode>({
    id: `r_${element.id}`,
    type: 'picture',
    box: mirror
      ? { ...box, flipH: box.flipH !== mirror.flipH, flipV: box.flipV !== mirror.flipV, rotationDeg: box.rotationDeg + mirror.rotationDeg }
      : box,
    sourceId: element.id,
    dataUrl,
    clip: pictureClip(element, box),
    srcRect,
    opacity,
    softEdgePx: emuToPx(softEdge, vp.scale) || undefined,
    media: element.media?.kind,
    name: element.name,
    descr: element.descr,
    fill: fill && fill.type !== 'none' ? resolveFill(fill, vp, media) : undefined,
    duotone,
    lum,
    clrChange,
    ...resolveEffects(element, vp),
  })
}
