// What was read on the picture of a page, told letter by letter as the text of other pages is.

import { readLines, type OcrResult } from '../../pdf/ocr'
import type { ScanText } from './channels'

/** A share of the height of a line's box, above and below its letters. */
const MARGIN = 0.1
/** As PDFium marks words that go on in the next line. */
const DIVIDES_WORD = '\u00ad'

export function textOfScan(result: OcrResult): ScanText {
  const lines = readLines(result.lines)
  let text = ''
  const boxes: number[] = []
  for (const [index, { box, text: words, chars }] of lines.entries()) {
    const width = (box.x1 - box.x0) / words.length
    const margin = MARGIN * (box.y1 - box.y0)
    const spread = (): { text: string; box: { x0: number; x1: number } }[] =>
      Array.from({ length: words.length }, (_, at) => ({
        text: words[at]!,
        box: { x0: box.x0 + at * width, x1: box.x0 + (at + 1) * width },
      }))
    for (const letter of chars ?? spread()) {
      text += letter.text
      // As high as the line, so that a mark on it is straight.
      for (let unit = 0; unit < letter.text.length; unit++)
        boxes.push(letter.box.x0, 1 - box.y1 + margin, letter.box.x1, 1 - box.y0 - margin)
    }
    if (text.endsWith('-') && /^\p{Ll}/u.test(lines[index + 1]?.text ?? '')) text = text.slice(0, -1) + DIVIDES_WORD
    text += '\n'
    boxes.push(0, 0, 0, 0)
  }
  // Each box is turned with the page.
  return {
    text,
    boxes: turnedBack(boxes, result.turns),
    // Marks run along the side of a page on its side, whatever its tilt.
    ...(result.tilt !== undefined && (result.turns ?? 0) % 2 === 0 && { tilt: result.tilt }),
  }
}

/** To the page as it is shown. */
function turnedBack(boxes: number[], turns: OcrResult['turns']): number[] {
  const placeOf = (left: number, top: number, right: number, bottom: number): number[] => {
    if (turns === 1) return [top, 1 - right, bottom, 1 - left]
    return turns === 2 ? [1 - right, 1 - bottom, 1 - left, 1 - top] : [1 - bottom, left, 1 - top, right]
  }
  return turns === undefined
    ? boxes
    : Array.from({ length: boxes.length / 4 }, (_, at) =>
        placeOf(...(boxes.slice(at * 4, at * 4 + 4) as [number, number, number, number])),
      ).flat()
}
