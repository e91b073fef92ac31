// Changes to whole pages, and files made of the document's pages.

import { basename, dirname, extname, join } from 'node:path'
import { forReading, list, number, oneOf, flag, text, wholeNumber, record, type Check } from '../../../common'
import { nameFromOutside, pathExists, readPlainFile, writeFileAtomic } from '../../files'
import { longTask, revealGeneratedFile, tellMade, writeBeside } from '../shared'
import { tm } from '../../shell'
import { drawPdfPages } from '../../pdf/drawn-pages'
import type { PdfSaveRequest, PdfSkips } from '../../pdf/edit/channels'
import { findStaticFormFills } from '../../pdf/saved-fills'
import type { NewPdf, PageChange, PageInsertion, PagesChanged, PdfPart, PdfResult } from './channels'
import type { PdfContext, PdfView } from './context'
import { answering, applyChanges, editWorker, writePdf } from './save-file'
import { tPdf } from './texts'

/** 144 dots to an inch: small print stays readable. */
const PICTURE_SCALE = 2
/**
 * The message in `perSheet` spells this number out and has to change with it.
 */
const MOST_PER_SHEET = 16

/**
 * Puts a blank page or the pages of a chosen file into `view.bytes`. Unlike `changePages` it
 * neither applies a save request nor writes the file: the new bytes stay in the view.
 */
export async function insertPages(context: PdfContext, view: PdfView, insertion: PageInsertion): Promise<PdfResult<{ inserted: number }>> {
  return answering(async () => {
    const [path] = insertion.do === 'insert-file' ? await pickPdfs(context, view, 'dlgInsert') : []
    if (insertion.do === 'insert-file' && path === undefined) return { ok: false }
    // A blank page needs no file, and the worker does not look at `picked` then.
    const picked = path === undefined ? new Uint8Array() : await readPlainFile(path)
    // The dialog and the reading come before the turn, so a user who takes his time does not hold
    // it.
    return view.file.inTurn(async () => {
      // The bytes are there because `openFile` has set them before the page can ask for changes.
      const changed = await longTask(view.page, task => editWorker(task)('insert', view.bytes!, insertion, picked))
      if (!changed) return { ok: false }
      // `takeDocument` sets `hasSaved` to false, so the line that sets it to true has to come
      // after it.
      takeDocument(view, changed.bytes)
      // The file has them with the next save.
      view.hasSaved = true
      return { ok: true, inserted: changed.inserted }
    })
  })
}

/** Changes of the page belong to it from now on. */
function takeDocument(view: PdfView, bytes: Uint8Array): void {
  // All that was derived from the old bytes goes with them: the texts of scans, whose pages may
  // have moved, and the worker that answers questions about the content.
  view.bytes = bytes
  view.scanTexts = undefined
  view.content.close()
  view.hasSaved = false
}

/**
 * Applies the page's pending changes and then the change to whole pages, and writes both to the
 * file at once. A replacement asks for its PDF first, and choosing none ends it with nothing
 * changed.
 */
export async function changePages(
  context: PdfContext,
  view: PdfView,
  request: PdfSaveRequest,
  change: PageChange,
): Promise<PdfResult<PagesChanged>> {
  return answering(async () => {
    const [path] = change.do === 'replace' ? await pickPdfs(context, view, 'dlgReplace') : []
    if (change.do === 'replace' && path === undefined) return { ok: false }
    const picked = path === undefined ? new Uint8Array() : await readPlainFile(path)
    return view.file.inTurn(async () => {
      // Filled inside the task, whose result is only the bytes. What `applyChanges` had to skip
      // reaches the page this way.
      let skips: PdfSkips = {}
      const changed = await longTask(view.page, async task => {
        const { bytes, ...skipped } = await applyChanges(context, view, request, task)
        skips = skipped
        return editWorker(task)('change', bytes, change, picked)
      })
      // Written first, taken over second: if the write does not go through, the view keeps the
      // document it had.
      if (!changed || !(await writePdf(context, view, changed))) return { ok: false }
      takeDocument(view, changed)
      return { ok: true, formFills: findStaticFormFills(changed), ...skips }
    })
  })
}

/**
 * Makes a new PDF from this one, with the page's pending changes in it, and stores it beside the
 * original.
 */
