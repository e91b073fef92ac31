// Pies, flat or tilted, and doughnuts.

import type { ChartLabels, ChartModel } from '../model'
import { emuToPx } from '../../office-graphics/geometry'
import type { ChartOutline, DrawnChart, ChartPath, ChartWedge } from './channels'
import { legendOf, type Legend } from './legend'
import { paletteColor, readableOn, shade } from './looks'
import { fmtDataLabel, labelAt, labelsOf } from './numbers'
import { ChartPen, wrapToWidth, type ChartInput, type LabelLook, type Rect } from './pen'
import { most } from './ticks'

interface Slice {
  index: number
  value: number
  startDeg: number
  sweepDeg: number
  color: string
  /** The centre, moved outwards where the slice is. */
  cx: number
  cy: number
}

/**
 * `values` and `explosions` keep the indexes of the series, with 0 for missing and negative
 * values; `total` is above 0, so values can be divided by it.
 */
interface Ring {
  series: number
  values: readonly number[]
  total: number
  /** In parts of the radius. */
  explosions: readonly number[]
}

/**
 * In pixels. `rx` and `ry` differ only for a tilted pie; `innerR` is 0 without a hole, and `depth`
 * is 0 for flat ones.
 */
interface Disc {
  cx: number
  cy: number
  rx: number
  ry: number
  innerR: number
  /** The depth of the wall below a tilted pie. */
  depth: number
}

interface PieLabel {
  lines: readonly string[]
  x: number
  /** Of its slice. */
  y: number
  top: number
  look: LabelLook
  /** The side of the pie: -1 is left, 1 right. Those in their slices have none. */
  side: number | undefined
}

const RESERVE_EMU = 144_000
/** A share of the radius: the height of the wall. */
const WALL = 0.38
const MOST_HOLE_PCT = 90
const DEFAULT_TILT_DEG = 30
/** A share of the radius: where labels stand. */
const INSIDE = 0.66
const OUTSIDE = 1.08
/** Texts above and below the pie are centred. */
const ASIDE = 0.3
const LINE = 1.2
/** A share of the chart, for the lines of a text beside the pie. */
const WIDEST_LABEL = 0.28
const LEAST_SCALE = 0.5

/**
 * The legend takes its room first, then the disc is sized, and shrunk if labels need space beside
 * it; only then are slices, labels and legend drawn. Without a positive value there is no chart.
 */
export function buildPieNode(chart: ChartInput): DrawnChart | undefined {
  const { model, box } = chart
  const rings = ringsOf(model)
  if (rings.length === 0) return undefined

  const pen = new ChartPen(chart)
  const pad = Math.max(6, Math.min(box.w, box.h) * 0.03)
  // Slices move out by twice their explosion, so the radius is divided by this to keep them in the
  // area. At 25% it is 1.5: a radius of 100 becomes 66.7, and the slice moves by 33.3, reaching
  // 100 again.
  const spread = 1 + 2 * most(rings.flatMap(({ values, explosions }) => explosions.filter((_, index) => values[index]! > 0)))
  const items = model.categories.flatMap((text, index) =>
    model.unlisted?.includes(index) ? [] : { text, color: sliceColor(model, 0, index) },
  )
  const legend = legendOf(model, pen, items)
  const area = plotArea(chart, legend, pad)
  const disc = withRoom(discOf(model, area, pad, spread, emuToPx(RESERVE_EMU, chart.scale)), pen, model, rings, area)
  const { node } = pen
  node.wedges = []
  for (const [place, ring] of rings.entries()) {
    const width = (disc.rx - disc.innerR) / rings.length
    // The band between hole and rim is shared equally: a radius of 100 with a hole of 50 gives two
    // rings, 50 to 75 and 75 to 100.
    const own = rings.length === 1 ? disc : { ...disc, innerR: disc.innerR + place * width, ...circle(disc.innerR + (place + 1) * width) }
    const slices = slicesOf(model, ring, own)
    // All walls precede the tops in the list, so drawing in that order lets no wall cover a
    // neighbour's top. A tilted pie has just one ring, since a hole rules out the tilt, so the
    // assignment overwrites nothing.
    if (disc.depth > 0) node.paths = [...slices.flatMap(slice => walls(slice, own)), ...slices.map(slice => tiltedSlice(slice, own))]
    else {
      const { border, pointBorders } = model.series[ring.series]!
      const lineOf = ({ index }: Slice): ChartOutline | undefined => pen.look({ border: pointBorders?.[index] ?? border }).border
      node.wedges.push(...slices.map(slice => flatSlice(slice, own, lineOf(slice))))
    }
    drawLabels(pen, model, ring, slices, own)
  }
  legend.draw({ y: disc.cy - disc.ry, h: 2 * disc.ry })
  return node
}

