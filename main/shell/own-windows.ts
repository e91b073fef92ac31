// Every document in a window of its own, without home screen and tabs: for a run with one editor alone.

import type { AppWindow, Page, Runtime } from '../../runtime/types'
import type { TabInfo } from './channels'
import type { DocumentStart, EditorHost, TabPlace } from './editor-host'
import { Tabs, type EditorTab, type TabEvents } from './tabs'
import { openProgramWindow } from './program-window'

export class OwnWindows extends Tabs {
  #active?: EditorTab

  constructor(
    private readonly runtime: Runtime,
    events: TabEvents,
  ) {
    super(events)
  }

  get activeTab(): EditorTab | undefined {
    return this.#active
  }

  /** The one that the user works in. */
  get window(): AppWindow | undefined {
    return this.#active?.view.window
  }

  list(): TabInfo[] {
    return this.tabs.map(({ id, kind, title }) => ({ id, kind, title, closable: true, active: id === this.#active?.id }))
  }

  async openTab(host: EditorHost, document: DocumentStart, untitled: string, { isBehind = false }: TabPlace = {}): Promise<EditorTab> {
    const before = this.#active
    const page = { kind: 'alone', folder: 'pages/alone', bridge: 'bridge/alone.js', channels: [] }
    const window = await openProgramWindow(this.runtime, untitled, page)
    const view = host.openView(window, document)
    const tab = this.newTab(host, view, document, untitled)
    const fill = (): void => view.setBounds({ x: 0, y: 0, ...window.contentSize })
    window.resized.listen(fill)
    window.focused.listen(() => this.#becomeActive(tab))
    window.askBeforeClose(() => this.#mayClose(tab))
    fill()
    view.show()
    window.setTitle(tab.title)
    // The system puts a new window over all others.
    if (isBehind && before) before.view.window.reveal()
    else {
      view.focus()
      this.#becomeActive(tab)
    }
    return tab
  }

  activateTab(id: string): void {
    this.tabById(id)?.view.window.reveal()
  }

  async closeTab(id: string): Promise<void> {
    await this.tabById(id)?.view.window.close()
  }

  /** Windows have no order. */
  reorderTab(): void {}

  /** A document has its whole window always. */
  setContentBleed(_view: Page, _isOn: boolean): void {}

  override setTabFile(tab: EditorTab, path: string): void {
    super.setTabFile(tab, path)
    tab.view.window.setTitle(tab.title)
  }

  #becomeActive(tab: EditorTab): void {
    if (this.#active === tab) return
    this.#active = tab
    this.events.activeChanged()
    this.events.listChanged()
  }

  async #mayClose(tab: EditorTab): Promise<boolean> {
    if (!this.tabs.includes(tab)) return true
    if (!(await this.askBeforeClose(tab))) return false
    this.tabs = this.tabs.filter(other => other !== tab)
    if (this.#active === tab) this.#active = this.tabs.at(-1)
    await this.letGo(tab)
    this.events.listChanged()
    return true
  }
}
