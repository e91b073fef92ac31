export { ZipArchive, ZipError, type ZipEntry, type ZipErrorCode } from './archive'
