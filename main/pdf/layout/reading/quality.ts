// Whether a page's text can be used, and whether it has any: scans are pictures, sometimes with recognised text hidden under them.

import { isStamped } from '../../pdfium'
import { intersectArea, isSlantOf, rectArea, rectCenterX, rectCenterY, rectHeight, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { ExtractedChar, ExtractedPage } from '../records'

const OCR_OVERLAY_MIN_CHARS = 20
const OCR_OVERLAY_MIN_SHARE = 0.8
const OCR_MIN_FONT_SIZE = 2
/** A share of the font size. */
const OCR_BOX_EM_RATIO = 0.72
const OCR_BOX_MIN_H_RATIO = 0.3
const OCR_DESCENT_RATIO = 0.2
const OCR_ASCENT_RATIO = 0.8

const GLYPHLESS = /glyph[ -]?less/i

const SCANNED_MAX_CHARS = 2
const SCANNED_IMAGE_COVER = 0.8
export const BAD_UNICODE_MIN_CHARS = 10
const BAD_UNICODE_RATIO = 0.15
const ANGLED_RATIO = 0.3

function isWhitespaceCode(code: number): boolean {
  return code === 32 || code === 160 || code === 13 || code === 10 || code === 9
}

export function isControlCode(code: number): boolean {
  return (code < 32 && code !== 9 && code !== 10 && code !== 13) || (code >= 127 && code <= 159)
}

/** Replacement characters, codes for private use, control codes: what fonts without a usable map give. */
function isBadUnicode(code: number): boolean {
  return code === 0xfffd || code === 0xfffe || (code >= 0xe000 && code <= 0xf8ff) || isControlCode(code)
}

/** What the page itself wrote. */
export function isTextChar({ isGenerated, code }: ExtractedChar): boolean {
  return !isGenerated && !isWhitespaceCode(code)
}

export function hasRealText(chars: readonly ExtractedChar[]): boolean {
  return chars.filter(isTextChar).length > SCANNED_MAX_CHARS
}

/** Beside what was stamped onto a scan. */
export function hasOwnText(chars: readonly ExtractedChar[], page: Rect): boolean {
  return hasRealText(chars.filter(char => !isOnlyStamped(char, page)))
}

function isOnlyStamped({ box, angle }: Pick<ExtractedChar, 'box' | 'angle'>, page: Rect): boolean {
  const place = { x: rectCenterX(box) - page.x0, y: rectCenterY(box) - page.y0, angle }
  return isStamped(place, { width: rectWidth(page), height: rectHeight(page) })
}

/**
 * Makes the hidden text of a searchable scan visible, and mends its sizes and boxes, which recognition programs care little about. False
 * when the page is no such scan.
 */
export function recoverOcrOverlay(chars: readonly ExtractedChar[], coveringImages: () => number): boolean {
  const body = chars.filter(isTextChar)
  const hidden = body.filter(char => char.invisible).length
  if (body.length < OCR_OVERLAY_MIN_CHARS || hidden < OCR_OVERLAY_MIN_SHARE * body.length || coveringImages() === 0) return false
  for (const char of chars) {
    delete char.invisible
    if (!isWhitespaceCode(char.code)) mendHiddenChar(char)
  }
  spreadWords(chars.filter(char => GLYPHLESS.test(char.fontFamily)))
  return true
}

/**
 * Words in a font without letters, which nobody has ever seen, are squeezed, because each is as wide as it was in the scan together with
 * the space behind it.
 */
function spreadWords(chars: readonly ExtractedChar[]): void {
  const words = new Map<number | undefined, ExtractedChar[]>()
  for (const char of chars) {
    const word = words.get(char.textObjId)
    if (word) word.push(char)
    else words.set(char.textObjId, [char])
  }
  for (const word of words.values()) {
    const { x0, x1 } = rectUnionAll(word.map(char => char.box))
    const width = (x1 - x0) / word.filter(char => !isWhitespaceCode(char.code)).length
    let at = 0
    for (const char of word) {
      const [left, right] = isWhitespaceCode(char.code) ? [x1, x1] : [x0 + at * width, x0 + ++at * width]
      Object.assign(char.box, { x0: left, x1: right })
      Object.assign(char.looseBox, { x0: left, x1: right })
      Object.assign(char, { originX: left, hscale: 1, fontFamily: '' })
    }
  }
}

function mendHiddenChar(char: ExtractedChar): void {
  const height = rectHeight(char.box)
  if (char.fontSize < OCR_MIN_FONT_SIZE) {
    if (height >= OCR_MIN_FONT_SIZE) char.fontSize = height / OCR_BOX_EM_RATIO
  } else if (height < OCR_BOX_MIN_H_RATIO * char.fontSize) {
    const y0 = char.originY - OCR_DESCENT_RATIO * char.fontSize
    const y1 = char.originY + OCR_ASCENT_RATIO * char.fontSize
    char.box = { x0: char.box.x0, y0, x1: char.box.x1, y1 }
    char.looseBox = { ...char.box }
  }
}

type Quality = Pick<ExtractedPage, 'scanned' | 'degraded' | 'degradedReason' | 'badUnicodeRatio'>

export function assessQuality(chars: readonly ExtractedChar[], imageBoxes: readonly Rect[], page: Rect): Quality {
  const text = chars.filter(isTextChar)
  const shareOf = (holds: (char: ExtractedChar) => boolean, among = text) =>
    among.length < BAD_UNICODE_MIN_CHARS ? 0 : among.filter(holds).length / among.length
  const badUnicodeRatio = shareOf(char => isBadUnicode(char.code))
  const hasScan = imageBoxes.some(box => intersectArea(box, page) > SCANNED_IMAGE_COVER * rectArea(page))
  if (hasScan && !hasOwnText(text, page)) return { scanned: true, degraded: false, badUnicodeRatio }
  if (badUnicodeRatio > BAD_UNICODE_RATIO) return { scanned: false, degraded: true, degradedReason: 'bad-tounicode', badUnicodeRatio }
  if (isMostlyTurned(text, page)) return { scanned: false, degraded: true, degradedReason: 'vertical-text', badUnicodeRatio }
  return { scanned: false, degraded: false, badUnicodeRatio }
}

/** A stamp up the margin may be longer than a short court order, and does not count. */
function isMostlyTurned(text: readonly ExtractedChar[], page: Rect): boolean {
  const isTurned = (char: ExtractedChar): boolean => !isSlantOf(char.angle, 0)
  // On nearly all pages nothing is.
  if (!text.some(isTurned)) return false
  const inside = text.filter(({ box }) => !isOnlyStamped({ box, angle: 0 }, page))
  const counted = inside.length < BAD_UNICODE_MIN_CHARS ? text : inside
  return counted.length >= BAD_UNICODE_MIN_CHARS && counted.filter(isTurned).length > ANGLED_RATIO * counted.length
}
