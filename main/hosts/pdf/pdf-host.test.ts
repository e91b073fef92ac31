/*
 * The tests send the host the requests and messages a page would send, over a fake runtime, and
 * check both the answers and the files then on disk. Before each test a fresh runtime and shell
 * are made and a one-page PDF is written; openPage shows it in a tab and reads it, as later
 * requests work on what the page has read. Answers to dialogs are queued beforehand and used up in
 * order. A test that calls start again gets a new shell over the same folders, as after a crash,
 * so only files carry over.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createPdfHost } from '.'
import { setUiLang } from '../../../common'
import type { OperationsOf } from '../../../runtime/channel-table'
import { chatAbout } from '../../../test/fakes/chat'
import { FONT_PLACES } from '../../../test/fakes/font-places'
import { pdfBytes, text } from '../../../test/fakes/pdf'
import { linesOfPdf, testPdfium } from '../../../test/fakes/pdfium'
import { protectedPdf } from '../../../test/fakes/protected-pdf'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../../test/fakes/runtime'
import { startShell } from '../../../test/fakes/shell'
import { RecoveryCopies, answerDocumentRequests, recoveryCopiesOf } from '../shared'
import { DOCUMENT } from '../shared/channels'
import type { Shell } from '../../shell'
import type { PdfSaveRequest, PdfTextEditCheck } from '../../pdf/edit/channels'
import { PDF, type SavedSignature } from './channels'

type Operations = OperationsOf<typeof PDF>

/**
 * Tests compare a file with these bytes to tell an untouched document from a changed one.
 */
const BYTES = pdfBytes([text(60, 700, 'The tenant pays')])

let runtime: FakeRuntime
let shell: Shell
let path: string

beforeEach(async () => {
  setUiLang('en')
  runtime = fakeRuntime()
  // This stands outside start, which some tests call a second time on the same runtime.
  answerDocumentRequests(runtime)
  await start()
  path = join(runtime.program.folders.documents, 'lease.pdf')
  writeFileSync(path, BYTES)
})
afterEach(() => runtime.dispose())

/** Also as a later run, which knows only what is on disk. */
async function start(): Promise<void> {
  shell = await startShell(runtime, { pdf: async own => createPdfHost(own, { profileName: () => 'Ana Reis', fonts: FONT_PLACES }) })
}

/**
 * Both tables are joined so that one helper can send every kind of request a page waits for.
 */
const REQUESTS = { ...PDF.requests, ...PDF.asking }

/**
 * The name picks the operation, and with it the types of the arguments, so that a request with
 * wrong arguments fails at type checking.
 */
function ask<Name extends keyof typeof REQUESTS>(page: FakePage, name: Name, ...args: Parameters<Operations[Name]>) {
  return runtime.ask(page, REQUESTS[name], ...args)
}
/**
 * Reading comes first because the host has no bytes for a page until then; readChanged, for one,
 * throws without them.
 */
async function openPage(): Promise<FakePage> {
  const page = (await shell.documents.openTab('pdf', { path })) as FakePage
  await ask(page, 'readFile')
  return page
}
/**
 * The quad is four corners as x, y pairs: from 60 to 90 across and 700 to 710 up, over the start
 * of the text at (60, 700). The default path is looked up at each call, so a test that sets `path`
 * anew gets a request for its own file.
 */
const marked = (named = path): PdfSaveRequest => ({
  path: named,
  formValues: [],
  markups: [{ type: 'highlight', pageIndex: 0, quads: [[60, 710, 90, 710, 60, 700, 90, 700]], color: [1, 1, 0] }],
})

test('a page changes its own file and no other', async () => {
  const page = await openPage()
  const other = join(runtime.program.folders.documents, 'other.pdf')
  writeFileSync(other, BYTES)
  // The request is well formed but names a file that is not the page's own. The refusal alone
  // would not prove that nothing was written, so the bytes are compared as well.
  expect(await ask(page, 'save', marked(other))).toMatchObject({ ok: false })
  expect(readFileSync(other).equals(BYTES)).toBe(true)
  expect(await ask(page, 'save', marked())).toEqual({ ok: true, path })
  expect(readFileSync(path, 'latin1')).toContain('/Highlight')
  // Its changes are still those to the document that it read.
  expect(await ask(page, 'readChanged')).toEqual(BYTES)
})

