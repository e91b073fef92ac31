// Answers the tab bar, which the shell's page draws, and passes on where the user has pressed.

import { number, text, wholeNumber } from '../../common'
import { ANY_PAGE, answerPages, checked } from '../../runtime/channel-table'
import type { Page } from '../../runtime/types'
import { PRESSES, TABS } from './channels'
import { newFileMenu, tabMenu } from './menus'
import type { Shell } from './shell'

export function answerTabRequests(shell: Shell): void {
  const { channels, menus } = shell.runtime

  answerPages(channels, TABS, ANY_PAGE, {
    // The list is read from the shell at each request, and both menus below are likewise built
    // when they are asked for, so they fit the state of that moment.
    list: () => shell.tabs(),
    activate: checked([text], (_, id) => shell.activateTab(id)),
    close: checked([text], (_, id) => shell.closeTab(id)),
    reorder: checked([text, wholeNumber], (_, id, toIndex) => shell.reorderTab(id, toIndex)),
    showMenu: checked([number, number], (page, x, y) =>
      menus.popup(page.window, tabMenu(shell.tabs(), shell.menuActions), pointOf(page, x, y)),
    ),
    showNewMenu: checked([number, number], (page, x, y) => menus.popup(page.window, newFileMenu(shell.menuActions), pointOf(page, x, y))),
  })
  answerPages(channels, PRESSES, ANY_PAGE, {
    notifyChromePressed: page => shell.tellPages(PRESSES.events.chromePressed, undefined, page),
  })
}

/** Of the window. */
function pointOf({ zoom }: Page, x: number, y: number): { x: number; y: number } {
  // The page counts its pixels before zoom, the window after it. At zoom 1.5 a press at 101, 40
  // becomes 151.5, 60 and is rounded to 152, 60, where the menu opens.
  return { x: Math.round(x * zoom), y: Math.round(y * zoom) }
}
