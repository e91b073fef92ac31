// Lines near the upper and lower edge of a page.

import type { ExtractedChar, ExtractedPage, FurnitureEntry } from '../records'
import { HYPHEN_MARKER, groupIntoLines, isVisibleCode } from '../text'

/** From the edge of the page to a line's baseline. */
const BAND_PT = 96
/** How far from the edges of a page text matters here, with the raised characters of a last line and the row below a first one. */
export const EDGE_TEXT_DEPTH_PT = BAND_PT + 24
const FURNITURE_MIN_FONT_PT = 2.5
const PIECE_GAP_EMS = 3
/** Of a table: the pieces of its rows, and from one baseline to the next. */
const ROW_MIN_PIECES = 3
const ROW_MAX_PITCH_EMS = 2.5

export interface BandLine {
  band: FurnitureEntry['band']
  /** Position among the pages of the document. */
  page: number
  chars: ExtractedChar[]
  /** With its spaces, each run of them as one. */
  text: string
  edgeDist: number
  /** What stands close below it, where both look like rows of a table. */
  rowBelow?: string
}

export function bandLinesOf({ heightPt, chars }: Pick<ExtractedPage, 'heightPt' | 'chars'>, page: number): BandLine[] {
  const lines = groupIntoLines(chars).map(({ chars: whole, baseline }) => ({ pieces: piecesOf(whole), baseline }))
  return lines.flatMap(({ pieces, baseline }, index) =>
    pieces.flatMap(line => {
      const text = textOf(line)
      const size = Math.max(...line.filter(char => isVisibleCode(char.code)).map(char => char.fontSize))
      const fromTop = heightPt - baseline
      const band = fromTop <= BAND_PT ? 'top' : 'bottom'
      const edgeDist = band === 'top' ? fromTop : baseline
      if (text === '' || size < FURNITURE_MIN_FONT_PT || edgeDist > BAND_PT) return []
      const below = lines[index + 1]
      const isRow = below && Math.min(pieces.length, below.pieces.length) >= ROW_MIN_PIECES
      const isNear = isRow && baseline - below.baseline <= ROW_MAX_PITCH_EMS * size
      return { band, page, chars: line, text, edgeDist, ...(isNear && { rowBelow: below.pieces.map(textOf).join(' ') }) }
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

/** With its spaces, each run of them as one. */
function textOf(line: readonly ExtractedChar[]): string {
  const text = line.flatMap(char => (char.code === HYPHEN_MARKER ? [] : char.text)).join('')
  return text.replaceAll(/\s+/g, ' ').trim()
}
