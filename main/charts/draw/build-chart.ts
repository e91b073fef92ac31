// The way in: what surrounds the chart, its title, and the choice of who draws the rest.

import { present } from '../../../common'
import { emuToPx } from '../../office-graphics/geometry'
import { resolveFill, type RenderFill } from '../../office-graphics/paints'
import type { ChartKind } from '../kinds'
import type { ChartModel } from '../model'
import type { ChartLine, DrawnChart, ChartPath, ChartPolyline } from './channels'
import { buildCartesianNode } from './cartesian/cartesian'
import { buildFunnelNode } from './funnel'
import { shade } from './looks'
import { numberedSeries } from '../words'
import { ChartPen, wrapToWidth, type ChartBuilder, type ChartInput } from './pen'
import { buildPieNode } from './pie'
import { buildRadarNode } from './radar'
import { buildScatterNode } from './scatter'
import { buildArea3DNode } from './solid/areas'
import { buildBar3DNode } from './solid/columns'
import { buildSurfaceNode } from './solid/surface'
import { buildSunburstNode } from './sunburst'
import { thinned } from './thinned-model'
import { drawUserShapes } from './user-shapes'

const TITLE_LINE = 1.4
const ABOVE_TITLE = 0.3
const MANUAL_PLOTS = new Set(['line', 'area', 'bar', 'pie', 'scatter'])

const BUILDERS: Record<ChartKind, ChartBuilder> = {
  bar: buildOnAxes,
  area: buildOnAxes,
  line: buildOnAxes,
  pie: buildPieNode,
  scatter: buildScatterNode,
  radar: buildRadarNode,
  surface: buildSurfaceNode,
  funnel: buildFunnelNode,
  sunburst: buildSunburstNode,
}

/** Nothing for a chart that cannot be drawn. */
export function drawChart(input: ChartInput): DrawnChart | undefined {
  const { scale, media } = input
  const model = withNames(inPercent(input.model))
  const drawn = withTitle({ ...input, model })
  if (!drawn) return undefined
  const visible = (fill: ChartModel['bgFill']): RenderFill | undefined => {
    const resolved = resolveFill(fill, { scale }, media)
    return resolved.kind === 'none' ? undefined : resolved
  }
  const over = drawUserShapes({ ...input, model })
  return present<DrawnChart>({
    ...drawn,
    over: over.length > 0 ? over : undefined,
    plotRect: drawn.plotRect && present({ ...drawn.plotRect, fill: visible(model.plotFill) }),
    bgFill: visible(model.bgFill),
    border: model.border && { color: model.border.color, widthPx: emuToPx(model.border.widthEmu, scale) },
  })
}

/** Files tell bounds of such an axis as shares, and it is drawn from 0 to 100. */
function inPercent(model: ChartModel): ChartModel {
  const { grouping, valAxis, catAxis } = model
  if (grouping !== 'percentStacked' || !valAxis) return model
  const times = (value: number | undefined): number | undefined => (value === undefined ? undefined : value * 100)
  const { min, max, majorUnit, minorUnit } = valAxis
  const crosses = typeof catAxis?.crosses === 'number' ? catAxis.crosses * 100 : catAxis?.crosses
  return {
    ...model,
    valAxis: present({ ...valAxis, min: times(min), max: times(max), majorUnit: times(majorUnit), minorUnit: times(minorUnit) }),
    ...(crosses !== undefined && { catAxis: { ...catAxis, crosses } }),
  }
}

/** What a legend and an axis call those that have no names. Where no axis has room for an outer level of labels, it is part of them. */
function withNames(given: ChartModel): ChartModel {
  const model = ['pie', 'radar'].includes(given.kind) ? withWholeNames(given) : given
  const { kind, categories, series } = model
  const isNumbered = kind !== 'scatter' && categories.every(category => category === '')
  if (!isNumbered && series.every(({ name }) => name)) return model
  return {
    ...model,
    categories: isNumbered ? categories.map((_, index) => String(index + 1)) : categories,
    series: series.map((own, index) => (own.name ? own : { ...own, name: numberedSeries(own.partIndex ?? index) })),
  }
}

function withWholeNames({ categoryGroups = [], ...model }: ChartModel): ChartModel {
  const outer = (category: number): string => categoryGroups.findLast(({ start }) => start <= category)?.label ?? ''
  return { ...model, categories: model.categories.map((label, category) => `${outer(category)} ${label}`.trim()) }
}

