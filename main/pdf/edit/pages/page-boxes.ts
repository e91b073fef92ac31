// What of a page is shown: cropped, on paper of another size, or cut into tiles.

import { PDFDict, PDFName, PDFRawStream, clip, endPath, popGraphicsState, pushGraphicsState, rectangle, type PDFPage } from '@pdfme/pdf-lib'
import type { Pdfium } from '../../pdfium'
import { angleOf, readNumbers } from '../annotations'
import { addBookmarks } from './bookmarks'
import { gridOf } from './grid'
import { openDocument } from '../open-document'
import { writeDocument } from '../write-document'
import { PageError, newPdf, type Counter } from './move-between-files'
import { PageSource } from './page-source'

const [PATTERN, MATRIX] = [PDFName.of('Pattern'), PDFName.of('Matrix')]
/** Where paper is cut, which must lie on it. */
const PRINTERS_BOXES = ['BleedBox', 'TrimBox', 'ArtBox'].map(name => PDFName.of(name))

/** Left, top, right and bottom as parts of the page as it is shown, from 0 to 1. */
export type PagePart = readonly [left: number, top: number, right: number, bottom: number]

/**
 * In the units of the page's own space, with x and y at the lower left corner, however the page is
 * turned.
 */
interface PageBox {
  x: number
  y: number
  width: number
  height: number
}

export async function cropPages(
  pdfium: Pdfium,
  bytes: Uint8Array,
  indices: readonly number[],
  [l, t, r, b]: PagePart,
): Promise<Uint8Array> {
  // Keeps a side on the page, and the right and bottom sides no further left or up than their
  // opposites. A left of 0.5 with a right of 0.2 gives 0.5 for both, which is the empty crop
  // refused below.
  const inside = (value: number, least = 0): number => Math.min(1, Math.max(least, value))
  const [left, top] = [inside(l), inside(t)]
  const part: PagePart = [left, top, inside(r, left), inside(b, top)]
  if (part[2] === left || part[3] === top) throw new PageError('empty-crop', 'cropPages: empty crop rect')
  const doc = await openDocument(pdfium, bytes)
  for (const index of indices) {
    const page = doc.getPages()[index]
    if (!page) continue
    // The part is measured on the crop box that the page has now, so each index should be given
    // once.
    const { x, y, width, height } = boxOfPart(page, part)
    page.setCropBox(x, y, width, height)
  }
  return writeDocument(doc)
}

/** The content is scaled and stands in the middle of the new paper. Sizes are those of the page as it is shown. */
export async function setPageSize(pdfium: Pdfium, bytes: Uint8Array, shownWidth: number, shownHeight: number): Promise<Uint8Array> {
  const doc = await openDocument(pdfium, bytes)
  for (const page of doc.getPages()) {
    // The page's boxes are written as if it were not turned. For a page turned by 90 that shall
    // show 400 by 300, they are 300 by 400.
    const [width, height] = isOnSide(page) ? [shownHeight, shownWidth] : [shownWidth, shownHeight]
    const box = shownBox(page)
    if (box.width === width && box.height === height) continue
    // The smaller factor lets everything fit. A box of 600 by 400 on paper of 1200 by 1600 could
    // grow by 2 or by 4, and grows by 2.
    const scale = Math.min(width / box.width, height / box.height)
    scalePatterns(page, scale)
    page.scaleContent(scale, scale)
    page.scaleAnnotations(scale, scale)
    // Wrapped around content that is already scaled, so the box is scaled here too. Put on before
    // scaleContent, it would be scaled twice.
    clipTo(page, [box.x * scale, box.y * scale, box.width * scale, box.height * scale])
    // The content stays where scaling left it, and the paper is laid around it. If 400 of height
    // become 800 on paper of 1600, the bottom edge moves down by 400.
    const place = [
      box.x * scale - (width - box.width * scale) / 2,
      box.y * scale - (height - box.height * scale) / 2,
      width,
      height,
    ] as const
    page.setMediaBox(...place)
    page.setCropBox(...place)
    for (const name of PRINTERS_BOXES) page.node.delete(name)
  }
  return writeDocument(doc)
}

/**
 * Only what lies in both boxes is shown. If they don't overlap, the whole media box counts.
 */
