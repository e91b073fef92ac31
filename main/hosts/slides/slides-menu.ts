// The menu bar while a presentation is shown.

import type { MenuItem, Page } from '../../../runtime/types'
import { SEPARATOR, documentZoomMenu, editorMenu, pageCommands } from '../shared'
import { tm, type EditorShell } from '../../shell'
import { SLIDES } from './channels'
import { tSlides } from '../../slides/texts'

/**
 * Puts together the entries that only a presentation has and lets `editorMenu` build the menu bar
 * around them. One `command` helper, bound to this page and the slides command event, makes the
 * export and print entries and serves the view menu too. Opening a new window runs the caller's
 * callback instead.
 */
export function buildSlidesMenu(shell: Pick<EditorShell, 'menuItems'>, page: Page, openInNewWindow: () => void): MenuItem[] {
  const command = pageCommands(page, SLIDES.events.command)
  const output = [
    SEPARATOR,
    { label: tSlides('menuOpenNewWindow'), run: openInNewWindow },
    SEPARATOR,
    ...command('export-pdf', tm('menuExportPdf')),
    ...command('export-images', tSlides('menuExportImages')),
    ...command('print', tm('menuPrint'), { shortcut: 'Control+P', asks: true }),
  ]
  return editorMenu(shell, command, { kind: 'slides', output, view: documentZoomMenu(command, shell.menuItems.developerTools()) })
}
