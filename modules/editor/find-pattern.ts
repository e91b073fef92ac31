import type { FindQuery } from './FindBar'

/** What every editor's "Find" looks for in its texts. */
export function findPattern({ text, matchCase, wholeWords }: FindQuery): RegExp {
  // Only these may be escaped: with the flag "u" any other sign behind a backslash is an error.
  const words = text.replaceAll(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`)
  return new RegExp(wholeWords ? String.raw`(?<![\p{L}\p{N}_])${words}(?![\p{L}\p{N}_])` : words, matchCase ? 'gu' : 'giu')
}
