// The objects that the bridge has put on the global scope before this page's scripts run.

import type { AccountApi, HomeApi, ProjectApi, ServerApi, TabsApi } from '../../bridge'

declare global {
  var kestroAccount: AccountApi
  var kestroServer: ServerApi
  var ruVadaze: HomeApi
  var ruVadazeProject: ProjectApi
  var ruVadazeTabs: TabsApi
}
