// Everything that writes files of the user, each as one row.

import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { docxToText } from '../../main/docx'
import { SETTINGS_FILE_NAME, readAppSettings, writeAppSetting } from '../../main/files'
import { leftDrafts } from '../../main/hosts/docs'
import { DOCS } from '../../main/hosts/docs/channels'
import { leftNotes } from '../../main/hosts/markdown'
import { MARKDOWN } from '../../main/hosts/markdown/channels'
import { offerLeftWork } from '../../main/hosts/shared'
import type { PdfSaveRequest } from '../../main/pdf/edit/channels'
import { PDF, type PdfFile } from '../../main/pdf/host/channels'
import { HOME } from '../../main/shell/channels'
import { SLIDES, shownSlide, type DeckState, type SentSlide } from '../../main/slides/host/channels'
import { SHEETS } from '../../main/xlsx/host/channels'
import type { WorkbookFile, WorkbookRangeResult } from '../../main/xlsx/contract'
import { documentWith } from '../../test/fakes/docs-desk'
import { pdfBytes, text as textOfPdf } from '../../test/fakes/pdf'
import { linesOfPdf, testPdfium } from '../../test/fakes/pdfium'
import { pptxBytes, shapeXml } from '../../test/fakes/pptx'
import type { FakePage } from '../../test/fakes/runtime'
import { saveOf } from '../../test/fakes/save-request'
import { buildXlsx } from '../../test/fakes/xlsx'
import { type Desk, documentsOf } from './desk'

export interface Writer {
  name: string
  /** Makes what is there before, and answers the work that is interrupted. That tells what the user is told: whether it succeeded. */
  begin(desk: Desk): Promise<() => Promise<unknown>>
  /** What the user finds with the next start: either as it was before the work, or as it is after it. */
  find(desk: Desk): Promise<unknown>
}

/** Nothing tells when a text is kept. */
const KEPT_AFTER_MS = 300
const MANY_ROWS = 9_000

const [OLD, NEW] = ['as it was', 'as it is now']

