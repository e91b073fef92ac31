// Text that runs from right to left, alone or among other text.

import bidiFactory from 'bidi-js'
import type { TextParagraph } from '../../../pptx/model'
import type { TextToken } from './tokens'

const RTL = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/
/** The first letter that has a direction. */
const STRONG = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]|[A-Za-z]|[\u00c0-\u058f]|[\u0900-\ud7ff]|[\uf900-\ufdcf]/

let bidi: ReturnType<typeof bidiFactory> | undefined

export function paraBaseRtl({ rtl, runs }: TextParagraph): boolean {
  if (rtl !== undefined) return rtl
  for (const { text } of runs) {
    const strong = STRONG.exec(text)
    if (strong) return RTL.test(strong[0])
  }
  return false
}

/** Tokens get the level of their direction, and are cut where it changes. Most text needs none. */
export function applyBidi(tokens: TextToken[], rtl: boolean | undefined): TextToken[] {
  const text = tokens.map(token => token.text).join('')
  if (!rtl && !RTL.test(text)) return tokens
  // The library's tables take some milliseconds to unpack.
  bidi ??= bidiFactory()
  const { levels } = bidi.getEmbeddingLevels(text, rtl === undefined ? undefined : rtl ? 'rtl' : 'ltr')
  let at = 0
  return tokens.flatMap(token => {
    const start = at
    at += token.text.length
    const pieces: TextToken[] = []
    for (let from = start; from < at;) {
      let to = from + 1
      while (to < at && levels[to] === levels[from]) to++
      const piece = { ...token }
      piece.text = text.slice(from, to)
      piece.level = levels[from]!
      piece.isJoined ||= from > start
      pieces.push(piece)
      from = to
    }
    return pieces
  })
}

/** From left to right. The letters within a token keep their order: whoever draws it turns them. */
export function visualOrder(tokens: readonly TextToken[]): readonly TextToken[] {
  let [lowestOdd, highest] = [Infinity, 0]
  for (const { level } of tokens) {
    if (level % 2 === 1) lowestOdd = Math.min(lowestOdd, level)
    highest = Math.max(highest, level)
  }
  if (lowestOdd === Infinity) return tokens
  const order = [...tokens]
  for (let level = highest; level >= lowestOdd; level--) {
    for (let from = 0; from < order.length; from++) {
      let to = from
      while (to < order.length && order[to]!.level >= level) to++
      if (to > from + 1) order.splice(from, to - from, ...order.slice(from, to).toReversed())
      from = to
    }
  }
  return order
}
