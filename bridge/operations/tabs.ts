// The tab bar's operations, and the news of presses that closes pop-overs in other pages.

import { PRESSES, TABS } from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf } from '../../runtime/channel-table'
import { itemsOf } from './answers'

export type TabsApi = ReturnType<typeof tabsOperations>

export function tabsOperations(link: PageLink) {
  const tabs = operationsOf(link, TABS)
  return { ...tabs, ...operationsOf(link, PRESSES), list: async () => itemsOf(await tabs.list()) }
}