export const WRITERS: readonly Writer[] = [
  {
    name: 'a setting',
    async begin({ runtime }) {
      const path = join(runtime.program.folders.userData, SETTINGS_FILE_NAME)
      writeAppSetting(path, 'language', 'pt')
      return async () => writeAppSetting(path, 'theme', 'dark')
    },
    find: async ({ runtime }) => readAppSettings(join(runtime.program.folders.userData, SETTINGS_FILE_NAME)),
  },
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
  {
    name: 'a note with another picture',
    async begin(desk) {
      const { save, insert } = await openNote(desk, 'case/notes.md', OLD)
      await save(`${OLD} ![](${await insert()})`)
      const text = `${NEW} ![](${await insert()})`
      return () => succeeds(save(text))
    },
    find: findNotes,
  },
  {
    name: 'a note and its pictures in another folder',
    async begin(desk) {
      const { save, insert } = await openNote(desk, 'case/notes.md', OLD)
      const text = `${NEW} ![](${await insert()})`
      await save(text)
      mkdirSync(desk.path('other'))
      desk.runtime.answers.save.push(desk.path('other/notes.md'))
      return () => succeeds(save(text, 'saveAs'))
    },
    find: findNotes,
  },
  {
    name: 'a new note',
    async begin(desk) {
      const { save, keep } = await openNote(desk)
      await keep(NEW)
      return () => succeeds(save(NEW))
    },
    find: findNotes,
  },
  {
    name: 'unsaved work in a note',
    async begin(desk) {
      const { keep } = await openNote(desk, 'case/notes.md', 'saved')
      await keep(OLD)
      return async () => {
        await keep(NEW)
        // It is tried again a little later, and nobody is told.
        return false
      }
    },
    find: findNotes,
  },
  {
    name: 'a picture that is put into a note',
    async begin(desk) {
      const { insert } = await openNote(desk, 'case/notes.md', OLD)
      return async () => (await insert()) !== null
    },
    find: async desk => ({ notes: await findNotes(desk), files: await documentsOf(desk) }),
  },
  {
    name: 'a workbook',
    async begin(desk) {
      const { save } = await openTable(desk, 'fees.xlsx')
      return () => save(NEW)
    },
    find: findTables,
  },
  {
    // They come ahead of the save.
    name: 'a workbook with many changes',
    async begin(desk) {
      const { saveMany } = await openTable(desk, 'fees.xlsx')
      return () => saveMany(NEW)
    },
    find: findTables,
  },
  {
    name: 'unsaved work in a workbook',
    async begin(desk) {
      const { keep } = await openTable(desk, 'fees.xlsx')
      await keep(OLD)
      return () => keep(NEW)
    },
    find: findTables,
  },
  {
    name: 'a text file that is shown as a sheet',
    async begin(desk) {
      const { save } = await openTable(desk, 'fees.csv')
      return () => save(NEW)
    },
    find: findTables,
  },
  {
    name: 'a presentation',
    async begin(desk) {
      const { ask, write } = await openDeck(desk, 'pitch.pptx')
      await write(NEW)
      return () => succeeds(ask('save'))
    },
    find: findDecks,
  },
  {
    name: 'a presentation under the name of another',
    async begin(desk) {
      writeFileSync(desk.path('other.pptx'), await deckWith('another'))
      const { ask, write } = await openDeck(desk, 'pitch.pptx')
      await write(NEW)
      desk.runtime.answers.save.push(desk.path('other.pptx'))
      return () => succeeds(ask('saveAs'))
    },
    find: findDecks,
  },
  {
    name: 'a presentation that gets its first words as its name',
    async begin(desk) {
      await desk.shell.documents.create('slides')
      const [page] = desk.shell.window!.views() as FakePage[]
      const ask = askerOf(desk, page!)
      await ask('openDeck')
      const offset = { x: 0, y: 0, cx: 5_000_000, cy: 1_000_000 }
      const words = { kind: 'textbox', offset, paragraphs: [{ runs: [{ text: NEW }] }] }
      await ask('edit', { ops: [{ op: 'addElement', target: { slide: 0 }, ...words }] })
      return () => succeeds(ask('save'))
    },
    // For a moment the file bears both names.
    find: async desk => [...new Set(((await findDecks(desk)) as string[][]).map(([, text]) => text))],
  },
  {
    name: 'a PDF',
    async begin(desk) {
      const { ask, marked, keep } = await openPdf(desk, 'lease.pdf')
      await keep(NEW)
      return () => succeeds(ask('save', marked))
    },
    find: findPdfs,
  },
  {
    name: 'a PDF under the name of another',
    async begin(desk) {
      writeFileSync(desk.path('other.pdf'), pdfBytes([textOfPdf(60, 700, 'another')]))
      const { ask, marked } = await openPdf(desk, 'lease.pdf')
      desk.runtime.answers.save.push(desk.path('other.pdf'))
      return () => succeeds(ask('saveAs', marked))
    },
    find: findPdfs,
  },
  {
    name: 'a PDF that gets another page',
    async begin(desk) {
      const { ask, marked } = await openPdf(desk, 'lease.pdf')
      return () => succeeds(ask('changePages', marked, { do: 'insert-blank', after: 0 }))
    },
    find: findPdfs,
  },
  {
    // It belongs to the document as it was before the save, which is kept beside it.
    name: 'unsaved work in a PDF that has been saved',
    async begin(desk) {
      const { ask, marked, keep } = await openPdf(desk, 'lease.pdf')
      await ask('save', marked)
      return () => keep(NEW)
    },
    find: findPdfs,
  },
  {
    name: 'a file made of the pages of a PDF',
    async begin(desk) {
      const { ask, marked } = await openPdf(desk, 'lease.pdf')
      return () => succeeds(ask('makePdf', marked, { do: 'extract', pages: [0] }))
    },
    find: findPdfs,
  },
  {
    name: 'a chat',
    async begin(desk) {
      return begunChat(desk, chat => {
        desk.projects.appendChatMessage(chat, { role: 'assistant', text: NEW })
        // What cannot be written now is written with the next message, and nobody is told.
        return false
      })
    },
    find: findProjects,
  },
  {
    name: 'a new project',
    async begin(desk) {
      return begunChat(desk, () => void desk.projects.createProject('Claim'))
    },
    find: findProjects,
  },
  {
    name: 'the name of a project',
    async begin(desk) {
      return begunChat(desk, (_, projectId) => desk.projects.renameProject(projectId, 'Claim'))
    },
    find: findProjects,
  },
  {
    name: 'a file that changes its project',
    async begin(desk) {
      return begunChat(desk, () => desk.projects.moveFileToProject(desk.path('notes.md'), 'default'))
    },
    find: findProjects,
  },
  {
    name: 'a deleted project',
    async begin(desk) {
      return begunChat(desk, (_, projectId) => desk.projects.deleteProject(projectId))
    },
    find: findProjects,
  },
  {
    name: 'a file with another name',
    async begin(desk) {
      const page = desk.shell.window!.page
      return begunChat(desk, () => succeeds(desk.runtime.ask(page, HOME.requests.renameFile, desk.path('notes.md'), 'letter.md')))
    },
    find: findProjects,
  },
  {
    name: 'the copy of a file',
    async begin(desk) {
      const page = desk.shell.window!.page
      return begunChat(desk, () => desk.runtime.ask(page, HOME.requests.duplicateFile, desk.path('notes.md')))
    },
    find: findProjects,
  },
]

