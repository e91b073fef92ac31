// The tabs of one shell window. The first is the home screen, which is the window's own page; each of the others is an editor's
// view, laid over that page below the tab bar.

import { basename } from 'node:path'
import { brandProductName, getUiLang, type EditorModule } from '../../common'
import type { AppWindow, Page, Rectangle, View } from '../../runtime/types'
import type { TabInfo } from './channels'
import type { DocumentStart, EditorHost } from './editor-host'

export const HOME_ID = 'home'
/** Pixels at the top of the window's page, where it draws the tab bar. */
const TAB_STRIP_HEIGHT = 40
/** When all are asked, the editors whose documents have no recovery copy come first. */
const CLOSING_RANK: Record<EditorModule, number> = { sheets: 1, pdf: 2, markdown: 3, slides: 4, docs: 5 }

export interface EditorTab {
  readonly id: string
  readonly kind: EditorModule
  readonly host: EditorHost
  readonly view: View
  title: string
  /** Missing while the document has never been saved. */
  filePath?: string
  /** The project that a new document joins with its first file. */
  pendingProject?: string
}

export interface TabEvents {
  /** A tab came, went, moved, became active or got another title. */
  listChanged(): void
  activeChanged(): void
}

export function homeTab(active: boolean): TabInfo {
  return { id: HOME_ID, kind: 'home', title: brandProductName(getUiLang()), closable: false, active }
}

export class TabManager {
  private tabs: EditorTab[] = []
  private activeId = HOME_ID
  private lastNumber = 0
  private fullScreenId?: string
  private readonly bleeding = new Set<number>()
  /** Questions that wait for the user's answer, by tab. */
  private readonly questions = new Map<string, Promise<boolean>>()

  constructor(
    private readonly window: AppWindow,
    private readonly events: TabEvents,
  ) {
    window.resized.listen(() => this.layout())
  }

  list(): TabInfo[] {
    const editors = this.tabs.map(({ id, kind, title }) => ({ id, kind, title, closable: true, active: id === this.activeId }))
    return [homeTab(this.activeId === HOME_ID), ...editors]
  }

  get activeTab(): EditorTab | undefined {
    return this.tabById(this.activeId)
  }

  tabById(id: string): EditorTab | undefined {
    return this.tabs.find(tab => tab.id === id)
  }

  tabOfView(page: Page): EditorTab | undefined {
    return this.tabs.find(tab => tab.view.id === page.id)
  }

  /** Paths are compared as they are written. */
  findTabByPath(kind: EditorModule, path: string): EditorTab | undefined {
    return this.tabs.find(tab => tab.kind === kind && tab.filePath === path)
  }

  tabsOfFile(path: string): EditorTab[] {
    return this.tabs.filter(tab => tab.filePath === path)
  }

  openTab(host: EditorHost, document: DocumentStart, untitled: string): EditorTab {
    const view = host.openView(this.window, document)
    const tab: EditorTab = {
      id: `t${++this.lastNumber}`,
      kind: host.kind,
      host,
      view,
      title: document.path ? basename(document.path) : untitled,
      ...(document.path && { filePath: document.path }),
    }
    view.fullScreenChanged.listen(isOn => {
      if (isOn) this.fullScreenId = tab.id
      else if (this.fullScreenId === tab.id) this.fullScreenId = undefined
      this.layout()
    })
    this.tabs.push(tab)
    this.activateTab(tab.id)
    return tab
  }

  activateTab(id: string): void {
    const target = this.tabById(id)
    if (!target && id !== HOME_ID) return
    this.activeId = id
    this.layout()
    for (const tab of this.tabs) if (tab !== target) tab.view.hide()
    target?.view.show()
    const page = target?.view ?? this.window.page
    page.focus()
    this.events.activeChanged()
    this.events.listChanged()
  }

