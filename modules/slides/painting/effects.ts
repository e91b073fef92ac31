// Shadows, glows and soft edges, as filters over what they belong to.

import type { RenderEffects } from '../../../main/slides/render/paints/channels'
import type { Definitions } from './definitions'
import type { Size } from './fills'
import { element } from './markup'

/** A blur fades out over twice its deviation. */
const DEVIATION = 0.5
/** Outlines and letters may stand outside the box. */
const ROOM = 50

export interface Filtered extends Pick<RenderEffects, 'shadow' | 'glow'> {
  softEdgePx?: number
}

/** `overflow` is how far the content may reach beyond the box. */
export function effectFilter(
  { shadow, glow, softEdgePx = 0 }: Filtered,
  { w, h }: Size,
  definitions: Definitions,
  overflow = 0,
): string | undefined {
  const steps: string[] = []
  let reach = ROOM + overflow
  if (softEdgePx > 0) {
    steps.push(
      element('feMorphology', { in: 'SourceAlpha', operator: 'erode', radius: softEdgePx * DEVIATION }),
      element('feGaussianBlur', { stdDeviation: softEdgePx * DEVIATION, result: 'soft' }),
      element('feComposite', { in: 'SourceGraphic', in2: 'soft', operator: 'in' }),
    )
  }
  if (glow) {
    steps.push(element('feDropShadow', { dx: 0, dy: 0, stdDeviation: glow.blurPx * DEVIATION, 'flood-color': glow.color }))
    reach += glow.blurPx
  }
  if (shadow && !shadow.inner) {
    const { offsetX, offsetY, blurPx, color, distPx } = shadow
    steps.push(element('feDropShadow', { dx: offsetX, dy: offsetY, stdDeviation: blurPx * DEVIATION, 'flood-color': color }))
    reach += distPx + blurPx
  }
  if (steps.length === 0) return undefined
  const area = { filterUnits: 'userSpaceOnUse', x: -reach, y: -reach, width: w + 2 * reach, height: h + 2 * reach }
  return definitions.add('filter', { ...area, 'color-interpolation-filters': 'sRGB' }, ...steps)
}
