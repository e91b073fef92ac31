// Selects text with the mouse, and copies it. The pages are pictures, so the browser's own selection has nothing to hold on to.

import { useEffect, useRef, type DOMAttributes } from 'react'
import { RunningLines } from '../reading/running-lines'
import {
  clickedText,
  isOnText,
  joinLines,
  placeNear,
  rangeOn,
  readLines,
  type ReadLine,
  type TextPlace,
  type TextSelection,
} from '../reading/selected-text'
import type { PdfDesk } from '../desk/desk'
import { markSelected } from './mark-selected'
import { markAt, takeHold } from '../marks/held-mark'
import { pointOnSheet, sheetNear, type MousePlace, type PagePoint } from '../desk/page-point'
import { arrangedPages } from '../desk/page-operations'
import { TOOLS } from '../desk/tools'

/** The window scrolls while a drag is this near to its edge, also when the mouse rests. */
const EDGE_PX = 30
const SCROLL_PX = 20
/**
 * 20 pixels every 40 ms make about 500 pixels a second.
 */
const SCROLL_MS = 40
/** A drag selects anew with every move of the mouse. */
const STILL_MS = 200
/** What stands on a page and has uses of its own for the mouse. */
const OTHERS = 'a, button, input, select, textarea, .pdf-drawing, .pdf-frame, .pdf-ground'

/**
 * A press sets the anchor, moves set the head, and the release ends the drag and marks if the tool
 * does so. The click that the browser sends afterwards takes hold of a mark or, from the second
 * one on, selects by the number of clicks. The place of the press is kept twice: drag ends with
 * the release, while clicked stays for a later click with Shift.
 */
