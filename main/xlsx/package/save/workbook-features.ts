// The editors of workbook features that a save calls. They build on this engine, so they are handed to it.

import type { PackageEditor } from '../../../office-graphics/package'
import type {
  CellArea,
  WorkbookChartEdit,
  WorkbookDefinedNamesState,
  WorkbookFilterState,
  WorkbookThemeState,
  WorkbookVisualEdit,
} from '../../contract'
import type { StylesheetEditor } from '../styles/stylesheet'
import type { PivotAddition, PivotRefreshUpdate, WorkbookChanges } from './workbook-changes'

type Entry<Name extends keyof WorkbookChanges> = NonNullable<WorkbookChanges[Name]> extends readonly (infer T)[] ? T : never
/** An addition with the part of its sheet. */
type Placed<T> = Omit<T, 'sheetName'> & { worksheetPath: string }

/** Those that take the text of a part answer the new one. Those that take the editor write through it. */
export interface WorkbookFeatures {
  /** `relsXml` is null where the sheet has no relationships yet, and in the answer where none are needed. */
  applyHyperlinkEdits(
    worksheetXml: string,
    relsXml: string | null,
    edits: Entry<'hyperlinkEdits'>['edits'],
  ): { worksheetXml: string; relsXml: string | null }
  applyCfRules(worksheetXml: string, rules: Entry<'cfStates'>['rules'], stylesheet: StylesheetEditor): string
  applyDvRules(worksheetXml: string, rules: Entry<'dvStates'>['rules']): string
  applySheetProtection(worksheetXml: string, isProtected: boolean): string
  applyProtectedRanges(worksheetXml: string, ranges: Entry<'protectedRangeStates'>['ranges']): string
  applyPageSetupState(worksheetXml: string, state: Entry<'pageSetupStates'>): string
  /** Writes only the rows that a table's filter hides. */
  applyFilterState(worksheetXml: string, state: Entry<'filterStates'>): string
  removeSparklines(worksheetXml: string, cells: readonly string[]): string
  applySparklineAdditions(worksheetXml: string, groups: readonly Entry<'sparklineAdditions'>[]): string
  applyChartEdit(chartXml: string, edit: WorkbookChartEdit): string
  setPivotRefreshOnLoad(cacheDefinitionXml: string): string
  applyThemeState(themeXml: string, state: WorkbookThemeState): string
  applyDefinedNamesState(workbookXml: string, state: WorkbookDefinedNamesState): string
  applyWorkbookProtection(workbookXml: string, lockStructure: boolean): string
  /** Sheets go by their final names here: the workbook part has them already. */
  applyPrintAreas(workbookXml: string, areas: readonly Pick<Entry<'pageSetupStates'>, 'sheetName' | 'printArea' | 'printTitles'>[]): string
  applyFilterNames(workbookXml: string, filters: readonly { sheetName: string; range: CellArea | null }[]): string
  applyVisualEdits(editor: PackageEditor, edits: readonly WorkbookVisualEdit[]): Promise<void>
  applyVisualAdditions(editor: PackageEditor, additions: readonly Placed<Entry<'visualAdditions'>>[]): Promise<void>
  applySheetNotes(editor: PackageEditor, worksheetPath: string, notes: Entry<'noteStates'>['notes']): Promise<void>
  /** `shortDate` is the system's, here and below. */
  applyTableAdditions(editor: PackageEditor, additions: readonly Placed<Entry<'tableAdditions'>>[], shortDate?: string): Promise<void>
  applyTableRange(editor: PackageEditor, range: Entry<'tableRanges'>): Promise<void>
  /** Before any worksheet changes. The parts of those that are moved stay, until `placeTable` gives them their new place. */
  takeOutTables(editor: PackageEditor, changes: Pick<WorkbookChanges, 'tableMoves' | 'tableRemovals'>): Promise<void>
  placeTable(editor: PackageEditor, move: Placed<Entry<'tableMoves'>>): Promise<void>
  applyPivotLayoutExpansions(editor: PackageEditor, updates: readonly Placed<PivotRefreshUpdate>[], shortDate?: string): Promise<void>
  /** After the new tables of the same save, as what follows. */
  applyTableFilter(editor: PackageEditor, tableName: string, filter: WorkbookFilterState['filter']): Promise<void>
  refuseTableNames(editor: PackageEditor, state: WorkbookDefinedNamesState): Promise<void>
  /** Answers the new text of the workbook part. */
  applyPivotAdditions(
    editor: PackageEditor,
    additions: readonly Placed<PivotAddition>[],
    workbookXml: string,
    shortDate?: string,
  ): Promise<string>
}