/** A pie shows its first series; a doughnut has a ring for each, the first inside. */
function ringsOf({ series, holePct = 0 }: ChartModel): Ring[] {
  return (holePct > 0 ? series : series.slice(0, 1)).flatMap((own, index): Ring | [] => {
    const values = own.values.map(value => Math.max(value ?? 0, 0))
    const total = values.reduce((sum, value) => sum + value, 0)
    const explosions = values.map((_, point) => Math.max(own.pointExplosionPct?.[point] ?? own.explosionPct ?? 0, 0) / 100)
    // A series without a positive value drops out and leaves no gap, while `series` still points
    // into the model's list.
    return total > 0 ? { series: index, values, total, explosions } : []
  })
}

function slicesOf(model: ChartModel, { series, values, total, explosions }: Ring, disc: Disc): Slice[] {
  // Angles run clockwise from the right, as y grows downwards, so -90 is the top. Values 1 and 3
  // give sweeps of 90 and 270 degrees, starting at -90 and 0.
  let startDeg = -90 + (model.firstSliceAngDeg ?? 0)
  return values.flatMap((value, index): Slice | [] => {
    if (value === 0) return []
    const sweepDeg = (value / total) * 360
    const [x, y] = onRim({ ...disc, cx: 0, cy: 0 }, startDeg + sweepDeg / 2, 2 * explosions[index]!)
    const slice = { index, value, startDeg, sweepDeg, color: sliceColor(model, series, index), cx: disc.cx + x, cy: disc.cy + y }
    startDeg += sweepDeg
    return slice
  })
}

/** Labels stand where the chart says, else in their slices, and beside the pie where these are too small for them. */
function drawLabels(pen: ChartPen, model: ChartModel, ring: Ring, slices: readonly Slice[], disc: Disc): void {
  const isRing = disc.innerR > 0
  const labels: PieLabel[] = []
  for (const slice of slices) {
    const text = labelText(model, ring, slice)
    if (text === '') continue
    const own = labelsOf(model, ring.series, slice.index)
    const { dataLabelPlace: place, dataLabelColor, dataLabelBold: bold, dataLabelFill: fill } = own
    const size = labelSizeOf(pen, own)
    const middle = slice.startDeg + slice.sweepDeg / 2
    // Half way across the ring: a hole of 50 in a radius of 100 gives 0.75.
    const way = isRing ? (1 + disc.innerR / disc.rx) / 2 : place === 'inEnd' ? 0.82 : INSIDE
    // Rings keep their labels inside whatever the place says; a pie without a given place moves
    // out just those that do not fit.
    const isOutside = !isRing && (place === 'outEnd' || (!place && !fits(slice, disc, pen.width(text, size), size)))
    const [x, y] = onRim({ ...disc, cx: slice.cx, cy: slice.cy }, middle, isOutside ? OUTSIDE : way)
    const aside = Math.cos((middle * Math.PI) / 180)
    const isLower = Math.sin((middle * Math.PI) / 180) > 0
    const below = isOutside && isLower ? disc.depth : 0
    const look: LabelLook = {
      size,
      color: dataLabelColor ?? (isOutside ? (model.textColor ?? '#404040') : readableOn(fill ?? slice.color)),
      bold,
      fill,
      align: !isOutside || Math.abs(aside) < ASIDE ? 'center' : aside > 0 ? 'left' : 'right',
    }
    const lines = isOutside ? linesBeside(pen, text, size) : [text]
    // The share of the further lines that goes above the point: half beside the pie, none below
    // it, all above it. Two lines of size 10 over the pie start 17.5 above `y`.
    const raised = Math.abs(aside) >= ASIDE ? 0.5 : isLower ? 0 : 1
    const top = y + below - size * (0.55 + LINE * (lines.length - 1) * raised)
    labels.push({ lines, x, y, top, look, side: isOutside ? Math.sign(aside) : undefined })
  }
  for (const side of [-1, 1])
    spread(
      labels.filter(label => label.side === side),
      pen.node.box.h,
    )
  for (const { lines, x, top, look } of labels) {
    // `spread` may have moved a text to a height where the pie is wider, so the edge is measured
    // anew over the full height of the text, which is pushed outwards if need be.
    const rim = OUTSIDE * halfWidth(disc, top, top + lines.length * LINE * look.size)
    const beside = look.align === 'left' ? Math.max(x, disc.cx + rim) : look.align === 'right' ? Math.min(x, disc.cx - rim) : x
    for (const [line, part] of lines.entries()) pen.label(part, beside, top + line * LINE * look.size, look)
  }
}

/** How far the pie, with its wall, reaches to either side between two heights. */
function halfWidth({ cy, rx, ry, depth }: Disc, top: number, bottom: number): number {
  // Vertical distance from the widest part, as a share of `ry`; 0 where the text is level with the
  // centre or the wall. With a radius of 100, a text ending 60 above the centre gives 0.6, and so
  // a half width of 80.
  const away = Math.max(cy - bottom, top - cy - depth, 0) / ry
  return away < 1 ? rx * Math.sqrt(1 - away ** 2) : 0
}

