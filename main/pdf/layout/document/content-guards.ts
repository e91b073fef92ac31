// A page whose content got lost on the way is better given as a picture.

import { coverageRatio, rectAround, type Rect } from '../measures'
import { pageCharCount } from '../page-kinds'
import type { DegradedReason, ExtractedPage, IrPage } from '../records'
import { hexRgb } from '../../../office-graphics/colors'

const PAGE_CONFIDENCE_MIN = 0.5
const CONTENT_GUARD_MIN_CHARS = 10
/** Cells with so much text are worth more than a picture of them. */
const CELL_DATA_KEEP_MIN_CHARS = 40
/** A share of the page under what it draws, and of that under what is left. */
const GRAPHICS_GUARD_MIN_AUTHORED = 0.3
const GRAPHICS_GUARD_EMIT_SHARE = 0.35
const GUARD_WHITE_MIN = 242
const OPAQUE_MIN_ALPHA = 128

/** Nothing when the page is as it should be. */
export function degradedReasonOf(extracted: ExtractedPage, page: IrPage): DegradedReason | undefined {
  const chars = pageCharCount(page)
  const isRead = page.ocrRecovered === true || (extracted.cellData === true && chars >= CELL_DATA_KEEP_MIN_CHARS)
  if (!isRead && (page.confidence ?? 1) < PAGE_CONFIDENCE_MIN) return 'low-confidence'
  if (extracted.textLost || (chars === 0 && extracted.chars.filter(isPrinted).length >= CONTENT_GUARD_MIN_CHARS)) return 'content-lost'
  const hasGraphics = extracted.images.length > 0 || extracted.paths.some(path => path.filled)
  if (isRead || extracted.ocrTextRecovered || !hasGraphics) return undefined
  const { widthPt, heightPt } = page
  const authored = coverageRatio(authoredInkBoxes(extracted), widthPt, heightPt)
  if (authored < GRAPHICS_GUARD_MIN_AUTHORED) return undefined
  return coverageRatio(emittedInkBoxes(page), widthPt, heightPt) < GRAPHICS_GUARD_EMIT_SHARE * authored ? 'graphics-lost' : undefined
}

function isPrinted({ isGenerated, invisible, text }: ExtractedPage['chars'][number]): boolean {
  return !isGenerated && !invisible && text.trim() !== ''
}

/** What the page draws. */
function authoredInkBoxes({ chars, images, paths }: ExtractedPage): Rect[] {
  const areas = paths
    .filter(path => path.filled && path.fillAlpha >= OPAQUE_MIN_ALPHA && !isNearWhiteHex(path.fillColor))
    .flatMap(path => path.subpaths.filter(({ points }) => points.length >= 3).map(({ points }) => rectAround(points)!))
  return [...chars.filter(isPrinted).map(char => char.box), ...images.map(image => image.box), ...areas]
}

function isNearWhiteHex(color: string): boolean {
  return hexRgb(color)?.every(channel => channel >= GUARD_WHITE_MIN) ?? false
}

/** What the analysis kept of it. */
function emittedInkBoxes({ blocks, bgPanels = [], decorImages = [] }: IrPage): Rect[] {
  return [...blocks, ...bgPanels, ...decorImages].map(block => block.box)
}
