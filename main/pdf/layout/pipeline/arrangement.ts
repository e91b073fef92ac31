// Text, tables and pictures find their sections, columns and order.

import { median, rectCenterX, rectCenterY, rectHeight, rectUnionAll, type Rect } from '../measures'
import type { IrBlock, IrColumn, IrLine, IrSection, IrTextBlock } from '../records'
import { analyzeChars, analyzeLines, bodyContextOf, groupIntoBlocks, type BodyContext } from '../text'
import { clusterUnitRows } from '../units'
import { detectTocBlocks, hasDotLeaderRun } from '../contents'
import { detectListBlocks } from '../lists'
import { detectSections, mergeTwinSections, type LayoutColumn, type LayoutElement, type LayoutSection } from '../sections'
import { allTables, type PageWork } from './page-work'

const LEADER_PAGE_MIN_LINES = 10
/**
 * Both limits must be met: a page of 20 lines needs 10 with leaders, and one of 40 lines needs 12.
 */
const LEADER_PAGE_MIN_SHARE = 0.3
/** A share of the page: a line at its foot does not tell where text begins. */
const TALL_SECTION_RATIO = 0.05
const COL_SEP_MIN_SECTION_COVER = 0.6

/**
 * The layout has to be set first, because isPlain and both ways of building sections read it. A
 * page with nothing but background panels still gets one empty section as large as the page.
 */
export function arrangeColumns(work: PageWork): void {
  work.layout = layoutOf(work)
  work.sections = isPlain(work) ? singleSectionOf(plainBlocks(work)) : assembleSections(work)
  const { widthPt, heightPt } = work.extracted
  const wholePage = { x0: 0, y0: 0, x1: widthPt, y1: heightPt }
  if (work.sections.length === 0 && work.page.bgPanels) work.sections = [sectionOf(wholePage, [], 'ltr')]
}

/** A rule between two columns belongs to their section. */
export function markColumnRules({ layout, sections, shapes, consumedStrokes }: PageWork): void {
  // Layout and sections are matched by index, which holds because assembleSections makes one
  // section for each entry of the layout, in the same order. It must therefore run after
  // arrangeColumns.
  for (const [index, { box, gutters }] of layout.entries()) {
    for (const stroke of shapes.strokes) {
      const x = rectCenterX(stroke.box)
      // The height that the rule and the section have in common. In a section 500 pt high, a rule
      // must cover at least 300 of them.
      const shared = Math.min(stroke.box.y1, box.y1) - Math.max(stroke.box.y0, box.y0)
      const isSeparator =
        stroke.orientation === 'v' &&
        !consumedStrokes.has(stroke) &&
        gutters.some(({ lo, hi }) => x >= lo && x <= hi) &&
        shared >= COL_SEP_MIN_SECTION_COVER * rectHeight(box)
      if (!isSeparator) continue
      sections[index]!.colSep = true
      // A rule that is taken here is not taken again by a later section.
      consumedStrokes.add(stroke)
    }
  }
}

/** By its middle: a stamp as high as the page must not part the first or last paragraph from those of other pages. */
export function placeTextsApart(work: PageWork): void {
  if (work.sections.length === 0) work.sections = singleSectionOf(work.textsApart)
  else for (const block of work.textsApart) placeApart(work.sections, block, rectCenterY(block.box))
}

/** Nothing for no blocks. */
function singleSectionOf(blocks: IrBlock[]): IrSection[] {
  if (blocks.length === 0) return []
  // The first text block decides the direction for the whole section; tables and pictures have no
  // say.
  const dir = blocks.find(block => block.kind === 'text')?.dir ?? 'ltr'
  return [sectionOf(rectUnionAll(blocks.map(block => block.box)), blocks, dir)]
}

export function flattenSections(sections: readonly IrSection[]): IrBlock[] {
  return sections.flatMap(section => section.columns.flatMap(column => column.blocks))
}

export function layoutOf(work: PageWork): LayoutSection[] {
  // Each element carries either a unit of text or a finished block, and assembleColumn later tells
  // them apart by that.
  const elements: LayoutElement[] = [
    ...work.units.map(unit => ({ box: unit.box, unit })),
    ...[...allTables(work), ...work.contentsRows, ...work.code, ...work.inlineImages].map(block => ({ box: block.box, block })),
  ]
  const { widthPt, heightPt } = work.extracted
  if (isIndexPage(work) && elements.length > 0) {
    const box = rectUnionAll(elements.map(element => element.box))
    return [{ box, columns: [{ box, elements }], gutters: [], dir: 'ltr' }]
  }
  const sections = detectSections(elements, heightPt, widthPt)
  return widthPt < heightPt ? mergeTwinSections(sections) : sections
}

/** The space before page numbers looks like a gutter. */
function isIndexPage({ extracted, rawLines }: PageWork): boolean {
  const leaders = rawLines.filter(line => hasDotLeaderRun(line.chars)).length
  const isPortrait = extracted.widthPt < extracted.heightPt
  return isPortrait && leaders >= LEADER_PAGE_MIN_LINES && leaders >= LEADER_PAGE_MIN_SHARE * Math.max(1, rawLines.length)
}

function isPlain({ layout, tables, contentsRows, code, floats }: PageWork): boolean {
  // Anything in these lists needs the sections of the layout. Other tables and the inline images
  // do not, since plainBlocks can put them between paragraphs by their height. An empty layout
  // counts as plain as well.
  const apart = [tables.forms, tables.zones, tables.aligned, contentsRows, code, floats]
  return layout.every(section => section.columns.length === 1) && apart.every(list => list.length === 0)
}

