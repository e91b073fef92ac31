// What was entered after a change that turns out to be one which no save takes. That shows only after a while, and people type on.

import type { Axis } from '../model/axis'
import type { PlacedValue } from '../model/cell-map'
import { placedLooks } from '../model/edits/lines'
import type { Selection } from '../model/selection'
import { followerOf, formulaNow, type Step } from '../model/steps'
import type { CellChange, CellContent, Sheet, Workbook } from '../model/workbook'

/**
 * `workbook` with the cells, and the looks of rows and columns, that have changed between two later ones. Undefined where rows, columns or
 * sheets have come, gone or moved between them.
 */
export function withLaterEntries(workbook: Workbook, before: Workbook, after: Workbook, kept: number): Workbook | undefined {
  if (before.sheets.length !== after.sheets.length) return undefined
  const sheets = [...workbook.sheets]
  for (const [at, now] of after.sheets.entries()) {
    const then = before.sheets[at]!
    const home = sheets.findIndex(({ id }) => id === now.id)
    if (home === -1 || now.rows !== then.rows || now.columns !== then.columns) return undefined
    const sheet = withLooks(sheets[home]!, then, now)
    sheets[home] = now.cells === then.cells ? sheet : withCells(sheet, then, now, contentBefore(after.steps, kept, now.id))
  }
  return { ...workbook, sheets }
}

/** The same cells. `kept`: so many of the steps were there before. */
export function selectionBefore(selection: Selection, sheetId: string, steps: readonly Step[], kept: number): Selection {
  const { place, areas } = followerOf(wayBack(steps.slice(kept)) ?? [], sheetId)
  return { active: place(selection.active) ?? selection.active, ranges: areas(selection.ranges) }
}

/** Undefined where rows have come or moved: formulas may name them. */
function wayBack(steps: readonly Step[]): Step[] | undefined {
  const back = steps.toReversed().map((step): Step | undefined => {
    if (step.kind === 'rename') return { kind: 'rename', from: step.to, to: step.from }
    if (step.kind === 'columns' || step.kind === 'tables') return { ...step, names: step.names.map(([old, now]) => [now, old] as const) }
    const { op } = step
    if (op.kind === 'remove-rows') return { ...step, op: { ...op, kind: 'insert-rows' } }
    return op.kind === 'remove-cols' ? { ...step, op: { ...op, kind: 'insert-cols' } } : undefined
  })
  return back.includes(undefined) ? undefined : (back as Step[])
}

type ContentBefore = (content: CellContent) => CellContent | undefined

function contentBefore(steps: readonly Step[], kept: number, sheetId: string): ContentBefore {
  return content => {
    const { formula } = content
    if (!formula || formula.steps <= kept) return content
    const back = wayBack(steps.slice(kept, formula.steps))
    return back && { ...content, formula: { text: formulaNow({ text: formula.text, steps: 0 }, back, sheetId), steps: kept } }
  }
}

/** Sizes and formats of rows and columns go by their ids. A line that is not there must leave none: the next new one may get its id. */
function withLooks(sheet: Sheet, then: Sheet, now: Sheet): Sheet {
  const there = (axis: Axis, looks: Sheet['rowLooks']): Sheet['rowLooks'] =>
    placedLooks(axis, looks)
      .flatMap(({ start, end, value }) => axis.spans(start, end).map(({ id, count }) => ({ start: id, end: id + count - 1, value })))
      .toSorted((a, b) => a.start - b.start)
  return {
    ...sheet,
    ...(now.rowLooks !== then.rowLooks && { rowLooks: there(sheet.rows, now.rowLooks) }),
    ...(now.columnLooks !== then.columnLooks && { columnLooks: there(sheet.columns, now.columnLooks) }),
  }
}

/** Only in rows and columns that are there. */
function withCells(sheet: Sheet, then: Sheet, now: Sheet, asBefore: ContentBefore): Sheet {
  const changes = Array.from(now.cells.changesSince(then.cells)).flatMap(({ row, column, value, old }): PlacedValue<CellChange>[] => {
    if (!value || sheet.rows.placeOf(row) === undefined || sheet.columns.placeOf(column) === undefined) return []
    const { content: entered, ...look } = value
    const isEntered = entered !== undefined && entered !== old?.content
    const content = isEntered ? asBefore(entered) : sheet.cells.get(row, column)?.content
    return isEntered && !content ? [] : [{ row, column, value: { ...look, ...(content && { content }) } }]
  })
  return { ...sheet, cells: sheet.cells.with(changes) }
}
