// Paragraphs, tables and controls that follow each other, in both versions: which of them are the same, and what became of the others.

import { groupedBy } from '../../../common'
import {
  hasTag,
  joinXml,
  rawAttr,
  splitElement,
  splitXmlChildren,
  startTagOf,
  startTags,
  type XmlChild,
} from '../../office-graphics/markup'
import { cutOut } from '../../office-graphics/xml'
import { counterparts, type Pair, type Range } from './counterparts'
import { withoutBinding } from './controls'
import { mergedLines } from './lines'
import { paragraphLook } from './paragraph-properties'
import { controlName, jointKey } from './pieces'
import { contentOf, isSameFormat } from './properties'
import { recorded } from './recorded'
import { textOf } from './seen-text'
import type { Story } from './story'
import { mergedTables } from './tables'
import type { WordSet } from './word-sets'

interface Block extends WordSet {
  /** The name of its element; "fields" for paragraphs that share a field. */
  kind: string
  xml: string
  text: string
  /** What reaches out of it, or must not be lost with it: two blocks that differ in this are no pair. */
  joints: string
  /** Bookmarks of a paragraph that both versions have and refer to. */
  targets: string[]
  /** The members of "fields". */
  members?: XmlChild[]
  /** The name of its move: it stands elsewhere in the other version, with the same words. */
  move?: string
}

/** What both versions have, or one alone: usually one block on a side. */
interface Match {
  olds: Block[]
  nows: Block[]
}

/** Less than this in common, and one paragraph was written in the place of another. */
const LEAST_LIKENESS = 0.4
/** Shorter paragraphs repeat, so that they hold nothing together. */
const LETTERS_TO_HOLD = 12
const LETTERS_TO_MOVE = 20
const MOST_WITH_A_WORD = 8

/** The last paragraph of both stays one. */
export function mergedBlocks(old: readonly XmlChild[], now: readonly XmlChild[], story: Story): string {
  return merged(blocksOf(old, story), blocksOf(now, story), story)
}

function merged(olds: readonly Block[], nows: readonly Block[], story: Story): string {
  const matches = withSplitLines(matched(olds, nows, story), story)
  closeEnd(matches)
  findMoves(matches, story)
  return matches.map(match => mergedMatch(match, story)).join('')
}

function blocksOf(children: readonly XmlChild[], story: Story): Block[] {
  const blocks: Block[] = []
  let open: XmlChild[] = []
  let depth = 0
  for (const child of children) {
    if (child.name === 'w:p') depth = Math.max(0, depth + openFields(child.xml))
    if (depth > 0 || open.length > 0) open.push(child)
    if (depth > 0) continue
    if (open.length > 1) blocks.push(blockOf({ name: 'fields', xml: joinXml(open) }, story, open))
    else blocks.push(blockOf(child, story))
    open = []
  }
  return [...blocks, ...open.map(child => blockOf(child, story))]
}

function blockOf({ name, xml }: XmlChild, story: Story, members?: XmlChild[]): Block {
  const text = textOf(xml)
  return {
    kind: name,
    xml,
    text,
    joints: jointsOf(name, xml, members),
    targets: name === 'w:p' ? targetsIn(xml, story) : [],
    ...(members && { members }),
    ...story.vocabulary.read(text),
  }
}

function targetsIn(xml: string, { targets }: Story): string[] {
  if (targets.size === 0 || !xml.includes('<w:bookmarkStart')) return []
  return startTags(xml, 'w:bookmarkStart')
    .flatMap(tag => rawAttr(tag, 'w:name') ?? [])
    .filter(name => targets.get(name) === 'both')
}

/** Whoever takes a heading for another gives it a reference to that, once the changes are rejected. */
function isSamePlace(old: Block, now: Block): boolean {
  return old.targets.length + now.targets.length === 0 || old.targets.some(name => now.targets.includes(name))
}

function jointsOf(name: string, xml: string, members: readonly XmlChild[] | undefined): string {
  if (members) return members.map(member => (openFields(member.xml) === 0 ? '' : jointKey(outerFields(member.xml)))).join('')
  if (name !== 'w:p') return ''
  return `${xml.includes('<w:sectPr') ? 'section' : ''}${openFields(xml) === 0 ? '' : jointKey(outerFields(xml))}`
}

const FIELD_MARK = /<w:fldChar\s[^<>]*w:fldCharType="(begin|separate|end)"/g

/** How many fields begin in a text that do not end in it, less those that end without having begun. */
function openFields(xml: string): number {
  if (!xml.includes('<w:fldChar')) return 0
  let depth = 0
  for (const [, type] of xml.matchAll(FIELD_MARK)) depth += type === 'begin' ? 1 : type === 'end' ? -1 : 0
  return depth
}

/** Without the fields that begin and end in the text. */
function outerFields(xml: string): string {
  const begun: number[] = []
  let whole: { from: number; to: number }[] = []
  for (const { 0: mark, 1: type, index } of xml.matchAll(FIELD_MARK)) {
    if (type === 'begin') begun.push(index)
    const from = type === 'end' ? begun.pop() : undefined
    // Fields inside of it go with it.
    if (from !== undefined) whole = [...whole.filter(inner => inner.from < from), { from, to: index + mark.length }]
  }
  return cutOut(xml, whole)
}

