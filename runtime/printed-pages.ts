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

/** That of most pages, as they lie or turned. Nothing where they have a size of their own: they are made to fit the printer's paper. */
export function paperOf(pages: readonly PageSize[]): string | undefined {
  const counts = new Map<string | undefined, number>()
  for (const { widthPt, heightPt } of pages) {
    const sides = [Math.min(widthPt, heightPt), Math.max(widthPt, heightPt)]
    const paper = Object.keys(PAPERS).find(name => PAPERS[name]!.every((side, at) => Math.abs(side - sides[at]!) <= TOLERANCE_PT))
    counts.set(paper, (counts.get(paper) ?? 0) + 1)
  }
  return [...counts].toSorted((a, b) => b[1] - a[1])[0]?.[0]
}