async function succeeds(reply: Promise<unknown>): Promise<boolean> {
  return ((await reply) as { ok: boolean }).ok
}

async function openDocx(desk: Desk, name: string): Promise<FakePage> {
  writeFileSync(desk.path(name), await documentWith(OLD))
  const page = await desk.open('docs', desk.path(name))
  await desk.runtime.ask(page, DOCS.requests.pendingOpen)
  return page
}

/** The files, what the editor shows of each, and the documents that have none. */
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
  await offerLeftWork(shell, await leftDrafts(shell))
  for (const page of runtime.windows.pages().filter(page => !before.has(page))) {
    const work = (await runtime.ask(page, DOCS.requests.keptWork)) as { document: Uint8Array } | null
    shown.push(`new: ${work && (await docxToText(work.document)).trim()}`)
  }
  return { files, shown, questions }
}

async function openNote(desk: Desk, name?: string, text = '') {
  const path = name === undefined ? undefined : desk.path(name)
  if (path) {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  const page = await desk.open('markdown', path)
  const { getDocument, save, saveImage } = MARKDOWN.requests
  await desk.runtime.ask(page, getDocument)
  let pictures = 0
  return {
    /** As the page does every few seconds. */
    keep: async (unsaved: string): Promise<void> => {
      desk.runtime.tell(page, MARKDOWN.messages.reportDirtyState, true)
      desk.runtime.tell(page, MARKDOWN.messages.reportUnsavedText, unsaved)
      await wait(KEPT_AFTER_MS)
    },
    save: (saved: string, mode = 'save') => desk.runtime.ask(page, save, { text: saved, mode, suggestedName: 'letter' }),
    insert: () => desk.runtime.ask(page, saveImage, new Uint8Array(100).fill(++pictures), 'png') as Promise<string>,
  }
}

/** The texts, what the editor shows of each, and pictures that are missing. */
async function findNotes(desk: Desk): Promise<unknown> {
  const files = await documentsOf(desk)
  const names = Object.keys(files).filter(name => name.endsWith('.md'))
  const found = names.toSorted().map(async name => {
    const text = files[name]!
    const page = await desk.open('markdown', desk.path(name))
    const pictures = Array.from(text.matchAll(/\((assets\/[^)]+)\)/g), ([, source]) => join(dirname(desk.path(name)), source!))
    const { text: shown, unsavedText } = (await desk.runtime.ask(page, MARKDOWN.requests.getDocument)) as {
      text: string
      unsavedText?: string
    }
    return { name, text, shown: unsavedText ?? shown, missing: pictures.filter(path => !existsSync(path)).length }
  })
  const notes = await Promise.all(found)
  const before = new Set(desk.runtime.windows.pages())
  await offerLeftWork(desk.shell, await leftNotes(desk.shell))
  const reopened = desk.runtime.windows.pages().filter(page => !before.has(page))
  return { notes, reopened: await Promise.all(reopened.map(page => desk.runtime.ask(page, MARKDOWN.requests.getDocument))) }
}

