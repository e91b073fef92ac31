// A chart with its title and legend.

import { createI18n, getUiLang } from '../../../../../common'
import type { ChartInfo } from '../../../../../main/xlsx/contract'
import type { Box } from '../../../grid/layout'
import { SHEETS_STRINGS } from '../../../strings'
import { paintAxisChart } from './axis-plots'
import { colorOf, inset, widthOf, write, type Pen } from './pen'
import { paintPie, paintRadar } from './round-plots'
import { paintScatter } from './scatter-plot'

const translate = createI18n(SHEETS_STRINGS)
/**
 * Decides both the painter and what the legend lists: a type added here goes to `paintPie` and
 * gets an entry for each value of its first series.
 */
const ROUND = ['pie', 'doughnut', 'ofPie', 'pie3D']
const LEGEND_LINE = 20

/**
 * Margin, title and legend each cut their share from `box` in this order, and the plot gets what
 * remains.
 */
export function paintChart(pen: Pen, chart: ChartInfo, frame: Box): void {
  const { zoom } = pen
  let box = inset(frame, 10 * zoom, 14 * zoom, 10 * zoom, 14 * zoom)
  const { title, titleStyle } = chart
  if (title) {
    const lines = title.split('\n')
    // Points become pixels, at most 18 before zoom: 12 pt gives 16, while the default 14 pt would
    // give 18.67 and is cut to 18.
    const size = Math.min(18, (titleStyle?.size ?? 14) * (96 / 72))
    // A legend at the top shares its band with the title: the title then stands at the left and
    // takes no height here, as `paintLegend` cuts off that band.
    const isAlone = chart.legend !== 'top'
    for (const [at, line] of lines.entries()) {
      const y = box.y + (at + 0.5) * size * 1.3 * zoom
      const look = { size, isBold: titleStyle?.bold ?? true, ...(titleStyle?.color && { color: titleStyle.color }), room: box.width }
      if (isAlone) write(pen, line, box.x + box.width / 2, y, { ...look, align: 'center' })
      else write(pen, line, box.x, y, look)
    }
    if (isAlone) box = inset(box, (lines.length * size * 1.3 + 8) * zoom, 0, 0, 0)
  }
  box = paintLegend(pen, chart, box)
  // Without any type the chart is drawn as bars, and types not named below go to the axis plot
  // too.
  const [type = 'bar'] = chart.chartTypes
  if (ROUND.includes(type)) paintPie(pen, chart, box)
  else if (type === 'radar') paintRadar(pen, chart, box)
  else if (type === 'scatter' || type === 'bubble') paintScatter(pen, chart, box)
  else paintAxisChart(pen, chart, box)
}

/** Answers what is left for the plot. */
function paintLegend(pen: Pen, chart: ChartInfo, box: Box): Box {
  const { zoom } = pen
  const { legend = 'none' } = chart
  if (legend === 'none') return box
  const entries = entriesOf(pen, chart)
  // The text takes at most a third of the box; the 30 hold the colour mark and the gaps. At zoom
  // 1, a text 40 wide gives 70.
  const widths = entries.map(({ text }) => Math.min(box.width / 3, widthOf(pen, text)) + 30 * zoom)
  if (legend === 'left' || legend === 'right') {
    // The 0 keeps the width finite when there are no entries.
    const width = Math.min(box.width / 3, Math.max(0, ...widths))
    const x = legend === 'left' ? box.x : box.x + box.width - width
    // Centred in the height, but a list taller than the box starts at its top edge.
    const top = box.y + Math.max(0, (box.height - entries.length * LEGEND_LINE * zoom) / 2)
    for (const [at, entry] of entries.entries()) paintEntry(pen, entry, x, top + (at + 0.5) * LEGEND_LINE * zoom, width - 18 * zoom)
    return inset(box, 0, legend === 'right' ? width + 8 * zoom : 0, 0, legend === 'left' ? width + 8 * zoom : 0)
  }
  const total = widths.reduce((sum, width) => sum + width, 0)
  const height = (legend === 'top' ? 32 : 26) * zoom
  const y = legend === 'top' ? box.y + 12 * zoom : box.y + box.height - 8 * zoom
  // Right-aligned beside the title at the top, centred at the bottom; a row wider than the box
  // starts at its left edge.
  let x = legend === 'top' ? box.x + Math.max(0, box.width - total) : box.x + Math.max(0, (box.width - total) / 2)
  for (const [at, entry] of entries.entries()) {
    paintEntry(pen, entry, x, y, widths[at]! - 24 * zoom)
    x += widths[at]!
  }
  return legend === 'top' ? inset(box, height, 0, 0, 0) : inset(box, 0, 0, height, 0)
}

interface Entry {
  text: string
  color: string
}

/** Pies name their slices, all others their series. */
function entriesOf(pen: Pen, { chartTypes, series }: ChartInfo): Entry[] {
  const [first] = series
  if (!ROUND.includes(chartTypes[0]!) || !first)
    return series.map((one, index) => ({
      text: one.name || `${translate(getUiLang(), 'series')} ${index + 1}`,
      color: colorOf(one, index, pen),
    }))
  // The values set the number of entries, so one without a category shows its position from 1, and
  // colours start over when the palette runs out.
  return first.values.map((_, at) => ({
    text: first.categories[at] ?? String(at + 1),
    color: first.pointColors?.find(({ index }) => index === at)?.color ?? pen.colors[at % pen.colors.length]!,
  }))
}

function paintEntry(pen: Pen, { text, color }: Entry, x: number, y: number, room: number): void {
  const { context, zoom } = pen
  context.fillStyle = color
  context.beginPath()
  // The mark is centred on `y` and ends 5 before the text, both scaled by zoom.
  context.roundRect(x, y - 5 * zoom, 10 * zoom, 10 * zoom, 2 * zoom)
  context.fill()
  write(pen, text, x + 15 * zoom, y + 1, { room })
}
