// Sets the gaps between pages right, which are elements in the editor's text (see gap-elements.ts): each takes what the text above it
// leaves of its page. What a table would show there is hidden.

import type { PlacedPages } from './placed-pages'

/** The editor's own element, whose text goes on over all near pages. */
export interface PagedText {
  element: HTMLElement
  pages: PlacedPages
  zoom: number
  /** Blocks may stand elsewhere than they flow. */
  hasColumns: boolean
}

const MAX_ROUNDS = 6
/** Less is no change. */
const LEAST_PX = 0.02

export function settleGaps(text: PagedText): void {
  // A gap of no height yet has a line around it, which goes when it grows: what is below is then a line too high.
  for (let round = 0; round < MAX_ROUNDS && settle(text); round++);
}

/** Whether a gap has changed. */
function settle(text: PagedText): boolean {
  const { element, pages, zoom } = text
  const found = [...element.querySelectorAll<HTMLElement>('.page-gap')]
  if (found.length === 0) return false
  // Gaps in merged cells come last. The browser also makes the rows above the page's end a little higher for them, and so much more when
  // the others have no height yet that these find no room.
  const isMerged = (gap: HTMLElement): boolean => (cellOf(gap)?.rowSpan ?? 1) > 1
  const [own, merged] = [found.filter(gap => !isMerged(gap)), found.filter(isMerged)]
  const gaps = [...own, ...merged]
  const isPressed = own.some(gap => cellOf(gap) !== null && gap.dataset.over !== undefined)
  const heights = new Map(isPressed ? merged.map(gap => [gap, gap.style.height]) : [])
  for (const gap of heights.keys()) gap.style.height = ''
  const origin = element.getBoundingClientRect().top
  for (const fence of element.querySelectorAll<HTMLElement>('.fence')) settleFence(fence, text, origin)
  let boxes = gaps.map(gap => gap.getBoundingClientRect())
  let isMeasured = true
  let shift = 0
  let isBesideOthers = false
  let isChanged = false
  gaps.forEach((gap, index) => {
    gap.dataset.settled = ''
    const cell = cellOf(gap)
    isBesideOthers ||= cell !== null
    // Cells stand beside each other, so the gaps above say nothing of how far this one moved. Those of one page do not move each other.
    const last = gaps[index - 1]
    const isBelowLast = !last || pageOf(last) !== pageOf(gap) || isMerged(last) !== isMerged(gap)
    if (isBesideOthers && isBelowLast && !isMeasured) {
      boxes = gaps.map(one => one.getBoundingClientRect())
      isMeasured = true
    }
    const box = boxes[index]!
    const top = (box.top - origin) / zoom + (isBesideOthers ? 0 : shift) - movedDown(gap, text)
    const margin = cell ? Number.parseFloat(getComputedStyle(cell).paddingTop) : 0
    const left = pages.startOf(pageOf(gap)) + margin - top
    gap.toggleAttribute('data-over', left < -1)
    const wanted = Math.max(0, left)
    const before = heights.get(gap)
    const old = before === undefined ? box.height / zoom : Number.parseFloat(before) || 0
    if (Math.abs(wanted - old) < LEAST_PX) {
      if (before !== undefined) gap.style.height = before
      return
    }
    const target = gap instanceof HTMLTableRowElement ? gap.cells[0]! : gap
    target.style.height = `${wanted}px`
    shift += wanted - old
    isChanged = true
    isMeasured = false
  })
  const isRowChanged = continueRows(own, text, origin)
  hideBetweenPages(gaps, text, origin)
  return isChanged || isRowChanged
}

function cellOf(gap: HTMLElement): HTMLTableCellElement | null {
  return gap.parentElement!.closest('td')
}

/** That begins below the gap. */
function pageOf(gap: HTMLElement): number {
  return Number(gap.dataset.page)
}

/** Down to the end of its column, or of its paragraph, if that is higher. */
function settleFence(fence: HTMLElement, text: PagedText, origin: number): void {
  const { pages, zoom } = text
  const flowTop = (fence.getBoundingClientRect().top - origin) / zoom - movedDown(fence, text)
  const height = (pages.frames[pageOf(fence)]?.flowBottom ?? 0) - flowTop
  fence.style.height = `${Math.max(0, height)}px`
  const over = (fence.getBoundingClientRect().bottom - fence.parentElement!.getBoundingClientRect().bottom) / zoom
  if (over > 0) fence.style.height = `${Math.max(0, height - over)}px`
}

/** A gap in a block that stands elsewhere than it flows. */
function movedDown(gap: HTMLElement, { hasColumns }: PagedText): number {
  const block = hasColumns && gap.parentElement!.closest<HTMLElement>('.text > *')
  return block ? Number.parseFloat(getComputedStyle(block).top) || 0 : 0
}

/** Below the end of a page a row is as high as the file wants once more. */
function continueRows(gaps: readonly HTMLElement[], { element, pages, zoom }: PagedText, origin: number): boolean {
  const begun = new Map<HTMLElement, number>()
  for (const gap of gaps) {
    const row = gap.closest<HTMLElement>('.text > table > tbody > tr:not(.page-gap)')
    if (row?.style.height) begun.set(row, pages.startOf(pageOf(gap)))
  }
  for (const row of element.querySelectorAll<HTMLElement>('tr[style*="--begun"]')) {
    if (!begun.has(row)) row.style.removeProperty('--begun')
  }
  let isChanged = false
  for (const [row, start] of begun) {
    const px = start - (row.getBoundingClientRect().top - origin) / zoom
    if (Math.abs(px - Number.parseFloat(row.style.getPropertyValue('--begun'))) < LEAST_PX) continue
    row.style.setProperty('--begun', `${px}px`)
    isChanged = true
  }
  return isChanged
}

/** The lines and colours of a table end with the page, also those of a row that goes on. Text that does not fit on its page is left. */
function hideBetweenPages(gaps: readonly HTMLElement[], { element, pages, zoom }: PagedText, origin: number): void {
  /** By table, for each page that begins in it, where the table's part on the page before ends. */
  const split = new Map<HTMLElement, Map<number, number>>()
  const inTables = gaps.filter(gap => gap.dataset.merged !== undefined || cellOf(gap) !== null)
  const isLeft = inTables.length > 0 && element.querySelector('td [data-over]') !== null
  for (const gap of isLeft ? [] : inTables) {
    const table = [...element.children].find(block => block.contains(gap)) as HTMLElement
    const page = pageOf(gap)
    // Below the last whole row a merged cell has nothing to show.
    const rowsEnd = (gap.getBoundingClientRect().top - origin) / zoom + 1
    const end = gap.dataset.merged === undefined ? (pages.frames[page - 1]?.flowBottom ?? 0) : rowsEnd
    split.set(table, (split.get(table) ?? new Map<number, number>()).set(page, end))
  }
  for (const table of element.querySelectorAll<HTMLElement>(`:scope > table[style*="mask"]`)) {
    if (!split.has(table)) table.style.maskImage = ''
  }
  for (const [table, begun] of split) {
    const top = (table.getBoundingClientRect().top - origin) / zoom
    const stops = [...begun].flatMap(([page, end]) => {
      const [from, to] = [end - top, pages.startOf(page) - top]
      return [`#000 ${from}px`, `#0000 ${from}px`, `#0000 ${to}px`, `#000 ${to}px`]
    })
    table.style.maskImage = `linear-gradient(#000 0, ${stops.join(', ')})`
  }
}
