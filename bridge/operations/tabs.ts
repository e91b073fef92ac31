// The tab bar's operations, and the news of presses that closes pop-overs in other pages.

import { TABS_CHANNELS as TABS, type TabInfo, type TabsRequests } from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { asking, done, listOf } from './ask'

export type TabsApi = ReturnType<typeof tabsOperations>

export function tabsOperations(link: PageLink) {
  const ask = asking<TabsRequests>(link)
  return {
    list: async () => listOf<TabInfo>(await ask(TABS.list)),
    activate: (id: string) => done(ask(TABS.activate, id)),
    close: (id: string) => done(ask(TABS.close, id)),
    showMenu: (x: number, y: number) => done(ask(TABS.showMenu, x, y)),
    showNewMenu: (x: number, y: number) => done(ask(TABS.showNewMenu, x, y)),
    reorder: (id: string, toIndex: number) => done(ask(TABS.reorder, id, toIndex)),
    onChanged: (handler: (tabs: TabInfo[]) => void) => link.listen(TABS.changed, tabs => handler(tabs as TabInfo[])),
    notifyChromePressed: () => link.tell(TABS.chromePressed),
    onChromePressed: (handler: () => void) => link.listen(TABS.chromePressed, () => handler()),
  }
}
