// Passes over the finished sections.

import { pageConfidence } from './confidence'
import { applyDecorBorders } from '../borders'
import { detectListBlocks } from '../lists'
import { rectCenterX, rectCenterY, rectHolds } from '../measures'
import type { ShapeStroke } from '../records'
import { applySpacingChain, spaceTexts } from '../spacing'
import { flattenSections } from './arrangement'
import { allTables, type PageWork } from './page-work'

/** Rules beside text. On a slide they stay where they are, and so do those beside nothing. */
export function drawBorders(work: PageWork): void {
  if (work.extracted.isSlide) return keepRules(work)
  // Grids count even where no table came of them, so their lines are not taken for borders of
  // text.
  const claimed = [...work.gridBoxes, ...allTables(work).map(table => table.box)]
  const { ignoredVertical, droppedBars } = applyDecorBorders(work.sections, work.shapes.strokes, claimed, work.consumedStrokes)
  if (ignoredVertical + droppedBars > 0) work.page.ignoredVerticalDecor = ignoredVertical + droppedBars
}

function keepRules({ page, shapes, consumedStrokes, tables }: PageWork): void {
  // A rule belongs to a ruled table when its centre lies in the table, give or take 1. Tables
  // found in other ways do not hold rules back.
  const isOfTable = ({ box }: ShapeStroke) => tables.ruled.some(table => rectHolds(table.box, rectCenterX(box), rectCenterY(box), 1))
  // Added to what keepOverlappingFrames and takeFootnotes may have put there, so this must not
  // replace the list.
  page.rules = [...(page.rules ?? []), ...shapes.strokes.filter(stroke => !consumedStrokes.has(stroke) && !isOfTable(stroke))]
}

export function measureSpacing({ sections, warnings }: PageWork): void {
  // Has to come before keepSections, which attaches the warnings only if there are some by then.
  warnings.push(...applySpacingChain(sections))
}

export function keepSections({ page, sections, warnings }: PageWork): void {
  page.sections = sections
  page.blocks = flattenSections(sections)
  if (warnings.length > 0) page.warnings = warnings
}

/** Lists in cells and notes, and the distances there. Those of the columns are known with their paragraphs. */
export function readInnerTexts(work: PageWork): void {
  if (work.extracted.cellData) return
  const cells = allTables(work).flatMap(({ rows }) => rows.flat())
  for (const place of [...cells, ...(work.page.footnotes ?? [])]) {
    // The detected list replaces the old one before the spacing, so distances are set on the
    // blocks that stay.
    place.blocks = detectListBlocks(place.blocks)
    spaceTexts(place.blocks)
  }
}

export function judgePage(work: PageWork): void {
  // Tables without a confidence are left out, and of the others the lowest counts. A bad ratio of
  // 0.1, a table at 0.8 and two warnings cost 0.3, 0.1 and 0.12, which leaves 0.48.
  work.page.confidence = pageConfidence({
    badUnicodeRatio: work.extracted.badUnicodeRatio,
    tableConfidences: allTables(work).flatMap(table => table.confidence ?? []),
    warningCount: work.warnings.length,
  })
}
