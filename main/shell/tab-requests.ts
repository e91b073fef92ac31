// Answers the tab bar, which the shell's page draws, and passes on where the user has pressed.

import type { Page } from '../../runtime/types'
import { DROP_OPEN_CHANNEL, TABS_CHANNELS, type PageMessages, type TabsRequests } from './channels'
import { openDroppedFiles } from './documents/dropped-files'
import { newFileMenu, tabMenu } from './menus'
import type { Shell } from './shell'

export function answerTabRequests(shell: Shell): void {
  const { channels, menus } = shell.runtime

  channels.answer<TabsRequests>({
    [TABS_CHANNELS.list]: () => shell.tabs(),
    [TABS_CHANNELS.activate]: (_, id) => shell.activateTab(id as string),
    [TABS_CHANNELS.close]: (_, id) => shell.closeTab(id as string),
    [TABS_CHANNELS.reorder]: (_, id, toIndex) => {
      if (typeof id === 'string' && Number.isInteger(toIndex)) shell.reorderTab(id, toIndex as number)
    },
    [TABS_CHANNELS.showMenu]: (page, x, y) => menus.popup(page.window, tabMenu(shell.tabs(), shell), pointOf(x, y)),
    [TABS_CHANNELS.showNewMenu]: (page, x, y) => menus.popup(page.window, newFileMenu(shell), pointOf(x, y)),
  })

  channels.listen<PageMessages>({
    [TABS_CHANNELS.chromePressed]: (page: Page) => shell.tellPages(TABS_CHANNELS.chromePressed, undefined, page),
    [DROP_OPEN_CHANNEL]: (page, paths) => openDroppedFiles(shell, page, paths),
  })
}

/** Without a whole point the menu opens at the pointer. */
function pointOf(x: unknown, y: unknown): { x: number; y: number } | undefined {
  return typeof x === 'number' && typeof y === 'number' ? { x: Math.round(x), y: Math.round(y) } : undefined
}
