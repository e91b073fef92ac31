// Lines near the upper and lower edge of a page.

import type { ExtractedChar, ExtractedPage, FurnitureEntry } from '../records'
import { HYPHEN_MARKER, groupIntoLines, isVisibleCode } from '../text'

/** From the edge of the page to a line's baseline. */
const BAND_PT = 96
/** How far from the edges of a page text matters here, with the raised characters of a last line. */
export const EDGE_TEXT_DEPTH_PT = BAND_PT + 12
const FURNITURE_MIN_FONT_PT = 2.5
const PIECE_GAP_EMS = 3

export interface BandLine {
  band: FurnitureEntry['band']
  /** Position among the pages of the document. */
  page: number
  chars: ExtractedChar[]
  /** With its spaces, each run of them as one. */
  text: string
  edgeDist: number
}

export function bandLinesOf({ heightPt, chars }: Pick<ExtractedPage, 'heightPt' | 'chars'>, page: number): BandLine[] {
  return groupIntoLines(chars).flatMap(({ chars: whole, baseline }) =>
    piecesOf(whole).flatMap(line => {
      const text = spaced(line.flatMap(char => (char.code === HYPHEN_MARKER ? [] : char.text)).join(''))
      const size = Math.max(...line.filter(char => isVisibleCode(char.code)).map(char => char.fontSize))
      const fromTop = heightPt - baseline
      const band = fromTop <= BAND_PT ? 'top' : 'bottom'
      const edgeDist = band === 'top' ? fromTop : baseline
      return text !== '' && size >= FURNITURE_MIN_FONT_PT && edgeDist <= BAND_PT ? { band, page, chars: line, text, edgeDist } : []
    }),
  )
}

/** What stands at the left and at the right of one line has nothing to do with each other. */
function piecesOf(line: readonly ExtractedChar[]): ExtractedChar[][] {
  const pieces: ExtractedChar[][] = [[]]
  let last: ExtractedChar | undefined
  for (const char of line) {
    const isVisible = isVisibleCode(char.code)
    if (isVisible && last && char.box.x0 - last.box.x1 >= PIECE_GAP_EMS * char.fontSize) pieces.push([])
    pieces.at(-1)!.push(char)
    if (isVisible) last = char
  }
  return pieces
}

function spaced(text: string): string {
  return text.replaceAll(/\s+/g, ' ').trim()
}
