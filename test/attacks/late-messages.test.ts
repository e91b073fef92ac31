// Pages send what they keep for a crash until they hear that the user does not want it. What is on its way by then is not kept either, or
// the next opening would offer what he has given up.

import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { createDocsHost } from '../../main/hosts/docs'
import { DOCS } from '../../main/hosts/docs/channels'
import { createMarkdownHost } from '../../main/hosts/markdown'
import { MARKDOWN } from '../../main/hosts/markdown/channels'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import { createPdfHost } from '../../main/hosts/pdf'
import { PDF } from '../../main/hosts/pdf/channels'
import { openDesk, type Desk, type DeskParts } from '../fakes/desk'
import { documentWith } from '../fakes/docs-desk'
import { FONT_PLACES } from '../fakes/font-places'
import { pdfBytes } from '../fakes/pdf'
import type { FakePage } from '../fakes/runtime'

interface Editor extends Pick<DeskParts<FakePage>, 'kind' | 'createHost'> {
  file: string
  content: () => Promise<Uint8Array | string>
  /** The request by which the page gets its document. */
  read: string
  /** Where the program keeps unsaved work. */
  folder: string
  edit: (page: FakePage) => void
  keep: (page: FakePage, path: string) => unknown
}

let desk: Desk<FakePage>
afterEach(() => desk.dispose())

const EDITORS: readonly Editor[] = [
  {
    kind: 'docs',
    createHost: shell => createDocsHost(shell),
    file: 'a.docx',
    content: () => documentWith('first'),
    read: DOCS.requests.pendingOpen,
    folder: 'docs-autosave',
    edit: page => void page.answers.set(DOCUMENT.questions.unsavedWork, () => true),
    keep: async (page, path) => desk.runtime.ask(page, DOCS.requests.writeRecovery, path, await documentWith('late')),
  },
  {
    kind: 'markdown',
    createHost: createMarkdownHost,
    file: 'a.md',
    content: async () => 'first',
    read: MARKDOWN.requests.getDocument,
    folder: 'markdown-unsaved',
    edit: page => desk.runtime.tell(page, DOCUMENT.messages.reportUnsaved, true),
    keep: page => desk.runtime.ask(page, MARKDOWN.requests.keepUnsaved, 'late'),
  },
  {
    kind: 'pdf',
    createHost: shell => createPdfHost(shell, { profileName: () => '', fonts: FONT_PLACES }),
    file: 'a.pdf',
    content: async () => pdfBytes(['']),
    read: PDF.requests.readFile,
    folder: 'pdf-autosave',
    edit: page => desk.runtime.tell(page, DOCUMENT.messages.reportUnsaved, true),
    keep: page => desk.runtime.ask(page, PDF.requests.keepUnsaved, '{"marks":[]}'),
  },
]

test.each(EDITORS)('what the user gives up in $kind is not kept by a late message', async ({ kind, createHost, ...editor }) => {
  desk = await openDesk({ kind, createHost, createTab: page => page as FakePage })
  const path = desk.file(editor.file, await editor.content())
  const drop = 1
  const keptLate: Promise<unknown>[] = []
  for (let round = 0; round < 10; round++) {
    const page = await desk.openTab(path)
    await desk.runtime.ask(page, editor.read)
    editor.edit(page)
    const push = page.push.bind(page)
    page.push = (...event: unknown[]) => {
      push(...(event as Parameters<typeof push>))
      // At any time until the page is gone.
      if (event[0] !== DOCUMENT.events.givenUp) return
      // The answer to a page that is gone meanwhile is a refusal.
      keptLate.push(Promise.allSettled([wait(round / 2).then(() => !page.isDestroyed && editor.keep(page, path))]))
    }
    desk.runtime.answers.message.push(drop)
    await desk.shell.closeTab(desk.shell.tabOfView(page)!.id)
    expect(page.isDestroyed).toBe(true)
  }
  await Promise.all(keptLate)
  await desk.shell.stopEditors()
  expect(desk.kept(editor.folder)).toEqual([])
})
