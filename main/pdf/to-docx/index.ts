export { rebuildDocx } from './rebuild-docx'
