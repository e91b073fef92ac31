// The sizes of a sheet's rows and columns: those of the file, with what the user has changed.

import { charactersToPx, updateSpans, usualColumnPx, type ValueSpan, type WidthUnit } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { hidingFilters } from '../book/filters-now'
import type { Axis } from '../model/axis'
import type { LineLook, Sheet } from '../model/workbook'
import { Lines, type Stretch } from './lines'
import { outlineGroups, type OutlineGroup } from './outline'

/**
 * Works out how many pixels each row and column takes on screen, with 0 for a hidden one. Sizes
 * are first gathered as spans by id: the file's own, over which the user's looks are laid. Then
 * the axis turns ids into present places, giving stretches of neighbours with equal size. Rows
 * pass through one more step, in which filters decide about hiding in their ranges. The finished
 * lines are also handed on to build the outline groups.
 */
interface Size {
  sizePx?: number
  isHidden?: boolean
}

/** The format allows no more. A damaged file may, and would show nothing but one cell. */
const MOST_POINTS = 409.5

const DEFAULT_ROW_PX = 20

export interface SheetLines {
  rows: Lines
  columns: Lines
  rowGroups: readonly OutlineGroup[]
  columnGroups: readonly OutlineGroup[]
}

export function sheetLines(book: Book, sheet: Sheet, unit: WidthUnit): SheetLines {
  const inFile = book.fileSheet(sheet)
  const [rows, columns] = [rowLines(book, sheet), columnLines(book, sheet, unit)]
  const rowLevels = levelSpans(inFile?.rows ?? [], ({ startRow, endRow }) => [startRow, endRow])
  const columnLevels = levelSpans(inFile?.record.columnWidths ?? [], ({ startColumn, endColumn }) => [startColumn, endColumn])
  return {
    rows,
    columns,
    rowGroups: outlineGroups(sheet.rows, rowLevels, sheet.rowLooks, rows),
    columnGroups: outlineGroups(sheet.columns, columnLevels, sheet.columnLooks, columns),
  }
}

function levelSpans<T extends { outlineLevel?: number | undefined }>(
  spans: readonly T[],
  placesOf: (span: T) => [start: number, end: number],
): ValueSpan<number>[] {
  return spans.flatMap(span => {
    const [start, end] = placesOf(span)
    // Level 0 and an absent level both mean no outline, so such lines give no span at all.
    return span.outlineLevel ? { start, end, value: span.outlineLevel } : []
  })
}

function rowLines(book: Book, sheet: Sheet): Lines {
  const inFile = book.fileSheet(sheet)
  // A row without a height gets no `sizePx`, so that `stretchesOf` falls back to the usual size,
  // while its hidden flag still counts.
  const sizes: ValueSpan<Size>[] = (inFile?.rows ?? []).map(({ startRow, endRow, height, hidden }) => ({
    start: startRow,
    end: endRow,
    value: { ...(height !== undefined && { sizePx: pointsToPx(height) }), isHidden: hidden },
  }))
  const { defaultRowHeight } = inFile?.record ?? {}
  // A default height of null or 0 counts as absent too, and gives 20 px.
  const usualPx = defaultRowHeight ? pointsToPx(defaultRowHeight) : DEFAULT_ROW_PX
  // Changes `sizes` in place, so it has to run before the stretches are made from them.
  change(sizes, sheet.rowLooks, size => pointsToPx(size))
  return new Lines(withFilters(stretchesOf(sheet.rows, sizes, usualPx), sheet.rows, hidingFilters(book, sheet), usualPx, sizes))
}

function columnLines(book: Book, sheet: Sheet, unit: WidthUnit): Lines {
  const inFile = book.fileSheet(sheet)
  const sizes: ValueSpan<Size>[] = (inFile?.record.columnWidths ?? []).map(({ startColumn, endColumn, width, hidden }) => ({
    start: startColumn,
    end: endColumn,
    value: { ...(width !== undefined && { sizePx: charactersToPx(width, unit) }), isHidden: hidden },
  }))
  change(sizes, sheet.columnLooks, size => charactersToPx(size, unit))
  return new Lines(stretchesOf(sheet.columns, sizes, usualColumnPx(inFile?.record ?? {}, unit)))
}

function pointsToPx(points: number): number {
  // Whole pixels at 96 to the inch, from points at 72: 15 points give 20 px, and anything above
  // 409.5 points gives 546 px.
  return Math.round((Math.min(points, MOST_POINTS) * 96) / 72)
}

