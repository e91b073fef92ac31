// From the tab's file to its pages on the screen, through a password if need be; and from the user's changes back to the file.

import { failureText } from '../../../page/strings'
import type { PdfApi } from '../../../bridge'
import { fileNameOf } from '../../../common'
import { DocumentWork } from '../../editor'
import type { PdfSkips } from '../../../main/pdf/edit/channels'
import type { Beginning } from '../reading/begin-opening'
import { finishMarks } from './early-marks'
import { finishNote } from './finish-note'
import type { ShownPdf } from '../engine/messages'
import { PdfReadError, type PdfReader } from '../engine/reader'
import { PageBlocks } from '../content/page-blocks'
import { firstSkip, reasonText } from '../content/reasons'
import { hasChanges, saveRequestOf, type Changes } from '../marking/changes'
import { Marking } from '../marking/marking'
import { PageNotes } from '../reading/page-notes'
import { PageTexts } from '../reading/page-texts'
import { ScannedPages } from '../reading/scanned-pages'
import { ServiceScan } from '../reading/service-scan'
import { WholeForm } from '../reading/whole-form'
import { createViewState, type PdfDesk, type ViewState } from './desk'
import { arrangedPages } from './page-operations'

/**
 * `isRefused` is false when the password is asked for the first time, and true once one was tried.
 */
export type Opening =
  | { state: 'open'; desk: PdfDesk }
  | { state: 'protected'; name: string; isRefused: boolean; tryPassword: (password: string) => Promise<Opening> }
  | { state: 'failed'; reason: string; isDamaged: boolean }

/**
 * Errors do not reject: they come back as `failed` or `protected`. The first opening is the return
 * value; `show` is kept for later, when the open document gets other pages.
 */
export async function openPdf(api: PdfApi, { reader, ...asked }: Beginning, show: (opening: Opening) => void): Promise<Opening> {
  try {
    const [{ path, bytes, formFills, isNew, unsaved }, author] = await Promise.all([asked.file, asked.author])
    const name = fileNameOf(path)
    // Also serves as `tryPassword`, so a password that is refused leads to another `protected`
    // opening with the same function in it.
    const open = async (password?: string): Promise<Opening> => {
      try {
        const pdf = await (password === undefined ? asked.pdf : reader.ask<'open'>({ do: 'open', bytes, password }))
        // Only after the reader has opened the document with it, so a refused password is not
        // reported.
        if (password !== undefined) api.reportPassword(password)
        // Inside the `try`, so that a copy that cannot be parsed ends as `failed`.
        const restored = unsaved === undefined ? undefined : (JSON.parse(unsaved) as KeptChanges)
        return { state: 'open', desk: deskOf({ api, reader, pdf, savedFills: formFills, path, isNew, author, restored, show }) }
      } catch (error) {
        if (!(error instanceof PdfReadError) || error.code !== 'password-required') return failed(error)
        return { state: 'protected', name, isRefused: password !== undefined, tryPassword: open }
      }
    }
    return await open()
  } catch (error) {
    return failed(error)
  }
}

/** For the case of a crash. */
type KeptChanges = Partial<Changes> & { ownPages?: number }

interface OpenedFile {
  api: PdfApi
  reader: PdfReader
  pdf: ShownPdf
  savedFills: PdfDesk['savedFills']
  path: string
  /** Somebody is about to write in it. */
  isNew: boolean
  author: string
  /** From a recovery copy. */
  restored: KeptChanges | undefined
  /** The document has other pages now. */
  show: (opening: Opening) => void
}

