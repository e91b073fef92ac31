// The program ends a second time, while it brings back and saves what the first time has left.

import { DOCS, type OpenReply } from '../../../main/hosts/docs/channels'
import { DOCUMENT } from '../../../main/hosts/shared/channels'
import { MARKDOWN, type MarkdownDocument } from '../../../main/hosts/markdown/channels'
import { findLeftWork, offerLeftWork } from '../../../main/hosts/shared'
import { PDF } from '../../../main/hosts/pdf/channels'
import type { WorkbookFile } from '../../../main/xlsx/contract'
import { SHEETS } from '../../../main/hosts/sheets/channels'
import type { FakePage } from '../../../test/fakes/runtime'
import { saveOf } from '../../../test/fakes/save-request'
import { openDesk, type Desk } from '../desk'
import { NOTE_WRITERS } from './notes'
import { MARKED, PDF_WRITERS } from './pdf'
import { WORD_WRITERS } from './word'
import { WORKBOOK_WRITERS } from './workbooks'
import { NEW, succeeds, type Writer } from './writer'

const SECOND_ENDS: readonly (readonly [writers: readonly Writer[], name: string, saveAgain: (desk: Desk) => Promise<boolean>])[] = [
  [
    WORD_WRITERS,
    'unsaved work in a Word document',
    async desk => {
      const path = desk.path('lease.docx')
      const page = await desk.open('docs', path)
      const { data } = (await desk.runtime.ask(page, DOCS.requests.pendingOpen)) as Extract<OpenReply, { data: Uint8Array }>
      return succeeds(desk.runtime.ask(page, DOCS.requests.save, path, data))
    },
  ],
  [
    WORD_WRITERS,
    'unsaved work in a new Word document',
    async desk => {
      const page = await reopened(desk)
      const { document } = (await desk.runtime.ask(page, DOCS.requests.keptWork)) as { document: Uint8Array }
      return succeeds(desk.runtime.ask(page, DOCS.requests.saveAsNew, 'lease.docx', document))
    },
  ],
  [
    NOTE_WRITERS,
    'unsaved work in a new note',
    async desk => {
      const page = await reopened(desk)
      const { unsavedText } = (await desk.runtime.ask(page, MARKDOWN.requests.getDocument)) as MarkdownDocument
      return succeeds(desk.runtime.ask(page, MARKDOWN.requests.save, { text: unsavedText, mode: 'save', suggestedName: 'letter' }))
    },
  ],
  [
    WORKBOOK_WRITERS,
    'unsaved work in a workbook',
    async desk => {
      const page = await desk.open('sheets', desk.path('fees.xlsx'))
      page.answers.set(SHEETS.questions.restoreWork, () => 'restore')
      const file = (await desk.runtime.ask(page, SHEETS.requests.openWorkbook)) as WorkbookFile
      return Boolean(await desk.runtime.ask(page, SHEETS.requests.save, saveOf(file, { restoreWriteBack: true })))
    },
  ],
  [
    PDF_WRITERS,
    'unsaved work in a PDF that has been saved',
    async desk => {
      const path = desk.path('lease.pdf')
      const page = await desk.open('pdf', path)
      await desk.runtime.ask(page, PDF.requests.readFile)
      desk.runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
      await desk.runtime.ask(page, PDF.requests.keepUnsaved, NEW)
      return succeeds(desk.runtime.ask(page, PDF.requests.save, { path, formValues: [], markups: [MARKED, MARKED] }))
    },
  ],
]

export const SECOND_WRITERS: readonly Writer[] = SECOND_ENDS.map(([writers, name, saveAgain]) => {
  const first = writers.find(writer => writer.name === name)!
  return {
    name: `${name}, brought back and saved`,
    async begin(desk) {
      await (
        await first.begin(desk)
      )()
      const next = await openDesk(desk.folder)
      return () => saveAgain(next)
    },
    find: desk => first.find(desk),
  }
})

async function reopened(desk: Desk): Promise<FakePage> {
  const before = new Set(desk.runtime.windows.pages())
  await offerLeftWork(desk.shell, await findLeftWork(desk.shell))
  return desk.runtime.windows.pages().find(page => !before.has(page)) as FakePage
}
