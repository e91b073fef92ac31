export { ZipArchive, ZipError, type ZipEntry, type ZipErrorCode } from './archive'
export { crc32, deflateRaw, inflateRaw } from './deflate'
