export { answerAssistantFileRequests } from './assistant-files'
export { documentZoomMenu, editorMenu, fileMenu } from './editor-menu'
export { editorTab, editorPage } from './editor-view'
export { readFailureText, tFiles } from './file-texts'
export { openMade, revealGeneratedFile, writeBeside, writeGeneratedFile } from './generated-file'
export { answerDocumentRequests } from './document-requests'
export { longTask, tellMade, type LongTask } from './long-task'
export { hasUnsavedWork, mayClose, saveThroughPage } from './may-close'
export { SEPARATOR, pageCommands, tidyMenu } from './menu-items'
export { PageRecords } from './page-records'
export { pasteAfterPress } from './paste'
export {
  RecoveryCopies,
  askToRestore,
  findLeftWork,
  hasLeftWork,
  newDraftName,
  offerLeftWork,
  recoveryCopiesOf,
  soundPackage,
  titleOfDraft,
  type DraftStart,
} from './recovery'
export { choosePdfPlace, mergePdfs, printPdf, savePdf, writePdf } from './save-pdf'
export { OpenFile, OpenFiles, type FileSave } from './open-file'
export { askToOverwrite } from './save-questions'
export { readBackOfficeFile, readBackText, readFileStatus, replaceFile, sha256Hex, stateOf, type DiskState, type KnownFile } from './saving'
export { WORD_PICTURE_EXTS, pickWordPicture } from './word-pictures'
