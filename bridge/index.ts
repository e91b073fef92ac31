export type {
  AssistantApi,
  DocsApi,
  EditorPageApi,
  HomeApi,
  MarkdownApi,
  NoticesApi,
  PdfApi,
  ProjectApi,
  ServiceApi,
  SheetsApi,
  SlidesApi,
  TabsApi,
} from './operations'
