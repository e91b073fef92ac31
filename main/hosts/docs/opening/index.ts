export { loadDocx, openWithPassword } from './open-document'
