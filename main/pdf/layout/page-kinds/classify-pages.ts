// Slides and posters are rebuilt with everything at its place. Most pages hold text that flows.

import { rectHeight, rectWidth, sum } from '../measures'
import { isInFlow, type IrPage } from '../records'
import { allTextBlocksOf, canvasPoints, pageCharCount, spansOf, textBlocksOf, textLineCount } from './page-measures'
import { isBeamerSized, isSlideAspect, isSlideProducer, isSlideSized, isTexProducer, type DocMetadata } from './page-sizes'

const VETO_MAX_CHARS = 1000
const VETO_MAX_TEXT_LINES = 40

// A sentence that runs on to the next page shows that text flows.
const CONTINUITY_MIN_LINE_FILL = 0.8
const CONTINUITY_MAX_FONT_PT = 14.5
const CONTINUITY_SIZE_TOL_PT = 2
const SENTENCE_END = /[.。．!！?？…;；:：]["'』」)】〕]?\s*$/

/** How many signs a page needs, by what is known of the document. */
const POINTS_STRONG = 2
const POINTS_WEAK = 3
const POINTS_NONE = 4
const WEAK_PRIOR_SIZE_SHARE = 0.9
const WEAK_PRIOR_MAX_MEDIAN_CHARS = 700
const WEAK_PRIOR_MAX_CONTINUITY = 0.25
const STRONG_PRIOR_MAX_CONTINUITY = 0.3

/** In heights of the page. */
const SCATTERED_MIN_OVERLAP = 0.15
const SCATTERED_MAX_TABLE = 0.4

/** In heights of the page: how far reading goes back up between sections. */
const NEWSLETTER_CROSS_RATIO = 0.4
const NEWSLETTER_MIN_SECTIONS = 2
const NEWSLETTER_MIN_COLUMNS = 4
const NEWSLETTER_MIN_CHARS = 100
const NEWSLETTER_MAX_CHARS = 4000
const NEWSLETTER_MAX_TEXT_LINES = 80
const NEWSLETTER_MIN_STRONG_SHARE = 0.2

/** Sets `canvas` on designed pages, and puts their notes into their text. */
export function classifyPages(pages: readonly IrPage[], metadata: DocMetadata): void {
  const flowing = pages.filter(isFlowing)
  const isSlides = isSlideProducer(metadata) || (isTexProducer(metadata) && flowing.length > 0 && flowing.every(isBeamerSized))
  const pointsNeeded = pointsNeededIn(pages, flowing, isSlides)
  for (const page of flowing) if (isCanvas(page, isSlides, pointsNeeded) || isScattered(page)) page.canvas = true
  const strong = flowing.filter(isStrongNewsletterPage).length
  if (strong > 0 && strong >= NEWSLETTER_MIN_STRONG_SHARE * flowing.length) {
    for (const page of flowing.filter(isNewsletterPage)) page.canvas = true
  }
  for (const page of flowing) if (page.canvas) foldFootnotes(page)
}

function isFlowing({ scanned, degraded }: IrPage): boolean {
  return !scanned && !degraded
}

function pointsNeededIn(pages: readonly IrPage[], flowing: readonly IrPage[], isSlides: boolean): number {
  const joints = pages
    .slice(1)
    .flatMap((page, index) => (isFlowing(page) && isFlowing(pages[index]!) ? [[pages[index]!, page] as const] : []))
  const continuity = joints.filter(([page, next]) => runsOn(page, next)).length / Math.max(1, joints.length)
  if (isSlides) return continuity > STRONG_PRIOR_MAX_CONTINUITY ? POINTS_WEAK : POINTS_STRONG
  const chars = flowing.map(pageCharCount).toSorted((a, b) => a - b)
  const isLikeSlides =
    flowing.filter(isSlideSized).length >= WEAK_PRIOR_SIZE_SHARE * Math.max(1, flowing.length) &&
    (chars[chars.length >> 1] ?? 0) <= WEAK_PRIOR_MAX_MEDIAN_CHARS &&
    continuity <= WEAK_PRIOR_MAX_CONTINUITY
  return isLikeSlides ? POINTS_WEAK : POINTS_NONE
}

/** Whether the last sentence of a page ends on the next. */
function runsOn(page: IrPage, next: IrPage): boolean {
  const block = textBlocksOf(page).at(-1)
  const line = block?.lines.at(-1)
  const end = line?.spans.at(-1)
  const start = textBlocksOf(next)[0]?.lines[0]?.spans[0]
  return (
    block !== undefined &&
    line !== undefined &&
    end !== undefined &&
    start !== undefined &&
    block.lines.length >= 2 &&
    end.fontSize <= CONTINUITY_MAX_FONT_PT &&
    !SENTENCE_END.test(end.text) &&
    rectWidth(line.box) >= CONTINUITY_MIN_LINE_FILL * Math.max(1, rectWidth(block.box)) &&
    Math.abs(start.fontSize - end.fontSize) <= CONTINUITY_SIZE_TOL_PT
  )
}

function isCanvas(page: IrPage, isSlides: boolean, pointsNeeded: number): boolean {
  const mayBeSlide = isSlideSized(page) || (isSlides && (isSlideAspect(page) || isBeamerSized(page)))
  const isFull = () => pageCharCount(page) > VETO_MAX_CHARS || textLineCount(page) > VETO_MAX_TEXT_LINES
  return mayBeSlide && !isFull() && canvasPoints(page) >= pointsNeeded
}

/** Boxes of a chart or a form that stand beside each other, though they were read as one column: no order of paragraphs shows them. */
function isScattered({ sections = [], blocks: all, heightPt }: IrPage): boolean {
  // Programs move a floating table that reaches over the end of the page.
  if (all.some(block => block.kind === 'table' && rectHeight(block.box) > SCATTERED_MAX_TABLE * heightPt)) return false
  const overlaps = sections.flatMap(section =>
    section.columns.flatMap(({ blocks }) => {
      const flowing = blocks.filter(isInFlow)
      return flowing.slice(1).map((block, index) => Math.max(0, block.box.y1 - flowing[index]!.box.y0))
    }),
  )
  return sum(overlaps) >= SCATTERED_MIN_OVERLAP * heightPt
}

/** Articles in boxes, each with columns of its own. */
function isNewsletterPage(page: IrPage): boolean {
  const { sections = [], blocks } = page
  const chars = pageCharCount(page)
  return (
    !isSlideSized(page) &&
    sections.length >= NEWSLETTER_MIN_SECTIONS &&
    sections.reduce((sum, section) => sum + section.columns.length, 0) >= NEWSLETTER_MIN_COLUMNS &&
    blocks.some(block => block.kind === 'table') &&
    chars >= NEWSLETTER_MIN_CHARS &&
    chars <= NEWSLETTER_MAX_CHARS &&
    textLineCount(page) <= NEWSLETTER_MAX_TEXT_LINES
  )
}

function isStrongNewsletterPage(page: IrPage): boolean {
  const { sections = [], heightPt } = page
  const goesBack = sections.slice(1).some((section, index) => {
    const first = section.columns[0]?.blocks.find(isInFlow)
    return first !== undefined && first.box.y1 - sections[index]!.box.y0 >= NEWSLETTER_CROSS_RATIO * heightPt
  })
  return goesBack && sections.some(section => section.columns.length >= 2) && isNewsletterPage(page)
}

/** A page with everything at its place has none for notes. */
function foldFootnotes(page: IrPage): void {
  const { footnotes = [] } = page
  for (const { marker, blocks } of footnotes) {
    const first = blocks[0]?.lines[0]?.spans[0]
    if (first) first.text = `${marker} ${first.text}`
    page.blocks.push(...blocks)
  }
  for (const span of spansOf(allTextBlocksOf(page))) {
    if (span.noteRef === undefined) continue
    if (span.text === '') span.text = footnotes.find(note => note.id === span.noteRef)?.marker ?? ''
    delete span.noteRef
  }
  delete page.footnotes
}
