export type {
  AccountApi,
  AssistantApi,
  ChatApi,
  DocsApi,
  EditorPageApi,
  HomeApi,
  MarkdownApi,
  PlainApi,
  ProjectApi,
  ServerApi,
  TabsApi,
} from './operations'
