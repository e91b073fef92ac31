// The letters of a page, as PDFium reads them.

import { withAlloc } from './memory'
import type { Pdfium } from './module'

export interface PlacedText {
  text: string
  /** Four numbers for each code unit of `text`, in the page's own space: left, bottom, right, top. All are 0 where there is no letter. */
  boxes: number[]
}

export function readPlacedText(pdfium: Pdfium, textPage: number): PlacedText {
  const characters = readCharacters(pdfium, textPage)
  const boxes: number[] = []
  withAlloc(pdfium, 16, place => {
    for (const [at, character] of characters.entries()) {
      const hasBox = pdfium.FPDFText_GetLooseCharBox(textPage, at, place) !== 0
      const [left, top, right, bottom] = pdfium.memory.HEAPF32.subarray(place / 4, place / 4 + 4) as unknown as [
        number,
        number,
        number,
        number,
      ]
      for (let unit = 0; unit < character.length; unit++) boxes.push(...(hasBox ? [left, bottom, right, top] : [0, 0, 0, 0]))
    }
  })
  return { text: characters.join(''), boxes }
}

/** One for each that PDFium counts. */
export function readCharacters(pdfium: Pdfium, textPage: number): string[] {
  return Array.from({ length: Math.max(0, pdfium.FPDFText_CountChars(textPage)) }, (_, at) => {
    const code = pdfium.FPDFText_GetUnicode(textPage, at) >>> 0
    return code > 0x10ffff ? '\ufffd' : String.fromCodePoint(code)
  })
}