function deskOf({ api, reader, pdf, savedFills, path, isNew, author, restored, show }: OpenedFile): PdfDesk {
  const marking = new Marking()
  // These callbacks read `desk`, which is assigned further down: none may run before that, or it
  // throws. Because they read it at each run, they work with the current document after its pages
  // have changed.
  const work = new DocumentWork<Changes>({
    api,
    read: () => ({ version: marking.changes, content: marking.changes }),
    async save({ content }, { path: target, isSaveAs }) {
      const request = saveRequestOf(target ?? path, content, desk.pdf.pages, desk.savedFills, desk.ownPages)
      const reply = await (isSaveAs ? api.saveAs(request) : api.save(request))
      if (reply.ok) tellSkipped(reply)
      const words = firstWords(content)
      // Not awaited, so the reply to the save does not wait for the name.
      if (isNew && reply.ok && words) void api.nameUntitled(words)
      return reply
    },
    // A comment being written and a mark that still waits can both add to the changes, so both are
    // finished before the answer.
    async finishTyping() {
      finishNote()
      await finishMarks()
      return true
    },
    // `ownPages` goes along because it cannot be told from the bytes: a document of 3 pages with 1
    // inserted has 4, and without the number all 4 would count as its own.
    keepSafe: content => api.keepUnsaved(JSON.stringify({ ...content, ownPages: desk.ownPages } satisfies KeptChanges)),
    // Two states are equal here only when neither has changes, as after everything is undone.
    isEqual: (one, other) => !hasChanges(one) && !hasChanges(other),
  })
  work.setPath(path)
  // `ownPages` is no change, so it is taken out before the rest is restored. Without a copy, all
  // pages are the document's.
  const { ownPages = pdf.pages.length, ...changes } = restored ?? {}
  if (restored) {
    // Before `work.opened` and before anything watches the store: restored changes are where the
    // work begins, not a new change to it.
    marking.restore(changes)
    work.restored()
  }
  // Also without any change: what was saved has been undone, or the whole document was kept.
  work.opened(marking.changes, { isUnsaved: restored !== undefined })
  marking.store.watch(
    state => state.changes,
    now => work.changed(now),
  )
  // Asked at each use, because `work` may have another path by then.
  const pathNow = (): string => work.state.path ?? path
  let desk: PdfDesk = {
    api,
    reader,
    pdf,
    ownPages,
    edition: 0,
    name: fileNameOf(path),
    author,
    savedFills,
    ...textsOf(api, reader, pdf, pathNow),
    view: createViewState({ tool: isNew ? 'text' : 'select' }),
    marking,
    work,
    // `place` counts pages as arranged, while the host is given their numbers in the file. With
    // the order 0, 2, 1 and place 1, `before` is 2 and `like` is page 0.
    async insertPages(kind, place) {
      const pages = arrangedPages(desk)
      const { length: count } = desk.pdf.pages
      // At place 0 nothing comes before, so the first page is the model.
      const like = pages[Math.max(0, place - 1)]!
      const before = pages[place]?.page ?? count
      const reply = await whileChanging(() =>
        api.insertPages(kind === 'insert-file' ? { do: kind, before } : { do: kind, before, like: like.page }),
      )
      if (!reply.ok) return reply
      const turns = kind === 'insert-file' ? 0 : like.turns
      // The new pages are numbered from the end of the file: 2 pages added to 4 become 4 and 5,
      // and only `pages` puts them at `place`. A blank page is turned like its model; pages from a
      // file begin unturned.
      const added = Array.from({ length: reply.inserted }, (_, at) => ({ page: count + at, turns }))
      await showChanged({}, () => {
        marking.change({ pages: pages.toSpliced(place, 0, ...added) })
        return count
      })
      return reply
    },
    async changePages(change) {
      // The position is taken before the change, as page numbers of the old document do not hold
      // for the new one. It is limited below: position 4 in a document that now has 3 pages
      // becomes 2, and a page that was not found becomes 0.
      const place = arrangedPages(desk).findIndex(({ page }) => page === desk.view.snapshot.page)
      const reply = await whileChanging(() => api.changePages(desk.request(), change))
      if (!reply.ok) return reply
      await showChanged({ savedFills: reply.formFills }, ({ pages }) => {
        // The new document contains the changes, so all its pages are its own. `marking` is
        // emptied first, because `work.opened` takes what it then holds as the new beginning.
        desk = { ...desk, ownPages: pages.length }
        marking.beginAnew()
        work.opened(marking.changes)
        return Math.min(Math.max(0, place), pages.length - 1)
      })
      // Last, because `showChanged` makes a new view without the old `failure`; told earlier, it
      // would be lost.
      tellSkipped(reply)
      return reply
    },
    request: () => saveRequestOf(pathNow(), marking.changes, desk.pdf.pages, desk.savedFills, desk.ownPages),
  }
  const tellSkipped = (saved: PdfSkips): void => {
    const skip = firstSkip(saved)
    if (skip) desk.view.change({ failure: { text: 'partsNotSaved', reason: reasonText(skip) } })
  }
  // The flag is cleared on the same view, also when the call fails.
  const whileChanging = <Reply>(change: () => Promise<Reply>): Promise<Reply> => {
    const { view } = desk
    view.change({ isChangingPages: true })
    return change().finally(() => view.change({ isChangingPages: false }))
  }
  /** The host has another document for the page. `arrange` answers the page of it that is read first. */
  const showChanged = async (more: Partial<PdfDesk>, arrange: (pdf: ShownPdf) => number): Promise<void> => {
    // If reading or opening fails, the old desk is still in place.
    const changed = await reader.ask<'open'>({ do: 'open', bytes: await api.readChanged() })
    const { view, edition } = desk
    // The new document is in place before `arrange` runs, since changes made there set off the
    // watchers, which read `desk`. The view follows in a second step, as it needs the page that
    // `arrange` answers.
    desk = { ...desk, ...more, pdf: changed, edition: edition + 1, ...textsOf(api, reader, changed, pathNow) }
    const page = arrange(changed)
    desk = { ...desk, view: createViewState({ ...viewOf(view.snapshot), page, goal: { page } }) }
    show({ state: 'open', desk })
  }
  // Whoever goes on working has read what went wrong before.
  marking.store.watch(
    state => state.changes,
    () => desk.view.change({ failure: undefined }),
  )
  // Goes through `desk` each time and so reaches the texts and the view of the document shown now,
  // not those of the first.
  marking.store.watch(
    state => state.changes.texts,
    texts => {
      desk.texts.keepOnly(new Set(texts.map(({ page }) => page)))
      // The selection counts the letters of the text as it was.
      desk.view.change({ selection: undefined, cursor: undefined })
    },
  )
  // This is the first desk. Later ones are other objects that are handed out through `show`.
  return desk
}

