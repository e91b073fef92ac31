// What stands beside an axis to say what it measures.

import type { ChartAxisModel } from '../model'
import type { ChartPen, Rect } from './pen'

export interface AxisTitle {
  text: string
  size: number
  color: string
  bold?: true
  italic?: true
  /** Across the text, 0 for a title that lies over the plot. */
  room: number
}

/** Of a chart whose two axes stand at the left and the lower edge. */
export interface AxisTitles {
  left: AxisTitle | undefined
  lower: AxisTitle | undefined
}

const LINE = 1.2

/** `beside` is the free room next to the title, in sizes of the labels. */
export function axisTitle(
  axis: ChartAxisModel | undefined,
  pen: ChartPen,
  labelSize: number,
  labelColor: string,
  beside: number,
): AxisTitle | undefined {
  if (!axis?.title) return undefined
  const { title: text, titleSizePt, titleBold: bold, titleItalic: italic, titleColor: color = labelColor } = axis
  const size = titleSizePt === undefined ? labelSize : pen.px(titleSizePt)
  return { text, size, color, bold, italic, room: axis.titleOverlay ? 0 : size * LINE + labelSize * beside }
}

export function axisTitles(pen: ChartPen, left: ChartAxisModel | undefined, lower: ChartAxisModel | undefined): AxisTitles {
  const { labelSize, labelColor } = pen
  return { left: axisTitle(left, pen, labelSize, labelColor, 0.7), lower: axisTitle(lower, pen, labelSize, labelColor, 0.4) }
}

/** `below` is what the legend takes under the lower one. */
export function drawAxisTitles(pen: ChartPen, { left, lower }: AxisTitles, plot: Rect, below: number): void {
  if (lower) {
    const { text, ...look } = lower
    pen.label(text, plot.x + plot.w / 2, pen.node.box.h - pen.pad - below - look.size * LINE, { ...look, align: 'center' })
  }
  if (left) {
    const { text, ...look } = left
    pen.label(text, pen.pad, plot.y + plot.h / 2 + pen.width(text, look.size, look) / 2, { ...look, rotationDeg: -90 })
  }
}
