// The open workbook as the user has made it: what he changed, over what the file has. Nothing here is ever changed in place, so undoing
// is going back to an older record.

import type { CellScalar, RichRun, WorkbookStyleEdit, WorkbookThemeState } from '../../../main/xlsx/contract'
import type { ValueSpan } from '../../../main/xlsx/package'
import type { Axis } from './axis'
import type { CellMap } from './cell-map'
import type { FeatureValues } from './features'
import type { FormulaText, Step } from './steps'

export interface Workbook {
  /** In the order of their tabs. */
  sheets: readonly Sheet[]
  /** All that was inserted, removed, moved or renamed since the file was opened. */
  steps: readonly Step[]
  /** The complete new list; missing while it is as in the file. */
  names?: readonly DefinedName[]
  theme?: WorkbookThemeState
  lockStructure?: boolean
}

export interface DefinedName {
  name: string
  /** Without "=". */
  formula: string
  /** The only sheet that knows the name. */
  sheetId?: string
}

export interface Sheet {
  /** The file's, or one of the page's own for a new sheet. */
  id: string
  name: string
  isHidden: boolean
  /** The sheet of the file that shows where nothing was changed: its own, or that of which it is a copy. A new one has none. */
  source?: string
  /** What its tables are called, by their names in the file, where it is a copy. */
  tableNames?: Readonly<Record<string, string>>
  rows: Axis
  columns: Axis
  /** By the ids of rows and columns, as everything that stays with them. */
  cells: CellMap<CellChange>
  rowLooks: readonly ValueSpan<LineLook>[]
  columnLooks: readonly ValueSpan<LineLook>[]
  /** Whole new values, in present places. Those that are missing are as in the file. */
  features: Partial<FeatureValues>
}

/** What was changed of a cell. */
export interface CellChange {
  /** Missing: the file's content stays. */
  content?: CellContent
  /** All changes of its format in one. */
  style?: WorkbookStyleEdit
  /** `style` counts from the default format. */
  isStyleReset?: true
  /** A new link; null takes the old one away. */
  link?: CellLink | null
}

/** To a page, or with "#" to cells of this workbook, which it names as they were called after so many steps. */
export interface CellLink {
  target: string
  steps: number
}

export interface CellContent {
  /** The value; of a formula, the result, as far as it is known. */
  value: CellScalar
  formula?: FormulaText
  rich?: readonly RichRun[]
}

/** What was changed of a row or column. */
export interface LineLook {
  /** In points for rows, in characters for columns. Null: the sheet's default. */
  size?: number | null
  /** The size is that of the texts, and may change with them. */
  isFitted?: boolean
  isHidden?: boolean
  /** The level of its group; 0 for none. */
  level?: number
  isCollapsed?: boolean
  /** The format that new cells of a column take. */
  style?: WorkbookStyleEdit
}

/** Of a sheet that is the copy of another. */
export function copyIdOf({ id, source }: Sheet): string | undefined {
  return source === undefined || source === id ? undefined : id
}

export function sheetOf(workbook: Workbook, id: string): Sheet {
  const sheet = workbook.sheets.find(one => one.id === id)
  if (!sheet) throw new Error(`There is no sheet "${id}".`)
  return sheet
}

export function withSheet(workbook: Workbook, id: string, change: Partial<Sheet>): Workbook {
  return { ...workbook, sheets: workbook.sheets.map(sheet => (sheet.id === id ? { ...sheet, ...change } : sheet)) }
}
