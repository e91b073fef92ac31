// What can be done to whole pages. `pages` and `after` of the requests count them as the user has arranged them.

import type { NewPdf, PageChange, PageInsertion, PdfResult } from '../../../main/hosts/pdf/channels'
import { firstChanged, pagesOfFile, type WantedPage } from '../reading/page-places'
import { textsOf, failureText } from '../../../page/strings'
import { longTask } from '../../editor'
import { whileAsking } from '../../../runtime/page-keys'
import { PDF_STRINGS, type PdfKey } from '../strings'
import { beforeChange } from './before-change'
import type { PdfDesk } from './desk'

const t = textsOf(PDF_STRINGS)

/** As the user has arranged them. */
export function arrangedPages({ marking, ownPages }: PdfDesk): readonly WantedPage[] {
  // Pages from `ownPages` on are missing here until `pages` names them.
  return marking.changes.pages ?? pagesOfFile(ownPages)
}

/** How far the page is turned on the screen, against the file. */
export function turnsOf(desk: PdfDesk, page: number): number {
  // A page that is not among the arranged ones counts as unturned. Turns start again after 4: 3 of
  // the page and 2 of the view make 1.
  const { turns = 0 } = arrangedPages(desk).find(wanted => wanted.page === page) ?? {}
  return (turns + desk.view.snapshot.turns) % 4
}

/** The one that is read, unless several are selected in their panel. */
export function isPicked({ view }: PdfDesk, { page }: WantedPage): boolean {
  // What is picked counts only while the current page is part of it: with 2 and 3 picked and page
  // 5 being read, only 5 is meant.
  const { pickedPages, page: current } = view.snapshot
  return pickedPages.includes(current) ? pickedPages.includes(page) : page === current
}

/**
 * Positions in the arranged order, not page numbers: in the order 2, 0, 1 with page 0 picked, this
 * is [1].
 */
export function placesOfPicked(desk: PdfDesk): number[] {
  return arrangedPages(desk).flatMap((wanted, place) => (isPicked(desk, wanted) ? place : []))
}

/** One always stays. `shown` comes into view. */
export function arrange(desk: PdfDesk, pages: readonly WantedPage[], shown?: number): void {
  // An empty list changes nothing, so deleting does nothing when every page is picked.
  if (desk.pdf.isProtected || pages.length === 0) return
  // The goal is set together with the change, so the view does not move while the user is still
  // being asked.
  beforeChange(desk, () => {
    desk.marking.change({ pages })
    if (shown !== undefined) desk.view.change({ goal: { page: shown } })
  })
}

/**
 * Three quarters are one quarter back: a page with 1 turn gets 1 + 3 = 4, which is 0 again.
 */
export function turnPicked(desk: PdfDesk, quarters: 1 | 3): void {
  arrange(
    desk,
    arrangedPages(desk).map(wanted => (isPicked(desk, wanted) ? { ...wanted, turns: (wanted.turns + quarters) % 4 } : wanted)),
  )
}

/** The page behind them is read next. */
export function deletePicked(desk: PdfDesk): void {
  const pages = arrangedPages(desk)
  const left = pages.filter(wanted => !isPicked(desk, wanted))
  arrange(desk, left, firstChanged(pages, left))
}

export function insertAfterPicked(desk: PdfDesk, kind: PageInsertion['do']): void {
  // Behind the last one picked: positions 1 and 3 give 4. If none is found, the pages go to the
  // front.
  const place = (placesOfPicked(desk).at(-1) ?? -1) + 1
  workOnPages(desk, kind, () => desk.insertPages(kind, place))
}

/**
 * `satisfies` makes a kind without a title a type error.
 */
const CHANGE_TITLES = {
  'insert-file': 'insertFile',
  'insert-blank': 'insertBlank',
  replace: 'replacePages',
  resize: 'pageSize',
  crop: 'crop',
} as const satisfies Record<(PageInsertion | PageChange)['do'], PdfKey>

export function changePages(desk: PdfDesk, change: PageChange): void {
  workOnPages(desk, change.do, () => desk.changePages(change))
}

function workOnPages(desk: PdfDesk, what: keyof typeof CHANGE_TITLES, change: () => Promise<PdfResult>): void {
  const work = (): Promise<PdfResult | undefined> => longTask(t(CHANGE_TITLES[what]), change, { isModal: true })
  // The task is wrapped inside, so it does not start before a signed document may be changed.
  beforeChange(desk, () => void tellFailure(desk, 'pagesNotChanged', work))
}

const TITLES = { extract: 'extract', merge: 'combine', sheets: 'sheets', tiles: 'tiles' } as const satisfies Record<NewPdf['do'], PdfKey>

/**
 * The changes so far go into the request for another PDF. The open document stays as it is, so
 * `beforeChange` is not needed.
 */
export function makePdf(desk: PdfDesk, wanted: NewPdf): void {
  const make = (): Promise<PdfResult> => desk.api.makePdf(desk.request(), wanted)
  // The others are picked in a dialog.
  makeFiles(desk, TITLES[wanted.do], wanted.do === 'merge' ? () => whileAsking(make) : make)
}

export function makeFiles(desk: PdfDesk, title: PdfKey, make: () => Promise<PdfResult>): void {
  void tellFailure(desk, 'pdfNotMade', () => longTask(t(title), make))
}

/**
 * Callers do not wait for this, so what `work` throws is caught and shown here. An earlier failure
 * is cleared first. A reply that is not ok but has no `error` shows nothing, and neither does a
 * missing reply.
 */
async function tellFailure({ view }: PdfDesk, text: PdfKey, work: () => Promise<PdfResult | undefined>): Promise<void> {
  view.change({ failure: undefined })
  try {
    const reply = await work()
    if (reply?.ok === false && reply.error !== undefined) view.change({ failure: { text, error: reply.error } })
  } catch (error) {
    view.change({ failure: { text, error: failureText(error) } })
  }
}
