export type {
  AssistantApi,
  DocsApi,
  EditorPageApi,
  HomeApi,
  MarkdownApi,
  PdfApi,
  ProjectApi,
  ServiceApi,
  SheetsApi,
  SlidesApi,
  TabsApi,
} from './operations'
