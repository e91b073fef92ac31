export { extractMarkdownImageSources, imageSourceChanges, rewriteMarkdownImageSources, scanImageSources } from './image-sources'