function shownBox(page: PDFPage): PageBox {
  const [crop, media] = [page.getCropBox(), page.getMediaBox()]
  const [x, y] = [Math.max(crop.x, media.x), Math.max(crop.y, media.y)]
  const right = Math.min(crop.x + crop.width, media.x + media.width)
  const top = Math.min(crop.y + crop.height, media.y + media.height)
  return right > x && top > y ? { x, y, width: right - x, height: top - y } : media
}

/** Patterns lie on the paper, and not on what is drawn with them. Other pages may share them, in another size. */
function scalePatterns({ node, doc: { context } }: PDFPage, scale: number): void {
  const resources = node.Resources()
  const patterns = resources?.lookup(PATTERN)
  if (!(patterns instanceof PDFDict)) return
  const scaled = context.obj({})
  for (const name of patterns.keys()) {
    const pattern = patterns.lookup(name)
    if (!(pattern instanceof PDFDict || pattern instanceof PDFRawStream)) continue
    // A copy, since scaling a shared pattern in place would scale it again with the next page that
    // uses it.
    const copy = pattern.clone(context)
    const looks = copy instanceof PDFDict ? copy : copy.dict
    const matrix = readNumbers(looks.lookup(MATRIX))
    // All six numbers are scaled, so the pattern's offset grows with its cells. Without a matrix
    // it starts from the one that changes nothing.
    looks.set(MATRIX, context.obj((matrix.length === 6 ? matrix : [1, 0, 0, 1, 0, 0]).map(part => part * scale)))
    scaled.set(name, context.register(copy))
  }
  // The resources may be inherited or shared too, so the page gets its own before its patterns are
  // swapped.
  const own = resources!.clone(context)
  own.set(PATTERN, scaled)
  node.set(PDFName.of('Resources'), own)
}

/** What was cropped away must not come back in the margins. */
function clipTo({ node, doc: { context } }: PDFPage, box: readonly [x: number, y: number, width: number, height: number]): void {
  const start = context.contentStream([pushGraphicsState(), rectangle(...box), clip(), endPath()])
  node.wrapContentStreams(context.register(start), context.register(context.contentStream([popGraphicsState()])))
}

/** Each page becomes 2, 4 or 9, in the order in which the whole page is read. */
export async function splitIntoTiles(pdfium: Pdfium, bytes: Uint8Array, perPage: number, onPage?: Counter): Promise<Uint8Array> {
  const { columns, rows } = gridOf(perPage)
  const source = await openDocument(pdfium, bytes)
  const tiles = await newPdf()
  const count = columns * rows
  // Each page is asked for once per tile, and comes back as that many page objects, each with
  // boxes of its own.
  const { pages, bookmarks } = new PageSource(source).copyTo(
    tiles,
    source.getPageIndices().flatMap(index => Array<number>(count).fill(index)),
  )
  for (const [place, tile] of pages.entries()) {
    const at = place % count
    if (at === 0) onPage?.(place / count, source.getPageCount())
    // With two columns, the third tile (at 2) gets column 0 and row 1, counted from the top.
    const [column, row] = [at % columns, Math.floor(at / columns)]
    const { x, y, width, height } = boxOfPart(tile, [column / columns, row / rows, (column + 1) / columns, (row + 1) / rows])
    tile.setMediaBox(x, y, width, height)
    tile.setCropBox(x, y, width, height)
    tiles.addPage(tile)
  }
  addBookmarks(tiles, bookmarks)
  onPage?.(0, 0)
  return writeDocument(tiles)
}

function isOnSide(page: PDFPage): boolean {
  return page.getRotation().angle % 180 !== 0
}

/** In the page's own space. */
function boxOfPart(page: PDFPage, [l, t, r, b]: PagePart): PageBox {
  const box = page.getCropBox()
  const part = (x: number, y: number, width: number, height: number): PageBox => ({
    x: box.x + x * box.width,
    y: box.y + y * box.height,
    width: width * box.width,
    height: height * box.height,
  })
  // Shown positions count from the top, the page's own from the bottom. On a page turned by 90,
  // the left half as shown is the lower half of its own space.
  switch (angleOf(page)) {
    case 90:
      return part(t, l, b - t, r - l)
    case 180:
      return part(1 - r, t, r - l, b - t)
    case 270:
      return part(1 - b, 1 - r, b - t, r - l)
    default:
      return part(l, 1 - b, r - l, b - t)
  }
}
