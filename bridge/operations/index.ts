export { accountOperations, serverOperations, type AccountApi, type ServerApi } from './account'
export type { AssistantApi } from './assistant'
export { openDroppedFiles } from './drop-open'
export {
  editorOperations,
  type DocsApi,
  type EditorApi,
  type MarkdownApi,
  type PdfApi,
  type PlainApi,
  type SheetsApi,
  type SlidesApi,
} from './editor'
export type { EditorPageApi } from './editor-page'
export { homeOperations, type HomeApi } from './home'
export { projectOperations, type ProjectApi } from './projects'
export { tabsOperations, type TabsApi } from './tabs'
