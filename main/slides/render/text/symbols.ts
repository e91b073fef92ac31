// What a run shows: capitals, and the characters that stand behind the positions of symbol fonts.

import type { TextMetrics, TextStyle } from '../../../fonts/text-metrics'
import { decodeSymbolChar, decodeSymbolText } from '../../../office-graphics/symbols'
import type { TextRun } from '../../../pptx/model'

const SYMBOL = /^symbol$/i
const PRIVATE_BLOCK = 0xf000

export function shownText({ text, cap }: TextRun, style: TextStyle, metrics: TextMetrics): string {
  if (SYMBOL.test(style.fontFamily)) return symbolRunText(text)
  // Without the font its positions would show as letters.
  const decoded = metrics.substituted?.(style) ? decodeSymbolText(style.fontFamily, text) : undefined
  return decoded ?? applyCap(text, cap)
}

function symbolRunText(text: string): string {
  return Array.from(text, character => {
    const code = character.codePointAt(0)!
    const position = code >= PRIVATE_BLOCK && code <= PRIVATE_BLOCK + 255 ? code - PRIVATE_BLOCK : code
    return decodeSymbolChar('Symbol', position) ?? (position >= 32 && position <= 127 ? String.fromCodePoint(position) : character)
  }).join('')
}

/** Letters whose capital is two letters stay, so that every piece of text keeps its length. */
function applyCap(text: string, cap: string | undefined): string {
  if (cap !== 'all' && cap !== 'small') return text
  return Array.from(text, character => {
    const capital = character.toUpperCase()
    return capital.length === character.length ? capital : character
  }).join('')
}
