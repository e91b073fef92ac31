// Pictures on a page. Where they lie is known at once; their pixels are only fetched for those that are kept.

import {
  bitmapToRgba,
  readBytes,
  readUtf8,
  withAlloc,
  fillColor,
  objectMatrix,
  setObjectMatrix,
  type Pdfium,
  type RgbaImage,
} from '../../pdfium'
import { pngOf } from '../../png'
import { approxEq, intersectRects, mapRect, rectArea, rectHeight, rectWidth, type Matrix, type Rect } from '../measures'
import type { ExtractedImage } from '../records'
import { jpegComponents } from './jpeg'
import type { PaintedObject } from './page-objects'

const IMAGE_MIN_ALPHA = 20
const IMAGE_OPAQUE_ALPHA = 250
/** A pixel below counts as transparent. */
export const ALPHA_OPAQUE_MIN = 250
/** Clips that cut less leave the picture whole. */
const CLIP_SHRINK_MIN_PT = 1
const MASK_PIXELS_PER_PT = 4
/** How many pixels a picture has for each that is seen. */
const COARSE_RATIO = 16
/** A share of the pixels under a mask; a clip may cut the edge. */
const LEAST_CLEAR = 0.05
const RENDER_MAX_SIDE_PX = 4096
const RENDER_MAX_TOTAL_PX = 24_000_000
/** PDFium's colour spaces whose JPEG files look the same everywhere: grey and RGB, plain, calibrated or with a profile. */
const PLAIN_COLOR_SPACES = [1, 2, 4, 5, 7]

/** A picture that lies on the page. */
export interface PlacedImage {
  object: number
  /** From the unit square, in which the picture stands upright, to the page. */
  matrix: Matrix
  /** The places of the whole picture, and of what can be seen of it. */
  wholeBox: Rect
  box: Rect
  alpha: number
  z: number
}

/** Nothing for a picture that cannot be seen. */
export function placeImage(pdfium: Pdfium, { handle, matrix, z, clip, formAlpha }: PaintedObject): PlacedImage | undefined {
  const wholeBox = mapRect(matrix, { x0: 0, y0: 0, x1: 1, y1: 1 })
  const alpha = fillColor(pdfium, handle)?.alpha ?? formAlpha
  const visible = clip ? intersectRects(wholeBox, clip) : wholeBox
  if (rectArea(wholeBox) === 0 || alpha <= IMAGE_MIN_ALPHA || !visible) return undefined
  const edges = ['x0', 'y0', 'x1', 'y1'] as const
  const isCut = isAxisAligned(matrix) && !edges.every(edge => approxEq(wholeBox[edge], visible[edge], CLIP_SHRINK_MIN_PT))
  return { object: handle, matrix, wholeBox, box: isCut ? visible : { ...wholeBox }, alpha, z }
}

/** The picture as it is seen, after `matrix` and the boxes were mapped to the page as shown. */
export function drawImage(pdfium: Pdfium, doc: number, page: number, placed: PlacedImage): ExtractedImage | undefined {
  const { object, matrix, wholeBox, box, alpha, z } = placed
  const isWhole = box.x0 === wholeBox.x0 && box.y0 === wholeBox.y0 && box.x1 === wholeBox.x1 && box.y1 === wholeBox.y1
  const natural = naturalSize(pdfium, object)
  if (isWhole && alpha >= IMAGE_OPAQUE_ALPHA && isUpright(matrix)) {
    const jpeg = storedJpeg(pdfium, doc, page, object)
    if (jpeg && natural) return { box, data: jpeg, mime: 'image/jpeg', pixelWidth: natural.width, pixelHeight: natural.height, z }
  }
  const size = natural ?? { width: rectWidth(wholeBox), height: rectHeight(wholeBox) }
  // A colour may be a picture of a single pixel, whose mask tells the shape.
  const fine = { width: MASK_PIXELS_PER_PT * Math.hypot(matrix.a, matrix.b), height: MASK_PIXELS_PER_PT * Math.hypot(matrix.c, matrix.d) }
  const isCoarse = isWhole && size.width * size.height * COARSE_RATIO < fine.width * fine.height
  const masked = isCoarse ? renderImageObject(pdfium, doc, page, object, fine) : undefined
  const pixels = masked && clearShare(masked) >= LEAST_CLEAR ? masked : renderImageObject(pdfium, doc, page, object, size)
  const seen = pixels && cropTo(orient(pixels, matrix), wholeBox, box)
  if (!seen) return undefined
  if (alpha < IMAGE_OPAQUE_ALPHA) for (let at = 3; at < seen.rgba.length; at += 4) seen.rgba[at] = (seen.rgba[at]! * alpha + 127) >> 8
  return { ...pngOf(seen), box, z }
}

interface Size {
  width: number
  height: number
}

/** The picture itself, upright and with its mask, in about the given size. */
export function renderImageObject(pdfium: Pdfium, doc: number, page: number, object: number, size: Size): RgbaImage | undefined {
  const own = objectMatrix(pdfium, object)
  if (!own) return undefined
  const { width, height } = withinLimits(size)
  // PDFium draws the object into a bitmap as large as its matrix makes it, and cuts off what a turn moves outside. The page's content is
  // never written anew, so the document stays as it is.
  setObjectMatrix(pdfium, object, { a: width, b: 0, c: 0, d: height, e: 0, f: 0 })
  const bitmap = pdfium.FPDFImageObj_GetRenderedBitmap(doc, page, object)
  setObjectMatrix(pdfium, object, own)
  if (bitmap === 0) return undefined
  const image = bitmapToRgba(pdfium, bitmap)
  pdfium.FPDFBitmap_Destroy(bitmap)
  return image
}

