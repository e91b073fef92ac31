// The menu bar while a Markdown document is shown. The page carries the commands out.

import type { MenuItem } from '../../../runtime/types'
import { tm, type EditorShell } from '../../shell'
import { SEPARATOR, fileMenu, pageCommands } from '../shared'
import { MARKDOWN } from './channels'
import type { MarkdownView } from './context'

export function buildMarkdownMenu(shell: EditorShell, view: MarkdownView): MenuItem[] {
  const { menuItems } = shell
  const command = pageCommands(view.page, MARKDOWN.events.command)
  const output = [
    SEPARATOR,
    ...command('export-docx', tm('menuExportAs', { format: 'Word' })),
    ...command('export-pdf', tm('menuExportPdf')),
    ...command('open-in-docs', tm('menuOpenInDocs')),
    SEPARATOR,
    ...command('print', tm('menuPrint'), { shortcut: 'Control+P', asks: true }),
  ]
  return [
    fileMenu(shell, command, { kind: 'markdown', output }),
    menuItems.edit(),
    menuItems.view(),
    menuItems.window(),
    { label: tm('menuHelp'), items: menuItems.help() },
  ]
}
