// The characters of a page's text layer, as PDFium finds them.

import { FPDF_PAGEOBJ_TEXT, fillColor, objectBounds, readTags, readUtf8, topObjects, withAlloc, type Pdfium } from '../../pdfium'
import { overlapRatio, rectHeight, rectWidth, scriptOf, type Rect } from '../measures'
import type { ExtractedChar, FontKind } from '../records'
import { HYPHEN_MARKER } from '../text'
import { LigaturesMissing, type OpenPage } from './open-pages'
import { familyFromPsName, italicFromPsName, kindFromPsName, weightFromPsName, withoutSubsetPrefix, type NameWeight } from './font-names'
import { isControlCode } from './quality'

const FONT_FLAG_FIXED_PITCH = 1
const FONT_FLAG_SERIF = 1 << 1
const FONT_FLAG_NONSYMBOLIC = 1 << 5
const FONT_FLAG_ITALIC = 1 << 6
/** Text render modes that paint nothing. */
const INVISIBLE_MODES = [3, 7]
/** How far letters lean for their height: italics of fonts that have none. */
const ITALIC_LEAN = 0.1
const SHADOW_MIN_OVERLAP = 0.8
const LEAST_BOLD = 600
const LAST_CODE_POINT = 0x10ffff
const REPLACEMENT = 0xfffd
const SPACE = 0x20
const BULLET = 0x2022
const PRIVATE = { first: 0xe000, last: 0xf8ff }
const SYMBOL_FONT = /symbol|dings|dingbats/i
const DOT_MAX_EMS = 0.6
const DOT_MIN_RATIO = 0.7
const SIGNS = /[!-/:-@[-`{-~]/
const INKLESS_EMS = 0.002

/** Symbol fonts have codes of their own. These are the bullets, ticks and arrows that word processors take from them. */
const SYMBOLS = new Map(
  Object.entries({
    f06c: '●',
    f06e: '■',
    f071: '❑',
    f076: '❖',
    f0a7: '▪',
    f0a8: '□',
    f0b7: '•',
    f0d8: '➢',
    f0df: '←',
    f0e0: '→',
    f0fc: '✓',
    f0fe: '☑',
  }).map(([code, symbol]) => [Number.parseInt(code, 16), symbol.codePointAt(0)!]),
)

interface FontInfo {
  name: string
  family: string
  kind: FontKind
  italic: boolean
  nameWeight?: NameWeight
}

/** What all characters of one text object share. */
type TextObject = Pick<
  ExtractedChar,
  'textObjId' | 'fontFamily' | 'italic' | 'fontWeight' | 'fontSize' | 'hscale' | 'angle' | 'color' | 'invisible' | 'tag' | 'cell'
> & {
  /** How far its letters lean for their height. */
  lean: number
  /** The font's name has no word for its weight. */
  isWeightGuessed: boolean
}

/** Hyphens, and the code that PDFium puts in their place at the end of a line. */
const HYPHENS = [HYPHEN_MARKER, 0x2d, 0xad, 0x2010]

interface TextLayer {
  /** In PDFium's order and the page's own coordinates. Characters without a box are left out. */
  chars: ExtractedChar[]
  /** PDFium's handles, by the characters' `textObjId`. */
  textObjects: number[]
}

/** `isWanted` gets the places of characters in the page's coordinates. */
export function readTextLayer(open: OpenPage, isWanted?: (x: number, y: number) => boolean): TextLayer {
  const { pdfium, textPage } = open
  if (textPage === 0) return { chars: [], textObjects: [] }
  const layer = withAlloc(pdfium, BUFFER_SIZE, buffer => readAll(open, buffer, isWanted))
  if (!isWanted) colourShadowed(open, layer)
  return layer
}

/** PDFium tells only the first of letters that are drawn twice, which is the shadow. What lies on it has the colour that is seen. */
function colourShadowed({ pdfium, page }: OpenPage, { chars, textObjects }: TextLayer): void {
  const known = new Set(textObjects)
  const placed = topObjects(pdfium, page).filter(object => pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_TEXT)
  const untold = placed.filter(object => !known.has(object))
  if (untold.length === 0) return
  const boxes = new Map(placed.map((object, order) => [object, { order, box: objectBounds(pdfium, object) }]))
  for (const object of untold) {
    const { order, box } = boxes.get(object)!
    const color = fillColor(pdfium, object)
    if (!box || !color) continue
    const below = textObjects.findIndex(other => {
      const shadow = boxes.get(other)
      return shadow?.box && shadow.order < order && overlapRatio(shadow.box, box) >= SHADOW_MIN_OVERLAP
    })
    const hex = toHexColor(color.red, color.green, color.blue)
    if (below >= 0) for (const char of chars) if (char.textObjId === below) char.color = hex
  }
}

// Places in one buffer: four doubles, two doubles, four floats.
const ORIGIN = 32
const LOOSE_BOX = 48
const BUFFER_SIZE = 64

function readAll(open: OpenPage, buffer: number, isWanted?: (x: number, y: number) => boolean): TextLayer {
  const { pdfium, textPage, fontKinds, ligatures } = open
  const { memory } = pdfium
  // Called for each character, so they are looked up once.
  const { FPDFText_GetUnicode, FPDFText_GetCharBox, FPDFText_GetLooseCharBox, FPDFText_GetCharOrigin, FPDFText_GetTextObject } = pdfium
  const count = pdfium.FPDFText_CountChars(textPage)
  const boxAt = buffer >> 3
  const originAt = (buffer + ORIGIN) >> 3
  const looseAt = (buffer + LOOSE_BOX) >> 2
  const objects = new Map<number, TextObject>()
  const tags = isWanted ? undefined : readTags(pdfium, open.doc, open.page)
  const fonts = new Map<number, FontInfo | undefined>()
  const fontOf = (handle: number): FontInfo | undefined => (handle === 0 ? undefined : fonts.get(pdfium.FPDFTextObj_GetFont(handle)))
  let lastFont: FontInfo = { name: '', family: '', kind: 'serif', italic: false }
  const chars: ExtractedChar[] = []

  for (let index = 0; index < count; index++) {
    const hasOrigin = FPDFText_GetCharOrigin(textPage, index, buffer + ORIGIN, buffer + ORIGIN + 8)
    if (isWanted && !isWanted(memory.HEAPF64[originAt]!, memory.HEAPF64[originAt + 1]!)) continue
    const unicode = FPDFText_GetUnicode(textPage, index) >>> 0
    const given = unicode > LAST_CODE_POINT ? REPLACEMENT : (SYMBOLS.get(unicode) ?? unicode)
    // Left, right, bottom, top.
    if (!FPDFText_GetCharBox(textPage, index, buffer, buffer + 8, buffer + 16, buffer + 24)) continue
    const hasLooseBox = FPDFText_GetLooseCharBox(textPage, index, buffer + LOOSE_BOX)
    const handle = FPDFText_GetTextObject(textPage, index)
    let object = objects.get(handle)
    if (!object) {
      const font = handle === 0 ? 0 : pdfium.FPDFTextObj_GetFont(handle)
      if (!fonts.has(font)) fonts.set(font, readFontInfo(pdfium, textPage, index, font))
      lastFont = fonts.get(font) ?? lastFont
      if (!fontKinds.has(lastFont.family)) fontKinds.set(lastFont.family, lastFont.kind)
      object = readTextObject(pdfium, textPage, index, handle, objects.size, lastFont)
      const { tag, cell } = tags?.get(handle) ?? {}
      if (tag) object.tag = tag
      if (cell) object.cell = cell
      objects.set(handle, object)
    }
    const { HEAPF64, HEAPF32 } = memory
    const box: Rect = { x0: HEAPF64[boxAt]!, y0: HEAPF64[boxAt + 2]!, x1: HEAPF64[boxAt + 1]!, y1: HEAPF64[boxAt + 3]! }
    const named = isDot(given, box, object) ? BULLET : given
    const code = isBlank(named, box, object.fontSize) ? SPACE : named
    const originY = hasOrigin ? HEAPF64[originAt + 1]! : box.y0
    const isHyphen = HYPHENS.includes(code) && pdfium.FPDFText_IsHyphen(textPage, index) === 1
    const isUnnamed = handle !== 0 && !isHyphen && isControlCode(code)
    if (isUnnamed && !ligatures) throw new LigaturesMissing()
    const letters = isUnnamed && ligatures?.get(fontOf(handle)?.name ?? '')?.get(code)
    const char: ExtractedChar = {
      code: (letters && letters.codePointAt(0)) || code,
      text: letters || (code === 0 ? '' : String.fromCodePoint(code)),
      box,
      looseBox: hasLooseBox
        ? withoutSlant(
            { x0: HEAPF32[looseAt]!, y0: HEAPF32[looseAt + 3]!, x1: HEAPF32[looseAt + 2]!, y1: HEAPF32[looseAt + 1]! },
            originY,
            object,
          )
        : { ...box },
      originX: hasOrigin ? HEAPF64[originAt]! : box.x0,
      originY,
      angle: object.angle,
      hscale: object.hscale,
      fontSize: object.fontSize,
      fontWeight: object.fontWeight,
      fontFamily: object.fontFamily,
      italic: object.italic,
      color: object.color,
      // What the page draws belongs to a text object.
      isGenerated: handle === 0,
      isHyphen,
      script: scriptOf(code),
      pdfCharIndex: index,
      textObjId: object.textObjId,
    }
    if (object.invisible) char.invisible = true
    if (object.tag) char.tag = object.tag
    if (object.cell) char.cell = object.cell
    chars.push(char)
  }
  takeBackGuesses(chars, [...objects.values()])
  return { chars, textObjects: [...objects.keys()] }
}

/** PDFium takes fonts for bold whose makers have written any number for the width of their stems. Nobody sets most of a page in bold. */
function takeBackGuesses(chars: readonly ExtractedChar[], objects: readonly TextObject[]): void {
  const guessed = new Set(
    objects.filter(object => object.isWeightGuessed && object.fontWeight >= LEAST_BOLD).map(object => object.textObjId),
  )
  const bold = chars.filter(({ textObjId }) => guessed.has(textObjId))
  if (bold.length > chars.length / 2) for (const char of bold) char.fontWeight = 400
}

/** A small round or square sign of a symbol font, whose own code means nothing in any other font. */
function isDot(code: number, box: Rect, { fontFamily, fontSize }: TextObject): boolean {
  if (code < PRIVATE.first || code > PRIVATE.last || !SYMBOL_FONT.test(fontFamily)) return false
  const [width, height] = [rectWidth(box), rectHeight(box)]
  return Math.max(width, height) <= DOT_MAX_EMS * fontSize && Math.min(width, height) >= DOT_MIN_RATIO * Math.max(width, height)
}

/** Some fonts give their space the code of a sign, such as "#". PDFium makes the box of a glyph without ink as thin as it can. */
function isBlank(code: number, box: Rect, fontSize: number): boolean {
  return SIGNS.test(String.fromCodePoint(code)) && Math.min(rectWidth(box), rectHeight(box)) <= INKLESS_EMS * fontSize
}

/** PDFium's box of a letter that leans is wider by its slant, so that neighbours would seem to overlap. */
function withoutSlant({ x0, y0, x1, y1 }: Rect, originY: number, { lean, angle }: TextObject): Rect {
  const slant = lean >= ITALIC_LEAN && angle === 0 ? lean : 0
  return { x0: x0 + slant * (originY - y0), y0, x1: x1 - slant * (y1 - originY), y1 }
}

/** Told by its first character. */
function readTextObject(pdfium: Pdfium, textPage: number, index: number, handle: number, textObjId: number, font: FontInfo): TextObject {
  return withAlloc(pdfium, 40, buffer => {
    const hasMatrix = pdfium.FPDFText_GetMatrix(textPage, index, buffer)
    const [a = 1, b = 0, c = 0, d = 1] = pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)
    const width = hasMatrix ? Math.hypot(a, b) : 0
    // Across the line, however far its letters lean.
    const height = width > 0 ? Math.abs(a * d - b * c) / width : 0
    const isScaled = width > 0 && height > 0
    const lean = isScaled ? (a * c + b * d) / (width * height) : 0
    const size = pdfium.FPDFText_GetFontSize(textPage, index)
    const hasColor = pdfium.FPDFText_GetFillColor(textPage, index, buffer + 24, buffer + 28, buffer + 32, buffer + 36)
    const { HEAPU8 } = pdfium.memory
    const mode = handle === 0 ? -1 : pdfium.FPDFTextObj_GetTextRenderMode(handle)
    return {
      textObjId,
      fontFamily: font.family,
      italic: font.italic || lean >= ITALIC_LEAN,
      lean,
      fontWeight: weightOf(font, pdfium.FPDFText_GetFontWeight(textPage, index)),
      isWeightGuessed: font.nameWeight === undefined,
      fontSize: isScaled ? size * height : size,
      hscale: isScaled ? width / height : 1,
      // PDFium's own angle takes letters that lean for turned ones.
      angle: isScaled ? Math.atan2(-b, a) : 0,
      color: hasColor ? toHexColor(HEAPU8[buffer + 24]!, HEAPU8[buffer + 28]!, HEAPU8[buffer + 32]!) : '000000',
      ...(INVISIBLE_MODES.includes(mode) && { invisible: true }),
    }
  })
}

export function toHexColor(red: number, green: number, blue: number): string {
  return ((red << 16) | (green << 8) | blue).toString(16).padStart(6, '0').toUpperCase()
}

/** A style word in the font's name outranks the weight that PDFium reads or guesses. */
function weightOf({ nameWeight }: FontInfo, weight: number): number {
  if (nameWeight === 'bold') return Math.max(weight, 700)
  return nameWeight === 'regular' || weight <= 0 ? 400 : weight
}

function kindFromFlags(flags: number): FontKind {
  if (flags & FONT_FLAG_FIXED_PITCH) return 'mono'
  // Fonts with signs of their own set neither flag, whatever they look like.
  return flags & FONT_FLAG_SERIF || !(flags & FONT_FLAG_NONSYMBOLIC) ? 'serif' : 'sans'
}

/** Nothing when the font has no name. */
function readFontInfo(pdfium: Pdfium, textPage: number, index: number, font: number): FontInfo | undefined {
  return withAlloc(pdfium, 4, flagsAt => {
    const name = readUtf8(pdfium, (buffer, size) => pdfium.FPDFText_GetFontInfo(textPage, index, buffer, size, flagsAt))
    if (name === '') return undefined
    const psName = withoutSubsetPrefix(name)
    const flags = pdfium.memory.HEAP32[flagsAt >> 2]!
    const hasItalicFlag = (flags & FONT_FLAG_ITALIC) !== 0
    const familyName = readFamilyName(pdfium, font)
    // "Computer Modern" is the family of typewriter letters as well as of those of books.
    const isShared = kindFromPsName(psName) === 'mono' && kindFromPsName(familyName) !== 'mono'
    return {
      name: psName,
      family: familyFromPsName((!isShared && familyName) || psName),
      kind: kindFromPsName(psName) ?? kindFromFlags(flags),
      italic: hasItalicFlag || italicFromPsName(psName),
      nameWeight: weightFromPsName(psName),
    }
  })
}

/** PDFium knows no font that the document lacks, but only the one that it draws in its place. */
function readFamilyName(pdfium: Pdfium, font: number): string {
  if (font === 0 || pdfium.FPDFFont_GetIsEmbedded(font) !== 1) return ''
  return withoutSubsetPrefix(readUtf8(pdfium, (buffer, size) => pdfium.FPDFFont_GetFamilyName(font, buffer, size))).trim()
}
