// Changes of whole rows and columns.

import { updateSpans, valueAt, type ShiftingOp, type ValueSpan } from '../../../../main/xlsx/package'
import type { Axis } from '../axis'
import { FEATURE_NAMES, featureOf } from '../features'
import { followerOf, type Step } from '../steps'
import { sheetOf, withSheet, type LineLook, type Sheet, type Workbook } from '../workbook'

/**
 * Inserts, removes and moves whole rows and columns, and sets their looks. The first three become
 * a step, which is added to the workbook's list and followed by features and names, while the
 * sheet gets a new axis. Looks are kept by id, so they need no change when lines shift; they are
 * translated into places only when asked for.
 */
export type Lines = 'rows' | 'columns'

export function insertLines(workbook: Workbook, sheetId: string, lines: Lines, index: number, count: number): Workbook {
  return shift(workbook, sheetId, { kind: lines === 'rows' ? 'insert-rows' : 'insert-cols', index, count })
}

export function removeLines(workbook: Workbook, sheetId: string, lines: Lines, index: number, count: number): Workbook {
  return shift(workbook, sheetId, { kind: lines === 'rows' ? 'remove-rows' : 'remove-cols', index, count })
}

/** `before` is the row in front of which they land, counted before the move. */
export function moveRows(workbook: Workbook, sheetId: string, index: number, count: number, before: number): Workbook {
  return shift(workbook, sheetId, { kind: 'move-rows', index, count, before })
}

/** From one row or column to another, ends included. What is absent stays as it is. */
export function setLineLook(workbook: Workbook, sheetId: string, lines: Lines, from: number, to: number, look: LineLook): Workbook {
  const sheet = sheetOf(workbook, sheetId)
  const name = lines === 'rows' ? 'rowLooks' : 'columnLooks'
  // `updateSpans` works in place, and the list still belongs to the old workbook.
  const looks = [...sheet[name]]
  // Neighbouring places may have distant ids. After two rows are inserted at 5 in a sheet of 100,
  // places 4 to 7 hold ids 4, 100, 101 and 5, which makes three spans to update.
  for (const { id, count } of sheet[lines].spans(from, to)) {
    updateSpans(looks, id, id + count - 1, old => ({
      ...old,
      ...look,
      ...(look.style && { style: { ...old?.style, ...look.style } }),
    }))
  }
  return withSheet(workbook, sheetId, { [name]: looks })
}

/**
 * Takes the id, not the present place.
 */
export function lineLook(sheet: Sheet, lines: Lines, id: number): LineLook | undefined {
  return valueAt(lines === 'rows' ? sheet.rowLooks : sheet.columnLooks, id)
}

/** What was changed of rows or columns, by their present places. */
export function placedLooks(axis: Axis, looks: readonly ValueSpan<LineLook>[]): ValueSpan<LineLook>[] {
  if (looks.length === 0) return []
  // One look may come back in pieces: after that same insertion, a look on ids 4 to 6 lies at
  // place 4 and at places 7 to 8. The result is in the order of places.
  const placed = axis.spans(0, axis.length - 1).flatMap(({ start, id, count }) =>
    looks.flatMap(look => {
      const [first, last] = [Math.max(look.start, id), Math.min(look.end, id + count - 1)]
      return first <= last ? { start: start + first - id, end: start + last - id, value: look.value } : []
    }),
  )
  return placed
}

function shift(workbook: Workbook, sheetId: string, op: ShiftingOp): Workbook {
  const sheet = sheetOf(workbook, sheetId)
  const step: Step = { kind: 'shift', sheetId, sheetName: sheet.name, op }
  const lines: Lines = op.kind === 'insert-cols' || op.kind === 'remove-cols' ? 'columns' : 'rows'
  // The axis is derived from the sheet as it was before the step; `withStep` leaves axes alone, so
  // the two do not get in each other's way.
  return withSheet(withStep(workbook, step), sheetId, { [lines]: shiftedAxis(sheet[lines], op) })
}

function shiftedAxis(axis: Axis, op: ShiftingOp): Axis {
  if (op.kind === 'move-rows') return axis.move(op.index, op.count, op.before)
  return op.kind.startsWith('insert') ? axis.insert(op.index, op.count) : axis.remove(op.index, op.count)
}

/** Everything that the user has changed already follows at once; what the file has follows when it is read. */
export function withStep(workbook: Workbook, step: Step): Workbook {
  // All sheets are gone through, not only the shifted one, since a feature elsewhere may refer to
  // its cells.
  const sheets = workbook.sheets.map(sheet => {
    const follower = followerOf([step], sheet.id)
    const features = Object.fromEntries(
      FEATURE_NAMES.flatMap(name =>
        sheet.features[name] === undefined ? [] : [[name, featureOf(name).follow(sheet.features[name], follower)]],
      ),
    )
    return { ...sheet, features }
  })
  const names = workbook.names?.map(name => ({ ...name, formula: followerOf([step], '').formula(name.formula) }))
  // The step goes to the end, as order counts: formulas and links in cells are not rewritten here,
  // but hold the number of steps that there were when they were entered.
  return { ...workbook, sheets, steps: [...workbook.steps, step], ...(names && { names }) }
}
