export { saveDocument, saveDocumentAs, saveDocumentAsNew } from './save-document'