test('what a save left when the program was killed goes when its document is opened again', async () => {
  const left = join(runtime.program.folders.documents, '.lease.pdf.0123456789ab.tmp')
  writeFileSync(left, 'half')
  // The times are seconds since 1970, so the leftover looks decades old and not like part of a
  // save under way.
  utimesSync(left, 1, 1)
  await openPage()
  // The removal may end later than the answer to readFile, so the test waits for it.
  await expect.poll(() => existsSync(left)).toBe(false)
})

test('a change that cannot be written leaves the file as it was', async () => {
  const page = await openPage()
  // The document has no such field. The request still passes the host's check, which only wants
  // formValues to be a list, so the failure comes while the change is being applied.
  const broken = { ...marked(), formValues: [{ kind: 'text' as const, name: 'missing' }] }
  // In words for the user, whatever the library has to say.
  expect(await ask(page, 'save', broken)).toMatchObject({ ok: false, error: expect.stringContaining('your file was left as it was') })
  expect(readFileSync(path).equals(BYTES)).toBe(true)
})

test('a document saved over one that another tab shows takes its place, unless the user keeps that', async () => {
  const page = await openPage()
  const other = join(runtime.program.folders.documents, 'other.pdf')
  writeFileSync(other, 'old')
  const shown = (await shell.documents.openTab('pdf', { path: other })) as FakePage
  // With unsaved work in the other tab there is something to lose, and the user has to be asked.
  runtime.tell(shown, DOCUMENT.messages.reportUnsaved, true)
  // The numbers are the positions of the buttons in the dialog, counted from 0.
  const [drop, stay] = [1, 2]
  // Both attempts choose the same file. The first is answered with stay, the second with drop, so
  // one test covers both outcomes.
  runtime.answers.save.push(other, other)
  runtime.answers.message.push(stay, drop)
  expect(await ask(page, 'saveAs', marked())).toEqual({ ok: false })
  // After stay, both the file and the tab that shows it are as before.
  expect([readFileSync(other, 'utf8'), shown.isDestroyed]).toEqual(['old', false])
  expect(await ask(page, 'saveAs', marked())).toEqual({ ok: true, path: other })
  // After drop, the file holds the new document, and the tab that showed the old one is gone.
  expect([readFileSync(other, 'latin1').includes('/Highlight'), shown.isDestroyed]).toEqual([true, true])
})

test('what another program has written meanwhile is not replaced unasked', async () => {
  const page = await openPage()
  // This happens after the page has read the file, so the save finds something other than what the
  // page knows.
  writeFileSync(path, 'of others')
  // Button 1 leaves the other program's file in place; the save then answers ok: false without an
  // error, as after a cancelled dialog.
  runtime.answers.message.push(1)
  expect(await ask(page, 'save', marked())).toEqual({ ok: false })
  expect(readFileSync(path, 'utf8')).toBe('of others')
})

test('a tab with unsaved changes asks before it closes, and forgets what the user gives up', async () => {
  const page = await openPage()
  // The tab is looked up at each call, by the page it shows.
  const close = (): Promise<void> => shell.closeTab(shell.tabOfView(page)!.id)
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  expect(await ask(page, 'keepUnsaved', '{"marks":[]}')).toBe(true)
  // Three closings follow: the first is answered with stay, the second with save, which fails
  // because the fake page is silent, and the third with drop. Only the last may destroy the page.
  const [save, drop, stay] = [0, 1, 2]
  // The page does not answer, so nothing is saved, and it stays.
  runtime.answers.message.push(stay, save, drop)
  await close()
  await close()
  expect(page.isDestroyed).toBe(false)
  await close()
  expect(page.isDestroyed).toBe(true)
  const again = (await shell.documents.openTab('pdf', { path })) as FakePage
  // No answer is queued for this opening: with the changes given up, their copy must be gone too,
  // and nothing is left to offer.
  expect(await ask(again, 'readFile')).not.toHaveProperty('unsaved')
})

