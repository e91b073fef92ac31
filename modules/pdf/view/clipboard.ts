// Drawings are copied from page to page, and pictures come from elsewhere.

import { useEffect } from 'react'
import type { Drawing } from '../marking/drawings'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'
import { placeOn } from '../drawings/new-drawing'
import { takePicture } from '../drawings/insert-picture'
import { turnsOf } from '../desk/page-operations'

/** Other programs have no use for it. */
const DRAWING = 'application/x-dovetrail-pdf-drawing'

/** What is copied goes to the same place of the page in view: initials get onto every page so. */
export function useDrawingClipboard(desk: PdfDesk): void {
  useEffect(() => {
    const { marking, view } = desk
    const copied = (): Drawing | undefined => marking.changes.drawings.find(({ id }) => id === view.snapshot.selected)
    const isField = (): boolean => document.activeElement?.matches('input, textarea') === true
    const listeners: Record<string, (event: ClipboardEvent) => void> = {
      // The browser offers to copy only where something is selected in its own sense.
      beforecopy: event => copied() && !isField() && event.preventDefault(),
      copy(event) {
        const drawing = copied()
        if (!drawing || isField()) return
        event.clipboardData!.setData(DRAWING, JSON.stringify(drawing))
        event.preventDefault()
      },
      paste(event) {
        if (isField() || desk.pdf.isProtected) return
        const drawing = event.clipboardData!.getData(DRAWING)
        const picture = [...event.clipboardData!.files].find(({ type }) => type.startsWith('image/'))
        if (drawing) void paste(JSON.parse(drawing) as Drawing)
        else if (picture) void takePicture(desk, picture)
        else return
        event.preventDefault()
      },
    }
    const paste = async (drawing: Drawing): Promise<void> => {
      const { page } = view.snapshot
      const place = await placeOn(desk, page, turnsOf(desk, page))
      const id = crypto.randomUUID()
      beforeChange(desk, () => {
        marking.addDrawing({ ...drawing, ...place, id })
        view.change({ selected: id, selection: undefined })
      })
    }
    for (const [name, listener] of Object.entries(listeners)) document.addEventListener(name, listener as (event: Event) => void)
    return () => {
      for (const [name, listener] of Object.entries(listeners)) document.removeEventListener(name, listener as (event: Event) => void)
    }
  }, [desk])
}
