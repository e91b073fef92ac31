export { planCellEditsToXlsx } from './save/plan-save'
export { ensureFullCalcOnLoad } from './save/full-calculation'
export type { PivotAddition, PivotRefreshUpdate, WorkbookChanges } from './save/workbook-changes'
export type { WorkbookFeatures } from './save/workbook-features'
export { RefusedError } from './refused-error'
export { DefinedNameError } from './save/refuse-conflicts'
export { isShifting, type StructuralOp } from './grid/operations'
export { showRowsBut } from './grid/row-attributes'
export { USUAL_WIDTH_UNIT, charactersToPx, pxToCharacters, usualColumnPx, type WidthUnit } from './grid/column-widths'
export type { SheetPlan } from './sheets/sheet-plan'

export { newWorkbookParts } from './new-workbook'
export { WORKBOOK_PATH } from './workbook-parts'
export { countsFrom1904, parseSheetElements, resolveWorksheetPath } from './sheets/sheet-elements'

export { editWorkbookChild, editWorksheetChild } from './markup/part-children'

export { areaAround, commonPart, overlaps, partsOutside } from './references/areas'
export { columnToLetters, lettersToColumn, parseA1, parseA1Area, toA1Address, toRef, toSqref } from './references/a1'
export { isArrayFormula } from './references/array-formulas'
export { parseFormula, shiftFormulaText, translateFormula, translateSharedFormula, writeFormula } from './references/formula-references'
export { shiftRuleFormula } from './references/rule-formulas'
export { formulaWords } from './references/formula-text'
export {
  columnKey,
  columnNamesFor,
  renameColumnsInFormula,
  renameTablesInFormula,
  unknownColumn,
  withTableCells,
  withTableNames,
  withoutColumns,
  withoutTableColumns,
  withoutTableNames,
  withoutTables,
  type ColumnRenames,
} from './references/column-names'
export { withFutureFunctionMarkers, withoutFutureFunctionMarkers } from './references/future-functions'
export { SheetMap, formatSheetQualifier, renameSheetInFormula, unquoteSheetName, withoutSheetInRanges } from './references/sheet-names'
export { unlessRefused, movePosition, moveRange, toSheetShifts, type Shift, type ShiftingOp } from './references/shifts'
export { cellTextInAttribute, decodeCellText, escapeCellText } from './cells/cell-text'
export { formulaPartOf, rewriteAllFormulas, type FormulaPart } from './dependents/formula-texts'
export { noteBoxesIn } from './dependents/notes'
export { withoutTableParts } from './dependents/sheet-parts'
export { arrangeTableColumns, movedTablePart, withTableRange } from './dependents/table-parts'
export { writeCellValues, type WrittenCell } from './cells/change-cells'
export { readCellValues, readStoredCells, type StoredCell } from './cells/cell-values'
export { TEXT_ITEM, mendedTexts } from './cells/mended-texts'
export { SharedItems } from './cells/shared-items'
export { withExplicitPositions } from './cells/positions'
export { areasOfArrays } from './cells/spilled-results'
export { SharedFormulas } from './cells/shared-formulas'
export { ANY_WILDCARD, matchesPattern, readPattern } from './wildcards'
export { countBelow, updateSpans, valueAt, type ValueSpan } from './spans'
export { builtInLook, tintedColor, type TableLook, type ThemeColorAt } from './styles/built-in-looks'
export { toArgb } from './styles/cell-format'
export { DEFAULT_SHORT_DATE, shortDateNumFmtId, userShortDate } from '../number-format'
export { DEFAULT_STYLESHEET_XML, addDefaultStylesheet, stylesheetPath, withBaseSections } from './styles/default-stylesheet'
export { readNumberFormats, type NumberFormat } from './styles/number-formats'
export { StylesheetEditor } from './styles/stylesheet'
