// Pages of the PDF, written one after another: as flowing text, with everything at its place, or as a picture.

import { buildAnchoredTextboxParagraphXml, type DocxSaveOptions, type FinalBlock, type ParagraphFormat } from '../../docx'
import {
  isCaption,
  rectHeight,
  rectWidth,
  sum,
  type FurnitureEntry,
  type IrColumn,
  type IrPage,
  type IrTable,
  type IrTextBlock,
} from '../layout'
import { keepLineWidth, preflightFitBlock, wrapPadding, type Measurer } from '../rebuild'
import { alignColumns } from './align-columns'
import { Body } from './body'
import { cardToSave, markedRuns } from './cards'
import { flowSectionsOf, isFloatImage, pinnedImagesOf, type FlowItem } from './flow-items'
import { addContentsField } from './contents-field'
import type { CanGrow } from './growing-lines'
import { findHeadings, type Headings } from './headings'
import { budgetLine, pageBudget, type PageBudget } from './height-budget'
import { indentFormat, indentsOf, type ColumnEdges, type Indents } from './indents'
import { joinColumns } from './join-columns'
import { joinTables, type TableRest } from './join-tables'
import { leaderStyleOf, leaderToSave, tocToSave } from './leaders'
import { ListNumbering } from './list-numbering'
import { notesToSave } from './notes'
import { DEFAULT_PAGE, computeGeometry, geometryOf, type PageGeometry } from './page-geometry'
import { blockFormat, borderFormat, textBlockToSave } from './paragraphs'
import { bgRenderToSave, floatImageToSave, imageToSave } from './pictures'
import { drawFrames, pageBorderOf } from './page-border'
import { runOnPages } from './run-on-pages'
import { runningLinesToSave } from './running-lines'
import { signatureOf, singleColumnSig } from './sections'
import { sideNotesToSave, takeSideNotes } from './side-notes'
import { SpacingMeter } from './spacing-meter'
import { tableToSave } from './tables'
import { TIGHT_LINE_TWIPS, leadingPt } from './text-measures'
import { takeTextsApart, turnedTextToSave } from './texts-apart'
import { emu, twips } from './units'

/** What the writers of single pages share. */
interface Writing {
  body: Body
  geo: PageGeometry
  numbering: ListNumbering
  headings: Headings
  /**
   * After one of these no column break is written, even where the budget pins the splits.
   */
  fullColumns: ReadonlySet<IrColumn>
  /**
   * The rows that later pages hold of a table, by the table they belong to: they are written with
   * it, as one table.
   */
  tableRests: ReadonlyMap<IrTable, TableRest>
  measure: Measurer
  canGrow: CanGrow
  onBudget?: (line: string) => void
  /**
   * One counter runs through all pages, so that no two cards or text boxes get the same id.
   */
  nextDrawingId: () => number
}

/** Apart from the ids that the save gives to pictures. */
const FIRST_CARD_ID = 1_000_000
/** A table as tall as the page would push its last row off it. */
const FULL_PAGE_TABLE_RATIO = 0.93
/**
 * Spread evenly over the rows: 12 points are 240 twips, so each of 20 rows loses 12.
 */
const FULL_PAGE_TABLE_SHAVE_PT = 12
/** A share of a line's width, beside it in a text box. */
const LINE_ROOM = 0.15
/** Letters that lie lower are cut off. */
const TEXT_ROOM = 1.6

/**
 * The steps before the loop prepare all pages at once, and later ones build on what earlier ones
 * changed. The loop then writes page by page into one body and one numbering, and what depends on
 * the whole text comes after it.
 */
