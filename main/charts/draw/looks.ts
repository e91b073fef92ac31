// The colours and dashes of charts.

import { contrast, hexRgb } from '../../office-graphics/colors'
import { DASHES } from '../../office-graphics/paints'
import type { ChartAxisModel, ChartModel, ChartSeriesModel } from '../model'
import { shadeOf } from '../parts'

/** Between the bars of two categories, in percent of a bar. */
export const DEFAULT_GAP_PCT = 150

/** The colour of nets and walls, which are drawn even where the chart has no grid. */
export const DEFAULT_GRID = '#D9D9D9'

const PALETTE = ['#4472C4', '#ED7D31', '#A5A5A5', '#FFC000', '#5B9BD5', '#70AD47']

export function dashArray(preset: string | undefined, widthPx: number): number[] {
  return (DASHES.get(preset ?? '') ?? DASHES.get('dash')!).map(length => length * Math.max(widthPx, 1))
}

/** Where the file says nothing, the lines of series are thicker than all others. */
export function seriesLine({ lineWidthPt = 2.25, dash }: Partial<ChartSeriesModel>, pxOf: (pt: number) => number) {
  const widthPx = Math.max(1, pxOf(lineWidthPt))
  return { widthPx, ...(dash && { dash: dashArray(dash, widthPx) }) }
}

/**
 * The colour of the theme, for one of `count` without a colour of its own. Where there are more than accents, each round has shades of its
 * own.
 */
export function paletteColor({ themePalette }: Pick<ChartModel, 'themePalette'>, index: number, count: number): string {
  const palette = themePalette?.length ? themePalette : PALETTE
  const color = palette[index % palette.length]!
  return shadeOf(color, Math.floor(index / palette.length), Math.ceil(Math.max(count, index + 1) / palette.length))
}

export function seriesColor(model: ChartModel, index: number): string {
  const { color, paletteIdx = index } = model.series[index] ?? {}
  return color ?? paletteColor(model, paletteIdx, model.series.length)
}

export function pointColor(model: ChartModel, series: number, category: number): string {
  return model.series[series]?.pointColors?.[category] ?? seriesColor(model, series)
}

export function markerColor(model: ChartModel, index: number): string {
  return model.series[index]?.markerColor ?? seriesColor(model, index)
}

/** Charts with a style part are paler. */
export function majorGridColor(axis: ChartAxisModel | undefined, { hasStylePart }: ChartModel): string | undefined {
  return axis?.gridColor && axis.gridColorAuto ? (hasStylePart ? '#E6E6E6' : '#868686') : axis?.gridColor
}

export function minorGridColor(axis: ChartAxisModel | undefined, { hasStylePart }: ChartModel): string | undefined {
  return axis?.minorGridColor ?? (axis?.minorGridAuto && !hasStylePart ? '#B7B7B7' : undefined)
}

/** Darker below 1, lighter above. */
export function shade(color: string, factor: number): string {
  if (!/^#[0-9a-f]{6}$/i.test(color)) return color
  const channel = (digits: string): string => {
    const shaded = Math.min(Math.round(Number.parseInt(digits, 16) * factor), 255)
    return shaded.toString(16).padStart(2, '0')
  }
  return color.replace(/[0-9a-f]{2}/gi, channel)
}

function isClear(color: string): boolean {
  return color.length === 9 && color.endsWith('00')
}

/** For texts that lie on a colour: white, unless that could not be read. */
export function readableOn(color: string): string {
  if (isClear(color)) return '#000000'
  const ground = hexRgb(color.slice(1, 7))
  return ground && contrast(ground, [255, 255, 255]) < 2 ? '#000000' : '#FFFFFF'
}
