// The menu bar while a PDF is shown. The page carries the commands out; its zoom enlarges the document, not the page around it.

import { getUiLang } from '../../../common'
import type { MenuItem, Page } from '../../../runtime/types'
import { SEPARATOR, pageCommands, tidyMenu } from '../../hosts/shared'
import { appMenuLabels, tm, type EditorShell } from '../../shell'
import { PDF } from './channels'

export function buildPdfMenu({ menuItems }: EditorShell, page: Page): MenuItem[] {
  const command = pageCommands(page, PDF.events.command)
  const labels = appMenuLabels(getUiLang())
  const file = [
    menuItems.open(),
    SEPARATOR,
    menuItems.backToHome(),
    SEPARATOR,
    ...command('save', tm('save'), { shortcut: 'Control+S' }),
    ...command('save-as', `${labels.saveAs}…`, { shortcut: 'Control+Shift+S' }),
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
  const view = [
    ...command('zoom-in', labels.zoomIn, { shortcut: 'Control+=' }),
    ...command('zoom-out', labels.zoomOut, { shortcut: 'Control+-' }),
    ...command('zoom-reset', labels.actualSize, { shortcut: 'Control+0' }),
    SEPARATOR,
    { label: labels.fullscreen, role: 'fullScreen' },
    menuItems.developerTools(),
  ] satisfies MenuItem[]
  return [tidyMenu(tm('menuFile'), file), tidyMenu(labels.edit, edit), tidyMenu(labels.view, view), menuItems.window()]
}
