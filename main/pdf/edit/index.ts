export { applySaveRequest, type AppliedRequest, type SaveOrigin } from './apply-save-request'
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
  type NamedPdf,
  type PagesInserted,
} from './pages'
export { printablePdf } from './printable'
export { listFieldLimits } from './field-limits'
export { lostLetters } from './lost-letters'
export { withEditableTexts } from './editable-texts'
export { drawChangedPage, type PdfTools } from './edit-content'
export type { OpenDocument } from './page-content'
export { checkTextEdits, insertTexts } from './page-texts'
export { drawPageImage, listPageImages } from './page-pictures'
