export type { HomeApi, ProjectApi, TabsApi } from './operations'
