// One page of an open document as the analysis wants it: characters, pictures and drawings on the page as it is shown.

import { FPDF_PAGEOBJ_IMAGE, FPDF_PAGEOBJ_PATH, objectBounds, topObjects } from '../../pdfium'
import { holdsCenterOf, intersectArea, isSlantOf, mapRect, overlapRatio, rectArea, rectAround, type Rect } from '../measures'
import type { ExtractedChar, ExtractedImage, ExtractedPage, ExtractedPath, PageRender } from '../records'
import { turnChars, type PageTurn } from '../text'
import { detectVectorRegions } from '../vector-art'
import { detectBackgroundStack, renderPageBackground } from './background-stack'
import { takeDrawings } from './drawings'
import { placeCheckbox, placeValue, readFields } from './form-fields'
import { markInklessChars } from './inkless'
import { holdsMoreObjects, paintedObjects } from './page-objects'
import type { OpenPage } from './open-pages'
import { takeOutlines } from './outlines'
import { findPatternFills } from './pattern-fills'
import { quarterTurns, turnImages, turnPaths } from './page-space'
import { BAD_UNICODE_MIN_CHARS, assessQuality, hasOwnText, hasRealText, isControlCode, isTextChar, recoverOcrOverlay } from './quality'
import { readTextLayer } from './read-chars'
import { drawImage, placeImage, type PlacedImage } from './read-image'
import { readPath } from './read-path'
import { renderPagePng, renderRegionPng } from './renders'
import { drawShadings, placeShadings, type PlacedShading } from './shadings'
import { boxOfTiles, drawTiles, groupTiles } from './tiles'

/** A share of the page, under one picture. */
const COVERING_IMAGE_SHARE = 0.8
/** A searchable scan with this many covering pictures is mostly graphics. */
const OCR_GRAPHICS_MIN_TILES = 3
const TEXT_LOST_MIN_CHARS = 10
const PAGE_CLIP_TOL_PT = 0.01
const QUARTER_TURN_RATIO = 0.9
const MOST_TURNED_CHARS = 100
/** A share of a picture, under a region that is drawn anyway. */
const REGION_IMAGE_COVER = 0.8

/** Some five times as many as the fullest pages have. With more of them a page takes minutes and gigabytes, and holds nothing to edit. */
const MOST_LETTERS = 50_000
const MOST_OBJECTS = 150_000

export interface ExtractOptions {
  /** Pixels per point of whole pages and of vector art. */
  renderScale?: number
  /** The page is read for the cells of a workbook, which hold no drawings and no turned text. */
  cellData?: boolean
  /** Everything keeps its place, so drawings that no document can hold are given as pictures. */
  isSlide?: boolean
}

/** The text near a page's upper and lower edge, for what can be told from many pages only. Text that lies under a picture is among it. */
export function readEdgeText(open: OpenPage, depthPt: number): Pick<ExtractedPage, 'heightPt' | 'chars' | 'degraded'> {
  const { whole, toDisplay } = open
  if (isCrowded(open)) return { heightPt: whole.y1, chars: [], degraded: true }
  const { b, d, f } = toDisplay.matrix
  const { chars } = readTextLayer(open, (x, y) => Math.abs(b * x + d * y + f - whole.y1 / 2) >= whole.y1 / 2 - depthPt)
  turnChars(toDisplay, chars)
  return { heightPt: whole.y1, chars, degraded: assessQuality(chars, [], whole).degraded }
}

export function extractPage(open: OpenPage, options: ExtractOptions = {}): ExtractedPage {
  const { renderScale, cellData = false, isSlide = false } = options
  if (isCrowded(open)) return crowdedPage(open, renderScale)
  const text = readText(open)
  // Cells have no gradients.
  const patterns = cellData ? new Set<number>() : findPatternFills(open.pdfium, open.page)
  const ground = findGround(open, text, patterns)
  const { whole, chars, images, paths, quality, rotatedDropped = 0 } = readContent(open, text, { ground, patterns }, options)
  const result: ExtractedPage = {
    index: open.index,
    widthPt: whole.x1,
    heightPt: whole.y1,
    chars,
    images: [],
    paths,
    ...quality,
    vectorRegions: [],
    ...(text.isRevivedScan && { ocrTextRecovered: true }),
    ...(text.isGraphicsScan && { ocrImageKept: true }),
    ...(rotatedDropped > 0 && { rotatedDropped }),
    ...(cellData && { cellData }),
    ...(isSlide && { isSlide }),
    monoFamilies: new Set([...open.fontKinds].flatMap(([family, kind]) => (kind === 'mono' ? family : []))),
    fieldCount: text.fieldCount,
  }
  // A page that is given as a picture needs nothing else, and what a scan holds would fill the memory.
  if (quality.scanned || quality.degraded) {
    const render = renderPagePng(open.pdfium, open.page, renderScale)
    return { ...result, paths: [], ...(render && { render }) }
  }
  // PDFium marks the hyphen at the end of a line by a control code.
  result.chars = chars.filter(char => char.isGenerated || char.isHyphen || !isControlCode(char.code))
  addPictures(open, result, images, { ground, patterns, renderScale })
  const hadText = text.chars.filter(isVisibleText).length >= TEXT_LOST_MIN_CHARS
  if (hadText && !result.chars.some(isVisibleText) && result.vectorRegions.length === 0 && !result.bgRender) result.textLost = true
  return result
}

