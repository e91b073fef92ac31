// Changes of the assistant: each becomes a tracked change, on which the user decides by itself.

import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { loosely } from '../../../common'
import type { AssistantTool } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import { wordsInPlace } from '../editing/words-in-place'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { liveText } from '../model/live-text'
import { wordChanges } from '../records/word-changes'
import { placesOf } from '../proofread/corrections'
import { toldClause, toldNumber, wordsIn, type ToldDocument } from './told-text'

/** As the model gives it. */
interface WantedChange {
  old: string
  new?: string
  add_after?: string | readonly string[]
  clause?: string
}

interface Paragraph {
  node: Node
  at: number
  /** The old words as they stand there, and the new ones. */
  old: string
  now: string | undefined
}

const DESCRIPTION =
  'Changes the open Word document by tracked changes, which the user accepts or rejects one by one. Use it whenever the user wants wording ' +
  'changed, added or removed in the document. Each change names words as they stand there ("old", without the number of the clause) and what ' +
  'they become ("new", empty to remove them), or the paragraphs that follow theirs ("add_after", without numbers: those come by themselves). ' +
  'Give whole sentences or clauses as "old" where you like: only the words that differ are marked.'

type EditedDocument = ToldDocument & Pick<DocsEditor, 'suggest'>

interface Signature {
  author: string
  label: string
  onSuggested: () => void
}

export function suggestChangesTool(editor: EditedDocument, { author, label, onSuggested }: Signature): AssistantTool {
  return {
    name: 'suggest_changes',
    label,
    description: DESCRIPTION,
    inputSchema: {
      type: 'object',
      properties: {
        changes: {
          type: 'array',
          items: {
            type: 'object',
            properties: {
              old: { type: 'string' },
              new: { type: 'string' },
              add_after: { type: 'array', items: { type: 'string' } },
              clause: { type: 'string', description: 'Its number, such as "4.2", where the words stand in several' },
            },
            required: ['old'],
          },
        },
      },
      required: ['changes'],
    },
    run: ({ changes }) => {
      if (!Array.isArray(changes) || changes.length === 0) throw new Error('"changes" is a list of {old, new} or {old, add_after}')
      const before = editor.view.state.doc
      const outcomes = changes.map((change, index) => `${index + 1}: ${outcomeOf(editor, author, Object(change) as WantedChange)}`)
      if (editor.view.state.doc !== before) onSuggested()
      return outcomes.join('\n')
    },
  }
}

/** Each is a step of its own, so that what a later one cannot find takes no earlier one with it. */
function outcomeOf(editor: EditedDocument, author: string, wanted: WantedChange): string {
  const { old, new: now, add_after: after, clause } = wanted
  const added = typeof after === 'string' ? [after] : after
  if (typeof old !== 'string' || !old.trim()) return 'not done: "old" names no words'
  if (typeof now !== 'string' && !Array.isArray(added)) return 'not done: it has neither "new" nor "add_after"'
  const everywhere = paragraphsWith(editor, old.trim(), typeof now === 'string' ? now.trim() : undefined)
  const found = clause ? inClause(editor, everywhere, String(clause)) : everywhere
  const places = (paragraphs: readonly Paragraph[]): string => paragraphs.map(({ at }) => toldClause(editor, at + 1)).join(', ')
  if (everywhere.length === 0) {
    return `not done: the document does not say "${old}". Copy words of one paragraph or cell as they stand there`
  }
  if (found.length === 0) return `not done: these words do not stand in clause "${clause}", but in ${places(everywhere)}`
  if (found.length > 1) return `not done: these words stand in ${places(found)}. Say "clause", or give more words`
  const [paragraph] = found as [Paragraph]
  const { tr } = editor.view.state
  const refusal = reword(tr, editor, paragraph)
  if (refusal) return refusal
  if (Array.isArray(added)) addAfter(tr, paragraph, added.map(String))
  const place = toldClause(editor, paragraph.at + 1)
  if (!tr.docChanged) return `nothing to do: ${place} says so already`
  editor.suggest(tr, author)
  return `suggested in ${place}`
}

