export { sha256Hex } from './digest'
export { diskChangedExternally, readFileStatus, type DiskState } from './disk-state'
export { openGeneratedFile } from './generated-file'
export { PageQuestion, type QuestionOptions } from './page-question'
