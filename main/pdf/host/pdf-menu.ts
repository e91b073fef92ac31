// The menu bar while a PDF is shown.

import type { MenuItem, Page } from '../../../runtime/types'
import { SEPARATOR, documentZoomMenu, editorMenu, pageCommands } from '../../hosts/shared'
import { tm, type EditorShell } from '../../shell'
import { PDF } from './channels'

export function buildPdfMenu(shell: EditorShell, page: Page): MenuItem[] {
  const command = pageCommands(page, PDF.events.command)
  const output = [SEPARATOR, ...command('print', tm('menuPrint'), { shortcut: 'Control+P' })]
  return editorMenu(shell, command, { output, view: documentZoomMenu(shell, command) })
}
