export type { ChatApi, DocsApi, EditorPageApi, HomeApi, PlainApi, ProjectApi, TabsApi } from './operations'
