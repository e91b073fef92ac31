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

type Edges = [left: number, bottom: number, right: number, top: number]

export function readPlacedText(pdfium: Pdfium, textPage: number): PlacedText {
  const characters = readCharacters(pdfium, textPage)
  const places = withAlloc(pdfium, 16, place => characters.map((_, at) => edgesOf(pdfium, textPage, at, place)))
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

function edgesOf(pdfium: Pdfium, textPage: number, at: number, place: number): Edges {
  if (!pdfium.FPDFText_GetLooseCharBox(textPage, at, place)) return [0, 0, 0, 0]
  const [left, top, right, bottom] = pdfium.memory.HEAPF32.subarray(place / 4, place / 4 + 4) as unknown as Edges
  return [left, bottom, right, top]
}

/** One for each that PDFium counts. */
function readCharacters(pdfium: Pdfium, textPage: number): string[] {
  const characters = countedCharacters(pdfium, textPage)
  // PDFium believes of a page with nothing but a narrow column that its text runs down, and ends a line after each letter.
  if (!LETTERS_IN_LINES.test(characters.join(''))) return characters
  return withAlloc(pdfium, 16, place => {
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
