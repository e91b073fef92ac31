export type {
  AccountApi,
  AssistantApi,
  DocsApi,
  EditorPageApi,
  HomeApi,
  MarkdownApi,
  PdfApi,
  ProjectApi,
  ServerApi,
  SheetsApi,
  SlidesApi,
  TabsApi,
} from './operations'