export async function makePdf(context: PdfContext, view: PdfView, request: PdfSaveRequest, wanted: NewPdf): Promise<PdfResult> {
  return answering(async () => {
    // Asked before any file is picked or worked on, as the result needs a tab.
    if (!(await context.shell.limits.mayOpenTab(view.page))) return { ok: false }
    const paths = wanted.do === 'merge' ? await pickPdfs(context, view, 'dlgMerge', true) : []
    if (wanted.do === 'merge' && paths.length === 0) return { ok: false }
    // `Promise.all` keeps the order of the chosen paths, so the files reach the merge in that
    // order. One that cannot be read fails the whole request.
    const picked = await Promise.all(paths.map(async path => ({ name: nameOf(path), bytes: await readPlainFile(path) })))
    const name = nameOf(view.path)
    const made = await longTask(view.page, async task => {
      const { bytes } = await applyChanges(context, view, request, task)
      return editWorker(task)('make', { name, bytes: forReading(bytes) }, wanted, picked)
    })
    // Succeeds only if something was made and also written: `writeBeside` may return nothing.
    return { ok: made !== undefined && (await writeBeside(context.shell, view.page, `${newName(name, wanted)}.pdf`, made)) !== undefined }
  })
}

/** Both are open afterwards, and only their names tell them apart: "Lease-p3-5" holds the pages 3 to 5 of "Lease". */
function newName(name: string, wanted: NewPdf): string {
  // Only an extract has pages to name. A merge, sheets and tiles fall through to "-2".
  const pages = wanted.do === 'extract' ? wanted.pages : []
  const [first] = pages
  // Pages count from 0 and must follow one another: 2, 3, 4 gives "-p3-5" and 2 alone gives "-p3",
  // but 2, 4 gives "-2", as a range would be untrue.
  if (first === undefined || pages.some((page, index) => page !== first + index)) return `${name}-2`
  return `${name}-p${first + 1}${pages.length > 1 ? `-${first + pages.length}` : ''}`
}

/**
 * Splits the document, with its pending changes, into several files in a folder that the user
 * picks before the work begins.
 */
export async function splitIntoFiles(
  context: PdfContext,
  view: PdfView,
  request: PdfSaveRequest,
  parts: number | PdfPart[],
): Promise<PdfResult> {
  return answering(async () => {
    const folder = await pickFolder(context, view, 'dlgSplit')
    if (folder === undefined) return { ok: false }
    const files = await longTask(view.page, async task => {
      const { bytes } = await applyChanges(context, view, request, task)
      // The worker needs only the page numbers. The titles stay here and are matched to the files
      // by index.
      return editWorker(task)('split', bytes, typeof parts === 'number' ? parts : parts.map(({ pages }) => pages))
    })
    if (!files) return { ok: false }
    const titles = files.map((_, index) => (typeof parts === 'number' ? '' : parts[index]!.title))
    // All names are settled before the first file is written, so the parts share one base name.
    const paths = await freePaths(folder, nameOf(view.path), titles)
    for (const [index, file] of files.entries()) await writeFileAtomic(paths[index]!, file)
    tellMade(view.page, paths)
    await revealGeneratedFile(context.shell, paths[0]!)
    return { ok: true }
  })
}

/** Pictures of an earlier export are replaced. */
export async function exportPictures(context: PdfContext, view: PdfView, request: PdfSaveRequest, pages: number[]): Promise<PdfResult> {
  return answering(async () => {
    const folder = await pickFolder(context, view, 'dlgExportImages')
    if (folder === undefined) return { ok: false }
    const pictures = await longTask(view.page, async task => {
      const { bytes } = await applyChanges(context, view, request, task)
      // The wanted pages are extracted first, so only those are drawn, and picture `index` belongs
      // to `pages[index]`.
      return drawPdfPages(await editWorker(task)('extract', bytes, pages), PICTURE_SCALE, task)
    })
    if (!pictures) return { ok: false }
    // Named by the page's number in the whole document: pages 0 and 4 of "lease.pdf" become
    // "lease-p1.png" and "lease-p5.png".
    const paths = pages.map(page => join(folder, `${nameOf(view.path)}-p${page + 1}.png`))
    for (const [index, picture] of pictures.entries()) await writeFileAtomic(paths[index]!, picture)
    tellMade(view.page, paths)
    await revealGeneratedFile(context.shell, paths[0]!)
    return { ok: true }
  })
}

