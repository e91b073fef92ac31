// The shell with the real host of the docs editor. Tests speak for the pages.

import { createDocsHost, type DocsHostParts } from '../../main/hosts/docs'
import { DOCS } from '../../main/hosts/docs/channels'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import type { OperationsOf } from '../../runtime/channel-table'
import { openDesk, type Desk } from './desk'
import { docxBytes } from './docx'
import type { FakePage } from './runtime'

type Operations = OperationsOf<typeof DOCS>

const REQUESTS = { ...DOCS.requests, ...DOCS.asking }

export interface DocsTab {
  readonly id: string
  readonly page: FakePage
  ask<Name extends keyof typeof REQUESTS>(name: Name, ...args: Parameters<Operations[Name]>): ReturnType<Operations[Name]>
  /** What the page answers when it may have to close; one that hangs answers nothing. */
  isUnsaved: boolean | Promise<boolean> | 'hangs'
  /** Whether the page succeeds when it is asked to save. */
  savesOnClose: boolean
}

export type DocsDesk = Desk<DocsTab>

export function openDocsDesk(parts?: DocsHostParts): Promise<DocsDesk> {
  return openDesk({
    kind: 'docs',
    createHost: shell => createDocsHost(shell, parts),
    createTab(page, runtime, shell) {
      const tab: DocsTab = {
        id: shell.tabOfView(page)!.id,
        page,
        ask: (name, ...args) => runtime.ask(page, REQUESTS[name], ...args) as never,
        isUnsaved: false,
        savesOnClose: true,
      }
      page.answers.set(DOCUMENT.questions.unsavedWork, () => (tab.isUnsaved === 'hangs' ? new Promise(() => undefined) : tab.isUnsaved))
      page.answers.set(DOCUMENT.questions.saveToClose, () => tab.savesOnClose)
      return tab
    },
  })
}

export function documentWith(text: string): Promise<Uint8Array> {
  return docxBytes(`<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`)
}
