export type { AssistantApi, ChatApi, DocsApi, EditorPageApi, HomeApi, MarkdownApi, PlainApi, ProjectApi, TabsApi } from './operations'
