// Texts that the user adds to a page, drawn above all that is there.

import type { PdfEditSkip, PdfTextInsert } from '../channels'
import { applyEdits, type EditedPage, type OpenDocument } from '../page-content'
import { loadFont, type PageFonts } from './fonts'
import { createText, refuseShapedText } from './new-text'
import { LINE_GAP } from './rebuild-run'

/** Along the line and upwards, for each quarter turn of the shown page. */
const AXES = [
  [1, 0, 0, 1],
  [0, 1, -1, 0],
  [-1, 0, 0, -1],
  [0, -1, 1, 0],
] as const

export function insertTexts(
  document: OpenDocument,
  fonts: PageFonts,
  inserts: readonly PdfTextInsert[],
): { applied: PdfTextInsert[]; skipped: PdfEditSkip[] } {
  return applyEdits(document, inserts, (page, insert) => insertText(page, fonts, insert))
}

/**
 * All lines are created before the first is inserted, so an error while making one leaves none of
 * them on the page.
 */
function insertText(page: EditedPage, fonts: PageFonts, insert: PdfTextInsert): void {
  const { text, origin, fontSize, color, lineLeading = fontSize * LINE_GAP, lineXOffsets = [], rotate } = insert
  if (text.trim() === '') throw new Error('empty inserted text')
  refuseShapedText(text)
  const font = loadFont(page, fonts, 0, insert, text)
  const [a, b, c, d] = textInsertAxes(rotate)
  const lines = text.split('\n').flatMap((line, number) => {
    // An empty line makes no object but still counts in `number`, so the lines below it keep their
    // distance.
    if (line === '') return []
    const [along, drop] = [lineXOffsets[number] ?? 0, number * lineLeading]
    // Both shifts follow the turned axes: at 90 degrees a second line with a drop of 12 begins 12
    // to the right of the origin, not below it.
    const matrix = { a, b, c, d, e: origin[0] + a * along - c * drop, f: origin[1] + b * along - d * drop }
    return createText(page, font, line, { size: fontSize, color: [...color, 255] }, matrix)
  })
  for (const line of lines) {
    page.pdfium.FPDFPage_InsertObject(page.page, line)
    page.changed?.putAbove(line)
  }
}

function textInsertAxes(degrees = 0): (typeof AXES)[number] {
  // The remainder of a negative number is negative in JavaScript, hence the second one: -90
  // becomes 270, which picks the last axes. An angle between quarter turns, such as 45, gives
  // index 0.5 and falls back to upright.
  const turn = ((degrees % 360) + 360) % 360
  return AXES[turn / 90] ?? AXES[0]
}
