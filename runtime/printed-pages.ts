// Which pages are printed, and on what paper.

export interface PageSize {
  widthPt: number
  heightPt: number
}

/** A comma in other scripts, and what word processors make of a hyphen between numbers. */
const COMMAS = /[;،、，]/g
const HYPHENS = /[\u2010-\u2015\u2212]/g
const RANGE = /^(\d*)(-?)(\d*)$/

/**
 * As the print system wants it: "8, 5–3" becomes "3-5,8", and nothing stands for all pages. Undefined for what names no page, or one that
 * the document does not have; `count` is missing where nobody knows it.
 */
export function readPages(typed: string, count = Infinity): string | undefined {
  const wanted = typed.replace(/\s+/g, '').replace(COMMAS, ',').replace(HYPHENS, '-')
  if (wanted === '') return ''
  const ranges: [first: number, last: number][] = []
  for (const part of wanted.split(',').filter(Boolean)) {
    const [, from, hyphen, to] = RANGE.exec(part) ?? []
    if (from === undefined || from + to! === '') return undefined
    const [first, last] = [from === '' ? 1 : Number(from), to !== '' ? Number(to) : hyphen ? count : Number(from)]
    const range: [number, number] = [Math.min(first, last), Math.min(count, Math.max(first, last))]
    if (range[0] < 1 || range[0] > count) return undefined
    ranges.push(range)
  }
  const joined: typeof ranges = []
  for (const [first, last] of ranges.toSorted((a, b) => a[0] - b[0])) {
    const before = joined.at(-1)
    if (before && first <= before[1] + 1) before[1] = Math.max(before[1], last)
    else joined.push([first, last])
  }
  const words = joined.map(([first, last]) => (first === last ? `${first}` : `${first}-${last === Infinity ? '' : last}`))
  return words.length > 0 ? words.join(',') : undefined
}

/** By the names of the print system, in points. For another size it would wait until somebody brings such paper. */
const PAPERS: Record<string, readonly [shortPt: number, longPt: number]> = {
  A3: [842, 1191],
  A4: [595, 842],
  A5: [420, 595],
  Letter: [612, 792],
  Legal: [612, 1008],
  Tabloid: [792, 1224],
}
const TOLERANCE_PT = 3
/** A letter among A4 pages shares their paper, and so does a scan that is a little too large. */
const CLEARLY = 1.1

/** Pages in a row, which go to the printer together. */
export interface PrintedPart {
  paper: string | undefined
  /** They are made to fit it. */
  isTooLarge: boolean
  /** From 0. */
  pages: number[]
}

/** That of most pages, as they lie or turned. Nothing where they have a size of their own: they are made to fit the printer's paper. */
export function usualPaper(pages: readonly PageSize[]): string | undefined {
  return commonest(pages.map(paperOf))
}

/**
 * They lie on the usual paper, and a plan among letters on its own, if printers have such paper. It goes by itself, because the print
 * system makes all pages smaller of a file that holds one too large.
 */
export function partsByPaper(pages: readonly PageSize[], wanted = ''): PrintedPart[] {
  const usual = usualPaper(pages)
  const isWanted = inRanges(wanted)
  const parts: PrintedPart[] = []
  for (const [index, page] of pages.entries()) {
    if (!isWanted(index + 1)) continue
    const own = paperOf(page)
    const paper = usual && own && hasOwnSheet(own, usual) ? own : usual
    const isTooLarge = paper !== undefined && sidesOf(page).some((side, at) => side > PAPERS[paper]![at]! * CLEARLY)
    const before = parts.at(-1)
    if (before?.paper === paper && before?.isTooLarge === isTooLarge) before.pages.push(index)
    else parts.push({ paper, isTooLarge, pages: [index] })
  }
  return parts
}

/** Small sheets lie in no printer by themselves, and it would wait for them. */
function hasOwnSheet(paper: string, usual: string): boolean {
  const [long, usualLong] = [PAPERS[paper]![1], PAPERS[usual]![1]]
  return paper !== 'A5' && Math.max(long / usualLong, usualLong / long) > CLEARLY
}

function sidesOf({ widthPt, heightPt }: PageSize): readonly [shortPt: number, longPt: number] {
  return [Math.min(widthPt, heightPt), Math.max(widthPt, heightPt)]
}

function paperOf(page: PageSize): string | undefined {
  const sides = sidesOf(page)
  return Object.keys(PAPERS).find(name => PAPERS[name]!.every((side, at) => Math.abs(side - sides[at]!) <= TOLERANCE_PT))
}

function commonest<Value>(values: readonly Value[]): Value | undefined {
  const counts = new Map<Value, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].toSorted((a, b) => b[1] - a[1])[0]?.[0]
}

/** By what `readPages` answers. */
function inRanges(wanted: string): (page: number) => boolean {
  const ranges = wanted.split(',').map(range => range.split('-').map(Number))
  return page => wanted === '' || ranges.some(([first = 0, last = first]) => page >= first && page <= (last || Infinity))
}
