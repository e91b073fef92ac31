// Changes of the assistant: each becomes a tracked change, on which the user decides by itself.

import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { loosely } from '../../../common'
import type { AssistantTool } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import { wordsInPlace } from '../editing/words-in-place'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { liveText, liveWords } from '../model/live-text'
import { wordChanges } from '../records/word-changes'
import { placesOf } from '../proofread/corrections'
import { typedNumber } from './clause-paths'
import { findWords, NotFound, type FoundWords } from './find-words'
import { changedCells, isToldRow } from './told-rows'
import { toldClause, toldNumber, wordsIn, type ToldDocument } from './told-text'

/** As the model gives it. */
interface WantedChange {
  old?: string
  new?: string
  add_after?: unknown
  clause?: string
}

interface NewParagraph {
  text: string
  /** Words of a paragraph that it shall look like. */
  like?: string
}

/** Letters of the words that name a place to the user. */
const MOST_QUOTED = 40

const DESCRIPTION =
  'Changes the open Word document by tracked changes, which the user accepts or rejects one by one. Use it whenever the user wants wording ' +
  'changed, added or removed in the document. Each change names words as they stand there ("old", without the number of the clause) and what ' +
  'they become ("new", empty to remove them), or the paragraphs that follow theirs ("add_after"). ' +
  'Give whole sentences or clauses as "old" where you like: only the words that differ are marked. ' +
  'Empty cells of a table are filled by giving its whole row as it was told, "| Name |  |", and as it shall be, "| Name | Ana Reis |". ' +
  'An empty "old" stands for the cursor: an empty line, or a document without words. ' +
  'An added paragraph looks like the one before it, so a paragraph after clause 5.2 becomes 5.3. For a new clause 6 add its heading "like" ' +
  'the heading of another clause, and its text "like" the text of one. The answer tells which numbers they got.'

type EditedDocument = ToldDocument & Pick<DocsEditor, 'suggest'>

/** What has become of a change, for the user: where it stands, or the words that were left as they are. */
export interface Outcome {
  isDone: boolean
  place: string
}

interface Signature {
  author: string
  label: string
  /** Those of one answer are undone together. */
  answer?: () => object
  onSuggested: () => void
  onOutcome?: (outcome: Outcome) => void
}

export function suggestChangesTool(editor: EditedDocument, { author, label, answer, onSuggested, onOutcome }: Signature): AssistantTool {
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
              add_after: {
                type: 'array',
                items: {
                  type: 'object',
                  properties: {
                    text: { type: 'string', description: 'Without a number, where the document numbers its clauses by itself' },
                    like: { type: 'string', description: 'Words of a paragraph whose look and numbering it takes' },
                  },
                  required: ['text'],
                },
              },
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
      const outcomes = changes.map((change, index) => {
        const wanted = Object(change) as WantedChange
        try {
          const told = make(editor, wanted, tr => editor.suggest(tr, author, answer?.()))
          if (told.place) onOutcome?.({ isDone: true, place: told.place })
          return `${index + 1}: ${told.words}`
        } catch (error) {
          if (!(error instanceof NotFound)) throw error
          onOutcome?.({ isDone: false, place: quoted(String(wanted.old || wanted.new || '')) })
          return `${index + 1}: not done: ${error.message}`
        }
      })
      if (editor.view.state.doc !== before) onSuggested()
      return outcomes.join('\n')
    },
  }
}

/** Each is a step of its own, so that what a later one cannot find takes no earlier one with it. */
function make(
  editor: EditedDocument,
  { old, new: now, add_after: after, clause }: WantedChange,
  suggest: (tr: Transaction) => void,
): { words: string; place?: string } {
  if (typeof old !== 'string') throw new NotFound('"old" names no words')
  const added = readAdded(after)
  if (typeof now !== 'string' && !added) throw new NotFound('it has neither "new" nor "add_after"')
  const isRow = isToldRow(old) && typeof now === 'string'
  const found = isRow ? changedCells(editor, old, now) : [old.trim() ? findWords(editor, old, now, clause) : atCursor(editor, now)]
  const { tr } = editor.view.state
  for (const words of found.toReversed()) reword(tr, editor, words)
  const [first] = found
  if (first && added) addAfter(tr, editor, first, added)
  if (!first || !tr.docChanged) return { words: `nothing to do: ${first ? toldClause(editor, first.at + 1) : 'the row'} says so already` }
  suggest(tr)
  const place = toldClause(editor, first.at + 1)
  const numbers = added ? numbersAfter(editor, first.at, added.length) : ''
  return {
    words: `suggested in ${place}${numbers && `; the added paragraphs are ${numbers}`}`,
    place: toldNumber(editor, first.at + 1) || quoted(liveWords(editor.view.state.doc.nodeAt(first.at)!)),
  }
}

