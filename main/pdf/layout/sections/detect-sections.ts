// A page from top to bottom: stretches with their own columns, parted by white space. A header and a footer that stand apart are
// stretches of their own.

import {
  complementIntervals,
  intersectIntervals,
  isRtlScript,
  median,
  mergeIntervals,
  rectCenterY,
  rectHeight,
  rectUnionAll,
  type Interval,
  type Rect,
} from '../measures'
import type { Direction } from '../records'
import { internalGaps, splitIntoColumns } from './columns'
import { byReadingOrder, type LayoutColumn, type LayoutElement, type LayoutSection } from './elements'

// The second value is that of a landscape page, such as a slide.
const GUTTER_MIN_PT = [9, 24] as const
const GUTTER_MIN_EMS = 0.6
const REPORT_MIN_LINES = 40
const REPORT_MAX_SIZE_RATIO = 0.022
/** A share of that, where single lines reach further than others. */
const GUTTER_NARROWED = 0.7
/** Shares of the page's height. */
const HF_BAND_RATIO = [0.08, 0.12] as const
/** In median heights of elements. */
const HF_GAP_LINE_HEIGHTS = 1.5
const FRESH_STRUCTURE_MIN_RUN_LINES = 2.5
/** White between the lines of one text. */
const COLUMN_TOP_GAP_EMS = 0.8
const EDGE_TOL_PT = 0.01

/** From the top. */
export function detectSections(elements: readonly LayoutElement[], pageHeightPt: number, pageWidthPt = 0): LayoutSection[] {
  const kind = pageWidthPt > pageHeightPt && !isReport(elements, pageHeightPt) ? 1 : 0
  const { header, body, footer } = peelHeaderFooter(elements, pageHeightPt, HF_BAND_RATIO[kind])
  const ems = median(body.flatMap(element => element.unit?.fontSize ?? [])) || 12
  const gutterMin = Math.max(GUTTER_MIN_PT[kind], GUTTER_MIN_EMS * ems)
  const sections = [
    ...(header.length > 0 ? [sectionOf(header)] : []),
    ...bodySections(body, gutterMin),
    ...(footer.length > 0 ? [sectionOf(footer)] : []),
  ]
  return sections.toSorted((a, b) => b.box.y1 - a.box.y1)
}

/** A landscape page with as much text as a portrait one, in letters as small as there. */
function isReport(elements: readonly LayoutElement[], pageHeightPt: number): boolean {
  const sizes = elements.flatMap(element => element.unit?.fontSize ?? [])
  return sizes.length >= REPORT_MIN_LINES && median(sizes) <= REPORT_MAX_SIZE_RATIO * pageHeightPt
}

/** Neighbours with the same columns become one. */
export function mergeTwinSections(sections: readonly LayoutSection[]): LayoutSection[] {
  const merged: LayoutSection[] = []
  for (const section of sections) {
    const last = merged.at(-1)
    if (last && isTwin(last, section)) merged[merged.length - 1] = joined(last, section)
    else merged.push(section)
  }
  return merged
}

function isTwin(a: LayoutSection, b: LayoutSection): boolean {
  const hasSameGutters = a.gutters.length === b.gutters.length && a.gutters.every((gutter, index) => overlaps(gutter, b.gutters[index]!))
  return a.columns.length === b.columns.length && hasSameGutters
}

function joined(a: LayoutSection, b: LayoutSection): LayoutSection {
  return {
    ...a,
    box: rectUnionAll([a.box, b.box]),
    gutters: a.gutters.map(({ lo, hi }, index) => ({ lo: Math.max(lo, b.gutters[index]!.lo), hi: Math.min(hi, b.gutters[index]!.hi) })),
    columns: a.columns.map(({ box, elements }, index) => {
      const other = b.columns[index]!
      return { box: rectUnionAll([box, other.box]), elements: [...elements, ...other.elements] }
    }),
  }
}

function overlaps(a: Interval, b: Interval): boolean {
  return Math.min(a.hi, b.hi) > Math.max(a.lo, b.lo)
}

type Bands = Record<'header' | 'body' | 'footer', readonly LayoutElement[]>

function peelHeaderFooter(elements: readonly LayoutElement[], pageHeight: number, bandRatio: number): Bands {
  const apart = HF_GAP_LINE_HEIGHTS * medianHeight(elements)
  const isHeader = ({ box }: LayoutElement) => box.y0 >= pageHeight * (1 - bandRatio)
  const isFooter = ({ box }: LayoutElement) => box.y1 <= pageHeight * bandRatio
  const header = elements.filter(isHeader)
  const footer = elements.filter(isFooter)
  const body = elements.filter(element => !isHeader(element) && !isFooter(element))
  if (body.length === 0) return { header: [], body: elements, footer: [] }
  const { y0, y1 } = boxOf(body)
  const hasHeader = header.length > 0 && boxOf(header).y0 - y1 >= apart
  const hasFooter = footer.length > 0 && y0 - boxOf(footer).y1 >= apart
  return {
    header: hasHeader ? header : [],
    body: [...(hasHeader ? [] : header), ...body, ...(hasFooter ? [] : footer)],
    footer: hasFooter ? footer : [],
  }
}

