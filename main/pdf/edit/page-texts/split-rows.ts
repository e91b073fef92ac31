// Some programs draw a whole row of a table as one text with wide gaps in it, or set a text in from its margin by many blanks, of which
// PDFium tells one. Who changes a cell would pull all others to it, so each cell becomes a text of its own first, where it stands.

import { fillColor, fontSizeOf, objectMatrix, withAlloc } from '../../pdfium'
import { removeObjects } from '../page-content'
import { BLANK } from './fold-text'
import { createText } from './new-text'
import type { PageTexts } from './page-texts'
import { hasLetters } from './run-fonts'
import type { PageTextObject } from './text-objects'

/** Of the letters' size: no two words of a sentence are so far apart. */
const WIDE_GAP = 1.2
const HARDLY_TURNED = 0.0001

interface Cell {
  text: string
  x: number
  y: number
}

/** False where nothing is to be done, or the font does not let its letters be written again. */
export function splitRow(texts: PageTexts, object: PageTextObject): boolean {
  const { page, letters } = texts
  const { pdfium } = page
  const { obj, font } = object
  const matrix = objectMatrix(pdfium, obj)
  if (!matrix || Math.abs(matrix.b) > HARDLY_TURNED || matrix.a <= 0) return false
  const size = fontSizeOf(pdfium, obj)
  const cells = cellsOf(texts, object, WIDE_GAP * size * Math.abs(matrix.d))
  const known = letters.ofFont.get(font)
  const isWritable = cells.every(({ text }) => (!/\s/.test(text) || known?.has(' ')) && hasLetters(page, font, known, text))
  const [first] = cells
  const isSetIn = first !== undefined && Math.hypot(first.x - matrix.e, first.y - matrix.f) > WIDE_GAP * size * Math.abs(matrix.d)
  if ((cells.length < 2 && !isSetIn) || !isWritable) return false
  const { red, green, blue, alpha } = fillColor(pdfium, obj) ?? { red: 0, green: 0, blue: 0, alpha: 255 }
  const looks = { size, color: [red, green, blue, alpha] as [number, number, number, number] }
  const made = cells.map(({ text, x, y }) => createText(page, font, text, looks, { ...matrix, e: x, f: y }))
  for (const cell of made.toReversed()) pdfium.FPDFPage_InsertObjectAtIndex(page.page, cell, object.index)
  removeObjects(page, [obj])
  return true
}

function cellsOf({ page: { pdfium }, textPage, letters }: PageTexts, { obj }: PageTextObject, wide: number): Cell[] {
  const cells: Cell[] = []
  withAlloc(pdfium, 16, place => {
    let end = -Infinity
    for (const at of letters.byObject.get(obj) ?? []) {
      const character = String.fromCodePoint(pdfium.FPDFText_GetUnicode(textPage, at) >>> 0)
      if (BLANK.test(character)) {
        const last = cells.at(-1)
        if (last) last.text += ' '
        continue
      }
      if (!pdfium.FPDFText_GetLooseCharBox(textPage, at, place)) return
      const [, , right] = pdfium.memory.HEAPF32.subarray(place >> 2, (place >> 2) + 4)
      pdfium.FPDFText_GetCharOrigin(textPage, at, place, place + 8)
      const [x, y] = pdfium.memory.HEAPF64.subarray(place >> 3, (place >> 3) + 2)
      if (x! - end > wide) cells.push({ text: character, x: x!, y: y! })
      else cells.at(-1)!.text += character
      end = right!
    }
  })
  return cells.map(cell => ({ ...cell, text: cell.text.trimEnd() }))
}
