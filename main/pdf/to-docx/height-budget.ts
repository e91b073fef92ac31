// How a page of the PDF fits a page of the document. What is taller moves its end to the next page, and every later page with it: so lines,
// rows and pictures shrink where they must, and spaces before that.

import { rectHeight, rectWidth, sum, type IrLine, type IrPage, type IrTextBlock } from '../layout'
import { cardSpacingBeforePt } from './cards'
import { floatImagesOf, pinnedImagesOf, type FlowColumn, type FlowItem, type FlowSection } from './flow-items'
import type { ColumnEdges } from './indents'
import type { PageGeometry } from './page-geometry'
import { blockFormat } from './paragraphs'
import { countedLines, leadingPt, linePitchTwips, maxFontSizePt } from './text-measures'
import { floatWrapOf, shownSizePt } from './pictures'
import { tableRowHeightsPt } from './tables'
import { TWIPS_PER_PT } from './units'

export interface PageBudget {
  usablePt: number
  /** The scale of lines, rows and pictures. */
  heightScale: number
  /** The scale of the measured spaces between them. */
  spacingScale: number
  /** For the space above the first piece. */
  leadFundPt: number
  /** What was found, for those who look into a page that does not fit. */
  found: { heightsPt: number; wantedPt: number; leadPt: number }
  /** Whether each column is sure to hold its text, so that a break may stand between them. */
  pinsColumnSplits: boolean
}

const BUDGET_SLACK_PT = 24
const FOOTNOTE_SEPARATOR_PT = 12
const MIN_HEIGHT_SCALE = 0.55
/** Large type that nearly fills its line may wrap in another font. */
const WRAP_RISK_FONT_PT = 28
const WRAP_RISK_LINE_FILL = 0.85
/** So may East Asian text that reaches the margin: there is no space in it that could give way. */
const BODY_WRAP_RISK_EDGE_TOL = 0.015
const BODY_WRAP_RISK_MIN_FILL = 0.5
const BODY_WRAP_RISK_CAP_PT = 40
const BODY_WRAP_RISK_MAX_LINES = 3
/** Programs give every short stretch of columns some height of its own. */
const MICRO_SECTION_MAX_PT = 48
const MICRO_SECTION_CHROME_PT = 16
const MICRO_SECTION_CHROME_CAP_PT = 48
const MIN_LEAD_EMIT_PT = 2
const EAST_ASIAN = /[\u2E80-\u9FFF\uF900-\uFAFF\uFF00-\uFFEF\u3000-\u303F]/u

export function pageBudget(page: IrPage, sections: readonly FlowSection[], geo: PageGeometry): PageBudget {
  const leadPt = leadOf(page, sections, geo)
  const usablePt = usableHeightPt(page, geo)
  const { heightsPt, wantedPt, wrapRiskPt, bodyWrapRiskPt } = demandOf(page, sections, geo)
  const found = { heightsPt: heightsPt + wrapRiskPt, wantedPt, leadPt }
  // What is too much goes on to the next page by itself.
  const mayPin = floatImagesOf(page).every(image => floatWrapOf(image, page) === 'behind')
  if (page.flowsFromPrev || page.flowsToNext) {
    const leadFundPt = page.flowsFromPrev ? 0 : leadPt
    return { usablePt: Infinity, heightScale: 1, spacingScale: 1, leadFundPt, found, pinsColumnSplits: mayPin }
  }
  const neededPt = found.heightsPt
  const heightScale = neededPt > usablePt ? Math.max(usablePt / neededPt, MIN_HEIGHT_SCALE) : 1
  const freePt = usablePt - neededPt * heightScale
  const leadFundPt = Math.min(leadPt, Math.max(0, freePt))
  const roomPt = freePt - leadFundPt - sectionChromePt(sections)
  // The reserve is only taken where spaces have to shrink anyway.
  const spacingRoomPt = roomPt >= wantedPt ? roomPt : roomPt - Math.min(bodyWrapRiskPt, BODY_WRAP_RISK_CAP_PT)
  const spacingScale = wantedPt <= 0 ? 1 : Math.min(1, Math.max(0, spacingRoomPt / wantedPt))
  const columnsFit = sections.every(({ columns }) =>
    columns.every(column => columnHeightPt(column, heightScale, spacingScale) <= usablePt + BUDGET_SLACK_PT / 2),
  )
  return {
    usablePt,
    heightScale,
    spacingScale,
    leadFundPt,
    found,
    pinsColumnSplits: columnsFit && mayPin,
  }
}

export function budgetLine({ index }: IrPage, { usablePt, heightScale, found }: PageBudget, geo: PageGeometry): string {
  const lengths = { heights: found.heightsPt, usable: usablePt, want: found.wantedPt, lead: found.leadPt }
  const margins = { marginT: geo.marginTopPt, marginB: geo.marginBottomPt }
  const told = (values: Record<string, number>) => Object.entries(values).map(([name, value]) => `${name}=${value.toFixed(1)}`)
  return [`[budget] page ${index + 1}`, ...told(lengths), `scale=${heightScale.toFixed(3)}`, ...told(margins)].join(' ')
}

/** What a piece takes of its column, without the space before it. */
export function flowHeightPt(item: FlowItem, column: ColumnEdges, heightScale = 1): number {
  switch (item.kind) {
    case 'card':
      return rectHeight(item.box) * heightScale
    case 'table':
      return sum(tableRowHeightsPt(item).map(height => height ?? 0)) * heightScale
    case 'image':
      return shownSizePt(item.box, widthOf(column), heightScale).heightPt
    case 'text':
      return (Math.max(1, countedLines(item)) * blockFormat(item, heightScale).lineRawTwips!) / TWIPS_PER_PT
  }
}

