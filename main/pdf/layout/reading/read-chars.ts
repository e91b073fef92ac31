// The characters of a page's text layer, as PDFium finds them.

import { readUtf8, withAlloc, type Pdfium } from '../../pdfium'
import { scriptOf, type Rect } from '../measures'
import type { ExtractedChar } from '../records'
import { familyFromPsName, italicFromPsName, weightFromPsName, withoutSubsetPrefix, type NameWeight } from './font-names'

const FONT_FLAG_ITALIC = 1 << 6
/** Text render modes that paint nothing. */
const INVISIBLE_MODES = [3, 7]
const LAST_CODE_POINT = 0x10ffff
const REPLACEMENT = 0xfffd

interface FontInfo {
  family: string
  italic: boolean
  nameWeight?: NameWeight
}

/** What all characters of one text object share. */
interface TextObject {
  id: number
  font: FontInfo
  isInvisible: boolean
}

export interface TextLayer {
  /** In PDFium's order and the page's own coordinates. Characters without a box are left out. */
  chars: ExtractedChar[]
  /** PDFium's handles, by the characters' `textObjId`. */
  textObjects: number[]
}

/** Without characters when PDFium cannot read the text of the page. */
export function readTextLayer(pdfium: Pdfium, page: number): TextLayer {
  const textPage = pdfium.FPDFText_LoadPage(page)
  if (textPage === 0) return { chars: [], textObjects: [] }
  try {
    return withAlloc(pdfium, BUFFER_SIZE, buffer => readAll(pdfium, textPage, buffer))
  } finally {
    pdfium.FPDFText_ClosePage(textPage)
  }
}

// Places in one buffer: four doubles, two doubles, four integers, four floats, six floats.
const BOX = 0
const ORIGIN = 32
const COLOR = 48
const LOOSE_BOX = 64
const MATRIX = 80
const BUFFER_SIZE = 104

function readAll(pdfium: Pdfium, textPage: number, buffer: number): TextLayer {
  const count = pdfium.FPDFText_CountChars(textPage)
  const { memory } = pdfium
  // Called a dozen times for each character, so they are looked up once.
  const { FPDFText_GetUnicode, FPDFText_GetCharBox, FPDFText_GetLooseCharBox, FPDFText_GetCharOrigin, FPDFText_GetTextObject } = pdfium
  const { FPDFText_GetFillColor, FPDFText_GetMatrix, FPDFText_GetFontWeight, FPDFText_GetCharAngle, FPDFText_GetFontSize } = pdfium
  const { FPDFText_IsGenerated, FPDFText_IsHyphen } = pdfium
  const doubles = (buffer + BOX) >> 3
  const originAt = (buffer + ORIGIN) >> 3
  const looseAt = (buffer + LOOSE_BOX) >> 2
  const matrixAt = (buffer + MATRIX) >> 2
  const colors = hexColors()
  const objects = new Map<number, TextObject>()
  const fonts = new Map<number, FontInfo | undefined>()
  let lastFont: FontInfo = { family: '', italic: false }
  const chars: ExtractedChar[] = []

  for (let index = 0; index < count; index++) {
    const unicode = FPDFText_GetUnicode(textPage, index) >>> 0
    const code = unicode > LAST_CODE_POINT ? REPLACEMENT : unicode
    // Left, right, bottom, top.
    if (!FPDFText_GetCharBox(textPage, index, buffer, buffer + 8, buffer + 16, buffer + 24)) continue
    const hasLooseBox = FPDFText_GetLooseCharBox(textPage, index, buffer + LOOSE_BOX)
    const hasOrigin = FPDFText_GetCharOrigin(textPage, index, buffer + ORIGIN, buffer + ORIGIN + 8)
    const handle = FPDFText_GetTextObject(textPage, index)
    let object = objects.get(handle)
    if (!object) {
      const font = handle === 0 ? 0 : pdfium.FPDFTextObj_GetFont(handle)
      if (!fonts.has(font)) fonts.set(font, readFontInfo(pdfium, textPage, index, font))
      lastFont = fonts.get(font) ?? lastFont
      const mode = handle === 0 ? -1 : pdfium.FPDFTextObj_GetTextRenderMode(handle)
      object = { id: objects.size, font: lastFont, isInvisible: INVISIBLE_MODES.includes(mode) }
      objects.set(handle, object)
    }
    const hasColor = FPDFText_GetFillColor(textPage, index, buffer + COLOR, buffer + COLOR + 4, buffer + COLOR + 8, buffer + COLOR + 12)
    const hasMatrix = FPDFText_GetMatrix(textPage, index, buffer + MATRIX)
    const size = FPDFText_GetFontSize(textPage, index)

    const { HEAPF64, HEAPF32, HEAPU8 } = memory
    const box: Rect = { x0: HEAPF64[doubles]!, y0: HEAPF64[doubles + 2]!, x1: HEAPF64[doubles + 1]!, y1: HEAPF64[doubles + 3]! }
    const width = hasMatrix ? Math.hypot(HEAPF32[matrixAt]!, HEAPF32[matrixAt + 1]!) : 0
    const height = hasMatrix ? Math.hypot(HEAPF32[matrixAt + 2]!, HEAPF32[matrixAt + 3]!) : 0
    const isScaled = width > 0 && height > 0
    const { font } = object
    const char: ExtractedChar = {
      code,
      text: code === 0 ? '' : String.fromCodePoint(code),
      box,
      looseBox: hasLooseBox
        ? { x0: HEAPF32[looseAt]!, y0: HEAPF32[looseAt + 3]!, x1: HEAPF32[looseAt + 2]!, y1: HEAPF32[looseAt + 1]! }
        : { ...box },
      originX: hasOrigin ? HEAPF64[originAt]! : box.x0,
      originY: hasOrigin ? HEAPF64[originAt + 1]! : box.y0,
      angle: normalizeAngle(FPDFText_GetCharAngle(textPage, index)),
      hscale: isScaled ? width / height : 1,
      fontSize: isScaled ? size * height : size,
      fontWeight: weightOf(font, FPDFText_GetFontWeight(textPage, index)),
      fontFamily: font.family,
      italic: font.italic,
      color: hasColor ? colors(HEAPU8[buffer + COLOR]!, HEAPU8[buffer + COLOR + 4]!, HEAPU8[buffer + COLOR + 8]!) : '000000',
      // PDFium forgets to say so of some spaces in text from the right.
      isGenerated: handle === 0 || FPDFText_IsGenerated(textPage, index) === 1,
      isHyphen: FPDFText_IsHyphen(textPage, index) === 1,
      script: scriptOf(code),
      pdfCharIndex: index,
      textObjId: object.id,
    }
    if (object.isInvisible) char.invisible = true
    chars.push(char)
  }
  return { chars, textObjects: [...objects.keys()] }
}

