/*
 * Runs PDF exports from the page's request to the finished file, against a fake runtime, a fake
 * docs editor and a shell built anew for each test. `openPdf` puts a PDF on disk and opens it in a
 * tab, and `exportToWord` asks as that page would. Answers to dialogs are queued beforehand, so
 * the order in which they are pushed must match the order in which the export asks. What was
 * shown, written and opened is then compared. The last test needs none of this and calls
 * `closingReport` directly.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FONT_PLACES } from '../../../../test/fakes/font-places'
import { fakeEditor, type FakeEditor } from '../../../../test/fakes/editor'
import { pdfBytes, text } from '../../../../test/fakes/pdf'
import { protectedPdf } from '../../../../test/fakes/protected-pdf'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../../../test/fakes/runtime'
import { startShell } from '../../../../test/fakes/shell'
import { setUiLang } from '../../../../common'
import { ZipArchive } from '../../../files/zip'
import { answerDocumentRequests } from '../../shared'
import { DOCUMENT } from '../../shared/channels'
import type { Shell } from '../../../shell'
import type { ConvertedPdf } from '../../../pdf/convert'
import { createPdfHost } from '..'
import { PDF } from '../channels'
import { PDF_PASSWORD_CHANNELS, type PdfPasswordState } from './channels'
import { closingReport } from './closing-report'

type PageResult = ConvertedPdf['pageResults'][number]

let runtime: FakeRuntime
let shell: Shell
let docs: FakeEditor
let target: string

beforeEach(async () => {
  // The tests compare whole English sentences, so the language is fixed first.
  setUiLang('en')
  runtime = fakeRuntime()
  answerDocumentRequests(runtime)
  docs = fakeEditor('docs')
  shell = await startShell(runtime, {
    docs: async () => docs,
    pdf: async own => createPdfHost(own, { profileName: () => '', fonts: FONT_PLACES }),
  })
  // The name that the export proposes for `lease.pdf`. Nothing creates it here: a test that needs
  // an older file there writes it itself.
  target = join(runtime.program.folders.documents, 'lease.docx')
})
afterEach(() => runtime.dispose())

async function openPdf(bytes = pdfBytes([text(60, 700, 'The tenant pays')])): Promise<FakePage> {
  const path = join(runtime.program.folders.documents, 'lease.pdf')
  writeFileSync(path, bytes)
  return (await shell.documents.openTab('pdf', { path })) as FakePage
}
const exportToWord = (page: FakePage): Promise<unknown> => runtime.ask(page, PDF.asking.exportAs, 'docx')
/**
 * A docx file is a zip archive, and its body text lies in `word/document.xml`.
 */
const wordsIn = async (path: string) => ZipArchive.open(readFileSync(path)).text('word/document.xml')

test('a PDF becomes a document in a tab of its own, with what was not saved yet', async () => {
  const page = await openPdf()
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  // Refusing to save ends the export before a place is asked for, which is why no answer for the
  // save dialog is queued yet.
  page.answers.set(DOCUMENT.questions.saveToClose, () => false)
  // No dialog is expected.
  await exportToWord(page)
  // Saving rewrites the PDF with other words. Finding "landlord" in the result proves that the
  // file is read after the save and not before.
  page.answers.set(DOCUMENT.questions.saveToClose, () => {
    writeFileSync(join(runtime.program.folders.documents, 'lease.pdf'), pdfBytes([text(60, 700, 'The landlord pays')]))
    return true
  })
  runtime.answers.save.push(target)
  await exportToWord(page)
  // One entry for two exports: the refused one never got as far as this dialog.
  expect(runtime.shown.save).toEqual([{ startPath: target, filters: [{ name: 'Word Documents', extensions: ['docx'] }] }])
  expect(await wordsIn(target)).toContain('The landlord pays')
  expect(docs.opened.map(({ document }) => document.path)).toEqual([target])
})

test('a document that is open makes room for the new one, unless the user keeps it', async () => {
  const page = await openPdf()
  writeFileSync(target, 'old')
  await shell.documents.open(target)
  docs.unsaved.add(docs.opened[0]!.view)
  // One refusal for two exports: the first leaves the old document as it is, the second replaces
  // it.
  docs.answers.push(false)
  runtime.answers.save.push(target, target)
  await exportToWord(page)
  expect(readFileSync(target, 'utf8')).toBe('old')
  await exportToWord(page)
  // The view of the old document is gone, and the one opened for the new document lives.
  expect(docs.opened.map(({ view }) => view.isDestroyed)).toEqual([true, false])
})

