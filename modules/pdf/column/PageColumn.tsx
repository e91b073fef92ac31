// All pages below each other, of which only those near the screen are there.

import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState, type MouseEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { hearZoomWheel, useStore } from '../../editor'
import { mapBox, mapPoint, turnedView } from '../engine/places'
import type { Box, Target } from '../engine/messages'
import { PX_PER_PT, ZOOM_BOUNDS, layPages, pageAt, placeOf, type Column, type Place } from '../reading/page-places'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import type { MenuPlace } from './DocumentMenu'
import { takePicture } from '../drawings/insert-picture'
import { markAt, takeHold } from '../marks/held-mark'
import { pointOnSheet, sheetNear } from '../desk/page-point'
import { PageSheet } from './PageSheet'
import { useWantedPages } from '../desk/wanted-pages'
import { onPageKey } from '../selection/page-keys'
import { useTextSelection } from '../selection/text-selection'

/** Above a place that a link leads to. */
const MARGIN_PX = 80
/** At the window's edges: at the top, the find bar lies over the pages. */
const HIDDEN_PX = { top: 150, sides: 24 }

interface PageColumnProps {
  desk: PdfDesk
  onMenu: (place: MenuPlace) => void
}

export function PageColumn({ desk, onMenu }: PageColumnProps) {
  const t = useStrings(PDF_STRINGS)
  const { pdf, view } = desk
  const box = useRef<HTMLDivElement>(null)
  // Zero until the observer first reports. Before that no sheet is rendered, no goal is followed
  // and no place is kept.
  const [window, setWindow] = useState({ width: 0, height: 0 })
  const [top, setTop] = useState(0)
  const { zoom, isSpread, turns, goal } = useStore(view, state => ({
    zoom: state.zoom,
    isSpread: state.isSpread,
    turns: state.turns,
    goal: state.goal,
  }))
  const pages = useWantedPages(desk)
  // The page that is read decides on the zoom, but not again while somebody scrolls.
  const column = useMemo(
    () => layPages(pdf.pages, pages, { zoom, isSpread, turns }, window, view.snapshot.page),
    [pdf, pages, view, zoom, isSpread, turns, window],
  )
  const scale = column.zoom * PX_PER_PT

  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => setWindow({ width: box.current!.clientWidth, height: box.current!.clientHeight }))
    observer.observe(box.current!)
    return () => observer.disconnect()
  }, [])

  useEffect(() => {
    const zoomTo = (zoom: number): void => view.change({ zoom })
    return hearZoomWheel(box.current!, { zoom: () => view.snapshot.shownZoom, zoomTo, range: ZOOM_BOUNDS })
  }, [view])

  // Must stand before the effect for the goal: layout effects run in the order they are declared,
  // so when both have something to do, the goal scrolls last and wins over the kept line.
  useKeptPlace(box, window.height > 0 ? column : undefined)
  useEffect(() => {
    view.change({ shownZoom: column.zoom })
    // The page that was read may have been deleted.
    const { scrollTop, clientHeight } = box.current!
    if (!placeOf(column, view.snapshot.page)) view.change({ page: pageAt(column, scrollTop, clientHeight) })
  }, [view, column])

  useLayoutEffect(() => {
    const place = goal && placeOf(column, goal.page)
    // The goal stays in the state until its page has a place and the window a height, so one that
    // is set too early is followed later.
    if (!place || window.height === 0) return
    if (goal.box) {
      // The box is turned with its page first, then scaled and moved to the column's pixels. At
      // scale 2, with the page at left 10 and top 500, a box of [5, 20, 50, 40] becomes [20, 540,
      // 110, 580].
      const seen = mapBox(turnedView(pdf.pages[goal.page]!, place.turns), goal.box)
      bringIntoView(box.current!, mapBox([scale, 0, 0, scale, place.left, place.top], seen))
    } else box.current!.scrollTo({ top: place.top + (place.turns === 0 && goal.y !== undefined ? goal.y * scale - MARGIN_PX : -8) })
    // Zooming later goes nowhere.
    view.change({ goal: undefined, page: goal.page })
  }, [goal, column, pdf, scale, view, window])

  /** Whoever goes to a page means that one, also where another fills more of the window. */
  const brought = useRef<number>(undefined)
  // Stands after the effect for the goal, so that it notes where that scroll ended. By this
  // onScroll tells it from scrolling done by the user.
  useLayoutEffect(() => {
    brought.current = box.current!.scrollTop
  }, [goal, column])

  const onScroll = (): void => {
    const { scrollTop, clientHeight } = box.current!
    setTop(scrollTop)
    const first = pageAt(column, scrollTop, 3 * MARGIN_PX)
    // Reverses the scroll to a goal on an unturned page, which ends 80 px above the line. With the
    // page at 1000, scale 2 and scrollTop 1120, y is (1120 + 80 - 1000) / 2 = 100, and a goal of y
    // 100 scrolls to 1000 + 200 - 80 = 1120 again.
    const y = (scrollTop + MARGIN_PX - (placeOf(column, first)?.top ?? 0)) / scale
    // The page of the goal counts as read only while the column stands where the goal left it and
    // some of that page is in the window. Otherwise the scroll position decides.
    const meant = scrollTop === brought.current ? placeOf(column, view.snapshot.page) : undefined
    const isSeen = meant && meant.top < scrollTop + clientHeight && meant.top + meant.height > scrollTop
    view.change({ page: isSeen ? meant.page : pageAt(column, scrollTop, clientHeight), top: { page: first, y } })
  }
  const follow = useCallback(
    async (target: Target): Promise<void> => {
      const { wayBack, top } = view.snapshot
      // The way back is noted before the wait for the target's place, so that scrolling meanwhile
      // does not change it.
      view.change({ wayBack: [...wayBack, { ...top }] })
      view.change({ goal: await goalOf(desk, target) })
    },
    [desk, view],
  )
  const selecting = useTextSelection(desk)
  // `screens` widens the window by so many of its heights above and below. With 1, a window 800 px
  // high that is scrolled to 2000 takes in the places between 1200 and 3600; with 0, those that
  // are in sight.
  const isNear = (place: Place, screens: number): boolean =>
    place.top < top + window.height * (1 + screens) && place.top + place.height > top - window.height * screens
  return (
    <div
      ref={box}
      className="pdf-column"
      tabIndex={0}
      role="document"
      aria-label={t('pages')}
      onScroll={onScroll}
      onKeyDown={event => onPageKey(desk, event)}
      onContextMenu={event => {
        // Fields have a menu of their own.
        if ((event.target as Element).closest('input, textarea, select')) return
        event.preventDefault()
        // Before the menu opens, so that it finds the mark under the pointer already held.
        takeClicked(desk, event)
        onMenu({ at: { x: event.clientX, y: event.clientY }, anchor: event.currentTarget })
      }}
      onDrop={event => {
        const picture = [...event.dataTransfer.files].find(({ type }) => type.startsWith('image/'))
        // The first picture among the dropped files is taken. Without one, or in a protected
        // document, the drop is left to the browser.
        if (!picture || pdf.isProtected) return
        event.preventDefault()
        void takePicture(desk, picture)
      }}
      {...selecting}
    >
      <div style={{ width: column.width, height: column.height }}>
        {window.height > 0 &&
          column.places.map(
            place =>
              isNear(place, 1) && (
                <PageSheet
                  key={place.page}
                  desk={desk}
                  index={place.page}
                  place={place}
                  scale={scale}
                  turns={place.turns}
                  isInSight={isNear(place, 0)}
                  onFollow={follow}
                />
              ),
          )}
      </div>
    </div>
  )
}

