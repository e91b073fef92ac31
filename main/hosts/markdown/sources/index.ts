export {
  extractMarkdownImageSources,
  imageSourceChanges,
  rewriteMarkdownImageSources,
  scanImageSources,
  type ImageSourceScan,
} from './image-sources'