test('one export runs at a time, and can be stopped', async () => {
  const page = await openPdf()
  runtime.answers.save.push(target)
  // Not awaited, so that the next two requests meet an export that is still running.
  const first = exportToWord(page)
  const stop = 1
  // Button 0 lets the running export go on, button 1 stops it. Neither request gets to choosing a
  // place, so a single answer for the save dialog is enough.
  runtime.answers.message.push(0, stop)
  await exportToWord(page)
  await exportToWord(page)
  // Resolves although the export was stopped: `exportAs` returns quietly once its own signal is
  // aborted.
  await first
  expect(runtime.shown.message.map(({ message }) => message)).toEqual(
    Array(2).fill('A Word export is already in progress. Please wait for it to finish.'),
  )
  expect([existsSync(target), docs.opened]).toEqual([false, []])
})

test('a failure leaves the old file, and says why', async () => {
  // `exportAs` logs each failure that it tells the user, which would clutter the output here.
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const page = await openPdf(Buffer.from('no PDF'))
  writeFileSync(target, 'old')
  // The first place is fine, but the bytes are no PDF. The second has the wrong extension and is
  // refused before anything is converted, which also keeps the export from overwriting its own
  // source.
  runtime.answers.save.push(target, join(runtime.program.folders.documents, 'lease.pdf'))
  runtime.answers.message.push(0, 0)
  await exportToWord(page)
  await exportToWord(page)
  expect(runtime.shown.message.map(({ message, detail }) => [message, detail])).toEqual([
    ['Export as Word failed', 'The file is damaged or not a valid PDF and cannot be converted.'],
    ['Export as Word failed', 'Invalid file name'],
  ])
  expect(readFileSync(target, 'utf8')).toBe('old')
  log.mockRestore()
})

test('a protected PDF asks for its password until one opens it or the user gives up', async () => {
  const page = await openPdf(protectedPdf(text(60, 700, 'Secret rent'), 'open'))
  // Looked up anew at each call, since the box comes and goes: `undefined` means that it is
  // closed.
  const box = () => runtime.windows.pages().find(({ kind }) => kind === 'pdf-password') as FakePage | undefined
  const waitFor = (state: Partial<PdfPasswordState>) =>
    vi.waitFor(async () => expect(await runtime.ask(box()!, PDF_PASSWORD_CHANNELS.requests.getState)).toMatchObject(state), 30_000)
  const submit = (password: unknown) => runtime.tell(box()!, PDF_PASSWORD_CHANNELS.messages.submit, password)

  runtime.answers.save.push(target, target)
  const givenUp = exportToWord(page)
  await waitFor({ fileName: 'lease.pdf', retry: false, busy: false })
  // The cancel that follows does not wait for this password to be judged. The export must end all
  // the same, with no file and no box.
  submit('wrong')
  // Also while it is tried.
  runtime.tell(box()!, PDF_PASSWORD_CHANNELS.messages.cancel)
  await givenUp
  expect([existsSync(target), box()]).toEqual([false, undefined])

  const exported = exportToWord(page)
  await waitFor({ retry: false })
  submit('wrong')
  // `retry` tells the box that a password was already refused; `busy: false` that it can take the
  // next one.
  await waitFor({ retry: true, busy: false })
  submit('open')
  await exported
  expect(await wordsIn(target)).toContain('Secret rent')
  expect(box()).toBeUndefined()
})

test('pages that could not be rebuilt are named', () => {
  // Builds results for pages numbered from 1. "lost" is no status of its own but an `ok` page with
  // `hasLostContent`, so `pages('ok', 'lost')` gives two `ok` pages, the second of them marked.
  const pages = (...states: (PageResult['status'] | 'lost')[]): PageResult[] =>
    states.map((status, index) => ({
      page: index + 1,
      status: status === 'lost' ? 'ok' : status,
      ...(status === 'lost' && { hasLostContent: true }),
    }))
  // Format, page results, expected message, expected detail. Neighbouring pages are joined: scans
  // on 2, 3, 4 and 6 read "2–4, 6". Where nothing went wrong there is no report at all, hence the
  // `undefined`.
  for (const [format, pageResults, message, detail] of [
    ['docx', pages('ok', 'ok'), undefined, undefined],
    ['docx', pages('ok', 'ocr', 'ok', 'degraded'), 'Some pages were exported as images', /^Page 4 could .*\n\nPage 2 was a scan;/],
    ['docx', pages('scanned', 'scanned', 'ok'), 'Scanned document detected', /as images/],
    ['docx', pages('ok', 'ocr', 'ocr', 'ocr', 'ok', 'ocr'), 'Scanned pages converted to editable text', /^Pages 2–4, 6 were scans;/],
    ['pptx', pages('ok', 'scanned'), 'Some pages were exported as images', /^Page 2 could /],
    ['xlsx', pages('ok', 'ok', 'scanned', 'degraded'), 'Some pages were not converted to cells', /^Pages 3–4 /],
    ['xlsx', pages('ok', 'lost'), 'Some content is missing', /^Page 2 shows /],
  ] as const) {
    const report = closingReport(format, { pageResults })
    expect(report?.message).toBe(message)
    if (detail) expect(report?.detail).toMatch(detail)
  }
})
