export { cancelDrafting, startDrafting } from './drafting'
export { chatDigest, listStructureTemplates, searchLibrary } from './library'