function hasTransparency({ rgba }: RgbaImage): boolean {
  for (let at = 3; at < rgba.length; at += 4) if (rgba[at]! < ALPHA_OPAQUE_MIN) return true
  return false
}

function clearShare({ rgba }: RgbaImage): number {
  let clear = 0
  for (let at = 3; at < rgba.length; at += 4) if (rgba[at]! < ALPHA_OPAQUE_MIN) clear++
  return (4 * clear) / rgba.length
}

function withinLimits({ width, height }: Size): Size {
  const scale = Math.min(1, RENDER_MAX_SIDE_PX / width, RENDER_MAX_SIDE_PX / height, Math.sqrt(RENDER_MAX_TOTAL_PX / (width * height)))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

export function naturalSize(pdfium: Pdfium, object: number): Size | undefined {
  return withAlloc(pdfium, 8, buffer => {
    if (!pdfium.FPDFImageObj_GetImagePixelSize(object, buffer, buffer + 4)) return undefined
    const [width, height] = pdfium.memory.HEAPU32.subarray(buffer >> 2, (buffer >> 2) + 2)
    return width! > 0 && height! > 0 ? { width: width!, height: height! } : undefined
  })
}

function isAxisAligned({ a, b, c, d }: Matrix): boolean {
  const straight = Math.abs(a) + Math.abs(d)
  const turned = Math.abs(b) + Math.abs(c)
  return Math.min(straight, turned) < 0.001 * Math.max(straight, turned)
}

function isUpright(matrix: Matrix): boolean {
  return isAxisAligned(matrix) && matrix.a > 0 && matrix.d > 0
}

/** The bytes as the document holds them, when they alone show the picture as the page does. */
function storedJpeg(pdfium: Pdfium, doc: number, page: number, object: number): Uint8Array | undefined {
  const isJpeg = pdfium.FPDFImageObj_GetImageFilterCount(object) === 1 && filterOf(pdfium, object) === 'DCTDecode'
  if (!isJpeg || !PLAIN_COLOR_SPACES.includes(colorSpaceOf(pdfium, page, object))) return undefined
  const bytes = readBytes(pdfium, (buffer, size) => pdfium.FPDFImageObj_GetImageDataRaw(object, buffer, size))
  if (!bytes || ![1, 3].includes(jpegComponents(bytes))) return undefined
  // A small render tells whether a mask lies over it.
  const sample = renderImageObject(pdfium, doc, page, object, { width: 64, height: 64 })
  return sample && hasTransparency(sample) ? undefined : bytes
}

function filterOf(pdfium: Pdfium, object: number): string {
  return readUtf8(pdfium, (buffer, size) => pdfium.FPDFImageObj_GetImageFilter(object, 0, buffer, size))
}

function colorSpaceOf(pdfium: Pdfium, page: number, object: number): number {
  // Width, height, two resolutions, bits per pixel, colour space, marked content.
  return withAlloc(pdfium, 28, buffer =>
    pdfium.FPDFImageObj_GetImageMetadata(object, page, buffer) ? pdfium.memory.HEAP32[(buffer >> 2) + 5]! : 0,
  )
}

/** Turns and mirrors the upright picture as the matrix does; what a slanted one leaves free in its box is transparent. */
function orient(image: RgbaImage, matrix: Matrix): RgbaImage {
  if (isUpright(matrix)) return image
  const { a, b, c, d } = matrix
  const across = Math.hypot(a, b)
  const up = Math.hypot(c, d)
  const width = Math.max(1, Math.round((Math.abs(a) / across) * image.width + (Math.abs(c) / up) * image.height))
  const height = Math.max(1, Math.round((Math.abs(b) / across) * image.width + (Math.abs(d) / up) * image.height))
  const box = mapRect({ ...matrix, e: 0, f: 0 }, { x0: 0, y0: 0, x1: 1, y1: 1 })
  const area = a * d - b * c
  const source = new Uint32Array(image.rgba.buffer)
  const target = new Uint32Array(width * height)
  for (let row = 0; row < height; row++) {
    const y = box.y1 - ((row + 0.5) / height) * rectHeight(box)
    for (let column = 0; column < width; column++) {
      const x = box.x0 + ((column + 0.5) / width) * rectWidth(box)
      const sourceX = Math.floor(((d * x - c * y) / area) * image.width)
      const sourceY = Math.floor((1 - (a * y - b * x) / area) * image.height)
      const isInside = sourceX >= 0 && sourceX < image.width && sourceY >= 0 && sourceY < image.height
      if (isInside) target[row * width + column] = source[sourceY * image.width + sourceX]!
    }
  }
  return { rgba: new Uint8Array(target.buffer), width, height }
}

/** The part of `image` that lies in `box`, when the whole fills `wholeBox`. Nothing when less than a pixel is left. */
function cropTo(image: RgbaImage, wholeBox: Rect, box: Rect): RgbaImage | undefined {
  const column = (x: number) => Math.round(((x - wholeBox.x0) / rectWidth(wholeBox)) * image.width)
  const row = (y: number) => Math.round(((wholeBox.y1 - y) / rectHeight(wholeBox)) * image.height)
  const [left, right, top, bottom] = [column(box.x0), column(box.x1), row(box.y1), row(box.y0)]
  const [width, height] = [right - left, bottom - top]
  if (width <= 0 || height <= 0) return undefined
  if (width === image.width && height === image.height) return image
  const rgba = new Uint8Array(width * height * 4)
  for (let line = 0; line < height; line++) {
    const from = ((top + line) * image.width + left) * 4
    rgba.set(image.rgba.subarray(from, from + width * 4), line * width * 4)
  }
  return { rgba, width, height }
}
