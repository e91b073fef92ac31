// A WMF: an optional header with the picture's box, and records for a window that is spread over the whole picture.

import { joined, skipDamaged, type Bytes } from '../bytes'
import { openEmf } from '../emf/open-emf'
import { FREE_SCALE } from '../gdi/device-context'
import { scaled, type Box } from '../matrix'
import { MAX_RECORDS, PX_PER_MM, type Metafile, type Size } from '../metafile'
import type { Surface } from '../surface'
import { WmfContext } from './wmf-context'
import type { Place } from '../gdi/transfers'
import { SET_WINDOW_EXTENT, SET_WINDOW_ORIGIN, WMF_RECORDS, bitmapPlace } from './records'

const PLACEABLE = 0x9ac6cdd7
const PLACEABLE_SIZE = 22
const HEADER_SIZE = 18
const END = 0
const ESCAPE = 0x626
const EMF_PART = 0x43464d57
const EMF_PART_HEADER = 44
const PX_PER_INCH = 96

export function openWmf(bytes: Bytes): Metafile | undefined {
  const isPlaceable = bytes.length >= PLACEABLE_SIZE + HEADER_SIZE && bytes.uint32(0) === PLACEABLE
  // Inside EMF+, two more bytes fill up the first header.
  const start = isPlaceable ? PLACEABLE_SIZE + (bytes.uint16(PLACEABLE_SIZE) === 0 ? 2 : 0) : 0
  if (bytes.length < start + HEADER_SIZE || ![1, 2].includes(bytes.uint16(start))) return undefined
  const records = bytes.part(Math.min(bytes.length, start + bytes.uint16(start + 2) * 2))
  const original = originalEmf(records)
  if (original) return original
  const [left, top, right, bottom] = isPlaceable ? (bytes.list('int16', 6, 4) as [number, number, number, number]) : firstWindow(records)
  const scale = isPlaceable ? PX_PER_INCH / (bytes.uint16(14) || PX_PER_INCH) : 1
  if (right === left || bottom === top) return undefined
  const size = { width: Math.abs(right - left) * scale, height: Math.abs(bottom - top) * scale }
  return { ...size, play: (surface, thinnest) => play(records, { left, top, right, bottom }, size, surface, thinnest) }
}

/** The device has a unit for each pixel of the size in which the picture was meant to be shown. */
async function play(records: Bytes, box: Box, { width, height }: Size, surface: Surface, thinnest: number): Promise<void> {
  const { canvas } = surface
  const toPixels = scaled(canvas.width / width, canvas.height / height)
  const dc = new WmfContext(
    surface,
    { toPixels, unitsPerMm: [PX_PER_MM, PX_PER_MM], thinnest },
    {
      mapMode: FREE_SCALE,
      windowOrigin: [box.left, box.top],
      windowExtent: [box.right - box.left, box.bottom - box.top],
      viewportExtent: [width, height],
    },
  )
  for (const { type, record } of recordsOf(records)) await skipDamaged(() => WMF_RECORDS[type]?.(dc, record))
}

/** Programs that turn an EMF into a WMF, which can hold less, keep the EMF in its comments. */
function originalEmf(records: Bytes): Metafile | undefined {
  const parts: Uint8Array[] = []
  for (const { type, record } of recordsOf(records)) {
    const isPart = type === ESCAPE && record.length > EMF_PART_HEADER && record.uint32(10) === EMF_PART
    if (isPart) parts.push(record.part(EMF_PART_HEADER, Math.min(record.uint32(32), record.length - EMF_PART_HEADER)).array)
  }
  return parts.length > 0 ? openEmf(joined(parts)) : undefined
}

/** Without a box of its own, a picture shows what its first window does, or its first bitmap where it names no window. */
function firstWindow(records: Bytes): [left: number, top: number, right: number, bottom: number] {
  let [x, y, width, height] = [0, 0, 0, 0]
  let bitmap: Place | undefined
  for (const { type, record } of recordsOf(records)) {
    if (record.length < 10) continue
    bitmap ??= bitmapPlace(type, record)
    if (type === SET_WINDOW_ORIGIN) [y, x] = [record.int16(6), record.int16(8)]
    if (type === SET_WINDOW_EXTENT) [height, width] = [record.int16(6), record.int16(8)]
    if (width !== 0 && height !== 0) break
  }
  if (bitmap && (width === 0 || height === 0)) ({ x, y, width, height } = bitmap)
  return [x, y, x + width, y + height]
}

function* recordsOf(bytes: Bytes): Iterable<{ type: number; record: Bytes }> {
  let at = 0
  for (let count = 0; count < MAX_RECORDS && at + 6 <= bytes.length; count++) {
    const [size, type] = [bytes.uint32(at) * 2, bytes.uint16(at + 4)]
    if (type === END || size < 6 || at + size > bytes.length) return
    yield { type, record: bytes.part(at, size) }
    at += size
  }
}