test('after a crash the page gets its changes and the document to which they belong, also when that was saved before', async () => {
  const page = await openPage()
  // From here on the file on disk has the highlight, while the page's changes still refer to the
  // document without it.
  await ask(page, 'save', marked())
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  await ask(page, 'keepUnsaved', '{"marks":[1]}')
  const restore = 0
  runtime.answers.message.push(restore)
  // A second readFile from the same page stands for a page that was loaded again after a crash. It
  // must get the original bytes and not those in the file, or the saved highlight would be there
  // twice: in the document and among the changes.
  expect(await ask(page, 'readFile')).toEqual({ path, bytes: BYTES, formFills: [], isNew: false, unsaved: '{"marks":[1]}' })
  // Taken back, the mark leaves the file.
  expect(await ask(page, 'save', { ...marked(), markups: [] })).toEqual({ ok: true, path })
  // A save starts from the document as it was read, so one without markups gives back the
  // original, byte for byte.
  expect(new Uint8Array(readFileSync(path))).toEqual(BYTES)
  // Also after another start, which leaves nothing behind.
  await ask(page, 'save', marked())
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  await ask(page, 'keepUnsaved', '{"marks":[2]}')
  await start()
  const kept = (): string[] => readdirSync(join(runtime.program.folders.userData, 'pdf-autosave'))
  // One file holds the changes, the other the document to which they belong.
  expect(kept()).toHaveLength(2)
  runtime.answers.message.push(restore)
  const again = (await shell.documents.openTab('pdf', { path })) as FakePage
  expect(await ask(again, 'readFile')).toMatchObject({ bytes: BYTES, unsaved: '{"marks":[2]}' })
  await shell.closeTab(shell.tabOfView(again)!.id)
  // Closing the tab clears both files, so the next opening has nothing to offer.
  expect(kept()).toEqual([])
})

// The superuser may write in any folder whatever its mode, so for him the test would prove
// nothing. Where getuid does not exist, as on Windows, the comparison is false and the test runs.
test.skipIf(process.getuid?.() === 0)(
  'a file whose folder takes no new ones is saved, and is whole again after a crash meanwhile',
  async () => {
    const folder = join(runtime.program.folders.documents, 'locked')
    mkdirSync(folder)
    path = join(folder, 'lease.pdf')
    writeFileSync(path, BYTES)
    // Mode 0o500 lets the owner list and enter the folder but make nothing new in it. A temporary
    // file beside the document is thus impossible, and the save has to write into the file itself.
    chmodSync(folder, 0o500)
    // With clearing switched off, the copy made for the save stays behind, as if the program had
    // died before it could remove it.
    const copies = vi.spyOn(RecoveryCopies.prototype, 'clearRecoveryCopy').mockResolvedValue()
    const page = await openPage()
    expect(await ask(page, 'save', marked())).toEqual({ ok: true, path })
    chmodSync(folder, 0o700)
    const saved = new Uint8Array(readFileSync(path))
    copies.mockRestore()
    // Only the first 100 bytes are left, as when a write in place is cut off.
    writeFileSync(path, saved.subarray(0, 100))
    await start()
    const restore = 0
    runtime.answers.message.push(restore)
    const again = (await shell.documents.openTab('pdf', { path })) as FakePage
    // The copy holds the finished document and the changes '{}', that is none, so the page gets
    // the whole file that the save was writing.
    expect(await ask(again, 'readFile')).toMatchObject({ unsaved: '{}', bytes: saved })
  },
)

