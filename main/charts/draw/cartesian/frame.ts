// The axes of a chart and the plot between them.

import type { ChartAxisModel, ChartModel } from '../../model'
import type { ChartLine } from '../channels'
import type { Legend } from '../legend'
import { dashArray, majorGridColor, minorGridColor } from '../looks'
import { fmtDataLabel } from '../numbers'
import { wrapToWidth, type ChartPen, type Rect } from '../pen'
import { drawPlotRect } from '../plot-rect'
import { drawLabel, fitLabels, reachBefore, type FittedLabels } from './axis-labels'
import { drawDataTable, tableRoom } from './data-table'
import type { Scale } from './scales'

/**
 * x lies and y stands upright whatever they show: with isSideways the values are on x and the
 * categories on y, otherwise the other way round. Positions on a scale are shares of the plot, 0
 * at its left or lower edge and 1 at the opposite one.
 */
export interface Axes {
  x: Scale
  y: Scale
  /** The scale of other values, on the other side of the plot. */
  second?: Scale
  /** Values run to the right. */
  isSideways?: boolean
}

/** What somebody else decides about the plot. */
export interface PlotWishes {
  /** What labels behind the bars leave of its width. */
  widthWithin?: (width: number) => number
}

/**
 * 'start' is the left or lower edge of the plot, 'end' the right or upper one, and 'inside' is
 * beside an axis line that crosses the plot, where labels take no room outside.
 */
type Side = 'start' | 'end' | 'inside'

interface PlacedAxis {
  scale: Scale
  isUpright: boolean
  /** Where it stands on the other axis. */
  at: number
  /** The side of the plot, where its labels are; those inside are beside their axis. */
  side: Side
  /**
   * Labels and outer ticks go to the right of an upright axis or above a lying one; otherwise to
   * the left or below.
   */
  isAbove: boolean
  title: AxisTitle | undefined
  /** The labels of an axis that lies. */
  labels?: FittedLabels
}

interface AxisTitle {
  text: string
  look: { size: number; color: string; bold?: boolean; italic?: boolean }
  /** Not turned. */
  isLevel: boolean
  /**
   * Shares of the whole chart for a title placed by hand. Its room is still reserved unless it
   * lies over the plot.
   */
  place: ChartAxisModel['titlePlace']
  /** Between the edge and the labels, 0 for a title that lies over the plot. */
  room: number
}

const LINE = 1.2
/** Between the labels of an upright axis and the plot, in sizes of the labels. */
const GAP = 0.95
const NO_LABELS = 6
/** A share of the chart's width, for the names of bars. */
const WIDEST_NAMES = 0.35
const EDGE = 1e-6
/** A share of the room between two marks: wider texts are turned. */
const TURNED_FROM = 1.3
const THINNEST_GRID = 0.75
/** A share of the chart's width, for the first of the turned texts. */
const MOST_INDENT = 0.1
/** In sizes of the labels. */
const TICK = 0.35
const MINOR_TICK = 0.2
/** The outer level of labels, in sizes of the labels. */
const GROUPS = 1.6

