export { sha256Hex } from './digest'
export { NO_FILE, readFileStatus, stateOf, writtenState, type DiskState } from './disk-state'
export { replaceFile, type KnownFile } from './replace-file'
export { WritableFiles } from './writable-files'
