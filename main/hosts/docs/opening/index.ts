export { loadDocx, openWithPassword } from './open-document'
export { Originals } from './originals'
