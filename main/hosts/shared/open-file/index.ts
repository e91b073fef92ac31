export { OpenFile, type FileSave } from './open-file'
export { OpenFiles, filesOf } from './open-files'
