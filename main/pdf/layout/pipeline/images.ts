// Passes that decide which pictures stand in the text, which beside or behind it.

import { holdsCenterOf, intersectArea, rectArea, rectHeight, rectWidth } from '../measures'
import type { IrImageBlock, IrTable, IrTableCell } from '../records'
import { classifyFloatImages, suppressTextShadowImages } from '../floats'
import type { PageWork } from './page-work'
import { floatBehind, imageBlock } from './pictures'

const MICRO_IMAGE_MAX_PT = 2.5
/** A share of a picture's area over the text of its cell. */
const CELL_OVERLAY_MIN_SHARE = 0.35

export function placePictures(work: PageWork): void {
  const { images, widthPt, heightPt } = work.extracted
  const blocks = images.filter(({ box }) => Math.max(rectWidth(box), rectHeight(box)) >= MICRO_IMAGE_MAX_PT).map(imageBlock)
  const visible = suppressTextShadowImages(blocks, work.units)
  const { floats, inline } = classifyFloatImages(visible, work.units, { x0: 0, y0: 0, x1: widthPt, y1: heightPt })
  // On slides everything has its place, and no text flows around anything.
  work.floats = work.isLandscape ? [...floats, ...inline.map(floatBehind)] : floats
  work.inlineImages = work.isLandscape ? [] : inline
}

/** Pictures in a ruled table lie behind its text, but for those that only repeat the text. */
export function keepCellPictures(work: PageWork): void {
  const { ruled } = work.tables
  const stays = (image: IrImageBlock) => !coversCellText(image, ruled)
  const isInTable = (image: IrImageBlock) => ruled.some(({ box }) => holdsCenterOf(box, image.box))
  const inline = work.inlineImages.filter(stays)
  work.floats = [...work.floats.filter(stays), ...inline.filter(isInTable).map(floatBehind)]
  work.inlineImages = inline.filter(image => !isInTable(image))
}

function coversCellText(image: IrImageBlock, tables: readonly IrTable[]): boolean {
  const cell = cellAround(image, tables)
  if (!cell) return false
  const lines = cell.blocks.flatMap(block => block.lines)
  const covered = lines.reduce((sum, line) => sum + intersectArea(image.box, line.box), 0)
  return covered >= CELL_OVERLAY_MIN_SHARE * Math.max(1, rectArea(image.box))
}

function cellAround(image: IrImageBlock, tables: readonly IrTable[]): IrTableCell | undefined {
  return tables
    .filter(({ box }) => holdsCenterOf(box, image.box))
    .flatMap(({ rows }) => rows.flat())
    .find(cell => cell.vMerge !== 'continue' && holdsCenterOf(cell.box, image.box))
}
