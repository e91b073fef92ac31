// The legend: beside the plot, in rows above or below it, or where somebody has put it.

import type { ChartModel, ChartSeriesModel } from '../model'
import { trendLook } from './added-lines'
import type { ChartRect } from './channels'
import { addMarker, hasMarkers } from './markers'
import { markerColor, seriesColor, seriesLine } from './looks'
import { trendName } from '../words'
import type { ChartPen, Rect } from './pen'
import { most } from './ticks'

export interface LegendItem {
  text: string
  color: string
  /** Thickness of its line; without one it is a box. */
  linePx?: number
  box?: Pick<ChartRect, 'border' | 'fill'>
  /** Draws the mark of its points on the line. */
  mark?: (x: number, y: number) => void
}

export interface Legend {
  /** What it takes of the chart's sides. */
  room: { left: number; right: number; top: number; bottom: number }
  /** Beside a plot that reaches from `y` so far down. */
  draw: (plot: Pick<Rect, 'y' | 'h'>) => void
}

/** In sizes of the letters: the keys that names stand behind, the free room after them, the marks of points, and the rows. */
const SWATCH = 0.5
const LINE = 1.6
const GAP = 0.8
const MARK = 0.6
const ROW = 1.5
const BESIDE_KEY = 4
const BESIDE_PLOT = 8
/** A share of the chart's width. */
const WIDEST = 0.4

export function legendOf(model: ChartModel, pen: ChartPen, items: readonly LegendItem[] = seriesItems(model, pen)): Legend {
  const { legendPos, legendOverlay, legendLayout, legendRtl = false, legendFill, legendBorder } = model
  const room = { left: 0, right: 0, top: 0, bottom: 0 }
  if (!legendPos || items.every(({ text }) => text === '')) return { room, draw: () => undefined }
  const { pad, legend: look } = pen
  const { size } = look
  const { box } = pen.node
  const key = size * (items.some(({ linePx }) => linePx) ? LINE : SWATCH)
  const widths = new Map(items.map(item => [item, key + BESIDE_KEY + pen.width(item.text, size, look) + size * GAP]))
  const isRow = legendPos === 't' || legendPos === 'b'
  const widest = (legendLayout?.w ?? 1) * box.w - 2 * pad
  const rows = isRow ? rowsOf(items, widths, widest) : (isReversed(model) ? items.toReversed() : items).map(item => [item])
  const widthOf = (row: readonly LegendItem[]): number => row.reduce((sum, item) => sum + widths.get(item)!, 0)
  const [w, h] = [most(rows.map(widthOf)), rows.length * ROW * size]
  if (!legendOverlay) {
    if (isRow) room[legendPos === 't' ? 'top' : 'bottom'] = h + size * 0.1 + (legendPos === 't' ? BESIDE_KEY : 0)
    else room[legendPos === 'l' ? 'left' : 'right'] = Math.min(w, box.w * WIDEST) + BESIDE_PLOT
  }

  const draw = (plot: Pick<Rect, 'y' | 'h'>): void => {
    const beside = legendPos === 'tr' ? plot.y : Math.max(plot.y + (plot.h - h) / 2, pad)
    const x = isRow ? (box.w - w) / 2 : legendPos === 'l' ? pad : box.w - pad - w
    const y = legendPos === 't' ? pad : isRow ? box.h - pad - h + size * (ROW - 1.2) : beside
    const place = placed(model, pen, x, y, w, h)
    const around = { x: place.x - BESIDE_KEY, y: place.y - BESIDE_KEY, w: w + 2 * BESIDE_KEY, h: h + 2 * BESIDE_KEY }
    pen.node.legendBox = { ...around, color: '', fill: { kind: 'none' }, ...pen.look({ fill: legendFill, border: legendBorder }) }
    for (const [line, row] of rows.entries()) {
      let from = place.x + (isRow ? (w - widthOf(row)) / 2 : legendRtl ? w - widthOf(row) : 0)
      for (const item of legendRtl ? row.toReversed() : row) {
        drawItem(pen, item, { x: from, y: place.y + line * ROW * size, w: widths.get(item)! - size * GAP }, key, legendRtl)
        from += widths.get(item)!
      }
    }
  }
  return { room, draw }
}