/** Draws the axes, and answers the plot between them. */
export function drawFrame(model: ChartModel, pen: ChartPen, legend: Legend, axes: Axes, wishes: PlotWishes = {}): Rect {
  const { x, y, second, isSideways = false } = axes
  const placedX = placed(pen, x, y, false)
  const placedY = placed(pen, y, x, true)
  // layout() takes the entry at index 1 for the category axis, so the value axis must come first,
  // whichever of the two lies.
  const [first, crossing] = isSideways ? [placedX, placedY] : [placedY, placedX]
  // The second value axis takes the edge that the first one leaves free: with the first at 0 it
  // stands at 1, with the first at 0.8 it stands at 0.
  const opposite: Partial<PlacedAxis> = first.at > 0.5 ? { at: 0, side: 'start', isAbove: false } : { at: 1, side: 'end', isAbove: true }
  // Position and side from placed() are replaced by the opposite edge, so tickLblLow or
  // tickLblHigh of the second scale have no effect here; its title and direction stay.
  const beside = second && { ...placed(pen, second, isSideways ? y : x, !isSideways), ...opposite }
  const { plot, all } = layout(model, pen, legend, [first, crossing, ...(beside ? [beside] : [])], wishes)
  const [values, categories, others] = all as [PlacedAxis, PlacedAxis, PlacedAxis?]

  drawPlotRect(model, pen, plot)
  drawGrid(model, pen, plot, values)
  drawGrid(model, pen, plot, categories)
  drawAxis(pen, plot, values)
  if (others) drawAxis(pen, plot, others)
  drawAxis(pen, plot, categories)
  for (const axis of all) drawTitle(pen, plot, legend, axis)
  if (showsLabels(categories.scale.axis)) drawCategoryGroups(model, pen, plot, categories)
  if (!isSideways) {
    // The table starts below the names, or right at the plot if they are hidden. labels is set
    // because the category axis lies whenever the chart is not sideways.
    const names = hasRoom(categories.scale.axis) ? categories.labels!.height : 0
    drawDataTable(model, pen, plot, plot.y + plot.h + names, categories.scale)
  }
  return plot
}

/** Hidden labels take no room; those that cannot be drawn do. */
function hasRoom(axis: ChartAxisModel | undefined): boolean {
  return !axis?.hidden && !axis?.tickLblHidden
}

export function showsLabels(axis: ChartAxisModel | undefined): boolean {
  return hasRoom(axis) && !axis?.tickLblGarbage
}

function placed(pen: ChartPen, scale: Scale, other: Scale, isUpright: boolean): PlacedAxis {
  const { axis, look } = scale
  const at = other.crossedAt
  const isReversed = other.axis?.reversed === true
  const beside: Side = at <= EDGE ? 'start' : at >= 1 - EDGE ? 'end' : 'inside'
  // Low and high are ends of the other scale, so a reversed one swaps the sides: low gives 'start'
  // normally and 'end' when reversed, high the opposite. Without either, labels follow the axis
  // line.
  const side: Side = axis?.tickLblLow || axis?.tickLblHigh ? (isReversed === (axis.tickLblLow === true) ? 'end' : 'start') : beside
  const text = titleOf(axis)
  const {
    titleSizePt,
    titleBold: bold = true,
    titleItalic: italic,
    titleColor: color = look.color,
    titleOverlay,
    titlePlace: place,
  } = axis ?? {}
  const size = titleSizePt === undefined ? look.size : pen.px(titleSizePt)
  const width = text ? pen.width(text, size, { bold, italic }) : 0
  const isLevel = !isUpright || (axis?.titleIsLevel === true && width <= pen.node.box.w * WIDEST_NAMES)
  // A level title beside an upright axis needs its width, any other just one line, plus half a
  // label size as a gap: at size 10 for both, a turned title takes 12 + 5 = 17 pixels.
  const room = (isUpright && isLevel ? width : size * LINE) + look.size * 0.5
  return {
    scale,
    isUpright,
    at,
    side,
    isAbove: side === 'end' || (side === 'inside' && isReversed),
    title: text ? { text, look: { size, color, bold, italic }, isLevel, place, room: titleOverlay ? 0 : room } : undefined,
  }
}

/** With what its labels count in. */
function titleOf({ title = '', unit, unitLabel }: ChartAxisModel = {}): string {
  const counted = unitLabel === '' ? `× ${fmtDataLabel(unit!, '#,##0')}` : (unitLabel ?? '')
  return `${title} ${counted}`.trim()
}

/**
 * Settles widths before heights, because the height of lying labels depends on how much width a
 * mark gets. A plot set by hand replaces the rectangle worked out here, yet the labels are still
 * fitted to its width.
 */
