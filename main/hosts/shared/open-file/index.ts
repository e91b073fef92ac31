export { OpenFile, type FileSave } from './open-file'
export { OpenFiles } from './open-files'
