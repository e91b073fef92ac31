// The shell with the real host of the workbook editor and the real workbook helper, over a desktop in memory. Tests speak for the pages.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUiLang, setUiLang, type Lang } from '../../common'
import type { OperationsOf } from '../../runtime/channel-table'
import { createSheetsHost } from '../../main/xlsx/host'
import { SHEETS } from '../../main/xlsx/host/channels'
import { Shell, type EditorShell } from '../../main/shell'
import { fakeEditor } from './editor'
import { fakeRuntime, type FakePage, type FakeRuntime } from './runtime'
import { buildWorkbookHelper } from './workbook-helper'

type Operations = OperationsOf<typeof SHEETS>

export interface SheetsTab {
  readonly id: string
  readonly page: FakePage
  ask<Name extends keyof typeof SHEETS.requests>(name: Name, ...args: Parameters<Operations[Name]>): ReturnType<Operations[Name]>
}

export interface SheetsDesk {
  readonly runtime: FakeRuntime
  readonly shell: Shell
  path(name: string): string
  /** Answers the path. */
  file(name: string, content: Uint8Array | string): string
  openTab(path?: string): Promise<SheetsTab>
  /** As after a crash: nothing of the last run is left but the files. */
  restart(): Promise<void>
  dispose(): Promise<void>
}

export async function openSheetsDesk(lang: Lang = 'en'): Promise<SheetsDesk> {
  const langBefore = getUiLang()
  setUiLang(lang)
  const runtime = fakeRuntime()
  let shell = await startShell(runtime)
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
    async openTab(document) {
      const page = (await shell.openTab('sheets', document === undefined ? {} : { path: document })) as FakePage
      return {
        id: shell.tabOfView(page)!.id,
        page,
        ask: (name, ...args) => runtime.ask(page, SHEETS.requests[name], ...args) as never,
      }
    },
    async restart() {
      await shell.stopEditors()
      shell.window!.destroy()
      shell = await startShell(runtime)
    },
    async dispose() {
      await shell.stopEditors()
      setUiLang(langBefore)
      runtime.dispose()
    },
  }
}

async function startShell(runtime: FakeRuntime): Promise<Shell> {
  const helper = await buildWorkbookHelper()
  const other = { createsNew: false, load: async () => fakeEditor('pdf') }
  const sheets = { createsNew: true, load: async (shell: EditorShell) => createSheetsHost(shell, helper) }
  const shell = new Shell({
    runtime,
    editors: { sheets, docs: other, slides: other, markdown: other, pdf: other },
    projects: { fileRenamed: () => undefined, moveFileToProject: () => undefined, documentSaved: () => undefined },
    channels: [],
  })
  await shell.createShellWindow()
  return shell
}
