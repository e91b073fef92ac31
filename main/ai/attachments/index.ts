export { parseFileToText, type FileTextResult } from './parse-file'
