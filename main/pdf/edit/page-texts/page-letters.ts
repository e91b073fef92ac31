// The letters of a page one by one: where those of each object stand, and which ones each font is known to have.

import { withAlloc } from '../../pdfium'
import type { EditedPage } from '../page-content'
import { BLANK, withHyphens } from './fold-text'
import type { TextPlace } from './keep-plan'
import type { PageTextObject } from './text-objects'

export interface PageLetters {
  /** Their numbers on the page's text, by the object that draws them. Blanks that only the gap between two words stands for are left out. */
  readonly byObject: ReadonlyMap<number, readonly number[]>
  /** By font. */
  readonly ofFont: ReadonlyMap<number, ReadonlySet<string>>
}

export function readPageLetters({ pdfium }: EditedPage, textPage: number, objects: readonly PageTextObject[]): PageLetters {
  const fonts = new Map(objects.map(({ obj, font }) => [obj, font]))
  const byObject = new Map<number, number[]>()
  const ofFont = new Map<number, Set<string>>()
  const count = pdfium.FPDFText_CountChars(textPage)
  /** What was drawn last: a sign that stands for several letters is none of them. */
  let last: { font: number; place: string; letters: string } | undefined
  const keepLast = (): void => {
    if (last && Array.from(last.letters).length === 1) ofFont.set(last.font, (ofFont.get(last.font) ?? new Set()).add(last.letters))
  }
  withAlloc(pdfium, 16, buffer => {
    for (let at = 0; at < count; at++) {
      if (pdfium.FPDFText_IsGenerated(textPage, at) === 1) continue
      const obj = pdfium.FPDFText_GetTextObject(textPage, at)
      const font = fonts.get(obj)
      const code = pdfium.FPDFText_GetUnicode(textPage, at) >>> 0
      if (font === undefined || code === 0 || code > 0x10ffff) continue
      const known = byObject.get(obj)
      if (known) known.push(at)
      else byObject.set(obj, [at])
      pdfium.FPDFText_GetCharOrigin(textPage, at, buffer, buffer + 8)
      const place = `${obj} ${pdfium.memory.HEAPF64.subarray(buffer >> 3, (buffer >> 3) + 2).join(' ')}`
      const letter = withHyphens(String.fromCodePoint(code))
      if (last?.place === place) last.letters += letter
      else {
        keepLast()
        last = { font, place, letters: letter }
      }
    }
  })
  keepLast()
  return { byObject, ofFont }
}

/** Nothing for an object whose letters PDFium counts otherwise than its text. */
export function placeOfText(
  page: EditedPage,
  textPage: number,
  letters: PageLetters,
  object: PageTextObject,
): Omit<TextPlace, 'rise'> | undefined {
  const { pdfium } = page
  // Blanks may be drawn, or a mere gap.
  const own = (letters.byObject.get(object.obj) ?? []).filter(
    at => !BLANK.test(String.fromCodePoint(pdfium.FPDFText_GetUnicode(textPage, at) >>> 0)),
  )
  // Both count the halves of rare signs.
  if (own.length === 0 || own.length !== object.text.replaceAll(/\s/g, '').length) return undefined
  return withAlloc(pdfium, 16, buffer => {
    let [width, end] = [0, 0]
    for (const at of own) {
      if (!pdfium.FPDFText_GetLooseCharBox(textPage, at, buffer)) return undefined
      const [left, , right] = pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)
      width += right! - left!
      end = right!
    }
    if (!pdfium.FPDFText_GetCharOrigin(textPage, own[0]!, buffer, buffer + 8)) return undefined
    const [x, y] = pdfium.memory.HEAPF64.subarray(buffer >> 3, (buffer >> 3) + 2)
    // Its letters may stand closer or further apart than their font has them. Turned ones do not go along the page.
    return { x: x!, y: y!, width: end > x! ? end - x! : width }
  })
}
