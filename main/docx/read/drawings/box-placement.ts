// Where the boxes of a paragraph stand: beside their anchor, or on the page itself.

import { EMU_PER_INCH, EMU_PER_PX, EMU_PER_TWIP } from '../../../office-graphics/geometry'
import { firstTag, intAttr, rawAttr, startTags } from '../../../office-graphics/markup'
import type { AnchorMeta, AnchorPagePos, DocTextbox, SectionSettings } from '../../model'
import { drawingAnchorMeta, isPageArea, pagePlaceOf, resolveAnchorPagePos, verticalOffset } from '../pictures/anchors'
import { emuToPx } from '../pictures/units'

export interface DrawingPlacement {
  anchor: AnchorMeta
  /** Where alignments or percentages put the drawing. */
  pagePos?: AnchorPagePos
  /** Set for a drawing that is pinned to the first page. */
  pinnedAt?: { xEmu: number; yEmu: number }
  /** The paragraph has other drawings, which must not push each other around. */
  hasSiblings: boolean
  layer?: number
  /** Where an alignment or a percentage puts it, from where the text of the page begins. */
  pageYEmu?: number
  /** Where text may stand beside the drawing. */
  textAt?: string
  /** The width of the column. */
  widthEmu?: number
}

/** `firstPage`: the paragraph stands on the first page, below other content. `siblings` are all drawings of the paragraph. */
export function placeDrawings(
  drawings: readonly string[],
  section: SectionSettings | undefined,
  firstPage: boolean | undefined,
  siblings = drawings,
): DrawingPlacement[] {
  const hasSiblings = siblings.length > 1
  const anchors = drawings.map(drawingAnchorMeta)
  const anchored = siblings.map(drawingAnchorMeta).filter(anchor => anchor.anchored)
  const isPinnable = ({ noWrap, relH, relV }: AnchorMeta): boolean => (noWrap || hasSiblings) && relV === 'page' && isPageArea(relH)
  // All or nothing: drawings of one paragraph often form one picture.
  const arePinned = firstPage && anchored.length > 0 && anchored.every(isPinnable)
  return anchors.map((anchor, index) => {
    const common = { hasSiblings, layer: intAttr(firstTag(drawings[index]!, 'wp:anchor'), 'relativeHeight') }
    if (!section || !anchor.anchored) return { ...common, anchor }
    if (arePinned) return { ...common, anchor, pinnedAt: pagePlaceOf(anchor, section) }
    const [wrap] = ['wp:wrapSquare', 'wp:wrapTight', 'wp:wrapThrough'].flatMap(name => startTags(drawings[index]!, name))
    const textAt = wrap && (rawAttr(wrap, 'wrapText') ?? 'bothSides')
    return { ...placeDrawing(anchor, section), ...common, textAt, widthEmu: columnEmu(section) }
  })
}

export function columnEmu({ pageWidth, marginLeft, marginRight }: SectionSettings): number {
  return (pageWidth - marginLeft - marginRight) * EMU_PER_TWIP
}

/** The placement of a drawing that is alone in its paragraph. */
export function placeDrawing(anchor: AnchorMeta, section: SectionSettings | undefined): DrawingPlacement {
  if (!section) return { anchor, hasSiblings: false }
  const aligned = { pagePos: resolveAnchorPagePos(anchor, section), pageYEmu: verticalOffset(anchor, section) }
  return { ...aligned, anchor: fromMargins(anchor, section), hasSiblings: false }
}

/** Adds the drawing's place to the box, whose own offsets count from the drawing. A box of an inline drawing stays in the text. */
export function applyAnchor(box: DocTextbox, placement: DrawingPlacement, isInGroup: boolean): void {
  const { anchor, pagePos, pinnedAt, hasSiblings, layer, pageYEmu } = placement
  if (!anchor.anchored) return
  if (layer !== undefined) box.layer = layer
  const aligned = pageYEmu === undefined ? undefined : pageYEmu + (box.offsetYEmu ?? 0)
  if (anchor.behind) box.behind = true
  if (pinnedAt) {
    box.offsetXEmu = (box.offsetXEmu ?? 0) + pinnedAt.xEmu
    box.offsetYEmu = (box.offsetYEmu ?? 0) + pinnedAt.yEmu
    box.floating = true
    box.pagePinned = true
    return
  }
  const addX = (emu: number): void => {
    box.offsetXEmu = (box.offsetXEmu ?? 0) + emu
    if (isPageArea(anchor.relH)) box.pageRelX = true
  }
  if (pagePos?.outsideColumn) {
    addX(pagePos.xEmu)
    box.offsetYEmu = (box.offsetYEmu ?? 0) + (pagePos.yEmu ?? anchor.offsetYEmu ?? 0)
    if (aligned !== undefined) box.pageYEmu = aligned
    box.floating = true
    return
  }
  const leavesFlow = anchor.noWrap || hasSiblings
  if (anchor.offsetXEmu !== undefined) addX(anchor.offsetXEmu)
  else if (pagePos && (anchor.topBottom || leavesFlow)) addX(pagePos.xEmu)
  if (anchor.offsetYEmu !== undefined) {
    box.offsetYEmu = (box.offsetYEmu ?? 0) + anchor.offsetYEmu
    if (isPageArea(anchor.relV) && anchor.alignV === undefined) box.pageRelV = true
  }
  if (anchor.topBottom && (anchor.relV === 'paragraph' || anchor.relV === 'line')) {
    const height = box.heightPx ?? (isInGroup ? 0 : emuToPx(anchor.extentYEmu ?? 0))
    const top = emuToPx(box.offsetYEmu ?? 0)
    if (height > 0 && top + height > 0) Object.assign(box, { bandTopPx: top, bandBottomPx: top + height })
    box.floating = true
  }
  if (leavesFlow) box.floating = true
  if (box.floating && aligned !== undefined) box.pageYEmu = aligned
  const beside = box.floating ? undefined : placeBeside(box, placement)
  if (beside) box.beside = beside
}

/** The box stands at the side that has less room. One that leaves next to none, or counts from its page, has lines of its own. */
function placeBeside({ widthPx = 0 }: DocTextbox, { anchor, pagePos, textAt, widthEmu = 0 }: DrawingPlacement): DocTextbox['beside'] {
  if (textAt === undefined || isPageArea(anchor.relV)) return undefined
  const before = pagePos?.xEmu ?? anchor.offsetXEmu ?? 0
  const after = widthEmu - before - widthPx * EMU_PER_PX
  const isRight = textAt === 'left' || (textAt !== 'right' && before > after)
  if ((isRight ? before : after) < EMU_PER_INCH) return undefined
  return { side: isRight ? 'right' : 'left', roomEmu: isRight ? after : before }
}

/** Offsets from the edge of the page as offsets from the margins, from which boxes are shown. */
function fromMargins(anchor: AnchorMeta, section: SectionSettings): AnchorMeta {
  const moved = { ...anchor }
  if (anchor.relH === 'page' && anchor.offsetXEmu !== undefined && anchor.alignH === undefined)
    moved.offsetXEmu = anchor.offsetXEmu - section.marginLeft * EMU_PER_TWIP
  if (anchor.relV === 'page' && anchor.offsetYEmu !== undefined && anchor.alignV === undefined)
    moved.offsetYEmu = anchor.offsetYEmu - section.marginTop * EMU_PER_TWIP
  return moved
}