export function pagesToSaveBlocks(
  pages: readonly IrPage[],
  furnitureHf: readonly FurnitureEntry[],
  { measure, canGrow, onBudget }: Pick<Writing, 'measure' | 'canGrow' | 'onBudget'>,
): { blocks: FinalBlock[]; options: DocxSaveOptions; geo: PageGeometry } {
  // Taken out before anything is measured or joined: the texts are removed from the blocks of the
  // page and from its columns, so that the steps below no longer meet them. The map keeps them
  // until their page is written.
  const textsApart = new Map(pages.map(page => [page, takeTextsApart(page)]))
  const sideNotes = new Map(pages.map(page => [page, takeSideNotes(page)]))
  const plain = computeGeometry(pages)
  const pageBorder = pageBorderOf(pages)
  // Frames are drawn only where no border was found for the pages.
  if (!pageBorder.pageBorder) drawFrames(pages)
  alignColumns(pages)
  const fullColumns = joinColumns(pages, plain)
  runOnPages(pages, plain)
  const tableRests = joinTables(pages)
  const headings = findHeadings(pages)
  const running = runningLinesToSave(furnitureHf, plain, pages.length)
  // Later spreads win: distances of the running lines replace those of the plain geometry, and the
  // page border comes on top. The steps above worked with the plain one.
  const geo = { ...plain, section: { ...plain.section, ...running.distances, ...pageBorder } }
  const body = new Body(geo, running.titlePg)
  const numbering = new ListNumbering()
  let drawingId = FIRST_CARD_ID
  for (const page of pages) {
    const writing: Writing = {
      body,
      geo: geometryOf(page, geo),
      numbering,
      headings,
      fullColumns,
      tableRests,
      measure,
      canGrow,
      onBudget,
      nextDrawingId: () => drawingId++,
    }
    if (page.index > 0 && !page.flowsFromPrev) body.beginPage()
    // Compared after the page is written, to tell whether it left any block.
    const before = body.blocks.length
    if (page.scanned || page.degraded) writePicturePage(page, writing)
    else if (page.canvas) writeCanvasPage(page, writing)
    else {
      const apart = [
        ...textsApart.get(page)!.map(text => ({ topPt: text.box.y1, block: canvasTextToSave(text, page, writing.nextDrawingId()) })),
        ...sideNotes.get(page)!.map(notes => ({ topPt: notes[0]!.box.y1, block: sideNotesToSave(notes, page, writing.nextDrawingId()) })),
      ]
      // On a page that starts afresh these go first, in a section of one column. The splice
      // empties the list, so writeFlowingPage gets nothing to write twice. On a page that runs on,
      // the list stays full and is written beside the text instead.
      if (!page.flowsFromPrev && apart.length > 0) {
        body.openSection(singleColumnSig(page))
        for (const { block } of apart.splice(0)) {
          body.writePageBreak()
          body.write(block)
        }
      }
      writeFlowingPage(page, writing, apart)
    }
    // Every page leaves something, even an empty one.
    if (!body.writePageBreak() && body.blocks.length === before && !page.flowsFromPrev) {
      // Reached only if no page break was written just now, the page added no block and it does
      // not run on from the one before, as for a scanned page without a picture.
      body.openSection(singleColumnSig(page))
      body.writeSpacer()
    }
  }
  const { section, ...last } = body.finish(pages[0] ?? DEFAULT_PAGE)
  addContentsField(body.blocks, headings.levels)
  // Before the options are put together: the notes are given the same numbering as the body, and
  // toSaveOptions must be called when nothing more can be added to it.
  const stories = notesToSave(pages, geo, numbering)
  return {
    blocks: body.blocks,
    geo,
    options: {
      section,
      ...last,
      ...running.options,
      hfAllSections: true,
      styleUpserts: headings.styles,
      numbering: numbering.toSaveOptions(),
      stories,
    },
  }
}

function writePicturePage(page: IrPage, { body, geo }: Writing): void {
  // Nothing is written here then, and the caller puts a spacer in place of the page.
  if (!page.render) return
  body.openSection(singleColumnSig(page))
  body.writePageBreak()
  body.write(bgRenderToSave(page.render, page, geo))
}

interface Pinned {
  /** From the foot of the page. */
  topPt: number
  block: FinalBlock
}

/** Whatever is pinned to the page goes with its first text; on a page that runs on, with the text beside it, or it would stay behind. */
function writeFlowingPage(page: IrPage, writing: Writing, apart: readonly Pinned[]): void {
  const { body, geo } = writing
  const sections = flowSectionsOf(page, geo)
  const budget = pageBudget(page, sections, geo)
  const meter = new SpacingMeter(budget)
  writing.onBudget?.(budgetLine(page, budget, geo))
  // Without sections the loop below never runs, so the pictures need a section opened for them
  // here.
  if (sections.length === 0 && (page.bgRender || pinnedImagesOf(page).length > 0)) {
    body.openSection(singleColumnSig(page))
    writePinned(page, writing)
  }
  const images = page.flowsFromPrev ? pinnedImagesOf(page) : []
  let pinned = [
    ...apart,
    ...images.map((image, rank): Pinned => ({ topPt: image.box.y1, block: floatImageToSave(image, page, geo, rank + 1) })),
  ]
  // Heights count from the foot, so a larger one is higher up. After an item whose lower edge is
  // at 500, things with their top at 620 or 500 are written, and one at 480 waits. Whatever is
  // written leaves the list, so nothing comes twice.
  const writePinnedAbove = (heightPt: number): void => {
    for (const { block } of pinned.filter(({ topPt }) => topPt >= heightPt)) body.write(block)
    pinned = pinned.filter(({ topPt }) => topPt < heightPt)
  }
  for (const [index, { section, columns }] of sections.entries()) {
    body.openSection(signatureOf(section, geo, page))
    if (index === 0 && !page.flowsFromPrev) writePinned(page, writing)
    meter.beginSection(section)
    for (const [at, column] of columns.entries()) {
      // The first column of a section needs no break. A later one gets it only if the budget pins
      // the splits and the column before it is not among the full ones.
      const isPinned = at > 0 && budget.pinsColumnSplits && !writing.fullColumns.has(section.columns[at - 1]!)
      if (isPinned) {
        body.writePageBreak()
        body.writeColumnBreak()
      }
      meter.beginColumn(isPinned)
      const texts = column.items.filter(item => item.kind === 'text')
      const indents = indentsOf(texts, column)
      for (const [index, item] of column.items.entries()) {
        const keepNext = staysWithNext(item, column.items[index + 1])
        writeItem(item, { page, column, indents, budget, keepNext, spacingPt: meter.spacingBefore(item, column) }, writing)
        // After the item, so that a pinned thing follows the text it stands beside.
        writePinnedAbove(item.box.y0)
      }
    }
  }
  // Every height is above this one: whatever is left goes out, also on a page without items.
  writePinnedAbove(-Infinity)
}

