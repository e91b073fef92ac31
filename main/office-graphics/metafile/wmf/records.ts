// The records of a WMF by their numbers. Numbers in them are short, and y comes before x. What is not here has no effect that could be
// seen. Offsets count from the record's start.

import type { Bytes } from '../bytes'
import { NO_CLIP, movedClip } from '../clip'
import { addArc, pieOf, type ArcEnds } from '../gdi/arcs'
import { dibCanvas, packedDib } from '../gdi/bitmaps'
import { advancesOfLetters, decodeBytes } from '../gdi/charsets'
import { makeBrush, makePen, patternBrush, readColour, type Font } from '../gdi/objects'
import { drawOn, drawShape, setPixel } from '../gdi/painting'
import { drawText } from '../gdi/text'
import { COPY, rasterOf, transfer, transferDib, type Place } from '../gdi/transfers'
import type { Box } from '../matrix'
import { Path, ellipse, polygon, rectangle, roundedRectangle } from '../path'
import type { WmfContext } from './wmf-context'

/**
 * Gets the whole record, whose first 6 bytes are its size and type, so the fields start at 6.
 */
type Handler = (dc: WmfContext, record: Bytes) => void

/**
 * These two are exported because the size of a picture without a box of its own is found from the
 * same records before anything is played.
 */
export const SET_WINDOW_ORIGIN = 0x20b
export const SET_WINDOW_EXTENT = 0x20c

const WINDING = 2
const OPAQUE = 2
const MASK_PATTERN = 3

const STATE_RECORDS: Record<number, Handler> = {
  0x01e: dc => dc.save(),
  0x102: ({ state }, record) => (state.isOpaque = record.uint16(6) === OPAQUE),
  0x104: ({ state }, record) => (state.mix = record.uint16(6)),
  0x106: ({ state }, record) => (state.fillRule = record.uint16(6) === WINDING ? 'nonzero' : 'evenodd'),
  // Read as signed, since in GDI a negative number counts back from the latest save: 0xffff is -1.
  0x127: (dc, record) => dc.restore(record.int16(6)),
  0x12e: ({ state }, record) => (state.textAlign = record.uint16(6)),
  0x201: ({ state }, record) => (state.backColour = readColour(record, 6)),
  0x209: ({ state }, record) => (state.textColour = readColour(record, 6)),
  [SET_WINDOW_ORIGIN]: ({ state }, record) => (state.windowOrigin = pointAt(record, 6)),
  [SET_WINDOW_EXTENT]: ({ state }, record) => (state.windowExtent = pointAt(record, 6)),
  // Moves the origin by a distance instead of replacing it: [100, 50] moved by x 10 and y -5
  // becomes [110, 45].
  0x20f: ({ state }, record) => {
    const [x, y] = pointAt(record, 6)
    state.windowOrigin = [state.windowOrigin[0] + x, state.windowOrigin[1] + y]
  },
}

/**
 * Records that make an object do not say its number; it follows from the order of making and
 * deleting. So kinds that are not drawn with here still call add, with nothing, or later records
 * would select and delete the wrong objects.
 */
const OBJECT_RECORDS: Record<number, Handler> = {
  0x0f7: dc => dc.add(),
  0x12d: (dc, record) => dc.select(dc.objects.get(record.uint16(6))),
  0x142: (dc, record) => dc.add(patternBrush({ ...packedDib(record.part(10)), isMask: record.uint16(6) === MASK_PATTERN })),
  0x1f0: (dc, record) => dc.delete(record.uint16(6)),
  0x1f9: dc => dc.add(),
  // The low four bits hold the dash style; the bits above them, for ends and joins, are dropped.
  // The width is a point of which only x counts, so the colour starts at 12 and not at 10.
  0x2fa: (dc, record) => dc.add(makePen(record.uint16(6) & 15, record.int16(8), readColour(record, 12))),
  0x2fb: (dc, record) => dc.add(fontAt(record)),
  0x2fc: (dc, record) => dc.add(makeBrush(record.uint16(6), readColour(record, 8), record.uint16(12))),
  0x6ff: dc => dc.add(),
}

const CLIP_RECORDS: Record<number, Handler> = {
  // Regions are not kept; programs select none to be rid of a clip.
  0x12c: (dc, record) => {
    if (record.uint16(6) === 0) dc.state.clip = NO_CLIP
  },
  // The record gives a distance in window units while the clip is moved in pixels, so only the
  // scales of the matrix apply and not its shift: with a scale of 2, an x of 10 moves the clip by
  // 20.
  0x220: (dc, record) => {
    const [a, , , d] = dc.matrix
    const [x, y] = pointAt(record, 6)
    dc.state.clip = movedClip(dc.state.clip, a * x, d * y)
  },
  0x415: (dc, record) => dc.changeClipBox(boxAt(record, 6), 'exclude'),
  0x416: (dc, record) => dc.changeClipBox(boxAt(record, 6), 'intersect'),
}

