export { PdfEditError, applySaveRequest, type AppliedRequest, type SaveOrigin } from './apply-save-request'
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
  type SheetLayout,
} from './pages'
