// Shadows, glows and soft edges, as filters over what they belong to, and reflections below it.

import type { RenderEffects, RenderReflection, RenderShadow } from '../render/paints/channels'
import { element, short, type Definitions, type Size } from '../../office-graphics/svg'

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
  const { shadow, glow, softEdgePx } = effects
  const isInside = softEdgePx || shadow?.inner
  const isDrawnAgain = definitions.isForPrint && !isInside && (shadow !== undefined || glow !== undefined)
  const filter = effectFilter(effects, size, definitions, overflow, isDrawnAgain)
  return element('g', { filter }, content) + (isDrawnAgain ? content : '')
}

/** Puts a fading picture of the content on its head, below the area that it fills. `overflow` is how far it may reach beyond the sides. */
export function withReflection(
  content: string,
  reflection: RenderReflection | undefined,
  { w, h, x = 0, y = 0 }: Size & { x?: number; y?: number },
  definitions: Definitions,
  overflow = 0,
): string {
  if (!reflection) return content
  const { blurPx, startAlpha, endPos, distPx } = reflection
  const bottom = y + h
  const top = bottom + distPx
  const area = { x: x - ROOM - overflow, y: top, width: w + 2 * (ROOM + overflow), height: endPos * h }
  const fade = definitions.add(
    'linearGradient',
    { x1: 0, y1: top, x2: 0, y2: top + area.height, gradientUnits: 'userSpaceOnUse' },
    element('stop', { 'stop-color': '#FFFFFF', 'stop-opacity': startAlpha }),
    element('stop', { offset: 1, 'stop-color': '#FFFFFF', 'stop-opacity': 0 }),
  )
  const mask = definitions.add('mask', { ...area, maskUnits: 'userSpaceOnUse' }, element('rect', { ...area, fill: fade }))
  const filter = blurPx > 0 ? definitions.add('filter', {}, element('feGaussianBlur', { stdDeviation: blurPx * DEVIATION })) : undefined
  const id = definitions.newId()
  const mirrored = element('use', { href: `#${id}`, transform: `translate(0 ${short(top + bottom)}) scale(1 -1)`, filter })
  return element('g', { mask, 'pointer-events': 'none' }, mirrored) + element('g', { id }, content)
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
      element('feComposite', { in: 'SourceGraphic', in2: 'soft', operator: 'in', result: 'softened' }),
    )
  }
  if (shadow?.inner) steps.push(...innerShadow(shadow, softEdgePx > 0 ? 'softened' : 'SourceGraphic'))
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

/** Falls on the content from the side that the shadow's direction names, as if from the edge of a hole. */
function innerShadow({ offsetX, offsetY, blurPx, color }: RenderShadow, content: string): string[] {
  return [
    element('feGaussianBlur', { in: 'SourceAlpha', stdDeviation: blurPx * DEVIATION }),
    element('feOffset', { dx: -offsetX, dy: -offsetY, result: 'hole' }),
    element('feFlood', { 'flood-color': color }),
    element('feComposite', { in2: 'hole', operator: 'out' }),
    element('feComposite', { in2: content, operator: 'atop' }),
  ]
}
