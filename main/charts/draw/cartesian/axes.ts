// The grid, the axes and everything that is written at them.

import type { ChartModel } from '../../model'
import { drawAxisTitles } from '../axis-titles'
import type { ChartLine } from '../channels'
import { dashArray, majorGridColor, minorGridColor } from '../looks'
import type { ChartPen } from '../pen'
import { drawPlotRect } from '../plot-rect'
import { MOST_TICKS } from '../ticks'
import { drawCategoryLabel } from './category-labels'
import { showsLabels, type CartesianLayout } from './layout'

/**
 * In px. Only a width that the axis states is held to this: one that comes to 0.3 px is drawn with
 * 0.75, and one left out sets no widthPx.
 */
const THINNEST_GRID = 0.75
/**
 * A named minor unit is used while the range holds at most this many. From 0 to 100, a unit of 0.5
 * gives 200 and stands; 0.4 gives 250 and is replaced by a share of the major step.
 */
const MOST_OF_A_UNIT = 200
const MINOR_PARTS = 5
/**
 * From line to line, in sizes of the text. It has to equal LINE in category-labels.ts, which sets
 * the lines that drawCategoryLabels makes room for.
 */
const LINE = 1.2

/**
 * With a depth, the wall behind lies half of it to the right and all of it up, and both grids and
 * the value labels follow that shift. The early return comes after grids, lines and titles, so an
 * axis without labels loses just its category labels and their groups.
 */
export function drawAxes(model: ChartModel, pen: ChartPen, layout: CartesianLayout): void {
  const { plot, depth } = layout
  drawPlotRect(model, pen, { ...plot, x: plot.x + depth / 2, y: plot.y - depth })
  drawValueGrid(model, pen, layout)
  drawAxisLines(model, pen, layout)
  drawTitles(pen, layout)
  drawCategoryGrid(model, pen, layout)
  if (!showsLabels(model.catAxis)) return
  drawCategoryLabels(model, pen, layout)
  drawCategoryGroups(model, pen, layout)
}

type GridLook = Pick<ChartLine, 'color' | 'widthPx' | 'dash'>

/**
 * A look is undefined where its grid has no colour, and callers test that before they draw. The
 * dash is scaled by the major width, or by 1 where none is stated.
 */
function gridLooks(model: ChartModel, which: 'valAxis' | 'catAxis', pen: ChartPen): { major?: GridLook; minor?: GridLook } {
  const axis = model[which]
  const [major, minor] = [majorGridColor(axis, model), minorGridColor(axis, model)]
  const width = (emu: number | undefined) => (emu === undefined ? {} : { widthPx: Math.max(pen.emuPx(emu), THINNEST_GRID) })
  const majorWidth = width(axis?.gridWidthEmu)
  return {
    major: major
      ? { color: major, ...majorWidth, ...(axis?.gridDash && { dash: dashArray(axis.gridDashVal, majorWidth.widthPx ?? 1) }) }
      : undefined,
    minor: minor ? { color: minor, ...width(axis?.minorGridWidthEmu) } : undefined,
  }
}

function drawValueGrid(model: ChartModel, pen: ChartPen, { plot, depth, first, yOf }: CartesianLayout): void {
  const { valAxis } = model
  const { range, texts, size, color } = first
  const { major, minor } = gridLooks(model, 'valAxis', pen)
  // The left edge of the wall behind; the value labels end a gap before it.
  const x1 = plot.x + depth / 2
  const line = (value: number, look: GridLook): void => {
    const y = yOf(value) - depth
    pen.node.gridLines.push({ x1, y1: y, x2: x1 + plot.w, y2: y, ...look })
  }
  // Minor lines go into the list before the major ones.
  if (minor) for (const value of minorTicks(range.min, range.max, range.step, valAxis?.minorUnit)) line(value, minor)
  const gap = valAxis?.hidden || valAxis?.tickLblHidden ? 6 : pen.labelSize * 0.95
  // Texts belong to ticks by index, so both lists must keep the same order and length. Grid lines
  // come before the test for labels and stay when those are hidden. A label is raised by 0.55 of
  // its size to stand about centred on its line.
  for (const [index, tick] of range.ticks.entries()) {
    if (major) line(tick, major)
    if (!showsLabels(valAxis)) continue
    pen.label(texts[index]!, x1 - gap, yOf(tick) - depth - size * 0.55, { size, color, bold: valAxis?.labelBold, align: 'right' })
  }
}

/** Between the major ones. Files may name a unit that would give thousands of millions. */
function minorTicks(min: number, max: number, major: number, unit: number | undefined): number[] {
  // Zero, negative or absent units fall back to a fifth of the major step. From 0 to 100 with a
  // major step of 20 that is 4.
  const step = unit && unit > 0 && (max - min) / unit <= MOST_OF_A_UNIT ? unit : major / MINOR_PARTS
  // The small subtraction keeps the upper end out: 100 / 4 gives 24 places, not 25.
  const count = Math.floor((max - min) / step - 1e-6)
  // Written as a negation so that NaN, which fails every comparison, also ends here.
  if (!(count <= MOST_TICKS)) return []
  return Array.from({ length: Math.max(count, 0) }, (_, at) => (at + 1) * step).flatMap(above => {
    // Places on a major line are dropped. Rounding can leave a remainder just below the major step
    // instead of 0, as 0.6 % 0.2 gives 0.19999999999999996, so the distance is taken to both
    // sides.
    const beside = above % major
    return Math.min(beside, major - beside) < step * 1e-3 ? [] : [min + above]
  })
}