function matched(olds: readonly Block[], nows: readonly Block[], story: Story): Match[] {
  const { vocabulary } = story
  const canPair = (old: Block, now: Block): boolean => old.kind === now.kind && old.joints === now.joints && isSamePlace(old, now)
  const gain = (oldAt: number, newAt: number): number => {
    const [old, now] = [olds[oldAt]!, nows[newAt]!]
    if (!canPair(old, now)) return 0
    if (old.joints !== '') return 1_000_000
    if (old.text === now.text) return old.letters + 0.5
    const common = vocabulary.common(old, now)
    const likeness = (2 * common) / (old.letters + now.letters)
    return likeness < LEAST_LIKENESS ? 0 : common * likeness
  }
  const pairs = counterparts({
    oldCount: olds.length,
    newCount: nows.length,
    isSame: (old, now) => canPair(olds[old]!, nows[now]!) && olds[old]!.text === nows[now]!.text,
    gain,
    nameOf: (side, index) => {
      const { kind, text, joints, letters } = (side === 'old' ? olds : nows)[index]!
      return letters < LETTERS_TO_HOLD ? undefined : `${kind} ${joints} ${text}`
    },
    candidates: (old, now) => withRareWords(olds, nows, old, now).filter(([one, other]) => gain(one, other) > 0),
  })
  const matches: Match[] = []
  let [oldFrom, newFrom] = [0, 0]
  for (const [old, now] of [...pairs, [olds.length, nows.length] as const]) {
    for (const match of between(olds.slice(oldFrom, old), nows.slice(newFrom, now))) matches.push(match)
    if (old < olds.length) matches.push({ olds: [olds[old]!], nows: [nows[now]!] })
    ;[oldFrom, newFrom] = [old + 1, now + 1]
  }
  return matches
}

/** Blocks that share a word which few others have. */
function withRareWords(olds: readonly Block[], nows: readonly Block[], [oldFrom, oldTo]: Range, [newFrom, newTo]: Range): Pair[] {
  const places = new Map<number, number[]>()
  for (let at = newFrom; at < newTo; at++) {
    for (const word of new Set(nows[at]!.words)) places.set(word, [...(places.get(word)?.slice(0, MOST_WITH_A_WORD) ?? []), at])
  }
  return olds.slice(oldFrom, oldTo).flatMap(({ words }, index) => {
    const rare = Array.from(new Set(words), word => places.get(word) ?? []).filter(({ length }) => length <= MOST_WITH_A_WORD)
    return Array.from(new Set(rare.flat()), (other): Pair => [oldFrom + index, other])
  })
}

/** What is gone stands before what is new. One short paragraph in the place of another is the same with other words. */
function between(olds: readonly Block[], nows: readonly Block[]): Match[] {
  const [old, now] = [olds[0], nows[0]]
  if (olds.length === 1 && nows.length === 1 && old && now) {
    const isLine = old.kind === 'w:p' && now.kind === 'w:p' && old.joints === '' && now.joints === '' && isSamePlace(old, now)
    if (isLine && old.letters > 0 && now.letters > 0 && Math.max(old.letters, now.letters) < SHORT_LINE)
      return [{ olds: [old], nows: [now] }]
  }
  return [...olds.map(block => ({ olds: [block], nows: [] })), ...nows.map(block => ({ olds: [], nows: [block] }))]
}

const SHORT_LINE = 40
/** How much of a paragraph that was split off or joined the other version has in its neighbour. */
const SHARE_OF_SPLIT = 0.6
const LETTERS_TO_SPLIT = 15

/** A paragraph that was cut in two, or written on behind another, is no new one. */
function withSplitLines(matches: readonly Match[], story: Story): Match[] {
  const { vocabulary } = story
  const joined: Match[] = []
  const isPair = ({ olds, nows }: Match): boolean => olds.length > 0 && nows.length > 0 && isPlainLine(olds[0]!) && isPlainLine(nows[0]!)
  const takesIn = (pair: Match, single: Match): boolean => {
    const side = single.olds.length > 0 ? 'olds' : 'nows'
    const other = side === 'olds' ? 'nows' : 'olds'
    const [block] = single[side]
    if (!isPair(pair) || single[other].length > 0 || !block || !isPlainLine(block)) return false
    if (pair[other].length !== 1 || block.letters < LETTERS_TO_SPLIT || !isOneLook([...pair.olds, ...pair.nows, block])) return false
    const rest = pair[side].reduce<WordSet>((left, one) => vocabulary.rest(left, one), pair[other][0]!)
    return vocabulary.common(rest, block) >= SHARE_OF_SPLIT * block.letters
  }
  for (const match of matches) {
    const last = joined.at(-1)
    if (last && takesIn(last, match)) joined.splice(-1, 1, { olds: [...last.olds, ...match.olds], nows: [...last.nows, ...match.nows] })
    else if (last && takesIn(match, last))
      joined.splice(-1, 1, { olds: [...last.olds, ...match.olds], nows: [...last.nows, ...match.nows] })
    else joined.push(match)
  }
  return joined
}

