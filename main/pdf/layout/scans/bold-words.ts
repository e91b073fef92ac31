// Programs for text recognition do not tell which words are bold: their strokes do.

import { groupedBy } from '../../../../common'
import type { RgbaImage } from '../../pdfium'
import type { ExtractedChar } from '../records'

const BOLD = 700
/** So many times as thick, for their size, as those of most letters on the page: for a word alone, for one beside another, and for that. */
const ALONE = 1.3
const TOGETHER = 1.18
const BESIDE = 1.25
/** All words of a line, such as a heading. */
const IN_LINE = 1.14
/** A share of the usual size of letters. */
const LEAST_SIZE = 0.95
/** One or two letters have too few strokes to tell anything by themselves. */
const TELLING_LETTERS = 3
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
    const thickness = strokes.reduce((sum, stroke) => sum + stroke, 0) / Math.max(1, strokes.length) / fontSize
    return { word, thickness, letters: word.filter(({ text }) => LETTER.test(text)).length }
  })
  const usual = middleOf(words.flatMap(({ word, thickness }) => word.map(() => thickness)))
  const usualSize = middleOf(words.flatMap(({ word }) => word.map(({ fontSize }) => fontSize)))
  const isThick = (index: number, times: number): boolean =>
    words[index] !== undefined && words[index].letters >= TELLING_LETTERS && words[index].thickness >= times * usual
  const boldLines = new Set<number>()
  for (const [originY, line] of groupedBy(words, ({ word }) => word[0]!.originY)) {
    const letters = line.reduce((sum, word) => sum + word.letters, 0)
    const thickness = line.reduce((sum, word) => sum + word.letters * word.thickness, 0) / letters
    // Small print is blurred, and looks thicker than it is.
    const isSmall = line[0]!.word[0]!.fontSize < LEAST_SIZE * usualSize
    if (letters >= TELLING_LETTERS && !isSmall && thickness >= IN_LINE * usual) boldLines.add(originY)
  }
  const areBold = words.map(
    ({ word }, index) =>
      boldLines.has(word[0]!.originY) ||
      isThick(index, ALONE) ||
      (isThick(index, TOGETHER) && (isThick(index - 1, BESIDE) || isThick(index + 1, BESIDE))),
  )
  for (const [index, { word, letters }] of words.entries()) {
    const isBetween = letters < TELLING_LETTERS && areBold[index - 1] && areBold[index + 1]
    if (areBold[index] || isBetween) for (const char of word) char.fontWeight = BOLD
  }
}

function middleOf(numbers: readonly number[]): number {
  return numbers.toSorted((a, b) => a - b)[numbers.length >> 1] ?? 0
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