function withTitle(input: ChartInput): DrawnChart | undefined {
  const { box } = input
  const model = thinned(input.model, box.w, box.h)
  const chart = { ...input, model }
  const { title, titlePt, titleBold = true, titleItalic = false, titleColor, titleOverlay, titlePlace, plotLayout } = model
  if (!title) return extruded(BUILDERS[model.kind](chart), chart)

  const pen = new ChartPen(chart)
  const size = titlePt === undefined ? 1.2 * pen.textSize : pen.px(titlePt)
  const look = { bold: titleBold, italic: titleItalic }
  const wrapped = (line: string): string[] => wrapToWidth(line, Math.max(box.w - 16, 40), text => pen.width(text, size, look))
  const lines = title.split('\n').flatMap(wrapped)
  const height = size * (TITLE_LINE * lines.length + ABOVE_TITLE)
  const isOver = titleOverlay === true || (plotLayout !== undefined && MANUAL_PLOTS.has(model.kind))
  const shrunk = isOver ? box : { ...box, h: Math.max(box.h - height, 10) }
  const drawn = extruded(BUILDERS[model.kind]({ ...chart, box: shrunk }), chart)
  if (!drawn) return undefined

  const node = { ...(isOver ? drawn : movedDown(drawn, height)), box }
  const color = titleColor ?? model.textColor ?? (model.hasStylePart ? '#333333' : '#000000')
  for (const [line, text] of lines.entries()) {
    const x = titlePlace ? titlePlace.x * box.w : Math.max((box.w - pen.width(text, size, look)) / 2, 4)
    const y = (titlePlace ? titlePlace.y * box.h : size * ABOVE_TITLE) + size * TITLE_LINE * line
    pen.label(text, x, y, { size, color, ...look })
  }
  return { ...node, labels: [...node.labels, ...pen.node.labels] }
}

function buildOnAxes(chart: ChartInput): DrawnChart | undefined {
  const { kind, barDir, bar3D, area3D, series } = chart.model
  const isPure = series.every(({ plotKind = kind }) => plotKind === kind)
  const solid =
    (kind === 'bar' && barDir !== 'bar' && bar3D && isPure && buildBar3DNode(chart)) ||
    (kind === 'area' && area3D && isPure && buildArea3DNode(chart))
  return solid || buildCartesianNode(chart)
}

/** Makes blocks of bars, where the chart has depth but no angles of view. */
function extruded(node: DrawnChart | undefined, { model }: ChartInput): DrawnChart | undefined {
  if (!node || !model.pseudo3D || node.bars.length === 0) return node
  const faces = node.bars.flatMap(({ x, y, w, h, color }): ChartPath[] => {
    const d = Math.min(Math.max(Math.min(w, h) * 0.35, 3), 14)
    return [
      { d: closedPath([x, y, x + w, y, x + w + d, y - d, x + d, y - d]), fill: shade(color, 1.18) },
      { d: closedPath([x + w, y, x + w + d, y - d, x + w + d, y + h - d, x + w, y + h]), fill: shade(color, 0.78) },
    ]
  })
  return { ...node, paths: [...faces, ...(node.paths ?? [])] }
}

function closedPath(points: readonly number[]): string {
  const corners = points.flatMap((x, at) => (at % 2 === 0 ? [`${at === 0 ? 'M' : 'L'} ${x} ${points[at + 1]!}`] : []))
  return `${corners.join(' ')} Z`
}

function movedDown(node: DrawnChart, dy: number): DrawnChart {
  const line = (moved: ChartLine): ChartLine => ({ ...moved, y1: moved.y1 + dy, y2: moved.y2 + dy })
  const down = <Part extends { y: number }>(part: Part): Part => ({ ...part, y: part.y + dy })
  const allDown = (part: ChartPolyline): ChartPolyline => ({
    ...part,
    points: part.points.map((value, at) => (at % 2 === 1 ? value + dy : value)),
  })
  const { wedges, paths, plotRect, legendBox, clip } = node
  return {
    ...node,
    gridLines: node.gridLines.map(line),
    axisLines: node.axisLines.map(line),
    labels: node.labels.map(down),
    bars: node.bars.map(down),
    markers: node.markers.map(down),
    swatches: node.swatches.map(down),
    areas: node.areas.map(allDown),
    polylines: node.polylines.map(allDown),
    ...(wedges && { wedges: wedges.map(wedge => ({ ...wedge, cy: wedge.cy + dy })) }),
    ...(paths && { paths: paths.map(path => ({ ...path, dy: (path.dy ?? 0) + dy })) }),
    ...(plotRect && { plotRect: down(plotRect) }),
    ...(legendBox && { legendBox: down(legendBox) }),
    ...(clip && { clip: down(clip) }),
  }
}
