// Changes of the assistant: each becomes a tracked change, on which the user decides by itself.

import { Fragment, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { loosely } from '../../../common'
import type { RevisionRecord } from '../../../main/docx'
import type { AssistantTool } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import { notOffered, questionBehind } from '../editing/input/controls'
import { followPlaces, movedPlace } from '../editing/moved-places'
import { alreadyRecorded } from '../editing/tracking/tracked-changes'
import { wordsInPlace, writtenText } from '../editing/words-in-place'
import { documentText, liveText, liveWords } from '../model/live-text'
import { wordChanges, type WordChange } from '../records/word-changes'
import { placesOf } from '../proofread/corrections'
import { addAfter, type NewParagraph } from './added-paragraphs'
import { apartFromPieces, rewrittenReference, type ChangedReference } from './changed-references'
import { clausePathAt, typedNumber, wrongTypedNumber } from './clause-paths'
import {
  areAllWords,
  findEverywhere,
  findModel,
  findParagraphs,
  findWords,
  NotFound,
  otherForms,
  placeName,
  wordsAt,
  type FoundWords,
} from './find-words'
import { asTold, nodeSince, wordingOf } from './since-told'
import { changeKept, markedLook, type Kept } from './kept-words'
import { changedCells, endsWithRow, findRow, isToldRow, rowLike } from './told-rows'
import { misledReferences } from './typed-references'
import { asItIs, toldClause, toldNumber, toldRow, wordsIn, type ToldDocument } from './told-text'

/** As the model gives it. */
interface WantedChange extends Kept {
  old?: string
  new?: string
  add_after?: readonly NewParagraph[]
  html?: string
  clause?: string
  everywhere?: boolean
}

/** What one call has added behind a paragraph or row: more that it adds there comes after that. */
type Additions = WeakMap<Node, number>

/** Words that a call has put in the place of others wherever these stood, such as the name of a party. */
interface Renamed {
  /** In this document. */
  doc: Node
  from: number
  to: number
}

/** A mark of a note, as the document is told. */
const NOTE = /\[\^[^\]\s]+\]/g
const LAST_NOTE = /\[\^[^\]\s]+\]\s*$/

const MOST_HELD_MS = 50

const MOST_FORMS = 5

/** Letters of the words that name a place to the user. */
const MOST_QUOTED = 40

const DESCRIPTION =
  'Changes the open Word document by tracked changes, which the user accepts or rejects one by one. Use it whenever the user wants wording ' +
  'changed, added or removed in the document. Each change names words of one paragraph as they stand there ("old", without the number of the ' +
  'clause) and what they become ("new", empty to remove them), or the paragraphs that follow theirs ("add_after"). ' +
  'Give whole sentences or clauses as "old" where you like, also several paragraphs, each in a line: only the words that differ are marked. ' +
  'Empty cells of a table are filled by giving its whole row as it was told, "| Name |  |", and as it shall be, "| Name | Ana Reis |"; ' +
  'such a row in "add_after" is a new one, other texts there follow the table, and an empty "new" removes rows. ' +
  'Where several rows say the same, give the lines above it too. ' +
  'An added paragraph looks like the one before it, so a paragraph after clause 5.2 becomes 5.3. For a new clause 6 add its heading "like" ' +
  'the heading of another clause, and its text "like" the text of one. The answer tells which numbers they got. ' +
  'Words become bold, italic or underlined by "look", and get notes by "footnote" and comments by "comment". Nothing else of the look can be changed, such as sizes: say so. ' +
  'An empty "old" stands for the cursor: an empty line, or a document without words. A whole letter or contract in such a document, and a new ' +
  'table in any, is given as "html".'

type EditedDocument = ToldDocument & Pick<DocsEditor, 'suggest' | 'shown'> & { snapshot: Pick<DocsEditor['snapshot'], 'isRecording'> }

/** What has become of a change, for the user: where it stands, or the words that were left as they are. */
export interface Outcome {
  isDone: boolean
  /** Later changes of an answer move the numbers of clauses on, so it is told at the end. */
  place: () => string
  /** As the model gave them. */
  old: string
  /** What was given in the same call: only a later one tries again. */
  call: object
}

interface Signature {
  author: string
  label: string
  /** Changes of one answer are undone together. */
  answer?: () => object
  readHtml: (html: string) => Fragment
  /** The document as the model was given it: of a second call it has not seen what the first one made. */
  given?: () => ToldDocument | undefined
  onSuggested: () => void
  onOutcome?: (outcome: Outcome) => void
}

