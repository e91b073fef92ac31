// The marks at the points of lines.

import type { ChartModel, ChartSeriesModel, MarkerShape, PointLabelPlace } from '../model'
import type { ChartMarker } from './channels'
import { markerColor } from './looks'
import type { ChartPen, LabelLook } from './pen'

/** For series that leave theirs to the program, in turn. */
const AUTOMATIC: readonly MarkerShape[] = ['diamond', 'square', 'triangle', 'x', 'star', 'circle', 'plus', 'dot', 'dash']
const SIZE_PT = 6
const WITHOUT_MARKERS = new Set(['line', 'smooth', 'none'])
/** Between a point and its label. */
const POINT_GAP = 4

/** From corner to corner, in parts of half the size; x and y in turn. */
const FILLED: Partial<Record<MarkerShape, readonly number[]>> = {
  square: [-1, -1, 1, -1, 1, 1, -1, 1],
  diamond: [0, -1, 1, 0, 0, 1, -1, 0],
  triangle: [0, -1, 1, 1, -1, 1],
  dash: [-1, -0.25, 1, -0.25, 1, 0.25, -1, 0.25],
  dot: [-0.5, -0.25, 0.5, -0.25, 0.5, 0.25, -0.5, 0.25],
}
const SLANTED = [
  [-1, -1, 1, 1],
  [-1, 1, 1, -1],
]
const STROKED: Partial<Record<MarkerShape, readonly (readonly number[])[]>> = {
  x: SLANTED,
  star: [...SLANTED, [0, -1, 0, 1]],
  plus: [
    [0, -1, 0, 1],
    [-1, 0, 1, 0],
  ],
}

/** Whether the points of a series are marked. */
export function hasMarkers(
  { kind, radarStyle, scatterStyle = 'lineMarker' }: ChartModel,
  { plotKind = kind, marker }: ChartSeriesModel,
): boolean {
  return marker ?? (plotKind === 'radar' ? radarStyle === 'marker' : plotKind === 'scatter' && !WITHOUT_MARKERS.has(scatterStyle))
}

/** No wider or higher than `most`. */
export function addMarker(pen: ChartPen, model: ChartModel, index: number, x: number, y: number, most = Infinity): void {
  const { markerShape, markerSizePt = SIZE_PT, paletteIdx = index } = model.series[index]!
  const shape = markerShape ?? AUTOMATIC[paletteIdx % AUTOMATIC.length]!
  const r = Math.min(Math.max(2, pen.px(markerSizePt) / 2), most / 2)
  pen.node.markers.push({ x, y, r, color: markerColor(model, index), ...(shape !== 'circle' && { shape }) })
}

/** Nothing for circles. */
export function markerPath({ x, y, r, shape }: ChartMarker): { d: string; isFilled: boolean } | undefined {
  const pathOf = (parts: readonly number[]): string => `M${parts.map((part, at) => (at % 2 === 0 ? x : y) + part * r).join(' ')}`
  const [filled, stroked] = [FILLED[shape ?? 'circle'], STROKED[shape ?? 'circle']]
  if (filled) return { d: `${pathOf(filled)}Z`, isFilled: true }
  return stroked && { d: stroked.map(pathOf).join(''), isFilled: false }
}

/** The place of a label at a point with that radius. */
export function besidePoint(
  place: PointLabelPlace = 'r',
  [x, y]: readonly [number, number],
  radius: number,
  size: number,
): { x: number; y: number; align: LabelLook['align'] } {
  const middle = y - size * 0.55
  if (place === 'l') return { x: x - radius - POINT_GAP, y: middle, align: 'right' }
  if (place === 'r') return { x: x + radius + POINT_GAP, y: middle, align: 'left' }
  return { x, y: place === 't' ? y - radius - size * 1.3 : place === 'b' ? y + radius + size * 0.2 : middle, align: 'center' }
}
