// The menu bar while a PDF is shown.

import type { MenuItem, Page } from '../../../runtime/types'
import { SEPARATOR, documentZoomMenu, editorMenu, pageCommands } from '../shared'
import { tm, type EditorShell } from '../../shell'
import type { OfficeFormat } from '../../pdf/convert'
import { PDF } from './channels'
import { PROGRAMS } from './export'

/**
 * The host supplies `exportAs`, so that the menu knows formats and labels but nothing of views or
 * files.
 */
export function buildPdfMenu(shell: EditorShell, page: Page, exportAs: (format: OfficeFormat) => Promise<void>): MenuItem[] {
  const command = pageCommands(page, PDF.events.command)
  // There is one item for each entry of PROGRAMS, in its order, so a format added there appears
  // here by itself.
  const exports = Object.entries(PROGRAMS).map(([format, program]) => ({
    label: tm('menuExportAs', { format: program }),
    run: () => exportAs(format as OfficeFormat),
    leadsAway: true,
  }))
  // `command` returns a list, which is why its result is spread.
  const output = [SEPARATOR, ...exports, SEPARATOR, ...command('print', tm('menuPrint'), { shortcut: 'Control+P', asks: true })]
  return editorMenu(shell, command, { kind: 'pdf', output, view: documentZoomMenu(command) })
}
