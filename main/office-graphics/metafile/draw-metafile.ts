// The way into all metafiles: what kind they are, how large they become, and who draws them.

import { Bytes, joined } from './bytes'
import { openEmf } from './emf/open-emf'
import { Surface, type Canvas, type DrawingTools } from './surface'
import { openWmf } from './wmf/open-wmf'

export interface DrawnSize {
  /** Where the picture is to be shown, in pixels of the page; as large as it was meant to be when absent. */
  width?: number
  height?: number
  /** Pixels drawn for each of them. */
  scale?: number
}

/** No canvas has more, whatever a file claims. */
const MAX_SIDE = 8192
const MAX_PIXELS = 32_000_000

const UNPACKED_LIMIT = 128 * 2 ** 20

/** Metafiles may hold others, and those again. */
const MAX_DEPTH = 3

/** What the bytes say counts, not the type that a document gives them. Nothing for bytes that are no metafile. */
export function drawMetafile(bytes: Uint8Array, tools: DrawingTools, size: DrawnSize = {}): Promise<Canvas | undefined> {
  return draw(bytes, tools, size, 0)
}

async function draw(packed: Uint8Array, tools: DrawingTools, size: DrawnSize, depth: number): Promise<Canvas | undefined> {
  const bytes = isGzip(packed) ? await gunzip(packed) : new Bytes(packed)
  const metafile = openEmf(bytes) ?? openWmf(bytes)
  if (!metafile || depth > MAX_DEPTH) return undefined
  const { width = metafile.width, height = metafile.height, scale = 2 } = size
  const most = Math.min(scale, MAX_SIDE / width, MAX_SIDE / height, Math.sqrt(MAX_PIXELS / (width * height)))
  const surface = new Surface(Math.max(1, Math.round(width * most)), Math.max(1, Math.round(height * most)), tools)
  await metafile.play(surface, Math.max(1, most), (inner, place) => draw(inner, tools, { ...place, scale: 1 }, depth + 1))
  return surface.canvas
}

function isGzip(bytes: Uint8Array): boolean {
  return bytes.length > 2 && bytes[0] === 0x1f && bytes[1] === 0x8b
}

async function gunzip(bytes: Uint8Array): Promise<Bytes> {
  const unpacked = new Blob([bytes as BlobPart]).stream().pipeThrough(new DecompressionStream('gzip'))
  const parts: Uint8Array[] = []
  let length = 0
  for await (const part of unpacked as unknown as AsyncIterable<Uint8Array>) {
    length += part.length
    if (length > UNPACKED_LIMIT) throw new RangeError('the picture unpacks to more than any picture has')
    parts.push(part)
  }
  return joined(parts)
}