function bodySections(body: readonly LayoutElement[], gutterMin: number): LayoutSection[] {
  if (body.length === 0) return []
  const ranges = sweepSections(slabsOf(body, boxOf(body)), gutterMin, FRESH_STRUCTURE_MIN_RUN_LINES * medianHeight(body))
  const left = new Set(body)
  const stretches: LayoutElement[][] = []
  for (const { top, bottom } of ranges) {
    const held = [...left].filter(({ box }) => rectCenterY(box) >= bottom - EDGE_TOL_PT && rectCenterY(box) <= top + EDGE_TOL_PT)
    for (const element of held) left.delete(element)
    const above = stretches.at(-1)
    // A table or picture that begins beside a heading holds both stretches together.
    if (above && held.length > 0 && boxOf(held).y1 > boxOf(above).y1) above.push(...held)
    else if (held.length > 0) stretches.push(held)
  }
  const columns = withWholeColumns(
    stretches.map(held => sectionWithColumns(held, gutterMin)),
    gutterMin,
  )
  const sections = withOwnHeadings(columns, gutterMin)
  return left.size > 0 ? [...sections, sectionOf([...left])] : sections
}

/** Where a column begins above the one before it, its first lines still looked like the end of the text above. */
function withWholeColumns(sections: readonly LayoutSection[], gutterMin: number): LayoutSection[] {
  return sections.reduceRight<LayoutSection[]>((below, section) => {
    const [next, ...others] = below
    if (!next || next.columns.length === 1 || section.columns.length > 1) return [section, ...below]
    const later = next.dir === 'rtl' ? next.columns.slice(0, -1) : next.columns.slice(1)
    const { elements } = section.columns[0]!
    const own = new Set<LayoutElement>()
    for (const element of elements.toReversed()) {
      const column = later.find(({ box }) => element.box.x0 >= box.x0 - 1 && element.box.x1 <= box.x1 + 1)
      const top =
        column && Math.max(...[...column.elements, ...own].filter(({ box }) => box.x0 >= column.box.x0 - 1).map(({ box }) => box.y1))
      if (!element.unit || top === undefined || element.box.y0 - top > COLUMN_TOP_GAP_EMS * element.unit.fontSize) break
      own.add(element)
    }
    const rest = elements.filter(element => !own.has(element))
    if (own.size === 0 || rest.length === 0) return [section, ...below]
    const whole = sectionWithColumns([...next.columns.flatMap(column => column.elements), ...own], gutterMin)
    return whole.columns.length === next.columns.length ? [sectionOf(rest), whole, ...others] : [section, ...below]
  }, [])
}

/** A heading over the text below the columns is as short as a line of the column above it, but stands nearer to its text. */
function withOwnHeadings(sections: readonly LayoutSection[], gutterMin: number): LayoutSection[] {
  return sections.reduceRight<LayoutSection[]>((below, section) => {
    const [next, ...rest] = below
    if (!next || next.columns.length > 1 || section.columns.length === 1) return [section, ...below]
    const elements = section.columns.flatMap(column => column.elements)
    const lowest = elements.reduce((low, element) => (element.box.y0 < low.box.y0 ? element : low))
    const isHeading = ({ box }: LayoutElement) => box.y0 < lowest.box.y1
    const [heading, others] = [elements.filter(isHeading), elements.filter(element => !isHeading(element))]
    if (!lowest.unit || others.length === 0) return [section, ...below]
    const { y0, y1 } = boxOf(heading)
    const above = boxOf(others).y0 - y1
    const columns = sectionWithColumns(others, gutterMin)
    const isOver = above > Math.max(y0 - next.box.y1, COLUMN_TOP_GAP_EMS * lowest.unit.fontSize)
    if (!isOver || columns.columns.length !== section.columns.length) return [section, ...below]
    return [columns, sectionOf([...heading, ...next.columns[0]!.elements]), ...rest]
  }, [])
}

/** A horizontal band between neighbouring edges of elements: nothing begins or ends within it. */
interface Slab {
  top: number
  bottom: number
  /** What elements reach into, and what they leave free. */
  cover: Interval[]
  gaps: Interval[]
}

