export type { ChatApi, DocsApi, EditorPageApi, HomeApi, MarkdownApi, PlainApi, ProjectApi, TabsApi } from './operations'