/** Models also copy the number of a clause, which is no part of its words. */
function paragraphsWith(editor: ToldDocument, old: string, now: string | undefined): Paragraph[] {
  const { clauses, view } = editor
  const { doc } = view.state
  const wordsOf = wordsIn(doc)
  const [asGiven, numbered]: Paragraph[][] = [[], []]
  doc.descendants((node, at) => {
    if (node.attrs.isLocked) return false
    if (!node.isTextblock) return true
    const { text } = liveText(node, wordsOf)
    if (placesOf(text, old).length > 0) asGiven!.push({ node, at, old, now })
    else if (node.attrs.list) {
      const numbers = [toldNumber(editor, at + 1), clauses.ownAt(doc, at + 1)]
      const bare = withoutNumber(old, numbers)
      if (bare !== old && placesOf(text, bare).length > 0) {
        numbered!.push({ node, at, old: bare, now: now === undefined ? now : withoutNumber(now, numbers) })
      }
    }
    return false
  })
  return asGiven!.length > 0 ? asGiven! : numbered!
}

function withoutNumber(words: string, numbers: readonly string[]): string {
  const number = numbers.find(one => one && loosely(words).startsWith(loosely(one)))
  return number === undefined ? words : words.slice(number.length).replace(/^[.):\s]+/, '')
}

/** By its name as the model was told, by its numbers alone, or within the clause. */
function inClause(editor: ToldDocument, paragraphs: readonly Paragraph[], clause: string): Paragraph[] {
  const wanted = numbersOf(clause)
  const isCalled = (number: string): boolean => lettersOf(number) === lettersOf(clause)
  const has = (number: string): boolean => numbersOf(number).join() === wanted.join()
  const isWithin = (number: string): boolean => wanted.every((part, at) => part === numbersOf(number)[at])
  for (const fits of wanted.length > 0 ? [isCalled, has, isWithin] : [isCalled]) {
    const found = paragraphs.filter(({ at }) => fits(toldNumber(editor, at + 1)))
    if (found.length > 0) return found
  }
  return []
}

function lettersOf(number: string): string {
  return number
    .replace(/^clause /i, '')
    .replaceAll(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase()
}

/** "Clause 4.2(a)" and "4.2 a" have 4, 2 and a; "Cláusula 4.ª, n.º 2" has 4 and 2. */
function numbersOf(number: string): string[] {
  const parts =
    number
      .toLowerCase()
      .replaceAll(/n\.?\s*[ºo°]|[ªº°]/g, ' ')
      .match(/\d+|\p{L}+/gu) ?? []
  return parts.filter(part => /^(?:\d+|\p{L}|[ivxlc]+)$/u.test(part))
}

/** Answers why not, or nothing. */
function reword(tr: Transaction, { view }: ToldDocument, { node, at, old, now }: Paragraph): string | undefined {
  if (now === undefined) return undefined
  const { text, rangeOf, isWhole } = liveText(node, wordsIn(view.state.doc))
  const places = placesOf(text, old)
  if (places.length > 1) return 'not done: the words stand there more than once. Give more of the sentence'
  const start = places[0]!
  if (now === '' && text.trim() === text.slice(start, start + old.length)) {
    tr.delete(at, at + node.nodeSize)
    return undefined
  }
  const changes = wordChanges(text.slice(start, start + old.length), now, loosely)
  if (changes.some(({ from, to }) => !isWhole(start + from, start + to))) {
    return 'not done: a part of these words is a reference or a field, which changes by itself. Leave it as it is'
  }
  for (const { from, to, text: words } of changes.toReversed()) {
    const range = rangeOf(start + from, start + to)
    const place = { from: at + range.from, to: at + range.to }
    if (words) tr.replaceWith(place.from, place.to, wordsInPlace(tr.doc, place, words))
    else tr.delete(place.from, place.to)
  }
  return undefined
}

/** They look like the one before: a clause after a clause has the next number. */
function addAfter(tr: Transaction, { node, at }: Paragraph, texts: readonly string[]): void {
  const { schema } = node.type
  const { styleId, list, format } = node.attrs as ParagraphAttrs
  const look = node.lastChild?.marks.filter(({ type }) => type.name === 'format') ?? []
  const paragraphs = texts.map(text =>
    schema.node(
      'paragraph',
      { styleId, list, format: { ...format, pageBreakBefore: undefined } },
      text ? schema.text(text, look) : undefined,
    ),
  )
  tr.insert(tr.mapping.map(at + node.nodeSize), paragraphs)
}
