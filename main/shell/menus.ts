// The menus of the shell, and the parts of which the editors make theirs. All are built afresh, in the language of that moment.

import { PLATFORM, type EditorModule } from '../../common'
import type { MenuItem } from '../../runtime/types'
import type { TabInfo, TabKind } from './channels'
import type { ShellMenuItems } from './editor-host'
import { tm, type TextKey } from './texts'

/** What the items do. What opens a tab or a dialog resolves when it is there, or will not come. */
export interface MenuActions {
  newDocument(kind: EditorModule): Promise<void>
  openFiles(): Promise<void>
  activateTab(id: string): void
  /** The tab after the active one, or before it; the last is followed by the first. */
  activateNeighbour(step: 1 | -1): void
  closeActiveTab(): Promise<void>
  openHomeTab(): void
  /** In a new process when it is forced. */
  reloadActiveTab(isForced: boolean): Promise<void>
  checkForUpdates(): void
  openTerms(): void
  /** Shows the notices of the components that the program contains. */
  showNotices(): void
}

const SEPARATOR: MenuItem = {}
const NEW_DOCUMENT: Record<EditorModule, TextKey> = {
  docs: 'menuNewDoc',
  sheets: 'menuNewSheet',
  slides: 'menuNewSlide',
  markdown: 'menuNewMarkdown',
  pdf: 'menuNewPdf',
}
const ICONS: Record<TabKind, string> = {
  home: 'icons/menu-home.svg',
  docs: 'icons/menu-docx.svg',
  sheets: 'icons/menu-xlsx.svg',
  slides: 'icons/menu-pptx.svg',
  pdf: 'icons/menu-pdf.svg',
  markdown: 'icons/menu-md.svg',
}

/** While the home screen is shown. Whoever closes tab after tab by the keyboard does not close the window behind the other documents. */
export function homeMenu(actions: MenuActions, hasDocuments: boolean): MenuItem[] {
  const closeWindow: MenuItem = { label: tm('menuClose'), role: 'close' }
  return menuWithoutDocument(actions, ...(hasDocuments ? [{ ...closeTabItem(actions), isHidden: true }] : []), closeWindow)
}

/** While the editor of the active tab is still being loaded. */
export function openingMenu(actions: MenuActions): MenuItem[] {
  return menuWithoutDocument(actions, closeTabItem(actions))
}

function menuWithoutDocument(actions: MenuActions, ...close: readonly MenuItem[]): MenuItem[] {
  return [
    {
      label: tm('menuFile'),
      items: [
        ...newSection(actions, keyFor('docs')),
        openItem(actions),
        SEPARATOR,
        ...close,
        ...[...zoomItems(), fullScreenItem()].map(item => ({ ...item, isHidden: true })),
      ],
    },
    editMenu(),
    windowMenu(actions),
    { label: tm('menuHelp'), items: helpItems(actions) },
  ]
}

export function shellMenuItems(actions: MenuActions): ShellMenuItems {
  return {
    newDocument: own => ({ label: tm('menuSectionNew'), items: newDocumentItems(actions, keyFor(own)) }),
    open: () => openItem(actions),
    backToHome: () => ({ label: tm('backToHome'), shortcut: 'Control+Shift+H', run: () => actions.openHomeTab(), leadsAway: true }),
    closeTab: () => closeTabItem(actions),
    edit: editMenu,
    view: (...more) => viewMenu(actions, more),
    developerTools: developerToolsItem,
    window: () => windowMenu(actions),
    help: () => helpItems(actions),
  }
}

/** The list of all tabs, opened from the tab bar. */
export function tabMenu(tabs: readonly TabInfo[], actions: MenuActions): MenuItem[] {
  return tabs.map(({ id, kind, title, active }) => ({
    label: title,
    icon: ICONS[kind],
    isChecked: active,
    run: () => actions.activateTab(id),
    leadsAway: true,
  }))
}

