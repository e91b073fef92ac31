// What a feature of a sheet is: something that belongs to it beside its cells, rows and columns.

import type { CellStyle, VisualObject, WorkbookSaveRequest, WorkbookSheetResult, WorksheetMetadata } from '../../../main/xlsx/contract'
import type { Follower } from './steps'

/** A sheet as the file has it, without its cells. */
export interface FileSheet extends WorkbookSheetResult {
  /** Until then it seems to have no merged cells, rules or high rows. */
  isLoaded: boolean
  record: WorksheetMetadata
  visuals: readonly VisualObject[]
  /** What conditional formats give to their cells, for the whole workbook. */
  highlightStyles: readonly CellStyle[]
}

/** How one feature is read, follows its cells, and is saved. */
export interface Feature<Value> {
  /** `copyId`: of a sheet that is a copy. */
  inFile: (file: FileSheet, copyId?: string) => Value
  /** After rows or columns were inserted, removed or moved, or a sheet renamed. */
  follow: (value: Value, follower: Follower) => Value
  /** Adds what has changed to the request. `was` is what the file has, in present places. */
  save: (value: Value, was: Value, sheetId: string, request: WorkbookSaveRequest) => void
}

/** What a new sheet has in the place of a file's. */
export const BLANK_SHEET: FileSheet = {
  isLoaded: true,
  rows: [],
  merges: [],
  hyperlinks: [],
  conditionalRules: [],
  dataValidations: [],
  autoFilter: null,
  sheetProtection: null,
  rowBreaks: [],
  colBreaks: [],
  pageSetup: null,
  protectedRanges: [],
  visuals: [],
  highlightStyles: [],
  record: {
    id: '',
    name: '',
    rowCount: 1,
    columnCount: 1,
    columnWidths: [],
    defaultRowHeight: null,
    defaultColumnWidth: null,
    freeze: null,
    hidden: false,
    tabColor: null,
    showGridLines: true,
    tables: [],
    comments: [],
    pivotRanges: [],
    pivotTables: [],
    sparklines: [],
    cellImages: [],
  },
}