/** Those on one side of the pie stand below each other. */
function spread(labels: readonly PieLabel[], height: number): void {
  const sorted = labels.toSorted((one, other) => one.y - other.y)
  const heightOf = ({ lines, look }: PieLabel): number => lines.length * LINE * look.size
  // Two passes: down, pushing each label below the last, then up from the lower edge. Tops 70, 75
  // and 80 of labels 20 high in a chart of 100 become 70, 90 and 110, then 40, 60 and 80. Too many
  // labels run out at the top.
  let free = -Infinity
  for (const label of sorted) {
    label.top = Math.max(label.top, free)
    free = label.top + heightOf(label)
  }
  let end = height
  for (const label of sorted.toReversed()) {
    label.top = Math.min(label.top, end - heightOf(label))
    end = label.top
  }
}

/** Long texts would leave no room for the pie. */
function linesBeside(pen: ChartPen, text: string, size: number): string[] {
  return wrapToWidth(text, pen.node.box.w * WIDEST_LABEL, part => pen.width(part, size))
}

function labelText(model: ChartModel, { series, total }: Ring, { index, value }: Pick<Slice, 'index' | 'value'>): string {
  const { dataLabelsPct, dataLabelAddsPct } = labelsOf(model, series, index)
  // A format without a percent sign does not suit a share, which then falls back to whole
  // percents.
  const share = (code?: string): string => fmtDataLabel(value / total, code?.includes('%') ? code : '0%')
  return labelAt(model, series, index, (own, format) => {
    const number = dataLabelsPct ? share(format) : fmtDataLabel(own, format)
    return dataLabelAddsPct ? `${number}, ${share()}` : number
  })
}

function labelSizeOf(pen: ChartPen, { dataLabelPt }: ChartLabels): number {
  return dataLabelPt === undefined ? pen.textSize * 0.9 : pen.px(dataLabelPt)
}

/** Whether all corners of a text lie in its slice. */
function fits({ startDeg, sweepDeg }: Slice, { rx, ry }: Disc, width: number, height: number): boolean {
  const [x, y] = onRim({ cx: 0, cy: 0, rx, ry }, startDeg + sweepDeg / 2, INSIDE)
  return [-1, 1].every(right =>
    [-1, 1].every(down => {
      // Divided by the radii, a tilted pie becomes a circle of radius 1, in which the corners can
      // be compared with the angles of the slice.
      const [across, upright] = [(x + (right * width) / 2) / rx, (y + (down * height) / 2) / ry]
      const turned = (Math.atan2(upright, across) * 180) / Math.PI - startDeg
      // The remainder can be negative, so a turn is added: -10 becomes 350, which lies outside a
      // slice of 90. A full circle has no sides to cross.
      return Math.hypot(across, upright) <= 1 && (sweepDeg >= 360 || ((turned % 360) + 360) % 360 <= sweepDeg)
    }),
  )
}

/** Smaller where labels need room beside it. */
function withRoom(disc: Disc, pen: ChartPen, model: ChartModel, [ring]: readonly Ring[], { w, h }: Rect): Disc {
  // Rings hold their labels inside, and a layout from the chart is kept as given.
  if (!ring || disc.innerR > 0 || model.plotLayout) return disc
  const own = labelsOf(model, ring.series)
  const { dataLabelPlace: place } = own
  if (place && place !== 'outEnd') return disc
  const size = labelSizeOf(pen, own)
  const slices = slicesOf(model, ring, disc)
  const texts = slices.map(slice => labelText(model, ring, slice))
  if (texts.every(text => text === '')) return disc
  if (!place && slices.every((slice, at) => fits(slice, disc, pen.width(texts[at]!, size), size))) return disc
  const widths = texts.map(text => pen.widest(linesBeside(pen, text, size), size))
  // From the middle to the edge of the area, less the text, as a share of the radius. Width 300,
  // text 42 and radius 120 give (150 - 42) / 1.08 / 120 = 0.83. Half the wall counts, as pie and
  // wall are centred together.
  const [across, upright] = [(w / 2 - most(widths)) / OUTSIDE / disc.rx, (h / 2 - size * 1.2) / OUTSIDE / (disc.ry + disc.depth / 2)]
  const scale = Math.min(1, Math.max(LEAST_SCALE, Math.min(across, upright)))
  return { ...disc, rx: disc.rx * scale, ry: disc.ry * scale, depth: disc.depth * scale }
}

function circle(radius: number): Pick<Disc, 'rx' | 'ry'> {
  return { rx: radius, ry: radius }
}

