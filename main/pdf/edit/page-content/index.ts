export {
  rectOf,
  removeObjects,
  setMatrix,
  visitPages,
  writePageContent,
  type EditedPage,
  type OpenDocument,
  type PdfVerifyFailure,
} from './edited-pages'
