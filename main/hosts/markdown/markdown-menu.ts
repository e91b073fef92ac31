// The menu bar while a Markdown document is shown. The page carries most commands out.

import type { MenuItem } from '../../../runtime/types'
import { tm } from '../../shell'
import { SEPARATOR, fileMenu, pageCommands } from '../shared'
import { MARKDOWN } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import { openInDocs } from './exports'

export function buildMarkdownMenu(context: MarkdownContext, view: MarkdownView): MenuItem[] {
  const { shell } = context
  const { menuItems } = shell
  const command = pageCommands(view.page, MARKDOWN.events.command)
  const output = [
    SEPARATOR,
    ...command('export-docx', tm('menuExportAs', { format: 'Word' })),
    ...command('export-pdf', tm('menuExportPdf')),
    { label: tm('menuOpenInDocs'), run: () => openInDocs(context, view), leadsAway: true },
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
