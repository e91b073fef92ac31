// Charts: what lies behind comes first.

import type { ChartLine, ChartMarker, DrawnChart, ChartPolyline, ChartRect, ChartWedge } from './channels'
import { markerPath } from './markers'
import { escapeXmlText } from '../../office-graphics/xml'
import { Definitions, element, fillPaint, fontList, moved, pointList, short } from '../../office-graphics/svg'

/** Letters begin so far below the upper edge of their text, in sizes. */
export const BASELINE = 0.95
/** A share of half a marker's size. */
export const MARKER_LINE = 0.35
/**
 * The width of lines that bring none of their own; an explicit 0 stays 0.
 */
export const HAIRLINE = 0.75

/** A chart alone. `prefix` differs from that of every other drawing in the page. */
export function chartSvg(chart: DrawnChart, prefix: string): string {
  const definitions = new Definitions(prefix)
  // Has to run before `definitions.markup()` is called, since drawing the content is what fills
  // the definitions.
  const content = chartMarkup(chart, definitions)
  const { w, h } = chart.box
  return element(
    'svg',
    { xmlns: 'http://www.w3.org/2000/svg', viewBox: `0 0 ${w} ${h}`, width: w, height: h },
    definitions.markup(),
    content,
  )
}

/**
 * Gives a group without the surrounding `svg`, so that drawings can be nested. Those in `over`
 * come last and share the same `definitions`. Within one drawing the order of the lists decides
 * what covers what: areas lie below bars, bars below polylines, and labels above them all.
 */
export function chartMarkup(chart: DrawnChart, definitions: Definitions): string {
  const { box, bgFill, border, plotRect } = chart
  const parts = [
    element('rect', {
      width: box.w,
      height: box.h,
      fill: bgFill ? fillPaint(bgFill, box, definitions) : 'none',
      stroke: border?.color,
      'stroke-width': border?.widthPx,
    }),
  ]
  // The rectangle starts at its own origin and is moved into place by a transform, as in
  // `rectMarkup` for rectangles with a `fill`.
  if (plotRect) {
    const { x, y, w, h, fill, borderColor, borderWidthPx } = plotRect
    const paint = fill ? fillPaint(fill, plotRect, definitions) : 'none'
    parts.push(
      element('rect', { width: w, height: h, transform: moved(x, y), fill: paint, stroke: borderColor, 'stroke-width': borderWidthPx }),
    )
  }
  // Areas and polylines are cut off at the clip rectangle, while markers and labels may reach
  // beyond it. Without a clip, or with nothing to draw, the list passes through and no definition
  // is added.
  const clipped = (lines: readonly string[]): readonly string[] => {
    if (!chart.clip || lines.length === 0) return lines
    const { x, y, w, h } = chart.clip
    const clip = definitions.add('clipPath', {}, element('rect', { x, y, width: w, height: h }))
    return [element('g', { 'clip-path': clip }, lines.join(''))]
  }
  // No call takes as many arguments as a chart may have points.
  const drawn = [
    ...chart.gridLines.map(lineMarkup),
    ...(chart.paths ?? []).map(({ d, fill, stroke, dy = 0 }) => element('path', { d, fill, stroke, transform: moved(0, dy) })),
    ...clipped(chart.areas.map(polylineMarkup)),
    ...chart.bars.map(bar => rectMarkup(bar, definitions)),
    ...(chart.wedges ?? []).map(wedgeMarkup),
    ...clipped(chart.polylines.map(polylineMarkup)),
    ...chart.axisLines.map(lineMarkup),
    ...(chart.legendBox ? [rectMarkup(chart.legendBox, definitions)] : []),
    ...chart.markers.map(markerMarkup),
    ...chart.swatches.map(swatch => rectMarkup(swatch, definitions)),
    ...chart.labels.map(({ text, x, y, fontSizePx, color, bold, italic, rotationDeg }) =>
      element(
        'text',
        {
          x,
          y: y + BASELINE * fontSizePx,
          'font-size': fontSizePx,
          'font-weight': bold && 'bold',
          'font-style': italic && 'italic',
          fill: color,
          transform: rotationDeg ? `rotate(${short(rotationDeg)} ${short(x)} ${short(y)})` : undefined,
        },
        escapeXmlText(text),
      ),
    ),
    ...(chart.over ?? []).map(drawing => chartMarkup(drawing, definitions)),
  ]
  // `white-space:pre` keeps runs of spaces and spaces at the end of a text, which SVG would
  // otherwise collapse.
  return element('g', { 'font-family': fontList(chart.fontFamily), style: 'white-space:pre' }, [...parts, ...drawn].join(''))
}

function lineMarkup({ x1, y1, x2, y2, color, widthPx = HAIRLINE, dash }: ChartLine): string {
  return element('line', { x1, y1, x2, y2, stroke: color, 'stroke-width': widthPx, 'stroke-dasharray': dash && pointList(dash) })
}

