export { cancelDrafting, startDrafting } from './drafting'
export { chatDigest, libraryAddress, listStructureTemplates, searchLibrary } from './library'
