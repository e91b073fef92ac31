// Pictures inside a picture: files of any kind that browsers read, rows of pixels, or metafiles again.

import { isEndless } from '../../pictures'
import type { Bytes } from '../bytes'
import type { DrawInner, Size } from '../metafile'
import type { Canvas, DrawingTools, Surface } from '../surface'

/**
 * An image as it is stored, and the way from there to a canvas. readImage only sorts the bytes
 * into one of three formats; the work of decoding waits until imageCanvas is called. That sends
 * files to the surface's tools, metafiles to `drawInner` and raw pixels to pixelCanvas. Wherever
 * an image cannot be drawn the result is undefined, so callers must be ready to go on without one.
 */
export type PlusImage = { kind: 'image' } & (
  | { format: 'file' | 'metafile'; bytes: Uint8Array }
  | { format: 'pixels'; width: number; height: number; stride: number; pixelFormat: number; pixels: Bytes }
)

type Pixels = Extract<PlusImage, { format: 'pixels' }>

const BITMAP = 1
const METAFILE = 2
const AS_FILE = 1
const MAX_PIXELS = 40_000_000

export function readImage(bytes: Bytes): PlusImage | undefined {
  const type = bytes.uint32(4)
  if (type === METAFILE) return { kind: 'image', format: 'metafile', bytes: bytes.part(16).array }
  if (type !== BITMAP) return undefined
  if (bytes.uint32(24) === AS_FILE) return { kind: 'image', format: 'file', bytes: bytes.part(28).array }
  // Read as signed numbers, because a negative stride is what marks rows stored from the bottom
  // up.
  const [width, height, stride, pixelFormat] = bytes.list('int32', 8, 4) as [number, number, number, number]
  return { kind: 'image', format: 'pixels', width, height, stride, pixelFormat, pixels: bytes.part(28) }
}

/** A metafile has no pixels, so it is drawn in the size given. */
export async function imageCanvas(
  { surface, drawInner }: { surface: Surface; drawInner: DrawInner },
  image: PlusImage,
  size: Size,
): Promise<Canvas | undefined> {
  if (image.format === 'pixels') return pixelCanvas(surface.tools, image)
  if (image.format === 'file' && isEndless(image.bytes)) return undefined
  try {
    // The `await` matters: without it a rejected promise would leave the function past the
    // `catch`.
    return await (image.format === 'file' ? surface.tools.picture(image.bytes) : drawInner(image.bytes, size))
  } catch (error) {
    // The image is missing, and the rest of the picture stays.
    console.warn('[metafile] an image inside a picture cannot be drawn:', error)
    return undefined
  }
}

const INDEXED = 0x10000
const HAS_ALPHA = 0x40000
const PREMULTIPLIED = 0x80000

/** Nothing for kinds of pixels that no program writes into pictures, and where some are missing. */
function pixelCanvas(tools: DrawingTools, { width, height, stride, pixelFormat, pixels }: Pixels): Canvas | undefined {
  // The second byte of the format holds the bits of one pixel.
  const bits = (pixelFormat >> 8) & 255
  const isIndexed = (pixelFormat & INDEXED) !== 0
  if (isIndexed ? bits > 8 : bits !== 24 && bits !== 32) return undefined
  const colours = isIndexed ? pixels.list('uint32', 8, Math.min(256, pixels.uint32(4))) : []
  // Pixels begin after the whole palette as stated, even if more than 256 colours are named and
  // only 256 are read.
  const start = isIndexed ? 8 + pixels.uint32(4) * 4 : 0
  const rowSize = Math.abs(stride)
  // A row must hold its pixels, so 10 pixels of 4 bits need at least 5 bytes, and all rows must
  // lie within the data.
  const isThere = rowSize * 8 >= width * bits && start + rowSize * height <= pixels.length
  // Checked before the canvas is made, so that bad sizes cost no memory.
  if (width <= 0 || height <= 0 || width * height > MAX_PIXELS || !isThere) return undefined
  const context = tools.canvas(width, height)
  const drawn = context.createImageData(width, height)
  const { data } = drawn
  const { array } = pixels
  let to = 0
  for (let row = 0; row < height; row++) {
    // Rows that are counted backwards are stored from the bottom up.
    const from = start + (stride > 0 ? row : height - 1 - row) * rowSize
    for (let x = 0; x < width; x++, to += 4) {
      if (isIndexed) {
        const byte = array[from + ((x * bits) >> 3)]!
        // The leftmost pixel sits in the highest bits: with 4 bits, byte 0xAB gives colour 10 and
        // then 11. A number beyond the palette gives transparent black.
        const colour = colours[(byte >> (8 - bits - ((x * bits) & 7))) & ((1 << bits) - 1)] ?? 0
        data.set([(colour >> 16) & 255, (colour >> 8) & 255, colour & 255, colour >>> 24], to)
        continue
      }
      const at = from + (x * bits) / 8
      const alpha = (pixelFormat & HAS_ALPHA) !== 0 ? array[at + 3]! : 255
      // Undoes the multiplication by alpha, since image data holds plain colours: with alpha 51
      // the scale is 5, and a stored 20 becomes 100.
      const scale = (pixelFormat & PREMULTIPLIED) !== 0 && alpha > 0 ? 255 / alpha : 1
      // Stored as blue, green, red, but written red first.
      data[to] = array[at + 2]! * scale
      data[to + 1] = array[at + 1]! * scale
      data[to + 2] = array[at]! * scale
      data[to + 3] = alpha
    }
  }
  context.putImageData(drawn, 0, 0)
  return context.canvas
}