function isCrowded({ pdfium, page, textPage }: OpenPage): boolean {
  const hasMoreLetters = textPage !== 0 && pdfium.FPDFText_CountChars(textPage) > MOST_LETTERS
  return hasMoreLetters || holdsMoreObjects(pdfium, page, MOST_OBJECTS)
}

function crowdedPage({ pdfium, page, index, whole }: OpenPage, renderScale?: number): ExtractedPage {
  const render = renderPagePng(pdfium, page, renderScale)
  const nothing = { chars: [], images: [], paths: [], vectorRegions: [], badUnicodeRatio: 0 }
  const size = { widthPt: whole.x1, heightPt: whole.y1 }
  return { index, ...size, ...nothing, scanned: false, degraded: true, degradedReason: 'crowded', ...(render && { render }) }
}

interface PageText {
  chars: ExtractedChar[]
  textObjects: number[]
  fieldCount: number
  /** The page's hidden text was made visible. */
  isRevivedScan: boolean
  /** The scan shows more than text, so it stays a picture. */
  isGraphicsScan: boolean
  isStampedScan: boolean
}

function readText(open: OpenPage): PageText {
  const { pdfium, doc, page, toDisplay } = open
  const { chars, textObjects } = readTextLayer(open)
  turnChars(toDisplay, chars)
  const covering = coveringImages(open)
  if (covering === 0) markInklessChars(pdfium, page, chars)
  const { count: fieldCount, marks, texts } = readFields(pdfium, doc, page)
  turnChars({ ...toDisplay, angle: 0 }, [...marks, ...texts.flat()])
  for (const value of texts) placeValue(chars, value)
  for (const mark of marks) placeCheckbox(chars, mark)
  const isRevivedScan = recoverOcrOverlay(chars, () => covering)
  return {
    chars,
    textObjects,
    fieldCount,
    isRevivedScan,
    isGraphicsScan: isRevivedScan && covering >= OCR_GRAPHICS_MIN_TILES,
    isStampedScan: covering > 0 && !hasOwnText(chars, open.whole),
  }
}

/** How many of the page's own pictures cover nearly all of it; one for a scan in strips. */
function coveringImages({ pdfium, page, whole, toDisplay }: OpenPage): number {
  const boxes = topObjects(pdfium, page).flatMap(object => {
    const bounds = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_IMAGE && objectBounds(pdfium, object)
    return bounds ? mapRect(toDisplay.matrix, bounds) : []
  })
  const shared = boxes.reduce((sum, box) => sum + intersectArea(box, whole), 0)
  return boxes.filter(box => covers(box, whole)).length || (shared >= COVERING_IMAGE_SHARE * rectArea(whole) ? 1 : 0)
}

function covers(box: Rect, whole: Rect): boolean {
  return intersectArea(box, whole) >= COVERING_IMAGE_SHARE * rectArea(whole)
}

/** What lies behind the page's content. */
interface Ground {
  /** How many of the page's first objects it takes. */
  stackCount: number
  hides(char: ExtractedChar): boolean
  render(): PageRender | undefined
}

const NO_GROUND: Ground = { stackCount: 0, hides: () => false, render: () => undefined }

function findGround(open: OpenPage, text: PageText, patterns: ReadonlySet<number>): Ground {
  const { pdfium, doc, index } = open
  // What lies under the text of a searchable scan is the same text.
  if (text.isRevivedScan || text.isGraphicsScan || text.isStampedScan || !hasRealText(text.chars)) return NO_GROUND
  const stack = detectBackgroundStack(open, patterns)
  if (!stack.isPainted) return NO_GROUND
  const draw = () => renderPageBackground(pdfium, doc, index, stack.count)
  const probe = stack.isSuspectOnly ? draw() : undefined
  if (stack.isSuspectOnly && !probe) return NO_GROUND
  return {
    stackCount: stack.count,
    hides: ({ textObjId }) => textObjId !== undefined && stack.textObjects.has(text.textObjects[textObjId]!),
    render: () => probe ?? draw(),
  }
}