interface Place {
  page: IrPage
  column: ColumnEdges
  indents: Map<IrTextBlock, Indents>
  budget: PageBudget
  spacingPt: number
  keepNext: boolean
}

/** A figure and its caption, whichever comes first. */
function staysWithNext(item: FlowItem, next: FlowItem | undefined): boolean {
  // An image or a block of code stays with a caption below it, and a caption with an image or
  // table below it. A caption before plain text or before another caption does not, nor does a
  // table before its caption. The last item of a column has no next.
  if (!next || item.kind === 'card' || next.kind === 'card') return false
  return isCaption(next) ? item.kind === 'image' || (item.kind === 'text' && item.isCode === true) : isCaption(item) && next.kind !== 'text'
}

function writeItem(
  item: FlowItem,
  { page, column, indents, budget, spacingPt, keepNext }: Place,
  { body, geo, numbering, headings, tableRests, measure, canGrow, nextDrawingId }: Writing,
): void {
  // A waiting page break is handled by kind: an image has it written first and then drops its
  // spacing, while cards and texts take it over as a property of their own.
  const { heightScale, usablePt } = budget
  if (item.kind === 'table') {
    // The indent is never negative and never pushes the table past the content. A table 18 points
    // in, with columns of 460 points in a width of 468, is indented by 8; one wider than the
    // content, by 0.
    const indentPt = Math.min(Math.max(0, item.box.x0 - column.leftPt), Math.max(0, geo.contentWidthPt - sum(item.colWidthsPt)))
    const shavePt = rectHeight(item.box) >= FULL_PAGE_TABLE_RATIO * usablePt ? FULL_PAGE_TABLE_SHAVE_PT : 0
    // The room is negative for a table that reaches past its column; widenedColumns then adds
    // nothing.
    const place = { heightScale, indentPt, roomPt: column.rightPt - item.box.x1, shavePt, rest: tableRests.get(item) }
    body.writeTable(tableToSave(item, { measure, canGrow, numbering }, place), spacingPt)
  } else if (item.kind === 'image') {
    const spacingBeforePt = body.writePageBreak(spacingPt) ? 0 : spacingPt
    body.write(imageToSave(item, { column, spacingBeforePt, heightScale, keepNext }))
  } else if (item.kind === 'card') {
    const pageBreakBefore = body.takePageBreak()
    body.write(cardToSave(item, { page, pageBreakBefore, spacingBeforePt: spacingPt, heightScale, id: nextDrawingId() }))
  } else {
    const pageBreakBefore = body.takePageBreak()
    const colWidthPt = column.rightPt - column.leftPt
    const place = { colBasePt: column.leftPt, colWidthPt, pageBreakBefore, spacingPt, heightScale }
    const leader = leaderStyleOf(item)
    // An entry of the contents is asked for first, so that it is written as one even if it has a
    // leader too.
    if (item.tocEntry) body.write(tocToSave(item, item.tocEntry, place))
    else if (leader) body.write(leaderToSave(item, leader, place))
    else {
      const own = indents.get(item)!
      // Fitted to the width that the indents leave, and before the block is turned into a
      // paragraph. Its lines may grow only at full scale, since a page that is squeezed needs its
      // exact heights.
      preflightFitBlock(item, colWidthPt - own.startPt - own.endPt, measure, { strict: item.lines.some(line => line.hardBreakBefore) })
      body.write(
        textBlockToSave(item, {
          pageBreakBefore,
          spacingBeforePt: spacingPt,
          numbering,
          heightScale,
          canGrow: heightScale === 1 && canGrow(item),
          indents: own,
          column,
          keepNext,
          heading: headings.places.get(item),
        }),
      )
    }
  }
}

