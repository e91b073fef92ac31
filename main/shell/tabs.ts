// The tabs of open documents, whether they share a window or have one each.

import { basename } from 'node:path'
import type { EditorModule } from '../../common'
import type { Page, PageOptions, View } from '../../runtime/types'
import type { DocumentStart, EditorHost, TabPlace } from './editor-host'

/** The order in which editors are asked about unsaved documents when the window closes. */
const CLOSING_RANK: Record<EditorModule, number> = { sheets: 1, pdf: 2, markdown: 3, slides: 4, docs: 5 }

/** The id of the first document's tab, which is shown before there is one. */
export const FIRST_ID = 't1'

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

export interface PlaceOfTab extends TabPlace {
  /** The id of the tab which stands there already. */
  id?: string
  /** When the user has called it, by `takeTurn`. */
  turn?: number
}

export interface TabEvents {
  /** Nobody has seen it yet. */
  opened(tab: EditorTab): void
  /** A tab came, went, moved, became active or got another title. */
  listChanged(): void
  activeChanged(): void
  /** Saved or given up. */
  closed(tab: EditorTab): void
}

export abstract class Tabs {
  protected tabs: EditorTab[] = []
  #lastNumber = 0
  readonly #letGone = new WeakSet<EditorTab>()
  #lastTurn = 0
  /** Questions that wait for the user's answer, by tab. */
  protected readonly questions = new Map<string, Promise<boolean>>()

  constructor(protected readonly events: TabEvents) {}

  abstract get activeTab(): EditorTab | undefined
  abstract activateTab(id: string, turn?: number): void

  /** What the user calls last is in front, whichever is found first. */
  takeTurn(): number {
    return ++this.#lastTurn
  }

  /** Where there are tabs, the user sees that of the document from now on, and not only when `open` has loaded its editor. */
  begin<Opened>(_kind: EditorModule, _title: string, open: (place: PlaceOfTab) => Promise<Opened>, _turn?: number): Promise<Opened> {
    return open({})
  }

  /** The next document will probably be shown by this page. */
  async expect(_read: () => Promise<PageOptions>): Promise<void> {}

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

  /** The paths of the documents that have a file. */
  paths(): string[] {
    return [...new Set(this.tabs.flatMap(({ filePath }) => filePath ?? []))]
  }

  tabsOfFile(path: string): EditorTab[] {
    return this.tabs.filter(tab => tab.filePath === path)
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

  /**
   * True when every document is saved or given up, and its editor has let it go with the window. The first refusal ends the questions
   * and leaves its tab active. `askLast` comes when all are saved, and may refuse as well.
   */
  async askBeforeClosingAll(askLast = async (): Promise<boolean> => true): Promise<boolean> {
    const inOrder = this.tabs.toSorted((one, other) => CLOSING_RANK[one.kind] - CLOSING_RANK[other.kind])
    for (const tab of inOrder) if (!(await this.askBeforeClose(tab))) return false
    if (!(await askLast())) return false
    const gone = await Promise.allSettled(this.tabs.map(tab => this.letGo(tab)))
    // Everything is saved or given up: what is left behind must not keep the window open.
    for (const result of gone) if (result.status === 'rejected') console.error('[shell] a document could not be let go:', result.reason)
    return true
  }

  /** Resolves when no question waits for the user any more. */
  async questionsAnswered(): Promise<void> {
    while (this.questions.size > 0) await Promise.allSettled(this.questions.values())
  }

  protected newId(): string {
    return `t${++this.#lastNumber}`
  }

  protected newTab(host: EditorHost, view: View, { path, title }: DocumentStart, untitled: string, id = this.newId()): EditorTab {
    const tab: EditorTab = {
      id,
      kind: host.kind,
      host,
      view,
      title: title ?? (path ? basename(path) : untitled),
      ...(path && { filePath: path }),
    }
    this.tabs.push(tab)
    this.events.opened(tab)
    return tab
  }

  /** Once: a window that has closed with its documents is asked again when the program ends. */
  protected async letGo(tab: EditorTab): Promise<void> {
    if (this.#letGone.has(tab)) return
    this.#letGone.add(tab)
    this.events.closed(tab)
    await tab.host.teardown?.(tab.view)
  }

  protected askBeforeClose(tab: EditorTab): Promise<boolean> {
    const open = this.questions.get(tab.id)
    if (open) return open
    const question = this.#mayClose(tab).finally(() => this.questions.delete(tab.id))
    this.questions.set(tab.id, question)
    return question
  }

  async #mayClose(tab: EditorTab): Promise<boolean> {
    // Typed while the document was still opening, and unseen until now.
    if (tab.view.hasWaitingKeys) {
      this.activateTab(tab.id)
      await tab.view.untilWritten()
    }
    if (tab.view.isDestroyed || !(await tab.host.isUnsaved(tab.view))) return true
    if (this.activeTab !== tab) this.activateTab(tab.id)
    return tab.host.askBeforeClose(tab.view)
  }
}
