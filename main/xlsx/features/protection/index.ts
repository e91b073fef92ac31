export { SheetProtectionError, applyProtectedRanges, applySheetProtection, applyWorkbookProtection } from './protection'