/** What lies on the page, in its own place. */
interface Content {
  whole: Rect
  chars: ExtractedChar[]
  images: PlacedImage[]
  paths: ExtractedPath[]
  quality: ReturnType<typeof assessQuality>
  /** How many characters were left out, because they run in other directions than the rest. */
  rotatedDropped?: number
}

/** What has been told already, and is no part of the content. */
interface Behind {
  ground: Ground
  patterns: ReadonlySet<number>
}

function readContent(open: OpenPage, text: PageText, { ground, patterns }: Behind, options: ExtractOptions): Content {
  const { whole } = open
  const drawn = readDrawings(open, ground.stackCount, patterns, options.isSlide === true)
  const { isRevivedScan, isGraphicsScan } = text
  const own = isRevivedScan ? groupTiles(drawn.images).flatMap(tiles => (covers(boxOfTiles(tiles), whole) ? [] : tiles)) : drawn.images
  const chars = text.chars.filter(char => !ground.hides(char) && reachesPage(char.box, whole))
  const images = own.filter(image => reachesPage(image.box, whole))
  const paths = drawn.paths.filter(({ subpaths }) => subpaths.some(({ points }) => reachesPage(rectAround(points)!, whole)))
  if (options.cellData) uprightText(chars)
  const quality = assessQuality(chars, groupTiles(images).map(boxOfTiles), whole)
  return settleTurned({ whole, chars, images, paths, quality: isGraphicsScan ? { ...quality, scanned: true } : quality }, options)
}

/** A page whose text runs up or down would be a picture. The cells of a workbook get it upright, and lose what is turned otherwise. */
function settleTurned(content: Content, { cellData, isSlide }: ExtractOptions): Content {
  const { whole, chars, images, paths, quality } = content
  if (quality.degradedReason !== 'vertical-text') return content
  const { scanned, badUnicodeRatio } = quality
  // Some turned texts keep their places on a slide like others; a table of them is better a picture.
  if (isSlide && chars.filter(isTurned).length <= MOST_TURNED_CHARS)
    return { ...content, quality: { scanned: false, degraded: false, badUnicodeRatio } }
  if (!cellData) return content
  const turn = turnOfText(chars, whole)
  if (turn) {
    turnChars(turn, chars)
    turnImages(turn, images)
    turnPaths(turn, paths)
  }
  const upright = chars.filter(char => char.isGenerated || isSlantOf(char.angle, 0))
  return {
    whole: turn ? { x0: 0, y0: 0, x1: whole.y1, y1: whole.x1 } : whole,
    chars: upright,
    images,
    paths,
    quality: { scanned, degraded: false, badUnicodeRatio },
    rotatedDropped: chars.length - upright.length,
  }
}

function readDrawings(
  { pdfium, page, toDisplay }: OpenPage,
  skipped: number,
  patterns: ReadonlySet<number>,
  isSlide: boolean,
): { images: PlacedImage[]; paths: ExtractedPath[] } {
  const images: PlacedImage[] = []
  const paths: ExtractedPath[] = []
  for (const object of paintedObjects(pdfium, page, skipped)) {
    if (patterns.has(object.handle)) continue
    const path = object.type === FPDF_PAGEOBJ_PATH ? readPath(pdfium, object, { isSlide }) : undefined
    const image = object.type === FPDF_PAGEOBJ_IMAGE ? placeImage(pdfium, object) : undefined
    if (path) paths.push(path)
    if (image) images.push(image)
  }
  turnImages(toDisplay, images)
  turnPaths(toDisplay, paths)
  return { images, paths }
}

function reachesPage({ x0, y0, x1, y1 }: Rect, { x1: width, y1: height }: Rect): boolean {
  return x1 > -PAGE_CLIP_TOL_PT && x0 < width + PAGE_CLIP_TOL_PT && y1 > -PAGE_CLIP_TOL_PT && y0 < height + PAGE_CLIP_TOL_PT
}

function isVisibleText(char: ExtractedChar): boolean {
  return isTextChar(char) && !char.invisible
}

function isTurned(char: ExtractedChar): boolean {
  return isTextChar(char) && !isSlantOf(char.angle, 0)
}