/** What a piece takes of the space that was measured below it. */
export function overhangPt(item: FlowItem): number {
  if (item.kind === 'card') return Math.max(0, Math.min(...item.members.map(member => member.box.y0)) - item.box.y0)
  return item.kind === 'text' ? leadingPt(item).below : 0
}

/** What is left of the measured space, once the piece before it and its own first line have taken theirs. */
export function measuredSpacingPt(item: FlowItem, overhang: number): number {
  if (item.kind === 'card') return Math.max(0, cardSpacingBeforePt(item) - overhang)
  return Math.max(0, (item.spacingBeforePt ?? 0) - overhang - (item.kind === 'text' ? leadingPt(item).above : 0))
}

/** From the upper margin to the first piece. */
function leadOf(page: IrPage, sections: readonly FlowSection[], { marginTopPt }: PageGeometry): number {
  const first = sections[0]?.columns[0]?.items[0]
  if (!first || page.flowsFromPrev) return 0
  const leadPt = page.heightPt - marginTopPt - first.box.y1 - (first.kind === 'text' ? leadingPt(first).above : 0)
  return leadPt < MIN_LEAD_EMIT_PT ? 0 : leadPt
}

function usableHeightPt({ heightPt, footnotes = [] }: IrPage, { marginTopPt, marginBottomPt }: PageGeometry): number {
  const notesPt = sum(footnotes.flatMap(note => note.blocks.map(block => (linePitchTwips(block) * block.lines.length) / TWIPS_PER_PT)))
  return Math.max(0, heightPt - marginTopPt - marginBottomPt - BUDGET_SLACK_PT - (notesPt > 0 ? notesPt + FOOTNOTE_SEPARATOR_PT : 0))
}

interface Demand {
  heightsPt: number
  /** Spaces, as measured. */
  wantedPt: number
  wrapRiskPt: number
  bodyWrapRiskPt: number
}

/** The tallest column of each section counts. */
function demandOf(page: IrPage, sections: readonly FlowSection[], geo: PageGeometry): Demand {
  // The paragraph that holds a pinned picture is a point high.
  const demand = {
    heightsPt: (page.bgRender ? 1 : 0) + pinnedImagesOf(page).length,
    wantedPt: 0,
    wrapRiskPt: 0,
    bodyWrapRiskPt: 0,
  }
  let overhang = 0
  for (const { columns } of sections) {
    const measured = columns.map(column => {
      let [heightPt, spacingPt] = [0, 0]
      for (const item of column.items) {
        const itemPt = flowHeightPt(item, column)
        heightPt += itemPt
        spacingPt += measuredSpacingPt(item, overhang)
        overhang = overhangPt(item)
        if (item.kind !== 'text' || item.lines.length < 2) continue
        if (wrapsAtRisk(item, column)) demand.wrapRiskPt += itemPt / item.lines.length
        else if (columns.length === 1 && bodyWrapsAtRisk(item, geo)) demand.bodyWrapRiskPt += itemPt / item.lines.length
      }
      return { heightPt, totalPt: heightPt + spacingPt }
    })
    const tallestPt = Math.max(0, ...measured.map(column => column.heightPt))
    demand.heightsPt += tallestPt
    demand.wantedPt += Math.max(0, ...measured.map(column => column.totalPt - tallestPt))
  }
  return demand
}

function columnHeightPt(column: FlowColumn, heightScale: number, spacingScale: number): number {
  return sum(
    column.items.map(item => {
      const heightPt = flowHeightPt(item, column, heightScale)
      const risk = item.kind === 'text' && wrapsAtRisk(item, column) ? heightPt / item.lines.length : 0
      return heightPt + risk + measuredSpacingPt(item, 0) * spacingScale
    }),
  )
}

function wrapsAtRisk(block: IrTextBlock, column: ColumnEdges): boolean {
  if (block.lines.length === 0 || maxFontSizePt(block) < WRAP_RISK_FONT_PT) return false
  return Math.max(...block.lines.map(line => rectWidth(line.box))) >= WRAP_RISK_LINE_FILL * Math.max(widthOf(column), 1)
}

function bodyWrapsAtRisk(block: IrTextBlock, { marginLeftPt, contentWidthPt }: PageGeometry): boolean {
  if (maxFontSizePt(block) >= WRAP_RISK_FONT_PT || block.lines.length > BODY_WRAP_RISK_MAX_LINES) return false
  return block.lines.some(
    line =>
      marginLeftPt + contentWidthPt - line.box.x1 <= BODY_WRAP_RISK_EDGE_TOL * contentWidthPt &&
      rectWidth(line.box) >= BODY_WRAP_RISK_MIN_FILL * contentWidthPt &&
      isMostlyEastAsian(line),
  )
}

function isMostlyEastAsian({ spans }: IrLine): boolean {
  const characters = Array.from(
    spans
      .map(span => span.text)
      .join('')
      .replace(/\s/g, ''),
  )
  return characters.length > 0 && characters.filter(character => EAST_ASIAN.test(character)).length >= characters.length / 2
}

function sectionChromePt(sections: readonly FlowSection[]): number {
  if (sections.some(({ columns }) => columns.some(({ items }) => items.some(item => item.kind === 'table')))) return 0
  const isMicro = ({ columns }: FlowSection): boolean =>
    columns.length === 2 && columns.every(column => sum(column.items.map(item => flowHeightPt(item, column))) <= MICRO_SECTION_MAX_PT)
  const count = sections.filter(isMicro).length
  return count < 2 ? 0 : Math.min(count * MICRO_SECTION_CHROME_PT, MICRO_SECTION_CHROME_CAP_PT)
}

function widthOf({ leftPt, rightPt }: ColumnEdges): number {
  return rightPt - leftPt
}
