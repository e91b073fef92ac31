import type { PageText } from '../engine/messages'
import type { TextChange } from './content-changes'
import { joinLines } from './wrap-text'

/** A hyphen that divides a word is not in the text of its paragraph. */
const LETTER = /[^\s\u0002\u00ad\ufffe]/

/** Where the cursor stands in a paragraph, for a place of the page's text as the document has it. */
export function writingPlace({ text, boxes }: PageText, { lines, newText }: Pick<TextChange, 'lines' | 'newText'>, at: number): number {
  const isOwn = (letter: number): boolean => {
    const [left, top, right, bottom] = boxes.subarray(letter * 4, letter * 4 + 4) as unknown as [number, number, number, number]
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    return lines.some(({ box }) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3])
  }
  let left = 0
  for (let letter = 0; letter < at; letter++) if (LETTER.test(text[letter]!) && isOwn(letter)) left++
  const old = joinLines(lines.map(line => line.text))
  const letters = Array.from({ length: old.length }, (_, place) => place).filter(place => LETTER.test(old[place]!))
  const isBeforeLetter = LETTER.test(text[at] ?? ' ') && left < letters.length
  const place = isBeforeLetter ? letters[left]! : left === 0 ? 0 : (letters[left - 1] ?? old.length - 1) + 1
  if (place <= sameStart(old, newText)) return place
  return Math.max(0, newText.length - (old.length - place))
}

function sameStart(one: string, other: string): number {
  let same = 0
  while (same < one.length && one[same] === other[same]) same++
  return same
}