function layout(
  model: ChartModel,
  pen: ChartPen,
  { room: legend }: Legend,
  axes: readonly PlacedAxis[],
  { widthWithin }: PlotWishes,
): { plot: Rect; all: PlacedAxis[] } {
  const { plotLayout: manual, categoryGroups, pseudo3D } = model
  const { box } = pen.node
  const { pad, labelSize } = pen
  const table = axes[1]!.isUpright ? { height: 0, names: 0 } : tableRoom(model, pen)
  // Adds up what titles and labels need on one side. An axis inside the plot counts with its title
  // at 'start' but without its labels.
  const taken = (list: readonly PlacedAxis[], side: Side, extent: (axis: PlacedAxis) => number): number =>
    list.reduce((sum, axis) => sum + (titleSide(axis) === side ? (axis.title?.room ?? 0) : 0) + (axis.side === side ? extent(axis) : 0), 0)
  const uprights = axes.filter(({ isUpright }) => isUpright)
  // The outer level belongs to the category axis alone, recognised by its scale because
  // withLabels() copies the axis objects.
  const groupsOf = (scale: Scale): number => (categoryGroups && scale === axes[1]!.scale ? scale.look.size * GROUPS : 0)
  const widthOf = ({ scale }: PlacedAxis): number =>
    hasRoom(scale.axis) ? widestOf(pen, scale) + scale.look.size * GAP + groupsOf(scale) : 0
  const left = pad + legend.left + Math.max(taken(uprights, 'start', widthOf), NO_LABELS, table.names)
  const beyond = axes.filter(({ isUpright }) => !isUpright).map(({ scale }) => beyondEnd(pen, scale))
  // A label centred on the end of a lying axis may run into the padding, hence width - pad: with
  // an overhang of 20 pixels and a pad of 8, 12 more are kept free.
  const right = pad + legend.right + Math.max(taken(uprights, 'end', widthOf), labelSize * 0.7, ...beyond.map(width => width - pad))
  const free = Math.max(box.w - left - right, 10)
  const w = manual ? Math.max(manual.w * box.w, 10) : Math.max(widthWithin?.(free) ?? free, 10)

  // Fits the labels of a lying axis to a given plot width. It runs twice, as the indent found with
  // the first fit narrows the plot.
  const withLabels = (axis: PlacedAxis, width: number): PlacedAxis => {
    if (axis.isUpright) return axis
    const { marks, axis: model, look } = axis.scale
    // Marks are taken as evenly spaced, so the first two tell the room for one; the absolute value
    // serves scales whose shares fall. Shares 0.1 and 0.3 on 500 pixels give 100.
    const slot = marks.length > 1 ? Math.abs(marks[1]!.share - marks[0]!.share) * width : width
    const texts = marks.map(({ text }) => text)
    // With a plot set by hand, the height between it and the chart's edge is handed to the
    // fitting: y 0.1 and h 0.7 in a chart 400 high leave 80 pixels below.
    const free = manual && (axis.side === 'end' ? manual.y : 1 - manual.y - manual.h) * box.h
    const labels = fitLabels(texts, model, look.size, pen, slot, free)
    const fitsInside = labels.angleDeg === 0 && !categoryGroups && !pseudo3D
    // Labels stay inside the plot only while they are level and there is neither an outer level
    // nor depth; otherwise they move to the lower edge, where heightOf then counts them.
    return { ...axis, labels, ...(axis.side === 'inside' && !fitsInside && { side: 'start', isAbove: false }) }
  }
  const reaching = manual ? [] : axes.map(axis => indentFor(pen, withLabels(axis, w), left, w))
  const indent = Math.min(Math.max(0, ...reaching), box.w * MOST_INDENT)
  const all = axes.map(axis => withLabels(axis, w - indent))
  const lying = all.filter(({ isUpright }) => !isUpright)
  const heightOf = ({ scale, labels }: PlacedAxis): number =>
    (hasRoom(scale.axis) ? labels!.height + groupsOf(scale) : 0) + (scale === axes[1]!.scale ? table.height : 0)
  // Half of a label reaches beyond the end of its axis.
  const least = uprights.some(({ scale }) => hasRoom(scale.axis)) ? labelSize * 0.6 : 0
  const top = pad + legend.top + Math.max(taken(lying, 'end', heightOf), least)
  const bottom = pad + legend.bottom + Math.max(taken(lying, 'start', heightOf), least)
  const h = Math.max(manual ? manual.h * box.h : box.h - top - bottom, 10)
  return { plot: manual ? { x: manual.x * box.w, y: manual.y * box.h, w, h } : { x: left + indent, y: top, w: w - indent, h }, all }
}

