// The menu bars of editors, as far as they are alike.

import type { EditorModule } from '../../../common'
import type { MenuItem } from '../../../runtime/types'
import { tm, type EditorShell } from '../../shell'
import { SEPARATOR, tidyMenu } from './menu-items'

type Menus = Pick<EditorShell, 'menuItems'>
type MakeItems<Command> = (name: Command, label: string, extras?: MenuItem) => MenuItem[]

interface FileMenu {
  kind: EditorModule
  /** What it offers between saving and closing. */
  output: readonly MenuItem[]
}

export interface EditorMenus extends FileMenu {
  /** The usual one enlarges the page with everything on it. */
  view?: MenuItem
}

/** For pages that undo by themselves, because the browser's own undo knows of texts alone. */
export function editorMenu(
  { menuItems }: Menus,
  command: MakeItems<'save' | 'save-as' | 'undo' | 'redo'>,
  { kind, output, view = menuItems.view(menuItems.developerTools()) }: EditorMenus,
): MenuItem[] {
  const edit = [
    ...command('undo', tm('undo'), { shortcut: 'Control+Z' }),
    ...command('redo', tm('redo'), { shortcut: 'Control+Shift+Z' }),
    SEPARATOR,
    { label: tm('cut'), role: 'cut' },
    { label: tm('copy'), role: 'copy' },
    { label: tm('paste'), role: 'paste' },
    SEPARATOR,
    { label: tm('selectAll'), role: 'selectAll' },
  ] satisfies MenuItem[]
  return [
    fileMenu({ menuItems }, command, { kind, output }),
    tidyMenu(tm('edit'), edit),
    view,
    menuItems.window(),
    { label: tm('menuHelp'), items: menuItems.help() },
  ]
}

export function fileMenu({ menuItems }: Menus, command: MakeItems<'save' | 'save-as'>, { kind, output }: FileMenu): MenuItem {
  return tidyMenu(tm('menuFile'), [
    menuItems.newDocument(kind),
    menuItems.open(),
    SEPARATOR,
    menuItems.backToHome(),
    SEPARATOR,
    ...command('save', tm('save'), { shortcut: 'Control+S' }),
    ...command('save-as', `${tm('saveAs')}…`, { shortcut: 'Control+Shift+S', asks: true }),
    ...output,
    SEPARATOR,
    menuItems.closeTab(),
  ])
}

/** The View menu of a page that enlarges its document, not everything around it. */
export function documentZoomMenu(command: MakeItems<'zoom-in' | 'zoom-out' | 'zoom-reset'>, ...more: readonly MenuItem[]): MenuItem {
  return tidyMenu(tm('view'), [
    ...command('zoom-in', tm('zoomIn'), { shortcut: 'Control+=' }),
    ...command('zoom-out', tm('zoomOut'), { shortcut: 'Control+-' }),
    ...command('zoom-reset', tm('actualSize'), { shortcut: 'Control+0' }),
    SEPARATOR,
    { label: tm('fullscreen'), role: 'fullScreen' },
    ...more,
  ])
}
