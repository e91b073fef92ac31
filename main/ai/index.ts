export { parseFileToText, type FileTextResult } from './attachments'
