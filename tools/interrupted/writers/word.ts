import { writeFileSync } from 'node:fs'
import { docxToText } from '../../../main/docx'
import { DOCS } from '../../../main/hosts/docs/channels'
import { findLeftWork, offerLeftWork } from '../../../main/hosts/shared'
import { documentWith } from '../../../test/fakes/docs-desk'
import type { FakePage } from '../../../test/fakes/runtime'
import { type Desk, documentsOf } from '../desk'
import { NEW, OLD, succeeds, type Writer } from './writer'

export const WORD_WRITERS: readonly Writer[] = [
  {
    name: 'a Word document',
    async begin(desk) {
      const page = await openDocx(desk, 'lease.docx')
      await desk.runtime.ask(page, DOCS.requests.writeRecovery, desk.path('lease.docx'), await documentWith(NEW))
      const bytes = await documentWith(NEW)
      return () => succeeds(desk.runtime.ask(page, DOCS.requests.save, desk.path('lease.docx'), bytes))
    },
    find: findDocs,
  },
  {
    // It is written in place.
    name: 'a Word document that another program holds open',
    async begin(desk) {
      const page = await openDocx(desk, 'held open.docx')
      // Longer than the old one.
      const bytes = await documentWith(`${NEW} ${Array.from({ length: 2_000 }, (_, number) => (number * 7919) % 10_007).join(' ')}`)
      return () => succeeds(desk.runtime.ask(page, DOCS.requests.save, desk.path('held open.docx'), bytes))
    },
    // While it is being written, the copy of it counts.
    find: async desk => ((await findDocs(desk)) as { shown: string[] }).shown.map(text => text.slice(0, 40)),
  },
  {
    name: 'unsaved work in a Word document',
    async begin(desk) {
      const page = await openDocx(desk, 'lease.docx')
      const keep = async (text: string) =>
        desk.runtime.ask(page, DOCS.requests.writeRecovery, desk.path('lease.docx'), await documentWith(text))
      await keep(OLD)
      return () => succeeds(keep(NEW))
    },
    find: findDocs,
  },
  {
    name: 'unsaved work in a new Word document',
    async begin(desk) {
      const page = await desk.open('docs')
      return async () => succeeds(desk.runtime.ask(page, DOCS.requests.writeRecovery, null, await documentWith(NEW)))
    },
    find: findDocs,
  },
  {
    name: 'a new Word document',
    async begin(desk) {
      const page = await desk.open('docs')
      const bytes = await documentWith(NEW)
      await desk.runtime.ask(page, DOCS.requests.writeRecovery, null, bytes)
      return () => succeeds(desk.runtime.ask(page, DOCS.requests.saveAsNew, 'lease.docx', bytes))
    },
    find: findDocs,
  },
  {
    name: 'a Word document under the name of another',
    async begin(desk) {
      const page = await openDocx(desk, 'lease.docx')
      writeFileSync(desk.path('other.docx'), await documentWith('another'))
      desk.runtime.answers.save.push(desk.path('other.docx'))
      const bytes = await documentWith(NEW)
      return () => succeeds(desk.runtime.ask(page, DOCS.requests.saveAs, 'lease.docx', bytes, desk.path('lease.docx')))
    },
    find: findDocs,
  },
]

async function openDocx(desk: Desk, name: string): Promise<FakePage> {
  writeFileSync(desk.path(name), await documentWith(OLD))
  const page = await desk.open('docs', desk.path(name))
  await desk.runtime.ask(page, DOCS.requests.pendingOpen)
  return page
}

async function findDocs(desk: Desk): Promise<unknown> {
  const { runtime, shell } = desk
  const files = await documentsOf(desk)
  const shown: string[] = []
  for (const name of Object.keys(files).toSorted()) {
    const page = await desk.open('docs', desk.path(name))
    const reply = (await runtime.ask(page, DOCS.requests.pendingOpen).catch(String)) as { data?: Uint8Array } | string
    shown.push(typeof reply === 'string' ? reply : `${name}: ${(await docxToText(reply.data!)).trim()}`)
  }
  const questions = runtime.shown.message.length
  const before = new Set(runtime.windows.pages())
  await offerLeftWork(shell, await findLeftWork(shell))
  for (const page of runtime.windows.pages().filter(page => !before.has(page))) {
    const work = (await runtime.ask(page, DOCS.requests.keptWork)) as { document: Uint8Array } | null
    shown.push(`new: ${work && (await docxToText(work.document)).trim()}`)
  }
  return { files, shown, questions }
}
