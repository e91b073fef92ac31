import { existsSync, readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument } from '@pdfme/pdf-lib'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDocsDesk, type DocsDesk, type DocsTab } from '../../../../test/fakes/docs-desk'
import type { AiDocumentRequest } from '../../shared/assistant-files/channels'
import { createAiDocument } from '..'
import { DOCS } from '../channels'

let desk: DocsDesk
let tab: DocsTab
beforeEach(async () => {
  desk = await openDocsDesk()
  tab = await desk.openTab()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(async () => {
  vi.restoreAllMocks()
  await desk.dispose()
})

const PAGES = { html: '<p>One</p>', widthTwips: 12_240, heightTwips: 15_840 }
const titles = (): string[] => desk.shell.tabs().map(({ title }) => title)

test('an export asks for its place once, prints at the size of the pages and opens the file', async () => {
  const toPdf = vi.spyOn(desk.runtime.printing, 'toPdf')
  const path = desk.path('Contract.pdf')
  desk.runtime.answers.save.push(undefined, path)
  expect(await tab.ask('exportPdf', 'Contract.DOCX', PAGES)).toEqual({ ok: false })
  expect(await tab.ask('exportPdf', 'Contract.DOCX', PAGES)).toEqual({ ok: true, path })
  expect(desk.runtime.shown.save[0]!.startPath).toBe(join(await desk.shell.defaultSaveDir(), 'Contract.pdf'))
  expect(toPdf).toHaveBeenCalledWith('<p>One</p>', expect.objectContaining({ paper: { width: 8.5, height: 11 } }))
  expect([existsSync(path), titles().at(-1)]).toEqual([true, 'Contract.pdf'])
  expect(await tab.ask('exportPdf', '', PAGES, path)).toEqual({ ok: true, path })
  const refused = { ok: false, error: 'An unexpected error has occurred. Try again.' }
  expect(await (await desk.openTab()).ask('exportPdf', '', PAGES, path)).toEqual(refused)

  vi.stubEnv('DOVETRAIL_TEST_EXPORT_DIR', desk.path('out'))
  expect(await tab.ask('exportPdf', '', PAGES, desk.path('out/../b.pdf'))).toEqual(refused)
  vi.unstubAllEnvs()
})

test('several PDFs become one, in their order', async () => {
  const pdfs = await Promise.all(
    [[100, 110], [200], [300, 310, 320]].map(async widths => {
      const pdf = await PDFDocument.create()
      for (const width of widths) pdf.addPage([width, 400])
      return pdf.save()
    }),
  )
  const path = desk.path('All.pdf')
  desk.runtime.answers.save.push(path, desk.path('Bad.pdf'))
  // The place is asked for before the pages are made.
  const place = await tab.ask('choosePdfPlace', 'All')
  expect(await tab.ask('saveMergedPdf', 'All', pdfs, place!)).toEqual({ ok: true, path })
  const merged = await PDFDocument.load(readFileSync(path))
  expect(merged.getPages().map(page => page.getWidth())).toEqual([100, 110, 200, 300, 310, 320])
  expect(await tab.ask('saveMergedPdf', 'Bad', [new Uint8Array([1])])).toMatchObject({ ok: false })
  expect(existsSync(desk.path('Bad.pdf'))).toBe(false)
})

test('a cancelled print is no failure', async () => {
  const toPaper = vi.spyOn(desk.runtime.printing, 'toPaper')
  expect(await tab.ask('print', PAGES, 'Contract')).toEqual({ ok: true })
  toPaper.mockResolvedValueOnce(false)
  expect(await tab.ask('print', PAGES, 'Contract')).toEqual({ ok: false })
  // What programs say of themselves is for the log.
  toPaper.mockRejectedValueOnce(new Error('lp: client-error-not-possible'))
  expect(await tab.ask('print', PAGES, 'Contract')).toEqual({ ok: false, error: 'An unexpected error has occurred. Try again.' })
})

test('documents of the assistant open in a tab of their kind, files under free names', async () => {
  const folder = await desk.shell.defaultSaveDir()
  const create = (request: AiDocumentRequest) => createAiDocument(desk.shell, request)
  const report = { type: 'pdf', title: 'a/b:c', content: '<p>Text</p>' } as const
  const names = ['a_b_c.pdf', 'a_b_c-2.pdf']
  expect(new Set(await Promise.all([create(report), create(report)]))).toEqual(
    new Set(names.map(name => ({ ok: true, path: join(folder, name) }))),
  )
  expect(await create({ type: 'md', title: '   ', content: '# Ä' })).toEqual({ ok: true, path: join(folder, 'Untitled.md') })
  expect(readFileSync(join(folder, 'Untitled.md'), 'utf8')).toBe('# Ä')
  expect(titles().slice(-3).toSorted()).toEqual(['Untitled.md', 'a_b_c-2.pdf', 'a_b_c.pdf'])
  expect(await create({ type: 'md', title: 'x', content: ' \n' })).toEqual({ ok: false, error: 'content must not be empty' })
  expect(readdirSync(folder)).toHaveLength(3)
})

test('a Word document of the assistant begins in a page of its own', async () => {
  const project = { uuid: '0A0A0A0A-1111-2222-3333-444444444444', name: 'n'.repeat(300) }
  const request = { type: 'docx', title: 'Claim', content: '<p>Text</p>', project, revisions: true } as const
  const opened = vi.fn()
  expect(await createAiDocument(desk.shell, request, { opened })).toEqual({ ok: true })
  const page = desk.runtime.windows.pages().at(-1)!
  expect(opened.mock.calls).toEqual([[page]])
  expect(await desk.runtime.ask(page, DOCS.requests.newBlank)).toBe(true)
  expect(await desk.runtime.ask(page, DOCS.requests.aiContent)).toEqual({
    title: 'Claim',
    html: '<p>Text</p>',
    project: { uuid: project.uuid.toLowerCase(), name: 'n'.repeat(200) },
    revisions: true,
  })
})