export function suggestChangesTool(editor: EditedDocument, signature: Signature): AssistantTool {
  const { label, answer, onSuggested, onOutcome } = signature
  /** By answers. A model that mends one change often gives all of its list again. */
  const done = new WeakMap<object, Set<string>>()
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
              html: {
                type: 'string',
                description:
                  'Headings, paragraphs, lists, tables, bold: they follow the paragraph of "old", or stand at the cursor. With an empty "new" they take the place of several paragraphs, such as a list that becomes a table',
              },
              look: {
                type: 'object',
                description: 'How the words of "old" shall look, which then stay as they are: leave "new" out',
                properties: { bold: { type: 'boolean' }, italic: { type: 'boolean' }, underline: { type: 'boolean' } },
              },
              footnote: { type: 'string', description: 'The text of a new footnote, whose number stands behind the words of "old"' },
              comment: { type: 'string', description: 'A new comment on the words of "old", as when the user wants a draft commented' },
              clause: { type: 'string', description: 'Its number, such as "4.2", where the words stand in several' },
              everywhere: {
                type: 'boolean',
                description: 'Changes "old" wherever it stands, such as the name of a party. Capitals count: give each form of a name',
              },
            },
            required: ['old'],
          },
        },
      },
      required: ['changes'],
    },
    async run({ changes }, { stopped }) {
      if (!Array.isArray(changes) || changes.length === 0) throw new Error('"changes" is a list of {old, new} or {old, add_after}')
      const told = asItIs(editor)
      const additions: Additions = new WeakMap()
      const renamed: Renamed[] = []
      const references: ChangedReference[] = []
      const earlier = (answer && done.get(answer())) ?? new Set()
      const made = new Set<string>()
      const isBlank = documentText(told.view.state.doc).trim() === '' && !editor.snapshot.isRecording
      const outcomes: (() => string)[] = []
      const suggest = (change: unknown, index: number): (() => string) => {
        const wanted = Object(change) as WantedChange
        const key = JSON.stringify(wanted)
        if (earlier.has(key)) return () => `${index + 1}: an earlier call has done this already`
        const repeats = changes.slice(index).filter(other => Object(other).old === wanted.old).length
        try {
          const { words, place } = make(editor, told, wanted, { ...signature, references, isBlank, additions, renamed, repeats })
          if (place) onOutcome?.({ isDone: true, place, old: wanted.old ?? '', call: changes })
          made.add(key)
          return () => `${index + 1}: ${words()}`
        } catch (error) {
          if (!(error instanceof NotFound)) throw error
          onOutcome?.({ isDone: false, place: () => quoted(wanted.old || wanted.new || ''), old: wanted.old ?? '', call: changes })
          return () => `${index + 1}: not done: ${error.message}`
        }
      }
      const leave = followPlaces()
      try {
        let begun = performance.now()
        for (const [index, change] of changes.entries()) {
          if (performance.now() - begun > MOST_HELD_MS) {
            // Hundreds of changes would hold up whoever writes meanwhile.
            await new Promise(resolve => void setTimeout(resolve))
            if (stopped.aborted) break
            begun = performance.now()
          }
          outcomes.push(suggest(change, index))
        }
        for (const reference of references) {
          const tr = rewrittenReference(editor, reference)
          if (tr) editor.suggest(tr, signature.author, answer?.())
        }
        if (editor.view.state.doc !== told.view.state.doc && !isBlank) onSuggested()
        const wrong = wrongTypedNumber(editor)
        const isNew = wrong && !wrongTypedNumber(signature.given?.() ?? told)
        const misled = misledReferences(signature.given?.() ?? told, editor)
        return [
          ...outcomes.map(outcome => outcome()),
          ...(isNew
            ? [`Now "${wrong.label}" follows "${wrong.before}". Mend the numbers from there on, and where the text refers to them`]
            : []),
          ...(misled.length > 0
            ? [`These references are typed, and do not follow. Mend those that mean this document: ${misled.join('; ')}`]
            : []),
        ].join('\n')
      } finally {
        if (answer) done.set(answer(), new Set([...earlier, ...made]))
        leave()
      }
    },
  }
}

interface Call {
  references: ChangedReference[]
  isBlank: boolean
  additions: Additions
  renamed: Renamed[]
  /** How many changes from here on want the same. */
  repeats: number
}

