export { rebuildDocx, type RebuildDocxOptions, type RebuiltDocx } from './rebuild-docx'
