// The letters of a page, as PDFium reads them.

import { accentedLetter, isOwnAccent } from './accents'
import { withAlloc } from './memory'
import type { Pdfium } from './module'

export interface PlacedText {
  text: string
  /** Four numbers for each code unit of `text`, in the page's own space: left, bottom, right, top. All are 0 where there is no letter. */
  boxes: number[]
  /** By their places in `text`, letters that the page draws as two, such as "¨ı" for "ï". */
  drawn?: Readonly<Record<number, string>>
}

/** Of the letters' size, as are the heights above and below the baseline. */
const MOST_HEIGHT = 1.45
const [ABOVE, BELOW] = [1, 0.3]

type Edges = [left: number, bottom: number, right: number, top: number]

export function readPlacedText(pdfium: Pdfium, textPage: number): PlacedText {
  const characters = readCharacters(pdfium, textPage)
  const places = withAlloc(pdfium, 24, place => characters.map((_, at) => edgesOf(pdfium, textPage, at, place)))
  const pairs = joinAccents(characters, places)
  let text = ''
  const boxes: number[] = []
  const drawn: Record<number, string> = {}
  for (const [at, character] of characters.entries()) {
    if (pairs.has(at)) drawn[text.length] = pairs.get(at)!
    text += character
    for (let unit = 0; unit < character.length; unit++) boxes.push(...places[at]!)
  }
  return { text, boxes, ...(pairs.size > 0 && { drawn }) }
}

/** The same text without its places, for those who go through many pages. */
export function readPlainText(pdfium: Pdfium, textPage: number): string {
  const characters = readCharacters(pdfium, textPage)
  const hasOwnAccents = characters.some(character => isOwnAccent(character.charCodeAt(0)))
  return hasOwnAccents ? readPlacedText(pdfium, textPage).text : characters.join('')
}

/** As high as the lines of usual fonts are: some fonts have room for signs that reach far into the lines above and below. */
function edgesOf(pdfium: Pdfium, textPage: number, at: number, place: number): Edges {
  const numbers = (): Edges => [...pdfium.memory.HEAPF32.subarray(place / 4, place / 4 + 4)] as Edges
  if (!pdfium.FPDFText_GetLooseCharBox(textPage, at, place)) return [0, 0, 0, 0]
  const [left, top, right, bottom] = numbers()
  if (!pdfium.FPDFText_GetMatrix(textPage, at, place)) return [left, bottom, right, top]
  const [, turn, , scale] = numbers()
  const size = pdfium.FPDFText_GetFontSize(textPage, at) * scale
  const isTooHigh = turn === 0 && size > 0 && top - bottom > MOST_HEIGHT * size
  if (!isTooHigh || !pdfium.FPDFText_GetCharOrigin(textPage, at, place, place + 8)) return [left, bottom, right, top]
  const baseline = pdfium.memory.HEAPF64[place / 8 + 1]!
  return [left, Math.max(bottom, baseline - BELOW * size), right, Math.min(top, baseline + ABOVE * size)]
}

/** One for each that PDFium counts. */
function readCharacters(pdfium: Pdfium, textPage: number): string[] {
  const characters = countedCharacters(pdfium, textPage)
  // PDFium believes of a page with nothing but a narrow column that its text runs down, and ends a line after each letter.
  if (!LETTERS_IN_LINES.test(characters.join(''))) return characters
  return withAlloc(pdfium, 24, place => {
    for (let at = 1; at + 2 < characters.length; at++) {
      if (characters[at] !== '\r' || characters[at + 1] !== '\n') continue
      const [[, bottom, right, top], [left, nextBottom, , nextTop]] = [at - 1, at + 2].map(one =>
        edgesOf(pdfium, textPage, one, place),
      ) as [Edges, Edges]
      const height = top - bottom
      const isOneWord = Math.min(top, nextTop) - Math.max(bottom, nextBottom) > height / 2 && Math.abs(left - right) < height / 5
      if (isOneWord) characters[at] = characters[at + 1] = ''
    }
    return characters
  })
}

const LETTERS_IN_LINES = /(?:\r\n[^\s]){3}\r\n/

function countedCharacters(pdfium: Pdfium, textPage: number): string[] {
  return Array.from({ length: Math.max(0, pdfium.FPDFText_CountChars(textPage)) }, (_, at) => {
    const code = pdfium.FPDFText_GetUnicode(textPage, at) >>> 0
    return code > 0x10ffff ? '\ufffd' : String.fromCodePoint(code)
  })
}

/** A letter and its accent become one; the place of the accent becomes nothing. Answers what each such letter was. */
function joinAccents(characters: string[], places: readonly Edges[]): Map<number, string> {
  const pairs = new Map<number, string>()
  for (let at = 0; at < characters.length; at++) {
    if (!isOwnAccent(characters[at]!.charCodeAt(0))) continue
    const letter = accentedLetter(at, place => {
      const text = characters[place]
      return text && !pairs.has(place) ? { text, left: places[place]![0], right: places[place]![2] } : undefined
    })
    if (!letter) continue
    pairs.set(letter.at, characters.slice(Math.min(at, letter.at), Math.max(at, letter.at) + 1).join(''))
    characters[letter.at] = letter.text
    characters[at] = ''
  }
  return pairs
}
