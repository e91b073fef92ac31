// Pens, brushes and fonts: made under a number, selected by it, deleted.

import type { Bytes } from '../bytes'
import type { DeviceContext } from '../gdi/device-context'
import { FIRST_PEN, makeBrush, makePen, patternBrush, readColour, stockObject, type Font, type Pen } from '../gdi/objects'
import { dibAt, type Handler } from './fields'

/** Numbers from here on name objects that every device has. */
const STOCK = 0x80000000
const GEOMETRIC = 0x10000
const EMPTY_BRUSH = 1

/**
 * Pens, brushes and fonts share one set of numbers, so making an object under a number in use
 * replaces the one before.
 */
export const OBJECT_RECORDS: Record<number, Handler> = {
  37: (dc, record) => {
    const number = record.uint32(8)
    // 0x80000007 asks for stock object 7; smaller numbers are looked up among the objects made by
    // the picture.
    dc.select(number >= STOCK ? stockObject(number - STOCK) : dc.objects.get(number))
  },
  // Only the lowest four bits of the style are passed on here, while extendedPen passes all of
  // them.
  38: (dc, record) => dc.objects.set(record.uint32(8), makePen(record.uint32(12) & 15, record.int32(16), readColour(record, 24))),
  39: (dc, record) => dc.objects.set(record.uint32(8), makeBrush(record.uint32(12), readColour(record, 16), record.uint32(20))),
  40: (dc, record) => dc.objects.delete(record.uint32(8)),
  82: (dc, record) => dc.objects.set(record.uint32(8), fontAt(record)),
  93: (dc, record) => setPattern(dc, record, true),
  94: (dc, record) => setPattern(dc, record, false),
  95: (dc, record) => dc.objects.set(record.uint32(8), extendedPen(record)),
}

function setPattern(dc: DeviceContext, record: Bytes, isMask: boolean): void {
  const dib = dibAt(record, 16)
  // Without a bitmap the number keeps whatever it named before.
  if (dib) dc.objects.set(record.uint32(8), patternBrush({ ...dib, isMask }))
}

/** Only geometric pens have a width; the others are always as thin as can be. */
function extendedPen(record: Bytes): Pen {
  const [style, width, brush] = record.list('uint32', 28, 3) as [number, number, number]
  if (brush === EMPTY_BRUSH) return { ...FIRST_PEN, colour: undefined }
  // At most 16 lengths are read, however many the record claims.
  const dashes = record.list('uint32', 52, Math.min(record.uint32(48), 16))
  const isGeometric = (style & GEOMETRIC) !== 0
  // Dashes are handed on in pen widths: a dash of 12 on a pen of width 4 becomes 3. The lower
  // bound of 1 prevents a division by zero.
  const unit = isGeometric ? Math.max(1, width) : 1
  return makePen(
    style,
    isGeometric ? width : 0,
    readColour(record, 40),
    dashes.map(length => length / unit),
  )
}

/**
 * The name has up to 32 UTF-16 units, fewer where the record ends early: 60 bytes leave room for
 * 10. Angles come in tenths of a degree, so 900 is 90.
 */
function fontAt(record: Bytes): Font {
  return {
    kind: 'font',
    family: record.text(40, Math.min(32, (record.length - 40) >> 1)) || 'sans-serif',
    height: record.int32(12),
    angleDegrees: record.int32(20) / 10,
    weight: record.int32(28),
    isItalic: record.uint8(32) !== 0,
    isUnderlined: record.uint8(33) !== 0,
    isStruck: record.uint8(34) !== 0,
    charset: record.uint8(35),
  }
}
