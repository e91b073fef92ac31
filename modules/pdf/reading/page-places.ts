// Where each page lies in the column, in CSS pixels.

import type { PageShape } from '../engine/messages'

/** At 100 %, a page is as large as its paper. */
export const PX_PER_PT = 96 / 72
export const ZOOM_BOUNDS = [0.1, 4] as const
const GAP = 16

/** "fit": true size, or the width of the window where that is narrower. */
export type Zoom = number | 'fit' | 'width' | 'page'

export interface PagesView {
  zoom: Zoom
  isSpread: boolean
  /** Quarter turns, clockwise. */
  turns: number
}

/** A page of the file, in the order in which the user wants them. */
export interface WantedPage {
  page: number
  /** Quarter turns that the file does not have yet. */
  turns: number
}

/** As they stand in the file. */
export function pagesOfFile(count: number): WantedPage[] {
  return Array.from({ length: count }, (_, page) => ({ page, turns: 0 }))
}

/** Where two arrangements differ: the first page that is another one or lies otherwise. */
export function firstChanged(before: readonly WantedPage[], after: readonly WantedPage[]): number | undefined {
  const changed = after.find(({ page, turns }, place) => before[place]?.page !== page || before[place].turns !== turns)
  return (changed ?? (after.length < before.length ? after.at(-1) : undefined))?.page
}

/** `turns` takes in those of the view. */
export interface Place extends WantedPage {
  left: number
  top: number
  width: number
  height: number
}

export interface Column {
  zoom: number
  places: readonly Place[]
  width: number
  height: number
}

interface Size {
  width: number
  height: number
}

export function layPages(
  shapes: readonly PageShape[],
  pages: readonly WantedPage[],
  { zoom, isSpread, turns }: PagesView,
  window: Size,
  current: number,
): Column {
  const sizes = pages.map(wanted => {
    const { width, height } = shapes[wanted.page]!
    const all = (wanted.turns + turns) % 4
    return { page: wanted.page, turns: all, ...(all % 2 === 0 ? { width, height } : { width: height, height: width }) }
  })
  const rows: (Size & WantedPage)[][] = []
  for (let at = 0; at < sizes.length; at += isSpread ? 2 : 1) rows.push(sizes.slice(at, isSpread ? at + 2 : at + 1))
  const widthOf = (row: readonly Size[]): number => row.reduce((sum, { width }) => sum + width, 0)
  const shown = rows.find(row => row.some(({ page }) => page === current)) ?? []
  const scale = zoomOf(zoom, { width: widthOf(shown), height: highest(shown), gaps: shown.length + 1 }, window) * PX_PER_PT

  const width = rows.reduce((widest, row) => Math.max(widest, widthOf(row) * scale + GAP * (row.length + 1)), window.width)
  const places: Place[] = []
  let top = GAP
  for (const row of rows) {
    let left = (width - widthOf(row) * scale - GAP * (row.length - 1)) / 2
    for (const size of row) {
      places.push({ page: size.page, turns: size.turns, left, top, width: size.width * scale, height: size.height * scale })
      left += size.width * scale + GAP
    }
    top += highest(row) * scale + GAP
  }
  return { zoom: scale / PX_PER_PT, places, width, height: top }
}

/** The page of which most is seen in the upper half of the window. */
export function pageAt({ places }: Column, top: number, height: number): number {
  const line = top + height / 3
  const next = places.findIndex(place => place.top + place.height + GAP > line)
  return places.at(next)?.page ?? 0
}

export function placeOf({ places }: Column, page: number): Place | undefined {
  return places.find(place => place.page === page)
}

function zoomOf(zoom: Zoom, row: Size & { gaps: number }, window: Size): number {
  if (typeof zoom === 'number' || row.width === 0) return Number(zoom) || 1
  const byWidth = Math.max(0.1, (window.width - GAP * row.gaps) / row.width / PX_PER_PT)
  if (zoom === 'width') return byWidth
  if (zoom === 'fit') return Math.min(1, byWidth)
  return Math.max(0.1, Math.min(byWidth, (window.height - 2 * GAP) / row.height / PX_PER_PT))
}

function highest(row: readonly Size[]): number {
  return Math.max(0, ...row.map(({ height }) => height))
}