function rectMarkup({ x, y, w, h, color, fill, border, rotationDeg, flipX, flipY }: ChartRect, definitions: Definitions): string {
  const line = border && { stroke: border.color, 'stroke-width': border.widthPx }
  // With a plain color the rectangle is placed by x and y alone. Turning and mirroring take effect
  // only for rectangles with a `fill`.
  if (!fill) return element('rect', { x, y, width: w, height: h, fill: color, ...line })
  // The rectangle is drawn from 0, 0, so its own middle is at half its width and height.
  const turn = rotationDeg ? `rotate(${short(rotationDeg)} ${short(w / 2)} ${short(h / 2)})` : ''
  // Scaling by -1 throws the rectangle to the other side of the axis, and the translation brings
  // it back. With a width of 40, x = 10 becomes -10 and then 30.
  const mirror =
    flipX || flipY ? `translate(${short(flipX ? w : 0)} ${short(flipY ? h : 0)}) scale(${flipX ? -1 : 1} ${flipY ? -1 : 1})` : ''
  // SVG applies the last transform in a list first, so the rectangle is mirrored before it is
  // turned. Swapping the two would change the direction in which a mirrored rectangle leans.
  const transform = moved(x, y, `${turn} ${mirror}`.trim())
  return element('rect', { width: w, height: h, transform, fill: fillPaint(fill, { w, h }, definitions), ...line })
}

/**
 * `points` is a flat list of x and y in turn. An open line has no fill unless it brings one,
 * because SVG would otherwise fill a path with black.
 */
function polylineMarkup({ points, color, widthPx, closed, fill = 'none', smooth, dash }: ChartPolyline): string {
  const d = (smooth ? smoothPath(points) : `M${pointList(points)}`) + (closed ? 'Z' : '')
  return element('path', {
    d,
    fill,
    stroke: color,
    'stroke-width': widthPx,
    'stroke-linejoin': 'round',
    'stroke-dasharray': dash && pointList(dash),
  })
}

/**
 * One point gives only the `M` command, since there is no next point to bend towards.
 */
function smoothPath(points: readonly number[]): string {
  return `M${pointList(points.slice(0, 2))}${smoothCurves(points)
    .map(curve => `C${pointList(curve)}`)
    .join('')}`
}

/** From each point to the next, bent towards those before and after: two control points and the end. */
export function smoothCurves(points: readonly number[]): number[][] {
  // The index of the last point, not of the last number. For an empty list it is -1, and the
  // length below is then held at 0.
  const last = points.length / 2 - 1
  // Indexes beyond either end are held at the first or last point, so the end points serve as
  // their own missing neighbours.
  const at = (index: number, axis: number): number => points[2 * Math.min(Math.max(index, 0), last) + axis]!
  // Moves away from `near` by a sixth of the way between its two neighbours, which lets adjoining
  // curves meet without a kink. For the points (0,0), (6,6) and (12,0), the first curve has the
  // control points (1,1) and (4,6) and ends at (6,6).
  const control = (near: number, from: number, until: number): number[] =>
    [0, 1].map(axis => at(near, axis) + (at(until, axis) - at(from, axis)) / 6)
  return Array.from({ length: Math.max(0, last) }, (_, from) => {
    const to = from + 1
    return [...control(from, from - 1, to), ...control(to, to + 1, from), at(to, 0), at(to, 1)]
  })
}

function markerMarkup(marker: ChartMarker): string {
  const { x, y, r, color, border } = marker
  const path = markerPath(marker)
  // Markers for which `markerPath` gives nothing are circles, and only these use `border`.
  if (!path) return element('circle', { cx: x, cy: y, r, fill: color, stroke: border?.color, 'stroke-width': border?.widthPx })
  return element(
    'path',
    path.isFilled ? { d: path.d, fill: color } : { d: path.d, fill: 'none', stroke: color, 'stroke-width': r * MARKER_LINE },
  )
}

function wedgeMarkup({ cx, cy, outerR, innerR, startDeg, sweepDeg, color, border }: ChartWedge): string {
  // A full turn would end where it begins, and draw nothing.
  const sweep = Math.min(sweepDeg, 359.99)
  // Degrees count clockwise from three o'clock, as y grows downwards.
  const at = (r: number, deg: number): string =>
    pointList([cx + r * Math.cos((deg * Math.PI) / 180), cy + r * Math.sin((deg * Math.PI) / 180)])
  // Two arcs of the same radius can join two points, so the first flag asks for the longer one
  // once the sweep passes 180°. `way` is 1 for clockwise and 0 for back again.
  const arc = (r: number, deg: number, way: 0 | 1): string => `A${short(r)} ${short(r)} 0 ${sweep > 180 ? 1 : 0} ${way} ${at(r, deg)}`
  const outer = `M${at(outerR, startDeg)}${arc(outerR, startDeg + sweep, 1)}`
  // A ring segment steps inwards and follows the inner arc back to the start angle. Without an
  // inner radius the path goes to the centre instead, as in a pie, and `Z` closes the last side in
  // both cases.
  const inner = innerR > 0 ? `L${at(innerR, startDeg + sweep)}${arc(innerR, startDeg, 0)}` : `L${pointList([cx, cy])}`
  return element('path', { d: `${outer}${inner}Z`, fill: color, stroke: border?.color, 'stroke-width': border?.widthPx })
}
