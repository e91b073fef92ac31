// Outlines, and the ends of connectors.

import type { RenderLine } from '../render/channels'
import type { RenderArrowEnd, RenderStroke } from '../render/paints/channels'
import { gapsMask } from './compound-lines'
import { element, linearPaint, pointList, short, type Attributes, type Definitions, type Size } from '../../office-graphics/svg'

export function strokeAttributes(stroke: RenderStroke | undefined, size: Size, definitions: Definitions): Attributes {
  if (!stroke) return {}
  const { color, widthPx, dash, cap, join, gradient } = stroke
  // A gradient needs an area to run over. A level or upright line has none, so it falls back to
  // the plain colour. `butt` and `miter` are left out as they are the defaults of SVG, but a
  // missing join means round.
  return {
    stroke: gradient && size.w > 0 && size.h > 0 ? linearPaint(gradient, size, definitions) : color,
    'stroke-width': widthPx,
    'stroke-dasharray': dash && pointList(dash),
    'stroke-linecap': cap === 'butt' ? undefined : cap,
    'stroke-linejoin': join === 'miter' ? undefined : (join ?? 'round'),
  }
}

type Point = readonly [x: number, y: number]

/** Closed heads hide the end of the line, which would stick out at their tips. */
const HIDING = new Set(['triangle', 'stealth'])

export function linePaths(
  { points, bezier, headEnd, tailEnd }: RenderLine,
  stroke: RenderStroke,
  attributes: Attributes,
  size: Size,
  definitions: Definitions,
): string {
  // Points lie flat as x, y, x, y, and negative positions count from the end: in `[0, 0, 100, 0]`,
  // `point(-1)` is 100, 0.
  const point = (at: number): Point => [points.at(2 * at)!, points.at(2 * at + 1)!]
  const [first, last] = [point(0), point(-1)]
  // A curve leaves its ends towards the points that bend it.
  const [second, beforeLast] = bezier
    ? [[bezier[0]!, bezier[1]!] as const, [bezier.at(-4)!, bezier.at(-3)!] as const]
    : [point(1), point(-2)]
  // Only the two ends move; the points between them, or those that bend the curve, stay.
  const [start, end] = [shortened(first, second, headEnd), shortened(last, beforeLast, tailEnd)]
  const d = bezier
    ? `M${pointList(start)}C${pointList([...bezier.slice(0, -2), ...end])}`
    : `M${pointList([...start, ...points.slice(2, -2), ...end])}`
  const mask = gapsMask(stroke, size, definitions, gap => element('path', { d, ...gap }))
  // The heads get the ends before shortening, so their tips stand where the line was meant to end,
  // with the neighbouring points only for the direction.
  const ends = { points: [...first, ...second, ...beforeLast, ...last], headEnd, tailEnd }
  return element('path', { d, fill: 'none', ...attributes, mask }) + arrowHeads(ends, stroke)
}

/** They may stand so far before the ends of their line. */
export function arrowHeads({ points, headEnd, tailEnd }: RenderLine, stroke: RenderStroke, aheadPx = 0): string {
  const along = Array.from({ length: points.length / 2 }, (_, at): Point => [points[2 * at]!, points[2 * at + 1]!])
  const headAt = (way: readonly Point[], end: RenderArrowEnd | undefined): string => {
    const tip = way[0]!
    // Skips points that coincide with the tip, as they give no direction. If all do, the tip
    // stands for its own neighbour, the length becomes 1 instead of 0, and the head points to the
    // right.
    const next = way.find(([x, y]) => x !== tip[0] || y !== tip[1]) ?? tip
    const length = Math.hypot(tip[0] - next[0], tip[1] - next[1]) || 1
    // Moves the tip on along the line: from 0, 0 to 100, 0 with 3 ahead, it stands at 103, 0.
    const [x, y] = [0, 1].map(axis => tip[axis]! + ((tip[axis]! - next[axis]!) / length) * aheadPx) as [number, number]
    return arrowHead([x, y], next, end, stroke)
  }
  // The tail is the head of the same way walked backwards.
  return headAt(along, headEnd) + headAt(along.toReversed(), tailEnd)
}

function shortened(tip: Point, next: Point, end: RenderArrowEnd | undefined): Point {
  if (!end || !HIDING.has(end.type)) return tip
  const length = Math.hypot(next[0] - tip[0], next[1] - tip[1])
  // Half a head is taken off: with a head of 10 on a stretch of 100 the share is 0.05, so the line
  // begins 5 in. The limit of 1 keeps it from passing the next point.
  const share = length === 0 ? 0 : Math.min(end.lengthPx / 2 / length, 1)
  return [tip[0] + (next[0] - tip[0]) * share, tip[1] + (next[1] - tip[1]) * share]
}

/** Heads are drawn with their tip at the origin, pointing to the right. */
function arrowHead(tip: Point, next: Point, end: RenderArrowEnd | undefined, { color, widthPx }: RenderStroke): string {
  if (!end || end.type === 'none') return ''
  const { type, lengthPx: l, widthPx: w } = end
  // Measured from the neighbour to the tip. As y grows downwards, a tip right below its neighbour
  // gives 90 degrees, which turns the head to point down.
  const angle = (Math.atan2(tip[1] - next[1], tip[0] - next[0]) * 180) / Math.PI
  const transform = `translate(${pointList(tip)}) rotate(${short(angle)})`
  if (type === 'arrow')
    return element('path', { d: `M${-l} ${-w / 2}L0 0L${-l} ${w / 2}`, fill: 'none', stroke: color, 'stroke-width': widthPx, transform })
  // Centred on the end of the line, as is the diamond, while the other heads lie wholly behind
  // their tip.
  if (type === 'oval') return element('ellipse', { rx: l / 2, ry: w / 2, fill: color, transform })
  const d =
    type === 'diamond'
      ? `M${-l / 2} 0L0 ${-w / 2}L${l / 2} 0L0 ${w / 2}Z`
      : `M0 0L${-l} ${-w / 2}${type === 'stealth' ? `L${-0.6 * l} 0` : ''}L${-l} ${w / 2}Z`
  return element('path', { d, fill: color, transform })
}
