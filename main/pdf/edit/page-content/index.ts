export { applyEdits } from './apply-edits'
export { EditError, refusalOf } from './edit-error'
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