  /** Moves a tab within the bar; the home tab stays first. */
  reorderTab(id: string, toIndex: number): void {
    const from = this.tabs.findIndex(tab => tab.id === id)
    const to = Math.min(Math.max(Math.trunc(toIndex), 1), this.tabs.length) - 1
    if (from < 0 || from === to) return
    this.tabs.splice(to, 0, ...this.tabs.splice(from, 1))
    this.events.listChanged()
  }

  setTabFile(tab: EditorTab, path: string): void {
    if (tab.filePath === path) return
    tab.filePath = path
    tab.title = basename(path)
    this.events.listChanged()
  }

  /** Every tab that shows the file follows it, and its editor is told. */
  renameTabFile(oldPath: string, newPath: string): void {
    const renamed = this.tabsOfFile(oldPath)
    for (const tab of renamed) {
      tab.filePath = newPath
      tab.title = basename(newPath)
      tab.host.fileRenamed(tab.view, oldPath, newPath)
    }
    if (renamed.length > 0) this.events.listChanged()
  }

  /** Resolves when the tab is closed, or when the user wants to keep it. */
  async closeTab(id: string): Promise<void> {
    const tab = this.tabById(id)
    if (!tab || this.questions.has(id) || !(await this.askBeforeClose(tab)) || !this.tabs.includes(tab)) return
    const index = this.tabs.indexOf(tab)
    this.tabs.splice(index, 1)
    if (this.fullScreenId === id) this.fullScreenId = undefined
    this.bleeding.delete(tab.view.id)
    tab.view.hide()
    if (this.activeId === id) this.activateTab(this.tabs[index - 1]?.id ?? HOME_ID)
    else this.events.listChanged()
    try {
      await tab.host.teardown?.(tab.view)
    } finally {
      tab.view.close()
    }
  }

  /**
   * True when every document is saved or given up, and its editor has let it go with the window. The first refusal ends the questions
   * and leaves its tab active.
   */
  async askBeforeClosingAll(): Promise<boolean> {
    const inOrder = this.tabs.toSorted((one, other) => CLOSING_RANK[one.kind] - CLOSING_RANK[other.kind])
    for (const tab of inOrder) if (!(await this.askBeforeClose(tab))) return false
    const gone = await Promise.allSettled(this.tabs.map(async ({ host, view }) => host.teardown?.(view)))
    // Everything is saved or given up: what is left behind must not keep the window open.
    for (const result of gone) if (result.status === 'rejected') console.error('[shell] a document could not be let go:', result.reason)
    return true
  }

  /** Resolves when no question waits for the user any more. */
  async questionsAnswered(): Promise<void> {
    while (this.questions.size > 0) await Promise.allSettled(this.questions.values())
  }

  /** A slide show covers the tab bar while this is on. */
  setContentBleed(view: Page, isOn: boolean): void {
    if (isOn) this.bleeding.add(view.id)
    else this.bleeding.delete(view.id)
    this.layout()
  }

  private askBeforeClose(tab: EditorTab): Promise<boolean> {
    const open = this.questions.get(tab.id)
    if (open) return open
    const question = this.mayClose(tab).finally(() => this.questions.delete(tab.id))
    this.questions.set(tab.id, question)
    return question
  }

  private async mayClose(tab: EditorTab): Promise<boolean> {
    if (tab.view.isDestroyed || !(await tab.host.isUnsaved(tab.view))) return true
    if (this.activeId !== tab.id) this.activateTab(tab.id)
    return tab.host.askBeforeClose(tab.view)
  }

  private layout(): void {
    const tab = this.activeTab
    if (tab && !this.window.isDestroyed) tab.view.setBounds(this.contentBounds(tab))
  }

  private contentBounds(tab: EditorTab): Rectangle {
    const { width, height } = this.window.contentSize
    const top = tab.id === this.fullScreenId || this.bleeding.has(tab.view.id) ? 0 : TAB_STRIP_HEIGHT
    return { x: 0, y: top, width, height: Math.max(0, height - top) }
  }
}
