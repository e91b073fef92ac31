// New text objects, which belong to no page yet.

import { setObjectMatrix, withUtf16, type ObjectMatrix } from '../../pdfium'
import { EditError, type OpenDocument } from '../page-content'
import { BLANK, withPlainBlanks } from './fold-text'
import type { Piece } from './lay-text'
import type { RunFonts } from './run-fonts'

export interface TextLooks {
  size: number
  color: [red: number, green: number, blue: number, alpha: number]
  /** How the letters are painted, by PDF's numbers: filled when not given. */
  mode?: number
}

/** Their letters join, change places or run from the right, and PDFium draws one after the other. */
const SHAPED =
  /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Devanagari}\p{Script=Bengali}\p{Script=Tamil}\p{Script=Khmer}]/u

export interface NewText {
  obj: number
  piece: Piece
}

/** One object for the piece, or one for each word where its font has no blanks, and for each letter where they stand apart. */
export function writeText(document: OpenDocument, piece: Piece, looks: TextLooks, axes: ObjectMatrix, fonts: RunFonts): NewText[] {
  const { style } = piece
  const words = fonts.isSpaced(style) ? Array.from(piece.text) : fonts.hasBlank(style) ? [piece.text] : piece.text.split(/(\s+)/)
  let along = 0
  return words.flatMap(text => {
    const at = along
    for (const character of words.length > 1 ? text : '') along += fonts.advance(character, style) ?? 0
    if (words.length > 1 && BLANK.test(text)) return []
    const matrix = { ...axes, e: piece.at[0] + at * axes.a, f: piece.at[1] + at * axes.b }
    const color = style?.color
    const own: TextLooks = { ...looks, size: style?.size || style?.pageSize || looks.size, ...(color && { color: [...color, 255] }) }
    return { obj: createText(document, fonts.fontOf(style), text, own, matrix), piece }
  })
}

/** Also for lines of which only a part is new: it would land among the others on the wrong side. */
export function refuseShapedText(text: string): void {
  if (SHAPED.test(text)) throw new EditError('script', 'text in this script cannot be written into pages')
}

export function createText(document: OpenDocument, font: number, text: string, looks: TextLooks, matrix: ObjectMatrix): number {
  const { pdfium, doc } = document
  const obj = pdfium.FPDFPageObj_CreateTextObj(doc, font, looks.size)
  if (!withUtf16(pdfium, withPlainBlanks(text), words => pdfium.FPDFText_SetText(obj, words))) {
    pdfium.FPDFPageObj_Destroy(obj)
    throw new Error('FPDFText_SetText failed')
  }
  setObjectMatrix(document.pdfium, obj, matrix)
  pdfium.FPDFPageObj_SetFillColor(obj, ...looks.color)
  if (looks.mode !== undefined) pdfium.FPDFTextObj_SetTextRenderMode(obj, looks.mode)
  return obj
}
