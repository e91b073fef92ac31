// Finds a font that has the letters of a text, as near as can be to the one that the page uses.

import { classifyFamily } from '../../../../common'
import { fontCoversText, hasWideLetters, identityCffCharset, type SubsetFont } from '../../../fonts/embedding'
import { readBytes, readUtf8, withAlloc, withBytes, type Pdfium } from '../../pdfium'
import type { PdfEditFace } from '../channels'
import { EditError, type OpenDocument } from '../page-content'
import { withPlainBlanks } from './fold-text'

/** Where fonts come from: the engine itself reads no disk. */
export interface PageFonts {
  /** One of the fonts for edits; nothing when they lack a letter or none is named. */
  editFontFor(text: string, face: PdfEditFace): Uint8Array | undefined
  /** An installed one; the one of the family that fits best when there is none with this name. */
  findSystemFont(psName: string, family: string): Uint8Array | undefined
  fallbackFontFor(text: string): Uint8Array | undefined
  subset: SubsetFont
}

const TRUETYPE = 2
const TYPE1 = 1
/** Flags of a font's descriptor. */
const FIXED_PITCH = 1
const SERIF = 2
const ITALIC = 64
const FORCED_BOLD = 0x40000
const BOLD = /bold|black|heavy|demi\b|-medi$|^CMB/i
/** The fonts of TeX do not call themselves so. */
const TEX_SERIF = /^(?:CM(?:R|B|TI|SL|CSC)|LMRoman|SFRM|NimbusRom)/
const SUBSET_TAG = /^[A-Z]{6}\+/
const NO_FONT = 'the replacement contains characters no available font can draw'
const STYLE_WORDS = /bolditalic|bold|italic|oblique/gi

/** A font that new text objects of the document can use. `anchor` is the page's own font, 0 for text that is new there. */
export function loadFont(document: OpenDocument, fonts: PageFonts, anchor: number, face: PdfEditFace, text: string): number {
  const { pdfium, doc } = document
  const bytes = rebuildFontBytes(pdfium, fonts, anchor, face, text.trim() === '' ? 'x' : withPlainBlanks(text.replaceAll('\n', '')))
  const type = isOpenType(bytes) ? TYPE1 : TRUETYPE
  const font = withBytes(pdfium, bytes, data => pdfium.FPDFText_LoadFont(doc, data, bytes.length, type, 1))
  if (font === 0) throw new Error('FPDFText_LoadFont failed')
  return font
}

function rebuildFontBytes(pdfium: Pdfium, fonts: PageFonts, anchor: number, face: PdfEditFace, text: string): Uint8Array {
  if (hasWideLetters(text)) throw new EditError('letters', NO_FONT)
  const named = fonts.editFontFor(text, face)
  if (named) return fonts.subset(named, text)
  if (face.font === undefined && anchor !== 0) {
    const kindred = kindredFont(pdfium, fonts, anchor, face, text)
    if (kindred) return kindred
  }
  const fallback = fonts.fallbackFontFor(text)
  if (!fallback) throw new EditError('letters', NO_FONT)
  const subset = fonts.subset(fallback, text)
  const embeddable = unlessFailing(() => identityCffCharset(subset)) ?? (isOpenType(subset) ? undefined : subset)
  if (!embeddable) throw new Error('the fallback font for this text could not be embedded')
  return embeddable
}

/** The face for edits that looks most like a font of the page, for letters that this one lacks. */
export function lookalikeFace(pdfium: Pdfium, font: number): PdfEditFace {
  const name = psNameOf(pdfium, font)
  const flags = pdfium.FPDFFont_GetFlags(font)
  const kind = flags & FIXED_PITCH ? 'mono' : flags & SERIF || TEX_SERIF.test(name) ? 'serif' : classifyFamily(name)
  return {
    font: { mono: 'courier', serif: 'times', sans: 'arial' }[kind],
    // PDFium guesses the weight by a number that many programs make up.
    bold: BOLD.test(name) || (flags & FORCED_BOLD) !== 0,
    italic: (flags & ITALIC) !== 0 || /italic|oblique/i.test(name),
  }
}

/** Whether the page's font, as the file or this machine has it, can be loaded for the text. */
export function hasKindredFont(pdfium: Pdfium, fonts: PageFonts, anchor: number, text: string): boolean {
  return kindredFont(pdfium, fonts, anchor, {}, text) !== undefined
}

/** The page's font in the wanted style, its own program, or its installed namesake. */
function kindredFont(pdfium: Pdfium, fonts: PageFonts, anchor: number, face: PdfEditFace, text: string): Uint8Array | undefined {
  const psName = psNameOf(pdfium, anchor)
  const family = readUtf8(pdfium, (buffer, size) => pdfium.FPDFFont_GetFamilyName(anchor, buffer, size))
  const isNamed = psName !== '' || family !== ''
  const cutDown = (font: Uint8Array | undefined): Uint8Array | undefined =>
    font && fontCoversText(font, text) ? unlessFailing(() => identityCffCharset(fonts.subset(font, text))) : undefined
  const styled = isNamed && (face.bold || face.italic) ? styledTwin(fonts, psName, family, face) : undefined
  const own = (): Uint8Array | undefined => {
    const program = embeddedFontData(pdfium, anchor)
    if (!program || !fontCoversText(program, text)) return undefined
    // Whole, a font may call its blank by another name.
    return cutDown(program) ?? unlessFailing(() => identityCffCharset(program))
  }
  return cutDown(styled) ?? own() ?? (isNamed ? cutDown(fonts.findSystemFont(psName, family)) : undefined)
}

function psNameOf(pdfium: Pdfium, font: number): string {
  return readUtf8(pdfium, (buffer, size) => pdfium.FPDFFont_GetBaseFontName(font, buffer, size)).replace(SUBSET_TAG, '')
}

/** The search answers the plain face where there is no styled one, and so do names that tell a style already. */
function styledTwin(fonts: PageFonts, psName: string, family: string, { bold, italic }: PdfEditFace): Uint8Array | undefined {
  const style = `${bold ? 'bold' : ''}${italic ? 'italic' : ''}`
  const plain = fonts.findSystemFont(psName, family)
  const styled = fonts.findSystemFont(`${psName}-${style}`, family)
  const hasStyle = (!bold || /bold/i.test(psName)) && (!italic || /italic|oblique/i.test(psName))
  if (hasStyle || !isSame(styled, plain)) return styled
  const twin = fonts.findSystemFont(`${psName.replaceAll(STYLE_WORDS, '')}-${style}`, family)
  return isSame(twin, plain) ? undefined : twin
}

function isSame(one: Uint8Array | undefined, other: Uint8Array | undefined): boolean {
  return one === other || (one !== undefined && other !== undefined && Buffer.compare(one, other) === 0)
}

/** As the file has it: a font file, or outlines alone. */
function embeddedFontData(pdfium: Pdfium, font: number): Uint8Array | undefined {
  if (pdfium.FPDFFont_GetIsEmbedded(font) !== 1) return undefined
  return withAlloc(pdfium, 4, length =>
    readBytes(pdfium, (buffer, size) =>
      pdfium.FPDFFont_GetFontData(font, buffer, size, length) ? pdfium.memory.HEAPU32[length >> 2]! : 0,
    ),
  )
}

function isOpenType(font: Uint8Array): boolean {
  return String.fromCharCode(...font.subarray(0, 4)) === 'OTTO'
}

/** A font that cannot be used leaves the next one to be tried. */
function unlessFailing<Result>(work: () => Result): Result | undefined {
  try {
    return work()
  } catch (error) {
    console.warn('[pdf] a font is passed over:', error)
    return undefined
  }
}
