// The menu bar while a Markdown document is shown. The page carries the commands out.

import type { MenuItem } from '../../../runtime/types'
import { tm, type EditorShell } from '../../shell'
import { SEPARATOR, pageCommands } from '../shared'
import { MARKDOWN } from './channels'
import type { MarkdownView } from './context'

export function buildMarkdownMenu({ menuItems }: EditorShell, view: MarkdownView): MenuItem[] {
  const command = pageCommands(view.page, MARKDOWN.events.command)
  const items = [
    menuItems.newDocument('markdown'),
    menuItems.open(),
    SEPARATOR,
    menuItems.backToHome(),
    SEPARATOR,
    ...command('save', tm('save'), { shortcut: 'Control+S' }),
    ...command('save-as', `${tm('saveAs')}…`, { shortcut: 'Control+Shift+S', asks: true }),
    SEPARATOR,
    ...command('export-docx', tm('menuExportAs', { format: 'Word' })),
    ...command('export-pdf', tm('menuExportPdf')),
    ...command('open-in-docs', tm('menuOpenInDocs')),
    SEPARATOR,
    ...command('print', tm('menuPrint'), { shortcut: 'Control+P', asks: true }),
    SEPARATOR,
    menuItems.closeTab(),
  ]
  return [
    { label: tm('menuFile'), items },
    menuItems.edit(),
    menuItems.view(),
    menuItems.window(),
    { label: tm('menuHelp'), items: menuItems.help() },
  ]
}
