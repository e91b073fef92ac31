export { planCellEditsToXlsx } from './save/plan-save'
export type { OfSheet, PivotAddition, PivotRefreshUpdate, WorkbookChanges } from './save/workbook-changes'
export type { WorkbookFeatures } from './save/workbook-features'
export { DefinedNameError } from './save/refuse-conflicts'
export type { BulkConstantFill, FormulaValue } from './cells/cell-changes'
export type { CellContent, CellEdit } from './cells/cell-text'
export type { StructuralOp } from './grid/operations'
export type { SheetPlan } from './sheets/sheet-plan'

export { PackageEditor, type PackageEntrySource, type PackagePlan } from './parts/editor'
export { memorySource } from './parts/memory-source'
export {
  WORKBOOK_PATH,
  WORKBOOK_RELS_PATH,
  addRelationship,
  maxRelationshipId,
  parseRelationships,
  relationshipIdOf,
  relationshipKind,
  removeRelationships,
  type RelationshipEntry,
} from './parts/relationships'
export { addPartOverride, removePartOverrides } from './parts/content-types'
export { SheetEditError } from './sheets/errors'
export { parseSheetElements, resolveWorksheetPath, type SheetElement } from './sheets/sheet-elements'

export { withDefaultNamespace } from './markup/default-namespace'
export { editWorkbookChild, editWorksheetChild } from './markup/part-children'
export { STYLESHEET_ORDER, WORKBOOK_ORDER, WORKSHEET_ORDER } from './markup/schema-orders'

export { columnToLetters, lettersToColumn, parseA1, parseA1Area, toA1Address, toRef } from './references/a1'
export { parseFormula, translateFormula, translateSharedFormula, writeFormula, type ParsedFormula } from './references/formula-references'
export { bracketEnd, formulaWords, type FormulaWord } from './references/formula-text'
export { withFutureFunctionMarkers, withoutFutureFunctionMarkers } from './references/future-functions'
export { formatSheetQualifier, unquoteSheetName } from './references/sheet-names'
export { StructuralShiftError } from './references/shifts'
export { escapeCellText } from './cells/cell-text'
export { withExplicitPositions } from './cells/positions'
export { toArgb } from './styles/cell-format'
export { DEFAULT_SHORT_DATE, shortDateNumFmtId, shortDatePatternForSystemLocale } from './styles/short-date'
export { StylesheetEditor } from './styles/stylesheet'
