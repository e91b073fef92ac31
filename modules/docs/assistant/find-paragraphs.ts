// Finds whole paragraphs that follow each other, as a model copies a clause to replace or remove it.

import type { Node } from 'prosemirror-model'
import { loosely } from '../../../common'
import { liveText } from '../model/live-text'
import { isEmptyLine } from './added-paragraphs'
import { alignedLines, areAlike, isMovedOn, type NewLine } from './aligned-lines'
import { typedNumber } from './clause-paths'
import { NotFound, outsideBoxes, type FoundWords } from './find-words'
import { isSame, newWords, withoutNumber, toldDepth } from './given-numbers'
import { isInClause } from './named-clause'
import { numbersBefore, wordsIn, type ToldDocument } from './told-text'

interface Paragraph {
  node: Node
  at: number
  /** Trimmed, with the fields and notes as they are told. */
  text: string
  lines: string[]
  numbers: readonly string[]
  emptyBefore: readonly { node: Node; at: number }[]
}

/** With the empty lines between them that go. Nothing where the words are none. */
export function findParagraphs(document: ToldDocument, old: string, now: string | undefined, clause?: string): FoundWords[] | undefined {
  const wanted = linesIn(old)
  if (wanted.length < 2) return undefined
  const meant = meantParagraphs(document, wanted, clause)
  if (!meant) return undefined
  if (now === undefined) return meant.map(({ node, at }) => ({ node, at, old: '', now }))
  const found = withBlanksKept(replaced(meant, wanted, old, now), old)
  return now.trim() === '' ? [...gapAbove(document, meant), ...found] : found
}

/** Where a whole clause goes, the empty lines above and below it become one. */
function gapAbove({ view }: ToldDocument, meant: readonly Paragraph[]): FoundWords[] {
  const { node, at } = meant.at(-1)!
  const below = view.state.doc.nodeAt(at + node.nodeSize)
  return isEmptyLine(below) && !below!.attrs.change ? meant[0]!.emptyBefore.slice(-1).map(one => ({ ...one, old: '', now: '' })) : []
}

/** Where the model gave blanks for tabs it means no change by them. */
function withBlanksKept(found: readonly FoundWords[], old: string): FoundWords[] {
  const given = loosely(old)
  return found.map(one => ({ ...one, hasOtherBlanks: linesIn(one.old).some(line => !given.includes(loosely(line))) }))
}

function replaced(meant: readonly Paragraph[], wanted: readonly string[], old: string, now: string): FoundWords[] {
  const news = linesIn(now)
  const isCountedAnew = meant.some(({ lines, numbers }, index) => {
    const areSingle = meant.every(one => one.lines.length === 1)
    return areSingle && lines.length === 1 && numbers.length > 0 && partsOf(wanted[index]!) !== partsOf(news[index] ?? '')
  })
  const [first, ...others] = meant
  const alignment = news.length > 0 && others.length > 0 ? linesAligned(meant, old, now) : undefined
  const isSameCount = news.length === 0 || (news.length === wanted.length && !isCountedAnew)
  if (isSameCount && !alignment?.isMovedOn) return lineByLine(meant, old, now)
  // An address is often one paragraph of several lines.
  if (others.length === 0) return [{ node: first!.node, at: first!.at, old: first!.text, now: news.join('\n') }]
  if (!alignment) {
    throw new NotFound('these are several paragraphs, and "new" has more or fewer. Change them one by one, and add others by "add_after"')
  }
  return alignment.found
}

/** Of its number: "2 Rent" has one, and "1.3 The rent" two. A line that is the second of each clause is another one. */
function partsOf(line: string): number {
  return /^\s*(\d+(?:\.\d+)*)\.?\s/.exec(line)?.[1]?.split('.').length ?? 0
}

/** The only ones that say this. */
function meantParagraphs(document: ToldDocument, wanted: readonly string[], clause: string | undefined): Paragraph[] | undefined {
  const all = paragraphsOf(document, wanted)
  const everywhere = all.flatMap((_, start) => {
    let line = 0
    let end = start
    for (; end < all.length && line < wanted.length; end++) {
      const { lines, numbers } = all[end]!
      if (!lines.every((own, index) => isSame(own, wanted[line + index] ?? '', numbers))) return []
      line += lines.length
    }
    return line === wanted.length ? [all.slice(start, end)] : []
  })
  const found = outsideBoxes(document.view.state.doc, everywhere, ([first]) => first!)
  const starts = found.map(([first]) => first!)
  const named = clause ? found.filter(([first]) => isInClause(document, first!.at, clause, starts)) : found
  return named.length === 1 ? named[0] : undefined
}

/** Those with words, and those with a number alone that is looked for. */
function paragraphsOf(document: ToldDocument, wanted: readonly string[]): Paragraph[] {
  const { doc } = document.view.state
  const wordsOf = wordsIn(doc)
  const all: Paragraph[] = []
  let empty: { node: Node; at: number }[] = []
  doc.descendants((node, at) => {
    if (!node.isTextblock) {
      empty = []
      return !node.attrs.isLocked
    }
    const text = liveText(node, wordsOf).text.trim()
    const [lines, numbers] = [linesIn(text), numbersBefore(document, node, at)]
    const isNumberAlone = lines.length === 0 && wanted.some(line => numbers.length > 0 && isSame('', line, numbers))
    if (lines.length > 0 || isNumberAlone) {
      all.push({ node, at, text, lines: isNumberAlone ? [''] : lines, numbers, emptyBefore: empty })
      empty = []
    } else if (numbers.length === 0 && node.attrs.change?.kind !== 'del') empty.push({ node, at })
    return false
  })
  return all
}

