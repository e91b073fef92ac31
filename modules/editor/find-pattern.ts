import { signsLike } from '../../common'
import type { FindQuery } from './FindBar'

/** What every editor's "Find" looks for in its texts. */
export function findPattern({ text, matchCase, wholeWords }: FindQuery): RegExp {
  // Only these may be escaped: with the flag "u" any other sign behind a backslash is an error.
  const signs = text.replaceAll(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`)
  // Whoever looks for words finds them whatever marks are in them; whoever looks for a mark means that one.
  const words = /[\p{L}\p{N}]/u.test(text) ? signs.replaceAll(/['" -]/g, sign => `[${signsLike(sign)}]`) : signs
  return new RegExp(wholeWords ? String.raw`(?<![\p{L}\p{N}_])${words}(?![\p{L}\p{N}_])` : words, matchCase ? 'gu' : 'giu')
}
