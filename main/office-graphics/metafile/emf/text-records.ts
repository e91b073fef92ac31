// Texts, and the points where they stand.

import type { Bytes } from '../bytes'
import { advancesOfLetters, decodeBytes } from '../gdi/charsets'
import type { DeviceContext } from '../gdi/device-context'
import { drawText } from '../gdi/text'
import { boxAt, type Handler } from './fields'

/**
 * Turns text records into calls of drawText, each with a string, a place and, where the options
 * ask for it, a box to fill or clip to. Records of one text and of several share drawTextAt, which
 * reads a block of 40 bytes at a given place; the small record has a layout of its own. Strings
 * come either from bytes, decoded by a charset, or from wide text, which passes through shownText
 * in case it holds glyph numbers.
 */
const FILLED = 2
const CLIPPED = 4
const GLYPHS = 0x10
const NO_BOX = 0x100
const BYTES = 0x200
const IN_PAIRS = 0x2000

/** Size of what a record says of one text. */
const TEXT_SIZE = 40

export const TEXT_RECORDS: Record<number, Handler> = {
  83: (dc, record) => drawTextAt(dc, record, 36, false),
  84: (dc, record) => drawTextAt(dc, record, 36, true),
  96: (dc, record) => drawTexts(dc, record, false),
  97: (dc, record) => drawTexts(dc, record, true),
  108: drawSmallText,
}

function drawTexts(dc: DeviceContext, record: Bytes, isWide: boolean): void {
  // Bounds the loop by the record's size, however large the stated count is.
  const count = Math.min(record.uint32(36), record.length / TEXT_SIZE)
  for (let index = 0; index < count; index++) drawTextAt(dc, record, 40 + index * TEXT_SIZE, isWide)
}

function drawTextAt(dc: DeviceContext, record: Bytes, at: number, isWide: boolean): void {
  // `start`, like the start of the advances, counts from the beginning of the record and not from
  // `at`.
  const [count, start, options] = record.list('uint32', at + 8, 3) as [number, number, number]
  const advancesStart = record.uint32(at + 36)
  const step = options & IN_PAIRS ? 2 : 1
  const all = advancesStart === 0 ? undefined : record.list('int32', advancesStart, count * step)
  // In pairs, only the first number of each is kept: [7, 0, 8, 0] becomes [7, 8].
  const advances = all?.filter((_, index) => index % step === 0)
  const { charset } = dc.state.font
  const bytes = isWide ? undefined : record.part(start, count)
  drawText(dc, {
    text: bytes ? decodeBytes(bytes, charset) : shownText(record.text(start, count), options),
    x: record.int32(at),
    y: record.int32(at + 4),
    advances: advances && bytes ? advancesOfLetters(bytes, charset, advances) : advances,
    ...((options & (FILLED | CLIPPED)) !== 0 && { box: boxAt(record, at + 20) }),
    isBoxFilled: (options & FILLED) !== 0,
    isClipped: (options & CLIPPED) !== 0,
  })
}

function drawSmallText(dc: DeviceContext, record: Bytes): void {
  const [count, options] = [record.uint32(16), record.uint32(20)]
  // The box takes 16 bytes, so the text moves from 36 to 52 where there is one.
  const start = options & NO_BOX ? 36 : 52
  drawText(dc, {
    text: options & BYTES ? decodeBytes(record.part(start, count), 0) : shownText(record.text(start, count), options),
    x: record.int32(8),
    y: record.int32(12),
    ...((options & NO_BOX) === 0 && { box: boxAt(record, 36) }),
    isBoxFilled: (options & FILLED) !== 0,
    isClipped: (options & CLIPPED) !== 0,
  })
}

/** Numbers of glyphs in place of letters: common fonts begin with a few of their own and go on with the letters of ASCII. */
function shownText(text: string, options: number): string {
  if ((options & GLYPHS) === 0) return text
  // Glyph 36 becomes character 65, an A; the last one mapped, 97, becomes 126, and those outside 3
  // to 97 become spaces.
  return text.replace(/[^]/g, glyph =>
    glyph.charCodeAt(0) < 3 || glyph.charCodeAt(0) > 97 ? ' ' : String.fromCharCode(glyph.charCodeAt(0) + 29),
  )
}
