// References to clauses that somebody has typed: they stay as they are when a new clause moves the numbers of others on.

import type { Node } from 'prosemirror-model'
import { liveText, liveWords } from '../model/live-text'
import { numbersOf, ORDINAL } from './clause-paths'
import { nodeSince } from './since-told'
import { toldClause, toldNumber, type ToldDocument } from './told-text'

const NUMBER = String.raw`\d+(?:\.\d+)*(?:\.?[ªº°])?(?:\s?\(\p{L}{1,4}\))*`
const REFERENCE = new RegExp(
  String.raw`(?<!\p{L})(?:cl[áa]usulas?|clauses?|artigos?|art[íi]culos?|articles?|art\.|sections?|sec\.|paragraphs?|pontos?|ziffern?|ziff\.|§{1,2})\s*(?:n\.?º\s*)?` +
    String.raw`(${NUMBER}|${ORDINAL}(?:\s+${ORDINAL})*)(?![\p{L}\p{N}])`,
  'giu',
)

const MOST_TOLD = 10

/** In words for the model: which ones lead to another clause now, or to none, and which number theirs has got. */
export function misledReferences(before: ToldDocument, now: ToldDocument): string[] {
  const references = typedReferences(before)
  const moved = references.length > 0 ? movedNumbers(before, now, new Set(references.map(({ key }) => key))) : new Map<string, string>()
  const found: string[] = []
  for (const { node, at, words, key } of references) {
    const next = moved.get(key)
    const since = next === undefined ? undefined : nodeSince(before.view.state.doc, now.view.state.doc, { node, at })
    if (!since || !liveText(since.node).text.includes(words)) continue
    found.push(`"${words}" in ${toldClause(now, since.at + 1)} ${next ? `becomes ${next}` : 'is deleted'}`)
  }
  return found.slice(0, MOST_TOLD)
}

function typedReferences({ view }: ToldDocument): { node: Node; at: number; words: string; key: string }[] {
  const found: { node: Node; at: number; words: string; key: string }[] = []
  view.state.doc.descendants((node, at) => {
    if (!node.isTextblock) return true
    for (const [words, number] of liveText(node).text.matchAll(REFERENCE)) found.push({ node, at, words, key: keyOf(number!) })
    return false
  })
  return found
}

/** Of clauses that count by themselves and are cited by one of these. Points of lists have the same numbers in many places. */
function movedNumbers(before: ToldDocument, now: ToldDocument, cited: ReadonlySet<string>): ReadonlyMap<string, string> {
  const numbers = new Map<string, string | undefined>()
  const { doc } = before.view.state
  const gone = goneNumbers(now)
  doc.descendants((node, at) => {
    if (!node.isTextblock) return true
    const key = node.attrs.list ? keyOf(toldNumber(before, at + 1)) : ''
    if (!cited.has(key)) return false
    const since = numbers.has(key) ? undefined : nodeSince(doc, now.view.state.doc, { node, at })
    const next = since && !isGone(since.node) ? acceptedKey(numbersOf(toldNumber(now, since.at + 1)), gone) : ''
    numbers.set(key, numbers.has(key) ? undefined : next)
    return false
  })
  return new Map([...numbers].flatMap(([key, next]) => (next === undefined || next === key ? [] : [[key, next]])))
}

/** Clauses that are deleted under change tracking count until that is accepted. */
function goneNumbers(document: ToldDocument): string[][] {
  const gone: string[][] = []
  document.view.state.doc.descendants((node, at) => {
    if (node.isTextblock && node.attrs.list && isGone(node)) gone.push(numbersOf(toldNumber(document, at + 1)))
    return !node.isTextblock
  })
  return gone
}

function acceptedKey(parts: readonly string[], gone: readonly string[][]): string {
  const isBefore = (one: readonly string[], level: number): boolean =>
    one.length === level + 1 && Number(one[level]) < Number(parts[level]) && one.slice(0, level).join() === parts.slice(0, level).join()
  return parts.map((part, level) => (/^\d/.test(part) ? Number(part) - gone.filter(one => isBefore(one, level)).length : part)).join('.')
}

function isGone(paragraph: Node): boolean {
  return paragraph.attrs.change?.kind === 'del' && liveWords(paragraph) === ''
}

function keyOf(number: string): string {
  return numbersOf(number).join('.')
}
