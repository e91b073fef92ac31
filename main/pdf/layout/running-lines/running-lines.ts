// Lines that stand at the head or foot of nearly all pages, or of every other page, are the document's, not the pages'.

import { PAGE_MARK, groupedBy } from '../../../../common'
import type { ExtractedPage, FurnitureEntry, PageSide } from '../records'
import { isVisibleCode } from '../text'
import type { BandLine } from './band-lines'
import { isPageNumberLine, masked, mayNumberPages, pageCounterOf, type PageCounter } from './numbers'

const REPEAT_MIN_PAGES = 3
/** A share of the pages after the first, which often has a head of its own. */
const REPEAT_MIN_SHARE = 0.85
const PAGENO_MIN_PAGES = 2
/** How far the distances from the edge may spread. */
const EDGE_TOL_PT = 6
const HF_MAX_TEXT_LEN = 120
/** Lines, however many pieces stand in each. */
const HF_MAX_PER_BAND = 6
const SAME_LINE_PT = 2
const SENTENCE = /^(?:\S+\s+){7}/
const SAME_SIZE_PT = 0.5
/** Numbers of other lengths begin or end elsewhere, not both. */
const MIRRORED_PT = 20
/** Right-to-left text has no place in the headers that are written. */
const HAS_RTL = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/
/** The first and last lines of a court paper have the same numbers on every page. */
const LINE_NUMBER = /^\d{1,2}$/

/** A repeated line: what becomes of it, and where it stands. */
export interface RunningLine {
  /** Absent when its pages lose it without a header to take it over. */
  entry?: FurnitureEntry
  lines: BandLine[]
  /** On how many pages it was found when they were read in full. */
  seen: number
}

/** The running lines of a document; `pages` holds nothing for those whose text cannot be used. */
export function findRunningLines(pages: readonly (readonly BandLine[] | undefined)[], { keepsUnemitted = false } = {}): RunningLine[] {
  const textPages = [...pages.keys()].filter(page => pages[page])
  const lines = pages.flatMap(page => page ?? [])
  return (['top', 'bottom'] as const).flatMap(band => {
    const found = findInBand(
      lines.filter(line => line.band === band),
      textPages,
    )
    return keepsUnemitted ? found.filter(running => running.entry && running.entry.side !== 'first') : found
  })
}

/** Takes them out of the page's characters. What it answers puts them back, for a page on which everything keeps its place. */
export function removeRunningLines(page: ExtractedPage, running: readonly RunningLine[]): () => void {
  const owners = new Map<number | undefined, RunningLine>()
  for (const repeated of running) {
    for (const line of repeated.lines.filter(({ page: index }) => index === page.index)) {
      for (const char of line.chars) owners.set(char.pdfCharIndex, repeated)
    }
  }
  if (owners.size === 0) return () => undefined
  // Text that lies in a picture is gone already, and the picture shows it.
  const seen = new Set<RunningLine>()
  const all = page.chars
  page.chars = all.filter(char => {
    const owner = owners.get(char.pdfCharIndex)
    if (owner) seen.add(owner)
    return !owner
  })
  for (const repeated of seen) repeated.seen++
  return () => {
    page.chars = all
    for (const repeated of seen) repeated.seen--
  }
}

/** Once all pages have lost them. */
export function entriesOf(running: readonly RunningLine[]): FurnitureEntry[] {
  return running.flatMap(({ entry, seen, lines }) => (entry && 2 * seen >= lines.length ? entry : []))
}

