// Where the boxes of a paragraph stand: beside their anchor, or on the page itself.

import { EMU_PER_TWIP } from '../../../office-graphics/geometry'
import type { AnchorMeta, AnchorPagePos, DocTextbox, SectionSettings } from '../../model'
import { drawingAnchorMeta, isPageArea, pagePlaceOf, resolveAnchorPagePos } from '../pictures/anchors'
import { emuToPx } from '../pictures/units'

export interface DrawingPlacement {
  anchor: AnchorMeta
  /** Where alignments or percentages put the drawing. */
  pagePos?: AnchorPagePos
  /** Set for a drawing that is pinned to the first page. */
  pinnedAt?: { xEmu: number; yEmu: number }
  /** The paragraph has other drawings, which must not push each other around. */
  hasSiblings: boolean
}

/** `firstPage`: the paragraph stands on the first page, below other content. */
export function placeDrawings(
  drawings: readonly string[],
  section: SectionSettings | undefined,
  firstPage: boolean | undefined,
): DrawingPlacement[] {
  const hasSiblings = drawings.length > 1
  const anchors = drawings.map(drawingAnchorMeta)
  const anchored = anchors.filter(anchor => anchor.anchored)
  const isPinnable = ({ noWrap, relH, relV }: AnchorMeta): boolean => (noWrap || hasSiblings) && relV === 'page' && isPageArea(relH)
  // All or nothing: drawings of one paragraph often form one picture.
  const arePinned = firstPage && anchored.length > 0 && anchored.every(isPinnable)
  return anchors.map(anchor => {
    if (!section || !anchor.anchored) return { anchor, hasSiblings }
    if (arePinned) return { anchor, hasSiblings, pinnedAt: pagePlaceOf(anchor, section) }
    return { anchor: fromMargins(anchor, section), hasSiblings, pagePos: resolveAnchorPagePos(anchor, section) }
  })
}

/** Adds the drawing's place to the box, whose own offsets count from the drawing. A box of an inline drawing stays in the text. */
export function applyAnchor(box: DocTextbox, { anchor, pagePos, pinnedAt, hasSiblings }: DrawingPlacement, isInGroup: boolean): void {
  if (!anchor.anchored) return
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