const SHAPE_RECORDS: Record<number, Handler> = {
  0x213: (dc, record) => drawOn(dc, path => path.lineTo(...pointAt(record, 6))),
  0x214: (dc, record) => (dc.state.position = pointAt(record, 6)),
  // Points in a list are stored x first, unlike the single ones that pointAt turns round, so the
  // numbers are passed on as they stand. Each point is two numbers, hence twice the count.
  0x324: (dc, record) => drawShape(dc, polygon(record.list('int16', 8, record.int16(6) * 2)), 'both'),
  0x325: (dc, record) => drawShape(dc, new Path().linesTo(record.list('int16', 8, record.int16(6) * 2)), 'stroke'),
  0x418: (dc, record) => drawShape(dc, ellipse(boxAt(record, 6)), 'both'),
  0x41b: (dc, record) => drawShape(dc, rectangle(boxAt(record, 6)), 'both'),
  0x41f: (dc, record) => setPixel(dc, pointAt(record, 10), readColour(record, 6)),
  0x538: (dc, record) => drawShape(dc, polygonsOf(record), 'both'),
  // The size of the corners comes before the box, height first, so pointAt reads it as width and
  // height.
  0x61c: (dc, record) => drawShape(dc, roundedRectangle(boxAt(record, 10), ...pointAt(record, 6)), 'both'),
  0x817: (dc, record) => drawShape(dc, addArc(dc, arcAt(record)), 'stroke'),
  0x81a: (dc, record) => drawShape(dc, pieOf(dc, arcAt(record)), 'both'),
  0x830: (dc, record) => drawShape(dc, addArc(dc, arcAt(record)).close(), 'both'),
}

const TEXT_RECORDS: Record<number, Handler> = {
  0x521: (dc, record) => {
    const length = record.uint16(6)
    // Text is filled up to an even number of bytes and the point follows it: with 5 letters it
    // starts at 8 + 5 + 1 = 14.
    const [x, y] = pointAt(record, 8 + length + (length % 2))
    drawText(dc, { text: decodeBytes(record.part(8, length), dc.state.font.charset), x, y })
  },
  0xa32: drawExtendedText,
}

const BITMAP_RECORDS: Record<number, Handler> = {
  0x61d: (dc, record) => transfer(dc, placeAt(record, 10), rasterOf(record.uint32(6))),
  0x940: (dc, record) => {
    // The form without a bitmap has one more short before the place, which is why that is read at
    // 16 there and at 14 here.
    if (hasBitmap(record, 0x940)) copyBits(dc, record, 22, placeAt(record, 14))
    else transfer(dc, placeAt(record, 16), rasterOf(record.uint32(6)))
  },
  0xb41: (dc, record) => {
    if (hasBitmap(record, 0xb41)) copyBits(dc, record, 26, placeAt(record, 18), placeAt(record, 10))
  },
  0xd33: (dc, record) => {
    const to = placeAt(record, 16)
    // The source takes its width and height from the target and only its corner from the record,
    // so the bitmap is not stretched.
    transferDib(dc, to, COPY, packedDib(record.part(24)), { ...to, x: record.int16(14), y: record.int16(12) })
  },
  0xf43: (dc, record) => {
    if (hasBitmap(record, 0xf43)) {
      transferDib(dc, placeAt(record, 20), rasterOf(record.uint32(6)), packedDib(record.part(28)), placeAt(record, 12))
    }
  },
}

export const WMF_RECORDS: Readonly<Record<number, Handler>> = {
  ...STATE_RECORDS,
  ...OBJECT_RECORDS,
  ...CLIP_RECORDS,
  ...SHAPE_RECORDS,
  ...TEXT_RECORDS,
  ...BITMAP_RECORDS,
}

/** Where records that hold a bitmap say where it goes. */
const BITMAP_PLACES: Partial<Record<number, number>> = { 0x940: 14, 0xb41: 18, 0xd33: 16, 0xf43: 20 }

/**
 * Lets a picture without a window take its size from a bitmap. Type 0xd33 skips the size test
 * because it has no form without a bitmap. The record must go on past the 8 bytes of the place.
 */
export function bitmapPlace(type: number, record: Bytes): Place | undefined {
  const at = BITMAP_PLACES[type]
  return at !== undefined && record.length > at + 8 && (type === 0xd33 || hasBitmap(record, type)) ? placeAt(record, at) : undefined
}

