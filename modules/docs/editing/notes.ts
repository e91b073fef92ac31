// Footnotes and endnotes: put into the text with their number, and taken along by it.

import { isHistoryTransaction } from 'prosemirror-history'
import { Fragment, type Mark, type Node, type ResolvedPos } from 'prosemirror-model'
import { Plugin, TextSelection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import type { DocRun, StoryKey } from '../../../main/docx'
import type { ShownDocument } from '../records/messages'
import { allowPart } from '../layout/live-story'
import { noteNumbers } from '../layout/numbers/note-numbers'
import { contentOf, formatOf, type PieceFields } from '../records/runs'
import { allStories, noteReferences, storyAt, storyInsertion, storyOf, type NoteReference } from '../model/stories'
import { styleNamed } from '../records/styles'

/**
 * Adds footnotes and endnotes to a document and keeps their numbers and texts in step. A note is
 * two nodes that share a kind and an id: a piece with a `noteRef` in the text, and a story whose
 * key is `kind:id`. `insertNote` makes both in one transaction through `addNote`. The plugin of
 * `noteCopies` compares the references before and after a change, and then copies a note, takes
 * over a pasted one or deletes a number. Free ids are read from the stories in the transaction's
 * document, so the story of one note must be added before the next id is asked for.
 */
export type NoteKind = 'footnote' | 'endnote'

/** The number of a note from elsewhere, which brings the text along. */
export type PastedNumber = PieceFields & { pastedNote: readonly (readonly DocRun[])[] }

/**
 * Twenty half points are ten points. This is used only where the document has no style for the
 * text of such notes.
 */
const SMALL = { sizeHalfPoints: 20 }

/** Puts the number of a note where the cursor is, and the cursor at the foot of the page. */
export function insertNote(kind: NoteKind, shown: Pick<ShownDocument, 'styles'>): Command {
  return (state, dispatch) => {
    const { $to } = state.selection
    if (!takesNotes($to)) return false
    if (!dispatch) return true
    const { tr } = state
    const key = addNote(tr, $to.pos, kind, shown, { marks: state.storedMarks ?? $to.marks() })
    const { at } = storyOf(tr.doc, key)!
    // The 3 leads past the opening of the story, the opening of its paragraph and the space that
    // `addNote` puts first.
    dispatch(allowPart(tr.setSelection(TextSelection.create(tr.doc, at + 3))).scrollIntoView())
    return true
  }
}

/** Notes have none, and neither have headers. */
export function takesNotes($at: ResolvedPos): boolean {
  return $at.parent.isTextblock && !$at.parent.attrs.isLocked && !storyAt($at)
}

/** `marks` are those of the text around its number. */
export function addNote(
  tr: Transaction,
  at: number,
  kind: NoteKind,
  { styles }: Pick<ShownDocument, 'styles'>,
  { marks, words = '' }: { marks: readonly Mark[]; words?: string },
): StoryKey {
  const { schema } = tr.doc.type
  const id = freeId(tr.doc, kind)
  const key: StoryKey = `${kind}:${id}`
  const { rPrChange: _, styleId: __, ...around } = formatOf(marks)
  // Without a format of its own the number would take that of the file's first run.
  const format = { ...around, vertAlign: 'superscript', rawRPr: '<w:rPr/>' } as const
  // The asterisk only holds the place. The number depends on where the note stands among the
  // others, so it can be counted only once the piece is in the document.
  const fields: PieceFields = { text: '*', noteRef: { kind, id } }
  tr.insert(at, schema.node('piece', { fields }, undefined, [schema.mark('format', { format })]))
  const text = noteNumbers(tr.doc).get(key) ?? ''
  tr.setNodeAttribute(at, 'fields', { ...fields, text })
  const style = styleNamed(styles, `${kind} text`)
  const line = schema.text(` ${words}`, style ? [] : [schema.mark('format', { format: SMALL })])
  addStory(tr, schema.node('story', { key }, schema.node('paragraph', { styleId: style?.styleId ?? null }, line)))
  return key
}

export function addStory(tr: Transaction, story: Node): void {
  // Asked of `tr.doc`, so that steps already taken in this transaction count. What goes in is the
  // `node` handed back, not `story` itself.
  const { at, node } = storyInsertion(tr.doc, story)
  tr.insert(at, node)
}

/**
 * A copy of a number gets a copy of its note, and one from elsewhere the note that comes with it. One that comes without a note, or into
 * one, goes.
 */
export function noteCopies({ styles }: Pick<ShownDocument, 'styles'>): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, state) {
      // Marks that are already stored are left alone, and an empty list counts as stored too.
      const marks = state.storedMarks ? undefined : marksBehindNumber(state)
      const next = (tr: Transaction | null): Transaction | null => (marks ? (tr ?? state.tr).setStoredMarks(marks) : tr)
      // Undo and redo bring numbers and notes back by themselves, so nothing is copied for them.
      // The marks are set last because each further step on a transaction clears its stored marks.
      return next(transactions.some(isHistoryTransaction) ? null : copiesIn(transactions, before, state, styles))
    },
  })
}

/** What is written behind the number of a note looks like the text before it. */
function marksBehindNumber({ selection: { $from, empty } }: EditorState): readonly Mark[] | undefined {
  const { parent, nodeBefore } = $from
  if (!empty || !(nodeBefore?.attrs.fields as PieceFields | undefined)?.noteRef) return undefined
  const number = $from.index() - 1
  // The child before the number is asked first, and the one behind it only when the number opens
  // the paragraph. If that neighbour is a number as well, or there is none, the new text gets no
  // marks.
  const text = parent.maybeChild(number - 1) ?? parent.maybeChild(number + 1)
  return text && !(text.attrs.fields as PieceFields | undefined)?.noteRef ? text.marks : []
}

