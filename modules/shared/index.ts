export { startEditorPage } from './start-page'
export { FindBar, type FindBarProps, type FindQuery, type FoundMatches } from './FindBar'
export { FIND_STRINGS } from './find-strings'
export { PlainDocument } from './PlainDocument'