function pointAt(record: Bytes, at: number): [x: number, y: number] {
  return [record.int16(at + 2), record.int16(at)]
}

function boxAt(record: Bytes, at: number): Box {
  // Stored in the reverse of the usual order, unlike the box in drawExtendedText, which starts
  // with left.
  const [bottom, right, top, left] = record.list('int16', at, 4) as [number, number, number, number]
  return { left, top, right, bottom }
}

function placeAt(record: Bytes, at: number): Place {
  const [height, width, y, x] = record.list('int16', at, 4) as [number, number, number, number]
  return { x, y, width, height }
}

/**
 * The end of the arc is stored before its start, and the box comes last.
 */
function arcAt(record: Bytes): ArcEnds {
  return { end: pointAt(record, 6), start: pointAt(record, 10), box: boxAt(record, 14) }
}

function polygonsOf(record: Bytes): Path {
  const polygons = record.uint16(6)
  const path = new Path()
  // The points of all polygons follow the list of counts. With counts of 3 and 4, the first
  // polygon starts at 12 and the second at 12 + 3 * 4 = 24. A count of zero or less is passed over
  // without moving on.
  let at = 8 + polygons * 2
  for (const count of record.list('int16', 8, polygons)) {
    if (count <= 0) continue
    path.append(polygon(record.list('int16', at, count * 2)))
    at += count * 4
  }
  return path
}

function fontAt(record: Bytes): Font {
  // Needed first, because the bytes of the family name can only be decoded with it. The name has
  // at most 32 bytes, fewer when the record ends earlier. Angles are stored in tenths of a degree,
  // so 900 is 90.
  const charset = record.uint8(19)
  return {
    kind: 'font',
    family: decodeBytes(record.part(24, Math.min(32, record.length - 24)), charset) || 'sans-serif',
    height: record.int16(6),
    angleDegrees: record.int16(10) / 10,
    weight: record.int16(14),
    isItalic: record.uint8(16) !== 0,
    isUnderlined: record.uint8(17) !== 0,
    isStruck: record.uint8(18) !== 0,
    charset,
  }
}

const FILLED = 2
const CLIPPED = 4

function drawExtendedText(dc: WmfContext, record: Bytes): void {
  const [x, y] = pointAt(record, 6)
  const [length, options] = [record.uint16(10), record.uint16(12)]
  // Either flag means that 8 bytes of box stand before the text, which then starts at 22 instead
  // of 14.
  const hasBox = (options & (FILLED | CLIPPED)) !== 0
  const start = hasBox ? 22 : 14
  const bytes = record.part(start, length)
  const advancesStart = start + length + (length % 2)
  // No flag tells whether advances follow, so the room left decides. Three bytes of text without a
  // box end at 17, the advances start at 18, and the record needs 24 bytes to hold them. There is
  // one for each byte, which advancesOfLetters matches to letters, as some charsets use two bytes
  // for one.
  const hasAdvances = length > 0 && advancesStart + length * 2 <= record.length
  const { charset } = dc.state.font
  const [left = 0, top = 0, right = 0, bottom = 0] = hasBox ? record.list('int16', 14, 4) : []
  drawText(dc, {
    text: decodeBytes(bytes, charset),
    x,
    y,
    ...(hasAdvances && { advances: advancesOfLetters(bytes, charset, record.list('int16', advancesStart, length)) }),
    ...(hasBox && { box: { left, top, right, bottom } }),
    isBoxFilled: (options & FILLED) !== 0,
    isClipped: (options & CLIPPED) !== 0,
  })
}

/** A record of exactly this size has only the fields for painting without a bitmap. */
function hasBitmap(record: Bytes, type: number): boolean {
  // The high byte of the type gives the number of shorts in that form, and 3 more hold the size
  // and type: 0x940 gives 9 + 3 = 12 shorts, or 24 bytes.
  return record.length / 2 !== (type >> 8) + 3
}

function copyBits(dc: WmfContext, record: Bytes, dibStart: number, to: Place, from?: Place): void {
  // While the context is muted, the bitmap is not even unpacked.
  const picture = dc.isMuted ? undefined : dibCanvas(dc.surface.tools, packedDib(record.part(dibStart)))
  if (!picture) return
  const whole = { x: 0, y: 0, width: picture.width, height: picture.height }
  // A source without width or height, or none at all, stands for the whole bitmap.
  transfer(dc, to, rasterOf(record.uint32(6)), { picture, from: from?.width && from.height ? from : whole })
}
