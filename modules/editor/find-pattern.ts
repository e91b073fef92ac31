import { signsLike } from '../../common'
import type { FindQuery } from './FindBar'

/** Where a word may be divided at the end of a line; nobody sees it elsewhere. */
const SOFT_HYPHEN = '\u00ad'

/** What every editor's "Find" looks for in its texts. */
export function findPattern({ text, matchCase, wholeWords }: FindQuery): RegExp {
  // Whoever looks for words finds them whatever marks are in them; whoever looks for a mark means that one.
  const hasWords = /[\p{L}\p{N}]/u.test(text)
  const signs = Array.from(text.replaceAll(/.\p{M}+/gu, sign => sign.normalize('NFC')))
  const words = signs.map(sign => (hasWords && /['" -]/.test(sign) ? `[${signsLike(sign)}]` : signPattern(sign))).join(`${SOFT_HYPHEN}?`)
  return new RegExp(wholeWords ? String.raw`(?<![\p{L}\p{N}_])${words}(?![\p{L}\p{N}_])` : words, matchCase ? 'gu' : 'giu')
}

function signPattern(sign: string): string {
  // Files from some systems have each accent as a sign of its own.
  const apart = sign.normalize('NFD')
  if (apart !== sign) return `(?:${sign}|${apart})`
  // Only these may be escaped: with the flag "u" any other sign behind a backslash is an error.
  return sign.replace(/[\\^$.*+?()[\]{}|/]/, String.raw`\$&`)
}
