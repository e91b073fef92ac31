export { applyEdits } from './apply-edits'
export { EditError, refusalOf } from './edit-error'
export { forgetWords, type ChangedPieces } from './forget-words'
export {
  rectOf,
  removeObjects,
  transformObject,
  visitPages,
  type EditedPage,
  type OpenDocument,
  type PdfVerifyFailure,
} from './edited-pages'
export { writePageContent } from './write-content'