/** Half of the text at the end of an axis that lies, as far as it is not turned for want of room. */
function beyondEnd(pen: ChartPen, { axis, marks, look }: Scale): number {
  const last = hasRoom(axis) ? marks.find(({ share }) => share > 1 - EDGE) : undefined
  // In a chart 600 wide with 6 marks the text counts up to 130 pixels, so at most 65 are reserved.
  return last ? Math.min(pen.width(last.text, look.size, look), (pen.node.box.w / marks.length) * TURNED_FROM) / 2 : 0
}

/** By how much the plot begins later, so that the first turned texts do not reach beyond the chart's edge. */
function indentFor(pen: ChartPen, { scale, labels, isAbove }: PlacedAxis, left: number, width: number): number {
  if (!labels || !hasRoom(scale.axis)) return 0
  return scale.marks.reduce((most, { share }, index) => {
    // Skipped labels are not drawn and need no room; a mark at share 1 would divide by zero below.
    if (index % labels.skip > 0 || share >= 1) return most
    const lack = reachBefore(pen, labels, index, scale.look.size, isAbove) - left - share * width
    // Moving the plot's left edge by d also narrows it by d, so a mark moves by just d * (1 -
    // share). A text that lacks 18 pixels at share 0.1 therefore needs an indent of 20.
    return Math.max(most, Math.ceil(lack / (1 - share)))
  }, 0)
}

function titleSide({ side }: PlacedAxis): Side {
  return side === 'end' ? 'end' : 'start'
}

/**
 * drawAxis() and drawCategoryGroups() use the same measure as layout(), so what they draw matches
 * the room that was reserved.
 */
function widestOf(pen: ChartPen, { marks, look }: Scale): number {
  const texts = marks.map(({ text }) => text)
  return Math.min(pen.widest(texts, look.size, look), pen.node.box.w * WIDEST_NAMES)
}

function drawGrid(model: ChartModel, pen: ChartPen, plot: Rect, { scale, isUpright }: PlacedAxis): void {
  const { axis } = scale
  const width = (emu: number | undefined) => (emu === undefined ? {} : { widthPx: Math.max(pen.emuPx(emu), THINNEST_GRID) })
  const lines = (shares: readonly number[], color: string | undefined, look: Partial<ChartLine>): void => {
    if (!color) return
    for (const share of shares) {
      const [x, y] = [plot.x + plot.w * share, plot.y + plot.h * (1 - share)]
      const place = isUpright ? { x1: plot.x, y1: y, x2: plot.x + plot.w, y2: y } : { x1: x, y1: plot.y, x2: x, y2: plot.y + plot.h }
      pen.node.gridLines.push({ ...place, color, ...look })
    }
  }
  lines(scale.minorLines, minorGridColor(axis, model), width(axis?.minorGridWidthEmu))
  const major = width(axis?.gridWidthEmu)
  const dash = axis?.gridDash && { dash: dashArray(axis.gridDashVal, major.widthPx ?? 1) }
  lines(scale.lines, majorGridColor(axis, model), { ...major, ...dash })
}

