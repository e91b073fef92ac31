export { decodeCharacterReferences } from './html-images'
export {
  extractMarkdownImageSources,
  rewriteMarkdownImageSources,
  scanImageSources,
  type ImageSourceRange,
  type ImageSourceScan,
} from './image-sources'