/** The page's own picture, then what is pinned to it, in the order in which it was painted. */
function writePinned(page: IrPage, { body, geo }: Writing): void {
  if (page.bgRender) {
    body.writePageBreak()
    body.write(bgRenderToSave(page.bgRender, page, geo))
  }
  for (const [rank, image] of pinnedImagesOf(page).entries()) {
    body.writePageBreak()
    body.write(floatImageToSave(image, page, geo, rank + 1))
  }
}

/** A designed page, which does not flow: it lies in a section of its own. */
function writeCanvasPage(page: IrPage, writing: Writing): void {
  const { body } = writing
  // Closed before and after, so that the flowing text of neighbouring pages does not share its
  // section.
  body.endSection()
  body.openSection(singleColumnSig(page))
  writePinned(page, writing)
  for (const block of page.blocks.filter(each => !isFloatImage(each))) {
    // A text without lines or border is skipped, as there is nothing to show.
    if (block.kind === 'table') body.writeTable(canvasTable(block, page, writing), 0, { floats: true })
    else if (block.kind === 'image' || block.lines.length > 0 || block.border) {
      if (block.kind === 'text' && !block.turn) keepLineWidth(block, writing.measure)
      body.writePageBreak()
      body.write(
        block.kind === 'image' ? floatImageToSave(block, page, writing.geo) : canvasTextToSave(block, page, writing.nextDrawingId()),
      )
    }
  }
  body.endSection()
}

/** To the next text beside it, or to where the page's texts end: a longer name that somebody writes there stays on its line. */
function roomBehind({ align, border, box }: IrTextBlock, { blocks, widthPt }: IrPage): number {
  // A bordered, centred or right-aligned text gets no extra room.
  if (border || align === 'center' || align === 'right') return 0
  const beside = blocks.filter(other => other.box.x0 >= box.x1 && other.box.y0 < box.y1 && other.box.y1 > box.y0)
  // The right margin is taken to be as wide as the smallest left one. On a page 595 wide with a
  // margin of 50, a text ending at 200 has 345 points of room, or 120 if a neighbour at its height
  // begins at 320.
  const margin = Math.min(...blocks.map(other => Math.max(0, other.box.x0)))
  return Math.min(widthPt - margin, ...beside.map(other => other.box.x0)) - box.x1
}

function canvasTable(table: IrTable, { heightPt }: IrPage, writing: Writing): FinalBlock {
  // Boxes count from the foot of the page, the file from its top: on a page 842 high, a table with
  // its top at 742 lies 100 points down, which is 2000 twips.
  const floatPos = { xTwips: twips(table.box.x0), yTwips: twips(heightPt - table.box.y1) }
  return tableToSave(table, writing, { heightScale: 1, floatPos })
}

/** A text box at its place. A single line never wraps, whatever letters draw it. */
function canvasTextToSave(block: IrTextBlock, page: IrPage, id: number): FinalBlock {
  if (block.turn) return turnedTextToSave(block, page, id)
  const { box, align, border, lines } = block
  const widthPt = Math.max(1, rectWidth(box))
  const { above } = leadingPt(block)
  const padPt = lines.length === 1 ? Math.max(LINE_ROOM * widthPt + wrapPadding(box), roomBehind(block, page)) : wrapPadding(box)
  // The padding goes where it does not move the letters. With 30 points of it and a left edge at
  // 100, a centred text's box begins at 85, a right-aligned one's at 70, any other's at 100.
  const outsidePt = align === 'center' ? padPt / 2 : align === 'right' ? padPt : 0
  const format: ParagraphFormat = {
    ...blockFormat(block),
    ...indentFormat(indentsOf([block], { leftPt: box.x0, rightPt: box.x1 }).get(block)!),
    ...(border && borderFormat(border, border.spacePt)),
  }
  // The box begins higher than the letters by the leading above them, because the first line
  // brings that leading along.
  const xml = buildAnchoredTextboxParagraphXml({
    anchor: 'page',
    xEmu: emu(box.x0 - outsidePt),
    yEmu: emu(page.heightPt - box.y1 - above),
    widthEmu: emu(widthPt + padPt),
    heightEmu: emu(TEXT_ROOM * (above + rectHeight(box))),
    insetsEmu: { l: 0, t: 0, r: 0, b: 0 },
    id,
    paragraphs: [{ runs: markedRuns(block), format }],
    holderLineTwips: TIGHT_LINE_TWIPS,
  })
  return { kind: 'xml', xml }
}