/**
 * The category line runs at zero, not at the lower edge, so values below zero hang under it. It
 * and the second axis stand in front, without the shift by depth that the first value axis gets.
 */
function drawAxisLines({ valAxis, valAxis2 }: ChartModel, pen: ChartPen, { plot, depth, second, yOf, zeroY }: CartesianLayout): void {
  const right = plot.x + plot.w
  pen.axisLine(plot.x, zeroY, right, zeroY)
  const x = plot.x + depth / 2
  if (!valAxis?.hidden) pen.axisLine(x, plot.y - depth, x, plot.y - depth + plot.h)
  if (!second) return
  pen.axisLine(right, plot.y, right, plot.y + plot.h, valAxis2?.lineColor)
  // The second argument of yOf asks for the second scale; without it these ticks would be placed
  // by the first.
  for (const [index, tick] of second.range.ticks.entries()) {
    pen.label(second.texts[index]!, right + 6, yOf(tick, true) - second.size * 0.55, { size: second.size, color: second.color })
  }
}

function drawTitles(pen: ChartPen, { plot, first, second, categoryTitle, legend }: CartesianLayout): void {
  const { box } = pen.node
  const middle = plot.y + plot.h / 2
  if (second?.title) {
    const { text, ...look } = second.title
    // Turned by 90 degrees, the text runs down from its start, so it begins half its width above
    // the middle. In a plot from 40 to 240 a text 60 wide starts at 110.
    pen.label(text, box.w - pen.pad, middle - pen.width(text, look.size, look) / 2, { ...look, rotationDeg: 90 })
  }
  drawAxisTitles(pen, { left: first.title, lower: categoryTitle }, plot, legend.below)
}

function drawCategoryGrid(model: ChartModel, pen: ChartPen, { plot, depth, slot }: CartesianLayout): void {
  const { major, minor } = gridLooks(model, 'catAxis', pen)
  // Rounded because the division may miss the whole number by a little, which would lose the line
  // at the right edge.
  const count = Math.round(plot.w / slot)
  const [y1, y2] = [plot.y - depth, plot.y - depth + plot.h]
  // A skip below 1 is raised to 1, or the loop would not move on. With 6 categories and a skip of
  // 2 it visits 0, 2, 4 and 6: major lines at 2, 4 and 6, minor ones half a slot after 0, 2 and 4.
  for (let at = 0; at <= count && (major || minor); at += Math.max(model.catAxis?.tickMarkSkip ?? 1, 1)) {
    const x = plot.x + depth / 2 + at * slot
    if (major && at > 0) pen.node.gridLines.push({ x1: x, y1, x2: x, y2, ...major })
    if (minor && at < count) pen.node.gridLines.push({ x1: x + slot / 2, y1, x2: x + slot / 2, y2, ...minor })
  }
}

function drawCategoryLabels(model: ChartModel, pen: ChartPen, layout: CartesianLayout): void {
  const { plot, slot, slotX, categories, hangsAtZero, zeroY } = layout
  const { catLabelSize: size, catLabelColor: color } = pen
  const look = { size, color, bold: model.catAxis?.labelBold }
  const bottom = plot.y + plot.h
  // The skip from fitCategoryLabels is at least 1, so this ends.
  for (let index = 0; index < model.categories.length; index += categories.skip) {
    const x = slotX(index) + slot / 2
    // Reversed values grow downwards from zero, so labels that hang there go above the line, out
    // of their way.
    const isAbove = hangsAtZero && model.valAxis?.reversed
    // Lines are written downwards from the gap, so each further one lifts the start: two lines
    // begin at -2.95 sizes and the last still stands at -1.75.
    const place = isAbove
      ? { x, y: zeroY, gap: -1.75 - LINE * (categories.lines[index]!.length - 1) }
      : { x, y: hangsAtZero ? zeroY : bottom, gap: 0.75 }
    drawCategoryLabel(pen, categories, index, place, look)
  }
}

/** The outer level of labels, with a line between neighbours. */
function drawCategoryGroups({ categoryGroups = [], categories, catAxis }: ChartModel, pen: ChartPen, layout: CartesianLayout): void {
  const { plot, slot, categories: labels } = layout
  const { catLabelSize: size, catLabelColor: color } = pen
  const bottom = plot.y + plot.h
  // Reversed categories count from the right: of 6, edge 2 lies 4 slots from the left.
  const edge = (category: number): number => plot.x + (catAxis?.reversed ? categories.length - category : category) * slot
  for (const [index, { label, start }] of categoryGroups.entries()) {
    // A group ends where the next starts, so groups must come in rising order; the last reaches to
    // the end of the categories.
    const end = categoryGroups[index + 1]?.start ?? categories.length
    // The middle of both edges holds in either direction, though reversing swaps which is left.
    pen.label(label, (edge(start) + edge(end)) / 2, bottom + labels.height + size * 0.35, { size, color, align: 'center' })
    if (start > 0) pen.axisLine(edge(start), bottom, edge(start), bottom + labels.height + size * 1.5, catAxis?.lineColor ?? '#888888', 1)
  }
}
