// Words that a model quotes of a page.

import { findInText } from '../engine/find-in-text'
import type { Box } from '../engine/messages'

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
  throw new Error(
    `"${quoted}" stands ${others.length + 1} times ${where}, and nothing was done. Quote more of the words around it, as those of its row in a table`,
  )
}

/**
 * Words that are quoted with those beside them: of other cells in their row, as a model must where several rows say the same, or of the
 * paragraph that goes on below an indented line. Only what differs is found, with what is to stand there. Undefined when several of the texts
 * differ, or all of it stands nowhere or twice.
 */
export function findAcross<Text extends { box: Box }>(
  texts: readonly Text[],
  wordsOf: (text: Text) => string,
  quoted: string,
  next: string,
): { text: Text; start: number; end: number; next: string } | undefined {
  const isIn = (text: Text): boolean => findInText(wordsOf(text), { text: quoted, matchCase: false, wholeWords: false }).length > 0
  if (texts.some(isIn)) return undefined
  const [olds, news] = [quoted, next].map(wordsIn) as [string[], string[]]
  const isSame = (at: number): boolean => olds.at(at) === news.at(at)
  let before = 0
  while (before < olds.length - 1 && isSame(before)) before++
  let behind = 0
  while (behind < Math.min(olds.length, news.length) - before - 1 && isSame(-1 - behind)) behind++
  const differing = olds.slice(before, olds.length - behind).join(' ')
  const found = texts.flatMap(text => {
    const words = wordsOf(text)
    return findInText(words, { text: differing, matchCase: true, wholeWords: false }).flatMap(([start, end]) => {
      const isMeant = [rowOf(texts, text), texts].some(around => {
        const at = around.indexOf(text)
        const head = wordsIn([...around.slice(0, at).map(wordsOf), words.slice(0, start)].join(' '))
        const tail = wordsIn([words.slice(end), ...around.slice(at + 1).map(wordsOf)].join(' '))
        const quotedHere = [...head.slice(head.length - before), ...wordsIn(differing), ...tail.slice(0, behind)]
        return quotedHere.join(' ') === olds.join(' ')
      })
      return isMeant ? { text, start, end, next: news.slice(before, news.length - behind).join(' ') } : []
    })
  })
  return found.length === 1 ? found[0] : undefined
}

function rowOf<Text extends { box: Box }>(texts: readonly Text[], { box: [, top, , bottom] }: Text): Text[] {
  return texts
    .filter(({ box: [, high, , low] }) => (high + low) / 2 >= top && (high + low) / 2 <= bottom)
    .toSorted((one, other) => one.box[0] - other.box[0])
}

function wordsIn(text: string): string[] {
  return text.split(/\s+/).filter(Boolean)
}
