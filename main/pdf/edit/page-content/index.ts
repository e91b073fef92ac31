export { applyEdits } from './apply-edits'
export { EditError, refusalOf } from './edit-error'
export { WORDS, forgetWords } from './forget-words'
export { ChangedPages, seenMarks, type AddedObject, type PageChanges, type SeenMark } from './changed-pages'
export {
  rectOf,
  removeObjects,
  transformObject,
  visitPages,
  type EditedPage,
  type OpenDocument,
  type PdfVerifyFailure,
} from './edited-pages'
