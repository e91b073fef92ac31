// Lines near the upper and lower edge of a page.

import type { ExtractedChar, ExtractedPage, FurnitureEntry } from '../records'
import { HYPHEN_MARKER, groupIntoLines, isVisibleCode } from '../text'

/** From the edge of the page to a line's baseline. */
const BAND_PT = 96
/** How far from the edges of a page text matters here, with the raised characters of a last line and the rows beside a first or last one. */
export const EDGE_TEXT_DEPTH_PT = BAND_PT + 72
const FURNITURE_MIN_FONT_PT = 2.5
const PIECE_GAP_EMS = 3
/** The pieces of a table's rows, and the distance from one baseline to the next. */
const ROW_MIN_PIECES = 3
const ROW_MAX_PITCH_EMS = 2.5
/** The same of rows that follow each other evenly. */
const WIDE_ROW_MAX_PITCH_EMS = 6
const SAME_PITCH = 0.15

export interface BandLine {
  band: FurnitureEntry['band']
  /** Position among the pages of the document. */
  page: number
  chars: ExtractedChar[]
  /** With its spaces, each run of them as one. */
  text: string
  edgeDist: number
  /** What stands close below it, or above it at the foot of a page, where both look like rows of a table. */
  nextRow?: string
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
      const isNextRow = (at: number, beyond: number): boolean => {
        const [other, third] = [lines[at], lines[beyond]]
        if (!other || Math.min(pieces.length, other.pieces.length) < ROW_MIN_PIECES) return false
        const pitch = Math.abs(baseline - other.baseline)
        if (pitch <= ROW_MAX_PITCH_EMS * size) return true
        const isGoingOn = third !== undefined && third.pieces.length >= ROW_MIN_PIECES
        return (
          isGoingOn &&
          pitch <= WIDE_ROW_MAX_PITCH_EMS * size &&
          Math.abs(Math.abs(other.baseline - third.baseline) / pitch - 1) <= SAME_PITCH
        )
      }
      const isAbove = band === 'bottom' && isNextRow(index - 1, index - 2)
      const next = isNextRow(index + 1, index + 2) ? lines[index + 1] : isAbove ? lines[index - 1] : undefined
      return { band, page, chars: line, text, edgeDist, ...(next && { nextRow: next.pieces.map(textOf).join(' ') }) }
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
