// The page of the new document. Every page of a PDF begins its text somewhere else; all sections of a document share their margins.

import type { SectionSettings } from '../../docx'
import type { IrBlock, IrPage } from '../layout'
import { leadingPt } from './text-measures'
import { twips } from './units'

export interface PageGeometry {
  section: SectionSettings
  contentWidthPt: number
  marginLeftPt: number
  marginRightPt: number
  marginTopPt: number
  marginBottomPt: number
  /** The foot of the lowest text of all pages. */
  textBottomPt: number
}

/** Letter paper, for a document that does not tell. */
export const DEFAULT_PAGE = { widthPt: 612, heightPt: 792 }
const MARGIN_MIN_PT = 12
const MARGIN_MAX_PT = 108
const MARGIN_DEFAULT_PT = 72
/** Text that stands far inside its page may have margins of up to nearly half of it. */
const WIDE_MARGIN_RATIO = 0.48
/** A label or a slip of paper has no room for more. */
const TALL_MARGIN_RATIO = 0.2
const WRAP_HEADROOM_PT = 24
/** A line that ends at the very margin would wrap, since no office program measures letters as finely as the page. */
const LINE_ROOM_PT = 2
const BOTTOM_SLACK_PT = 24
const BOTTOM_MARGIN_FLOOR_PT = 20
/** Pictures that lie wholly so near to the upper or lower edge belong to the paper, not to the text. */
const EDGE_BAND_RATIO = 0.12
const IMPRINT_BAND_RATIO = 0.04
const MIN_CONTENT_WIDTH_PT = 72
/** The rule above notes, with its white. */
const NOTE_RULE_PT = 6

export function computeGeometry(pages: readonly IrPage[]): PageGeometry {
  const pageWidthPt = pages[0]?.widthPt || DEFAULT_PAGE.widthPt
  const pageHeightPt = pages[0]?.heightPt || DEFAULT_PAGE.heightPt
  const gaps = pages.flatMap(page => page.blocks.map(block => gapsOf(block, page)))
  // Notes stand inside the margins as well.
  const notes = pages.flatMap(({ footnotes = [] }) => footnotes.flatMap(note => note.blocks.map(block => block.box.y0)))
  const smallest = (side: keyof ReturnType<typeof gapsOf>): number => gaps.reduce((least, gap) => Math.min(least, gap[side]), Infinity)

  const widestPt = Math.max(MARGIN_MAX_PT, WIDE_MARGIN_RATIO * pageWidthPt)
  const marginLeftPt = clampMargin(smallest('left'), widestPt)
  let marginRightPt = clampMargin(smallest('right') - LINE_ROOM_PT, widestPt)
  // A narrow column wraps early in other fonts, so it gets some room. Where all lines are short, they do not tell the right margin.
  if (marginLeftPt > MARGIN_MAX_PT) marginRightPt = Math.max(MARGIN_MIN_PT, marginRightPt - WRAP_HEADROOM_PT)
  else if (marginRightPt > MARGIN_MAX_PT) marginRightPt = marginLeftPt
  const tallestPt = TALL_MARGIN_RATIO * pageHeightPt
  const marginTopPt = Math.min(tallestPt, clampMargin(smallest('top')))
  const textBottomPt = clampMargin(Math.min(smallest('bottom'), ...notes))
  const marginBottomPt = Math.min(tallestPt, Math.max(BOTTOM_MARGIN_FLOOR_PT, textBottomPt - BOTTOM_SLACK_PT))

  return {
    section: {
      pageWidth: twips(pageWidthPt),
      pageHeight: twips(pageHeightPt),
      orientation: orientationOf(pageWidthPt, pageHeightPt),
      marginTop: twips(marginTopPt),
      marginRight: twips(marginRightPt),
      marginBottom: twips(marginBottomPt),
      marginLeft: twips(marginLeftPt),
      pageBorder: false,
      columns: 1,
    },
    contentWidthPt: Math.max(MIN_CONTENT_WIDTH_PT, pageWidthPt - marginLeftPt - marginRightPt),
    marginLeftPt,
    marginRightPt,
    marginTopPt,
    marginBottomPt,
    textBottomPt,
  }
}

/** How far down text may reach on a page. */
export function textBottomOf({ footnotes = [] }: IrPage, { textBottomPt }: PageGeometry): number {
  return Math.max(textBottomPt, ...footnotes.flatMap(note => note.blocks.map(block => block.box.y1 + NOTE_RULE_PT)))
}

/** Pages of other sizes have the same margins. */
export function geometryOf({ widthPt }: IrPage, geo: PageGeometry): PageGeometry {
  return { ...geo, contentWidthPt: Math.max(MIN_CONTENT_WIDTH_PT, widthPt - geo.marginLeftPt - geo.marginRightPt) }
}

export function orientationOf(width: number, height: number): SectionSettings['orientation'] {
  return width > height ? 'landscape' : 'portrait'
}

/** From the block to the edges of its page. */
function gapsOf(block: IrBlock, { widthPt, heightPt }: IrPage): Record<'left' | 'right' | 'top' | 'bottom', number> {
  const { box } = block
  // What a printing house notes at the foot of the paper begins outside the text.
  const isImprint = block.kind === 'text' && box.y1 <= IMPRINT_BAND_RATIO * heightPt
  const isEdgeFloat =
    block.kind === 'image' && block.float && (box.y1 <= EDGE_BAND_RATIO * heightPt || box.y0 >= (1 - EDGE_BAND_RATIO) * heightPt)
  return {
    left: isEdgeFloat || isImprint ? Infinity : box.x0,
    right: isEdgeFloat || isImprint ? Infinity : widthPt - box.x1,
    top: isEdgeFloat ? Infinity : heightPt - box.y1 - (block.kind === 'text' ? leadingPt(block).above : 0),
    bottom: isEdgeFloat ? Infinity : box.y0,
  }
}

function clampMargin(pt: number, mostPt = MARGIN_MAX_PT): number {
  return Number.isFinite(pt) ? Math.min(mostPt, Math.max(MARGIN_MIN_PT, pt)) : MARGIN_DEFAULT_PT
}
