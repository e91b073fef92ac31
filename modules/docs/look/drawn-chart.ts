// A chart as a plain picture of its numbers: bars, lines, areas, points or a pie, with title, axis and legend.

import type { PassthroughBlock } from '../../../main/docx'
import { colour, cssText, round } from './css'
import { plainFont } from './drawn-text'
import type { DocumentLook } from './paragraph-look'

type Chart = NonNullable<PassthroughBlock['chartDisplay']>
type Series = Chart['series'][number]

const SVG = 'http://www.w3.org/2000/svg'
const PALETTE = ['4472C4', 'ED7D31', 'A5A5A5', 'FFC000', '5B9BD5', '70AD47', '264478', '9E480E']
const INK = '#595959'
const RULE = '#d9d9d9'
const MARGIN = { left: 44, right: 14, bottom: 46 }
const TICKS = 7
/** Of the scale's length, between the highest value and its end. */
const HEADROOM = 0.05
/** More marks than anybody can tell apart; the rest of a larger chart is left out. */
const MAX_POINTS = 2000

export function drawnChart(chart: Chart, look: DocumentLook): HTMLElement {
  const { widthPx: width = 576, heightPx: height = 336, title } = chart
  const svg = make('svg', { viewBox: `0 0 ${width} ${height}`, width, height, class: 'chart' })
  const top = title ? 36 : 14
  if (title) svg.append(text(title, width / 2, 22, { 'font-size': 16 }))
  const box = {
    x: MARGIN.left,
    y: top,
    width: Math.max(10, width - MARGIN.left - MARGIN.right),
    height: Math.max(10, height - top - MARGIN.bottom),
  }
  if (chart.kind === 'pie') drawPie(svg, chart, box)
  else drawAxes(svg, chart, box)
  drawLegend(svg, chart, width, height - 12)
  const frame = document.createElement('div')
  frame.className = 'chart-frame'
  frame.style.cssText = cssText(plainFont(look))
  frame.append(svg)
  return frame
}

interface Box {
  x: number
  y: number
  width: number
  height: number
}

function colourOf(chart: Chart, { color }: Partial<Series>, index: number): string {
  const palette = chart.palette?.length ? chart.palette : PALETTE
  return colour(color) ?? colour(palette[index % palette.length]) ?? INK
}

function drawPie(svg: SVGElement, chart: Chart, { x, y, width, height }: Box): void {
  const [series] = chart.series
  if (!series) return
  const values = series.values.slice(0, MAX_POINTS).map(value => Math.max(0, value ?? 0))
  const total = values.reduce((sum, value) => sum + value, 0) || 1
  const radius = Math.min(width, height) / 2
  const [cx, cy] = [x + width / 2, y + height / 2]
  const at = (share: number): string =>
    `${round(cx + radius * Math.sin(2 * Math.PI * share))} ${round(cy - radius * Math.cos(2 * Math.PI * share))}`
  let share = 0
  values.forEach((value, index) => {
    // A whole circle has no arc of its own.
    const next = Math.min(share + value / total, share + 0.9999)
    const fill = colour(series.pointColors?.[index] ?? undefined) ?? colourOf(chart, {}, index)
    const d = `M${cx} ${cy}L${at(share)}A${radius} ${radius} 0 ${next - share > 0.5 ? 1 : 0} 1 ${at(next)}Z`
    svg.append(make('path', { d, fill, stroke: '#ffffff' }))
    share = next
  })
}

