// The tabs of one shell window. The first is the home screen, which is the window's own page; each of the others is an editor's
// view, laid over that page below the tab bar.

import { brandProductName, getUiLang, type EditorModule } from '../../common'
import type { AppWindow, Page, PageOptions, Rectangle } from '../../runtime/types'
import type { TabInfo } from './channels'
import type { DocumentStart, EditorHost } from './editor-host'
import { Tabs, type EditorTab, type PlaceOfTab, type TabEvents } from './tabs'

export const HOME_ID = 'home'
/** Pixels at the top of the window's page, where it draws the tab bar; more of the window's when the user has made the page larger. */
const TAB_STRIP_HEIGHT = 40
export function homeTab(active: boolean): TabInfo {
  return { id: HOME_ID, kind: 'home', title: brandProductName(getUiLang()), closable: false, active }
}

export class TabManager extends Tabs {
  #activeId = HOME_ID
  #turnInFront = 0
  /** Tabs whose editors are still being loaded. */
  readonly #begun = new Map<string, Pick<EditorTab, 'id' | 'kind' | 'title'> & { opening: Promise<unknown> }>()
  #fullScreenId?: string
  readonly #bleeding = new Set<number>()

  constructor(
    readonly window: AppWindow,
    events: TabEvents,
  ) {
    super(events)
    for (const changed of [window.resized, window.page.zoomChanged]) changed.listen(() => this.#layout())
  }

  list(): TabInfo[] {
    const begun = [...this.#begun.values()].filter(({ id }) => !this.tabById(id))
    const editors = [...this.tabs, ...begun].map(({ id, kind, title }) => {
      return { id, kind, title, closable: true, active: id === this.#activeId }
    })
    return [homeTab(this.#activeId === HOME_ID), ...editors]
  }

  get activeTab(): EditorTab | undefined {
    return this.tabById(this.#activeId)
  }

  override async begin<Opened>(
    kind: EditorModule,
    title: string,
    open: (place: PlaceOfTab) => Promise<Opened>,
    turn = this.takeTurn(),
  ): Promise<Opened> {
    if (turn < this.#turnInFront) return open({ isBehind: true })
    this.#turnInFront = turn
    const id = this.newId()
    const before = this.#activeId
    this.activeTab?.view.hide()
    this.#activeId = id
    const opening = Promise.resolve({ id }).then(open)
    this.#begun.set(id, { id, kind, title, opening })
    this.events.activeChanged()
    this.events.listChanged()
    try {
      return await opening
    } finally {
      this.#begun.delete(id)
      if (this.#activeId === id && !this.activeTab) this.#show(this.tabById(before) || this.#begun.has(before) ? before : HOME_ID)
    }
  }

  override async expect(read: () => Promise<PageOptions>): Promise<void> {
    await this.window.expectView(this.#boundsBelow(this.#tabStripHeight), read)
  }

  openTab(host: EditorHost, document: DocumentStart, untitled: string, { id, isBehind = false }: PlaceOfTab = {}): EditorTab {
    const view = host.openView(this.window, document)
    const tab = this.newTab(host, view, document, untitled, id)
    view.fullScreenChanged.listen(isOn => {
      if (isOn) this.#fullScreenId = tab.id
      else if (this.#fullScreenId === tab.id) this.#fullScreenId = undefined
      this.#layout()
    })
    const hasGoneOn = id !== undefined && this.#activeId !== id
    if (isBehind || hasGoneOn) {
      // The page lays its document out for the room that it will have.
      view.setBounds(this.#contentBounds(tab))
      this.events.listChanged()
    } else this.#show(tab.id)
    return tab
  }

  activateTab(id: string, turn = this.takeTurn()): void {
    if (turn < this.#turnInFront) return
    this.#turnInFront = turn
    this.#show(id)
  }

  #show(id: string): void {
    const before = this.activeTab
    const target = this.tabById(id)
    if (!target && id !== HOME_ID && !this.#begun.has(id)) return
    this.#activeId = id
    this.#layout()
    if (before !== target) before?.view.hide()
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

  /** Resolves when the tab is closed, or when the user wants to keep it. */
  async closeTab(id: string): Promise<void> {
    // The user is told elsewhere when it does not come.
    await this.#begun.get(id)?.opening.catch(() => undefined)
    const tab = this.tabById(id)
    if (!tab || this.questions.has(id) || !(await this.askBeforeClose(tab)) || !this.tabs.includes(tab)) return
    const index = this.tabs.indexOf(tab)
    this.tabs.splice(index, 1)
    if (this.#fullScreenId === id) this.#fullScreenId = undefined
    this.#bleeding.delete(tab.view.id)
    tab.view.hide()
    if (this.#activeId === id) this.#show(this.tabs[index - 1]?.id ?? HOME_ID)
    else this.events.listChanged()
    try {
      await this.letGo(tab)
    } finally {
      tab.view.close()
    }
  }

  /** A slide show covers the tab bar while this is on. */
  setContentBleed(view: Page, isOn: boolean): void {
    if (isOn) this.#bleeding.add(view.id)
    else this.#bleeding.delete(view.id)
    this.#layout()
  }

  #layout(): void {
    const tab = this.activeTab
    if (tab && !this.window.isDestroyed) tab.view.setBounds(this.#contentBounds(tab))
  }

  #contentBounds(tab: EditorTab): Rectangle {
    return this.#boundsBelow(tab.id === this.#fullScreenId || this.#bleeding.has(tab.view.id) ? 0 : this.#tabStripHeight)
  }

  get #tabStripHeight(): number {
    return Math.round(TAB_STRIP_HEIGHT * this.window.page.zoom)
  }

  #boundsBelow(top: number): Rectangle {
    const { width, height } = this.window.contentSize
    return { x: 0, y: top, width, height: Math.max(0, height - top) }
  }
}