/** Each new line takes the place of an old one, or all of them go. */
function lineByLine(meant: readonly Paragraph[], old: string, now: string): FoundWords[] {
  const [wanted, news] = [linesIn(old), linesIn(now)]
  const [oldGaps, newGaps] = [gapsIn(old), gapsIn(now)]
  let line = 0
  return meant.flatMap(({ node, at, text, lines, numbers, emptyBefore }, index) => {
    const surplus = news.length === 0 ? emptyBefore.length : Math.max(oldGaps[line]! - newGaps[line]!, 0)
    const gone = index > 0 && surplus > 0 ? emptyBefore.slice(-surplus) : []
    const [was, own] = [wanted.slice(line, line + lines.length), news.slice(line, line + lines.length)]
    line += lines.length
    const bare = own
      .map((words, index) => (withoutNumber(was[index]!, numbers) === was[index] ? words : (newWords(was[index]!, words, numbers) ?? '')))
      .join('\n')
    return [
      ...gone.map(one => ({ ...one, old: '', now: '' })),
      { node, at, old: text, now: own.length > 0 && bare === '' ? undefined : bare },
    ]
  })
}

/** Lines that are alike stay, and the others go or come between them. */
function linesAligned(meant: readonly Paragraph[], old: string, now: string): { found: FoundWords[]; isMovedOn: boolean } | undefined {
  const wanted = linesIn(old)
  const firsts = meant.map((_, index) => meant.slice(0, index).reduce((sum, { lines }) => sum + lines.length, 0))
  // Models also put empty lines between paragraphs where there are none.
  const gaps = meant.slice(1).map(({ emptyBefore }) => emptyBefore.length)
  const givenGaps = gapsIn(old)
  const hasOwnGaps =
    gaps.some(gap => gap > 0) &&
    gaps.join() ===
      firsts
        .slice(1)
        .map(first => givenGaps[first])
        .join()
  const places = meant.flatMap(({ node, at, text, numbers, emptyBefore }, index) => [
    ...(hasOwnGaps && index > 0 ? emptyBefore.map(one => ({ ...one, text: '', line: '', numbers: [] })) : []),
    { node, at, text, line: wanted.slice(firsts[index], firsts[index]! + meant[index]!.lines.length).join('\n'), numbers },
  ])
  const news = linesJoined(
    hasOwnGaps ? now.trim().split('\n') : linesIn(now),
    meant.flatMap(({ lines }) => (lines.length > 1 ? [lines] : [])),
  )
  if (!news) return undefined
  const olds = places.map(({ line }) => line)
  const aligned = alignedLines(
    olds,
    news,
    // A clause keeps its level.
    (index, next) => {
      const { line, numbers } = places[index]!
      const [was, is] = [toldDepth(line), toldDepth(news[next]!)]
      return numbers.length > 0 && was !== undefined && is !== undefined && was !== is
    },
  )
  if (!aligned) return undefined
  const newLine = ({ text, instead }: NewLine): NonNullable<FoundWords['follow']>[number] => ({
    text,
    hasOwnGaps,
    ...(instead !== undefined && { model: places[instead]! }),
  })
  const found = aligned.map(({ now: line, follow }, index) => {
    const { node, at, text, line: was, numbers } = places[index]!
    const words = line && withoutNumber(was, numbers) !== was ? newWords(was, line, numbers) : line
    return { node, at, old: text, now: was === '' && line === '' ? undefined : (words?.trim() ?? ''), follow: follow.map(newLine) }
  })
  return { found, isMovedOn: isMovedOn(olds, news, aligned) }
}

/**
 * "Cláusula 2.ª" and "(Renda)" are often two lines of one paragraph: so they are in the new wording, and in headings that come. Nothing where
 * only some lines of a paragraph are left.
 */
function linesJoined(news: readonly string[], paragraphs: readonly (readonly string[])[]): string[] | undefined {
  const joined = [...news]
  const isHeading = (line: string | undefined): boolean => {
    const typed = typedNumber(line ?? '')
    return typed?.kind === 'clause' && typed.label === line!.trim()
  }
  let from = 0
  for (const lines of paragraphs) {
    const isSame = (at: number): boolean =>
      lines.every((line, index) => areAlike(line, joined[at + index] ?? '') || (index > 0 && isHeading(lines[0]) && !!joined[at + index]))
    const places = joined.map((_, at) => at).filter(at => at >= from && isSame(at))
    const at = places.find(place => loosely(joined.slice(place, place + lines.length).join()) === loosely(lines.join())) ?? places[0]
    if (at === undefined) {
      if (lines.some(line => joined.some(one => loosely(one) === loosely(line)))) return undefined
      continue
    }
    joined.splice(at, lines.length, joined.slice(at, at + lines.length).join('\n'))
    from = at + 1
  }
  if (!paragraphs.some(([first]) => isHeading(first))) return joined
  return joined.flatMap((line, at) => {
    const isTitle = isHeading(joined[at - 1]) && line !== '' && !typedNumber(line)
    if (isTitle) return []
    const next = joined[at + 1]
    return [isHeading(line) && next && !typedNumber(next) ? `${line}\n${next}` : line]
  })
}

/** How many empty lines stand before each of the others. */
function gapsIn(text: string): number[] {
  const gaps: number[] = []
  let gap = 0
  for (const line of text.split('\n')) {
    if (line.trim()) gaps.push(gap)
    gap = line.trim() ? 0 : gap + 1
  }
  return gaps
}

function linesIn(text: string): string[] {
  return text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
}
