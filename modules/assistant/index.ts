export { wholeAnswer } from './pieces'
export { AssistantSide } from './AssistantSide'
export { foundPicture } from './found-picture'
export type { AssistantDocument, AssistantTool, ReviewFinding, ReviewedContract, RunningAnswer } from './document-tools'
