export { parseFileToText } from './parse-file'
