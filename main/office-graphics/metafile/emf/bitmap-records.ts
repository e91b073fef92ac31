// Bitmaps, fills by raster operations, and gradients.

import type { Bytes } from '../bytes'
import { dibCanvas } from '../gdi/bitmaps'
import type { DeviceContext } from '../gdi/device-context'
import { fillGradients, type GradientCorner } from '../gdi/gradients'
import { COPY, rasterOf, transfer, transferDib, type Place } from '../gdi/transfers'
import type { Canvas } from '../surface'
import { dibAt, type Handler } from './fields'

/**
 * Reads bitmap and gradient records from fixed offsets and hands them on to the drawing code as a
 * target place, a raster operation and a picture with its source place. Pictures are decoded only
 * while the context is not muted. Fields that lie past the end of a record throw a RangeError,
 * which the player of the records catches, so such a record is skipped as a whole.
 */
const PREMULTIPLIED = 1

export const BITMAP_RECORDS: Record<number, Handler> = {
  76: (dc, record) => copyBits(dc, record, wholeOf),
  // The source place is read only once there is a picture, because its size lies at 100, where a
  // record without a bitmap may already have ended.
  77: (dc, record) => copyBits(dc, record, () => stretchedFrom(record)),
  78: copyMasked,
  80: (dc, record) => {
    // Target corner, source corner and one size, which serves both places, so nothing is scaled.
    // Record 81 has a target size of its own at 72.
    const [x = 0, y = 0, ...from] = record.list('int32', 24, 6)
    transferDib(dc, placeOf([x, y, ...from.slice(2)]), COPY, dibAt(record, 48), placeOf(from))
  },
  81: (dc, record) => {
    const [x = 0, y = 0, ...from] = record.list('int32', 24, 6)
    transferDib(dc, placeOf([x, y, ...record.list('int32', 72, 2)]), rasterOf(record.uint32(68)), dibAt(record, 48), placeOf(from))
  },
  114: (dc, record) => {
    const dib = dibAt(record, 84)
    const isTranslucent = record.uint8(43) === PREMULTIPLIED
    const picture = dib && !dc.isMuted && dibCanvas(dc.surface.tools, dib, { isTranslucent })
    // The byte for opacity runs from 0 to 255, so 128 gives about 0.5.
    if (picture) transfer(dc, placeAt(record, 24), COPY, { picture, from: stretchedFrom(record), opacity: record.uint8(42) / 255 })
  },
  116: (dc, record) => {
    const dib = dibAt(record, 84)
    const picture = dib && !dc.isMuted && dibCanvas(dc.surface.tools, dib, { clearColour: record.uint32(40) })
    if (picture) transfer(dc, placeAt(record, 24), COPY, { picture, from: stretchedFrom(record) })
  },
  118: (dc, record) => {
    const [vertices, entries, mode] = record.list('uint32', 24, 3) as [number, number, number]
    // Corners take 16 bytes each, and the lists of corner numbers follow them. With 4 corners and
    // 2 triangles, six numbers start at 36 + 64 = 100.
    const corners = Array.from({ length: vertices }, (_, index) => cornerAt(record, 36 + index * 16))
    const isTriangles = mode === 2
    fillGradients(
      dc,
      corners,
      record.list('uint32', 36 + vertices * 16, entries * (isTriangles ? 3 : 2)),
      isTriangles ? 'triangle' : mode === 1 ? 'down' : 'across',
    )
  },
}

function placeOf([x = 0, y = 0, width = 0, height = 0]: readonly number[]): Place {
  return { x, y, width, height }
}

function placeAt(record: Bytes, at: number): Place {
  return placeOf(record.list('int32', at, 4))
}

function stretchedFrom(record: Bytes): Place {
  return placeOf([...record.list('int32', 44, 2), ...record.list('int32', 100, 2)])
}

function wholeOf({ width, height }: Canvas): Place {
  return { x: 0, y: 0, width, height }
}

/** A record without a bitmap may end before the fields for one. */
function copyBits(dc: DeviceContext, record: Bytes, fromOf: (picture: Canvas) => Place): void {
  // The four numbers at 84 end at byte 100, hence the limit. Without a picture the raster
  // operation still runs, as a plain fill.
  const dib = record.length >= 100 ? dibAt(record, 84) : undefined
  const picture = dib && !dc.isMuted && dibCanvas(dc.surface.tools, dib)
  transfer(dc, placeAt(record, 24), rasterOf(record.uint32(40)), picture ? { picture, from: fromOf(picture) } : undefined)
}

/** Where the mask is set, the first operation holds, else the one in the highest byte, which mostly leaves what is there. */
function copyMasked(dc: DeviceContext, record: Bytes): void {
  const [dib, mask] = [dibAt(record, 84), dibAt(record, 112)]
  if (!dib || !mask || dc.isMuted) return
  const { tools } = dc.surface
  const picture = dibCanvas(tools, dib)
  const shape = dibCanvas(tools, mask, { twoColours: [undefined, '#000000'] })
  if (!picture || !shape) return
  const cut = tools.canvas(picture.width, picture.height)
  // The mask has to be painted first: source-in then keeps the picture only where the mask left
  // something. An offset of 10 moves the mask 10 pixels to the left.
  cut.drawImage(shape, -record.int32(100), -record.int32(104))
  cut.globalCompositeOperation = 'source-in'
  cut.drawImage(picture, 0, 0)
  transfer(dc, placeAt(record, 24), rasterOf(record.uint32(40)), { picture: cut.canvas, from: wholeOf(picture) })
}

/**
 * Each colour channel has 16 bits, and the odd offsets pick its high byte: 0xFF00 gives 255.
 */
function cornerAt(record: Bytes, at: number): GradientCorner {
  return { x: record.int32(at), y: record.int32(at + 4), colour: [9, 11, 13].map(channel => record.uint8(at + channel)) }
}
