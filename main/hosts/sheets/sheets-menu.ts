// The menu bar while a workbook is shown.

import type { MenuItem } from '../../../runtime/types'
import { SEPARATOR, editorMenu, pageCommands } from '../shared'
import { tm, type EditorShell } from '../../shell'
import { SHEETS } from './channels'
import type { SheetsView } from './context'
import { tSheets } from './texts'

export function buildSheetsMenu(shell: EditorShell, { page, commands }: SheetsView): MenuItem[] {
  const command = pageCommands(page, SHEETS.events.command, commands)
  const output = [
    ...command('export-pdf', tm('menuExportPdf')),
    ...command('export-csv', tSheets('menuExportCsv')),
    SEPARATOR,
    ...command('print', tm('menuPrint'), { shortcut: 'Control+P', asks: true }),
  ]
  return editorMenu(shell, command, { kind: 'sheets', output })
}