function quoted(text: string): string {
  const words = text.trim()
  return words && `“${words.length > MOST_QUOTED ? `${words.slice(0, MOST_QUOTED).trimEnd()}…` : words}”`
}

/** Models give single texts as well. */
function readAdded(after: unknown): NewParagraph[] | undefined {
  if (after === undefined || after === null) return undefined
  const given: readonly unknown[] = Array.isArray(after) ? after : [after]
  return given.map(one => {
    if (typeof one !== 'object' || one === null) return { text: String(one) }
    const { text, like } = one as Record<string, unknown>
    return { text: typeof text === 'string' ? text : '', ...(typeof like === 'string' && like.trim() && { like }) }
  })
}

function atCursor({ view }: ToldDocument, now: string | undefined): FoundWords {
  const { $head } = view.state.selection
  const { parent } = $head
  if (!parent.isTextblock) throw new NotFound('the cursor stands in no text')
  if (now && liveWords(parent).trim()) throw new NotFound('the cursor stands in no empty line. Name words as "old", or use "add_after"')
  return { node: parent, at: $head.before(), old: '', now }
}

function reword(tr: Transaction, { view }: ToldDocument, { node, at, old, now }: FoundWords): void {
  if (now === undefined) return
  const { text, rangeOf, isWhole } = liveText(node, wordsIn(view.state.doc))
  if (text.trim() === '') {
    if (now) tr.insert(at + 1 + node.content.size, node.type.schema.text(now, tr.storedMarks ?? undefined))
    return
  }
  const start = wordsAt(view.state.selection.from - at, placesOf(text, old), old, rangeOf)
  if (now === '' && text.trim() === text.slice(start, start + old.length) && view.state.doc.resolve(at).parent.childCount > 1) {
    tr.delete(at, at + node.nodeSize)
    return
  }
  const changes = wordChanges(text.slice(start, start + old.length), now, loosely)
  if (changes.some(({ from, to }) => !isWhole(start + from, start + to))) {
    throw new NotFound('a part of these words is a reference or a field, which changes by itself. Leave it as it is')
  }
  for (const { from, to, text: words } of changes.toReversed()) {
    const range = rangeOf(start + from, start + to)
    const place = { from: at + range.from, to: at + range.to }
    if (words) tr.replaceWith(place.from, place.to, wordsInPlace(tr.doc, place, words))
    else tr.delete(place.from, place.to)
  }
}

/** Of several places in a paragraph that which the user has selected. */
function wordsAt(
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

/** They look like the one before, or like that which is named: a clause after a clause has the next number. */
function addAfter(tr: Transaction, document: ToldDocument, { node, at }: FoundWords, added: readonly NewParagraph[]): void {
  const { schema } = node.type
  const paragraphs = added.map(({ text, like }) => {
    const model = like === undefined ? node : findWords(document, like).node
    const { styleId, list, format } = model.attrs as ParagraphAttrs
    const isTyped = !list && typedNumber(liveWords(model)) !== undefined
    if (isTyped && typedNumber(text) === undefined) {
      throw new NotFound(
        `the numbers of this document are typed, as "${typedNumber(liveWords(model))}": begin "${text.slice(0, 40)}" with its own, and change those that follow`,
      )
    }
    const words = list ? text.slice(typedNumber(text)?.length ?? 0).trimStart() : text
    const look = lookOf(model)
    return schema.node(
      'paragraph',
      { styleId, list, format: { ...format, pageBreakBefore: undefined } },
      words ? schema.text(words, look) : undefined,
    )
  })
  tr.insert(tr.mapping.map(at + node.nodeSize), paragraphs)
}

function lookOf(paragraph: Node): Node['marks'] {
  return paragraph.lastChild?.marks.filter(({ type }) => type.name === 'format') ?? []
}

/** "6 and 6.1": what follows the changed paragraph by now. */
function numbersAfter(document: ToldDocument, at: number, count: number): string {
  const { doc } = document.view.state
  let place = at + doc.nodeAt(at)!.nodeSize
  const numbers: string[] = []
  for (let left = count; left > 0; left--) {
    numbers.push(toldNumber(document, place + 1))
    place += doc.nodeAt(place)?.nodeSize ?? 0
  }
  return numbers.filter(Boolean).join(', ')
}