/** The program's own free names have the same form: no part may take the place of another document. */
async function freePaths(folder: string, name: string, titles: readonly string[]): Promise<string[]> {
  // A single taken name rejects the whole set. If "Lease-2.pdf" exists, two untitled parts become
  // "Lease-2-1.pdf" and "Lease-2-2.pdf".
  for (let set = 1; ; set++) {
    const base = set === 1 ? name : `${name}-${set}`
    // `trim` removes the space that an empty title would leave before ".pdf". Titles are text from
    // the page, so the name goes through `nameFromOutside`.
    const paths = titles.map((title, index) => join(folder, nameFromOutside(`${`${base}-${index + 1} ${title}`.trim()}.pdf`)))
    const taken = await Promise.all(paths.map(pathExists))
    if (!taken.includes(true)) return paths
  }
}

/** What belongs to a document usually lies beside it. */
function pickPdfs(
  { shell }: PdfContext,
  { path }: PdfView,
  title: 'dlgInsert' | 'dlgReplace' | 'dlgMerge',
  isMultiple = false,
): Promise<readonly string[]> {
  const filters = [{ name: tm('filterPdf'), extensions: ['pdf'] }]
  return shell.fileDialogs.open({ title: tPdf(title), filters, isMultiple }, dirname(path))
}

async function pickFolder({ shell }: PdfContext, { page }: PdfView, title: 'dlgSplit' | 'dlgExportImages'): Promise<string | undefined> {
  const [folder] = await shell.fileDialogs.open({
    title: tPdf(title),
    picksFolder: true,
    startPath: await shell.fileDialogs.folderFor(page),
  })
  // `undefined` when the user picked none, which callers treat as a change of mind.
  return folder
}

function nameOf(path: string): string {
  // Drops the last extension only, whatever its case: "lease.final.PDF" gives "lease.final".
  return basename(path, extname(path))
}

const size: Check<number> = value => {
  // Zero and negative sizes fail here, and so does NaN, which is not greater than anything.
  if (number(value) > 0) return value as number
  throw new RangeError('pdf: invalid page size')
}
const perSheet: Check<number> = value => {
  if (wholeNumber(value) >= 2 && Number(value) <= MOST_PER_SHEET) return value as number
  throw new RangeError('pdf: pages-per-sheet must be 2-16')
}
const part: Check<[number, number, number, number]> = value => {
  const edges = list(number)(value)
  // Only the count is checked, not the order of the edges or whether they lie on the page.
  if (edges.length !== 4) throw new TypeError('pdf: a part of the page has four edges')
  return edges as [number, number, number, number]
}

/**
 * A plain number or a list of titled parts; `splitIntoFiles` tells the two apart by the same
 * `typeof`.
 */
export const fileParts: Check<number | PdfPart[]> = value =>
  typeof value === 'number' ? wholeNumber(value) : list(record<PdfPart>({ title: text, pages: list(wholeNumber) }))(value)

export const pageInsertion = oneKind<PageInsertion>({
  'insert-file': record({ do: oneOf('insert-file'), before: wholeNumber }),
  'insert-blank': record({ do: oneOf('insert-blank'), before: wholeNumber, like: wholeNumber }),
})

export const pageChange = oneKind<PageChange>({
  replace: record({ do: oneOf('replace'), pages: list(wholeNumber) }),
  resize: record({ do: oneOf('resize'), width: size, height: size }),
  crop: record({ do: oneOf('crop'), pages: list(wholeNumber), part }),
})

export const newPdf = oneKind<NewPdf>({
  extract: record({ do: oneOf('extract'), pages: list(wholeNumber) }),
  merge: record({ do: oneOf('merge') }),
  sheets: record({ do: oneOf('sheets'), perSheet, direction: oneOf('horizontal', 'vertical'), separator: flag }),
  tiles: record({ do: oneOf('tiles'), perPage: oneOf(2, 4, 9) }),
})

/**
 * Checks a request by its `do`: first that it is one of the known kinds, then the whole value
 * against that kind's own check. The mapped type demands an entry for each kind, so a kind added
 * to the union does not compile until it has its check.
 */
function oneKind<Value extends { do: string }>(kinds: { [Kind in Value['do']]: Check<Extract<Value, { do: Kind }>> }): Check<Value> {
  return value => {
    // The `?.` lets null and undefined reach `oneOf` as a missing kind, which refuses them like
    // any other unknown one.
    const kind = oneOf(...(Object.keys(kinds) as Value['do'][]))((value as Partial<Value> | null)?.do)
    return kinds[kind](value)
  }
}
