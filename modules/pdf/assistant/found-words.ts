// Words that a model quotes of a page.

import { findInText } from '../engine/find-in-text'

/** `texts` are those in which they may stand. Refuses words that stand nowhere, or several times. */
export function findQuoted<Text>(
  texts: readonly Text[],
  wordsOf: (text: Text) => string,
  quoted: string,
  where: string,
): { text: Text; start: number; end: number } {
  const find = (matchCase: boolean): { text: Text; start: number; end: number }[] =>
    texts.flatMap(text =>
      findInText(wordsOf(text), { text: quoted, matchCase, wholeWords: false }).map(([start, end]) => ({ text, start, end })),
    )
  const exact = find(true)
  const [found, ...others] = exact.length > 0 ? exact : find(false)
  if (!found)
    throw new Error(`"${quoted}" does not stand ${where}, and nothing was done. Quote words of one paragraph, as the document has them`)
  if (others.length === 0) return found
  throw new Error(`"${quoted}" stands ${others.length + 1} times ${where}, and nothing was done. Quote more of the words around it`)
}