/** From -π to below π. */
export function normalizeAngle(angle: number): number {
  return angle - 2 * Math.PI * Math.round(angle / (2 * Math.PI))
}

export function toHexColor(red: number, green: number, blue: number): string {
  return ((red << 16) | (green << 8) | blue).toString(16).padStart(6, '0').toUpperCase()
}

/** Neighbours mostly share their colour. */
function hexColors(): typeof toHexColor {
  const known = new Map<number, string>()
  return (red, green, blue) => {
    const key = (red << 16) | (green << 8) | blue
    let hex = known.get(key)
    if (hex === undefined) known.set(key, (hex = toHexColor(red, green, blue)))
    return hex
  }
}

/** A style word in the font's name outranks the weight that PDFium reads or guesses. */
function weightOf({ nameWeight }: FontInfo, weight: number): number {
  if (nameWeight === 'bold') return Math.max(weight, 700)
  return nameWeight === 'regular' || weight <= 0 ? 400 : weight
}

/** Nothing when the font has no name. */
function readFontInfo(pdfium: Pdfium, textPage: number, index: number, font: number): FontInfo | undefined {
  return withAlloc(pdfium, 4, flagsAt => {
    const name = readUtf8(pdfium, (buffer, size) => pdfium.FPDFText_GetFontInfo(textPage, index, buffer, size, flagsAt))
    if (name === '') return undefined
    const psName = withoutSubsetPrefix(name)
    const hasItalicFlag = (pdfium.memory.HEAP32[flagsAt >> 2]! & FONT_FLAG_ITALIC) !== 0
    return {
      family: familyFromPsName(readFamilyName(pdfium, font) || psName),
      italic: hasItalicFlag || italicFromPsName(psName),
      nameWeight: weightFromPsName(psName),
    }
  })
}

/** Of a font that the document lacks, PDFium only knows the one that it draws in its place. */
function readFamilyName(pdfium: Pdfium, font: number): string {
  if (font === 0 || pdfium.FPDFFont_GetIsEmbedded(font) !== 1) return ''
  return withoutSubsetPrefix(readUtf8(pdfium, (buffer, size) => pdfium.FPDFFont_GetFamilyName(font, buffer, size))).trim()
}
