export { docsQueryDirty, requestDocsClose } from './close-protocol'