function isPlainLine({ kind, joints }: Block): boolean {
  return kind === 'w:p' && joints === ''
}

/** Programs disagree about paragraphs that become one while their format changes, too. */
function isOneLook(blocks: readonly Block[]): boolean {
  const lookOf = ({ xml }: Block): string =>
    paragraphLook(splitElement(xml, 'w:p')?.children.find(({ name }) => name === 'w:pPr')?.xml ?? '')
  const [first, ...others] = blocks.map(lookOf)
  return others.every(look => isSameFormat(look, first!))
}

/** The end of the last paragraph cannot be inserted or deleted, so it has to be that of both versions. */
function closeEnd(matches: Match[]): void {
  const lastWith = (side: keyof Match): number => matches.findLastIndex(match => match[side].length > 0)
  const [oldAt, newAt] = [lastWith('olds'), lastWith('nows')]
  if (oldAt === newAt || oldAt < 0 || newAt < 0) return
  const from = Math.min(oldAt, newAt)
  const tail = matches.slice(from)
  const isLine = (block: Block | undefined): boolean => block !== undefined && isPlainLine(block)
  const [oldLast, newLast] = [matches[oldAt]!.olds.at(-1), matches[newAt]!.nows.at(-1)]
  if (!isLine(oldLast) || !isLine(newLast)) return
  const isWhole = tail[0]!.olds.length > 0 && tail[0]!.nows.length > 0
  const all = tail.flatMap(({ olds, nows }) => [...olds, ...nows])
  if (isWhole && all.every(isPlainLine) && isOneLook([...tail[0]!.olds, ...tail[0]!.nows])) {
    matches.splice(from, tail.length, { olds: tail.flatMap(({ olds }) => olds), nows: tail.flatMap(({ nows }) => nows) })
    return
  }
  const singles = tail.flatMap(({ olds, nows }) => [
    ...olds.filter(block => block !== oldLast).map(block => ({ olds: [block], nows: [] })),
    ...nows.filter(block => block !== newLast).map(block => ({ olds: [], nows: [block] })),
  ])
  matches.splice(from, tail.length, ...singles, { olds: [oldLast!], nows: [newLast!] })
}

/** Paragraphs that one version has here and the other there. */
function findMoves(matches: readonly Match[], story: Story): void {
  const singles = (side: keyof Match, other: keyof Match): Block[] =>
    matches
      .flatMap(match => (match[other].length === 0 ? match[side] : []))
      .filter(block => isPlainLine(block) && block.letters >= LETTERS_TO_MOVE)
  const gone = groupedBy(singles('olds', 'nows'), ({ text }) => text)
  for (const block of singles('nows', 'olds')) {
    const from = gone.get(block.text)?.shift()
    if (from) from.move = block.move = `move${story.newNumber()}`
  }
}

function mergedMatch(match: Match, story: Story): string {
  const [old, now] = [match.olds[0], match.nows[0]]
  for (const { xml } of match.nows) story.done(xml.length)
  if (!now) return match.olds.map(({ xml, move }) => recorded(xml, 'del', story, move)).join('')
  if (!old) return match.nows.map(({ xml, move }) => recorded(xml, 'ins', story, move)).join('')
  if (match.olds.length === 1 && match.nows.length === 1 && story.identity(old.xml, true) === story.identity(now.xml, false)) {
    story.met(old.xml, now.xml)
    return now.xml
  }
  // A line of contents is made anew, and each program makes it in its own way.
  if (old.text === now.text && [old, now].every(({ xml }) => xml.includes('PAGEREF'))) return now.xml
  if (now.kind === 'w:p')
    return mergedLines(
      match.olds.map(({ xml }) => xml),
      match.nows.map(({ xml }) => xml),
      story,
    )
  if (now.kind === 'w:tbl') return mergedTables(old.xml, now.xml, story, mergedBlocks)
  if (old.members && now.members) {
    const [olds, nows] = [old.members, now.members].map(members => members.map(member => blockOf(member, story)))
    return merged(olds!, nows!, story)
  }
  if (now.kind === 'w:sdt') return mergedControls(old.xml, now.xml, story)
  return now.kind.startsWith('w:bookmark') ? now.xml : recorded(old.xml, 'del', story) + recorded(now.xml, 'ins', story)
}

function mergedControls(old: string, now: string, story: Story): string {
  const contentIn = (xml: string): string => splitElement(xml, 'w:sdt')?.children.find(({ name }) => name === 'w:sdtContent')?.xml ?? ''
  const [before, content] = [contentIn(old), contentIn(now)]
  if (!hasTag(content, 'w:p') || !hasTag(before, 'w:p') || controlName(old) !== controlName(now))
    return recorded(old, 'del', story) + recorded(now, 'ins', story)
  const at = now.indexOf(content)
  const merged = mergedBlocks(splitXmlChildren(contentOf(before)), splitXmlChildren(contentOf(content)), story)
  return `${withoutBinding(now.slice(0, at))}${startTagOf(content)}${merged}</w:sdtContent></w:sdt>`
}
