// Large text that is drawn over the page's own, such as word art and "DRAFT" across a letter. Read together, both would be torn apart.

import { median, rectCenterX, rectHeight, rectUnionAll, type Rect } from '../measures'
import type { ExtractedChar, RawLine, ShapeStroke } from '../records'
import { groupStrokes } from '../ruled-tables'
import { analyzeChars, groupIntoBlocks, groupIntoLines } from '../text'
import { centered } from './characters'
import type { PageWork } from './page-work'
import { solidPanelImage } from './pictures'

/** Against most of the page's text. */
const LARGE_RATIO = 1.6
/** A share of a line's height, and of its own font size in width. */
const OVERLAP_RATIO = 0.5
const OVERLAP_EMS = 1
const SAME_TEXT_EMS = 1.2

export function takeOverlaidText(work: PageWork): void {
  const { chars, extracted } = work
  const bodySize = median(chars.filter(isVisible).map(char => char.fontSize))
  const isLarge = (char: ExtractedChar): boolean => char.fontSize >= LARGE_RATIO * bodySize
  if (extracted.cellData || !chars.some(isLarge)) return
  const large = groupIntoLines(chars.filter(isLarge)).filter(line => line.chars.some(isVisible))
  const small = groupIntoLines(chars.filter(char => !isLarge(char))).filter(line => line.chars.some(isVisible))
  const over = large.filter(line => small.some(other => liesOver(line, other)))
  if (over.length === 0) return
  // The other lines of the same text go with it.
  for (const line of over) over.push(...large.filter(other => !over.includes(other) && isNextLine(line, other)))
  const taken = new Set(over.flatMap(line => line.chars))
  work.chars = chars.filter(char => !taken.has(char))
  const blocks = groupIntoBlocks(analyzeChars(chars.filter(char => taken.has(char))))
  const middle = median(over.map(line => rectCenterX(line.box)))
  work.textsApart.push(...centered(blocks, middle).map(block => ({ ...block, isOverlaid: true as const })))
  takeLines(work, over, small)
}

function isVisible({ isGenerated, code }: ExtractedChar): boolean {
  return !isGenerated && code > 32
}

function sizeOf({ chars }: RawLine): number {
  return Math.max(...chars.map(char => char.fontSize))
}

function sharedSides(a: Rect, b: Rect): [width: number, height: number] {
  return [Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0), Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0)]
}

function liesOver(line: RawLine, other: RawLine): boolean {
  return line.chars.filter(isVisible).some(char => {
    const [width, height] = sharedSides(char.box, other.box)
    return height >= OVERLAP_RATIO * rectHeight(other.box) && width >= Math.min(OVERLAP_EMS * sizeOf(other), char.box.x1 - char.box.x0)
  })
}

function isNextLine(line: RawLine, other: RawLine): boolean {
  const em = sizeOf(line)
  const [width, height] = sharedSides(line.box, other.box)
  return Math.abs(sizeOf(other) - em) <= 0.1 * em && width > 0 && height >= -SAME_TEXT_EMS * em
}

/** A table that runs through the words below it is drawn with the text above them. */
function takeLines(work: PageWork, over: readonly RawLine[], small: readonly RawLine[]): void {
  const { page, shapes, extracted } = work
  const lines = groupStrokes(shapes.strokes).filter(group => {
    const box = rectUnionAll(group.map(stroke => stroke.box))
    const isCrossed = ({ box: { x0, x1, y0, y1 } }: RawLine): boolean =>
      y0 >= box.y0 && y1 <= box.y1 && [box.x0, box.x1].some(x => x > x0 + 1 && x < x1 - 1)
    return over.some(line => Math.min(...sharedSides(line.box, box)) > 0) && small.some(isCrossed)
  })
  const taken = new Set<ShapeStroke>(lines.flat())
  if (taken.size === 0) return
  shapes.strokes = shapes.strokes.filter(stroke => !taken.has(stroke))
  if (extracted.isSlide) page.rules = [...(page.rules ?? []), ...taken]
  else page.bgPanels = [...(page.bgPanels ?? []), ...Array.from(taken, ({ box, color }) => solidPanelImage(box, color))]
}