/**
 * Made anew for each document, as they belong to its pages. `scans` works on the same `texts` that
 * the desk has.
 */
function textsOf(
  api: PdfApi,
  reader: PdfReader,
  { pages }: ShownPdf,
  path: () => string,
): Pick<PdfDesk, 'texts' | 'notes' | 'scans' | 'blocks' | 'form'> {
  const texts = new PageTexts(reader)
  const form = new WholeForm(reader, pages.length)
  const scans = new ScannedPages(api, reader, texts, new ServiceScan(api, path))
  return { texts, notes: new PageNotes(reader), scans, blocks: new PageBlocks(reader), form }
}

/**
 * The first line of the text that stands highest on the lowest page number: one at 300 points on
 * page 0 comes before one at 20 on page 1. Blank texts do not count, and without any other the
 * answer is empty, so no name is given.
 */
function firstWords({ drawings }: Changes): string {
  const texts = drawings.flatMap(drawing => (drawing.kind === 'text' && drawing.text.trim() ? drawing : []))
  const [first] = texts.toSorted((one, other) => one.page - other.page || one.box[1] - other.box[1])
  return first?.text.trim().split('\n')[0] ?? ''
}

/** What stays when the document has other pages. */
function viewOf({ zoom, isSpread, turns, left, right, isGrid }: ViewState): Partial<ViewState> {
  return { zoom, isSpread, turns, left, right, isGrid }
}

function failed(error: unknown): Opening {
  console.error('The document could not be opened.', error)
  return { state: 'failed', reason: failureText(error), isDamaged: error instanceof PdfReadError && error.code === 'corrupt' }
}
