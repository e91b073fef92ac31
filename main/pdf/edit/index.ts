export { PdfEditError, applySaveRequest, type AppliedRequest, type SaveOrigin } from './apply-save-request'
export { createBlankPdf } from './blank-pdf'
export {
  cropPages,
  extractPages,
  insertBlankPage,
  insertPdf,
  mergePdfs,
  placeOnSheets,
  replacePages,
  setPageSize,
  splitIntoTiles,
  splitPdf,
  type PagesInserted,
  type SheetLayout,
} from './pages'
