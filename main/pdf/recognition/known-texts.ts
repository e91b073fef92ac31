// Scans whose words are known already, but not where they stand: their lines are spread from the top of the page to its end.

import type { OcrEngine, OcrLine } from '../ocr'

const MARGIN_PT = 72
const SIZE_PT = 11
/** From one line to the next, in sizes of the letters. */
const LINE = 1.35
/** The width of a usual letter, in sizes. */
const LETTER = 0.5

/** By page. */
export function engineOfTexts(texts: readonly string[]): OcrEngine {
  return async (_picture, { index, widthPt, heightPt }) => {
    const text = texts[index]?.trim()
    if (!text) return undefined
    const [width, height] = [widthPt - 2 * MARGIN_PT, heightPt - 2 * MARGIN_PT]
    const rows = text.split('\n').flatMap(paragraph => wrapped(paragraph.trim(), Math.floor(width / (SIZE_PT * LETTER))))
    const size = Math.min(SIZE_PT, height / (rows.length * LINE))
    const lines = rows.flatMap((row, at): OcrLine[] => {
      if (row === '') return []
      const top = heightPt - MARGIN_PT - at * size * LINE
      const end = MARGIN_PT + Math.min(width, row.length * size * LETTER)
      const box = { x0: MARGIN_PT / widthPt, y0: (top - size) / heightPt, x1: end / widthPt, y1: top / heightPt }
      return [{ text: row, confidence: 1, box }]
    })
    return { lines }
  }
}

/** An empty line stays one. */
function wrapped(paragraph: string, most: number): string[] {
  const rows = ['']
  for (const word of paragraph.split(/\s+/)) {
    const row = rows.at(-1)!
    if (row === '') rows[rows.length - 1] = word
    else if (row.length + word.length < most) rows[rows.length - 1] = `${row} ${word}`
    else rows.push(word)
  }
  return rows
}
