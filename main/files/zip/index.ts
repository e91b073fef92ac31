export { ZipArchive, ZipError, isTextBomb, type ZipEntry, type ZipErrorCode } from './archive'
export { decodeXmlText } from './xml-text'
