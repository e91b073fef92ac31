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
  SheetsApi,
  SlidesApi,
  TabsApi,
} from './operations'
