// Coloured panels with text of their own: text boxes between the paragraphs of a flowing page.

import { buildAnchoredTextboxParagraphXml, type DocRun, type FinalBlock } from '../../docx'
import { rectHeight, rectUnionAll, rectWidth, type IrPage, type IrTextBlock } from '../layout'
import { wrapPadding } from '../rebuild'
import type { CardItem } from './flow-items'
import { indentFormat, indentsOf } from './indents'
import { blockFormat } from './paragraphs'
import { TIGHT_LINE_TWIPS } from './text-measures'
import { paragraphRuns } from './runs'
import { emu, twips } from './units'

interface Placement {
  page: IrPage
  pageBreakBefore: boolean
  /**
   * Written to the holder paragraph as it is: heightScale is not applied to it here.
   */
  spacingBeforePt: number
  /**
   * Stretches the panel's height, its top and bottom insets and the space between its paragraphs;
   * widths and side insets keep their measure.
   */
  heightScale: number
  /** The id of the drawing. */
  id: number
}

/**
 * An upper limit, since a low panel gets a quarter of its unscaled height: 16 pt high gives 4, and
 * from 24 pt on it stays 6.
 */
const CARD_CORNER_RADIUS_PT = 6
/** Above all pictures that are pinned to the page. */
const CARD_Z_BASE = 2000

/** The measured space before the first text lies partly inside the card. */
export function cardSpacingBeforePt({ card, members }: CardItem): number {
  const [first] = members
  // Heights count from the bottom of the page, so y1 is the upper edge. With 20 pt before the
  // text, a card top at 700 and a text top at 688, 12 pt lie inside the card and 8 remain above
  // it.
  return Math.max(0, (first!.spacingBeforePt ?? 0) - Math.max(0, card.box.y1 - first!.box.y1))
}

export function cardToSave({ card, cardId, members }: CardItem, placement: Placement): FinalBlock {
  const { page, pageBreakBefore, spacingBeforePt, heightScale, id } = placement
  const { box, color, rounded } = card
  const text = rectUnionAll(members.map(member => member.box))
  const width = rectWidth(box)
  const height = rectHeight(box)
  // Text that reaches out of its panel gives 0 instead of a negative inset. What wrapPadding
  // returns is taken off the right side only, which leaves the lines that much more width.
  const insets = {
    l: Math.max(0, text.x0 - box.x0),
    t: Math.max(0, box.y1 - text.y1) * heightScale,
    r: Math.max(0, box.x1 - text.x1 - wrapPadding(box)),
    b: Math.max(0, text.y0 - box.y0) * heightScale,
  }
  // Measured from the edges of the joined text, not of the panel, because the insets already cover
  // the distance between the two.
  const indents = indentsOf(members, { leftPt: text.x0, rightPt: text.x1 })
  // The vertical position is turned round to count from the top of the page. The first paragraph
  // gets no space before it from here, as the top inset holds that part.
  const xml = buildAnchoredTextboxParagraphXml({
    anchor: 'page',
    wrap: 'topAndBottom',
    xEmu: emu(box.x0),
    yEmu: emu(page.heightPt - box.y1),
    widthEmu: emu(width),
    heightEmu: emu(height * heightScale),
    fillHex: color,
    insetsEmu: { l: emu(insets.l), t: emu(insets.t), r: emu(insets.r), b: emu(insets.b) },
    zOrder: CARD_Z_BASE + cardId,
    id,
    paragraphs: members.map((member, index) => ({
      runs: markedRuns(member),
      format: {
        ...blockFormat(member, heightScale),
        ...indentFormat(indents.get(member)!),
        ...(index > 0 && member.spacingBeforePt && { spaceBefore: twips(member.spacingBeforePt * heightScale) }),
      },
    })),
    holderLineTwips: TIGHT_LINE_TWIPS,
    ...(rounded && { cornerRadiusEmu: emu(Math.min(CARD_CORNER_RADIUS_PT, height / 4)) }),
    ...(spacingBeforePt > 0 && { holderSpacingBeforeTwips: twips(spacingBeforePt) }),
    ...(pageBreakBefore && { holderPageBreakBefore: true }),
  })
  return { kind: 'xml', xml }
}

/** Where no list can count, an item's marker is text again. */
export function markedRuns(block: IrTextBlock): DocRun[] {
  const runs = paragraphRuns(block)
  const [first] = runs
  const marker = block.list?.marker.trimEnd()
  // The marker "a) " before "Rent" becomes "a) Rent" in a copy of the first run, so it takes that
  // run's look. A block without runs, or one that starts with a note reference, stays as it is.
  return first && marker && !first.noteRef ? [{ ...first, text: `${marker} ${first.text}` }, ...runs.slice(1)] : runs
}
