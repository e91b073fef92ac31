// The fonts of a changed text: the page's own where it is known to have the letters, else one for each face that the user chose.

import { groupedBy } from '../../../../common'
import { readUtf16, withUtf16 } from '../../pdfium'
import type { PdfEditFace } from '../channels'
import type { EditedPage } from '../page-content'
import type { Advance, CharStyle, CharStyles } from './char-styles'
import { BLANK, norm, withPlainBlanks } from './fold-text'
import { hasKindredFont, loadFont, lookalikeFace, type PageFonts } from './fonts'
import { BLANK_WIDTH } from './lay-text'
import { glyphWidth, type LetterSpacing } from './letter-spacing'
import type { PageLetters } from './page-letters'

export interface RunFonts {
  /** PDFium's handle. */
  fontOf(style: CharStyle | undefined): number
  /** Some fonts have no blank: their words are apart only by their places. */
  hasBlank(style: CharStyle | undefined): boolean
  /** With the gap behind the letter. */
  advance: Advance
  /** Whether letters stand further apart than their font has them, or closer. */
  isSpaced(style: CharStyle | undefined): boolean
}

interface RunFontsInput {
  page: EditedPage
  fonts: PageFonts
  letters: PageLetters
  /** The page's font, as PDFium's handle; 0 when there is none. */
  ownFont: number
  face: PdfEditFace
  size: number
  spacing: LetterSpacing | undefined
  text: string
  styles: CharStyles | undefined
  /** Parts of the text that objects of the page draw already. */
  kept: readonly { startK: number; endK: number }[]
}

/** Fonts are loaded when they are first asked for. */
export function runFonts(input: RunFontsInput): RunFonts {
  const { page, fonts, letters, ownFont, face, size, spacing, text, styles, kept } = input
  const faceOf = (style: CharStyle | undefined): PdfEditFace => ({
    font: style?.font ?? face.font,
    bold: style?.bold ?? face.bold ?? false,
    italic: style?.italic ?? face.italic ?? false,
  })
  const pageFontOf = (style: CharStyle | undefined): number => style?.pageFont ?? ownFont
  const keyOf = (style: CharStyle | undefined): string => JSON.stringify([...Object.values(faceOf(style)), pageFontOf(style)])
  const loaded = new Map<string, { font: number; hasBlank: boolean }>()
  const load = (style: CharStyle | undefined): { font: number; hasBlank: boolean } => {
    const key = keyOf(style)
    const known = loaded.get(key)
    if (known !== undefined) return known
    const wanted = faceOf(style)
    const drawn = text.replaceAll(/[^]/g, (unit, at: number) => (keyOf(styles?.[at]) === key && !isKept(kept, at) ? unit : ''))
    const pageFont = pageFontOf(style)
    // Blanks between objects that stay need no font.
    const isOwn =
      wanted.font === undefined &&
      !wanted.bold &&
      !wanted.italic &&
      (BLANK.test(drawn) || hasLetters(page, pageFont, letters.ofFont.get(pageFont), drawn))
    const found = isOwn
      ? { font: pageFont, hasBlank: letters.ofFont.get(pageFont)?.has(' ') === true }
      : // It is cut down to these letters.
        { font: loadFont(page, fonts, pageFont, wanted, drawn), hasBlank: /\S\s|\s\S/.test(drawn) }
    loaded.set(key, found)
    return found
  }
  const fontOf = (style: CharStyle | undefined): number => load(style).font
  const hasBlank = (style: CharStyle | undefined): boolean => load(style).hasBlank
  // Another font has other letters.
  const isSpaced = (style: CharStyle | undefined): boolean => spacing !== undefined && fontOf(style) === pageFontOf(style)
  return {
    fontOf,
    hasBlank,
    isSpaced,
    advance(character, style) {
      const sizePt = style?.size || style?.pageSize || size
      const width = BLANK.test(character) && !hasBlank(style) ? undefined : glyphWidth(page, fontOf(style), withPlainBlanks(character))
      if (width !== undefined) return (isSpaced(style) ? (spacing!.advances.get(character) ?? width + spacing!.gap) : width) * sizePt
      return BLANK.test(character) ? BLANK_WIDTH * sizePt : undefined
    },
  }
}

/**
 * New words with letters that the page's font lacks get the face that looks most like it, so that the others keep theirs. Nothing to do
 * when the whole font is there, in the file or on this machine.
 */
export function withLookalikes({ page, fonts, letters, ownFont, text, styles, kept }: RunFontsInput): CharStyles | undefined {
  const words = [...text.matchAll(/\S+/g)].flatMap(({ 0: word, index }) => {
    const pageFont = styles?.[index]?.pageFont ?? ownFont
    const known = letters.ofFont.get(pageFont)
    return isKept(kept, index) || Array.from(word).every(letter => known?.has(letter)) ? [] : { word, index, pageFont }
  })
  const all = Array.from({ length: text.length }, (_, at) => styles?.[at])
  let hasLookalikes = false
  for (const [pageFont, lacking] of groupedBy(words, word => word.pageFont)) {
    if (hasKindredFont(page.pdfium, fonts, pageFont, lacking.map(({ word }) => word).join(' '))) continue
    const face = lookalikeFace(page.pdfium, pageFont)
    hasLookalikes = true
    for (const { word, index } of lacking) for (let at = index; at < index + word.length; at++) all[at] = { ...face, ...all[at] }
  }
  return hasLookalikes ? all : styles
}

function isKept(kept: RunFontsInput['kept'], at: number): boolean {
  return kept.some(({ startK, endK }) => startK <= at && at < endK)
}

/**
 * Fonts in PDF files have only the letters that the page shows, and may draw several with one glyph. So the page has to show each letter,
 * and PDFium has to read the text again as it was written.
 */
export function hasLetters(page: EditedPage, font: number, known: ReadonlySet<string> | undefined, text: string): boolean {
  const letters = text.replaceAll(/\s/g, '')
  if (font === 0 || !known || !Array.from(letters).every(letter => known.has(letter))) return false
  // The code of a blank may belong to a letter, too.
  const blank = known.has(' ') && letters.length < text.length ? ' ' : ''
  return letters === '' || readAgain(page, font, `${letters}${blank}${letters}`) === norm(letters + letters)
}

function readAgain({ pdfium, doc, page }: EditedPage, font: number, text: string): string {
  const probe = pdfium.FPDFPageObj_CreateTextObj(doc, font, 10)
  if (probe === 0) return ''
  withUtf16(pdfium, text, words => pdfium.FPDFText_SetText(probe, words))
  pdfium.FPDFPage_InsertObject(page, probe)
  const textPage = pdfium.FPDFText_LoadPage(page)
  try {
    return norm(readUtf16(pdfium, (buffer, size) => pdfium.FPDFTextObj_GetText(probe, textPage, buffer, size)))
  } finally {
    pdfium.FPDFText_ClosePage(textPage)
    pdfium.FPDFPage_RemoveObject(page, probe)
    pdfium.FPDFPageObj_Destroy(probe)
  }
}
