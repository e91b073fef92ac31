// Fonts for documents that bring none. PDFium has some itself, but these know the letters of Western Europe alone: all others would be
// missing on the page. Those that go with the program have the widths of the families that nearly every document names, and letters of
// Europe. Any other family, and the scripts of East Asia, come from this computer.

import { classifyFamily, familiesOfSameWidths } from '../../../common'
import type { Pdfium } from './module'

/** Each answers a font file, or nothing. */
export interface FontSource {
  /** One of those that go with the program, such as "LiberationSans-Bold.ttf". */
  own(name: string): Uint8Array | undefined
  /** One of this computer, by its PostScript name; where it lacks some of the `letters`, another one that has them. */
  installed(name: string, letters: string): Uint8Array | undefined
}

/** A file of PDFium's kind, which it knows by the number of its place in a list. */
interface LentFont {
  name: string
  bytes: Uint8Array
}

const FILES = new Map([
  ['Liberation Sans', 'LiberationSans'],
  ['Liberation Serif', 'LiberationSerif'],
  ['Liberation Mono', 'LiberationMono'],
  ['Carlito', 'Carlito'],
  ['Caladea', 'Caladea'],
])
const OF_KIND = { sans: 'LiberationSans', serif: 'LiberationSerif', mono: 'LiberationMono' }
/** Character sets of Windows: Western, any, Greek, Turkish, Vietnamese, Hebrew, Baltic, Cyrillic and Central European. */
const CHARSETS = new Set([0, 1, 161, 162, 163, 177, 186, 204, 238])
/** The character sets of Japanese, Korean, and Chinese as it is written in Beijing and in Taipei. */
const EAST_ASIAN = new Map([
  [128, '日本語かなカナ'],
  [129, '한국어'],
  [134, '汉语简体'],
  [136, '漢語繁體'],
])
const SERIFS = 1 << 4
const BOLD_FROM = 600
/** A version, and eight functions. */
const INFO_WORDS = 9

/** Answers the same PDFium, which asks for a font when a page needs it. */
export function lendFonts(pdfium: Pdfium, source: FontSource): Pdfium {
  const { memory } = pdfium
  const fonts: LentFont[] = []
  const missing = new Set<string>()

  const find = (_: number, weight: number, isItalic: number, charset: number, pitch: number, face: number): number => {
    const letters = EAST_ASIAN.get(charset)
    if (letters === undefined && !CHARSETS.has(charset)) return 0
    const family = memory.UTF8ToString(face)
    const style = `${weight >= BOLD_FROM ? 'Bold' : ''}${isItalic ? 'Italic' : ''}` || 'Regular'
    const twin = letters === undefined ? twinOf(family) : undefined
    const installed = twin ? 0 : lend(`${family}-${style}`, name => source.installed(name, letters ?? ''))
    if (installed !== 0 || letters !== undefined) return installed
    return lend(`${twin ?? kindOf(family, (pitch & SERIFS) !== 0)}-${style}`, name => source.own(`${name}.ttf`))
  }
  /** Lends a font, and gives its number, or 0. */
  const lend = (name: string, read: (name: string) => Uint8Array | undefined): number => {
    const known = fonts.findIndex(font => font.name === name)
    if (known >= 0) return known + 1
    if (missing.has(name)) return 0
    const bytes = read(name)
    if (bytes) return fonts.push({ name, bytes })
    missing.add(name)
    return 0
  }
  /** The whole file, or one of its tables. It is asked for the size first. */
  const read = (_: number, font: number, table: number, buffer: number, size: number): number => {
    const { bytes } = fonts[font - 1]!
    const part = table === 0 ? bytes : tableOf(bytes, table >>> 0)
    if (part && buffer !== 0 && size >= part.length) memory.HEAPU8.set(part, buffer)
    return part?.length ?? 0
  }
  /** By these names PDFium tells fonts apart. */
  const nameOf = (_: number, font: number, buffer: number, size: number): number => {
    const name = new TextEncoder().encode(`${fonts[font - 1]!.name}\0`)
    if (buffer !== 0 && size >= name.length) memory.HEAPU8.set(name, buffer)
    return name.length
  }
  // For as long as this PDFium runs.
  const info = pdfium.malloc(INFO_WORDS * Uint32Array.BYTES_PER_ELEMENT)
  // Each function is one of its own: one that PDFium has already keeps its first types.
  const functions = [
    memory.addFunction(() => 0, 'vi'),
    memory.addFunction(() => 0, 'vii'),
    memory.addFunction(find, 'iiiiiiii'),
    memory.addFunction(() => 0, 'iii'),
    memory.addFunction(read, 'iiiiii'),
    memory.addFunction(nameOf, 'iiiii'),
    memory.addFunction(() => 0, 'iii'),
    memory.addFunction(() => 0, 'vii'),
  ]
  memory.HEAPU32.set([1, ...functions], info / Uint32Array.BYTES_PER_ELEMENT)
  pdfium.FPDF_SetSystemFontInfo(info)
  return pdfium
}

function twinOf(family: string): string | undefined {
  return familiesOfSameWidths(family).map(name => FILES.get(name))[0]
}

function kindOf(family: string, hasSerifs: boolean): string {
  const kind = classifyFamily(family)
  return OF_KIND[kind === 'sans' && hasSerifs ? 'serif' : kind]
}

function tableOf(font: Uint8Array, tag: number): Uint8Array | undefined {
  const view = new DataView(font.buffer, font.byteOffset)
  for (let record = 12; record < 12 + 16 * view.getUint16(4); record += 16) {
    const from = view.getUint32(record + 8)
    if (view.getUint32(record) === tag) return font.subarray(from, from + view.getUint32(record + 12))
  }
  return undefined
}
