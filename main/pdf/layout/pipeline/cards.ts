// Coloured panels whose text belongs to them alone become cards.

import { overlapRatio, rectArea } from '../measures'
import { isInFlow, type IrBlock, type IrCard, type IrTextBlock } from '../records'
import { hexLuminance } from '../backgrounds'
import type { CardCandidate, PageWork } from './page-work'

/** Shares of a block that lie inside the panel. */
const CARD_MEMBER_COVER_MIN = 0.9
/**
 * Text between this share and the one for members tears the panel. A paragraph half inside (0.5)
 * is no member and yet too much in the way, so there is no card; one at 0.05 is ignored.
 */
const CARD_PARTIAL_COVER_LO = 0.1
/**
 * Serves two tests: the share of a block other than text that lies in the panel, and the share of
 * the panel that lies over a section with several columns.
 */
const CARD_FOREIGN_OVERLAP_MAX = 0.3
const CARD_MAX_FILL_LUMA = 0.75
const CARD_LIGHT_TEXT_LUMA = 0.85
const CARD_LIGHT_SHARE_MIN = 0.6
const CARD_MIN_MEMBER_LINES = 2

/** The smallest panels first, so that one around another finds its text taken. */
export function findCards({ page, cardCandidates, isLandscape }: PageWork): void {
  if (isLandscape) return
  // Sorts a copy, so the candidates keep their order in work. Once an inner panel has its members,
  // they no longer count as members of the outer one but still lie in it, so they tear it.
  for (const candidate of cardCandidates.toSorted((a, b) => rectArea(a.picture.box) - rectArea(b.picture.box))) {
    const { picture, color, rounded } = candidate
    // Needs page.blocks and page.sections, which keepSections fills.
    const members = membersOf(page.blocks, candidate)
    if (liesOverColumns(candidate) || !members) continue
    const cards: IrCard[] = (page.cards ??= [])
    // The id is the index that the card is about to get, so it must be read before the push. The
    // first card has id 0: test for undefined, not for truth.
    for (const block of [picture, ...members]) block.cardId = cards.length
    cards.push({ box: picture.box, color, ...(rounded && { rounded }), ...(picture.z !== undefined && { z: picture.z }) })
  }

  function liesOverColumns({ picture }: CardCandidate): boolean {
    return page.sections!.some(({ columns, box }) => columns.length > 1 && overlapRatio(picture.box, box) >= CARD_FOREIGN_OVERLAP_MAX)
  }
}

/** Nothing when the panel is no card. */
function membersOf(blocks: readonly IrBlock[], { picture, color }: CardCandidate): IrTextBlock[] | undefined {
  const flow = blocks.filter(isInFlow)
  const inside = (block: IrBlock) => overlapRatio(block.box, picture.box)
  const isMember = (block: IrTextBlock) => block.cardId === undefined && inside(block) >= CARD_MEMBER_COVER_MIN
  const members = flow.filter(block => block.kind === 'text').filter(isMember)
  // One block is enough to spoil the panel: a member that carries something bound, text that is
  // partly inside or already on another card, or a picture or table that reaches in too far.
  const isTorn = flow.some(block => {
    if (block.kind !== 'text') return inside(block) >= CARD_FOREIGN_OVERLAP_MAX
    return isMember(block) ? isBound(block) : inside(block) > CARD_PARTIAL_COVER_LO
  })
  // Members must follow each other in the flow with nothing between. Positions 4, 5, 6 give 6 - 4
  // = 2, one less than the three members; 4, 5, 7 give 3 and fail.
  const isRow = members.length > 0 && flow.indexOf(members.at(-1)!) - flow.indexOf(members[0]!) === members.length - 1
  const lineCount = members.reduce((sum, block) => sum + block.lines.length, 0)
  const isCard =
    !isTorn &&
    isRow &&
    lineCount >= CARD_MIN_MEMBER_LINES &&
    hexLuminance(color) <= CARD_MAX_FILL_LUMA &&
    lightShare(members) >= CARD_LIGHT_SHARE_MIN
  return isCard ? members : undefined
}

/** What it carries has no place on a card. */
function isBound({ border, tocEntry, lines }: IrTextBlock): boolean {
  return border !== undefined || tocEntry !== undefined || lines.some(line => line.spans.some(span => span.noteRef !== undefined))
}

/** The share of the characters that are light; 0 without any. */
function lightShare(members: readonly IrTextBlock[]): number {
  // Counts characters and not spans, without blanks at the ends. With 30 light characters of 40
  // the share is 0.75, enough for a card; the floor of 1 in the divisor keeps blank text from
  // dividing by zero.
  const spans = members.flatMap(block => block.lines.flatMap(line => line.spans))
  const lengthOf = (list: typeof spans) => list.reduce((sum, span) => sum + span.text.trim().length, 0)
  return lengthOf(spans.filter(span => hexLuminance(span.color) >= CARD_LIGHT_TEXT_LUMA)) / Math.max(1, lengthOf(spans))
}