/** Draws the line of an axis, and what is written beside it. */
function drawAxis(pen: ChartPen, plot: Rect, placedAxis: PlacedAxis): void {
  const { scale, isUpright, at, side, isAbove, labels } = placedAxis
  const { axis, marks, look } = scale
  const [right, bottom] = [plot.x + plot.w, plot.y + plot.h]
  const [lineX, lineY] = [plot.x + plot.w * at, plot.y + plot.h * (1 - at)]
  if (!axis?.hidden && !axis?.lineHidden) {
    if (isUpright) pen.axisLine(lineX, plot.y, lineX, bottom, axis?.lineColor)
    else pen.axisLine(plot.x, lineY, right, lineY, axis?.lineColor)
  }
  drawTicks(pen, plot, placedAxis)
  if (!showsLabels(axis)) return
  const edge = <Value>(start: Value, end: Value, inside: Value): Value => ({ start, end, inside })[side]
  if (!isUpright) {
    const y = edge(bottom, plot.y, lineY)
    for (let index = 0; index < marks.length; index += labels!.skip) {
      drawLabel(pen, labels!, index, { x: plot.x + plot.w * marks[index]!.share, y, isAbove }, look)
    }
    return
  }
  const x = edge(plot.x, right, lineX) + (isAbove ? 1 : -1) * look.size * GAP
  const slot = marks.length > 1 ? Math.abs(marks[1]!.share - marks[0]!.share) * plot.h : plot.h
  // A label needs 1.1 times its size in height: at size 10 with marks 4 pixels apart, one in three
  // is written. A larger skip from the axis wins.
  const skip = Math.max(axis?.tickLblSkip ?? 1, Math.ceil((look.size * 1.1) / slot))
  const widest = widestOf(pen, scale)
  for (let index = 0; index < marks.length; index += skip) {
    const { share, text } = marks[index]!
    // The spare pixel keeps the widest text from breaking over a rounding difference. Lines beyond
    // the height are cut, but one remains: a slot of 30 at size 10 allows 2.
    const lines = wrapToWidth(text, widest + 1, part => pen.width(part, look.size, look)).slice(
      0,
      Math.max(1, Math.floor((slot * skip) / look.size / LINE)),
    )
    // Centres the block on its mark: one line starts 0.55 sizes above it, and a further line
    // raises the start by 0.6, so two lines of size 10 start 11.5 pixels above.
    const top = plot.y + plot.h * (1 - share) - look.size * (0.55 + (LINE * (lines.length - 1)) / 2)
    for (const [line, part] of lines.entries())
      pen.label(part, x, top + line * LINE * look.size, { ...look, align: isAbove ? 'left' : 'right' })
  }
}

/** Where its categories end, or its values stand. */
function drawTicks(pen: ChartPen, plot: Rect, { scale, isUpright, at, isAbove }: PlacedAxis): void {
  const { axis, lines, minorLines, look } = scale
  if (axis?.hidden || axis?.lineHidden) return
  const outwards = isAbove ? 1 : -1
  const draw = (shares: readonly number[], kind: 'in' | 'out' | 'cross' | 'none', length: number): void => {
    // Offsets from the axis line, positive to the right or upwards. Length 3.5 on a left axis
    // gives 0 to -3.5 for 'out', 3.5 to 0 for 'in' and 3.5 to -3.5 for 'cross'.
    const [from, to] = [kind === 'out' ? 0 : -length * outwards, kind === 'in' ? 0 : length * outwards]
    for (const share of kind === 'none' ? [] : shares) {
      const [x, y] = [plot.x + plot.w * (isUpright ? at : share), plot.y + plot.h * (1 - (isUpright ? share : at))]
      if (isUpright) pen.axisLine(x + from, y, x + to, y, axis?.lineColor)
      else pen.axisLine(x, y - from, x, y - to, axis?.lineColor)
    }
  }
  // The lower end gets a tick even if the scale has no line there; the Set keeps it from being
  // drawn twice.
  draw([...new Set([0, ...lines])], axis?.ticks ?? 'out', look.size * TICK)
  draw(minorLines, axis?.minorTicks ?? 'none', look.size * MINOR_TICK)
}