function askerOf({ runtime }: Desk, page: FakePage) {
  return (name: keyof typeof SLIDES.requests, ...args: unknown[]) => runtime.ask(page, SLIDES.requests[name], ...args)
}

function deckWith(text: string): Promise<Uint8Array> {
  const place = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="5000000" cy="1000000"/></a:xfrm><a:prstGeom prst="rect"/>'
  return pptxBytes({ slides: [shapeXml({ id: 2, spPr: place, text: `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>` })] })
}

async function openDeck(desk: Desk, name: string) {
  writeFileSync(desk.path(name), await deckWith(OLD))
  const ask = askerOf(desk, await desk.open('slides', desk.path(name)))
  await ask('openDeck')
  const write = (text: string) =>
    ask('edit', { ops: [{ op: 'setText', target: { slide: 's_1', el: 'e_2' }, paragraphs: [{ runs: [{ text }] }] }] })
  return { ask, write }
}

/** By the file's name, what its first slide says when it is opened. */
async function findDecks(desk: Desk): Promise<unknown> {
  const found = Object.keys(await documentsOf(desk)).map(async name => {
    const ask = askerOf(desk, await desk.open('slides', desk.path(name)))
    const deck = (await ask('openDeck')) as DeckState | null
    const [sent] = deck ? ((await ask('readSlides', [deck.slides[0]!.id], 1280)) as SentSlide[]) : []
    const texts = sent && shownSlide(sent).slide.nodes.flatMap(node => ('text' in node ? (node.text?.lines ?? []) : []))
    return [name, texts?.flatMap(({ runs }) => runs.map(({ text }) => text)).join('') ?? 'damaged']
  })
  return Promise.all(found)
}

async function openPdf(desk: Desk, name: string) {
  writeFileSync(desk.path(name), pdfBytes([textOfPdf(60, 700, OLD)]))
  const page = await desk.open('pdf', desk.path(name))
  const ask = (request: keyof typeof PDF.requests, ...args: unknown[]) => desk.runtime.ask(page, PDF.requests[request], ...args)
  await ask('readFile')
  const marked: PdfSaveRequest = {
    path: desk.path(name),
    formValues: [],
    markups: [{ type: 'highlight', pageIndex: 0, quads: [[60, 710, 90, 710, 60, 700, 90, 700]], color: [1, 1, 0] }],
  }
  const keep = (changes: string) => {
    desk.runtime.tell(page, PDF.messages.reportUnsaved, true)
    return ask('keepUnsaved', changes) as Promise<boolean>
  }
  return { ask, marked, keep }
}

/** By the file's name, what its page gets: the text of the pages, whether they are marked, and changes that were not saved. */
async function findPdfs(desk: Desk): Promise<unknown> {
  const pdfium = await testPdfium()
  const found = Object.keys(await documentsOf(desk)).map(async name => {
    const page = await desk.open('pdf', desk.path(name))
    const { bytes, unsaved } = (await desk.runtime.ask(page, PDF.requests.readFile)) as PdfFile
    return [name, linesOfPdf(pdfium, bytes), Buffer.from(bytes).includes('/Highlight'), unsaved]
  })
  return Promise.all(found)
}

