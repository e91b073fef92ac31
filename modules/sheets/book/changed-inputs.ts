// What has become of a workbook since the engine got it: whether it can go on from there, and what it must be told.

import type { WorkbookRecalcRequest, WorkbookShift } from '../../../main/xlsx/contract'
import { areaText } from '../model/selection'
import { inPieces } from '../model/save-request'
import { followerOf, formulaNow, type Step } from '../model/steps'
import type { CellContent, DefinedName, Sheet, Workbook } from '../model/workbook'
import type { Book } from './book'
import { showsAlike } from './shown-rows'

export type Input = WorkbookRecalcRequest['edits'][number]

const MAX_SHIFTS = 1000

/** Whether cells have the same places, and names mean the same. */
export function isSameFrame(base: Workbook, workbook: Workbook): boolean {
  return shiftsSince(base, workbook)?.length === 0
}

/**
 * What has happened to rows and columns since then. Undefined for more than that: the engine cannot follow other sheets, tables and names,
 * and needs a draft of the workbook.
 */
export function shiftsSince(base: Workbook, workbook: Workbook): WorkbookShift[] | undefined {
  const steps = workbook.steps.slice(base.steps.length)
  const areSheetsKept =
    base.sheets.length === workbook.sheets.length &&
    workbook.sheets.every(({ id, name }) => base.sheets.some(sheet => sheet.id === id && sheet.name === name))
  if (!areSheetsKept || !areNamesKept(base.names, workbook.names, steps) || !base.steps.every((step, at) => step === workbook.steps[at]))
    return undefined
  if (steps.some(({ kind }) => kind !== 'shift') || changedTables(base, steps) !== changedTables(workbook)) return undefined
  // A new sheet may have come and gone meanwhile.
  const ids = new Set(workbook.sheets.map(({ id }) => id))
  const shifts = steps.flatMap(step => (step.kind === 'shift' && ids.has(step.sheetId) ? inPieces(step.op, step.sheetId) : []))
  return shifts.length > MAX_SHIFTS ? undefined : shifts
}

function areNamesKept(old: Workbook['names'], now: Workbook['names'], steps: readonly Step[]): boolean {
  if (old === now) return true
  const { formula: followed } = followerOf(steps, '')
  const isKept = ({ name, formula, sheetId }: DefinedName, at: number): boolean =>
    now![at]!.name === name && now![at]!.sheetId === sheetId && now![at]!.formula === followed(formula)
  return old !== undefined && old.length === now?.length && old.every(isKept)
}

/** Formulas may name those that are new, or reach further than in the file. */
function changedTables({ sheets }: Workbook, steps: readonly Step[] = []): string {
  return sheets
    .flatMap(({ id, features }) => {
      const { area } = followerOf(steps, id)
      return (features.tables ?? []).flatMap(({ name, added, hasNewRange, moved, range, columns = [] }) => {
        const now = added || hasNewRange || moved ? area(range) : undefined
        return now ? `${id}:${name}:${areaText(now)}:${JSON.stringify(columns.filter(Boolean))}` : []
      })
    })
    .join()
}

export function showsSameRows(base: Workbook, workbook: Workbook): boolean {
  return workbook.sheets.every(sheet =>
    showsAlike(
      base.sheets.find(({ id }) => id === sheet.id),
      sheet,
    ),
  )
}

/** What was entered since. Undefined for a cell that has got its old content back, when nobody knows it here. */
export function* inputsOver(base: Workbook, workbook: Workbook, book: Book): Generator<Input | undefined> {
  for (const sheet of workbook.sheets) {
    const old = base.sheets.find(({ id }) => id === sheet.id)
    if (!old || old.cells === sheet.cells) continue
    for (const { row: rowId, column: columnId, value, old: before } of sheet.cells.changesSince(old.cells)) {
      if (value?.content === before?.content) continue
      const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
      if (row === undefined || column === undefined) continue
      const content = value?.content ?? contentInFile(book, sheet, rowId, columnId)
      yield content && { sheetId: sheet.id, row, column, input: inputOf(content, workbook, sheet.id) }
    }
  }
}

export function contentInFile(book: Book, sheet: Sheet, rowId: number, columnId: number): CellContent | undefined {
  const { file } = book
  const { source, rows, columns } = sheet
  if (source === undefined || rowId >= rows.length || columnId >= columns.length) return { value: null }
  if (file.isResult(source, rowId, columnId)) return { value: null }
  const stored = file.cells.peek(source, rowId, columnId)
  if (stored === undefined) return undefined
  return { value: stored?.value ?? null, ...(stored?.formula !== undefined && { formula: book.formulaInFile(sheet, stored.formula) }) }
}

/** As an English user would type it. An apostrophe keeps a text from being taken for more. */
function inputOf({ value, formula }: CellContent, { steps }: Workbook, sheetId: string): string {
  if (formula) return `=${formulaNow(formula, steps, sheetId)}`
  if (value === null) return ''
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'number' ? String(value) : `'${value}`
}