/** Each is a step of its own, so that what a later one cannot find takes no earlier one with it. */
function make(
  editor: EditedDocument,
  told: ToldDocument,
  wanted: WantedChange,
  call: Signature & Call,
): { words: () => string; place?: () => string } {
  const { old, new: given, add_after: follow = [], html, clause, everywhere, look: wantedLook, footnote, comment } = wanted
  const { author, answer, readHtml, given: givenText, references, isBlank, additions, renamed, repeats } = call
  if (typeof old !== 'string') throw new NotFound('"old" names no words')
  const adds = follow.length > 0 || !!html
  const versions = [told, givenText?.() ?? told]
  if (comment && !wantedLook && !footnote && (adds || (given !== undefined && given.trim() !== old.trim()))) {
    // It tells why these words change, and stays on them where they are struck out.
    makeKept(editor, versions, { old, clause, comment }, call)
    try {
      return make(editor, told, { ...wanted, comment: undefined }, call)
    } catch (error) {
      throw error instanceof NotFound ? new NotFound(`only the comment stands there now: ${error.message}`) : error
    }
  }
  const look = wantedLook ?? (follow.length === 0 ? markedLook(given || html, old, plain) : undefined)
  if (look || footnote || comment) {
    // A model shows by a mark where the new note shall stand.
    const stays = !given || plain(given, old).replace(LAST_NOTE, '').trim() === old.replace(LAST_NOTE, '').trim()
    if ((wantedLook || footnote || comment) && (adds || !stays)) {
      throw new NotFound(
        '"look" and "footnote" change no words. Give them in a change of their own, with the words as they stand there by then',
      )
    }
    return makeKept(editor, versions, { old, clause, everywhere, look, footnote, comment }, { author, answer, renamed, repeats })
  }
  if (given === undefined && !adds) throw new NotFound('it has neither "new" nor "add_after"')
  const invented = notesIn([given, html, ...follow.map(({ text }) => text)].join('\n')).find(note => !old.includes(note))
  if (invented) throw new NotFound(`${invented} is no note of the words in "old". Leave such marks out, and make new notes by "footnote"`)
  // Whoever adds something and fills in every argument removes nothing. But nobody copies a list of which a table is to be made for that.
  const isList = html !== undefined && old.trim().includes('\n') && !endsWithRow(old)
  const now = adds && given === '' && !isList ? undefined : given && plain(given, old)
  const { tr } = editor.view.state
  // But a whole table is not repeated to add another one.
  const rowsGone =
    given === '' && html && endsWithRow(old) ? wordsFor(editor, versions, { old, now: '', clause }, { renamed, repeats }) : []
  const isReplaced = rowsGone.length > 0 && tableAround(editor, rowsGone[0]!.at).node.childCount === rowsGone.length
  const wordsFound = isReplaced ? rowsGone : wordsFor(editor, versions, { old, now, clause, everywhere }, { renamed, repeats })
  const ownLines = follow.map(one => ({ ...one, text: plain(one.text, old) }))
  const inLine = isReplaced ? undefined : withLines(editor, wordsFound, ownLines)
  const { found, more } = inLine || isReplaced ? { found: inLine ?? wordsFound, more: [] } : withParagraphs(editor, wordsFound)
  const added = inLine ? [] : [...more.map(one => ({ ...one, text: plain(one.text, old) })), ...ownLines]
  const referencesBefore = references.length
  for (const words of found.toReversed()) {
    references.push(...reword(tr, editor, words))
    const { node, at, follow: texts = [] } = words
    const place = { node, at, end: tr.mapping.map(at + node.nodeSize) }
    if (texts.length > 0) {
      addAfter(
        tr,
        editor,
        place,
        texts.map(text => ({ text: plain(text, old) })),
      )
    }
  }
  const [first] = found
  const rows = added.filter(({ text }) => isToldRow(text))
  const others = added.filter(({ text }) => !isToldRow(text))
  const isOfRow = rows.length > 0 || (endsWithRow(old) && adds)
  const row = isOfRow ? rowFor(editor, versions, old, first, repeats) : undefined
  // What is no row cannot stand between rows.
  const table = row && (others.length > 0 || html) ? tableAround(editor, row.at) : undefined
  const last = everywhere ? first : found.at(-1)
  const before = table ?? row ?? last
  const endOf = (place: { node: Node; at: number }): number =>
    tr.mapping.map(endAfter(editor.view.state.doc, place.at, additions.get(place.node) ?? 0))
  const earlier = (before && additions.get(before.node)) ?? 0
  const end = before && endOf(before)
  let addedCount = 0
  if (end !== undefined && others.length > 0) {
    addedCount = addAfter(tr, editor, { ...(table ? paragraphBeside(editor, table) : before!), end }, others)
  }
  if (row && rows.length > 0) {
    tr.insert(
      endOf(row),
      rows.map(({ text, like }) => rowLike(like ? rowNamed(editor, like, row) : row.node, text)),
    )
    if (!table) addedCount = rows.length
  }
  const blocks = html ? readHtml(html) : undefined
  if (end !== undefined && blocks)
    addedCount += addBlocks(tr, { ...(table ?? last ?? before!), end }, blocks, old.trim() === '', isReplaced)
  if (!tr.docChanged && references.length > referencesBefore) {
    const { doc } = editor.view.state
    const place = (): number => movedPlace(doc, editor.view.state.doc, first!.at, 1) ?? first!.at
    return { words: () => `suggested in ${placeName(editor, place())}`, place: () => placeForUser(editor, place()) }
  }
  if (!tr.docChanged) {
    if (now !== undefined && /\n\s*\n|^\s*\n|\n\s*$/.test(old) && old.trim() !== '') {
      throw new NotFound(
        'only empty lines differ. To remove them, give the paragraphs above and below with them as "old", and without as "new"',
      )
    }
    const place = first ? toldClause(editor, first.at + 1) : 'the row'
    return { words: () => `nothing to do: ${place} says so already` }
  }
  const { doc } = editor.view.state
  // A letter that begins on an empty page replaces nothing on which somebody could decide.
  suggest(editor, isBlank ? alreadyRecorded(tr) : tr, { author, answer })
  const beforeAt = before && (movedPlace(doc, editor.view.state.doc, before.at, 1) ?? before.at)
  if (isReplaced && beforeAt !== undefined) dropLineBelow(editor, beforeAt, { author, answer })
  const kept = before && editor.view.state.doc.nodeAt(beforeAt!)
  if (kept) additions.set(kept, earlier + addedCount)
  if (everywhere) renamed.push(...renamedIn(editor, doc, found))
  const places = (row && !table) || html || !before ? [] : placesAfter(editor, beforeAt!, earlier + addedCount).slice(earlier)
  return outcomeOf(editor, {
    old,
    now,
    found,
    blocks,
    rows: rows.map(({ text }) => text),
    places,
    isInWholeText: everywhere === true && !clause,
    isEverywhere: everywhere === true,
    isReplaced: isReplaced || (isList && now === ''),
    hasTable: table !== undefined,
  })
}

