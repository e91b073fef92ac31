// Two versions of a real document: as it is, and as somebody sends it back who has edited it here. And what is left of their comparison
// when everything in it is accepted, or rejected.

import { deleteSelection } from 'prosemirror-commands'
import type { Node } from 'prosemirror-model'
import { EditorState, TextSelection, type Command, type Selection } from 'prosemirror-state'
import { tableEditing } from 'prosemirror-tables'
import { newParagraph } from '../../modules/docs/editing/input/keys'
import { setParagraphFormat, setStyle } from '../../modules/docs/editing/paragraph-format'
import { addRow, addTableColumn, deleteTableColumn, deleteTableRow } from '../../modules/docs/editing/tables'
import { toggleText } from '../../modules/docs/editing/text-format'
import { settleChanges } from '../../modules/docs/editing/tracking/settle-changes'
import { bodyOf } from '../../modules/docs/model/stories'
import { after } from '../fakes/docs-document'
import { numbersFrom } from '../fakes/random-numbers'
import { openInEditor, paragraphsOf, savedFrom, type EditedFile } from './docs-editor-files'

const EDITS = 10
const WORDS = ['buyer', 'the seller', 'shall pay', 'EUR 1,250.00', 'within 30 days,', 'not']

type Random = (below: number) => number

/** `withColumns`: other programs may not know that columns were inserted or deleted. */
export async function sentBack(bytes: Uint8Array, seed: number, { withColumns }: { withColumns: boolean }): Promise<Uint8Array> {
  const file = await openInEditor(bytes)
  const random = numbersFrom(seed)
  const commands = commandsFor(file, random, withColumns)
  let state = EditorState.create({ doc: file.doc, plugins: [tableEditing()] })
  for (let edit = 0; edit < EDITS; edit++) {
    const places = paragraphsOf(state.doc)
    if (places.length === 0) break
    state = after(state.apply(state.tr.setSelection(anySelection(state, places, random))), commands[random(commands.length)]!())
  }
  return savedFrom(file, state.doc)
}

/** The text, and the headers and notes without their order and repeats: those of sections that are gone stay in the file. */
export async function settledWords(bytes: Uint8Array, isAccepted: boolean): Promise<{ text: string; beside: string[] }> {
  const file = await openInEditor(bytes)
  const settled = after(EditorState.create({ doc: file.doc }), settleChanges(isAccepted, true))
  const { doc } = await openInEditor(await savedFrom(file, settled.doc))
  const text = wordsOf(bodyOf(doc))
  return { text, beside: [...new Set(wordsOf(doc).slice(text.length).split('\n'))].toSorted() }
}

function commandsFor({ file, look }: EditedFile, random: Random, withColumns: boolean): (() => Command)[] {
  const styles = Array.from(file.styles.values()).flatMap(({ styleId, type: kind }) => (kind === 'paragraph' ? styleId : []))
  const type = (): Command => (state, dispatch) => {
    dispatch!(state.tr.insertText(` ${WORDS[random(WORDS.length)]!} `))
    return true
  }
  return [
    type,
    type,
    type,
    () => deleteSelection,
    () => deleteSelection,
    () => newParagraph,
    () => toggleText('bold', look),
    () => setParagraphFormat({ align: 'center' }),
    () => setStyle(styles[random(styles.length)] ?? null),
    () => addRow('after'),
    () => deleteTableRow,
    ...(withColumns ? [() => addTableColumn('after'), () => deleteTableColumn] : []),
  ]
}

/** Some letters of a paragraph, or several paragraphs. */
function anySelection({ doc }: EditorState, places: readonly number[], random: Random): Selection {
  const index = random(places.length)
  const start = places[index]! + 1
  const size = doc.nodeAt(start - 1)!.content.size
  const from = start + random(size + 1)
  const isLong = random(4) === 0
  const to = isLong ? places[Math.min(places.length - 1, index + random(4))]! + 1 : Math.min(start + size, from + random(25))
  return TextSelection.between(doc.resolve(from), doc.resolve(Math.max(from, to)))
}

/** Notes are numbered anew, and a table at the end of a cell gets the paragraph that must follow it. */
function wordsOf(doc: Node): string {
  const leafText = ({ attrs, type: { spec } }: Node): string =>
    attrs.fields?.noteRef ? '#' : ((attrs.fields?.text as string | undefined) ?? spec.leafText?.(doc) ?? '')
  return doc.textBetween(0, doc.content.size, '\n', leafText).replace(/\n+/g, '\n').trim()
}
