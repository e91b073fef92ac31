// The shell with the real host of the docs editor, over a desktop in memory. Tests speak for the pages.

import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUiLang, setUiLang } from '../../common'
import type { OperationsOf } from '../../runtime/channel-table'
import { createDocsHost, type DocsHostParts } from '../../main/hosts/docs'
import { DOCS, type CloseState } from '../../main/hosts/docs/channels'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import type { Shell } from '../../main/shell'
import { docxBytes } from './docx'
import { fakeRuntime, type FakePage, type FakeRuntime } from './runtime'
import { startShell } from './shell'

type Operations = OperationsOf<typeof DOCS>

export interface DocsTab {
  readonly id: string
  readonly page: FakePage
  ask<Name extends keyof typeof DOCS.requests>(name: Name, ...args: Parameters<Operations[Name]>): ReturnType<Operations[Name]>
  /** What the page answers when it may have to close; one that hangs answers nothing. */
  closeState: CloseState | 'hangs'
  /** Whether the page succeeds when it is asked to save. */
  savesOnClose: boolean
}

export interface DocsDesk {
  readonly runtime: FakeRuntime
  readonly shell: Shell
  /** As after a crash: nothing of the last run is left but the files. */
  restart(): Promise<void>
  /** Writes a document with this text; answers its path. */
  file(name: string, text: string): Promise<string>
  path(name: string): string
  /** Without a path, a new document. */
  openTab(path?: string): Promise<DocsTab>
  /** Speaks for the page of a tab that the program itself has opened. */
  tabOf(page: FakePage): DocsTab
  /** Names of the files in a folder of the program's own. */
  kept(folder: 'docs-autosave' | 'originals'): string[]
  dispose(): Promise<void>
}

export async function openDocsDesk(parts?: DocsHostParts): Promise<DocsDesk> {
  const langBefore = getUiLang()
  setUiLang('en')
  const runtime = fakeRuntime()
  const start = (): Promise<Shell> => startShell(runtime, { docs: async own => createDocsHost(own, parts) })
  let shell = await start()

  const tabOf = (page: FakePage): DocsTab => {
    const tab: DocsTab = {
      id: shell.tabOfView(page)!.id,
      page,
      ask: (name, ...args) => runtime.ask(page, DOCS.requests[name], ...args) as never,
      closeState: { dirty: false, autoSave: false },
      savesOnClose: true,
    }
    page.answers.set(DOCS.questions.closeState, () => (tab.closeState === 'hangs' ? new Promise(() => undefined) : tab.closeState))
    page.answers.set(DOCUMENT.questions.saveToClose, () => tab.savesOnClose)
    return tab
  }

  const path = (name: string): string => join(runtime.program.folders.documents, name)
  return {
    runtime,
    get shell() {
      return shell
    },
    async restart() {
      await shell.stopEditors()
      shell.window!.destroy()
      shell = await start()
    },
    path,
    tabOf,
    async file(name, text) {
      writeFileSync(path(name), await documentWith(text))
      return path(name)
    },
    openTab: async document => tabOf((await shell.openTab('docs', document === undefined ? {} : { path: document })) as FakePage),
    kept(folder) {
      const place = join(runtime.program.folders.userData, folder)
      return existsSync(place) ? readdirSync(place) : []
    },
    async dispose() {
      await shell.stopEditors()
      setUiLang(langBefore)
      runtime.dispose()
    },
  }
}

export function documentWith(text: string): Promise<Uint8Array> {
  return docxBytes(`<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`)
}