/** What a change has become in the document. */
interface Made {
  old: string
  now: string | undefined
  found: readonly FoundWords[]
  blocks: Fragment | undefined
  /** The words of new rows. */
  rows: readonly string[]
  /** Of new paragraphs. */
  places: readonly number[]
  isEverywhere: boolean
  isInWholeText: boolean
  isReplaced: boolean
  hasTable: boolean
}

/** In words for the model, and the place for the user. */
function outcomeOf(
  editor: EditedDocument,
  { old, now, found, blocks, rows, places, isEverywhere, isInWholeText, isReplaced, hasTable }: Made,
): { words: () => string; place: () => string } {
  const [first] = found
  const whole = (): string => quoted(old)
  if (!first && !hasTable) {
    return {
      words: () => `suggested: ${rows.length > 1 ? `${rows.length} rows` : 'a row'} below ${whole()}`,
      place: () => rows.map(quoted).join(', '),
    }
  }
  if (isEverywhere && found.length > 1) {
    return {
      words: () => `suggested in ${found.length} places${isInWholeText ? toldForms(otherForms(editor, old.trim(), now ?? '')) : ''}`,
      place: () => placesWith(old, found.length),
    }
  }
  if (isReplaced) return { words: () => `suggested: ${whole()} is replaced`, place: () => wordsOfFirst(blocks) }
  const isGone = first?.node.isTextblock
    ? // A cell that has become empty is still there, and of several paragraphs others may stay.
      !rowAround(editor, first.at) &&
      !found.some(one => one.now) &&
      (liveWords(first.node).trim() !== '' || now === '') &&
      liveWords(editor.view.state.doc.nodeAt(first.at) ?? first.node).trim() === ''
    : first?.node.type.name === 'table_row'
  if (isGone) return { words: () => `suggested: ${whole()} is deleted`, place: whole }
  const gone = now ? notesIn(old).filter(note => !now.includes(note)) : []
  const changed = [...(first && (now !== undefined || places.length === 0) ? [first.at] : []), ...places]
  const { doc: made } = editor.view.state
  const named = (at: number, nameOf: (place: number) => string): string => {
    const by = movedPlace(made, editor.view.state.doc, at, 1)
    return by !== undefined && editor.view.state.doc.nodeAt(by)?.isTextblock ? nameOf(by) : ''
  }
  return {
    words: () => {
      const numbers = places.map(at => named(at, place => toldNumber(editor, place + 1))).filter(Boolean)
      return (
        `suggested ${blocks && old.trim() ? 'after' : 'in'} ${(first && named(first.at, place => placeName(editor, place))) || whole()}` +
        (numbers.length > 0 ? `; the added paragraphs are ${numbers.join(', ')}` : '') +
        (gone.length > 0 ? `; ${gone.join(', ')} is missing in "new", so this note is deleted` : '')
      )
    },
    place: () => (blocks ? wordsOfFirst(blocks) : changed.flatMap(at => named(at, place => placeForUser(editor, place)) || []).join(', ')),
  }
}