type ChatPlace = ReturnType<Desk['projects']['resolveChatForFile']>

/** A note in a project, of which something has been said. */
async function begunChat({ projects, path }: Desk, work: (chat: ChatPlace, projectId: string) => unknown): Promise<() => Promise<unknown>> {
  writeFileSync(path('notes.md'), OLD)
  const { id } = projects.createProject('Lease')
  projects.moveFileToProject(path('notes.md'), id)
  const chat = projects.resolveChatForFile(path('notes.md'))
  projects.appendChatMessage(chat, { role: 'assistant', text: OLD })
  return async () => work(chat, id)
}

/** The files, the projects with theirs, and what was said of each. */
async function findProjects(desk: Desk): Promise<unknown> {
  const { projects } = desk
  const files = await documentsOf(desk)
  const chats = Object.keys(files)
    .toSorted()
    .map(name => {
      const { records } = projects.loadChat(projects.resolveChatForFile(desk.path(name)))
      return [name, ...records.map(({ text }) => text)]
    })
  const listed = (await projects.listProjectsSummary()).map(async ({ id, name }) => [name, ...(await projects.listProjectFiles(id))])
  return { files, projects: await Promise.all(listed), chats }
}

async function openTable(desk: Desk, name: string) {
  const path = desk.path(name)
  const cell = `<c r="A1" t="inlineStr"><is><t>${OLD}</t></is></c>`
  writeFileSync(path, name.endsWith('.csv') ? `${OLD}\n` : await buildXlsx({ sheets: { Fees: `<row r="1">${cell}</row>` } }))
  const page = await desk.open('sheets', path)
  const { openWorkbook, save, writeRecoveryCopy, beginSaveEdits, addSaveEdits } = SHEETS.requests
  const file = (await desk.runtime.ask(page, openWorkbook)) as WorkbookFile
  const request = (value: string) => {
    const edits = [{ sheetId: file.sheets[0]!.id, row: 0, column: 0, writeValue: true, value }]
    return saveOf(file, { edits, ...(file.csvPath && { csvContent: value }) })
  }
  const { sessionId, sheets } = file
  return {
    keep: (value: string) => desk.runtime.ask(page, writeRecoveryCopy, request(value)),
    save: async (value: string) => Boolean(await desk.runtime.ask(page, save, request(value))),
    saveMany: async (value: string) => {
      const transfer = { sessionId, transferId: randomUUID() }
      const valueRows = Array.from({ length: MANY_ROWS }, (_, row) => ({ sheetId: sheets[0]!.id, row, column: 0, values: [value, row] }))
      await desk.runtime.ask(page, beginSaveEdits, { ...transfer, total: MANY_ROWS })
      await desk.runtime.ask(page, addSaveEdits, { ...transfer, seq: 0 }, Buffer.from(JSON.stringify({ valueRows })))
      return Boolean(await desk.runtime.ask(page, save, saveOf(file, { editsTransferId: transfer.transferId })))
    },
  }
}

/** By the file's name, what stands in the first cell when it is opened. */
async function findTables(desk: Desk): Promise<unknown> {
  const found = Object.keys(await documentsOf(desk)).map(async name => {
    const page = await desk.open('sheets', desk.path(name))
    page.answers.set(SHEETS.questions.restoreWork, () => 'restore')
    const { sessionId, sheets } = (await desk.runtime.ask(page, SHEETS.requests.openWorkbook)) as WorkbookFile
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
    const request = { sessionId, sheetId: sheets[0]!.id, range }
    const { cells } = (await desk.runtime.ask(page, SHEETS.requests.readRange, request)) as WorkbookRangeResult
    return [name, cells[0]?.value]
  })
  return Promise.all(found)
}
