// The shell with the real host of the workbook editor and the real workbook helper, over a desktop in memory. Tests speak for the pages.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUiLang, setUiLang, type Lang } from '../../common'
import type { Page } from '../../runtime/types'
import type { OperationsOf } from '../../runtime/channel-table'
import { createSheetsHost } from '../../main/xlsx/host'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import { SHEETS, type RecoveryAnswer } from '../../main/xlsx/host/channels'
import { Shell, type EditorShell } from '../../main/shell'
import { fakeEditor, fakeProjects } from './editor'
import { fakeRuntime, type FakePage, type FakeRuntime } from './runtime'
import { buildWorkbookHelper, buildWorkbookWorkers } from './workbook-helper'

type Operations = OperationsOf<typeof SHEETS>

export interface SheetsTab {
  readonly id: string
  readonly page: FakePage
  /** What the page answers when it is asked whether unsaved work is wanted. */
  restore: RecoveryAnswer
  /** What it does when it is asked to save before it closes. */
  saveToClose: () => Promise<boolean>
  ask<Name extends keyof typeof SHEETS.requests>(name: Name, ...args: Parameters<Operations[Name]>): ReturnType<Operations[Name]>
}

export interface SheetsDesk {
  readonly runtime: FakeRuntime
  readonly shell: Shell
  path(name: string): string
  /** Answers the path. */
  file(name: string, content: Uint8Array | string): string
  openTab(path?: string): Promise<SheetsTab>
  /** Speaks for the page of a tab that the program itself has opened. */
  tabOf(page: Page): SheetsTab
  /** As after a crash: nothing of the last run is left but the files. */
  restart(): Promise<void>
  dispose(): Promise<void>
}

export async function openSheetsDesk(lang: Lang = 'en'): Promise<SheetsDesk> {
  const langBefore = getUiLang()
  setUiLang(lang)
  const runtime = fakeRuntime()
  let shell = await startShell(runtime)
  const tabOf = (view: Page): SheetsTab => {
    const page = view as FakePage
    const tab: SheetsTab = {
      id: shell.tabOfView(page)!.id,
      page,
      restore: 'later',
      saveToClose: async () => false,
      ask: (name, ...args) => runtime.ask(page, SHEETS.requests[name], ...args) as never,
    }
    page.answers.set(SHEETS.questions.restoreWork, () => tab.restore)
    page.answers.set(DOCUMENT.questions.saveToClose, () => tab.saveToClose())
    return tab
  }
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
    openTab: async document => tabOf((await shell.openTab('sheets', document === undefined ? {} : { path: document }))!),
    tabOf,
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
  await buildWorkbookWorkers()
  const other = { createsNew: false, load: async () => fakeEditor('pdf') }
  const sheets = { createsNew: true, load: async (shell: EditorShell) => createSheetsHost(shell, helper) }
  const shell = new Shell({
    runtime,
    editors: { sheets, docs: other, slides: other, markdown: other, pdf: other },
    projects: fakeProjects(),
    channels: [],
  })
  await shell.createShellWindow()
  return shell
}
