// Some programs cut a picture into strips or tiles. Here it is one again.

import { topObjects, type Pdfium } from '../../pdfium'
import { pngOf } from '../../png'
import { rectArea, rectHeight, rectUnionAll, rectWidth, touchingGroups, type Rect } from '../measures'
import type { ExtractedImage } from '../records'
import { naturalSize, type PlacedImage } from './read-image'
import { keepObjects, renderPixels, withPageCopy } from './renders'

const TILES_MIN = 4
const TILE_GAP_PT = 0.5
/** A share of the box around them: tiles fill it and do not overlap. */
const TILES_FILL_TOL = 0.1

/** Either a picture alone or the tiles of one. */
export function groupTiles(images: readonly PlacedImage[]): PlacedImage[][] {
  return touchingGroups(images, TILE_GAP_PT).flatMap(group => (isTiled(group) ? [group] : group.map(image => [image])))
}

export function boxOfTiles(tiles: readonly PlacedImage[]): Rect {
  return rectUnionAll(tiles.map(tile => tile.box))
}

function isTiled(group: readonly PlacedImage[]): boolean {
  const filled = group.reduce((sum, { box }) => sum + rectArea(box), 0) / rectArea(boxOfTiles(group))
  return group.length >= TILES_MIN && Math.abs(filled - 1) <= TILES_FILL_TOL
}

/** Nothing for tiles within forms, whose other content would be drawn as well. */
export function drawTiles(
  pdfium: Pdfium,
  doc: number,
  page: number,
  pageIndex: number,
  tiles: readonly PlacedImage[],
): ExtractedImage | undefined {
  const objects = topObjects(pdfium, page)
  if (!tiles.every(({ object, z }) => objects[z] === object)) return undefined
  const box = boxOfTiles(tiles)
  const places = new Set(tiles.map(({ z }) => z))
  const pixels = withPageCopy(pdfium, doc, pageIndex, copy => {
    keepObjects(pdfium, copy, index => places.has(index))
    return renderPixels(pdfium, copy, box, Math.max(...tiles.map(tile => pixelsPerPoint(pdfium, tile))), { isTransparent: true })
  })
  return pixels && { ...pngOf(pixels), box, z: Math.min(...places) }
}

function pixelsPerPoint(pdfium: Pdfium, { object, wholeBox }: PlacedImage): number {
  const { width, height } = naturalSize(pdfium, object) ?? { width: 1, height: 1 }
  return Math.sqrt((width * height) / (rectWidth(wholeBox) * rectHeight(wholeBox)))
}
