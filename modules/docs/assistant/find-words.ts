// Finds the paragraph that a model means by words that it has read there.

import type { Node } from 'prosemirror-model'
import { loosely } from '../../../common'
import { liveText } from '../model/live-text'
import { isInBox } from '../model/stories'
import { placesOf } from '../proofread/corrections'
import { isSame, newWords, toldBefore, withoutNumber } from './given-numbers'
import { isInClause, isWithin, isWithinCalled } from './named-clause'
import { clausePathAt, numbersOf, typedNumber } from './clause-paths'
import { noteBefore, numbersBefore, toldClause, toldNumber, wordsIn, type ToldDocument } from './told-text'

export interface FoundWords {
  node: Node
  at: number
  /** The old words as they stand there, and the new ones. */
  old: string
  now: string | undefined
  /** The model gave blanks where tabs or several blanks stand, and means no change by it. */
  hasOtherBlanks?: boolean
  /** The letter of the paragraph with which they begin, where that is known. */
  start?: number
  /** Paragraphs that come behind this one, and those whose places they take. */
  follow?: readonly { text: string; model?: { node: Node; at: number }; hasOwnGaps?: boolean }[]
}

/** Thrown for the model, which reads why nothing was done. */
export class NotFound extends Error {}

/** Such as the name of a party: wherever they stand, but not where they are a part of a reference or a field, which changes by itself. */
export function findEverywhere(
  document: ToldDocument,
  old: string,
  now: string,
  clause: string | undefined,
  isMeant: (from: number, to: number) => boolean,
): FoundWords[] {
  const { doc } = document.view.state
  const wordsOf = wordsIn(doc)
  const found: FoundWords[] = []
  doc.descendants((node, at) => {
    if (!node.isTextblock) return !node.attrs.isLocked
    const { text, rangeOf, isWhole } = liveText(node, wordsOf)
    for (const start of placesOf(text, old)) {
      const end = start + old.length
      const range = rangeOf(start, end)
      if (isWhole(start, end) && isMeant(at + range.from, at + range.to)) found.push({ node, at, old: text.slice(start, end), now, start })
    }
    return false
  })
  if (found.length === 0) throw new NotFound(`the document does not say "${old}"`)
  const named = clause ? found.filter(({ at }) => isWithin(document, at, clause) || isWithinCalled(document, at, clause)) : found
  if (named.length === 0) throw new NotFound(`"${old}" does not stand in clause "${clause}", but in ${found.length} other places`)
  return named
}

/** Letters that other forms of a word have at its end: "units", "Mietern". */
const MOST_ENDING = 2
/** Shorter ones are a part of many words. */
const LEAST_WORD = 4

