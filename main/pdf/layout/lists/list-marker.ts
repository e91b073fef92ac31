// Bullets and numbers at the start of a line.

import { isEastAsianScript, scriptOf } from '../measures'
import type { IrLine, IrListInfo } from '../records'
import { lineText } from '../text'

export interface ListMarker {
  kind: IrListInfo['kind']
  /** A dash, which starts more than lists. */
  weak: boolean
  /** All numbers; a bullet has none. */
  values: number[]
  style?: IrListInfo['style']
  /** With the white space that follows. */
  text: string
}

const STRONG_BULLETS = /^[•◦▪▫‣∙·●○■□◆◇❑❖➢✓]\s*/
/** In a font of its own the letter is a small circle. */
const LETTER_BULLET = /^o\s*/
const WEAK_BULLETS = /^[–—−-]\s+/
const ORDERED: readonly (readonly [pattern: RegExp, style: NonNullable<IrListInfo['style']>])[] = [
  [/^\d{1,3}(?:\.\d{1,3}){1,2}\.\s*/, 'multi'],
  [/^\d{1,3}\.\s*/, 'dot'],
  [/^\d{1,3}\)\s*/, 'paren'],
  [/^\(\d{1,3}\)\s*/, 'parens'],
]

export function parseListMarker(line: IrLine): ListMarker | undefined {
  const text = lineText(line)
  const bullet = (isLetterBullet(line) ? LETTER_BULLET : STRONG_BULLETS).exec(text)?.[0]
  if (bullet !== undefined) return standsApart(text, bullet) ? { kind: 'bullet', weak: false, values: [], text: bullet } : undefined
  const dash = WEAK_BULLETS.exec(text)?.[0]
  if (dash !== undefined) return text.length > dash.length ? { kind: 'bullet', weak: true, values: [], text: dash } : undefined
  for (const [pattern, style] of ORDERED) {
    const number = pattern.exec(text)?.[0]
    if (number === undefined) continue
    const values = number.match(/\d+/g)!.map(Number)
    return standsApart(text, number) ? { kind: 'ordered', weak: false, values, style, text: number } : undefined
  }
  return undefined
}

function isLetterBullet({ spans: [first, second] }: IrLine): boolean {
  return first?.text.trim() === 'o' && second !== undefined && second.fontFamily !== first.fontFamily
}

/** "1.5 m" begins with no marker. Before an ideograph none needs a space. */
function standsApart(text: string, marker: string): boolean {
  const next = text.codePointAt(marker.length)
  return /\s$/.test(marker) || (next !== undefined && isEastAsianScript(scriptOf(next)))
}

/** The line without its first `count` characters and the white space after them. */
export function stripMarker(line: IrLine, count: number): IrLine {
  let left = count
  let isStart = true
  const spans = line.spans.flatMap(span => {
    const rest = span.text.slice(left)
    left = Math.max(0, left - span.text.length)
    const text = isStart ? rest.trimStart() : rest
    isStart &&= text === ''
    return text === '' ? [] : { ...span, text }
  })
  return { ...line, spans }
}
