// Changes of the set of sheets.

import { LAST_COLUMN, LAST_ROW } from '../../../../main/xlsx/contract'
import { Axis } from '../axis'
import { CellMap, type PlacedValue } from '../cell-map'
import { DRAWINGS } from '../features/drawings'
import { SPARKLINES } from '../features/sparklines'
import { copyAlias, followerOf, formulaNow, type Step } from '../steps'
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

/**
 * The copy begins as the file has the sheet, and gets the same changes after that: so it will be saved. Its charts show its own cells.
 * Tables cannot be copied.
 */
export function duplicateSheet(workbook: Workbook, id: string, newId: string, name: string): Workbook {
  const original = sheetOf(workbook, id)
  const repeated: Step[] = workbook.steps.flatMap(step =>
    step.kind === 'shift' && step.sheetId === id ? { ...step, sheetId: newId, sheetName: name } : [],
  )
  const steps: Step[] = [...workbook.steps, { kind: 'rename', from: copyAlias(newId), to: name }, ...repeated]
  // Formulas that the user has entered are written as they are by now, so that the repeated steps do not move them again.
  const cells = CellMap.of(
    Array.from(original.cells, ({ row, column, value }): PlacedValue<CellChange> => {
      const formula = value.content?.formula
      if (!formula) return { row, column, value }
      const text = formulaNow(formula, workbook.steps, id)
      return { row, column, value: { ...value, content: { ...value.content!, formula: { text, steps: steps.length } } } }
    }),
  )
  const { tables: _, pivotTables: __, ...features } = original.features
  const { drawings, sparklines } = features
  const renamed = followerOf([{ kind: 'rename', from: original.name, to: name }], newId)
  if (drawings) features.drawings = DRAWINGS.follow(drawings, renamed)
  if (sparklines) features.sparklines = SPARKLINES.follow(sparklines, renamed)
  const copy: Sheet = { ...original, id: newId, name, isHidden: false, cells, features }
  return addSheet({ ...workbook, steps }, copy, workbook.sheets.indexOf(original) + 1)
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