/** Without columns the lines of the whole page are read together, so that measures of paragraphs rest on more of them. */
function plainBlocks(work: PageWork): IrBlock[] {
  const lines = analyzeLines(work.rawLines).toSorted((a, b) => b.baseline - a.baseline || a.box.x0 - b.box.x0)
  const { bodyLeft, bodyRight } = bodyContextOf(lines)
  // The right margin is taken to be no wider than the left one. On a page 595 pt wide with text
  // from 70, the body reaches at least to 525, even if every line ends earlier.
  const body = { bodyLeft, bodyRight: Math.max(bodyRight, work.extracted.widthPt - bodyLeft) }
  const text = textBlocks(work, lines, body)
  return mergeBlocks(text, [...work.inlineImages, ...allTables(work)])
}

function assembleSections(work: PageWork): IrSection[] {
  const { layout } = work
  const bodyLeft = median(layout.flatMap(section => section.columns.map(column => column.box.x0)))
  // A title over the columns is centred between the margins of the page.
  const tall = layout.filter(({ box }) => rectHeight(box) >= TALL_SECTION_RATIO * work.extracted.heightPt)
  // If no section is tall enough, all of them count, so that the minimum is not taken over an
  // empty list.
  const pageLeft = Math.min(...(tall.length > 0 ? tall : layout).map(section => section.box.x0))
  const sections = layout.map(({ box, columns, gutters, dir }): IrSection => {
    const inOrder = dir === 'rtl' ? columns.toReversed() : columns
    return {
      box,
      columns: inOrder.map(column => {
        // Only a section with a single column is measured against the margins of the page; columns
        // side by side are measured by their own boxes.
        const body = columns.length === 1 ? { bodyLeft: pageLeft, bodyRight: work.extracted.widthPt - pageLeft } : undefined
        return assembleColumn(work, column, body, bodyLeft)
      }),
      gutterWidthsPt: gutters.map(({ lo, hi }) => hi - lo),
      dir,
    }
  })
  // Without this return, placeApart would look for a last section in an empty list.
  if (sections.length === 0) return singleSectionOf(work.floats)
  for (const float of work.floats) placeApart(sections, float, float.box.y1)
  return sections
}

function assembleColumn(work: PageWork, column: LayoutColumn, page: BodyContext | undefined, pageBodyLeft: number): IrColumn {
  const { box, elements } = column
  // Units are brought into rows before their characters are joined, so the lines follow the order
  // on the page and not that of the elements.
  const units = clusterUnitRows(elements.flatMap(element => element.unit ?? [])).flatMap(row => row.units)
  const lines = analyzeChars(units.flatMap(unit => unit.chars))
  const body = {
    bodyLeft: page?.bodyLeft ?? box.x0,
    bodyRight: Math.max(box.x1, page?.bodyRight ?? 0),
    beside: work.floats.map(float => float.box),
  }
  const text = textBlocks(work, lines, body, pageBodyLeft)
  const blocks = mergeBlocks(
    text,
    elements.flatMap(element => element.block ?? []),
  )
  return { box, blocks }
}

function textBlocks(work: PageWork, lines: IrLine[], body: BodyContext, pageBodyLeft?: number): IrTextBlock[] {
  const paragraphs = groupIntoBlocks(lines, body, { pinOpenLeadedBreaks: work.isLandscape })
  // The numbers of contents are no list.
  return detectListBlocks(detectTocBlocks(paragraphs), pageBodyLeft)
}

/** Puts each of `others` before the first block that begins below it. */
function mergeBlocks(text: readonly IrTextBlock[], others: readonly IrBlock[]): IrBlock[] {
  // A copy, so the list of text blocks passed in is not changed by the insertions.
  const blocks: IrBlock[] = [...text]
  for (const block of others) insertFrom(block.box.y1, blocks, block)
  return blocks
}

/** Puts a block that lies beside or across the columns before what begins below `top`. */
function placeApart(sections: readonly IrSection[], block: IrBlock, top: number): void {
  const x = rectCenterX(block.box)
  const y = rectCenterY(block.box)
  // A block whose middle lies between two sections, or outside them all, goes to the last section.
  const section = sections.find(({ box }) => y >= box.y0 && y <= box.y1) ?? sections.at(-1)!
  // Negative when the two do not overlap, and then its size is their distance, so the largest
  // value still finds the nearest column. For a block from 255 to 290, a column that ends at 250
  // gives -5 and one that begins at 300 gives -10, so the first is chosen.
  const shared = ({ box }: IrColumn) => Math.min(box.x1, block.box.x1) - Math.max(box.x0, block.box.x0)
  const nearest = () => section.columns.reduce((best, column) => (shared(column) > shared(best) ? column : best))
  const column = section.columns.find(({ box }) => x >= box.x0 && x <= box.x1) ?? nearest()
  insertFrom(top, column.blocks, block)
}

/**
 * Expects the blocks from the top down. With tops at 700, 500 and 300, a block placed at 600 goes
 * in second. Blocks with the same top stay in the order in which they were inserted, and one that
 * has nothing below it goes to the end.
 */
function insertFrom(top: number, blocks: IrBlock[], block: IrBlock): void {
  const below = blocks.findIndex(other => other.box.y1 < top)
  blocks.splice(below < 0 ? blocks.length : below, 0, block)
}

function sectionOf(box: Rect, blocks: IrBlock[], dir: IrSection['dir']): IrSection {
  // The column gets its own copy of the box, so that changing one does not change the other. The
  // list of blocks is used as it is, and later insertions go into it.
  return { box, columns: [{ box: { ...box }, blocks }], gutterWidthsPt: [], dir }
}