/** The empty line that keeps two tables apart goes with the old one, whatever is decided. */
function dropLineBelow(editor: EditedDocument, table: number, { author, answer }: Pick<Signature, 'author' | 'answer'>): void {
  const { doc, tr } = editor.view.state
  const at = table + doc.nodeAt(table)!.nodeSize
  const line = doc.nodeAt(at)
  const change = line?.attrs.change as RevisionRecord | null | undefined
  if (!line?.isTextblock || line.content.size > 0 || change?.kind !== 'ins') return
  const { kind: _, ...insertion } = change
  editor.suggest(alreadyRecorded(tr.setNodeAttribute(at, 'change', { ...insertion, kind: 'del', insertion })), author, answer?.())
}

/** Of a few forms: a model that has not thought of them gives each in a change of its own. */
function toldForms(forms: ReadonlyMap<string, number>): string {
  const named = Array.from(forms, ([form, count]) => `"${form}" (${count})`)
  return named.length > 0 ? `; other forms stay as they are: ${named.slice(0, MOST_FORMS).join(', ')}` : ''
}

function wordsOfFirst(blocks: Fragment | undefined): string {
  const first = blocks?.firstChild
  return first ? quoted(first.textBetween(0, first.content.size, ' ')) : ''
}

function suggest(editor: EditedDocument, tr: Transaction, { author, answer }: Pick<Signature, 'author' | 'answer'>): void {
  const { doc } = editor.view.state
  editor.suggest(tr, author, answer?.())
  if (editor.view.state.doc === doc) throw new NotFound('this place is protected, and only its author can change it')
}

/** The words stay: they look otherwise, or get a footnote or a comment. */
function makeKept(
  editor: EditedDocument,
  told: readonly ToldDocument[],
  { old, look, footnote, comment, clause, everywhere }: Pick<WantedChange, 'clause' | 'everywhere'> & Kept & { old: string },
  { author, answer, renamed, repeats }: Pick<Signature, 'author' | 'answer'> & Pick<Call, 'renamed' | 'repeats'>,
): { words: () => string; place?: () => string } {
  if (!old.trim() || endsWithRow(old)) throw new NotFound('"look", "footnote" and "comment" need words of one paragraph or cell as "old"')
  const found = wordsFor(editor, told, { old, now: old, clause, everywhere: everywhere && !footnote && !comment }, { renamed, repeats })
  const { tr } = editor.view.state
  const changed = changeKept(tr, editor, found, { look, footnote, comment }, author)
  if (changed.length === 0) return { words: () => 'nothing to do: these words look so already' }
  suggest(editor, tr, { author, answer })
  return {
    words: () => `suggested in ${changed.length > 1 ? `${changed.length} places` : placeName(editor, changed[0]!.at)}`,
    place: () => placesWith(old, changed.length),
  }
}

/** Where the new words are by now, after a change of the document before. */
function renamedIn(document: EditedDocument, before: Node, found: readonly FoundWords[]): Renamed[] {
  const { doc } = document.view.state
  let growth = 0
  return found.flatMap(({ node, at, old, now = '', start = 0 }, index) => {
    if (found[index - 1]?.at !== at) growth = 0
    const since = nodeSince(before, doc, { node, at })
    const first = start + growth
    growth += now.length - old.length
    if (!since) return []
    const { from, to } = liveText(since.node, wordsIn(doc)).rangeOf(first, first + now.length)
    return { doc, from: since.at + from, to: since.at + to }
  })
}

function notesIn(text: string): string[] {
  return text.match(NOTE) ?? []
}

/** A heading has two. */
const LEAST_LINES = 3

/** In a paragraph of many lines, such as an address, each was told as if it stood alone: what follows one comes before the next. */
function withLines(document: ToldDocument, found: readonly FoundWords[], follow: readonly NewParagraph[]): FoundWords[] | undefined {
  const [first] = found
  if (follow.length === 0 || found.length !== 1 || !first!.node.isTextblock) return undefined
  if (follow.some(({ text, like }) => like || isToldRow(text))) return undefined
  const { text, rangeOf } = liveText(first!.node, wordsIn(document.view.state.doc))
  if (text.trim().split('\n').length < LEAST_LINES) return undefined
  const start = first!.start ?? wordsAt(document.view.state.selection.from - first!.at, placesOf(text, first!.old), first!.old, rangeOf)
  const end = start + first!.old.length
  const lineEnd = text.indexOf('\n', end)
  if (lineEnd < 0 || text.slice(lineEnd).trim() === '') return undefined
  const now = (first!.now ?? first!.old) + text.slice(end, lineEnd)
  return [{ ...first!, start, old: text.slice(start, lineEnd), now: [now, ...follow.map(one => one.text)].join('\n') }]
}

