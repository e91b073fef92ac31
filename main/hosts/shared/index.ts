export { answerAssistantFileRequests } from './assistant-files'
export { RecoveryCopies, askToRestore, newDraftName, offerCopy } from './recovery'
export {
  NO_FILE,
  WritableFiles,
  readFileStatus,
  replaceFile,
  sha256Hex,
  stateOf,
  writtenState,
  type DiskState,
  type KnownFile,
} from './saving'
export { addEditorView } from './editor-view'
export { tFiles } from './file-texts'
export { SEPARATOR, pageCommands, tidyMenu } from './menu-items'
export { savePdf } from './save-pdf'
export { openGeneratedFile } from './generated-file'
export { PageRecords } from './page-records'
export { mayClose } from './may-close'
export { askToCloseAnyway, askToOverwrite, writeFailureText } from './save-questions'
export { WORD_PICTURE_EXTS, pickWordPicture } from './word-pictures'
