// Lines that are made of two or three: gaps are cut out of one that is as wide as all of them.

import type { RenderStroke } from '../render/paints/channels'
import { element, type Attributes, type Definitions, type Size } from '../../office-graphics/svg'

/**
 * The `mask` of a stroke, where it needs one. `draw` draws its path. Only closed paths have an inside: on others, a thick and a thin
 * line are drawn as two alike.
 */
export function gapsMask(
  stroke: RenderStroke | undefined,
  { w, h }: Size,
  definitions: Definitions,
  draw: (attributes: Attributes) => string,
  isClosed = false,
): string | undefined {
  if (!stroke?.compound) return undefined
  const { compound, widthPx, join = 'round' } = stroke
  const line = (color: string, share: number, fill = 'none'): string =>
    draw({ fill, stroke: color, 'stroke-width': share * widthPx, 'stroke-linejoin': join })
  const gaps = (): string => {
    if (compound === 'tri') return line('#000', 2 / 3) + line('#FFF', 1 / 3)
    if (compound === 'dbl' || !isClosed) return line('#000', 1 / 3)
    // The gap lies on one side of the path: inside of it below a thick line, else outside.
    if (compound === 'thinThick') return line('#000', 0.6) + line('#FFF', 0.2, '#FFF')
    return element('g', { 'clip-path': definitions.add('clipPath', {}, draw({})) }, line('#000', 0.6)) + line('#FFF', 0.2)
  }
  // Tails of callouts reach beyond their box.
  const reach = w + h + widthPx
  const area = { x: -reach, y: -reach, width: w + 2 * reach, height: h + 2 * reach }
  return definitions.add('mask', { ...area, maskUnits: 'userSpaceOnUse' }, element('rect', { ...area, fill: '#FFF' }), gaps())
}
