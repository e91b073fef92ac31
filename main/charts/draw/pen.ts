// Draws the parts of a chart that all kinds have, in the sizes and colours that the chart gives them.

import { resolveFill, type Fill, type MediaResolver, type RenderFill } from '../../office-graphics/paints'
import type { TextMetrics } from '../../fonts/text-metrics'
import type { ChartBorder, ChartModel } from '../model'
import { emuToPx, ptToPx } from '../../office-graphics/geometry'
import type { ChartBox, ChartLabel, ChartOutline, DrawnChart } from './channels'
import { most } from './ticks'

/** What every kind of chart is drawn from. */
export interface ChartInput {
  model: ChartModel
  box: ChartBox
  /** Pixels for each pixel of 1/96 inch. */
  scale: number
  metrics: TextMetrics
  /** Gives the pictures that fill it. */
  media?: MediaResolver
}

/** Nothing where there is nothing to draw. */
export type ChartBuilder = (chart: ChartInput) => DrawnChart | undefined

export interface Rect {
  x: number
  y: number
  w: number
  h: number
}

export interface LabelLook {
  size: number
  color: string
  bold?: boolean
  italic?: boolean
  /** Which point of the text `x` is. */
  align?: 'left' | 'center' | 'right'
  rotationDeg?: number
  /** Of a box behind it. */
  fill?: string
}

/** How far its box reaches beyond a text, in sizes of the letters. */
const BESIDE_TEXT = 0.15
const DEFAULT_FONT = 'Calibri'
const DEFAULT_TEXT_PT = 10
const THINNEST_BORDER = 0.5
/** The edge of a plot, in pixels. */
const EDGE = 0.5

export class ChartPen {
  readonly node: DrawnChart
  /** The size of texts that say nothing of themselves. */
  readonly textSize: number
  readonly legend: { readonly size: number; readonly color: string; readonly bold?: boolean }
  /** Sizes in pixels, and colours, of the labels at the value axis and at the categories. */
  readonly labelSize: number
  readonly labelColor: string
  readonly catLabelSize: number
  readonly catLabelColor: string
  /** The free room along the sides. */
  readonly pad: number
  readonly lineWidth: number
  readonly axisColor: string
  readonly #scale: number
  readonly #media: MediaResolver | undefined
  /** As the chart names it; drawn with what was measured. */
  readonly #family: string
  readonly #metrics: TextMetrics

  constructor({ model, box, scale, metrics, media }: ChartInput) {
    this.#scale = scale
    this.#media = media
    this.#metrics = metrics
    this.#family = model.textFont ?? DEFAULT_FONT
    const family = metrics.displayFamily?.({ fontFamily: this.#family, fontSizePx: 1, bold: false, italic: false })
    this.node = emptyChart(box, family ?? this.#family)
    const { valAxis, catAxis } = model
    const textPt = model.defaultTextPt ?? DEFAULT_TEXT_PT
    this.textSize = this.px(textPt)
    this.labelSize = this.px(valAxis?.labelSizePt ?? textPt)
    this.labelColor = valAxis?.labelColor ?? model.textColor ?? (model.hasStylePart ? '#666666' : '#000000')
    this.catLabelSize = this.px(catAxis?.labelSizePt ?? textPt)
    this.catLabelColor = catAxis?.labelColor ?? this.labelColor
    this.legend = {
      size: model.legendPt === undefined ? this.labelSize : this.px(model.legendPt),
      color: model.legendColor ?? this.labelColor,
      bold: model.legendBold,
    }
    this.pad = Math.max(4, box.w * 0.01)
    this.lineWidth = Math.max(1, this.px(1))
    this.axisColor = valAxis?.lineColor ?? catAxis?.lineColor ?? '#888888'
  }

  /** From points. */
  px(pt: number): number {
    return ptToPx(pt, this.#scale)
  }

  emuPx(emu: number): number {
    return emuToPx(emu, this.#scale)
  }

  /** How columns, areas and slices look. */
  look({ fill, border }: { fill?: Fill; border?: ChartBorder | null }): { fill?: RenderFill; border?: ChartOutline } {
    return {
      ...(fill && { fill: resolveFill(fill, { scale: this.#scale }, this.#media) }),
      ...(border && { border: { color: border.color, widthPx: Math.max(this.emuPx(border.widthEmu), THINNEST_BORDER) } }),
    }
  }

  width(text: string, size: number, { bold = false, italic = false }: { bold?: boolean; italic?: boolean } = {}): number {
    return this.#metrics.measure(text, { fontFamily: this.#family, fontSizePx: size, bold, italic })
  }

  /** 0 without any text. */
  widest(texts: readonly string[], size: number, look?: { bold?: boolean }): number {
    return most(texts.map(text => this.width(text, size, look)))
  }

  /** `y` is the upper edge of the text. */
  label(text: string, x: number, y: number, { size, color, bold, italic, align = 'left', rotationDeg, fill }: LabelLook): void {
    if (text === '') return
    const width = align === 'left' ? 0 : this.width(text, size, { bold, italic })
    const label: ChartLabel = { text, x: align === 'center' ? x - width / 2 : x - width, y, fontSizePx: size, color }
    if (bold) label.bold = true
    if (italic) label.italic = true
    if (rotationDeg) label.rotationDeg = rotationDeg
    if (fill) {
      const [w, beside] = [this.width(text, size, { bold, italic }), size * BESIDE_TEXT]
      this.node.swatches.push({ x: label.x - beside, y: y - size * 0.05, w: w + 2 * beside, h: size * 1.25, color: fill })
    }
    this.node.labels.push(label)
  }

  /** Whether the point can be seen in the plot, which ends the lines that lead to those beyond it. */
  isInside(x: number, y: number, plot: Rect): boolean {
    const isIn = x >= plot.x - EDGE && x <= plot.x + plot.w + EDGE && y >= plot.y - EDGE && y <= plot.y + plot.h + EDGE
    if (!isIn) this.node.clip = { x: plot.x, y: plot.y, w: plot.w, h: plot.h }
    return isIn
  }

  axisLine(x1: number, y1: number, x2: number, y2: number, color = this.axisColor, widthPx = this.lineWidth): void {
    this.node.axisLines.push({ x1, y1, x2, y2, color, widthPx })
  }
}

function emptyChart(box: ChartBox, fontFamily: string): DrawnChart {
  const lists = { gridLines: [], axisLines: [], labels: [], areas: [], bars: [], polylines: [], markers: [], swatches: [] }
  return { box, fontFamily, ...lists }
}

/** As much of its beginning as there is room for. */
export function cutToWidth(text: string, maxWidth: number, measure: (text: string) => number): string {
  if (measure(text) <= maxWidth) return text
  let [fits, isTooLong] = [0, text.length]
  while (isTooLong - fits > 1) {
    const length = (fits + isTooLong) >> 1
    if (measure(`${text.slice(0, length)}…`) <= maxWidth) fits = length
    else isTooLong = length
  }
  // Not between the halves of a character.
  if (fits > 0 && text.codePointAt(fits - 1)! > 0xffff) fits--
  return `${text.slice(0, fits).trimEnd()}…`
}

/** Greedily, between words; a word that is wider than the line stands alone. */
export function wrapToWidth(text: string, maxWidth: number, measure: (text: string) => number): string[] {
  if (measure(text) <= maxWidth) return [text]
  const lines: string[] = []
  for (const word of text.split(/\s+/).filter(part => part !== '')) {
    const joined = `${lines.at(-1)} ${word}`
    if (lines.length > 0 && measure(joined) <= maxWidth) lines[lines.length - 1] = joined
    else lines.push(word)
  }
  return lines
}