function findInBand(lines: readonly BandLine[], textPages: readonly number[]): RunningLine[] {
  const found: RunningLine[] = []
  /** `rest` goes from its pages even when the entry has no place. */
  const add = (slot: BandLine[], entry: FurnitureEntry | undefined, rest: BandLine[]) => {
    const heights = [...found, { entry }].flatMap(running => running.entry?.edgeDistPt ?? [])
    const lineCount = heights.filter((height, at) => heights.findIndex(other => isSameHeight(height, other)) === at).length
    if (entry && lineCount <= HF_MAX_PER_BAND) found.push({ entry, lines: slot, seen: 0 })
    else if (rest.length > 0) found.push({ lines: rest, seen: 0 })
  }
  const taken = new Set<BandLine>()
  const isLeft = (line: BandLine) => !taken.has(line)
  const take = (slot: BandLine[]) => slot.forEach(line => taken.add(line))

  for (const slot of slotsOf(lines.filter(isPageNumberLine), ({ text }) => (/\d/.test(text) ? 'digits' : 'letters'))) {
    const counter = pageCounterOf(slot)
    if (!counter || pagesOf(slot) < PAGENO_MIN_PAGES) continue
    const runs = runsOf(slot, textPages, lines)
    // Numbers that count from elsewhere are of no use beside those of a new document.
    for (const run of runs) add(run.lines, countedEntry(run, counter), run.lines)
    const rest = slot.filter(line => runs.every(run => !run.lines.includes(line)))
    add(rest, undefined, rest)
    take(slot)
  }
  for (const slot of slotsOf(lines.filter(isLeft), ({ text }) => text.toLowerCase().replaceAll(' ', ''))) {
    if (LINE_NUMBER.test(slot[0]!.text)) continue
    for (const run of runsOf(slot, textPages, lines)) {
      // What finds no place in a header stays once.
      add(run.lines, entryOf(run.lines[1]!, run.lines[1]!.text, run), run.lines.slice(1))
      take(run.lines)
    }
  }
  for (const slot of slotsOf(lines.filter(isLeft), ({ text }) => masked(text))) {
    const counter = pageCounterOf(slot)
    if (!counter || !mayNumberPages(slot[0]!, counter)) continue
    for (const run of runsOf(slot, textPages, lines)) add(run.lines, countedEntry(run, counter), [])
  }
  const running = found.filter(({ lines: own }) => !isBehindText(own, lines, found))
  return [...running, ...ownLinesOf(textPages[0], lines.filter(isLeft), running)]
}

/** A sentence that many pages repeat below headings of their own is theirs. */
function isBehindText(own: readonly BandLine[], lines: readonly BandLine[], found: readonly RunningLine[]): boolean {
  const running = new Set(found.flatMap(({ lines: repeated }) => repeated))
  const behind = own.filter(({ page, edgeDist, text }) =>
    lines.some(
      other => other.page === page && other.edgeDist < edgeDist - SAME_LINE_PT && !running.has(other) && text.length > other.text.length,
    ),
  )
  return SENTENCE.test(own[0]?.text ?? '') && behind.length >= REPEAT_MIN_SHARE * own.length
}

/** What the first page has in the place of a line that stands on all others. */
function ownLinesOf(first: number | undefined, lines: readonly BandLine[], found: readonly RunningLine[]): RunningLine[] {
  const missing = found.flatMap(({ entry }) => (entry && !entry.coversFirstPage && entry.side !== 'even' ? entry : []))
  return lines.flatMap(line => {
    const entry = line.page === first && !line.nextRow && entryOf(line, line.text, { lines: [line], pages: [line.page], side: 'first' })
    const isInPlace = ({ edgeDistPt, fontSizePt, x0, x1 }: FurnitureEntry, own: FurnitureEntry): boolean =>
      isSameHeight(edgeDistPt, own.edgeDistPt) &&
      Math.abs(fontSizePt - own.fontSizePt) <= SAME_SIZE_PT &&
      [x0 - own.x0, x1 - own.x1, (x0 + x1 - own.x0 - own.x1) / 2].some(apart => Math.abs(apart) <= SAME_LINE_PT)
    return entry && missing.some(other => isInPlace(other, entry)) ? { entry, lines: [line], seen: 0 } : []
  })
}

function isSameHeight(a: number, b: number): boolean {
  return Math.abs(a - b) <= SAME_LINE_PT
}

/** A line on the pages that it belongs to. */
interface Run {
  lines: BandLine[]
  pages: readonly number[]
  side?: PageSide
}

