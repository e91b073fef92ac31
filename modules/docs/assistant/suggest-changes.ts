// Changes of the assistant: each becomes a tracked change, on which the user decides by itself.

import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { AssistantTool } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { liveText } from '../model/live-text'
import { wordChanges } from '../model/word-changes'
import { loosely, placesOf } from '../proofread/corrections'
import { toldClause, wordsIn, type ToldDocument } from './told-text'

/** As the model gives it. */
interface WantedChange {
  old: string
  new?: string
  add_after?: readonly string[]
  clause?: string
}

interface Paragraph {
  node: Node
  at: number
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
  const { old, new: now, add_after: added, clause } = wanted
  if (typeof old !== 'string' || !old.trim()) return 'not done: "old" names no words'
  if (typeof now !== 'string' && !Array.isArray(added)) return 'not done: it has neither "new" nor "add_after"'
  const found = paragraphsWith(editor, old.trim(), clause)
  if (found.length === 0)
    return `not done: the document does not say "${old}"${clause ? ` in clause ${clause}` : ''}. Copy the words as they stand in it`
  if (found.length > 1) {
    return `not done: these words stand in ${found.map(({ at }) => toldClause(editor, at + 1)).join(', ')}. Say "clause", or give more words`
  }
  const [paragraph] = found as [Paragraph]
  const { tr } = editor.view.state
  const refusal = typeof now === 'string' && reword(tr, editor, paragraph, old.trim(), now.trim())
  if (refusal) return refusal
  if (Array.isArray(added)) addAfter(tr, paragraph, added.map(String))
  const place = toldClause(editor, paragraph.at + 1)
  if (!tr.docChanged) return `nothing to do: ${place} says so already`
  editor.suggest(tr, author)
  return `suggested in ${place}`
}

function paragraphsWith(editor: ToldDocument, words: string, clause: string | undefined): Paragraph[] {
  const { doc } = editor.view.state
  const wordsOf = wordsIn(doc)
  const found: Paragraph[] = []
  doc.descendants((node, at) => {
    if (node.attrs.isLocked) return false
    if (!node.isTextblock) return true
    const isThere = placesOf(liveText(node, wordsOf).text, words).length > 0
    if (isThere && (clause === undefined || isClause(editor, at, clause))) found.push({ node, at })
    return false
  })
  return found
}

function isClause({ view, clauses }: ToldDocument, at: number, clause: string): boolean {
  const bare = (number: string): string => number.replaceAll(/[^\p{L}\p{N}.()]/gu, '').replace(/\.$/, '')
  return bare(clauses.at(view.state.doc, at + 1)) === bare(clause.replace(/^\D*(?=\d)/, ''))
}

/** Answers why not, or nothing. */
function reword(tr: Transaction, { view }: ToldDocument, { node, at }: Paragraph, old: string, now: string): string | undefined {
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
    if (words) tr.insertText(words, at + range.from, at + range.to)
    else tr.delete(at + range.from, at + range.to)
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