/** The menu is about what lies under the pointer, unless words are selected. */
function takeClicked(desk: PdfDesk, event: MouseEvent<HTMLElement>): void {
  const isByKey = event.button !== 2
  if (isByKey || desk.view.snapshot.selection || (event.target as Element).closest('.pdf-drawing')) return
  const sheet = sheetNear(event.currentTarget, event)
  const mark = sheet && markAt(desk, pointOnSheet(sheet, desk.pdf.pages, event))
  // A click beside the marks, or near no sheet, lets go of the mark that was held.
  if (mark === undefined) desk.view.change({ selected: undefined })
  else takeHold(desk, mark)
}

/** What is not seen comes to where people read: a third below the window's top, and into its middle. */
function bringIntoView(column: HTMLElement, [left, top, right, bottom]: Box): void {
  const { scrollLeft, scrollTop, clientWidth, clientHeight } = column
  // The box must lie wholly between the limits; one that is only partly in view is scrolled to. In
  // a window 900 px high, one with its top at 3000 then scrolls the column to 2700.
  const isInHeight = top > scrollTop + HIDDEN_PX.top && bottom < scrollTop + clientHeight - HIDDEN_PX.sides
  const isInWidth = left > scrollLeft && right < scrollLeft + clientWidth - HIDDEN_PX.sides
  column.scrollTo({
    top: isInHeight ? scrollTop : top - clientHeight / 3,
    left: isInWidth ? scrollLeft : (left + right - clientWidth) / 2,
  })
}

/**
 * Without a point there is no y, and the column scrolls to just above the page. With one, the
 * page's matrix turns it into a distance from the top: [1, 0, 0, -1, 0, 800] takes a point at
 * height 700 to y 100.
 */
export async function goalOf({ texts }: PdfDesk, { page, point }: Target): Promise<{ page: number; y?: number }> {
  if (!point) return { page }
  const { toView } = await texts.read(page, 0)
  return { page, y: mapPoint(toView, point)[1] }
}

/** When pages get larger or smaller, the line that is read stays where it is. */
function useKeptPlace(box: { readonly current: HTMLDivElement | null }, column: Column | undefined): void {
  const last = useRef<Column>(undefined)
  useLayoutEffect(() => {
    const before = last.current
    // Stored before the early returns, so that the next change is measured against the latest
    // column.
    last.current = column
    if (!before || !column || before === column || !box.current) return
    const { scrollTop, clientHeight } = box.current
    const page = pageAt(before, scrollTop, clientHeight)
    const [old, now] = [placeOf(before, page), placeOf(column, page)]
    if (!old || !now || old.height === 0) return
    // The line a third down the window keeps its share of the page. If a page at 1000 that is 800
    // high moves to 2000 and becomes 1600 high, a line at 1400 lies halfway down and goes to 2800.
    const line = scrollTop + clientHeight / 3
    box.current.scrollTo({
      top: now.top + ((line - old.top) / old.height) * now.height - clientHeight / 3,
      left: (column.width - box.current.clientWidth) / 2,
    })
  }, [box, column])
}