/** On all pages at one place, else on those of one side: books have other heads at the left than at the right. */
function runsOf(slot: BandLine[], textPages: readonly number[], band: readonly BandLine[]): Run[] {
  if (isOfTable(slot)) return []
  const all = withoutBareEnd(textPages, slot, band)
  const sides = (['odd', 'even'] as const)
    .map((side, rest) => ({
      lines: slot.filter(({ page }) => page % 2 === rest),
      pages: withoutBareEnd(
        textPages.filter(page => page % 2 === rest),
        slot,
        band,
      ),
      side,
    }))
    .filter(({ lines, pages }) => pagesOf(lines) >= REPEAT_MIN_PAGES && isRunning(lines, pages))
  const isMirrored = sides.length === 2 && areApart(sides[0]!.lines[1]!, sides[1]!.lines[1]!)
  return isRunning(slot, all) && !isMirrored ? [{ lines: slot, pages: all }] : sides
}

/** A last page, such as one of notes, may have no header at all. */
function withoutBareEnd(pages: readonly number[], [line]: readonly BandLine[], band: readonly BandLine[]): readonly number[] {
  const last = pages.at(-1)
  const isBare = !band.some(({ page, edgeDist }) => page === last && Math.abs(edgeDist - line!.edgeDist) <= EDGE_TOL_PT)
  return isBare && pages.length > REPEAT_MIN_PAGES ? pages.slice(0, -1) : pages
}

/** The first or last row of a table that runs on over the pages, with other rows on each. */
function isOfTable(slot: readonly BandLine[]): boolean {
  return 2 * new Set(slot.flatMap(line => line.nextRow ?? [])).size > slot.length
}

function areApart(one: BandLine, other: BandLine): boolean {
  const [a, b] = [edgesOf(one), edgesOf(other)]
  return Math.min(Math.abs(a.x0 - b.x0), Math.abs(a.x1 - b.x1)) > MIRRORED_PT
}

/** Whether the line stands on nearly all pages: what is the head of a chapter stays with it. Of two pages it needs both. */
function isRunning(slot: readonly BandLine[], [first, ...others]: readonly number[]): boolean {
  const later = new Set(slot.map(line => line.page).filter(page => page !== first))
  return pagesOf(slot) >= Math.min(REPEAT_MIN_PAGES, 1 + Math.max(1, others.length)) && later.size >= REPEAT_MIN_SHARE * others.length
}

function countedEntry(run: Run, { from, to, first }: PageCounter): FurnitureEntry | undefined {
  const [line] = run.lines
  const text = line!.text.slice(0, from) + PAGE_MARK + line!.text.slice(to)
  return first === 1 && /\d/.test(line!.text) ? entryOf(line!, text, run) : undefined
}

function pagesOf(slot: readonly BandLine[]): number {
  return new Set(slot.map(line => line.page)).size
}

/** Lines with one key at one height, in the order of their pages. */
function slotsOf(lines: readonly BandLine[], keyOf: (line: BandLine) => string): BandLine[][] {
  return [...groupedBy(lines, keyOf).values()].flatMap(group => {
    const slots: BandLine[][] = []
    for (const line of group.toSorted((a, b) => a.edgeDist - b.edgeDist)) {
      const slot = slots.at(-1)
      if (slot && line.edgeDist - slot[0]!.edgeDist <= EDGE_TOL_PT) slot.push(line)
      else slots.push([line])
    }
    return slots.map(slot => slot.toSorted((a, b) => a.page - b.page))
  })
}

function entryOf({ band, chars, edgeDist }: BandLine, text: string, { lines, pages, side }: Run): FurnitureEntry | undefined {
  if (text.length > HF_MAX_TEXT_LEN || HAS_RTL.test(text)) return undefined
  const { fontSize, fontFamily, fontWeight, italic, color } = chars.find(char => isVisibleCode(char.code))!
  return {
    band,
    text,
    pageNo: text.includes(PAGE_MARK),
    fontSizePt: fontSize,
    fontFamily,
    bold: fontWeight >= 600,
    italic,
    color,
    ...edgesOf({ chars }),
    edgeDistPt: edgeDist,
    ...(side && { side }),
    coversFirstPage: lines.some(line => line.page === pages[0]),
  }
}

function edgesOf({ chars }: Pick<BandLine, 'chars'>): { x0: number; x1: number } {
  const visible = chars.filter(char => isVisibleCode(char.code))
  return { x0: Math.min(...visible.map(char => char.box.x0)), x1: Math.max(...visible.map(char => char.box.x1)) }
}
