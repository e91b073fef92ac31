// What a cross-reference can name, as people look for it: by number or by a word.

import type { Node } from 'prosemirror-model'
import type { Command, EditorState, Transaction } from 'prosemirror-state'
import { searchedText } from '../../../../common'
import type { ShownDocument } from '../../records/messages'
import type { ClauseNumbers } from '../../layout/numbers/clause-numbers'
import { numberedNotes } from '../../layout/numbers/note-numbers'
import { bookmarkPlaces } from '../../model/bookmarks'
import { unitText, type Bookmark } from '../../records/bookmarks'
import { numberedCaptions } from './captions'
import { markedWords } from './reference-text'
import { liveLines, liveWords } from '../../model/live-text'
import { bodyOf, storyKind, storyOf } from '../../model/stories'
import { runsOf, type PieceFields } from '../../records/runs'

export interface Target {
  kind: 'clause' | 'heading' | 'caption' | 'footnote' | 'endnote' | 'bookmark'
  /** The place of the paragraph that gets a bookmark, or has one. */
  at: number
  number: string
  /** The own number of a paragraph, where other programs would write it into that of its schedule. */
  ownNumber?: string
  words: string
  /** In the text: the number of the note. */
  noteAt?: number
  /** In the paragraph: where the number of a caption ends, with the word before it. */
  numberEnd?: number
  bookmark?: string
}

const MOST_LETTERS = 120
const NOT_FOUND = 5
const MOST_FOUND = 50

/** What the editor knows of its document. */
interface OpenDocument {
  view: { state: EditorState }
  clauses: ClauseNumbers
  shown: Pick<ShownDocument, 'styles'>
}

export function referenceTargets({ view, clauses, shown }: OpenDocument): Target[] {
  const { doc } = view.state
  const body = bodyOf(doc)
  const targets: Target[] = []
  body.descendants((node, at) => {
    if (!node.isTextblock) return !node.attrs.isLocked
    if (node.attrs.isLocked) return false
    const number = node.attrs.list ? clauses.at(doc, at + 1) : ''
    const isHeading = shown.styles.get(node.attrs.styleId ?? '')?.headingLevel !== undefined
    const words = wordsOf(node)
    // A deleted clause has its number until that is accepted, and nobody wants to name it.
    if (!words && node.attrs.change?.kind === 'del') return false
    const own = number && clauses.ownAt(doc, at + 1)
    const ownNumber = number.endsWith(` ${own}`) ? { ownNumber: own } : {}
    if (number || (isHeading && words)) targets.push({ kind: number ? 'clause' : 'heading', at, number, ...ownNumber, words })
    return false
  })
  for (const { key, at, number } of numberedNotes(doc)) {
    const $at = doc.resolve(at)
    const note = storyOf(doc, key)
    const kind = storyKind(key)
    if ($at.parent.isTextblock && note && (kind === 'footnote' || kind === 'endnote'))
      targets.push({ kind, at: $at.before(), noteAt: at, number, words: wordsOf(note.node) })
  }
  for (const { at, number } of numberedCaptions(doc)) {
    const $at = doc.resolve(at)
    const { parent, parentOffset } = $at
    if (number === undefined || at >= body.content.size || parent.attrs.isLocked) continue
    const numberEnd = parentOffset + 1
    const [label, words] = [parent.cut(0, numberEnd), parent.cut(numberEnd)].map(wordsOf)
    targets.push({ kind: 'caption', at: $at.before(), number: label!, numberEnd, words: words! })
  }
  for (const [name, place] of bookmarkPlaces(doc)) {
    const words = (markedWords(place) ?? '').trim().slice(0, MOST_LETTERS)
    if (!name.startsWith('_')) targets.push({ kind: 'bookmark', at: place.at, number: name, words, bookmark: name })
  }
  return targets
}

