export { applySheetNotes } from './sheet-notes'
export { commentsPartXml, type Note } from './comments-part'
export { noteBoxesPartXml } from './note-boxes'