/** Whoever gives several lines for the end of a paragraph that has one means further paragraphs: "2.1 …" and "2.2 …", or a list. */
function withParagraphs(document: ToldDocument, found: readonly FoundWords[]): { found: readonly FoundWords[]; more: NewParagraph[] } {
  const [first] = found
  const [line, ...others] = first?.now?.split(/\n+/) ?? []
  const isOne = found.length === 1 && !first!.old.includes('\n') && !rowAround(document, first!.at)
  if (!isOne || others.length === 0) return { found, more: [] }
  const { text } = liveText(first!.node, wordsIn(document.view.state.doc))
  if (!loosely(text.trimEnd()).endsWith(loosely(first!.old.trimEnd()))) return { found, more: [] }
  return { found: [{ ...first!, now: line }], more: others.map(text => ({ text })) }
}

function wordsFor(
  editor: ToldDocument,
  told: readonly ToldDocument[],
  { old, now, clause, everywhere }: Pick<WantedChange, 'clause' | 'everywhere'> & { old: string; now?: string },
  { renamed, repeats }: Pick<Call, 'renamed' | 'repeats'>,
): FoundWords[] {
  if (endsWithRow(old)) return now === undefined ? [] : byNowOrAsTold(editor, told, document => changedCells(document, old, now, repeats))
  if (!old.trim()) return [atCursor(editor, now)]
  if (everywhere && now !== undefined) {
    // "30 days" has become "60 days", and now "60 days" become "90 days": these are others.
    const taken = renamed.map(({ doc, from, to }) => ({
      from: movedPlace(doc, editor.view.state.doc, from, 1) ?? 0,
      to: movedPlace(doc, editor.view.state.doc, to, -1) ?? 0,
    }))
    return findEverywhere(editor, old.trim(), now.trim(), clause, (from, to) => !taken.some(one => from < one.to && one.from < to))
  }
  const inParagraphs = (document: ToldDocument) => findParagraphs(document, old, now, clause)
  const paragraphs = inParagraphs(editor) ?? asTold(told, editor, inParagraphs)
  if (paragraphs) return paragraphs
  // In the document as it was told "Clause 3" is not yet the clause that has just been renamed so; what was changed since comes second.
  const inOne = (document: ToldDocument): [FoundWords] => [findWords(document, old, now, clause)]
  const [found] = (asTold(told.slice(0, 1), editor, inOne) ?? byNowOrAsTold(editor, told.slice(1), inOne)) as [FoundWords]
  const row = rowAround(editor, found.at)
  if (row && now?.includes('|') && !old.includes('|')) {
    throw new NotFound(`"${old}" is one cell of a row. Give the whole row as "old" and as "new": ${toldRow(editor, row.node, row.at)}`)
  }
  return [found]
}

/** Of empty rows the next one is meant, and not the one that has just been filled in. */
function byNowOrAsTold(editor: ToldDocument, told: readonly ToldDocument[], find: (document: ToldDocument) => FoundWords[]): FoundWords[] {
  try {
    return find(editor)
  } catch (error) {
    const found = error instanceof NotFound ? asTold(told, editor, find) : undefined
    if (!found) throw error
    return found
  }
}

function rowAround(document: ToldDocument, at: number): { node: Node; at: number } | undefined {
  const $at = document.view.state.doc.resolve(at)
  const depth = Array.from({ length: $at.depth }, (_, above) => $at.depth - above).find(level => $at.node(level).type.name === 'table_row')
  return depth === undefined ? undefined : { node: $at.node(depth), at: $at.before(depth) }
}

/** By its number, or by its words, which may stand twice. A cell alone says little: "900". */
function placeForUser(document: ToldDocument, at: number): string {
  const row = rowAround(document, at)
  if (row) return quoted(toldRow(document, row.node, row.at))
  const words = liveWords(document.view.state.doc.nodeAt(at)!)
  const labels = typedNumber(words) ? clausePathAt(document, at).labels : [toldNumber(document, at + 1)]
  return labels.map(label => label.replace(/[\s.–—:-]+$/, '')).join(' ') || quoted(words)
}

