export { assistantDocument } from './assistant-document'