/** What the "+" of the tab bar opens. */
export function newFileMenu(actions: MenuActions): MenuItem[] {
  return [...newSection(actions, kind => ({ icon: ICONS[kind] })), { ...openItem(actions), shortcut: undefined }]
}

function newSection(actions: MenuActions, extras: (kind: EditorModule) => MenuItem): MenuItem[] {
  return [{ label: tm('menuSectionNew'), isHeading: true }, ...newDocumentItems(actions, extras), SEPARATOR]
}

function newDocumentItems(actions: MenuActions, extras: (kind: EditorModule) => MenuItem): MenuItem[] {
  const kinds = Object.keys(NEW_DOCUMENT) as EditorModule[]
  return kinds.map(kind => ({
    ...extras(kind),
    label: tm(NEW_DOCUMENT[kind]),
    run: () => actions.newDocument(kind),
    leadsAway: true,
  }))
}

function keyFor(own: EditorModule): (kind: EditorModule) => MenuItem {
  return kind => ({ shortcut: kind === own ? 'Control+N' : undefined })
}

function openItem(actions: MenuActions): MenuItem {
  return { label: tm('menuOpen'), shortcut: 'Control+O', run: () => actions.openFiles(), leadsAway: true }
}

function closeTabItem(actions: MenuActions): MenuItem {
  return { label: tm('menuClose'), shortcut: 'Control+W', run: () => actions.closeActiveTab(), leadsAway: true }
}

function editMenu(): MenuItem {
  return {
    label: tm('edit'),
    items: [
      { label: tm('undo'), role: 'undo' },
      { label: tm('redo'), role: 'redo' },
      SEPARATOR,
      { label: tm('cut'), role: 'cut' },
      { label: tm('copy'), role: 'copy' },
      { label: tm('paste'), role: 'paste' },
      { label: tm('delete'), role: 'delete' },
      SEPARATOR,
      { label: tm('selectAll'), role: 'selectAll' },
    ],
  }
}

function viewMenu(actions: MenuActions, more: readonly MenuItem[]): MenuItem {
  return {
    label: tm('view'),
    items: [
      { label: tm('reload'), run: () => actions.reloadActiveTab(false) },
      { label: tm('forceReload'), run: () => actions.reloadActiveTab(true) },
      ...more,
      SEPARATOR,
      ...zoomItems(),
      SEPARATOR,
      fullScreenItem(),
    ],
  }
}

function zoomItems(): MenuItem[] {
  return [
    { label: tm('actualSize'), role: 'zoomReset' },
    { label: tm('zoomIn'), role: 'zoomIn' },
    { label: tm('zoomOut'), role: 'zoomOut' },
  ]
}

function fullScreenItem(): MenuItem {
  return { label: tm('fullscreen'), role: 'fullScreen' }
}

function developerToolsItem(): MenuItem {
  return { label: tm('toggleDevTools'), role: 'developerTools', shortcut: PLATFORM === 'mac' ? 'Control+Alt+I' : 'Control+Shift+I' }
}

function windowMenu(actions: MenuActions): MenuItem {
  return {
    label: tm('window'),
    items: [
      { label: tm('minimize'), role: 'minimize' },
      SEPARATOR,
      { label: tm('nextTab'), shortcut: 'Control+Tab', run: () => actions.activateNeighbour(1), leadsAway: true },
      { label: tm('previousTab'), shortcut: 'Control+Shift+Tab', run: () => actions.activateNeighbour(-1), leadsAway: true },
      SEPARATOR,
      { label: tm('closeWindow'), role: 'close' },
    ],
  }
}

function helpItems(actions: MenuActions): MenuItem[] {
  return [
    { label: tm('ktMenuCheckUpdates'), run: () => actions.checkForUpdates() },
    SEPARATOR,
    { label: tm('ktMenuTerms'), run: () => actions.openTerms() },
    { label: tm('thirdPartyNotices'), run: () => actions.showNotices() },
  ]
}
