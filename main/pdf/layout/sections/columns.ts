// The columns of one stretch of a page.

import { rectCenterX, rectHeight, rectUnionAll, rectWidth, type Interval, type Rect } from '../measures'
import type { TextUnit } from '../records'
import { isItemLabel } from '../../labels'
import { byReadingOrder, type LayoutColumn, type LayoutElement } from './elements'

const MIN_COLUMN_ELEMENTS = 3
const MIN_COLUMN_WIDTH_PT = 24
/** A share of the tallest column's height. */
const COLUMN_BAND_COVER_MIN = 0.35
/** Notes beside a text stand far from it. */
const STANDALONE_MIN_ELEMENTS = 2
const STANDALONE_GUTTER_FACTOR = 2
const EDGE_TOL_PT = 0.01
/** A share of a column's elements: headings stand between the numbers of paragraphs. */
const LABELS_MIN_SHARE = 0.5

interface Columns {
  columns: LayoutColumn[]
  gutters: Interval[]
}

/** Gives up gutters until every column can stand by itself; nothing when none is left. */
export function splitIntoColumns(
  elements: readonly LayoutElement[],
  box: Rect,
  candidates: readonly Interval[],
  gutterMin: number,
): Columns | undefined {
  const gutters = [...candidates]
  while (gutters.length > 0) {
    const columns = splitByGutters(elements, gutters)
    const weak = firstWeakColumn(columns, gutters, gutterMin)
    if (weak < 0) return { columns: columns.map(column => finishColumn(column, box)), gutters }
    const width = (index: number) => (gutters[index] ? gutters[index].hi - gutters[index].lo : Infinity)
    // The narrower of the two beside it; the first and the last column have one only.
    gutters.splice(width(weak) < width(weak - 1) ? weak : weak - 1, 1)
  }
  return undefined
}

function splitByGutters(elements: readonly LayoutElement[], gutters: readonly Interval[]): LayoutElement[][] {
  const bounds = gutters.map(({ lo, hi }) => (lo + hi) / 2)
  const columns: LayoutElement[][] = Array.from({ length: bounds.length + 1 }, () => [])
  for (const element of elements) {
    const x = rectCenterX(element.box)
    const index = bounds.findIndex(bound => x <= bound)
    columns[index < 0 ? bounds.length : index]!.push(element)
  }
  return columns
}

/** -1 when there is none. */
function firstWeakColumn(columns: readonly LayoutElement[][], gutters: readonly Interval[], gutterMin: number): number {
  const boxes = columns.map(column => rectUnionAll(column.map(element => element.box)))
  const tallest = Math.max(...boxes.map(rectHeight))
  const isStrong = (column: readonly LayoutElement[], index: number) =>
    !areLabels(column) &&
    (column.length >= MIN_COLUMN_ELEMENTS || column.some(({ block }) => block?.kind === 'table')) &&
    rectWidth(boxes[index]!) >= MIN_COLUMN_WIDTH_PT &&
    rectHeight(boxes[index]!) >= COLUMN_BAND_COVER_MIN * tallest
  const hasStrong = columns.some(isStrong)
  const isStandalone = (column: readonly LayoutElement[], index: number) =>
    hasStrong &&
    !areLabels(column) &&
    column.length >= STANDALONE_MIN_ELEMENTS &&
    rectWidth(boxes[index]!) >= MIN_COLUMN_WIDTH_PT &&
    [gutters[index - 1], gutters[index]].every(gutter => !gutter || gutter.hi - gutter.lo >= STANDALONE_GUTTER_FACTOR * gutterMin)
  return columns.findIndex((column, index) => !isStrong(column, index) && !isStandalone(column, index))
}

/** Numbers of paragraphs belong to the text beside them. */
function areLabels(column: readonly LayoutElement[]): boolean {
  const count = column.filter(({ unit }) => unit && isItemLabel(textOf(unit))).length
  return count > 0 && count >= LABELS_MIN_SHARE * column.length
}

function textOf({ chars }: TextUnit): string {
  const text = chars.map(char => char.text).join('')
  return text.trim()
}

function finishColumn(elements: LayoutElement[], { y0, y1 }: Rect): LayoutColumn {
  const { x0, x1 } = rectUnionAll(elements.map(element => element.box))
  return { box: { x0, y0, x1, y1 }, elements: elements.toSorted(byReadingOrder) }
}

/** The gaps with something on both sides. */
export function internalGaps(gaps: readonly Interval[], cover: readonly Interval[]): Interval[] {
  return gaps.filter(
    ({ lo, hi }) => cover.some(interval => interval.hi <= lo + EDGE_TOL_PT) && cover.some(interval => interval.lo >= hi - EDGE_TOL_PT),
  )
}
