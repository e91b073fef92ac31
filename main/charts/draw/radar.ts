// A spoke for each category, and a closed line for each series.

import type { DrawnChart } from './channels'
import { showsLabels } from './cartesian/frame'
import { addMarker, besidePoint, hasMarkers } from './markers'
import { DEFAULT_GRID, majorGridColor, seriesColor, seriesLine } from './looks'
import { legendOf } from './legend'
import { fmtNum, labelAt, labelsOf } from './numbers'
import { ChartPen, type ChartInput } from './pen'
import { ppTicks, shareOf } from './ticks'
import { ValueTable } from './value-table'

/**
 * Height of a number in sizes of its letters. It limits the ticks: a radius of 120 at size 10
 * allows 120 / 12 = 10 intervals.
 */
const LINE = 1.2
/** Beyond this, a text beside the circle starts or ends at its spoke instead of being centred on it. */
const ASIDE = 0.3
/** Between the circle and the categories, in sizes of their letters: the highest number stands there. */
const BESIDE = 0.9

export function buildRadarNode(chart: ChartInput): DrawnChart | undefined {
  const { model, box } = chart
  const { valAxis, catAxis, categories, series, radarStyle } = model
  // Each series is drawn from its own values, so the range is taken without the grouping.
  const values = new ValueTable({ ...model, grouping: undefined })
  // A series longer than the categories adds spokes without a name. Below three spokes the lines
  // would enclose nothing, so there is no chart.
  const spokes = Math.max(categories.length, ...series.map(own => own.values.length))
  if (spokes < 3 || !values.hasAny) return undefined

  const pen = new ChartPen(chart)
  const { node, labelSize: size } = pen
  const pad = Math.max(6, Math.min(box.w, box.h) * 0.03)
  const legend = legendOf(model, pen)
  const { left, right, top, bottom } = legend.room
  const beside = size * BESIDE
  // Taken off on both sides, so the circle stays in the middle of the room that the legend leaves.
  const names = pen.widest(categories, size) + beside
  const [w, h] = [box.w - 2 * pad - left - right - 2 * names, box.h - 2 * pad - top - bottom - 2 * (size + beside)]
  const radius = Math.max(Math.min(w, h) / 2, 5)
  // The numbers stand below each other.
  const range = ppTicks({ ...values.axisRange(valAxis), isLegacy: true, maxIntervals: Math.max(2, Math.floor(radius / (size * LINE))) })
  const cx = pad + names + w / 2 + left
  const cy = pad + size + beside + h / 2 + top
  // Spoke 0 points up and the others follow clockwise: of 4 spokes, the second is at 0 degrees, to
  // the right.
  const onSpoke = (spoke: number, r: number): [number, number] => {
    const angle = ((-90 + (spoke / spokes) * 360) * Math.PI) / 180
    return [cx + r * Math.cos(angle), cy + r * Math.sin(angle)]
  }
  const radiusOf = (value: number): number => radius * shareOf(value, range)
  const around = Array.from({ length: spokes }, (_, spoke) => spoke)

  const gridColor = majorGridColor(valAxis, model) ?? DEFAULT_GRID
  // The first tick gets a number below, but no ring.
  for (const tick of range.ticks.slice(1)) {
    node.polylines.push({ points: around.flatMap(spoke => onSpoke(spoke, radiusOf(tick))), color: gridColor, widthPx: 1, closed: true })
  }
  for (const spoke of around) {
    const [x2, y2] = onSpoke(spoke, radius)
    node.gridLines.push({ x1: cx, y1: cy, x2, y2, color: gridColor })
  }
  for (const tick of showsLabels(valAxis) ? range.ticks : []) {
    const text = fmtNum(tick)
    pen.label(text, cx - 4 - pen.width(text, size), cy - radiusOf(tick) - size * 0.55, { size: size * 0.9, color: pen.labelColor })
  }
  for (const [spoke, text] of showsLabels(catAxis) ? categories.entries() : []) {
    const [x, y] = onSpoke(spoke, radius + beside)
    // The direction as cosine and sine, between -1 and 1, so that `ASIDE` can judge it whatever
    // the radius.
    const [right, down] = [(x - cx) / (radius + beside), (y - cy) / (radius + beside)]
    const align = right > ASIDE ? 'left' : right < -ASIDE ? 'right' : 'center'
    // Names above the circle end at the point, those below start there, and those at the sides are
    // centred on it.
    const above = down > ASIDE ? 0 : down < -ASIDE ? size : size * 0.55
    pen.label(text, x, y - above, { size, color: catAxis?.labelColor ?? pen.labelColor, align })
  }

  for (const [index, one] of series.entries()) {
    const { values: own, lineHidden } = one
    const color = seriesColor(model, index)
    const { dataLabelPt, dataLabelColor, dataLabelBold: bold, dataLabelFill: fill } = labelsOf(model, index)
    const labelSize = dataLabelPt === undefined ? size * 0.9 : pen.px(dataLabelPt)
    // Missing values are left out, so the line runs straight from one neighbour to the next.
    const points = own.flatMap((value, spoke) => (value === null ? [] : [onSpoke(spoke, radiusOf(value))]))
    // It takes three points to enclose a surface; the filled style draws it even where the line is
    // hidden.
    if (points.length > 2 && (!lineHidden || radarStyle === 'filled')) {
      const fill = radarStyle === 'filled' ? { fill: color } : {}
      node.polylines.push({ points: points.flat(), color, ...seriesLine(one, pt => pen.px(pt)), closed: true, ...fill })
    }
    for (const [x, y] of hasMarkers(model, one) ? points : []) addMarker(pen, model, index, x, y)
    // Goes over the values again, as `points` has lost the places of the missing ones and the
    // label needs the index.
    for (const [spoke, value] of own.entries()) {
      if (value === null) continue
      const look = { size: labelSize, color: dataLabelColor ?? model.textColor ?? '#404040', bold, fill }
      const { x, y, align } = besidePoint('t', onSpoke(spoke, radiusOf(value)), 0, labelSize)
      pen.label(labelAt(model, index, spoke), x, y, { ...look, align })
    }
  }
  legend.draw({ y: cy - radius, h: 2 * radius })
  return node
}
