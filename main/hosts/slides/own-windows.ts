// A second look at a deck, in a window of its own. Its page shows the deck that the others show.

import { basename } from 'node:path'
import type { MenuItem, Page } from '../../../runtime/types'
import { editorPage } from '../shared'
import { watchForFailures } from '../../shell'
import { SLIDES } from './channels'
import type { SlidesContext, SlidesView } from './context'
import { askBeforeClose } from './saving/ask-before-close'
import { leaveDeck } from './sessions/open-deck'
import { buildSlidesMenu } from './slides-menu'

const KIND = 'slides-window'
const SIZE = { width: 1280, height: 840, minWidth: 980, minHeight: 600 }

/** Nothing happens for a deck that has no file yet. */
async function openInNewWindow(context: SlidesContext, from: Page): Promise<void> {
  const { shell, views } = context
  const { windows, menus } = shell.runtime
  const { session } = views.of(from)
  if (session?.path === undefined) return
  const { path } = session
  // The page may ask before its window is ready.
  const stopListening = windows.pageCreated.listen(page => {
    if (page.kind !== KIND || views.find(page.id)) return
    const view: SlidesView = { page, startPath: path }
    views.add(page, view)
    page.destroyed.listen(() => leaveDeck(context, view))
  })
  try {
    const page = { ...editorPage('slides', SLIDES), kind: KIND }
    const window = await windows.open({ title: basename(path), ...SIZE, icon: 'icons/program.svg', page })
    watchForFailures(shell.runtime, { page: window.page, name: () => basename(session.path ?? path), isInSight: () => true })
    session.ownWindows.add(window)
    // There is one menu bar for all windows.
    const openMenu = (): void => menus.setApplicationMenu(menuOf(context, window.page))
    const stopHearing = from.window.focused.listen(() => shell.menuChanged())
    window.focused.listen(openMenu)
    openMenu()
    window.askBeforeClose(async () => {
      const mayGo = await askBeforeClose(context, window.page)
      if (mayGo && session.pages.size === 1) await session.file.close()
      return mayGo
    })
    window.closed.listen(() => {
      stopHearing()
      session.ownWindows.delete(window)
      shell.menuChanged()
    })
  } finally {
    stopListening()
  }
}

export function menuOf(context: SlidesContext, page: Page): MenuItem[] {
  const { menuItems } = context.shell
  // The shell's own item closes a tab, whatever window has the keys.
  const closeTab = (): MenuItem => ({ ...menuItems.closeTab(), ...(page.kind === KIND && { run: () => void page.window.close() }) })
  return buildSlidesMenu({ menuItems: { ...menuItems, closeTab } }, page, () => void openInNewWindow(context, page))
}

/** The shell asks only about its tabs. */
export async function askBeforeQuit(context: SlidesContext): Promise<boolean> {
  for (const page of context.shell.runtime.windows.pages()) {
    if (page.kind === KIND && !(await askBeforeClose(context, page))) return false
  }
  return true
}