export function useTextSelection(desk: PdfDesk): DOMAttributes<HTMLDivElement> {
  const { texts, view } = desk
  const drag = useRef<TextPlace>(undefined)
  /** From there a click with Shift selects. */
  const clicked = useRef<TextPlace>(undefined)
  const scrolling = useRef<ReturnType<typeof setInterval>>(undefined)
  // The returned function takes the listeners away again when the desk changes or the component
  // goes.
  useEffect(() => copySelection(desk), [desk])
  // If the component goes in the middle of a drag, no release comes to stop the scrolling.
  useEffect(() => () => clearInterval(scrolling.current), [])

  const pointOf = (column: Element, mouse: MousePlace): PagePoint | undefined => {
    const sheet = sheetNear(column, mouse)
    return sheet && pointOnSheet(sheet, desk.pdf.pages, mouse)
  }
  const placeOf = (column: Element, mouse: MousePlace): TextPlace | undefined => {
    const point = pointOf(column, mouse)
    // The text is taken as it is known now, without waiting. Until a page has its text, the mouse
    // finds no place on it.
    const text = point && texts.known(point.page)
    const at = text && placeNear(text, point.x, point.y)
    return at === undefined ? undefined : { page: point!.page, at }
  }
  const selectTo = (column: Element, mouse: MousePlace): void => {
    const head = placeOf(column, mouse)
    if (head && drag.current) view.change({ selection: { anchor: drag.current, head } })
  }
  const endDrag = (): void => {
    clearInterval(scrolling.current)
    drag.current = undefined
  }
  return {
    onPointerDown(event) {
      if (event.button !== 0 || (event.target as Element).closest(OTHERS)) return
      const place = placeOf(event.currentTarget, event)
      // An existing selection keeps its anchor and gets a new head. Without one, the last press is
      // the anchor.
      const anchor = view.snapshot.selection?.anchor ?? clicked.current
      if (event.shiftKey && place && anchor) return view.change({ selection: { anchor, head: place } })
      // A plain press drops what was selected or held, and takes the cursor along if there is one.
      view.change({ selection: undefined, selected: undefined, shownNote: undefined, ...(view.snapshot.cursor && { cursor: place }) })
      clicked.current = drag.current = place
    },
    onPointerMove(event) {
      const { currentTarget: column, clientX, clientY } = event
      // What lies under the mouse is looked up while no button is down, so a drag is spared the
      // work.
      const point = event.buttons === 0 ? pointOf(column, event) : undefined
      const text = point && texts.known(point.page)
      if (event.buttons === 0) {
        const pointed = point && !(event.target as Element).closest(OTHERS) ? markAt(desk, point) : undefined
        column.dataset.over = text && isOnText(text, point!.x, point!.y) ? 'text' : pointed === undefined ? '' : 'mark'
        view.change({ pointed })
      }
      // 1 is the main button alone. With a second button down the selection does not follow.
      if (!drag.current || event.buttons !== 1) return
      // With the capture, moves still arrive when the mouse leaves the column.
      if (!column.hasPointerCapture(event.pointerId)) column.setPointerCapture(event.pointerId)
      // Each move ends the old timer, which still holds the earlier place of the mouse.
      clearInterval(scrolling.current)
      const { top, bottom } = column.getBoundingClientRect()
      // With the top of the column at 100, a mouse at 120 scrolls up, and one at 130 does not
      // scroll.
      const by = clientY < top + EDGE_PX ? -SCROLL_PX : clientY > bottom - EDGE_PX ? SCROLL_PX : 0
      if (by !== 0) {
        // A resting mouse sends no moves. The timer selects again at the same point of the window,
        // under which other text has come meanwhile.
        scrolling.current = setInterval(() => {
          column.scrollTop += by
          selectTo(column, { clientX, clientY })
        }, SCROLL_MS)
      }
      selectTo(column, event)
    },
    onPointerCancel: endDrag,
    onPointerUp() {
      // The timer has to stop first, or it would go on scrolling and selecting after the release.
      endDrag()
      const { selection } = view.snapshot
      // The hand has trembled.
      if (selection?.anchor.page === selection?.head.page && selection?.anchor.at === selection?.head.at)
        view.change({ selection: undefined })
      const { marks } = TOOLS[view.snapshot.tool]
      // Without a selection markSelected does nothing, so a mere click with a marking tool is
      // harmless here.
      if (marks) markSelected(desk, marks)
    },
    onClick(event) {
      if ((event.target as Element).closest(OTHERS)) return
      if (event.detail < 2) {
        // The click also comes at the end of a drag. If that has left a selection, no mark under
        // the mouse is taken hold of.
        const point = view.snapshot.selection ? undefined : pointOf(event.currentTarget, event)
        const mark = point && markAt(desk, point)
        if (mark !== undefined) takeHold(desk, mark)
        return
      }
      const point = pointOf(event.currentTarget, event)
      const text = point && texts.known(point.page)
      if (!text) return
      const clicked = { x: point.x, y: point.y, clicks: event.detail }
      const selection = clickedText(text, point.page, clicked)
      if (!selection) return
      // While the page waits for its changed text, the click goes along with the selection. The
      // word can then be looked up again at the same point in the new text.
      view.change({ selected: undefined, selection: texts.isAwaited(point.page) ? { ...selection, clicked } : selection })
      // The release came before this selection was made, so a word that is chosen by clicks has to
      // be marked here.
      const { marks } = TOOLS[view.snapshot.tool]
      if (marks) markSelected(desk, marks)
    },
  }
}

/** What the find bar shows stays selected when it closes. */
export function selectFound({ view }: PdfDesk): void {
  const { hits, hit } = view.snapshot
  // Without hits there is nothing at this index, and the selection stays as it was.
  const found = hits[hit]
  if (!found) return
  const { page, start, end } = found
  view.change({ selected: undefined, selection: { anchor: { page, at: start }, head: { page, at: end } } })
}

/** What is written on the pages, in form fields and texts, has a selection of its own. */
const WRITTEN = 'textarea, input:not([type=checkbox], [type=radio])'