function plotArea({ model, box }: ChartInput, { room: { left, right, top, bottom } }: Legend, pad: number): Rect {
  const { plotLayout: manual } = model
  if (manual) return { x: manual.x * box.w, y: manual.y * box.h, w: Math.max(manual.w * box.w, 10), h: Math.max(manual.h * box.h, 10) }
  return { x: pad + left, y: pad + top, w: box.w - 2 * pad - left - right, h: box.h - 2 * pad - top - bottom }
}

function discOf(model: ChartModel, { x, y, w, h }: Rect, pad: number, spread: number, reserve: number): Disc {
  const { plotLayout, legendPos, holePct = 0, pseudo3D, rotXDeg = DEFAULT_TILT_DEG } = model
  const hole = Math.min(Math.max(holePct, 0), MOST_HOLE_PCT) / 100
  const cx = x + w / 2
  if (pseudo3D && hole === 0) {
    const squash = Math.min(Math.max(Math.sin((rotXDeg * Math.PI) / 180), 0.35), 0.9)
    // The whole figure, two `ry` and the wall, is fitted to 81% of the height unless the width is
    // tighter: a height of 200 at a squash of 0.5 gives 162 / 1.19 = 136.
    const rx = Math.max(Math.min(w / 2, (h * 0.81) / (squash * (2 + WALL))), 5) / spread
    const ry = rx * squash
    return { cx, cy: y + (h - ry * (2 + WALL)) / 2 + ry, rx, ry, innerR: 0, depth: ry * WALL }
  }
  // `pad` is given back because the reserve is taken off instead, but not towards a legend at the
  // left or the top.
  const half = Math.min(Math.min(w, h) / 2 + pad, legendPos === 'l' ? w / 2 : Infinity, legendPos === 't' ? h / 2 : Infinity)
  const r = Math.max(plotLayout ? Math.min(w, h) / 2 : half - reserve, 5) / spread
  return { cx, cy: y + h / 2, rx: r, ry: r, innerR: r * hole, depth: 0 }
}

function sliceColor(model: ChartModel, series: number, index: number): string {
  const { pointColors, values, color = paletteColor(model, 0, 1) } = model.series[series]!
  return pointColors?.[index] ?? (model.varyColors === false ? color : paletteColor(model, index, values.length))
}

/** A point that lies so far out from the centre, 1 being the rim. */
function onRim({ cx, cy, rx, ry }: Pick<Disc, 'cx' | 'cy' | 'rx' | 'ry'>, deg: number, way = 1): [number, number] {
  const angle = (deg * Math.PI) / 180
  return [cx + Math.cos(angle) * rx * way, cy + Math.sin(angle) * ry * way]
}

function flatSlice({ cx, cy, startDeg, sweepDeg, color }: Slice, { rx, innerR }: Disc, border: ChartOutline | undefined): ChartWedge {
  return { cx, cy, outerR: rx, innerR, startDeg, sweepDeg, color, ...(border && { border }) }
}

function tiltedSlice({ cx, cy, startDeg, sweepDeg, color }: Slice, { rx, ry }: Disc): ChartPath {
  const at = (deg: number): string => onRim({ cx, cy, rx, ry }, deg).join(' ')
  const arc = (isLarge: boolean, deg: number): string => `A ${rx} ${ry} 0 ${isLarge ? 1 : 0} 1 ${at(deg)}`
  const isWhole = sweepDeg >= 359.999
  // An arc that ends where it starts draws nothing, so a full circle is made of two halves.
  const d = isWhole
    ? `M ${at(startDeg)} ${arc(true, startDeg + 180)} ${arc(true, startDeg)} Z`
    : `M ${cx} ${cy} L ${at(startDeg)} ${arc(sweepDeg > 180, startDeg + sweepDeg)} Z`
  return { d, fill: color, stroke: '#ffffff' }
}

/** Below the front half of the rim, which runs from the right to the left. */
function walls({ cx, cy, startDeg, sweepDeg, color }: Slice, { rx, ry, depth }: Disc): ChartPath[] {
  // The front half is 0 to 180 degrees, and a slice may reach it a turn later or earlier, even
  // twice: one from 150 over 250 degrees has walls at 150 to 180 and at 0 to 40.
  return [-360, 0, 360].flatMap(turn => {
    const [from, to] = [Math.max(startDeg + turn, 0), Math.min(startDeg + turn + sweepDeg, 180)]
    if (to <= from) return []
    const at = (deg: number, down: number): string => onRim({ cx, cy: cy + down, rx, ry }, deg).join(' ')
    const arc = (way: 0 | 1, deg: number, down: number): string => `A ${rx} ${ry} 0 0 ${way} ${at(deg, down)}`
    return { d: `M ${at(from, 0)} ${arc(1, to, 0)} L ${at(to, depth)} ${arc(0, from, depth)} Z`, fill: shade(color, 0.72) }
  })
}