/** Most text of some workbooks' pages stands on its head. */
function uprightText(chars: readonly ExtractedChar[]): void {
  const text = chars.filter(isTextChar)
  const isTurned = text.length >= BAD_UNICODE_MIN_CHARS && text.filter(char => isSlantOf(char.angle, Math.PI)).length > text.length / 2
  if (isTurned) turnChars({ matrix: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, angle: -Math.PI }, chars)
}

/** Makes the text upright when nearly all of it runs up or down the page. */
function turnOfText(chars: readonly ExtractedChar[], whole: Rect): PageTurn | undefined {
  const text = chars.filter(isTextChar)
  const [up, down] = [Math.PI / 2, -Math.PI / 2].map(angle => text.filter(char => isSlantOf(char.angle, angle)).length) as [number, number]
  if (text.length < BAD_UNICODE_MIN_CHARS || Math.max(up, down) <= QUARTER_TURN_RATIO * text.length) return undefined
  return quarterTurns(up >= down ? 3 : 1, whole.y1, whole.x1)
}

/** Pictures, and drawings that no document can hold piece by piece: these go from the page's paths. */
function addPictures(
  open: OpenPage,
  result: ExtractedPage,
  images: readonly PlacedImage[],
  { ground, patterns, renderScale }: Behind & Pick<ExtractOptions, 'renderScale'>,
): void {
  const { cellData = false, isSlide = false } = result
  const bgRender = cellData ? undefined : ground.render()
  if (bgRender) result.bgRender = bgRender
  if (isSlide) {
    const { outlines, rest } = takeOutlines(result.paths)
    if (outlines.length > 0) result.outlines = outlines
    result.paths = [...rest]
  }
  const shadings = placeShadings(open, ground.stackCount, patterns)
  const regions = cellData ? [] : drawVectorArt(open, result, [...images, ...shadings], renderScale)
  result.images = [
    ...groupTiles(images.filter(isOutside(result.vectorRegions))).flatMap(tiles => drawPicture(open, tiles, cellData)),
    ...regions,
  ]
  const isDrawn = ({ box }: PlacedShading) => result.vectorRegions.some(region => holdsCenterOf(region, box))
  const pictures = [...images.map(({ z }) => z), ...shadings.flatMap(({ objects }) => objects)]
  const { drawings, rest } = isSlide ? takeDrawings(result.paths, pictures) : { drawings: [], rest: result.paths }
  result.paths = [...rest]
  const decorImages = drawShadings(open, [...shadings.filter(shading => !isDrawn(shading)), ...drawings])
  if (decorImages.length > 0) result.decorImages = decorImages
}

/** Vector art becomes pictures, and what they show goes from the page's characters and paths. */
function drawVectorArt(
  { pdfium, page, whole }: OpenPage,
  extracted: ExtractedPage,
  pictures: readonly { box: Rect }[],
  renderScale?: number,
): ExtractedImage[] {
  const drawn = detectVectorRegions(extracted.paths, pictures, extracted.chars, whole).flatMap(box => {
    const render = renderRegionPng(pdfium, page, box, renderScale)
    // Over what lies under the drawing.
    const places = extracted.paths.flatMap(({ subpaths, z }) =>
      subpaths.every(({ points }) => holdsCenterOf(box, rectAround(points)!)) ? (z ?? []) : [],
    )
    return render ? { box, ...render, ...(places.length > 0 && { z: Math.max(...places) }) } : []
  })
  if (drawn.length === 0) return []
  extracted.vectorRegions = drawn.map(image => image.box)
  const isShown = (box: Rect) => extracted.vectorRegions.some(region => holdsCenterOf(region, box))
  extracted.chars = extracted.chars.filter(char => !isShown(char.box))
  extracted.paths = extracted.paths.filter(({ subpaths }) => !subpaths.every(({ points }) => isShown(rectAround(points)!)))
  return drawn
}

/** The places of tiles are those of the page as shown, and text may have turned the page of a workbook. */
function drawPicture({ pdfium, doc, page, index }: OpenPage, tiles: readonly PlacedImage[], cellData: boolean): ExtractedImage[] {
  const joined = tiles.length > 1 && !cellData ? drawTiles(pdfium, doc, page, index, tiles) : undefined
  return joined ? [joined] : tiles.flatMap(tile => drawImage(pdfium, doc, page, tile) ?? [])
}

function isOutside(regions: readonly Rect[]): (image: PlacedImage) => boolean {
  return image => !regions.some(region => overlapRatio(image.box, region) >= REGION_IMAGE_COVER)
}
