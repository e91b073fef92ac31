// Bullets and numbers at the start of a line.

import { isEastAsianScript, scriptOf } from '../measures'
import type { IrLine, IrListInfo } from '../records'
import { isBullet, lineText } from '../text'

/** 1. · 1) · (1) · 1.1. */
type MarkerStyle = 'dot' | 'paren' | 'parens' | 'multi'

export interface ListMarker {
  kind: IrListInfo['kind']
  /** A dash, which starts more than lists. */
  weak: boolean
  /** All numbers; a bullet has none. */
  values: number[]
  style?: MarkerStyle
  /** With the white space that follows. */
  text: string
}

const FIRST_SIGN = /^\S\s*/
const WEAK_BULLETS = /^[–—−-]\s+/
const ORDERED: readonly (readonly [pattern: RegExp, style: MarkerStyle])[] = [
  [/^\d{1,3}(?:\.\d{1,3}){1,2}\.\s*/, 'multi'],
  [/^\d{1,3}\.\s*/, 'dot'],
  [/^\d{1,3}\)\s*/, 'paren'],
  [/^\(\d{1,3}\)\s*/, 'parens'],
]

export function parseListMarker(line: IrLine): ListMarker | undefined {
  const text = lineText(line)
  if (beginsWithBullet(line)) {
    const [bullet] = FIRST_SIGN.exec(text)!
    return standsApart(text, bullet) ? { kind: 'bullet', weak: false, values: [], text: bullet } : undefined
  }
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

function beginsWithBullet({ spans: [first, second] }: IrLine): boolean {
  if (!first) return false
  const isAlone = first.text.trim().length === 1
  return isBullet(first.text.slice(0, 1), first.fontFamily, isAlone ? second?.fontFamily : first.fontFamily)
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
    // References to notes have no text of their own.
    return text === '' && span.noteRef === undefined ? [] : { ...span, text }
  })
  const { firstWordPt: _, ...rest } = line
  return { ...rest, spans }
}
