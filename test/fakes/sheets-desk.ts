// The shell with the real host of the workbook editor and the real workbook helper. Tests speak for the pages.

import type { Lang } from '../../common'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import { createSheetsHost } from '../../main/hosts/sheets'
import { SHEETS, type RecoveryAnswer } from '../../main/hosts/sheets/channels'
import type { OperationsOf } from '../../runtime/channel-table'
import { openDesk, type Desk } from './desk'
import type { FakePage } from './runtime'
import { buildWorkbookHelper } from './workbook-helper'

type Operations = OperationsOf<typeof SHEETS>

const REQUESTS = { ...SHEETS.requests, ...SHEETS.asking }

export interface SheetsTab {
  readonly id: string
  readonly page: FakePage
  /** What the page answers when it is asked whether unsaved work is wanted. */
  restore: RecoveryAnswer
  /** What it does when it is asked to save before it closes. */
  saveToClose: () => Promise<boolean>
  ask<Name extends keyof typeof REQUESTS>(name: Name, ...args: Parameters<Operations[Name]>): ReturnType<Operations[Name]>
  tell<Name extends keyof typeof SHEETS.messages>(name: Name, ...args: Parameters<Operations[Name]>): void
}

export type SheetsDesk = Desk<SheetsTab>

export async function openSheetsDesk(lang?: Lang): Promise<SheetsDesk> {
  const helper = await buildWorkbookHelper()
  return openDesk({
    kind: 'sheets',
    lang,
    createHost: shell => createSheetsHost(shell, helper),
    createTab(page, runtime, shell) {
      const tab: SheetsTab = {
        id: shell.tabOfView(page)!.id,
        page,
        restore: 'later',
        saveToClose: async () => false,
        ask: (name, ...args) => runtime.ask(page, REQUESTS[name], ...args) as never,
        tell: (name, ...args) => runtime.tell(page, SHEETS.messages[name], ...args),
      }
      page.answers.set(SHEETS.questions.restoreWork, () => tab.restore)
      page.answers.set(DOCUMENT.questions.saveToClose, () => tab.saveToClose())
      return tab
    },
  })
}
