export { AssistantSide } from './AssistantSide'
export type { AssistantDocument, AssistantTool } from './document-tools'
