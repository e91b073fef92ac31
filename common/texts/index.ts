export { SHARED_WORDS } from './shared-words'
export type { SharedWord, SharedWords } from './en'