function drawTitle(pen: ChartPen, plot: Rect, { room: legend }: Legend, { title, isUpright, ...axis }: PlacedAxis): void {
  if (!title) return
  const { text, look, isLevel, place } = title
  const { pad, node } = pen
  const isAtStart = titleSide({ ...axis, title, isUpright }) === 'start'
  // The place is the upper left corner of the text as seen, but a turned text begins elsewhere:
  // reading upwards it starts at the bottom, so its length is added to y; reading downwards its
  // height extends to the left, so x moves by a line.
  if (place) {
    const [x, y] = [place.x * node.box.w, place.y * node.box.h]
    if (isLevel) pen.label(text, x, y, look)
    else if (isAtStart) pen.label(text, x, y + pen.width(text, look.size, look), { ...look, rotationDeg: -90 })
    else pen.label(text, x + look.size * LINE, y, { ...look, rotationDeg: 90 })
  } else if (isUpright && isLevel) {
    const [x, align] = isAtStart ? ([pad + legend.left, 'left'] as const) : ([node.box.w - pad - legend.right, 'right'] as const)
    pen.label(text, x, plot.y + plot.h / 2 - look.size / 2, { ...look, align })
  } else if (isUpright) {
    const [middle, half] = [plot.y + plot.h / 2, pen.width(text, look.size, look) / 2]
    if (isAtStart) pen.label(text, pad + legend.left, middle + half, { ...look, rotationDeg: -90 })
    else pen.label(text, node.box.w - pad - legend.right, middle - half, { ...look, rotationDeg: 90 })
  } else {
    const y = isAtStart ? node.box.h - pad - legend.bottom - look.size * LINE : pad + legend.top
    pen.label(text, plot.x + plot.w / 2, y, { ...look, align: 'center' })
  }
}

/** The outer level of labels, with a line between neighbours. */
function drawCategoryGroups({ categoryGroups = [], categories }: ChartModel, pen: ChartPen, plot: Rect, axis: PlacedAxis): void {
  const { scale, isUpright, labels } = axis
  const { size, color } = scale.look
  // Takes boundaries between categories, from 0 to their count: with 12 categories boundary 3 is
  // at 0.25, or at 0.75 when reversed.
  const shareOf = (category: number): number => (scale.axis?.reversed ? categories.length - category : category) / categories.length
  // Must match widthOf and heightOf in layout(), so that the outer level falls into the strip
  // reserved beyond the inner labels.
  const inner = isUpright ? widestOf(pen, scale) + size * GAP : labels!.height
  const [x, y] = [plot.x - inner - size * GROUPS, plot.y + plot.h + inner + size * GROUPS]
  const lineColor = scale.axis?.lineColor ?? '#888888'
  for (const [index, { label, start }] of categoryGroups.entries()) {
    // A group reaches to the start of the next one and the last to the end of the categories, so
    // the list has to be in order of start.
    const [from, to] = [shareOf(start), shareOf(categoryGroups[index + 1]?.start ?? categories.length)]
    const middle = (from + to) / 2
    if (isUpright) {
      const top = (share: number): number => plot.y + plot.h * (1 - share)
      pen.label(label, x, top(middle) + pen.width(label, size) / 2, { size, color, rotationDeg: -90 })
      if (start > 0) pen.axisLine(x, top(from), plot.x, top(from), lineColor, 1)
    } else {
      const left = (share: number): number => plot.x + plot.w * share
      pen.label(label, left(middle), y - size * 1.15, { size, color, align: 'center' })
      if (start > 0) pen.axisLine(left(from), plot.y + plot.h, left(from), y, lineColor, 1)
    }
  }
}
