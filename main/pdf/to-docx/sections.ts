// Columns of a page as a section of the new document.

import { applySectionSettings, applySectionStartType, applyTitlePg, type FinalBlock, type SectionSettings } from '../../docx'
import { element } from '../../office-graphics/markup'
import { sum, type IrPage, type IrSection } from '../layout'
import type { ColumnEdges } from './indents'
import { orientationOf, type PageGeometry } from './page-geometry'
import { TIGHT_LINE_TWIPS } from './text-measures'
import { twips } from './units'

/** What tells one section from the next. Equal columns have no widths. */
export interface ColumnSignature {
  columns: number
  spaceTwips: number
  bidi: boolean
  pageWidthTwips: number
  pageHeightTwips: number
  sep?: true
  /**
   * Present only where the widest column is more than 5 percent wider than the narrowest, in twips
   * and already scaled to the space between the margins.
   */
  colWidths?: number[]
}

export type SectionStart = 'nextPage' | 'continuous'

/**
 * In twips, so 5 pt: measured places differ a little from page to page.
 */
const SIG_TWIPS_TOL = 100
const EQUAL_WIDTH_RATIO = 1.05
const DEFAULT_GUTTER_PT = 18
/**
 * What a gap has beyond this goes to a column instead: a gap of 50 pt counts as 36, and `widthsOf`
 * adds the other 14 to the column of the same index.
 */
const GUTTER_MAX_PT = 36

export function singleColumnSig({ widthPt, heightPt }: Pick<IrPage, 'widthPt' | 'heightPt'>): ColumnSignature {
  return { columns: 1, spaceTwips: 0, bidi: false, pageWidthTwips: twips(widthPt), pageHeightTwips: twips(heightPt) }
}

export function signatureOf(section: IrSection, geo: PageGeometry, page: IrPage): ColumnSignature {
  if (section.columns.length === 1) return singleColumnSig(page)
  const widths = widthsOf(section, geo)
  const gutters = guttersOf(section)
  // Unscaled widths will do here, since one factor for all of them leaves their ratio as it is.
  const isEqual = Math.max(...widths) <= EQUAL_WIDTH_RATIO * Math.min(...widths)
  return {
    ...singleColumnSig(page),
    columns: widths.length,
    spaceTwips: Math.max(0, twips((sum(gutters) / gutters.length) * scaleToContent(section, geo))),
    bidi: section.dir === 'rtl',
    ...(section.colSep && { sep: true }),
    ...(!isEqual && { colWidths: columnWidthsPt(section, geo).map(width => Math.max(1, twips(width))) }),
  }
}

/** The outermost begins at the margin, wherever its text does. */
export function columnEdgesOf(section: IrSection, geo: PageGeometry): ColumnEdges[] {
  const widths = columnWidthsPt(section, geo)
  const first = Math.min(...section.columns.map(({ box }) => box.x0))
  return section.columns.map(({ box }, index) => {
    // Found by its place and not by its index, so the order of the columns does not matter. The
    // others keep their measured left edge; only their widths are scaled.
    const leftPt = box.x0 === first ? geo.marginLeftPt : box.x0
    return { leftPt, rightPt: leftPt + widths[index]! }
  })
}

/** The outermost reaches to the margin, and one far from the next has room: a short heading may be all that it holds. */
function widthsOf(section: IrSection, { marginLeftPt }: PageGeometry): number[] {
  const { columns } = section
  const first = Math.min(...columns.map(({ box }) => box.x0))
  const spare = wholeGuttersOf(section).map(width => Math.max(0, width - GUTTER_MAX_PT))
  // With the margin at 72, a leftmost column from 90 to 250 is 178 wide, not 160. The last column
  // has no gap of its own index, hence the zero.
  return columns.map(
    ({ box: { x0, x1 } }, index) => Math.max(1, x1 - (x0 === first ? Math.min(x0, marginLeftPt) : x0)) + (spare[index] ?? 0),
  )
}

/** Columns fill the page between the margins. */
function columnWidthsPt(section: IrSection, geo: PageGeometry): number[] {
  if (section.columns.length === 1) return [geo.contentWidthPt]
  // Widths of 220 and 220 with a gutter of 20 make 460; for a content width of 483 the factor is
  // 1.05, which gives 231, 231 and 21.
  const scale = scaleToContent(section, geo)
  return widthsOf(section, geo).map(width => width * scale)
}

/** Whether both may share a section. */
export function sameSignature(a: ColumnSignature, b: ColumnSignature): boolean {
  // Nearness does not carry over: widths of 0, 90 and 180 twips are near their neighbours, but the
  // first is not near the last.
  const isNear = (one: number, other: number): boolean => Math.abs(one - other) <= SIG_TWIPS_TOL
  if (a.columns !== b.columns || a.bidi !== b.bidi || a.sep !== b.sep) return false
  if (!isNear(a.pageWidthTwips, b.pageWidthTwips) || !isNear(a.pageHeightTwips, b.pageHeightTwips)) return false
  if (a.columns === 1) return true
  if (!isNear(a.spaceTwips, b.spaceTwips) || Boolean(a.colWidths) !== Boolean(b.colWidths)) return false
  // Both have widths or neither has, and the column counts are equal by now, so each index exists
  // in `b` too.
  return (a.colWidths ?? []).every((width, index) => isNear(width, b.colWidths![index]!))
}

export function sectionSettings(signature: ColumnSignature, geo: PageGeometry): SectionSettings {
  const { columns, spaceTwips, colWidths, sep, bidi, pageWidthTwips, pageHeightTwips } = signature
  // The page size has to come after the spread, as the signature's own size replaces that of
  // `geo.section`.
  return {
    ...geo.section,
    pageWidth: pageWidthTwips,
    pageHeight: pageHeightTwips,
    orientation: orientationOf(pageWidthTwips, pageHeightTwips),
    ...(columns > 1 && {
      columns,
      colSpace: spaceTwips,
      ...(colWidths && { colWidths }),
      ...(sep && { colSep: sep }),
      ...(bidi && { bidi }),
    }),
  }
}

/** The paragraph that ends a section and holds its properties. */
export function sectionBreakParagraph(signature: ColumnSignature, geo: PageGeometry, start: SectionStart, titlePg: boolean): FinalBlock {
  const settings = applySectionSettings('<w:sectPr/>', sectionSettings(signature, geo))
  const sectPr = applyTitlePg(applySectionStartType(settings, start), titlePg)
  // An exact line without space after keeps the height of this empty paragraph independent of its
  // font. In `w:pPr` the schema wants the spacing before `w:sectPr`.
  const spacing = element('w:spacing', { 'w:after': 0, 'w:line': TIGHT_LINE_TWIPS, 'w:lineRule': 'exact' })
  return { kind: 'xml', xml: element('w:p', {}, element('w:pPr', {}, spacing + sectPr)) }
}

function scaleToContent(section: IrSection, geo: PageGeometry): number {
  // At least 1, so that nothing is divided by zero.
  return geo.contentWidthPt / Math.max(1, sum(widthsOf(section, geo)) + sum(guttersOf(section)))
}

function guttersOf(section: IrSection): number[] {
  return wholeGuttersOf(section).map(width => Math.min(width, GUTTER_MAX_PT))
}

function wholeGuttersOf({ columns, gutterWidthsPt }: IrSection): number[] {
  const count = columns.length - 1
  // One width too many or too few, and none of them is used: every gap gets the default.
  return gutterWidthsPt.length === count ? gutterWidthsPt : Array.from({ length: count }, () => DEFAULT_GUTTER_PT)
}
