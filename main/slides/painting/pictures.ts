// Pictures, cut and cropped.

import type { PictureNode } from '../render/channels'
import { gapsMask } from './compound-lines'
import { adjustmentFilter, element, fillPaint, type Definitions } from '../../office-graphics/svg'
import { outlineMarkup } from './shapes'
import { strokeAttributes } from './strokes'

export function pictureMarkup(node: PictureNode, definitions: Definitions): string {
  const { box, dataUrl, clip = {}, srcRect = { l: 0, t: 0, r: 0, b: 0 }, fill, opacity, stroke } = node
  // Only positive sides cut. A negative one makes the picture smaller than its box, where nothing
  // sticks out.
  const isCut = Object.keys(clip).length > 0 || Object.values(srcRect).some(side => side > 0)
  const cut = isCut ? definitions.add('clipPath', {}, outlineMarkup(clip, box, {})) : undefined
  // The whole picture is larger than the part of it that fills the box.
  const { l, t, r, b } = srcRect
  // With `l` and `r` at 0.25, a box of 100 gives a width of 100 / 0.5 = 200 and an `x` of -50, so
  // the middle half fills the box. The lower bound prevents a division by zero when the sides
  // leave nothing.
  const [width, height] = [box.w / Math.max(1 - l - r, 0.001), box.h / Math.max(1 - t - b, 0.001)]
  const image = element('image', {
    href: dataUrl,
    x: -l * width,
    y: -t * height,
    width,
    height,
    preserveAspectRatio: 'none',
    opacity,
    filter: adjustmentFilter(node, definitions),
  })
  const gaps = gapsMask(stroke, box, definitions, attributes => outlineMarkup(clip, box, attributes), true)
  // Later parts cover earlier ones: the fill shows through clear places of the picture, and the
  // stroke lies on top, outside the clipped group, which would cut off its outer half.
  return [
    fill && outlineMarkup(clip, box, { fill: fillPaint(fill, box, definitions) }),
    dataUrl !== undefined && element('g', { 'clip-path': cut }, image),
    stroke && outlineMarkup(clip, box, { fill: 'none', ...strokeAttributes(stroke, box, definitions), mask: gaps }),
  ]
    .filter(part => part)
    .join('')
}
