// Which of its typefaces a run shows: text in Arabic, Japanese or symbols takes another than Latin text.

import { at, attr, intAttr, type XNode } from '../../../office-graphics/xml'
import type { LevelStyle, ScriptHint, Theme } from '../../model'
import { resolveFontRef } from '../../../office-graphics/themes'

const CJK = /[\u1100-\u11FF\u2E80-\u303E\u3041-\u33FF\u3400-\u9FFF\uA960-\uA97F\uAC00-\uD7A3\uF900-\uFAFF\uFE30-\uFE4F\uFF00-\uFFEF]/
const COMPLEX = /[\u0590-\u07BF\u08A0-\u08FF\u0900-\u0DFF\u0E00-\u0EFF\u1000-\u109F\u1780-\u17FF\uFB1D-\uFDFF\uFE70-\uFEFF]/
/**
 * Matches an empty or blank text as well, so whoever uses it must rule that out first.
 */
const SYMBOLS_ONLY = /^[\s\uF000-\uF0FF]*$/

const CHARSET_SCRIPT = new Map<number, ScriptHint>([
  [128, 'ja'],
  [129, 'ko'],
  [130, 'ko'],
  [134, 'sc'],
  [136, 'tc'],
])

interface ChosenFont {
  fontFamily?: string
  fontScriptHint?: ScriptHint
}

export function fontOfRun(text: string, rPr: XNode, defaults: LevelStyle | undefined, theme: Theme | undefined): ChosenFont {
  const own = (slot: string): string | undefined => resolveFontRef(attr(at(rPr, slot), 'typeface'), theme)
  const symbol = own('a:sym')
  // One ordinary letter in the text is enough to lose the symbol font for the whole run.
  if (symbol && text.trim() && SYMBOLS_ONLY.test(text)) return { fontFamily: symbol }

  const latin = { slot: 'a:latin', family: own('a:latin') ?? defaults?.latinFont }
  const eastAsian = { slot: 'a:ea', family: own('a:ea') ?? defaults?.eaFont }
  const complex = { slot: 'a:cs', family: own('a:cs') ?? defaults?.csFont }
  const isCjk = CJK.test(text)
  // One matching character decides for the whole run, and complex scripts are asked first: a text
  // with Arabic and Japanese starts with the complex font. The other slots are substitutes for
  // when the first names no font.
  const order = COMPLEX.test(text) ? [complex, latin, eastAsian] : isCjk ? [eastAsian, latin] : [latin, eastAsian]
  const chosen = order.find(({ family }) => family)
  if (!chosen) return { fontFamily: theme?.minorFont }
  // The slot is the one that was chosen, so that a character set is read from the typeface in use.
  return { fontFamily: chosen.family, fontScriptHint: isCjk ? scriptOf(rPr, chosen.slot) : undefined }
}

function scriptOf(rPr: XNode, slot: string): ScriptHint | undefined {
  const language = (attr(rPr, 'altLang') ?? attr(rPr, 'lang') ?? '').toLowerCase()
  if (language.startsWith('ja')) return 'ja'
  if (language.startsWith('ko')) return 'ko'
  // "zh-TW" gives traditional, while "zh-CN" and a bare "zh" give simplified.
  if (language.startsWith('zh')) return /^zh-(?:tw|hk|mo|hant)/.test(language) ? 'tc' : 'sc'
  // Some programs write the character set as a signed byte.
  const charset = intAttr(at(rPr, slot), 'charset')
  // The mask undoes the sign: -128 & 255 is 128, so "ja", and -122 & 255 is 134, so "sc". Positive
  // values up to 255 stay as they are.
  return charset === undefined ? undefined : CHARSET_SCRIPT.get(charset & 255)
}
