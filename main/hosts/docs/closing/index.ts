export { docsQueryDirty, readCloseState, requestDocsClose } from './close-protocol'