export function pxToPoints(px: number): number {
  // Not rounded, unlike the way there: 25 px give 18.75 points.
  return Math.min((px * 72) / 96, MOST_POINTS)
}

function change(sizes: ValueSpan<Size>[], looks: readonly ValueSpan<LineLook>[], toPx: (size: number) => number): void {
  for (const { start, end, value } of looks) {
    const { size, isHidden } = value
    if (size === undefined && isHidden === undefined) continue
    // Only what the look names is laid over the file's value. A size of null clears the file's
    // size, so the line gets the usual one again; an `isHidden` of false shows a line that the
    // file hides.
    updateSpans(sizes, start, end, old => ({
      ...old,
      ...(size !== undefined && { sizePx: size === null ? undefined : toPx(size) }),
      ...(isHidden !== undefined && { isHidden }),
    }))
  }
}

/**
 * `sizes` go by id and must ascend without overlapping, as the loop stops at the first one beyond
 * the span. Say places 10 to 19 hold ids 5 to 14, and ids 7 and 8 have 30 px: then places 10 and
 * 11 get the usual size, 12 and 13 get 30 px, and 14 to 19 the usual size again.
 */
function stretchesOf(axis: Axis, sizes: readonly ValueSpan<Size>[], usualPx: number): Stretch[] {
  const stretches: Stretch[] = []
  const add = (start: number, count: number, sizePx: number): void => {
    const before = stretches.at(-1)
    if (count <= 0) return
    // Calls come in the order of places and without gaps, so a stretch of equal size can simply
    // grow.
    if (before?.sizePx === sizePx) before.count += count
    else stretches.push({ start, count, sizePx })
  }
  for (const { start, id, count } of axis.spans(0, axis.length - 1)) {
    let next = id
    for (const size of sizes) {
      if (size.end < id) continue
      if (size.start >= id + count) break
      const [first, last] = [Math.max(size.start, id), Math.min(size.end, id + count - 1)]
      // The lines between the previous size and this one. The count is 0 when they touch, and
      // `add` drops that.
      add(start + next - id, first - next, usualPx)
      add(start + first - id, last - first + 1, size.value.isHidden ? 0 : (size.value.sizePx ?? usualPx))
      next = last + 1
    }
    add(start + next - id, id + count - next, usualPx)
  }
  return stretches
}

/** Filters alone say which of their rows are hidden. Tables beside each other have rows in common. */
function withFilters(
  stretches: readonly Stretch[],
  axis: Axis,
  filters: ReturnType<typeof hidingFilters>,
  usualPx: number,
  sizes: readonly ValueSpan<Size>[],
): Stretch[] {
  if (filters.length === 0) return [...stretches]
  // The same heights as if nothing were hidden: a row that the file hides must show again once no
  // filter hides it.
  const shown = stretchesOf(
    axis,
    sizes.map(size => ({ ...size, value: { ...size.value, isHidden: false } })),
    usualPx,
  )
  // Filters remember rows by id, so the place is translated first. With several filters, one that
  // hides the row is enough.
  const isHidden = (row: number): boolean => filters.some(({ conditions }) => conditions.hiddenRows.has(axis.idAt(row)))
  return filters.reduce<Stretch[]>(
    (all, { range }) => {
      const inside: Stretch[] = []
      // Starts below the first row of the range, which keeps the size it had.
      for (const { start, count, sizePx } of shown.flatMap(stretch => cut(stretch, range.startRow + 1, range.endRow))) {
        for (let row = start; row < start + count; row++) {
          const size = isHidden(row) ? 0 : sizePx
          const before = inside.at(-1)
          if (before?.sizePx === size) before.count++
          else inside.push({ start: row, count: 1, sizePx: size })
        }
      }
      // Only the rows below the first one of the range are replaced: for a range from 4 to 9, rows
      // 0 to 4 and those from 10 on stay. Where ranges share rows, the later filter replaces them
      // with equal sizes, because `isHidden` asks all filters.
      return [
        ...all.flatMap(stretch => cut(stretch, 0, range.startRow)),
        ...inside,
        ...all.flatMap(stretch => cut(stretch, range.endRow + 1, axis.length - 1)),
      ]
    },
    [...stretches],
  )
}

/**
 * The part of a stretch between two places, ends included; an empty list if they do not meet.
 */
function cut({ start, count, sizePx }: Stretch, from: number, to: number): Stretch[] {
  const [first, last] = [Math.max(start, from), Math.min(start + count - 1, to)]
  return first <= last ? [{ start: first, count: last - first + 1, sizePx }] : []
}