/** Numbers that begin with the text come first, the very number before all others; then words, first those of headings and clauses that begin so. */
export function findTargets(targets: readonly Target[], text: string): Target[] {
  const wanted = searchedText(text.trim())
  if (!wanted) return targets.slice(0, MOST_FOUND)
  const rankOf = ({ number, words }: Target): number => {
    const name = searchedText(number)
    if (name === wanted) return 0
    if (name.startsWith(wanted)) return 1
    const found = searchedText(words)
    if (found.startsWith(wanted)) return 2
    return found.includes(` ${wanted}`) ? 3 : found.includes(wanted) ? 4 : NOT_FOUND
  }
  return targets
    .map(target => ({ target, rank: rankOf(target) }))
    .filter(({ rank }) => rank < NOT_FOUND)
    .toSorted((a, b) => a.rank - b.rank)
    .slice(0, MOST_FOUND)
    .map(({ target }) => target)
}

/** What a reference to it holds. The target gets a bookmark if it has none. */
export function referenceTo({ kind, at, number, ownNumber, noteAt, numberEnd, bookmark }: Target, tr: Transaction): PieceFields {
  const { doc } = tr
  const paragraph = doc.nodeAt(at)!
  const marked = numberEnd === undefined ? undefined : pieceAt(paragraph, 0, numberEnd)
  const piece = noteAt === undefined ? marked : pieceAt(paragraph, noteAt - at - 1)
  const name = bookmark ?? markedName(doc, paragraph, piece === undefined)
  const known = (paragraph.attrs.bookmarks as readonly Bookmark[]).find(one => one.name === name)
  const mark: Bookmark = known ?? { name, ...(piece && { piece }) }
  if (!known) tr.setNodeAttribute(at, 'bookmarks', [...paragraph.attrs.bookmarks, mark])
  const isNote = noteAt !== undefined
  const isNumber = kind === 'clause'
  return {
    text: isNumber || isNote ? (ownNumber ?? number) : (markedWords({ bookmark: mark, paragraph }) ?? ''),
    refField: name,
    refInstr: ` ${isNote ? 'NOTEREF' : 'REF'} ${name} ${isNumber ? (ownNumber ? '\\n ' : '\\r ') : ''}\\h `,
  }
}

export function insertReference(target: Target): Command {
  return (state, dispatch) => {
    const { schema, selection, tr } = state
    if (!selection.$from.parent.isTextblock) return false
    const fields = referenceTo(target, tr)
    const marks = (state.storedMarks ?? selection.$from.marks()).filter(({ type }) => type.name !== 'link')
    dispatch?.(tr.replaceSelectionWith(schema.node('piece', { fields }, undefined, marks), false).scrollIntoView())
    return true
  }
}

/** The bookmark that references already use, or a new one. */
function markedName(doc: Node, { attrs }: Node, isWhole: boolean): string {
  const known = (attrs.bookmarks as readonly Bookmark[]).find(({ name, piece }) => name.startsWith('_Ref') && !piece)
  if (known && isWhole) return known.name
  return freeName(doc, '_Ref')
}

export function freeName(doc: Node, start: '_Ref' | '_Toc', taken: ReadonlySet<string> = new Set()): string {
  const names = bookmarkPlaces(doc)
  let number = 200_000_001
  while (names.has(`${start}${number}`) || taken.has(`${start}${number}`)) number++
  return `${start}${number}`
}

/** What lies between two places of a paragraph, as bookmarks count it. */
export function pieceAt(paragraph: Node, from: number, to = from + 1): NonNullable<Bookmark['piece']> {
  const unitsBefore = (offset: number): number => unitText(runsOf(paragraph.content.cut(0, offset))).length
  return { from: unitsBefore(from), to: unitsBefore(to), text: unitText(runsOf(paragraph.content)) }
}

function wordsOf(node: Node): string {
  const words = node.isTextblock ? liveWords(node) : liveLines(node).join(' ')
  return words.trim().slice(0, MOST_LETTERS)
}