function copiesIn(
  transactions: readonly Transaction[],
  before: EditorState,
  state: EditorState,
  styles: ShownDocument['styles'],
): Transaction | null {
  if (!transactions.some(tr => tr.docChanged)) return null
  const old = noteReferences(before.doc)
  const now = noteReferences(state.doc)
  // ProseMirror shares untouched nodes between documents, so being the same object is enough to
  // know that nothing in it changed.
  const isStorySame = before.doc.lastChild === state.doc.lastChild
  if (isStorySame && old.length === now.length && now.every((reference, index) => reference.key === old[index]!.key)) return null
  // Where the old numbers are now; a number anywhere else is new. Mapping leans to the right: with
  // a number at 5 and a copy pasted at 5, the old one is found at 6 and the copy is the new one.
  const moved = new Set(old.map(({ at }) => transactions.reduce((place, tr) => tr.mapping.map(place), at)))
  const { tr } = state
  const taken = new Set(now.filter(({ at }) => moved.has(at)).map(({ key }) => key))
  // From the last to the first, so that deleting one leaves the places of those before it as they
  // were read.
  for (const reference of now.toReversed()) {
    // Other programs open no file in which a number leads to no note.
    if (storyOf(before.doc, reference.key) && !storyOf(state.doc, reference.key)) {
      if (state.doc.nodeAt(reference.at)?.type.name === 'piece') tr.delete(reference.at, reference.at + 1)
      continue
    }
    if (moved.has(reference.at) || state.doc.nodeAt(reference.at)?.type.name !== 'piece') continue
    const { pastedNote } = state.doc.nodeAt(reference.at)!.attrs.fields as Partial<PastedNumber>
    if (pastedNote) addPasted(tr, reference, pastedNote, styles)
    else if (taken.has(reference.key) || now.some(other => other.key === reference.key && other.at < reference.at)) copyNote(tr, reference)
    else if (!storyOf(state.doc, reference.key)) tr.delete(reference.at, reference.at + 1)
  }
  if (!isStorySame) removeNumbersInStory(tr, state)
  return tr.docChanged ? tr : null
}

function copyNote(tr: Transaction, { key, at }: NoteReference): void {
  const note = storyOf(tr.doc, key)?.node
  const fields = tr.doc.nodeAt(at)!.attrs.fields as PieceFields
  const { kind } = fields.noteRef!
  if (!note) return
  const id = freeId(tr.doc, kind)
  tr.setNodeAttribute(at, 'fields', { ...fields, noteRef: { ...fields.noteRef!, id } } satisfies PieceFields)
  addStory(tr, note.type.create({ key: `${kind}:${id}` satisfies StoryKey }, withoutSources(note.content)))
}

function addPasted(tr: Transaction, { at }: NoteReference, text: PastedNumber['pastedNote'], styles: ShownDocument['styles']): void {
  const { schema } = tr.doc.type
  // `pastedNote` must not stay in the fields. `copiesIn` looks at it first, so a later copy of
  // this number would bring the pasted text again instead of the note as it then reads.
  const { pastedNote: _, ...fields } = tr.doc.nodeAt(at)!.attrs.fields as PastedNumber
  const { kind } = fields.noteRef!
  const id = freeId(tr.doc, kind)
  tr.setNodeAttribute(at, 'fields', { ...fields, noteRef: { kind, id } } satisfies PieceFields)
  const style = styleNamed(styles, `${kind} text`)
  const small = style ? {} : SMALL
  const paragraphs = (text.length > 0 ? text : [[]]).map((runs, index) => {
    // The run comes second in the spread, so a size of its own wins over the small one.
    const words = runs.map(run => ({ ...small, ...run }))
    const first = words[0]
    // The note begins with exactly one space: "  See" becomes " See". Without any run, one holding
    // only the space is put in.
    if (index === 0) words.splice(0, first ? 1 : 0, { ...small, ...first, text: ` ${first?.text.trimStart() ?? ''}` })
    return schema.node('paragraph', { styleId: style?.styleId ?? null }, contentOf(words, schema))
  })
  addStory(tr, schema.node('story', { key: `${kind}:${id}` satisfies StoryKey }, paragraphs))
}

/** The copy is new to the file. */
export function withoutSources(content: Fragment): Fragment {
  return Fragment.fromArray(
    content.content.map(node => {
      if (node.isInline) return node
      // Goes down through all blocks, but only textblocks lose their `source`; the other
      // attributes stay.
      return node.type.create({ ...node.attrs, ...(node.isTextblock && { source: null }) }, withoutSources(node.content), node.marks)
    }),
  )
}

/** Notes have no notes, nor have headers. */
function removeNumbersInStory(tr: Transaction, { selection }: EditorState): void {
  const story = storyAt(selection.$head)
  const places: number[] = []
  story?.node.descendants((node, at) => {
    if ((node.attrs.fields as PieceFields | undefined)?.noteRef) places.push(story.at + 1 + at)
  })
  // The places are those of `state.doc`, while `tr` may have steps already, hence the mapping. If
  // the number is gone by then, both ends fall together and nothing is deleted.
  for (const at of places.toReversed()) tr.delete(tr.mapping.map(at), tr.mapping.map(at + 1))
}

function freeId(doc: Node, kind: NoteKind): string {
  // Each kind counts for itself, and an id that is no number counts as 0. Gaps are not filled: 1
  // and 4 give 5, and no notes at all give 1.
  const ids = allStories(doc).flatMap(({ key }) => (key.startsWith(`${kind}:`) ? Number(key.slice(kind.length + 1)) || 0 : []))
  return String(Math.max(0, ...ids) + 1)
}
