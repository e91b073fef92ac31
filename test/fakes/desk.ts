// The shell with the real host of one editor, over a desktop in memory. Tests speak for the pages.

import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUiLang, setUiLang, type EditorModule, type Lang } from '../../common'
import { answerDocumentRequests } from '../../main/hosts/shared'
import type { EditorHost, EditorShell, Shell } from '../../main/shell'
import type { Page } from '../../runtime/types'
import { fakeRuntime, type FakePage, type FakeRuntime } from './runtime'
import { startShell } from './shell'

export interface Desk<Tab> {
  readonly runtime: FakeRuntime
  readonly shell: Shell
  path(name: string): string
  /** Answers the path. */
  file(name: string, content: Uint8Array | string): string
  /** Without a path, a new document. */
  openTab(path?: string): Promise<Tab>
  /** Speaks for the page of a tab that the program itself has opened. */
  tabOf(page: Page): Tab
  /** Names of the files in a folder of the program's own. */
  kept(folder: string): string[]
  /** As after a crash: nothing of the last run is left but the files. */
  restart(): Promise<void>
  dispose(): Promise<void>
}

export interface DeskParts<Tab> {
  kind: EditorModule
  createHost: (shell: EditorShell) => EditorHost | Promise<EditorHost>
  createTab: (page: FakePage, runtime: FakeRuntime, shell: Shell) => Tab
  lang?: Lang
}

export async function openDesk<Tab>({ kind, createHost, createTab, lang = 'en' }: DeskParts<Tab>): Promise<Desk<Tab>> {
  const langBefore = getUiLang()
  setUiLang(lang)
  const runtime = fakeRuntime()
  answerDocumentRequests(runtime)
  const start = (): Promise<Shell> => startShell(runtime, { [kind]: async (editorShell: EditorShell) => createHost(editorShell) })
  let shell = await start()
  const tabOf = (page: Page): Tab => createTab(page as FakePage, runtime, shell)
  const path = (name: string): string => join(runtime.program.folders.documents, name)
  return {
    runtime,
    get shell() {
      return shell
    },
    path,
    file(name, content) {
      writeFileSync(path(name), content)
      return path(name)
    },
    openTab: async document => tabOf((await shell.documents.openTab(kind, document === undefined ? {} : { path: document }))!),
    tabOf,
    kept(folder) {
      const place = join(runtime.program.folders.userData, folder)
      return existsSync(place) ? readdirSync(place) : []
    },
    async restart() {
      await shell.stopEditors()
      shell.window!.destroy()
      shell = await start()
    },
    async dispose() {
      await shell.stopEditors()
      setUiLang(langBefore)
      runtime.dispose()
    },
  }
}
