// Text in a symbol font holds positions of glyphs instead of characters; here it becomes what it shows.

import { SYMBOL_FONT_MAPS } from './symbol-font-maps'

/** Symbol fonts answer to their positions also in this private block. */
const PRIVATE_BLOCK = 0xf000
const NO_BREAK_SPACE = 160

export function isSymbolFont(font: string | undefined): boolean {
  return mapOf(font) !== undefined
}

export function decodeSymbolChar(font: string | undefined, code: number): string | undefined {
  return mapOf(font)?.get(code >= PRIVATE_BLOCK && code <= PRIVATE_BLOCK + 255 ? code - PRIVATE_BLOCK : code)
}

/** All or nothing: a text with one unknown position must stay in its font. */
export function decodeSymbolText(font: string | undefined, text: string): string | undefined {
  if (!isSymbolFont(font)) return undefined
  let decoded = ''
  for (const character of text) {
    const code = character.codePointAt(0)!
    const shown = code <= 32 || code === NO_BREAK_SPACE ? character : decodeSymbolChar(font, code)
    if (shown === undefined) return undefined
    decoded += shown
  }
  return decoded
}

/** Plain codes moved into the private block, where a symbol font shows them and no other font shows a letter. */
export function toSymbolPua(text: string): string {
  return text.replace(/[\u0021-\u00FF]/g, character => String.fromCharCode(PRIVATE_BLOCK + character.charCodeAt(0)))
}

function mapOf(font: string | undefined): ReadonlyMap<number, string> | undefined {
  return font === undefined ? undefined : SYMBOL_FONT_MAPS.get(font.trim().toLowerCase())
}
