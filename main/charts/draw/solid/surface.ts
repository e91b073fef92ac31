// A surface over categories and series, in bands of the values that it reaches: seen from an angle, or as a map from above.

import type { DrawnChart, ChartPath } from '../channels'
import { drawFrame } from '../cartesian/frame'
import { categoryScale } from '../cartesian/scales'
import { legendOf } from '../legend'
import { paletteColor, shade } from '../looks'
import { fmtNum } from '../numbers'
import { ChartPen, type ChartInput } from '../pen'
import { ppTicks } from '../ticks'
import { ValueTable } from '../value-table'
import { ChartRoom, drawFloorLabels, drawWalls, freeRoom, hasCategoryLabels, valueLabels } from './projection'

/**
 * The depth as a share of the width, however many series there are.
 */
const DEPTH = 0.5
/** Pieces that each field is cut into, so that bands end where they should. */
const FINE = 12
/**
 * With 12 categories and 13 series, 11 * 12 fields of 144 pieces make 19,008, which is still
 * within it; one more category makes 20,736, and each field is then drawn whole.
 */
const MOST_PIECES = 20_000
const FROM_ABOVE = 90

/**
 * Needs model.area3D to be set. Both views share the bands, the legend and the cells, and differ
 * in how corners become a path.
 */
export function buildSurfaceNode(chart: ChartInput): DrawnChart | undefined {
  const { model } = chart
  const { series, categories } = model
  const values = new ValueTable({ ...model, grouping: undefined })
  // Counts of fields, not of points: a surface needs at least two categories and two series.
  const [across, back] = [values.categoryCount - 1, series.length - 1]
  if (!values.hasAny || across < 1 || back < 1) return undefined

  const pen = new ChartPen(chart)
  // The limit is fixed here, as the legend lists the bands, and the room left for the walls
  // depends on the legend.
  const range = ppTicks({ ...values.axisRange(model.valAxis), maxIntervals: 8, hasNoHeadroom: true })
  // The band starts at the last tick that the value reaches: with ticks of 0, 10 and 20, a 14 is
  // in the second. Values below the first tick go to the lowest band.
  const colorOf = (value: number): string => {
    const band = Math.max(
      0,
      range.ticks.findLastIndex(tick => tick <= value),
    )
    return paletteColor(model, band, range.ticks.length - 1)
  }
  const bands = range.ticks
    .slice(0, -1)
    .map((tick, at) => ({ text: `${fmtNum(tick)}–${fmtNum(range.ticks[at + 1]!)}`, color: colorOf(tick) }))
  const legend = legendOf(model, pen, bands)
  const { rotX, rotY } = model.area3D!
  const isMap = rotX >= FROM_ABOVE
  const paths: ChartPath[] = []
  // Hands each piece to faceOf as four corners, with x and z as shares from 0 to 1 and the value
  // as it is, so that each view can scale them its own way.
  const cells = (faceOf: (corners: readonly (readonly [x: number, value: number, z: number])[]) => string): void => {
    const fine = across * back * FINE ** 2 > MOST_PIECES ? 1 : FINE
    const at = (x: number, z: number): number => {
      // At the far edges a whole number would point past the last field, so it is held within that
      // field, where the share becomes 1.
      const [left, near] = [Math.min(Math.floor(x), across - 1), Math.min(Math.floor(z), back - 1)]
      const row = (index: number): number => {
        const [from, to] = [values.valueAt(index, left) ?? 0, values.valueAt(index, left + 1) ?? 0]
        return from + (to - from) * (x - left)
      }
      // Blends along the categories first, then between the two series: corners of 0 and 10 in
      // front and 20 and 30 behind give 5 and 25, and 15 in the middle. Empty values count as 0.
      return row(near) + (row(near + 1) - row(near)) * (z - near)
    }
    // From the back to the front.
    for (let z = back * fine - 1; z >= 0; z--) {
      for (let x = 0; x < across * fine; x++) {
        const corners = [
          [x, z],
          [x + 1, z],
          [x + 1, z + 1],
          [x, z + 1],
        ].map(([cornerX, cornerZ]) => {
          const [placeX, placeZ] = [cornerX! / fine, cornerZ! / fine]
          return [placeX / across, at(placeX, placeZ), placeZ / back] as const
        })
        const color = colorOf(corners.reduce((sum, [, value]) => sum + value, 0) / corners.length)
        // Fine pieces are outlined in their own color, so that they merge into bands; whole fields
        // get a darker outline that sets them apart.
        paths.push({ d: faceOf(corners), fill: color, stroke: fine === 1 ? shade(color, 0.7) : color })
      }
    }
  }

  if (isMap) {
    // The series take the place of categories on the upright axis, without the settings of the
    // category axis, which belong to the other one.
    const names = { ...model, categories: series.map(({ name = '' }) => name), catAxis: undefined }
    const { box } = chart
    const plot = drawFrame(model, pen, legend, { x: categoryScale(model, pen, true, box.w), y: categoryScale(names, pen, true, box.h) })
    // Seen from above, the value shows in the color alone. The first series lies at the bottom, as
    // z is taken from 1.
    cells(corners => `M${corners.map(([x, , z]) => `${plot.x + x * plot.w} ${plot.y + (1 - z) * plot.h}`).join('L')}Z`)
    legend.draw(plot)
    return { ...pen.node, paths }
  }
  const labels = valueLabels(model, pen, range)
  const free = freeRoom(pen, model, legend, labels, true, true)
  const room = new ChartRoom(free, { rotX, rotY }, DEPTH)
  drawWalls(pen, model, room, range, labels)
  cells(corners => room.face(...corners.map(([x, value, z]) => [x * room.width, room.yOf(value, range), z * room.depth] as const)))
  const hasNames = hasCategoryLabels(model) && categories.some(category => category !== '')
  // Labels stand at the points, not between them: of five categories the first is at the left edge
  // and the last at the right one.
  drawFloorLabels(pen, model, room, hasNames ? index => (index / across) * room.width : undefined, index => (index / back) * room.depth)
  legend.draw(free)
  return { ...pen.node, paths }
}
