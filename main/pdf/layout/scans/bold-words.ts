// Programs for text recognition do not tell which words are bold: their strokes do.

import type { RgbaImage } from '../../pdfium'
import type { ExtractedChar } from '../records'

const BOLD = 700
/** So many times as thick, for their size, as those of most letters on the page: for a word alone, for one beside another, and for that. */
const ALONE = 1.3
const TOGETHER = 1.18
const BESIDE = 1.25
const LETTER = /[\p{L}\p{N}]/u
/** A share of a letter's size: longer ones lie across, such as the bar of a T. */
const LONGEST = 0.35

export function setBoldWords(
  chars: readonly ExtractedChar[],
  ink: Uint8Array,
  { width, height }: Pick<RgbaImage, 'width' | 'height'>,
  widthPt: number,
): void {
  const scale = width / widthPt
  const words = wordsOf(chars).map(word => {
    const { box, originY, fontSize } = word[0]!
    const [top, bottom] = [height - box.y1 * scale, height - originY * scale].map(Math.round) as [number, number]
    const [left, right] = [box.x0 * scale, word.at(-1)!.box.x1 * scale].map(Math.round) as [number, number]
    const strokes: number[] = []
    for (let row = Math.max(0, top); row < Math.min(height, bottom); row++) {
      let length = 0
      for (let column = left; column <= right; column++) {
        if (column < right && ink[row * width + column]) length++
        else if (length > 0) {
          if (length <= LONGEST * fontSize * scale) strokes.push(length)
          length = 0
        }
      }
    }
    return { word, thickness: strokes.reduce((sum, stroke) => sum + stroke, 0) / Math.max(1, strokes.length) / fontSize }
  })
  const all = words.flatMap(({ word, thickness }) => word.map(() => thickness)).toSorted((a, b) => a - b)
  const usual = all[all.length >> 1] ?? 0
  const isThick = (index: number, times: number): boolean =>
    words[index] !== undefined && words[index].thickness >= times * usual && words[index].word.some(({ text }) => LETTER.test(text))
  for (const [index, { word }] of words.entries()) {
    const isBold = isThick(index, ALONE) || (isThick(index, TOGETHER) && (isThick(index - 1, BESIDE) || isThick(index + 1, BESIDE)))
    if (isBold) for (const char of word) char.fontWeight = BOLD
  }
}

function wordsOf(chars: readonly ExtractedChar[]): ExtractedChar[][] {
  const words: ExtractedChar[][] = []
  let word: ExtractedChar[] | undefined
  for (const char of chars) {
    if (char.text === ' ') word = undefined
    else if (word && char.originY === word[0]!.originY && char.box.x0 >= word.at(-1)!.box.x0) word.push(char)
    else words.push((word = [char]))
  }
  return words
}
