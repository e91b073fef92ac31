export { applyEdits } from './apply-edits'
export { EditError, refusalOf } from './edit-error'
export { WORDS, forgetWords } from './forget-words'
export { ChangedPages, type AddedObject, type PageChanges } from './changed-pages'
export {
  rectOf,
  removeObjects,
  transformObject,
  visitPages,
  type EditedPage,
  type OpenDocument,
  type PdfVerifyFailure,
} from './edited-pages'
