export { ZipArchive, ZipError, type ZipErrorCode } from './archive'