/** Everything of the document, or of the text that is being written. */
/** The pages themselves, where the user is among their small pictures. */
export function selectAll(desk: PdfDesk): void {
  // The browser selects within the field itself, and the selection of the pages is not touched.
  if (document.activeElement?.matches(WRITTEN)) return void document.execCommand('selectAll')
  const pages = arrangedPages(desk)
  const { isGrid, left } = desk.view.snapshot
  if (isGrid || (left === 'pages' && document.activeElement?.closest('.pdf-left'))) {
    return desk.view.change({ pickedPages: pages.map(({ page }) => page) })
  }
  // Infinity stands for the end of the last page, whose text need not be read for this. Whoever
  // counts from this place must cut it to the length of the text, as the cursor does.
  desk.view.change({ selection: { anchor: { page: pages[0]!.page, at: 0 }, head: { page: pages.at(-1)!.page, at: Infinity } } })
}

/** Where it goes on over pages, their headers and footers stay behind, but for the header that it begins with. */
export async function readSelected(desk: PdfDesk, selected: TextSelection): Promise<string> {
  const { pdf, texts } = desk
  // Comes before the ranges are worked out, since places in an older text may not fit the present
  // one.
  const selection = await texts.selectedNow(selected)
  const order = arrangedPages(desk).map(({ page }) => page)
  // Pages that the selection does not touch give no range and drop out. The others follow in the
  // arranged order.
  const ranges = order.flatMap(page => rangeOn(selection, page, order) ?? [])
  const running = new RunningLines(pdf.pages, page => texts.read(page, 1))
  const lines: ReadLine[] = []
  for (const range of ranges) {
    // Within a single page nothing is left out: whoever selects a footer there gets it.
    const found = ranges.length > 1 ? await running.on(range.page) : []
    const isFirst = range === ranges[0] && range.start === 0
    // From the very start of page 1 to page 3, the header of page 1 stays, while its footer and
    // the headers and footers of pages 2 and 3 go. If the selection starts later on page 1, no
    // header is kept.
    const leftOut = new Set(found.filter(({ isAtTop }) => !(isFirst && isAtTop)).map(({ start }) => start))
    lines.push(...readLines(await texts.read(range.page, 1), range, leftOut))
  }
  return joinLines(lines)
}

function copySelection(desk: PdfDesk): () => void {
  // One reading for each selection, shared by the timer and by the copying. Whoever copies early
  // waits for the reading that has already begun.
  let reading: Promise<string> | undefined
  let soon: ReturnType<typeof setTimeout> | undefined
  const read = (): Promise<string> | undefined => {
    const { selection } = desk.view.snapshot
    reading ??= selection && readSelected(desk, selection)
    return reading
  }
  const endWatch = desk.view.watch(
    ({ selection }) => selection,
    selection => {
      // The old text must go at once, or a copy right after the change would still bring the
      // earlier words.
      reading = undefined
      clearTimeout(soon)
      if (!selection) return
      // Before anybody copies it: a bundle of hundreds of pages takes seconds.
      soon = setTimeout(() => read()?.catch(error => console.error('The selected text could not be read.', error)), STILL_MS)
    },
  )
  const isField = (): boolean => document.activeElement?.matches('input, textarea') === true
  const allow = (event: Event): void => {
    // Cancelling this event tells the browser that there is something to copy, though it sees no
    // selection of its own.
    if (desk.view.snapshot.selection && !isField()) event.preventDefault()
  }
  const copy = (event: ClipboardEvent): void => {
    // Fields, and text that the browser itself has selected, are left to its own copying.
    const selected = isField() || String(getSelection()) ? undefined : read()
    if (!selected) return
    // Has to happen during the event. Once the text is there, it would be too late to hold back
    // the browser's own copy.
    event.preventDefault()
    // The clipboard takes a promise, so the write begins within the user's key press, even if the
    // text is still being read.
    const text = selected.then(words => new Blob([words], { type: 'text/plain' }))
    navigator.clipboard.write([new ClipboardItem({ 'text/plain': text })]).catch(error => console.error('Nothing was copied.', error))
  }
  document.addEventListener('beforecopy', allow)
  document.addEventListener('copy', copy)
  return () => {
    endWatch()
    // A timer that is still running would otherwise read the text for a desk that is gone.
    clearTimeout(soon)
    document.removeEventListener('beforecopy', allow)
    document.removeEventListener('copy', copy)
  }
}