/** Models write Markdown and HTML out of habit. */
function plain(text: string, old: string): string {
  const words = old.includes('**') ? text : text.replaceAll(/\*\*(\S(?:.{0,500}?\S)?)\*\*/g, '$1')
  return /<\/?\w+>/.test(old) ? words : withoutTags(words)
}

const TAGS = 'p|div|span|li|ul|ol|h[1-6]|b|strong|i|em|u'

function withoutTags(text: string): string {
  const lines = text.replaceAll(/<br\s*\/?>/gi, '\n')
  if (!new RegExp(`</(?:${TAGS})>`, 'i').test(lines)) return lines
  return lines
    .replaceAll(/<\/(?:p|div|li|h[1-6])>\s*/gi, '\n\n')
    .replaceAll(new RegExp(String.raw`</?(?:${TAGS})(?:\s[^<>]*)?>`, 'gi'), '')
    .replaceAll(/&(amp|lt|gt|quot|nbsp);/g, (_, name: string) => ENTITIES[name]!)
    .trim()
}

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: '\u00a0' }

/** For the user, who sees each in the text. */
function placesWith(words: string, count: number): string {
  return count > 1 ? `${quoted(words)} (${count})` : quoted(words)
}

export function quoted(text: string): string {
  const words = text.replaceAll(/[\s|]+/g, ' ').trim()
  return words && `“${words.length > MOST_QUOTED ? `${words.slice(0, MOST_QUOTED).trimEnd()}…` : words}”`
}

function atCursor({ view }: ToldDocument, now: string | undefined): FoundWords {
  const { $head } = view.state.selection
  const { parent } = $head
  if (!parent.isTextblock) throw new NotFound('the cursor stands in no text')
  if (now && liveWords(parent).trim()) throw new NotFound('the cursor stands in no empty line. Name words as "old", or use "add_after"')
  return { node: parent, at: $head.before(), old: '', now: now || undefined }
}

/** Answers the references that are to say something else. */
function reword(
  tr: Transaction,
  { view }: ToldDocument,
  { node, at, old, now, hasOtherBlanks, start: known }: FoundWords,
): ChangedReference[] {
  if (now === undefined) return []
  if (node.type.name === 'table_row') {
    const $row = tr.doc.resolve(at)
    if ($row.parent.childCount > 1) tr.delete(at, at + node.nodeSize)
    else tr.delete($row.before(), $row.after())
    return []
  }
  const live = liveText(node, wordsIn(view.state.doc))
  const { text, rangeOf, isWhole } = live
  if (text.trim() === '') {
    if (now) tr.insert(at + 1 + node.content.size, writtenText(node.type.schema, now, tr.storedMarks ?? []))
    else if (view.state.doc.resolve(at).parent.childCount > 1) tr.delete(at, at + node.nodeSize)
    return []
  }
  const start = known ?? wordsAt(view.state.selection.from - at, placesOf(text, old), old, rangeOf)
  if (now === '' && areAllWords(text, start, start + old.length) && view.state.doc.resolve(at).parent.childCount > 1) {
    tr.delete(at, at + node.nodeSize)
    return []
  }
  const all = wordChanges(text.slice(start, start + old.length), now, wordingOf({ hasOtherBlanks })).map(change =>
    besidePieces(text.slice(start, start + old.length), change, (from, to) => isWhole(start + from, start + to)),
  )
  const { changes, references } = apartFromPieces(node, live, start, all)
  if (changes.some(({ from, to }) => !isWhole(start + from, start + to))) {
    throw new NotFound('a part of these words is a reference or a field, which changes by itself. Leave it as it is')
  }
  for (const { from, to, text: words } of changes.toReversed()) {
    const range = rangeOf(start + from, start + to)
    const place = { from: at + range.from, to: at + range.to }
    // Whoever adds "Ana" to "Name:" means the field of a form that is behind it.
    const field = from === to ? questionBehind(tr.doc, place.from) : undefined
    if (field) tr.replaceWith(field.from, field.to, wordsInPlace(tr.doc, field, words.trim()))
    else if (words) tr.replaceWith(place.from, place.to, wordsInPlace(tr.doc, place, words))
    else tr.delete(place.from, place.to)
  }
  const before = notOffered(view.state.doc, at)
  const other = notOffered(tr.doc, at).find(({ text }) => !before.some(one => one.text === text))
  if (other) throw new NotFound(`"${other.text}" is none of what this field offers: ${other.items.map(item => `"${item}"`).join(', ')}`)
  return references.map(({ offset, text: says }) => ({ doc: view.state.doc, at: at + 1 + offset, text: says }))
}