test('marks that a crash has left belong to the pages as they were, whatever others have made of the file since', async () => {
  const page = await openPage()
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  await ask(page, 'keepUnsaved', '{"marks":[1]}')
  await start()
  // The other program's file has two pages, so marks made for the first document would land on
  // pages they were not meant for.
  writeFileSync(path, pdfBytes([text(60, 700, 'Theirs'), text(60, 700, 'Annex')]))
  // Of one moment with the copy, it would count as saved by it.
  const later = Date.now() / 1000 + 10
  // Ten seconds ahead keeps the two times apart even where a file system stores them coarsely.
  utimesSync(path, later, later)
  const [restore, keepTheirs] = [0, 1]
  // The first answer is for the offer to restore, the second for the question whether to replace
  // the other program's file.
  runtime.answers.message.push(restore, keepTheirs)
  const again = (await shell.documents.openTab('pdf', { path })) as FakePage
  // The file's hash differs from that of the kept document, so the kept one is handed out with the
  // changes.
  expect(await ask(again, 'readFile')).toMatchObject({ bytes: BYTES, unsaved: '{"marks":[1]}' })
  expect(await ask(again, 'save', marked())).toEqual({ ok: false })
})

test('what a crash has left stays when the tab closes before its page has loaded', async () => {
  const page = await openPage()
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  // The disk has room for the changes alone.
  mkdirSync(recoveryCopiesOf(shell, 'pdf').recoveryPathFor(path).replace(/json$/, 'pdf/full'), { recursive: true })
  // A folder with something in it stands where the copy of the document would go, so that copy
  // cannot be written. The changes can, and that is enough for true.
  expect(await ask(page, 'keepUnsaved', '{"marks":[1]}')).toBe(true)
  await start()
  // Without readFile the user has not been offered anything yet, so closing the tab must not count
  // as giving the changes up.
  await shell.documents.openTab('pdf', { path })
  await shell.closeTab(shell.tabs().at(-1)!.id)
  const restore = 0
  runtime.answers.message.push(restore)
  const again = (await shell.documents.openTab('pdf', { path })) as FakePage
  // No document was kept, but the changes are not of an earlier one and the file still exists, so
  // they are restored on top of the file.
  expect(await ask(again, 'readFile')).toMatchObject({ unsaved: '{"marks":[1]}' })
})

test('pages of another file are there for further changes, and in the file with the next save', async () => {
  const page = await openPage()
  const other = join(runtime.program.folders.documents, 'other.pdf')
  writeFileSync(other, pdfBytes([text(60, 700, 'Annex'), text(60, 700, 'Plan')]))
  // The first dialog is cancelled with an empty choice, the second picks the file.
  runtime.answers.open.push([], [other])
  // Pages are counted from 0, so before 1 means behind the only page there is.
  const insert = (): Promise<unknown> => ask(page, 'insertPages', { do: 'insert-file', before: 1 })
  const edit = {
    pageIndex: 1,
    oldText: 'Annex',
    newText: 'Annexe',
    rect: [60, 695, 100, 712] as [number, number, number, number],
    fontSize: 10,
  }
  // The check of a text edit shows which pages the host knows: page 1 is missing until the
  // insertion and then has the text 'Annex'.
  const reasonNow = async (): Promise<unknown> => ((await ask(page, 'checkTextEdits', [edit])) as PdfTextEditCheck[])[0]!.reason
  expect(await reasonNow()).toBe('page does not exist')
  expect(await insert()).toEqual({ ok: false })
  expect(readFileSync(path).equals(BYTES)).toBe(true)
  expect(await insert()).toEqual({ ok: true, inserted: 2 })
  // The insertion changes only what the host holds for the page; the file waits for the save.
  expect(readFileSync(path).equals(BYTES)).toBe(true)
  expect(await reasonNow()).toBeNull()
  expect(await ask(page, 'save', marked())).toMatchObject({ ok: true })
  const saved = readFileSync(path)
  // The expected lines have no spaces because linesOfPdf returns the text without them.
  expect([linesOfPdf(await testPdfium(), new Uint8Array(saved)), saved.includes('/Highlight')]).toEqual([
    ['Thetenantpays', 'Annex', 'Plan'],
    true,
  ])
  await expect(ask(page, 'makePdf', marked(), { do: 'tiles', perPage: 3 })).rejects.toThrow()

  for (const [picked, error] of [
    [protectedPdf('', 'secret'), 'The file is protected. Its pages cannot be taken into another one.'],
    [Buffer.from('Annex'), 'The file is damaged, or it is not a PDF.'],
  ] as const) {
    writeFileSync(other, picked)
    // The first choice is for insertPages, the second for merging, where the file that works comes
    // first and the error has to name the other.
    runtime.answers.open.push([other], [path, other])
    expect(await insert()).toEqual({ ok: false, error })
    // Of several files, the user has to know which.
    expect(await ask(page, 'makePdf', marked(), { do: 'merge' })).toEqual({ ok: false, error: `other: ${error}` })
  }
})

