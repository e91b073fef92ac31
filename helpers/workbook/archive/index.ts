export { archiveManifest, readEntries, saveArchive, scanEntries } from './archive'
