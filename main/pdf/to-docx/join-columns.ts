// Text that fills a column flows into the next by itself. A break between them would keep it from doing so once somebody types.

import {
  areFigures,
  joinParagraphs,
  median,
  overlapRatio,
  rectWidth,
  type IrBlock,
  type IrColumn,
  type IrPage,
  type IrSection,
  type IrTextBlock,
} from '../layout'
import { textBottomOf, type PageGeometry } from './page-geometry'
import { leastHeightPt } from './run-on-pages'
import { maxFontSizePt } from './text-measures'

/** Less than a few lines: the next paragraph did not fit. */
const REST_MAX_PT = 36
const ON_PANEL_RATIO = 0.9
const MOST_LINES_OF_HEAD = 8
/** In each line. Those of a text have more, even in columns. */
const MOST_WORDS_OF_HEAD = 6
/** The size of a foot's letters, against those of the text. */
const FOOT_SIZE_RATIO = 0.9

/** Paragraphs that the end of a column cut in two become one again. Changes the pages, and answers which columns were full. */
export function joinColumns(pages: readonly IrPage[], geo: PageGeometry): ReadonlySet<IrColumn> {
  const full = new Set<IrColumn>()
  for (const page of pages) {
    for (const section of page.sections ?? []) {
      // Word would make both sides of it equally long, and move lines across.
      if (isHeadOfPage(page, section)) continue
      for (const [at, column] of section.columns.entries()) if (isFullColumn(page, section, at, geo)) full.add(column)
      // From the end, so that a paragraph may go on over several columns.
      for (let at = section.columns.length - 1; at > 0; at--) {
        if (full.has(section.columns[at - 1]!) || isBalanced(page, section, at - 1)) joinInto(page, section, at - 1, page, section, at)
      }
    }
  }
  for (const [index, next] of [...pages.entries()].toReversed()) {
    const page = pages[index - 1]
    const last = page?.sections?.at(-1)
    // Figures as wide as the page stand above its columns.
    const first = next.sections?.find(({ columns }) => columns.length > 1 || !areFigures(columns[0]!.blocks))
    if (!page || !last || !first || !isFlowing(page) || !isFlowing(next)) continue
    const end = last.columns.length - 1
    const isAlike = end > 0 && first.columns.length === last.columns.length
    if (!isAlike || !isFullColumn(page, last, end, geo, next.blocks)) continue
    joinInto(page, last, end, next, first, 0)
    next.flowsFromPrev = true
    page.flowsToNext = true
  }
  return full
}

/** Whether a column goes on in `next` because there is no more room in it. */
function isFullColumn(
  page: IrPage,
  section: IrSection,
  at: number,
  geo: PageGeometry,
  next: readonly IrBlock[] = section.columns[at + 1]?.blocks ?? [],
): boolean {
  const { blocks } = section.columns[at]!
  if (next === section.columns[at + 1]?.blocks && isOnPanel(page, section.columns[at + 1]!, section.columns[at]!)) return false
  const bottom = Math.min(...blocks.map(block => block.box.y0))
  // Columns above other text end alike by themselves, those at the end of a page do not.
  const lowest = section === page.sections?.at(-1) ? textBottomOf(page, geo) : section.box.y0
  return blocks.length > 0 && bottom - lowest <= Math.max(REST_MAX_PT, leastHeightPt(next))
}

/** A few short lines side by side above a text, such as the head of a letter. */
function isHeadOfPage({ sections = [] }: IrPage, section: IrSection): boolean {
  const isShort = ({ blocks }: IrColumn): boolean => {
    const lines = blocks.flatMap(block => (block.kind === 'text' ? block.lines : []))
    const counts = lines.map(
      ({ spans }) =>
        spans
          .map(({ text }) => text)
          .join('')
          .trim()
          .split(/\s+/).length,
    )
    return blocks.every(({ kind }) => kind === 'text') && lines.length <= MOST_LINES_OF_HEAD && median(counts) <= MOST_WORDS_OF_HEAD
  }
  return section !== sections.at(-1) && section.columns.every(isShort)
}

/** A column on a ground of its own is a text of its own. */
function isOnPanel({ bgPanels = [], decorImages = [] }: IrPage, { box }: IrColumn, before: IrColumn): boolean {
  return [...bgPanels, ...decorImages].some(
    panel => overlapRatio(box, panel.box) >= ON_PANEL_RATIO && overlapRatio(before.box, panel.box) <= 1 - ON_PANEL_RATIO,
  )
}

/** At the end of a text programs make its columns equally long. */
function isBalanced(page: IrPage, { columns }: IrSection, at: number): boolean {
  if (isOnPanel(page, columns[at + 1]!, columns[at]!)) return false
  const bottoms = columns.map(({ blocks }) => Math.min(...blocks.map(block => block.box.y0)))
  return bottoms[at]! - Math.min(...bottoms) <= REST_MAX_PT
}

function joinInto(page: IrPage, section: IrSection, at: number, nextPage: IrPage, next: IrSection, nextAt: number): void {
  const [column, other] = [section.columns[at]!, next.columns[nextAt]!]
  const place = { width: rectWidth(column.box), apart: other.box.x0 - column.box.x0 }
  if (joinParagraphs(column.blocks, nextPage, other.blocks, place)) return
  const foot = footOf(column)
  const isFoot = (block: IrBlock) => foot.includes(block as IrTextBlock)
  const text = column.blocks.filter(block => !isFoot(block))
  if (foot.length === 0 || !joinParagraphs(text, nextPage, other.blocks, place)) return
  column.blocks = text
  page.blocks = page.blocks.filter(block => !isFoot(block))
  addNote(page, text, foot)
}

/** Small texts below a column, such as who may copy a paper. */
function footOf({ blocks }: IrColumn): IrTextBlock[] {
  const sizes = blocks.map(block => (block.kind === 'text' && !block.isCode ? maxFontSizePt(block) : Infinity))
  const from = sizes.findLastIndex(size => FOOT_SIZE_RATIO * size >= sizes.at(-1)!) + 1
  return from > 0 ? (blocks.slice(from) as IrTextBlock[]) : []
}

/** Text goes on past them, so they are a note without a number. A blank at the end of a paragraph refers to it. */
function addNote(page: IrPage, text: readonly IrBlock[], blocks: IrTextBlock[]): void {
  const paragraphs = text.filter(block => block.kind === 'text').filter(({ lines }) => lines.length > 0)
  const line = (paragraphs.slice(0, -1).findLast(({ lines }) => lines.length > 1) ?? paragraphs.at(-1))!.lines.at(-1)!
  const footnotes = page.footnotes ?? []
  const id = String((page.index + 1) * 100 + footnotes.length + 1)
  line.spans.push({ ...line.spans.at(-1)!, text: '\u00A0', noteRef: id })
  page.footnotes = [...footnotes, { id, marker: '', blocks }]
}

function isFlowing({ scanned, degraded, canvas }: IrPage): boolean {
  return !scanned && !degraded && !canvas
}
