export { applyEdits } from './apply-edits'
export {
  rectOf,
  removeObjects,
  transformObject,
  visitPages,
  writePageContent,
  type EditedPage,
  type OpenDocument,
  type PdfVerifyFailure,
} from './edited-pages'