/** Between "3.º" and "3.º and 4.º" either ".º and 4" is new or " and 4.º": only one of them leaves the reference whole. */
function besidePieces(old: string, change: WordChange, isWhole: (from: number, to: number) => boolean): WordChange {
  const { from, to, text } = change
  if (isWhole(from, to) || (text !== '' && from < to)) return change
  const moving = text || old.slice(from, to)
  for (let by = 1; by <= moving.length && old[to + by - 1] === moving[by - 1]; by++) {
    if (isWhole(from + by, to + by)) return { from: from + by, to: to + by, text: text && text.slice(by) + text.slice(0, by) }
  }
  for (let by = 1; by <= moving.length && from >= by && old[from - by] === moving.at(-by); by++) {
    if (isWhole(from - by, to - by)) return { from: from - by, to: to - by, text: text && text.slice(-by) + text.slice(0, -by) }
  }
  return change
}

/** That which holds the words, or which is named. */
function rowFor(
  document: ToldDocument,
  told: readonly ToldDocument[],
  old: string,
  first: FoundWords | undefined,
  repeats: number,
): { node: Node; at: number } {
  if (!first) return byNowOrAsTold(document, told, one => [{ ...findRow(one, old, repeats), old, now: undefined }])[0]!
  const row = first.node.type.name === 'table_row' ? first : rowAround(document, first.at)
  if (!row) throw new NotFound('a row of a table follows another one: give that as "old". A new table is given as "html"')
  return row
}

/** Whose look a new one takes, such as that of a heading. */
function rowNamed(document: ToldDocument, like: string, near: { node: Node; at: number }): Node {
  const found = isToldRow(like) ? findRow(document, like, 1) : rowAround(document, findModel(document, like, near.at).at)
  return found?.node ?? near.node
}

function tableAround({ view }: ToldDocument, row: number): { node: Node; at: number } {
  const $row = view.state.doc.resolve(row)
  return { node: $row.parent, at: $row.before() }
}

/** What follows a table looks like the paragraph above it, or else like the one below. */
function paragraphBeside({ view }: ToldDocument, table: { node: Node; at: number }): { node: Node; at: number } {
  const $table = view.state.doc.resolve(table.at)
  const beside: { node: Node; at: number }[] = []
  $table.parent.forEach((node, offset) => {
    if (node.isTextblock) beside.push({ node, at: $table.start() + offset })
  })
  return beside.findLast(({ at }) => at < table.at) ?? beside[0] ?? { node: table.node.type.schema.node('paragraph'), at: table.at }
}

/** Behind a node, and behind so many of those that follow it. */
function endAfter(doc: Node, at: number, others: number): number {
  let end = at + doc.nodeAt(at)!.nodeSize
  for (let left = others; left > 0; left--) end += doc.nodeAt(end)?.nodeSize ?? 0
  return end
}

/** They follow the paragraph, or its table, or take the place of an empty line. */
function addBlocks(
  tr: Transaction,
  { node, at, end }: { node: Node; at: number; end: number },
  blocks: Fragment,
  isInPlace: boolean,
  /** The table above goes, but stands there until that is decided. */
  isBelowTable: boolean,
): number {
  if (blocks.size === 0) throw new NotFound('"html" has no words')
  const $at = tr.doc.resolve(tr.mapping.map(at))
  const depth = Array.from({ length: $at.depth }, (_, index) => index + 1).find(level => $at.node(level).type.name === 'table')
  const place = depth === undefined ? end : $at.after(depth)
  const start = isInPlace && depth === undefined ? $at.pos : place
  const [above, below] = [tr.doc.resolve(start).nodeBefore, tr.doc.resolve(place).nodeAfter]
  const isTable = (one: Node | null): boolean => one?.type.name === 'table'
  const line = Fragment.from(node.type.schema.node('paragraph'))
  // Other programs make one table of two that touch, and nobody can write below one that ends the text.
  const whole = [
    ...((isBelowTable || isTable(above)) && isTable(blocks.firstChild) ? [line] : []),
    blocks,
    ...(isTable(blocks.lastChild) && (!below || isTable(below)) ? [line] : []),
  ].reduce((all, part) => all.append(part))
  tr.replaceWith(start, place, whole)
  return isInPlace || depth !== undefined ? 0 : whole.childCount
}

/** The places of the paragraphs that follow the changed one by now. */
function placesAfter(document: ToldDocument, at: number, count: number): number[] {
  const { doc } = document.view.state
  const places: number[] = []
  // What somebody had just inserted is gone at once when it is deleted.
  for (let node = doc.nodeAt(at), place = at; node && places.length < count; node = doc.nodeAt(place)) {
    place += node.nodeSize
    places.push(place)
  }
  return places
}
