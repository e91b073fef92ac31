// Frames and areas that are left once tables and texts have theirs. On a slide they stay what they are.

import { holdsCenterOf, overlapRatio, rectArea, rectHeight, rectWidth, type Rect } from '../measures'
import { isNearWhite, takeOut } from '../backgrounds'
import type { IrTextBlock, PageFrame, ShapeFill } from '../records'
import { takeFrames } from '../ruled-tables'
import { flattenSections } from './arrangement'
import { allTables, type PageWork } from './page-work'
import { framePicture, solidPanelImage } from './pictures'

/** A share of both sides of the page. */
const PAGE_FRAME_RATIO = 0.8
/** From the frame to its text, as far as a program puts a border. */
const MOST_SPACE_PT = 31
/** Frames of a page. Nobody wants the pieces of one with more: it is a form or a plan. */
const MOST_FRAMES = 12
const MIN_AREA_PT2 = 300
const MIN_SIDE_PT = 4

export function drawFrames(work: PageWork): void {
  const { page, extracted, shapes, sections } = work
  if (extracted.isSlide || extracted.cellData || page.isDenseForm) return
  const tables = allTables(work).map(table => table.box)
  const isFree = (box: Rect): boolean => !tables.some(table => holdsCenterOf(table, box) || holdsCenterOf(box, table))
  drawAreas(work, isFree)
  const frames = takeFrames(shapes.strokes, isFree)
  if (frames.length > MOST_FRAMES) return
  const texts = flattenSections(sections).filter(block => block.kind === 'text')
  for (const frame of frames) {
    const { box } = frame
    const isOfPage = rectWidth(box) >= PAGE_FRAME_RATIO * extracted.widthPt && rectHeight(box) >= PAGE_FRAME_RATIO * extracted.heightPt
    const inside = texts.filter(text => holdsCenterOf(box, text.box))
    if (isOfPage) page.frame = frame
    else if (inside.length === 1 && fits(inside[0]!, frame)) {
      inside[0]!.border = { side: 'around', frame: box, color: frame.color, widthPt: frame.widthPt, spacePt: 0 }
    } else addPanel(work, framePicture(frame, topOf(work)))
  }
}

/** A frame that grows with its text. */
function fits({ box, border, lines, list, tocEntry }: IrTextBlock, { box: frame }: PageFrame): boolean {
  const spaces = [box.x0 - frame.x0, frame.y1 - box.y1, box.y0 - frame.y0]
  return (
    !border && !list && !tocEntry && lines.length > 0 && spaces.every(space => space >= 0 && space <= MOST_SPACE_PT) && box.x1 <= frame.x1
  )
}

/** Bars of colour, and white cards on a coloured ground. What lies behind words only is their highlight. */
function drawAreas(work: PageWork, isFree: (box: Rect) => boolean): void {
  const { page, shapes, extracted } = work
  const grounds = [...(page.bgPanels ?? []), ...(page.decorImages ?? [])]
  const isArea = ({ box, color, z = 0 }: ShapeFill): boolean => {
    if (rectArea(box) < MIN_AREA_PT2 || Math.min(rectWidth(box), rectHeight(box)) < MIN_SIDE_PT || !isFree(box)) return false
    const isOnColour = grounds.some(ground => (ground.z ?? 0) < z && overlapRatio(box, ground.box) > 0)
    return isOnColour || (!isNearWhite(color) && !extracted.chars.some(char => char.code > 32 && holdsCenterOf(box, char.box)))
  }
  if (shapes.fills.filter(isArea).length > MOST_FRAMES) return
  for (const { box, color, alpha, z } of takeOut(shapes.fills, isArea)) addPanel(work, solidPanelImage(box, color, alpha, z))
}

function addPanel({ page }: PageWork, picture: ReturnType<typeof solidPanelImage>): void {
  page.bgPanels = [...(page.bgPanels ?? []), picture]
}

/** Above all areas. */
function topOf({ page }: PageWork): number {
  return 1 + Math.max(0, ...[...(page.bgPanels ?? []), ...(page.decorImages ?? [])].map(({ z = 0 }) => z))
}