test('what was said about a document that is opened with a password is not kept readable', async () => {
  const page = await openPage()
  const readChat = chatAbout(path, runtime)
  expect(readChat()).toContain('Ana')
  // The first password a page tells of is handed on at once, without the delay for later ones, so
  // the test need not wait.
  runtime.tell(page, PDF.messages.reportPassword, 'secret')
  expect(readChat()).not.toContain('Ana')
})

test('changes of a document with a password, which no save can write, are not kept readable either', async () => {
  writeFileSync(path, protectedPdf(text(60, 700, 'The tenant pays'), 'secret'))
  const page = await openPage()
  runtime.tell(page, PDF.messages.reportPassword, 'secret')
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  expect(await ask(page, 'save', marked())).toMatchObject({ ok: false, error: expect.stringContaining('protected') as string })
  // The answer is true although nothing is written, since false would make the page try again.
  expect(await ask(page, 'keepUnsaved', '{"marks":["Too much"]}')).toBe(true)
  expect(existsSync(join(runtime.program.folders.userData, 'pdf-autosave'))).toBe(false)
})

test('a protected document goes to the printer as one that opens without its password, unless its author forbids printing', async () => {
  const toPaper = vi.spyOn(runtime.printing, 'toPaper')
  const unchanged = { path, formValues: [], markups: [] }
  writeFileSync(path, protectedPdf(text(60, 700, 'The tenant pays'), 'secret'))
  const page = await openPage()
  runtime.tell(page, PDF.messages.reportPassword, 'secret')
  expect(await ask(page, 'print', unchanged)).toBe(true)
  // The text is read without giving a password, which shows that what goes to the printer opens
  // without one.
  expect(linesOfPdf(await testPdfium(), toPaper.mock.calls[0]![1].pdf)).toEqual(['Thetenantpays'])

  writeFileSync(path, protectedPdf(text(60, 700, 'The tenant pays'), '', { mayPrint: false }))
  // The page has to read the file anew, since a different document now lies at the same path.
  await ask(page, 'readFile')
  await expect(ask(page, 'print', unchanged)).rejects.toThrow('does not allow printing it')
  expect(toPaper).toHaveBeenCalledTimes(1)
})

test('the parts of a divided document take the place of no other', async () => {
  const page = await openPage()
  const folder = join(runtime.program.folders.documents, 'parts')
  mkdirSync(folder)
  // The first part would get just this name, so the split has to move on to another.
  writeFileSync(join(folder, 'lease-1.pdf'), 'another lease')
  runtime.answers.open.push([folder], [folder], [folder])
  // Some computers have no file manager; the files are made all the same.
  vi.spyOn(runtime.desktop, 'reveal').mockRejectedValueOnce(new Error('no method available'))
  expect(await ask(page, 'splitPdf', marked(), 1)).toEqual({ ok: true })
  expect(await ask(page, 'splitPdf', marked(), [{ title: '../Rent?', pages: [0] }])).toEqual({ ok: true })
  expect(await ask(page, 'exportPictures', marked(), [0])).toEqual({ ok: true })
  // With lease-1.pdf taken, the first split becomes lease-2-1.pdf. In the title, the slash and the
  // question mark turn into underscores, so '../Rent?' cannot lead out of the folder. The picture
  // is named after page 1, which is index 0.
  expect(readdirSync(folder).toSorted()).toEqual(['lease-1 .._Rent_.pdf', 'lease-1.pdf', 'lease-2-1.pdf', 'lease-p1.png'])
  expect(readFileSync(join(folder, 'lease-1.pdf'), 'utf8')).toBe('another lease')
})

