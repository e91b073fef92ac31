// The box that offers a new version of the program.

import { UPDATE_BOX } from '../../main/update/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf, type OperationsOf } from '../../runtime/channel-table'

export type UpdateApi = OperationsOf<typeof UPDATE_BOX>

export function updateOperations(link: PageLink): UpdateApi {
  return operationsOf(link, UPDATE_BOX)
}
