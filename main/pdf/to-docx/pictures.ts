// Pictures of a page: in the text, pinned to the page where they stood, or the whole page as one.

import type { FinalBlock } from '../../docx'
import { toBase64 } from '../../office-graphics/base64'
import { rectCenterX, rectHeight, rectWidth, type ImageFloat, type IrImageBlock, type IrPage, type PageRender, type Rect } from '../layout'
import type { ColumnEdges } from './indents'
import type { PageGeometry } from './page-geometry'
import { TIGHT_LINE_TWIPS } from './text-measures'
import { emu, twips } from './units'

type SavedImage = Extract<FinalBlock, { kind: 'image' }>['image']
type Size = Pick<SavedImage, 'widthPx' | 'heightPx'>
type Margins = Pick<PageGeometry, 'marginLeftPt' | 'marginTopPt'>

const PT_TO_PX = 96 / 72
/** Text has no room beside a taller one. */
const SQUARE_FLOAT_MAX_HEIGHT_RATIO = 0.6
const ALIGN_TOL_PT = 6
const ALIGN_TOL_RATIO = 0.02
/** The paragraph that holds a pinned picture takes a point of the page and no more. */
const HOLDER_SPACING = { afterTwips: 0, lineTwips: TIGHT_LINE_TWIPS, lineRule: 'exact' }

export function imageToSave(
  block: IrImageBlock,
  place: { column: ColumnEdges; spacingBeforePt: number; heightScale: number; keepNext: boolean },
): FinalBlock {
  const { column, spacingBeforePt, heightScale, keepNext } = place
  const { widthPt, heightPt } = shownSizePt(block.box, column.rightPt - column.leftPt, heightScale)
  const align = imageAlign(block.box, column)
  const indentPt = align === 'left' ? block.box.x0 - column.leftPt : 0
  const beforeTwips = spacingBeforePt > 0 ? { beforeTwips: twips(spacingBeforePt) } : {}
  return {
    kind: 'image',
    image: {
      ...fileOf(block),
      ...sizePx(widthPt, heightPt),
      align,
      ...(indentPt > ALIGN_TOL_PT && { indentLeftTwips: twips(indentPt) }),
      keepNext,
      paraSpacing: { ...beforeTwips, afterTwips: 0, lineTwips: TIGHT_LINE_TWIPS, lineRule: 'atLeast' },
    },
  }
}

/** The size of a picture in the text, which is never wider than that. */
export function shownSizePt(box: Rect, columnWidthPt: number, heightScale: number): { widthPt: number; heightPt: number } {
  const width = Math.max(1, rectWidth(box))
  const widthPt = Math.min(width, columnWidthPt) * heightScale
  return { widthPt, heightPt: (Math.max(1, rectHeight(box)) * widthPt) / width }
}

/** Pictures of one page with a higher `zOrder` cover those with a lower. */
/** With `margins` of "page" its place is counted from the edges of the paper. */
export function floatImageToSave(block: IrImageBlock, page: IrPage, margins: Margins | 'page', zOrder?: number): FinalBlock {
  const { box } = block
  return {
    kind: 'image',
    image: {
      ...fileOf(block),
      ...sizePx(Math.max(1, rectWidth(box)), Math.max(1, rectHeight(box))),
      wrap: floatWrapOf(block, page),
      posOffsetEmu: fromMargins(box.x0, page.heightPt - box.y1, margins),
      paraSpacing: HOLDER_SPACING,
      ...(zOrder !== undefined && { zOrder }),
    },
  }
}

export function floatWrapOf(block: IrImageBlock, { widthPt, heightPt, sections = [] }: IrPage): ImageFloat['wrap'] {
  const { box, float } = block
  const isRoomless = widthPt > heightPt || rectHeight(box) >= SQUARE_FLOAT_MAX_HEIGHT_RATIO * Math.max(1, heightPt)
  const column = sections.flatMap(section => section.columns).find(({ blocks }) => blocks.includes(block))
  const hasTextBeside = !column || column.blocks.some(other => other.kind !== 'image' && other.box.y0 < box.y1 && other.box.y1 > box.y0)
  // The space of a picture without text beside it was measured between the paragraphs.
  return !float || isRoomless || !hasTextBeside ? 'behind' : float.wrap
}

/** A picture of the page, beneath everything else. */
export function bgRenderToSave(render: PageRender, { widthPt, heightPt }: IrPage, margins: Margins): FinalBlock {
  const posOffsetEmu = fromMargins(0, 0, margins)
  return {
    kind: 'image',
    image: { ...fileOf(render), ...sizePx(widthPt, heightPt), wrap: 'behind', posOffsetEmu, paraSpacing: HOLDER_SPACING },
  }
}

/** From the page's corner to that of its text: there our own editor counts from. */
function fromMargins(xPt: number, yPt: number, margins: Margins | 'page'): NonNullable<SavedImage['posOffsetEmu']> {
  if (margins === 'page') return { x: emu(xPt), y: emu(yPt), relativeTo: 'page' }
  const { marginLeftPt, marginTopPt } = margins
  return { x: emu(xPt - marginLeftPt), y: emu(yPt - marginTopPt), relativeTo: 'margin' }
}

function imageAlign(box: Rect, { leftPt, rightPt }: ColumnEdges): 'left' | 'center' | 'right' {
  const tolerance = Math.max(ALIGN_TOL_PT, ALIGN_TOL_RATIO * (rightPt - leftPt))
  if (Math.abs(rectCenterX(box) - (leftPt + rightPt) / 2) <= 2 * tolerance) return 'center'
  return box.x1 >= rightPt - tolerance && box.x0 > leftPt + tolerance ? 'right' : 'left'
}

function fileOf({ data, mime }: Pick<IrImageBlock, 'data' | 'mime'>): Pick<SavedImage, 'base64' | 'mime'> {
  return { base64: toBase64(data), mime }
}

function sizePx(widthPt: number, heightPt: number): Size {
  return { widthPx: Math.max(1, Math.round(widthPt * PT_TO_PX)), heightPx: Math.max(1, Math.round(heightPt * PT_TO_PX)) }
}