/** In which other forms a text still has words that were changed everywhere, and how often: in capitals, or in the plural. */
export function otherForms({ view }: ToldDocument, old: string, now: string): ReadonlyMap<string, number> {
  const forms = new Map<string, number>()
  if (old.length < LEAST_WORD) return forms
  const escaped = loosely(old).replaceAll(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`)
  const pattern = new RegExp(String.raw`(?<![\p{L}\p{N}])${escaped}\p{L}{0,${MOST_ENDING}}(?![\p{L}\p{N}])`, 'giu')
  view.state.doc.descendants(node => {
    if (!node.isTextblock) return !node.attrs.isLocked
    const { text } = liveText(node)
    for (const { index, 0: found } of loosely(text).matchAll(pattern)) {
      const form = text.slice(index, index + found.length)
      const isOther = found !== loosely(old) && !loosely(now).includes(found)
      if (isOther) forms.set(form, (forms.get(form) ?? 0) + 1)
    }
    return false
  })
  return forms
}

/** The next one of several paragraphs with these words: they look alike. */
export function findModel(document: ToldDocument, words: string, near: number): FoundWords {
  const numbered = paragraphsNumbered(document, words)
  const [[first, ...others] = []] = numbered.length > 0 ? [numbered] : paragraphsWith(document, words.trim(), undefined)
  if (!first) throw new NotFound(`no paragraph says "${words}", which an added one is to look like. Copy words as they stand there`)
  return others.reduce((best, one) => (Math.abs(one.at - near) < Math.abs(best.at - near) ? one : best), first)
}

/** "3.2" or "clause 2.2(a)" alone names the clause, and not others that refer to it. */
function paragraphsNumbered(document: ToldDocument, words: string): FoundWords[] {
  const isNumber = NUMBER_ALONE.test(words)
  if (!isNumber && !SCHEDULE_ALONE.test(words)) return []
  const found: FoundWords[] = []
  const wanted = isNumber ? numbersOf(words).join() : undefined
  document.view.state.doc.descendants((node, at) => {
    if (!node.isTextblock) return !node.attrs.isLocked
    // What stands below a clause without a number of its own is in it as well.
    const isNumbered = !!node.attrs.list || typedNumber(liveText(node).text) !== undefined
    const isWanted = wanted === undefined ? isLabel(document, node, at, words) : clausePathAt(document, at).numbers.join() === wanted
    if (isNumbered && isWanted) found.push({ node, at, old: '', now: undefined })
    return false
  })
  return found
}

/** "Schedule 1", "Anexo II". */
const SCHEDULE_ALONE = /^\s*\p{L}{3,}\s+(?:\d+|[IVXLC]+)\s*$/u

function isLabel(document: ToldDocument, node: Node, at: number, words: string): boolean {
  return !!node.attrs.list && loosely(toldNumber(document, at + 1)) === loosely(words.trim())
}

const NUMBER_ALONE =
  /^\s*(?:(?:clause|cl[áa]usula|section|article|artigo|art[íi]culo)\s+)?\d+(?:\.\d+)*(?:\.?[ªº°])?\.?(?:\s*\(?[a-z]{1,4}\))*\s*$/i

/** The only one, that in the clause which is named, or that which the user has selected. */
export function findWords(document: ToldDocument, old: string, now?: string, clause?: string): FoundWords {
  // What is added behind "3.2" belongs behind that clause.
  const [numbered, ...more] = now === undefined ? paragraphsNumbered(document, old) : []
  if (numbered && more.length === 0) return numbered
  const ways = paragraphsWith(document, old.trim(), now?.trim())
  const [everywhere] = ways
  if (!everywhere) throw new NotFound(`the document does not say "${old}". Copy words of one paragraph or cell as they stand there`)
  const named = (found: FoundWords[]): FoundWords[] => (clause ? found.filter(({ at }) => isInClause(document, at, clause, found)) : found)
  // "Cláusula 4.ª" is a heading, and clause 6 refers to it.
  const inNamed = ways.map(named).find(found => found.length > 0) ?? []
  const places = (found: readonly FoundWords[]): string => [...new Set(found.map(({ at }) => placeName(document, at)))].join(', ')
  if (inNamed.length === 0) throw new NotFound(`these words do not stand in clause "${clause}", but in ${places(everywhere)}`)
  const { from, to, empty } = document.view.state.selection
  const wordsOf = wordsIn(document.view.state.doc)
  const isAll = ({ node, old: words }: FoundWords): boolean => {
    const { text } = liveText(node, wordsOf)
    return placesOf(text, words).some(start => areAllWords(text, start, start + words.length))
  }
  // Who selects a whole paragraph often has the start of the next one in his selection. A cursor stands somewhere after all, also where
  // nobody means it: it tells paragraphs that say the same apart, but no words within them.
  const selected = inNamed.filter(one => from < one.at + one.node.nodeSize && to > (empty ? one.at : one.at + 1) && (!empty || isAll(one)))
  const found = selected.length === 1 ? selected : inNamed
  if (found.length > 1)
    throw new NotFound(
      `these words stand in ${places(found)}. Say "clause", or give more words, or the line above as well, in "old" and in "new"`,
    )
  return found[0]!
}

/** "B.", "4.", "(iii)": it goes with the words behind it. */
const TYPED_ALONE = /^\(?(?:\p{L}|[ivxlc]+|[\d.]+)[.)ªº°]+$/iu

/** Whether these are all the words of a paragraph but for the number that was typed before them. */
export function areAllWords(text: string, start: number, end: number): boolean {
  const before = text.slice(0, start).trim()
  return text.slice(end).trim() === '' && (before === '' || TYPED_ALONE.test(before))
}

/** The words; of several places in a paragraph, that which the user has selected. */
export function wordsAt(
  selected: number,
  places: readonly number[],
  old: string,
  rangeOf: (from: number, to: number) => { from: number; to: number },
): number {
  if (places.length === 1) return places[0]!
  const here = places.find(place => {
    const { from, to } = rangeOf(place, place + old.length)
    return selected >= from && selected < to
  })
  if (here === undefined) throw new NotFound('the words stand there more than once. Give more of the sentence')
  return here
}

/** With the clause around it, so that two places that begin alike can be told apart. */
export function placeName(document: ToldDocument, at: number): string {
  const name = toldClause(document, at + 1)
  const { labels } = clausePathAt(document, at)
  return name.startsWith('the paragraph') && labels.length > 0 ? `${name} below ${labels.join(', ')}` : name
}

/** By ways to read the words, the likeliest first. Models also copy the number of a clause, which is no part of its words. */
function paragraphsWith(document: ToldDocument, old: string, now: string | undefined): FoundWords[][] {
  const { doc } = document.view.state
  const wordsOf = wordsIn(doc)
  // Clauses that were added since have moved the numbers on.
  const earlier = toldBefore(old)
  const note = /^\[\^[^\]\s]+\]:/.test(old)
  const [nameless, asGiven, numbered, moved]: FoundWords[][] = [[], [], [], []]
  const finders = new Map<string, ReturnType<typeof finderOf>>()
  const asWritten = (text: string, words: string): string | undefined => {
    const find = finders.get(words) ?? finderOf(words)
    finders.set(words, find)
    return find(text)
  }
  doc.descendants((node, at) => {
    if (node.attrs.isLocked) return false
    if (!node.isTextblock) return true
    const { text } = liveText(node, wordsOf)
    if (text.trim() === '') {
      const numbers = numbersBefore(document, node, at)
      if (old && numbers.length > 0 && isSame('', old, numbers)) nameless!.push({ node, at, old: '', now: newWords(old, now, numbers) })
      return false
    }
    const add = (list: FoundWords[], numbers: readonly string[]): boolean => {
      const bare = withoutNumber(old, numbers)
      const there = numbers.length === 0 || bare !== old ? asWritten(text, bare) : undefined
      if (there === undefined) return false
      const hasOtherBlanks = there !== bare
      list.push({ node, at, old: there, now: bare === old ? now : newWords(old, now, numbers), hasOtherBlanks })
      return true
    }
    if (add(asGiven!, [])) return false
    if (note) add(numbered!, noteBefore(doc, at))
    else if (node.attrs.list && !add(numbered!, numbersBefore(document, node, at)) && earlier) add(moved!, [earlier])
    return false
  })
  // "Cláusula 4.ª" is often a whole paragraph, and is named by others.
  if (nameless!.length > 0) return [nameless!]
  // "Clause 1.2" stands in "Clause 1.2.3" as well, and "4 Rent" also where somebody refers to it.
  const isWhole = (one: FoundWords): boolean => loosely(liveText(one.node, wordsOf).text.trim()) === loosely(one.old)
  const all = [asGiven!, numbered!, moved!]
  const ways = [...all.map(list => list.filter(isWhole)), ...all].filter(list => list.length > 0)
  return ways.map(found => outsideBoxes(doc, found, one => one))
}

/** A model is told that it changes no text boxes, which often repeat what the text says. */
export function outsideBoxes<Found>(doc: Node, found: readonly Found[], placeOf: (one: Found) => { at: number }): Found[] {
  const others = found.filter(one => !isInBox(doc.resolve(placeOf(one).at)))
  return others.length > 0 ? others : [...found]
}

/** Answers the words as they stand in a text: "3.2" and a tab, where a model gives a blank. */
function finderOf(words: string): (text: string) => string | undefined {
  const parts = loosely(words).split(/\s+/).filter(Boolean)
  const escaped = parts.map(part => part.replaceAll(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`))
  const pattern = parts.length < 2 ? undefined : new RegExp(escaped.join(String.raw`\s+`))
  return text => {
    if (placesOf(text, words).length > 0) return words
    const found = pattern?.exec(loosely(text))
    const there = found && text.slice(found.index, found.index + found[0].length)
    return there && placesOf(text, there).length > 0 ? there : undefined
  }
}
