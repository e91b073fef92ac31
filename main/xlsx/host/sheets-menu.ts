// The menu bar while a workbook is shown. The page carries the commands out: the browser's own undo would know of texts alone.

import { getUiLang } from '../../../common'
import type { MenuItem } from '../../../runtime/types'
import { SEPARATOR, pageCommands, tidyMenu } from '../../hosts/shared'
import { appMenuLabels, tm, type EditorShell } from '../../shell'
import { SHEETS } from './channels'
import type { SheetsView } from './context'
import { tSheets } from './texts'

export function buildSheetsMenu({ menuItems }: EditorShell, { page, commands }: SheetsView): MenuItem[] {
  const command = pageCommands(page, SHEETS.events.command, commands)
  const labels = appMenuLabels(getUiLang())
  const file = [
    menuItems.open(),
    SEPARATOR,
    menuItems.backToHome(),
    SEPARATOR,
    ...command('save', tm('save'), { shortcut: 'Control+S' }),
    ...command('save-as', `${labels.saveAs}…`, { shortcut: 'Control+Shift+S' }),
    ...command('export-pdf', tm('menuExportPdf')),
    ...command('export-csv', tSheets('menuExportCsv')),
    SEPARATOR,
    ...command('print', tm('menuPrint'), { shortcut: 'Control+P' }),
    SEPARATOR,
    menuItems.closeTab(),
  ]
  const edit = [
    ...command('undo', labels.undo, { shortcut: 'Control+Z' }),
    ...command('redo', labels.redo, { shortcut: 'Control+Shift+Z' }),
    SEPARATOR,
    { label: tm('cut'), role: 'cut' },
    { label: tm('copy'), role: 'copy' },
    { label: tm('paste'), role: 'paste' },
    SEPARATOR,
    { label: tm('selectAll'), role: 'selectAll' },
  ] satisfies MenuItem[]
  return [tidyMenu(tm('menuFile'), file), tidyMenu(labels.edit, edit), menuItems.view(), menuItems.window()]
}
