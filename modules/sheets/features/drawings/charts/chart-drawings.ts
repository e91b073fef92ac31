// Charts as they will be saved, and with what their cells hold now: drawn from the text of their part, as everywhere else.

import { ChartEditError, applyChartEdit, type ChartEdit } from '../../../../../main/charts/edit'
import { drawChart } from '../../../../../main/charts/draw'
import type { DrawnChart } from '../../../../../main/charts/draw/channels'
import { isExtendedChart, readAnyChart, type ChartTheme } from '../../../../../main/charts/read'
import type { ChartModel } from '../../../../../main/charts/model'
import { buildChartXml } from '../../../../../main/charts/write'
import type { ThemeColorSlot } from '../../../../../main/office-graphics/colors'
import type { ChartInfo } from '../../../../../main/xlsx/contract'
import { fontStack } from '../../../../../common'
import { accentColors, themeColors, themeFonts } from '../../../book/theme'
import type { SheetsEditor } from '../../../editor/sheets-editor'
import type { Palette } from '../../../grid/palette'
import type { Drawing } from '../../../model/features/drawings'
import { chartChanges, newChart } from '../../../model/features/charts/saved-chart'

export interface ChartPlace {
  width: number
  height: number
  zoom: number
  palette: Palette
}

/** As workbooks list them. */
const SLOTS: readonly ThemeColorSlot[] = [
  'lt1',
  'dk1',
  'lt2',
  'dk2',
  'accent1',
  'accent2',
  'accent3',
  'accent4',
  'accent5',
  'accent6',
  'hlink',
  'folHlink',
]
/** Where the page is dark, so is the chart, as far as it takes its colours from the theme. */
const DARK = { tx1: 'lt1', bg1: 'dk1', tx2: 'lt2', bg2: 'dk2' }

export class ChartDrawings {
  readonly #editor: SheetsEditor
  readonly #drawn = new WeakMap<ChartInfo, { place: string; chart: DrawnChart | undefined }>()
  #measure: CanvasRenderingContext2D | null | undefined

  constructor(editor: SheetsEditor) {
    this.#editor = editor
  }

  /** `shown` has the values that the cells hold. Nothing for a chart without any. */
  of(drawing: Drawing & { chart: ChartInfo }, shown: ChartInfo, { width, height, zoom, palette }: ChartPlace): DrawnChart | undefined {
    const { book } = this.#editor
    const place = [width, height, zoom, palette.isDark, ...themeColors(book), themeFonts(book).minor].join()
    const known = this.#drawn.get(shown)
    if (known?.place === place) return known.chart
    const xml = withCells(chartXmlOf(drawing, accentColors(book)), drawing.chart, shown)
    const read = readAnyChart(xml, this.#theme(palette), { userShapes: drawing.chartShapes })
    const model = read && isExtendedChart(xml) ? withValues(read, shown) : read
    const chart =
      model &&
      drawChart({
        model: {
          bgFill: { type: 'solid', color: palette.surface },
          ...(!model.isBorderless && { border: { color: palette.gridline, widthEmu: 9525 } }),
          ...model,
        },
        box: { w: width, h: height },
        scale: zoom,
        metrics: {
          measure: (text, { fontFamily, fontSizePx, bold, italic }) =>
            this.#width(text, `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${fontSizePx}px ${stackOf(fontFamily)}`),
          metrics: ({ fontSizePx }) => ({ ascent: fontSizePx, descent: fontSizePx * 0.25, lineHeight: fontSizePx * 1.25 }),
        },
      })
    this.#drawn.set(shown, { place, chart })
    return chart
  }

  #theme({ isDark }: Palette): ChartTheme {
    const { book } = this.#editor
    const colors = Object.fromEntries(themeColors(book).map((color, at) => [SLOTS[at]!, color]))
    return { colors, minorFont: themeFonts(book).minor, ...(isDark && { clrMap: DARK }) }
  }

  #width(text: string, font: string): number {
    this.#measure ??= document.createElement('canvas').getContext('2d')
    if (!this.#measure) return 0
    this.#measure.font = font
    return this.#measure.measureText(text).width
  }
}

export function stackOf(family: string): string {
  return fontStack([family]) ?? 'sans-serif'
}

/** The text of its part as a save will write it. */
export function chartXmlOf({ chart, chartXml, added }: Drawing & { chart: ChartInfo }, accents: readonly string[]): string {
  return chartXml ?? buildChartXml(newChart(chart, added && 'chartColors' in added ? added.chartColors : accents))
}

/** The drawing with a chart that was changed. A change that a save would refuse is none: the whole workbook could not be saved any more. */
export function withChart(drawing: Drawing, chart: ChartInfo): Drawing {
  const { chart: was, chartXml } = drawing
  const changes = was && chartXml !== undefined && chartChanges(was, chart)
  if (!changes) return { ...drawing, chart }
  const edited = editedXml(chartXml, changes)
  return edited === undefined ? drawing : { ...drawing, chart, chartXml: edited }
}

/** `shown` has the values that the cells hold. */
export function withCells(chartXml: string, chart: ChartInfo, shown: ChartInfo): string {
  if (chart === shown) return chartXml
  const series = shown.series.flatMap((now, index) => {
    const was = chart.series[index]
    if (!was || (was.values === now.values && was.categories === now.categories && was.name === now.name)) return []
    return [
      {
        index,
        ...(now.name !== was.name && { name: now.name, nameRef: now.nameRef }),
        values: now.values,
        valuesRef: now.valuesRef,
        valuesFormat: now.numberFormat,
        ...(now.categories.length > 0 && { categories: now.categories, categoriesRef: now.categoriesRef }),
      },
    ]
  })
  const title = shown.title !== chart.title && shown.title ? { title: shown.title, titleRef: shown.titleRef } : {}
  return editedXml(chartXml, { ...title, series }) ?? chartXml
}

/** For charts whose part stays as it is: the program that has made it reads the cells anew. */
function withValues(model: ChartModel, { series }: ChartInfo): ChartModel {
  const [{ values, categories } = { values: [], categories: [] }] = series
  const { sunburst } = model
  return {
    ...model,
    // Categories of several levels stand in more cells.
    ...(categories.length === values.length && { categories }),
    series: model.series.map((one, at) => ({ ...one, values: series[at]?.values ?? one.values })),
    ...(sunburst?.sizes.length === values.length && { sunburst: { ...sunburst, sizes: values } }),
  }
}

/** Nothing where the chart cannot take the change. */
function editedXml(chartXml: string, edit: ChartEdit): string | undefined {
  try {
    return applyChartEdit(chartXml, edit)
  } catch (error) {
    if (error instanceof ChartEditError) return undefined
    throw error
  }
}
