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

/**
 * `overflow` is how far the content may reach beyond the box. Printers get what a filter touches as dots: there only the shadow is, and
 * what throws it is drawn again.
 */
export function withEffects(content: string, effects: Filtered, size: Size, definitions: Definitions, overflow = 0): string {
  const isDrawnAgain = definitions.isForPrint && !effects.softEdgePx && (effects.shadow !== undefined || effects.glow !== undefined)
  const filter = effectFilter(effects, size, definitions, overflow, isDrawnAgain)
  return element('g', { filter }, content) + (isDrawnAgain ? content : '')
}

function effectFilter(
  { shadow, glow, softEdgePx = 0 }: Filtered,
  { w, h }: Size,
  definitions: Definitions,
  overflow: number,
  isOutside: boolean,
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
  if (isOutside) steps.push(element('feComposite', { in2: 'SourceAlpha', operator: 'out' }))
  const area = { filterUnits: 'userSpaceOnUse', x: -reach, y: -reach, width: w + 2 * reach, height: h + 2 * reach }
  return definitions.add('filter', { ...area, 'color-interpolation-filters': 'sRGB' }, ...steps)
}
