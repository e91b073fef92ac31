// Small charts inside cells: lines, columns, and columns that tell wins from losses.

import { SPARKLINE_POINTS } from '../../../../main/xlsx/contract'
import { parseA1Area } from '../../../../main/xlsx/package'
import { readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { findCells } from '../../formula/found-cells'
import type { Box } from '../../grid/layout'
import type { CellLooks } from '../../grid/scene'
import type { Sheet } from '../../model/workbook'
import type { Asked } from '../asked'
import type { SparklineGroup } from '../../model/features/sparklines'

/**
 * Kept free on all four sides of the cell.
 */
const MARGIN = 3
const COLOR = '#376092'
const DOT = 1.75
/**
 * Share of a column's step that stays empty, half of it on either side: a step of 8 gives a column
 * 6 wide that starts 1 further in.
 */
const GAP = 0.25
/** More values than pixels tell nothing more. */
const MOST_VALUES = 500

/**
 * The places are indexed once by row and column, so that `at` needs one lookup for a cell. Where
 * two groups name the same cell, the later one wins.
 */
export function sparklineLooks(editor: SheetsEditor, sheet: Sheet, asked: Asked): CellLooks {
  const places = new Map(
    editor.book.feature(sheet, 'sparklines').flatMap(group =>
      group.cells.flatMap(({ cell, sourceRef }) => {
        const area = parseA1Area(cell)
        // An address that cannot be parsed is left out.
        return area ? [[`${area.startRow},${area.startColumn}`, { group, sourceRef }] as const] : []
      }),
    ),
  )
  return {
    at(row, column) {
      const found = places.size > 0 ? places.get(`${row},${column}`) : undefined
      if (!found) return undefined
      // The key names the sheet and the cells but not the group, since type and colours play no
      // part in the reading. Where there is no answer, the empty list makes `paintSparkline`
      // return at once.
      const values = asked.answer(`sparkline ${sheet.id} ${found.sourceRef}`, () => valuesOf(editor, sheet, found.sourceRef)) ?? []
      return { paint: (context, box) => paintSparkline(context, box, found.group, values) }
    },
  }
}

/** Anything but a number leaves a gap. */
async function valuesOf(editor: SheetsEditor, home: Sheet, reference: string): Promise<(number | undefined)[]> {
  const values: (number | undefined)[] = []
  // A reference can stand for several areas; their values follow one another.
  for (const { sheetId, area } of (await findCells(editor, home.id, reference)) ?? []) {
    const width = area.endColumn - area.startColumn + 1
    // What earlier areas have used up counts: after 300 values, the next area may add 200.
    const count = Math.min((area.endRow - area.startRow + 1) * width, MOST_VALUES - values.length)
    const found = Array.from<number | undefined>({ length: count })
    // Reads no further than needed. With a width of 3 and a count of 500 that is 167 rows, or 501
    // cells, and `at < count` below drops the last one.
    const endRow = area.startRow + Math.ceil(count / width) - 1
    for await (const { row, cells } of readRows(editor, editor.book.sheet(sheetId), { ...area, endRow })) {
      for (const { column, cell } of cells) {
        // Counts row by row from the corner: in an area 4 wide, one row down and two columns
        // across is 1 * 4 + 2 = 6.
        const at = (row - area.startRow) * width + column - area.startColumn
        if (typeof cell.value === 'number' && at < count) found[at] = cell.value
      }
    }
    values.push(...found)
  }
  return values
}

function paintSparkline(context: CanvasRenderingContext2D, box: Box, group: SparklineGroup, values: readonly (number | undefined)[]): void {
  const numbers = values.filter(value => value !== undefined)
  const [width, height] = [box.width - 1 - 2 * MARGIN, box.height - 1 - 2 * MARGIN]
  if (numbers.length === 0 || width <= 0 || height <= 0) return
  const { type, color = COLOR } = group
  // Takes the values themselves, not `heights`: among the 1 and -1 of a stacked chart the lowest
  // and highest could not be told.
  const pointColor = pointColorsOf(group, values)
  const isLine = type === 'line'
  // Only the sign counts here, so 40 becomes 1 and -3 becomes -1. Gaps and zeros pass through
  // unchanged.
  const heights = type === 'stacked' ? values.map(value => value && Math.sign(value)) : values
  // Columns start from zero, so their range has to include it. Values from 20 to 30 span just that
  // as a line, but 0 to 30 as columns.
  const [least, most] = [Math.min(...numbers, ...(isLine ? [] : [0])), Math.max(...numbers, ...(isLine ? [] : [0]))]
  const [low, high] = type === 'stacked' ? [-1, 1] : [least, most]
  // Canvas y grows downwards, so `high` lands at the top. Equal bounds would divide by zero; a
  // flat line runs through the middle instead.
  const yOf = (value: number): number => box.y + MARGIN + (high === low ? height / 2 : ((high - value) / (high - low)) * height)
  if (isLine) {
    // A single value would divide by zero without the `Math.max`; it goes to the left edge.
    const xOf = (at: number): number => box.x + MARGIN + (at / Math.max(1, values.length - 1)) * width
    paintLine(context, heights, xOf, yOf, color)
    // After the line, so that the dots lie on top of it.
    for (const [at, value] of values.entries()) {
      const dot = value === undefined ? undefined : pointColor(at)
      if (dot) paintDot(context, xOf(at), yOf(value!), dot)
    }
    return
  }
  const step = width / values.length
  for (const [at, value] of heights.entries()) {
    // Gaps and zeros get no column.
    if (!value) continue
    context.fillStyle = pointColor(at) ?? color
    // A column reaches from its value to zero: gains stand on that line, losses hang from it.
    const [top, bottom] = [yOf(Math.max(0, value)), yOf(Math.min(0, value))]
    // Never thinner or lower than 1, or many values and tiny ones would fade away.
    context.fillRect(box.x + MARGIN + step * (at + GAP / 2), top, Math.max(1, step * (1 - GAP)), Math.max(1, bottom - top))
  }
}

/** The colours of the points that stand out, by their places. */
function pointColorsOf(
  { type, pointColors = {} }: SparklineGroup,
  values: readonly (number | undefined)[],
): (at: number) => string | undefined {
  const numbers = values.filter(value => value !== undefined)
  const [low, high] = [Math.min(...numbers), Math.max(...numbers)]
  // Gaps do not count, so the first point is the first number even when empty cells precede it.
  const [first, last] = [values.findIndex(value => value !== undefined), values.findLastIndex(value => value !== undefined)]
  const isOne: Record<(typeof SPARKLINE_POINTS)[number], (at: number) => boolean> = {
    markers: () => type === 'line',
    negative: at => values[at]! < 0,
    first: at => at === first,
    last: at => at === last,
    // Equal values all count: in 2, 5, 2 both ends are low.
    low: at => values[at] === low,
    high: at => values[at] === high,
  }
  const shown = SPARKLINE_POINTS.filter(point => pointColors[point])
  return at => {
    // A point can be several of these at once. Among those with a colour, the last in the order of
    // `SPARKLINE_POINTS` wins.
    const point = shown.findLast(one => isOne[one](at))
    return point && pointColors[point]
  }
}

function paintDot(context: CanvasRenderingContext2D, x: number, y: number, color: string): void {
  context.fillStyle = color
  context.beginPath()
  context.arc(x, y, DOT, 0, 2 * Math.PI)
  context.fill()
}

function paintLine(
  context: CanvasRenderingContext2D,
  values: readonly (number | undefined)[],
  xOf: (at: number) => number,
  yOf: (value: number) => number,
  color: string,
): void {
  context.strokeStyle = color
  context.lineWidth = 1.25
  context.lineJoin = 'round'
  context.beginPath()
  // A gap closes the running piece, and the next number starts another with `moveTo`. So 1, 2,
  // gap, 4, 5 gives two pieces within one path, and nothing bridges the gap.
  let isOpen = false
  for (const [at, value] of values.entries()) {
    if (value === undefined) isOpen = false
    else {
      if (isOpen) context.lineTo(xOf(at), yOf(value))
      else context.moveTo(xOf(at), yOf(value))
      isOpen = true
    }
  }
  context.stroke()
}
