// The objects that the bridge has put on the global scope before this page's scripts run.

import type { HomeApi, NoticesApi, ProjectApi, ServiceApi, TabsApi } from '../../bridge'

declare global {
  var kestroAccount: ServiceApi<'kestroAccount'>
  var kestroCounterparty: ServiceApi<'kestroCounterparty'>
  var kestroDocs: ServiceApi<'kestroDocs'>
  var kestroDocumentDefaults: ServiceApi<'kestroDocumentDefaults'>
  var kestroPlaybook: ServiceApi<'kestroPlaybook'>
  var kestroProjects: ServiceApi<'kestroProjects'>
  var kestroRegistry: ServiceApi<'kestroRegistry'>
  var kestroScan: ServiceApi<'kestroScan'>
  var kestroServer: ServiceApi<'kestroServer'>
  var kestroNotices: NoticesApi
  var ruVadaze: HomeApi
  var ruVadazeProject: ProjectApi
  var ruVadazeTabs: TabsApi
}
