export { applyProtectedRanges, applySheetProtection, applyWorkbookProtection } from './protection'