function seriesItems(model: ChartModel, pen: ChartPen): LegendItem[] {
  const trends = model.series.flatMap(({ name, trendLines = [] }, index) => trendLines.map(line => ({ line, index, name })))
  // Trend lines are counted behind all series.
  const listed = trends.filter((_, at) => !model.unlisted?.includes(model.series.length + at))
  return [
    ...ownItems(model, pen),
    ...listed.map(({ line, index, name }) => {
      const { color, widthPx: linePx } = trendLook(model, index, line, pen)
      return { text: trendName(line, name), color, linePx }
    }),
  ]
}

/** In the order of the part, whatever is drawn first. */
function ownItems(model: ChartModel, pen: ChartPen): LegendItem[] {
  const inOrder = model.series.map((one, index) => ({ one, index, place: one.partIndex ?? index })).toSorted((a, b) => a.place - b.place)
  return inOrder.flatMap(({ one, index, place }): LegendItem | [] => {
    if (model.unlisted?.includes(place)) return []
    const text = one.name ?? ''
    const mark = hasMarkers(model, one) &&
      !one.bubbleSizes && {
        mark: (x: number, y: number) => addMarker(pen, model, index, x, y, pen.legend.size * MARK),
      }
    if (isLine(model, one)) return { text, color: seriesColor(model, index), linePx: seriesLine(one, pt => pen.px(pt)).widthPx, ...mark }
    return { text, color: markerColor(model, index), box: pen.look(one), ...mark }
  })
}

function isLine(
  { kind, radarStyle, scatterStyle = '' }: ChartModel,
  { plotKind = kind, lineHidden, fromStock }: ChartSeriesModel,
): boolean {
  if (lineHidden || fromStock) return false
  return (
    plotKind === 'line' ||
    (plotKind === 'radar' && radarStyle !== 'filled') ||
    (plotKind === 'scatter' && /^(?:line|smooth)/.test(scatterStyle))
  )
}

/** Beside series that stand on each other, or bars that lie, their names follow each other upwards, too. */
function isReversed({ kind, barDir, grouping = '', series }: ChartModel): boolean {
  const isStacked = /stacked/i.test(grouping)
  if (kind === 'bar' && barDir === 'bar') return !isStacked
  return (kind === 'bar' || kind === 'area') && isStacked && series.every(({ plotKind = kind }) => plotKind === kind)
}

function rowsOf(items: readonly LegendItem[], widths: ReadonlyMap<LegendItem, number>, widest: number): LegendItem[][] {
  const rows: LegendItem[][] = []
  let left = 0
  for (const item of items) {
    const width = widths.get(item)!
    if (rows.length === 0 || width > left) {
      rows.push([])
      left = widest
    }
    rows.at(-1)!.push(item)
    left -= width
  }
  return rows
}

/** Moved as the file says, but never out of the chart. */
function placed({ legendLayout = {} }: ChartModel, { node, pad }: ChartPen, autoX: number, autoY: number, w: number, h: number) {
  const moved = (auto: number, share: number | undefined, mode: 'edge' | 'factor' | undefined, length: number, own: number): number => {
    const wanted = share === undefined ? auto : (mode === 'edge' ? 0 : auto) + share * length
    return Math.min(Math.max(wanted, pad), Math.max(length - own - pad, pad))
  }
  const { x, xMode, y, yMode } = legendLayout
  return { x: moved(autoX, x, xMode, node.box.w, w), y: moved(autoY, y, yMode, node.box.h, h) }
}

function drawItem(
  pen: ChartPen,
  { text, color, linePx, box, mark }: LegendItem,
  { x, y, w }: Omit<Rect, 'h'>,
  key: number,
  isMirrored: boolean,
): void {
  const { size } = pen.legend
  const [keyW, keyH] = linePx ? [key, linePx] : [size * SWATCH, size * SWATCH]
  const keyX = isMirrored ? x + w - key : x
  // Points without a line are told by their mark alone.
  if (linePx || !mark)
    pen.node.swatches.push({ x: keyX + (key - keyW) / 2, y: y + size * 0.55 - keyH / 2, w: keyW, h: keyH, color, ...box })
  mark?.(keyX + key / 2, y + size * 0.55)
  if (isMirrored) pen.label(text, keyX - BESIDE_KEY, y, { ...pen.legend, align: 'right' })
  else pen.label(text, x + key + BESIDE_KEY, y, pen.legend)
}
