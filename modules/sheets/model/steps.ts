// How cells, areas and formulas follow what was inserted, removed, moved and renamed: by the same rules as when the file is saved.

import type { CellArea } from '../../../main/xlsx/contract'
import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import {
  SheetMap,
  movePosition,
  moveRange,
  renameSheetInFormula,
  shiftFormulaText,
  shiftRuleFormula,
  toSheetShifts,
  toSqref,
  unlessRefused,
  renameColumnsInFormula,
  renameTablesInFormula,
  type ShiftingOp,
} from '../../../main/xlsx/package'

export type Step =
  /** Sheets go by the names that they had then. */
  | { kind: 'shift'; sheetId: string; sheetName: string; op: ShiftingOp }
  | { kind: 'rename'; from: string; to: string }
  /** Old and new names of columns. */
  | { kind: 'columns'; table: string; names: readonly (readonly [old: string, now: string])[]; isInFile: boolean }
  /** What a copied sheet, and copies of it, call the tables that have come along. */
  | { kind: 'tables'; sheetIds: readonly string[]; names: readonly (readonly [old: string, now: string])[] }

/** Without "=". It holds as written after so many steps; `formulaNow` tells what it is by now. */
export interface FormulaText {
  text: string
  steps: number
}

export interface Place {
  row: number
  column: number
}

/** What belongs to one sheet, after some steps. */
export interface Follower {
  /** Undefined when its cell is gone. */
  place: (place: Place) => Place | undefined
  /** Undefined when nothing is left of it. */
  area: (area: CellArea) => CellArea | undefined
  areas: (areas: readonly CellArea[]) => CellArea[]
  formula: (text: string) => string
  /** The same with "#REF!" for cells that are gone, which else stay named as they were. */
  marked: (text: string) => string
  table: (name: string) => string
  /** The formula of a rule, told for the first of the cells that it holds for. */
  ruleFormula: (text: string, areas: readonly CellArea[]) => string
}

/** `sheetId` is empty for what names stand for. */
export function followerOf(steps: readonly Step[], sheetId: string): Follower {
  const own = toSheetShifts(steps.flatMap(step => (step.kind === 'shift' && step.sheetId === sheetId ? step.op : [])))
  const area = (old: CellArea): CellArea | undefined =>
    unlessRefused(old, () => {
      const rows = moveRange(old.startRow, old.endRow, own.row, LAST_ROW)
      const columns = moveRange(old.startColumn, old.endColumn, own.column, LAST_COLUMN)
      return rows && columns ? { startRow: rows.start, startColumn: columns.start, endRow: rows.end, endColumn: columns.end } : undefined
    })
  const areas = (old: readonly CellArea[]): CellArea[] => old.flatMap(one => area(one) ?? [])
  return {
    place({ row, column }) {
      const [newRow, newColumn] = [movePosition(row, own.row), movePosition(column, own.column)]
      return newRow === null || newColumn === null ? undefined : { row: newRow, column: newColumn }
    },
    area,
    areas,
    formula: text => steps.reduce((old, step) => followStep(old, step, sheetId), text),
    marked: text => steps.reduce((old, step) => followStep(old, step, sheetId, { marksGone: true }), text),
    table: name => steps.reduce((old, step) => (isOfTables(step, sheetId) ? (tablesOf(step).get(old.toLowerCase()) ?? old) : old), name),
    ruleFormula(text, ranges) {
      let formula = text
      let cells = ranges
      for (const step of steps) {
        formula = followStep(formula, step, sheetId, { marksGone: true, ruleCells: toSqref(cells) })
        if (step.kind === 'shift') cells = followerOf([step], sheetId).areas(cells)
      }
      return formula
    },
  }
}

/** For what a copied sheet shows of itself, as the file has it: there it names the original. */
export function copyFollower(original: string, copyId: string): Follower {
  return followerOf([{ kind: 'rename', from: original, to: copyAlias(copyId) }], copyId)
}

/** What a copied sheet is called before the step that gives it its name. */
export function copyAlias(copyId: string): string {
  return `?${copyId}`
}

/** The formula of a cell as it is by now. */
export function formulaNow({ text, steps: from }: FormulaText, steps: readonly Step[], sheetId: string): string {
  return from === steps.length ? text : steps.slice(from).reduce((old, step) => followStep(old, step, sheetId), text)
}

/** Where a link leads by now: cells of this workbook may have moved, and sheets been renamed. */
export function linkNow({ target, steps: from }: { target: string; steps: number }, steps: readonly Step[], sheetId: string): string {
  return target.startsWith('#') ? `#${formulaNow({ text: target.slice(1), steps: from }, steps, sheetId)}` : target
}

/**
 * The same for a save, which gives the columns of the file's own tables their new names when all else is written: the old ones may by then be
 * those of others.
 */
export function formulaForSave({ text, steps: from }: FormulaText, steps: readonly Step[], sheetId: string): string {
  const isLast = (step: Step): boolean => step.kind === 'columns' && step.isInFile
  if (!text.includes('[') || !steps.some(isLast)) return formulaNow({ text, steps: from }, steps, sheetId)
  const before = steps.slice(0, from).reduceRight((now, step, at) => {
    if (step.kind !== 'columns' || !step.isInFile) return now
    const names = step.names.map(([old, name]) => [name, old] as const)
    return withCopies(step.table, steps.slice(at)).reduce((formula, table) => withColumnsNamed(formula, table, names), now)
  }, text)
  const others = steps.slice(from).filter(step => !isLast(step))
  return formulaNow({ text: before, steps: 0 }, others, sheetId)
}

/** A table, and what later copies of its sheet have made of it. */
function withCopies(table: string, later: readonly Step[]): string[] {
  const tables = [table]
  for (const step of later) {
    if (step.kind === 'tables') tables.push(...tables.flatMap(one => tablesOf(step).get(one.toLowerCase()) ?? []))
  }
  return tables
}

type TablesStep = Extract<Step, { kind: 'tables' }>

function isOfTables(step: Step, sheetId: string): step is TablesStep {
  return step.kind === 'tables' && step.sheetIds.includes(sheetId)
}

/** By old names in small letters. */
function tablesOf({ names }: TablesStep): Map<string, string> {
  return new Map(names.map(([old, now]) => [old.toLowerCase(), now]))
}

function withColumnsNamed(formula: string, table: string, names: readonly (readonly [old: string, now: string])[]): string {
  return renameColumnsInFormula(formula, new Map([[table.toLowerCase(), new Map(names.map(([old, now]) => [old.toLowerCase(), now]))]]))
}

/** `ruleCells`: the ranges for whose first cell the formula is told. */
function followStep(
  formula: string,
  step: Step,
  home: string,
  { marksGone = home === '', ruleCells }: { marksGone?: boolean; ruleCells?: string } = {},
): string {
  if (step.kind === 'rename') return renameSheetInFormula(formula, new SheetMap([[step.from, step.to]]))
  if (step.kind === 'columns') return withColumnsNamed(formula, step.table, step.names)
  if (step.kind === 'tables') return isOfTables(step, home) ? renameTablesInFormula(formula, tablesOf(step)) : formula
  const context = {
    sheets: new SheetMap([[step.sheetName, toSheetShifts([step.op])]]),
    ...(step.sheetId === home && { home: step.sheetName }),
    onlyFixed: home === '',
    marksGone,
  }
  return unlessRefused(formula, () => (ruleCells ? shiftRuleFormula(formula, ruleCells, context) : shiftFormulaText(formula, context)))
}
