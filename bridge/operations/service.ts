// The legal service, one object for each of its areas, and what the program tells of itself.

import { SERVICE_OBJECTS } from '../../main/service/channels'
import { KESTRO_NOTICES } from '../../main/shell/help/channels'
import type { PageLink, Publish } from '../../runtime/bridge'
import { operationsOf, type OperationsOf } from '../../runtime/channel-table'

export type NoticesApi = OperationsOf<typeof KESTRO_NOTICES>
export type ServiceObject = keyof typeof SERVICE_OBJECTS
export type ServiceApi<Name extends ServiceObject> = OperationsOf<(typeof SERVICE_OBJECTS)[Name]>

export function publishService(publish: Publish, link: PageLink): void {
  for (const [name, table] of Object.entries(SERVICE_OBJECTS)) publish(name, operationsOf(link, table))
  publish('kestroNotices', operationsOf(link, KESTRO_NOTICES))
}
