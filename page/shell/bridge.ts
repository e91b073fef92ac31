// The objects that the bridge has put on the global scope before this page's scripts run.

import type { HomeApi, ProjectApi, TabsApi } from '../../bridge'

declare global {
  var ruVadaze: HomeApi
  var ruVadazeProject: ProjectApi
  var ruVadazeTabs: TabsApi
}
