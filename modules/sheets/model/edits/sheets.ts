// Changes of the set of sheets.

import { LAST_COLUMN, LAST_ROW } from '../../../../main/xlsx/contract'
import { Axis } from '../axis'
import { CellMap, type PlacedValue } from '../cell-map'
import { DRAWINGS } from '../features/drawings'
import { SPARKLINES } from '../features/sparklines'
import { TABLES, copiedTable } from '../features/tables'
import { copyAlias, followerOf, formulaNow, type Follower, type Step } from '../steps'
import { sheetOf, withSheet, type CellChange, type Sheet, type Workbook } from '../workbook'
import { withStep } from './lines'

const MAX_NAME = 31

export function blankSheet(id: string, name: string, source?: string): Sheet {
  return {
    id,
    name,
    isHidden: false,
    ...(source !== undefined && { source }),
    rows: Axis.asInFile(LAST_ROW + 1),
    columns: Axis.asInFile(LAST_COLUMN + 1),
    cells: CellMap.EMPTY,
    rowLooks: [],
    columnLooks: [],
    features: {},
  }
}

/** `at` is its place among the tabs. */
export function addSheet(workbook: Workbook, sheet: Sheet, at: number): Workbook {
  return { ...workbook, sheets: workbook.sheets.toSpliced(at, 0, sheet) }
}

interface CopiedSheet {
  id: string
  name: string
  /** What its tables are called, by the names of the originals. */
  tables?: ReadonlyMap<string, string>
}

/**
 * The copy begins as the file has the sheet, and gets the same changes after that: so it will be saved. Its charts show its own cells, and
 * its formulas read its own tables.
 */
export function duplicateSheet(workbook: Workbook, id: string, { id: newId, name, tables = new Map() }: CopiedSheet): Workbook {
  const original = sheetOf(workbook, id)
  // The original may be a copy itself.
  const inFile = new Map(Object.entries(original.tableNames ?? {}).map(([old, now]) => [now, old]))
  const tableNames = Array.from(tables, ([old, now]) => [inFile.get(old) ?? old, now] as const)
  const repeated = workbook.steps.flatMap((step): Step[] =>
    step.kind === 'shift' && step.sheetId === id ? [{ ...step, sheetId: newId, sheetName: name }] : [],
  )
  const ofTables: Step = { kind: 'tables', sheetIds: [newId], names: [...tables] }
  const steps: Step[] = [
    ...workbook.steps.map(step =>
      step.kind === 'tables' && step.sheetIds.includes(id) ? { ...step, sheetIds: [...step.sheetIds, newId] } : step,
    ),
    { kind: 'rename', from: copyAlias(newId), to: name },
    ...(tables.size > 0 ? [ofTables] : []),
    ...repeated,
  ]
  const own = ownFollower(original, { id: newId, name, tables })
  // Formulas that the user has entered are written as they are by now, so that the repeated steps do not move them again.
  const cells = CellMap.of(
    Array.from(original.cells, ({ row, column, value }): PlacedValue<CellChange> => {
      const formula = value.content?.formula
      if (!formula) return { row, column, value }
      const text = own.formula(formulaNow(formula, workbook.steps, id))
      return { row, column, value: { ...value, content: { ...value.content!, formula: { text, steps: steps.length } } } }
    }),
  )
  const { pivotTables: _, ...features } = original.features
  if (features.drawings) features.drawings = DRAWINGS.follow(features.drawings, own)
  if (features.sparklines) features.sparklines = SPARKLINES.follow(features.sparklines, own)
  if (features.tables) features.tables = TABLES.follow(features.tables, own).map(table => copiedTable(table, id, newId))
  const ownTables = tables.size > 0 && { tableNames: Object.fromEntries(tableNames) }
  const copy: Sheet = { ...original, id: newId, name, isHidden: false, cells, features, ...ownTables }
  return addSheet({ ...workbook, steps }, copy, workbook.sheets.indexOf(original) + 1)
}

/** For what shows cells of its own sheet: on the copy, it shows those of the copy. */
export function ownFollower(original: Sheet, { id, name, tables = new Map() }: CopiedSheet): Follower {
  return followerOf(
    [
      { kind: 'rename', from: original.name, to: name },
      { kind: 'tables', sheetIds: [id], names: [...tables] },
    ],
    id,
  )
}

export function removeSheet(workbook: Workbook, id: string): Workbook {
  return { ...workbook, sheets: workbook.sheets.filter(sheet => sheet.id !== id) }
}

export function renameSheet(workbook: Workbook, id: string, name: string): Workbook {
  const { name: old } = sheetOf(workbook, id)
  return old === name ? workbook : withSheet(withStep(workbook, { kind: 'rename', from: old, to: name }), id, { name })
}

export function hideSheet(workbook: Workbook, id: string, isHidden: boolean): Workbook {
  return withSheet(workbook, id, { isHidden })
}

/** `to` is its new place among the tabs. */
export function moveSheet(workbook: Workbook, id: string, to: number): Workbook {
  const sheet = sheetOf(workbook, id)
  return { ...workbook, sheets: workbook.sheets.filter(one => one !== sheet).toSpliced(to, 0, sheet) }
}

export type SheetNameFault = 'empty' | 'long' | 'characters' | 'taken'

/** Control characters, half a letter of two units and the last two characters of all cannot be written into a file. */
// oxlint-disable-next-line no-control-regex
const FORBIDDEN = /[\\/?*[\]:\u0000-\u0008\u000B\u000C\u000E-\u001F\p{Cs}\uFFFE\uFFFF]/u

/** Undefined for a name that the sheet may have. */
export function sheetNameFault(workbook: Workbook, name: string, ownId?: string): SheetNameFault | undefined {
  if (name.trim() === '') return 'empty'
  if (name.length > MAX_NAME) return 'long'
  if (FORBIDDEN.test(name) || name.startsWith("'") || name.endsWith("'")) return 'characters'
  return isTaken(workbook, name, ownId) ? 'taken' : undefined
}

function isTaken({ sheets }: Workbook, name: string, ownId?: string): boolean {
  return sheets.some(sheet => sheet.id !== ownId && sheet.name.toLowerCase() === name.toLowerCase())
}

/** The first name of this kind that no sheet has: "Sheet 4", or "Costs (2)" for a copy. */
export function freeSheetName(workbook: Workbook, nameOf: (number: number) => string, from: number): string {
  for (let number = from; ; number++) {
    const name = nameOf(number)
    // Other faults come from the name of the file's own sheet, and no number mends them.
    if (!isTaken(workbook, name)) return name
  }
}
