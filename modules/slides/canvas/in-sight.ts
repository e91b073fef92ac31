// What somebody looks at stays in sight while he writes, and while the zoom changes: what lies under the pointer, else the cursor, what is
// selected, or the middle.

import { useCallback, useLayoutEffect, useRef, type RefObject } from 'react'
import { around } from '../editing/arranging'
import type { DeckEditor } from '../deck/deck-editor'
import { boxOnSlide } from '../deck/nodes'
import { outerRect, type Point } from '../deck/places'

interface SteadyZoom {
  /** The next zoom is about this point of the screen. */
  about: (point: Point) => void
  onScroll: () => void
}

/** `room` changes with the size of the view. */
export function useSteadyZoom(
  editor: DeckEditor,
  scroller: RefObject<HTMLElement | null>,
  sheet: RefObject<HTMLElement | null>,
  { scale, room }: { scale: number; room: object },
): SteadyZoom {
  const seen = useRef<{ scale: number; sheet: DOMRect }>(undefined)
  const pointer = useRef<Point>(undefined)
  const look = useCallback(() => {
    if (seen.current) seen.current.sheet = sheet.current!.getBoundingClientRect()
  }, [sheet])

  useLayoutEffect(() => {
    const now = sheet.current!.getBoundingClientRect()
    const old = seen.current
    if (old && old.scale !== scale) {
      const by = now.width / old.sheet.width
      const view = scroller.current!.getBoundingClientRect()
      const middle = { x: view.x + view.width / 2, y: view.y + view.height / 2 }
      const isInView = ({ x, y }: Point): boolean => x > view.left && x < view.right && y > view.top && y < view.bottom
      const caret = sheet.current!.querySelector('.slide-caret')?.getBoundingClientRect()
      const written = caret && { x: old.sheet.x + (caret.x - now.x) / by, y: old.sheet.y + (caret.y - now.y) / by }
      const selected = pointer.current ? undefined : (written ?? middleOfSelected(editor, old.sheet))
      const from = pointer.current ?? (selected && isInView(selected) ? selected : middle)
      const to = pointer.current ?? middle
      scroller.current!.scrollBy(now.x + (from.x - old.sheet.x) * by - to.x, now.y + (from.y - old.sheet.y) * by - to.y)
    }
    pointer.current = undefined
    seen.current = { scale, sheet: sheet.current!.getBoundingClientRect() }
  }, [editor, scroller, sheet, scale, room])

  return { about: useCallback(point => void (pointer.current = point), []), onScroll: look }
}

/** On the screen, where the sheet is. */
function middleOfSelected({ shown, selection }: DeckEditor, sheet: DOMRect): Point | undefined {
  if (!shown || selection.length === 0) return undefined
  const { x, y, w, h } = around(selection.map(found => outerRect(found.node.box, boxOnSlide(found))))
  const scale = sheet.width / shown.slide.widthPx
  return { x: sheet.x + (x + w / 2) * scale, y: sheet.y + (y + h / 2) * scale }
}

const CARET_ROOM_PX = 16

/** Scrolls no further than the cursor needs it. */
export function showCaret(scroller: HTMLElement, caret: Element): void {
  const [view, { left, right, top, bottom }] = [scroller.getBoundingClientRect(), caret.getBoundingClientRect()]
  const beyond = (from: number, to: number, length: number): number =>
    Math.min(0, from - CARET_ROOM_PX) || Math.max(0, to + CARET_ROOM_PX - length)
  const [x, y] = [
    beyond(left - view.left, right - view.left, scroller.clientWidth),
    beyond(top - view.top, bottom - view.top, scroller.clientHeight),
  ]
  if (x !== 0 || y !== 0) scroller.scrollBy(x, y)
}
