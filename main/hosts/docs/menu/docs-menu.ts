// The menu bar while a document of this editor is shown. Most of its items are commands that the page carries out; those that it
// cannot yet do are left out.

import { basename } from 'node:path'
import type { MenuItem } from '../../../../runtime/types'
import { tm, type EditorShell } from '../../../shell'
import { SEPARATOR, pageCommands, tidyMenu } from '../../shared'
import { DOCS } from '../channels'
import type { DocsView } from '../docs-view'
import { tMenu } from './texts'

const RECENT_ITEMS = 10

export async function buildDocsMenu(shell: EditorShell, view: DocsView): Promise<MenuItem[]> {
  const { commands, aiSidebar, darkCanvas } = view.menuState
  const command = pageCommands(view.page, DOCS.events.command, commands)
  const newTab = (label: string, shortcut: string): MenuItem => ({ label, shortcut, run: () => openNewTab(shell), leadsAway: true })

  return [
    tidyMenu(tm('menuFile'), [
      newTab(tMenu('menuNewDoc'), 'Control+N'),
      newTab(tMenu('menuNewWindow'), 'Control+Shift+N'),
      ...command('new-from-template', `${tm('newFromTemplate')}…`),
      shell.menuItems.open(),
      { label: tMenu('menuOpenRecent'), items: await recentItems(shell) },
      SEPARATOR,
      shell.menuItems.backToHome(),
      SEPARATOR,
      shell.menuItems.closeTab(),
      ...command('save', tMenu('menuSave'), { shortcut: 'Control+S' }),
      ...command('save-as', tMenu('menuSaveAs'), { shortcut: 'Control+Shift+S', asks: true }),
      ...command('save-as-template', `${tm('saveAsTemplate')}…`),
      SEPARATOR,
      ...command('page-setup', tMenu('menuPageSetup')),
      ...command('export-pdf', tm('menuExportPdf')),
      ...command('inspect-document', tMenu('menuInspect')),
      ...command('print', tm('menuPrint'), { shortcut: 'Control+P', asks: true }),
    ]),
    tidyMenu(tMenu('menuEdit'), [
      ...command('undo', tMenu('menuUndo'), { shortcut: 'Control+Z' }),
      ...command('redo', tMenu('menuRedo'), { shortcut: 'Control+Shift+Z' }),
      SEPARATOR,
      { label: tMenu('menuCut'), role: 'cut' },
      { label: tMenu('menuCopy'), role: 'copy' },
      { label: tMenu('menuPaste'), role: 'paste' },
      { label: tMenu('menuPasteMatch'), role: 'pastePlain' },
      SEPARATOR,
      ...command('find', tMenu('menuFindReplace'), { shortcut: 'Control+F' }),
      SEPARATOR,
      { label: tMenu('menuSelectAll'), role: 'selectAll' },
    ]),
    tidyMenu(tMenu('menuView'), [
      ...command('zoom-in', tMenu('menuZoomIn'), { shortcut: 'Control+=' }),
      ...command('zoom-out', tMenu('menuZoomOut'), { shortcut: 'Control+-' }),
      ...command('zoom-100', tMenu('menuZoom100'), { shortcut: 'Control+0' }),
      ...command('zoom-page-width', tMenu('menuPageWidth')),
      ...command('zoom-whole-page', tMenu('menuWholePage')),
      SEPARATOR,
      ...command('toggle-ai', tMenu('menuAiSidebar'), { isChecked: aiSidebar }),
      ...command('toggle-dark', tMenu('menuDarkMode'), { isChecked: darkCanvas }),
      SEPARATOR,
      { label: tMenu('menuFullscreen'), role: 'fullScreen' },
      ...(shell.runtime.program.isPackaged ? [] : [shell.menuItems.developerTools()]),
    ]),
    tidyMenu(tMenu('menuInsert'), [
      ...command('insert-table', tMenu('menuInsertTable')),
      ...command('insert-image', tMenu('menuInsertImage')),
      // Without Control+Enter: the menu would take that key from the page's own fields, which end with it.
      ...command('insert-page-break', tMenu('menuInsertPageBreak')),
      ...command('insert-link', tMenu('menuInsertLink'), { shortcut: 'Control+K' }),
      ...command('insert-equation', tMenu('menuInsertEquation')),
      SEPARATOR,
      ...command('insert-comment', tMenu('menuComment')),
    ]),
    tidyMenu(tMenu('menuFormat'), [
      ...command('bold', tMenu('menuBold'), { shortcut: 'Control+B' }),
      ...command('italic', tMenu('menuItalic'), { shortcut: 'Control+I' }),
      ...command('underline', tMenu('menuUnderline'), { shortcut: 'Control+U' }),
      SEPARATOR,
      tidyMenu(tMenu('menuAlign'), [
        ...command('align-left', tMenu('menuAlignLeft')),
        ...command('align-center', tMenu('menuAlignCenter')),
        ...command('align-right', tMenu('menuAlignRight')),
        ...command('align-justify', tMenu('menuAlignJustify')),
      ]),
      SEPARATOR,
      ...command('font-dialog', tMenu('menuFont'), { shortcut: 'Control+D' }),
      ...command('paragraph-dialog', tMenu('menuParagraph'), { shortcut: 'Control+Alt+M' }),
    ]),
    tidyMenu(tMenu('menuTools'), [
      ...command('word-count', tMenu('menuWordCount')),
      ...command('compare', tMenu('menuCompare')),
      SEPARATOR,
      ...command('ai-proofread', tMenu('menuAiProofread')),
    ]),
    shell.menuItems.window(),
    tidyMenu(tm('menuHelp'), [
      ...command('shortcuts', tMenu('menuShortcuts'), { shortcut: 'Control+/' }),
      SEPARATOR,
      { label: tMenu('menuDocsHelp'), isDisabled: true },
      SEPARATOR,
      ...shell.menuItems.help(),
    ]),
  ].filter(({ items }) => items!.length > 0)
}

async function recentItems(shell: EditorShell): Promise<MenuItem[]> {
  const paths = (await shell.recentFiles()).slice(0, RECENT_ITEMS)
  if (paths.length === 0) return [{ label: tMenu('menuNoRecent'), isDisabled: true }]
  return paths.map(path => ({ label: basename(path), tip: path, run: () => shell.documents.openAgain(path), leadsAway: true }))
}

async function openNewTab(shell: EditorShell): Promise<void> {
  await shell.documents.openTab('docs').catch(error => shell.showError(tm('errNewTabFailed'), error))
}
