export { AssistantPanel, type AssistantPanelProps } from './AssistantPanel'
export type { AssistantDocument, AssistantTool } from './document-tools'