function drawAxes(svg: SVGElement, chart: Chart, box: Box): void {
  const { series, kind, grouping, horizontal } = chart
  const count = Math.min(MAX_POINTS, Math.max(1, chart.categories.length, ...series.map(one => one.values.length)))
  const isStacked = grouping !== undefined
  const totals = Array.from({ length: count }, (_, index) => series.reduce((sum, one) => sum + Math.abs(one.values[index] ?? 0), 0))
  const shown = series.map(one =>
    one.values
      .slice(0, count)
      .map((value, index) => (grouping === 'percentStacked' ? (100 * (value ?? 0)) / (totals[index] || 1) : (value ?? 0))),
  )
  const all = isStacked ? Array.from({ length: count }, (_, index) => shown.reduce((sum, one) => sum + (one[index] ?? 0), 0)) : shown.flat()
  const { from, to, step } = scaleOf(Math.min(0, ...all), Math.max(0, ...all))
  const length = horizontal ? box.width : box.height
  const place = (value: number): number => ((value - from) / (to - from)) * length

  for (let tick = from; tick <= to + step / 2; tick += step) {
    const at = place(tick)
    const label = String(round(tick))
    if (horizontal) {
      svg.append(
        make('path', { d: `M${box.x + at} ${box.y}v${box.height}`, stroke: RULE }),
        text(label, box.x + at, box.y + box.height + 14),
      )
    } else {
      const y = box.y + box.height - at
      svg.append(make('path', { d: `M${box.x} ${y}h${box.width}`, stroke: RULE }), text(label, box.x - 6, y + 4, { 'text-anchor': 'end' }))
    }
  }

  const slot = (horizontal ? box.height : box.width) / count
  const labelEvery = Math.ceil(count / 12)
  chart.categories.slice(0, count).forEach((category, index) => {
    if (index % labelEvery > 0) return
    const middle = slot * (index + 0.5)
    svg.append(
      horizontal
        ? text(category, box.x - 6, box.y + middle + 4, { 'text-anchor': 'end' })
        : text(category, box.x + middle, box.y + box.height + 14),
    )
  })

  const isBar = kind === 'bar' || kind === 'other'
  const stacked = Array.from({ length: count }, () => 0)
  shown.forEach((values, at) => {
    const paint = colourOf(chart, series[at]!, at)
    if (isBar) {
      const width = (slot * 0.7) / (isStacked ? 1 : shown.length)
      values.forEach((value, index) => {
        const start = isStacked ? stacked[index]! : 0
        if (isStacked) stacked[index] = start + value
        const [low, high] = [place(Math.min(start, start + value)), place(Math.max(start, start + value))]
        const side = slot * (index + 0.15) + (isStacked ? 0 : width * at)
        const fill = colour(series[at]!.pointColors?.[index] ?? undefined) ?? paint
        svg.append(
          horizontal
            ? make('rect', { x: box.x + low, y: box.y + side, width: high - low, height: width, fill })
            : make('rect', { x: box.x + side, y: box.y + box.height - high, width, height: high - low, fill }),
        )
      })
      return
    }
    const points = values.map((value, index) => {
      const sum = isStacked ? (stacked[index] = stacked[index]! + value) : value
      return [round(box.x + slot * (index + 0.5)), round(box.y + box.height - place(sum))] as const
    })
    const line = points.map(point => point.join(' ')).join('L')
    const ground = box.y + box.height - place(0)
    if (kind === 'area')
      svg.append(make('path', { d: `M${points[0]?.[0] ?? 0} ${ground}L${line}V${ground}Z`, fill: paint, 'fill-opacity': 0.7 }))
    else if (kind === 'line' || series[at]!.line)
      svg.append(make('path', { d: `M${line}`, fill: 'none', stroke: paint, 'stroke-width': 2 }))
    if (chart.markers || kind === 'scatter' || kind === 'bubble') {
      svg.append(...points.map(([cx, cy]) => make('circle', { cx, cy, r: kind === 'bubble' ? 8 : 3, fill: paint })))
    }
  })
}

/** Round numbers around the values. */
function scaleOf(low: number, high: number): { from: number; to: number; step: number } {
  const rough = (high - low || 1) / TICKS
  const power = 10 ** Math.floor(Math.log10(rough))
  const step = power * ([1, 2, 5, 10].find(factor => factor * power >= rough) ?? 10)
  const room = (high - low) * HEADROOM
  return { from: Math.floor((low < 0 ? low - room : low) / step) * step, to: Math.max(step, Math.ceil((high + room) / step) * step), step }
}

function drawLegend(svg: SVGElement, chart: Chart, width: number, y: number): void {
  const names = chart.kind === 'pie' ? chart.categories : chart.series.map((one, index) => one.name ?? String(index + 1))
  const shown = names.slice(0, 8)
  const slot = Math.min(140, (width - 20) / Math.max(1, shown.length))
  const start = (width - slot * shown.length) / 2
  shown.forEach((name, index) => {
    const x = start + slot * index
    const fill = colourOf(chart, chart.kind === 'pie' ? {} : chart.series[index]!, index)
    svg.append(make('rect', { x, y: y - 8, width: 8, height: 8, fill }), text(name, x + 12, y, { 'text-anchor': 'start' }))
  })
}

function make(name: string, attributes: Record<string, string | number>): SVGElement {
  const element = document.createElementNS(SVG, name) as SVGElement
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value))
  return element
}

function text(content: string, x: number, y: number, attributes: Record<string, string | number> = {}): SVGElement {
  const element = make('text', { x, y, fill: INK, 'font-size': 11, 'text-anchor': 'middle', ...attributes })
  element.textContent = content.length > 24 ? `${content.slice(0, 23)}…` : content
  return element
}
