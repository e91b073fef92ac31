export type {
  AccountApi,
  AssistantApi,
  DocsApi,
  EditorPageApi,
  HomeApi,
  MarkdownApi,
  PlainApi,
  ProjectApi,
  ServerApi,
  TabsApi,
} from './operations'
