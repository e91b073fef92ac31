export {
  rectOf,
  removeObjects,
  setMatrix,
  transformObject,
  visitPages,
  writePageContent,
  type EditedPage,
  type OpenDocument,
  type PdfVerifyFailure,
} from './edited-pages'
