export { startEditorPage } from './start-page'
export { PlainDocument } from './PlainDocument'
