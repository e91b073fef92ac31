// Bullets and numbers at the start of a line.

import type { IrLine, IrListInfo } from '../records'
import { readLabels, standsApart, type Label } from '../../labels'
import { isBullet, lineText } from '../text'

export interface ListMarker {
  kind: IrListInfo['kind']
  /** A dash, which starts more than lists. */
  weak: boolean
  /** All that a number may mean; a bullet has none. */
  labels: Label[]
  /** With the white space that follows. */
  text: string
}

const FIRST_SIGN = /^\S\s*/
const WEAK_BULLETS = /^[–—−-]\s+/

export function parseListMarker(line: IrLine): ListMarker | undefined {
  const text = lineText(line)
  if (beginsWithBullet(line)) {
    const [bullet] = FIRST_SIGN.exec(text)!
    return standsApart(text, bullet) ? { kind: 'bullet', weak: false, labels: [], text: bullet } : undefined
  }
  const dash = WEAK_BULLETS.exec(text)?.[0]
  if (dash !== undefined) return text.length > dash.length ? { kind: 'bullet', weak: true, labels: [], text: dash } : undefined
  // "12 months" may begin any line.
  const labels = readLabels(text).filter(({ values, after }) => values.length > 1 || after !== '')
  return labels[0] && { kind: 'ordered', weak: false, labels, text: labels[0].text }
}

function beginsWithBullet({ spans: [first, second] }: IrLine): boolean {
  if (!first) return false
  const isAlone = first.text.trim().length === 1
  return isBullet(first.text.slice(0, 1), first.fontFamily, isAlone ? second?.fontFamily : first.fontFamily)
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
