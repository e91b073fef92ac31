export { wholeAnswer } from './pieces'
export { AssistantSide } from './AssistantSide'
export type { AssistantDocument, AssistantTool, RunningAnswer } from './document-tools'
