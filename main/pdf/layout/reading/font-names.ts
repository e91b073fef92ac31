// PDF files call fonts by names such as "ABCDEF+TimesNewRomanPS-BoldItalicMT": a subset's tag, the family, the style, the foundry.

import type { FontKind } from '../records'

const SUBSET_PREFIX = /^[A-Z]{6}\+/
const FOUNDRY_TAG = /^(?:MT|PS|PSMT)$/
const BOLD_STYLE = /^(?:bold|semibold|demibold|extrabold|ultrabold|black|heavy|demi|bd|blk)$/i
const REGULAR_STYLE = /^(?:regular|roman|normal|book|plain|light|thin|extralight|ultralight|medium|reg|lt|md)$/i
const ITALIC_STYLE = /^(?:italic|oblique|ital|it|obl)$/i
const WEIGHT_NUMBER = /^w\d+$/i
/** "CMBX12", "CMSSBX10" and "CMBXTI10", then "CMTI10", "CMSL9" and "CMMI7". */
const COMPUTER_MODERN_BOLD = /^CM(?:SS)?BX?(?:TI|SL)?\d/
const COMPUTER_MODERN_ITALIC = /^CM(?:BX)?(?:TI|SL|MI|ITT)\d/
/** Names that the capital in their middle does not part. */
const PING_FANG = /\bPing Fang\b/

export type NameWeight = 'bold' | 'regular'

/** Words in the names of fonts that tell their kind; the last words of each are those of Computer Modern. */
const KIND_NAMES = [
  ['mono', /mono|courier|consol|typewriter|fixed|CMTT|LMTT/i],
  ['sans', /sans|arial|helvet|gothic|grotes|verdana|tahoma|calibri|CMSS|LMSans/i],
] as const

export function kindFromPsName(psName: string): FontKind | undefined {
  return KIND_NAMES.find(([, names]) => names.test(psName))?.[0]
}

export function withoutSubsetPrefix(name: string): string {
  return name.replace(SUBSET_PREFIX, '')
}

export function weightFromPsName(psName: string): NameWeight | undefined {
  if (COMPUTER_MODERN_BOLD.test(withoutSubsetPrefix(psName))) return 'bold'
  const suffixes = suffixTokensOf(psName)
  // "ArialBold" is bold; a font called "Bold" need not be.
  const base = splitCamel(piecesOf(psName)[0]!).split(' ')
  if (suffixes.some(token => BOLD_STYLE.test(token)) || (base.length > 1 && BOLD_STYLE.test(base.at(-1)!))) return 'bold'
  return suffixes.some(token => REGULAR_STYLE.test(token)) ? 'regular' : undefined
}

export function italicFromPsName(psName: string): boolean {
  return (
    /italic|oblique/i.test(psName) ||
    COMPUTER_MODERN_ITALIC.test(withoutSubsetPrefix(psName)) ||
    suffixTokensOf(psName).some(token => ITALIC_STYLE.test(token))
  )
}

/** A name with a space is a family's already. */
export function familyFromPsName(psName: string): string {
  const name = withoutSubsetPrefix(psName).trim()
  if (name === '' || name.includes(' ')) return name
  const [base, ...suffixes] = piecesOf(name)
  const kept = suffixes.filter(suffix => !segmentTokens(suffix).every(isStyleWord))
  return [base!, ...kept].flatMap(segmentTokens).join(' ').replace(PING_FANG, 'PingFang')
}

/** "Arial Bold Italic" is of the family "Arial". */
export function stripTrailingStyleWords(family: string): string {
  const tokens = family.trim().split(/\s+/)
  while (tokens.length > 1 && isStyleWord(tokens.at(-1)!)) tokens.pop()
  return tokens.join(' ')
}

function isStyleWord(token: string): boolean {
  return [BOLD_STYLE, REGULAR_STYLE, ITALIC_STYLE, WEIGHT_NUMBER].some(words => words.test(token))
}

function piecesOf(psName: string): string[] {
  return withoutSubsetPrefix(psName).trim().split(/[-,]/)
}

function suffixTokensOf(psName: string): string[] {
  return piecesOf(psName)
    .slice(1)
    .flatMap(piece => splitCamel(piece).split(/[\s.]+/))
    .filter(token => token !== '')
}

function segmentTokens(segment: string): string[] {
  return splitCamel(segment)
    .split(' ')
    .filter(token => token !== '' && !FOUNDRY_TAG.test(token))
}

function splitCamel(text: string): string {
  return text.replace(/([a-z0-9])([A-Z])/g, '$1 $2')
}
