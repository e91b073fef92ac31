export type { EditorPageApi, HomeApi, PlainApi, ProjectApi, TabsApi } from './operations'
