export { wholeAnswer } from './pieces'
export { AssistantSide } from './AssistantSide'
export { foundPicture } from './found-picture'
export type { AssistantDocument, AssistantTool, RunningAnswer } from './document-tools'
