// The menu bar while a Markdown document is shown. The page carries the commands out.

import type { MenuItem } from '../../../runtime/types'
import { tm, type EditorShell } from '../../shell'
import { MARKDOWN, type MarkdownCommand } from './channels'
import type { MarkdownView } from './context'

const SEPARATOR: MenuItem = {}

export function buildMarkdownMenu({ menuItems }: EditorShell, view: MarkdownView): MenuItem[] {
  const command = (name: MarkdownCommand, label: string, shortcut?: string): MenuItem => ({
    label,
    shortcut,
    run: () => view.page.push(MARKDOWN.events.command, name),
  })
  const items = [
    menuItems.open(),
    SEPARATOR,
    menuItems.backToHome(),
    SEPARATOR,
    command('save', tm('save'), 'Control+S'),
    command('save-as', tm('menuSaveAs'), 'Control+Shift+S'),
    SEPARATOR,
    command('export-docx', tm('menuExportDocx')),
    command('export-pdf', tm('menuExportPdf')),
    command('open-in-docs', tm('menuOpenInDocs')),
    SEPARATOR,
    command('print', tm('menuPrint'), 'Control+P'),
    SEPARATOR,
    menuItems.closeTab(),
  ]
  return [{ label: tm('menuFile'), items }, menuItems.edit(), menuItems.view(), menuItems.window()]
}
