// Drawings are copied from page to page, and pictures come from elsewhere.

import { useEffect } from 'react'
import { pastedBox, type Drawing } from '../marking/drawings'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'
import { placeOn } from '../drawings/new-drawing'
import { takePicture } from '../drawings/insert-picture'
import { turnsOf } from '../desk/page-operations'

/** Other programs have no use for it. */
const DRAWING = 'application/x-dovetrail-pdf-drawing'

/** What is copied goes to the same place of the page in view: initials get onto every page so. */
export function useDrawingClipboard(desk: PdfDesk): void {
  // The listeners hang on the document, as copy and paste may begin with the focus on no
  // particular element. They read selection, drawings and page when the event comes, so the effect
  // runs again only for another desk, and its cleanup takes off the same function objects that
  // were added.
  useEffect(() => {
    const { marking, view } = desk
    const copied = (): Drawing | undefined => marking.changes.drawings.find(({ id }) => id === view.snapshot.selected)
    const isField = (): boolean => document.activeElement?.matches('input, textarea') === true
    // Returns the drawing only if it was put on the clipboard. `cut` relies on this: nothing is
    // removed that was not copied before.
    const copy = (event: ClipboardEvent): Drawing | undefined => {
      const drawing = copied()
      if (!drawing || isField()) return undefined
      // `preventDefault` must follow, or the browser would put its own selection on the clipboard
      // in place of this data.
      event.clipboardData!.setData(DRAWING, JSON.stringify(drawing))
      event.preventDefault()
      return drawing
    }
    const listeners: Record<string, (event: ClipboardEvent) => void> = {
      // The browser offers to copy only where something is selected in its own sense.
      beforecopy: event => copied() && !isField() && event.preventDefault(),
      beforecut: event => copied() && !isField() && event.preventDefault(),
      copy: event => void copy(event),
      cut(event) {
        const drawing = copy(event)
        if (!drawing) return
        marking.remove(drawing.id)
        view.change({ selected: undefined })
      },
      paste(event) {
        // Without `preventDefault` a field gets the browser's own paste.
        if (isField() || desk.pdf.isProtected) return
        const drawing = event.clipboardData!.getData(DRAWING)
        const picture = [...event.clipboardData!.files].find(({ type }) => type.startsWith('image/'))
        // A drawing goes before a picture if the clipboard has both; with neither, the event is
        // left to the browser.
        if (drawing) void paste(JSON.parse(drawing) as Drawing)
        else if (picture) void takePicture(desk, picture)
        else return
        event.preventDefault()
      },
    }
    const paste = async (drawing: Drawing): Promise<void> => {
      // Read before the wait below, so that scrolling meanwhile does not change the page that gets
      // the drawing.
      const { page } = view.snapshot
      const place = await placeOn(desk, page, turnsOf(desk, page))
      const id = crypto.randomUUID()
      const taken = marking.changes.drawings.flatMap(other => (other.page === page ? [other.box] : []))
      const { width, height } = desk.pdf.pages[page]!
      // An odd number of turns swaps the sides: a page of 600 by 800 turned once takes the box
      // within 800 by 600.
      const box = pastedBox(drawing.box, turnsOf(desk, page) % 2 === 0 ? [width, height] : [height, width], taken)
      beforeChange(desk, () => {
        // The order counts: the new `id` and `box` must come after both spreads, or the copy would
        // share the id of its original.
        marking.addDrawing({ ...drawing, ...place, id, box })
        view.change({ selected: id, selection: undefined })
      })
    }
    for (const [name, listener] of Object.entries(listeners)) document.addEventListener(name, listener as (event: Event) => void)
    return () => {
      for (const [name, listener] of Object.entries(listeners)) document.removeEventListener(name, listener as (event: Event) => void)
    }
  }, [desk])
}