test('a file made of some pages lies beside its document, whose name tells them apart', async () => {
  const page = await openPage()
  const extract = () => ask(page, 'makePdf', marked(), { do: 'extract', pages: [0] })
  const made = join(runtime.program.folders.documents, 'lease-p1.pdf')
  expect(await extract()).toEqual({ ok: true })
  expect(shell.tabOfView(runtime.windows.pages().at(-1)!)?.filePath).toBe(made)

  // Not even the system's administrator writes there.
  vi.spyOn(shell.fileDialogs, 'folderFor').mockResolvedValue('/sys')
  const chosen = join(runtime.program.folders.documents, 'elsewhere.pdf')
  runtime.answers.save.push(undefined, chosen)
  // The first attempt is cancelled in the dialog, the second saves to the chosen place.
  expect([await extract(), await extract()]).toEqual([{ ok: false }, { ok: true }])
  expect([runtime.shown.save[0]!.startPath, existsSync(chosen)]).toEqual([join(await shell.defaultSaveDir(), 'lease-p1.pdf'), true])
})

test('signatures are kept, ten at most, and none is lost to a file that cannot be read', async () => {
  const page = await openPage()
  const file = join(runtime.program.folders.userData, 'pdf-signatures.json')
  // The width serves as the mark by which the tests recognise a signature.
  const drawn = (width: number) => ({ kind: 'strokes' as const, width, height: 5, paths: [[0, 0, 1, 1]] })
  const widths = async (list: Promise<unknown>): Promise<number[]> => ((await list) as SavedSignature[]).map(({ data }) => data.width)
  for (let width = 1; width <= 11; width++) await ask(page, 'addSignature', drawn(width))
  // Newest come first. Eleven were added, so width 1 has dropped out; drawing 5 again moves it to
  // the front instead of listing it twice.
  expect(await widths(ask(page, 'addSignature', drawn(5)))).toEqual([5, 11, 10, 9, 8, 7, 6, 4, 3, 2])
  // Three numbers do not make whole points, so this is passed over and the list comes back as it
  // was, with 5 in front.
  const [first] = (await ask(page, 'addSignature', { ...drawn(5), paths: [[1, 2, 3]] })) as SavedSignature[]
  expect(await widths(ask(page, 'removeSignature', first!.id))).toEqual([11, 10, 9, 8, 7, 6, 4, 3, 2])
  // It would hold everything up whenever somebody signs.
  const huge = { kind: 'image' as const, width: 99, height: 5, image: 'x'.repeat(11_000_000) }
  expect(await widths(ask(page, 'addSignature', huge))).not.toContain(99)

  writeFileSync(file, 'no list')
  expect(await ask(page, 'listSignatures')).toEqual([])
  expect(await widths(ask(page, 'addSignature', drawn(1)))).toEqual([1])
  // The unreadable file is kept under another name before a new list takes its place.
  expect(readFileSync(`${file}.damaged`, 'utf8')).toBe('no list')

  rmSync(file)
  // A folder of that name can be neither read nor replaced, so adding fails loudly instead of
  // reporting a list that was not stored.
  mkdirSync(file)
  await expect(ask(page, 'addSignature', drawn(2))).rejects.toThrow()
})

test('a blank document takes its name from its first words, once', async () => {
  await shell.documents.create('pdf')
  const page = runtime.windows.pages().at(-1) as FakePage
  await ask(page, 'readFile')
  // The colon is left out of the file name.
  expect(await ask(page, 'nameUntitled', 'Notice: of rent')).toBe(true)
  expect(shell.tabOfView(page)?.filePath).toMatch(/Notice of rent\.pdf$/)
  // The document has its name by now, so later words no longer change it.
  expect(await ask(page, 'nameUntitled', 'Other')).toBe(false)
})
