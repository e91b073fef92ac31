// The script of a page that changes Word documents as the docs editor does, one thing at a time.

import { undo } from 'prosemirror-history'
import type { Node } from 'prosemirror-model'
import { TextSelection, type Command } from 'prosemirror-state'
import { toBase64 } from '../../main/office-graphics/base64'
import type { DocsEditor } from '../../modules/docs/editing/editor'
import { enterHeader } from '../../modules/docs/editing/headers'
import { newParagraph } from '../../modules/docs/editing/input/keys'
import { addRow } from '../../modules/docs/editing/tables'
import { toggleText } from '../../modules/docs/editing/text-format'
import { settled } from '../../modules/docs/editing/tracking/settle-changes'
import { bodyOf } from '../../modules/docs/model/stories'
import { changesOf } from '../../modules/docs/editing/review/changes'
import './docs-page'
import type { ShownFile } from './docs-page'

export interface ChangedDocument {
  base64: string
  /** Words on the page that are not in the file. */
  missing: string | undefined
  /** Every save takes the names of people out, whatever was changed. */
  isNameless: boolean
  /** Of an accepted change: what goes with it. */
  deleted: string
}

declare global {
  /** Makes the change in the document that is shown, saves and undoes it. Nothing where the document has or allows no place for it. */
  var savedWith: (shown: ShownFile, change: ChangeName, word: string) => Promise<ChangedDocument | undefined>
}

export type ChangeName = keyof typeof CHANGES

/** Each answers what it deletes, and nothing where it finds no place. */
const CHANGES = {
  nothing: () => true,
  word: (editor: DocsEditor, word: string) => select(editor, inText(editor)) && type(editor, word),
  bold: (editor: DocsEditor) => select(editor, inText(editor), true) && run(editor, toggleText('bold', editor.look)),
  enter: (editor: DocsEditor, word: string) => select(editor, inText(editor)) && type(editor, word) && run(editor, newParagraph),
  row: (editor: DocsEditor, word: string) => select(editor, inTable(editor)) && run(editor, addRow('after')) && type(editor, word),
  header(editor: DocsEditor, word: string) {
    const { frame } = editor.paged.cursorPage()
    enterHeader(editor.view, { kind: 'header', page: 0, frame }, editor.paged.sections, editor.shown)
    return type(editor, word)
  },
  accepted(editor: DocsEditor) {
    const [change] = changesOf(editor.view.state.doc)
    if (!change) return false
    return (
      run(editor, (state, dispatch) => {
        const tr = settled(state, true, change.cells ?? [[change.from, change.to]])
        if (tr) dispatch?.(tr)
        return tr !== undefined
      }) && change.deleted
    )
  },
}

globalThis.savedWith = async ({ editor, file }, name, word) => {
  if (name === 'nothing' && file.removePersonalInfo) return undefined
  editor.startEditing()
  const before = editor.view.state.doc
  const done = CHANGES[name](editor, word)
  const { doc } = editor.view.state
  if (done === false || (doc === before && name !== 'nothing')) return undefined
  doc.check()
  const reading = await editor.read()
  const missing = await editor.missingFrom(reading)
  while (editor.view.state.doc !== before && editor.run(undo));
  return { base64: toBase64(reading.content), missing, isNameless: file.removePersonalInfo, deleted: typeof done === 'string' ? done : '' }
}

function run(editor: DocsEditor, command: Command): boolean {
  return editor.run(command)
}

function type(editor: DocsEditor, word: string): boolean {
  return run(editor, ({ tr }, dispatch) => {
    dispatch?.(tr.insertText(word))
    return true
  })
}

/** Before the second word of a paragraph, or that word. */
function select({ view }: DocsEditor, at: number | undefined, isWord = false): boolean {
  if (at === undefined) return false
  const { tr, doc } = view.state
  const [first, second] = placeOfWord(doc.nodeAt(at)!) ?? [0, 0]
  view.dispatch(tr.setSelection(TextSelection.create(doc, at + 1 + first, at + 1 + (isWord ? second : first))))
  return true
}

/** A paragraph with several words, as near to the middle of the text as one is. */
function inText({ view }: DocsEditor): number | undefined {
  const places = paragraphsIn(view.state.doc, node => placeOfWord(node) !== undefined)
  return places[Math.floor(places.length / 2)]
}

function inTable({ view }: DocsEditor): number | undefined {
  const { doc } = view.state
  return paragraphsIn(doc, () => true).find(at => doc.resolve(at).parent.type.name === 'table_cell')
}

function paragraphsIn(doc: Node, isWanted: (node: Node) => boolean): number[] {
  const places: number[] = []
  bodyOf(doc).descendants((node, at) => {
    if (node.isTextblock && !node.attrs.isLocked && isWanted(node)) places.push(at)
    return !node.isTextblock && !node.attrs.isLocked && !node.attrs.isGap
  })
  return places
}

/** The second word of a paragraph; some writing has no blanks, and any letters do. */
function placeOfWord(node: Node): [from: number, to: number] | undefined {
  const text = node.textBetween(0, node.content.size, '\n', '\n')
  const found = /(?<=[\p{L}\p{N}][^\s\p{L}]* ?)\p{L}{2,}/u.exec(text)
  return found ? [found.index, found.index + found[0].length] : undefined
}