/** From the top; bands without elements are left out. */
function slabsOf(elements: readonly LayoutElement[], { x0, x1 }: Rect): Slab[] {
  const edges = [...new Set(elements.flatMap(({ box }) => [box.y0, box.y1]))].toSorted((a, b) => b - a)
  const falling = elements.toSorted((a, b) => b.box.y1 - a.box.y1)
  let next = 0
  let open: LayoutElement[] = []
  return edges.slice(1).flatMap((bottom, index) => {
    const top = edges[index]!
    open = open.filter(({ box }) => box.y0 < top)
    while (next < falling.length && falling[next]!.box.y1 > bottom) open.push(falling[next++]!)
    const reached = open.filter(({ box }) => box.y0 < top)
    if (reached.length === 0) return []
    const cover = mergeIntervals(reached.map(({ box }) => ({ lo: box.x0, hi: box.x1 })))
    return { top, bottom, cover, gaps: complementIntervals(cover, x0, x1) }
  })
}

/** Joins bands for as long as they share their gutters. */
function sweepSections(slabs: readonly Slab[], gutterMin: number, minRunHeight: number): Pick<Slab, 'top' | 'bottom'>[] {
  const runs: Slab[] = []
  const guttersOf = ({ gaps, cover }: Slab) => internalGaps(widerThan(gutterMin, gaps), cover)
  for (const slab of slabs) {
    const run = runs.at(-1)
    if (!run) {
      runs.push({ ...slab })
      continue
    }
    const cover = mergeIntervals([...run.cover, ...slab.cover])
    const gaps = intersectIntervals(run.gaps, slab.gaps)
    const shared = internalGaps(widerThan(GUTTER_NARROWED * gutterMin, gaps), cover)
    const own = guttersOf(run)
    // Text that stood on one side only ends where both sides begin, unless it is as short as a heading.
    const isFresh = shared.length > 0 && internalGaps(shared, run.cover).length === 0 && run.top - run.bottom >= minRunHeight
    // A wide gap between the words of a first line is none between columns.
    const isClosed =
      own.some(gutter => !shared.some(other => overlaps(gutter, other))) && (shared.length === 0 || run.top - run.bottom >= minRunHeight)
    const hasSameColumns = shared.length > 0 || (own.length === 0 && guttersOf(slab).length === 0)
    if (!isFresh && !isClosed && hasSameColumns) Object.assign(run, { bottom: slab.bottom, cover, gaps })
    else runs.push({ ...slab })
  }
  return runs
}

function widerThan(width: number, gaps: readonly Interval[]): Interval[] {
  return gaps.filter(({ lo, hi }) => hi - lo >= width)
}

function sectionWithColumns(elements: readonly LayoutElement[], gutterMin: number): LayoutSection {
  const box = boxOf(elements)
  const cover = mergeIntervals(elements.map(element => ({ lo: element.box.x0, hi: element.box.x1 })))
  const slabs = slabsOf(elements, box)
  const free = slabs.map(slab => slab.gaps).reduce(intersectIntervals, slabs[0]?.gaps ?? [])
  const gutters = internalGaps(widerThan(GUTTER_NARROWED * gutterMin, free), cover)
  const split = splitIntoColumns(elements, box, gutters, gutterMin)
  return split && standBesideEachOther(split.columns) ? { box, ...split, dir: sectionDir(elements) } : sectionOf(elements)
}

/** Lines that take turns, such as a date at the right below an address at the left, are read one after the other. */
function standBesideEachOther(columns: readonly LayoutColumn[]): boolean {
  const rows = columns.map(({ elements }) => mergeIntervals(elements.map(({ box }) => ({ lo: box.y0, hi: box.y1 }))))
  return rows.some((own, index) => index > 0 && intersectIntervals(rows[index - 1]!, own).length > 0)
}

function sectionOf(elements: readonly LayoutElement[]): LayoutSection {
  const box = boxOf(elements)
  return { box, columns: [{ box, elements: elements.toSorted(byReadingOrder) }], gutters: [], dir: sectionDir(elements) }
}

function sectionDir(elements: readonly LayoutElement[]): Direction {
  let letters = 0
  let rtl = 0
  for (const { unit } of elements) {
    for (const { script } of unit?.chars ?? []) {
      if (script !== 'common') letters++
      if (isRtlScript(script)) rtl++
    }
  }
  return rtl > letters / 2 ? 'rtl' : 'ltr'
}

function medianHeight(elements: readonly LayoutElement[]): number {
  return median(elements.map(({ box }) => rectHeight(box))) || 12
}

function boxOf(elements: readonly LayoutElement[]): Rect {
  return rectUnionAll(elements.map(element => element.box))
}
