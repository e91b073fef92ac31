// Random edits of real documents: what the editor shows after them is what is read from the saved file.

import { deleteSelection } from 'prosemirror-commands'
import type { Node } from 'prosemirror-model'
import { EditorState, TextSelection, type Command } from 'prosemirror-state'
import { splitCell, tableEditing } from 'prosemirror-tables'
import { expect, test } from 'vitest'
import { addRow, addTableColumn, deleteTableColumn, deleteTableRow, insertTable } from '../../modules/docs/editing/tables'
import { addComment } from '../../modules/docs/editing/comments'
import { eraseBackward, insertPageBreak, newParagraph, tabForward } from '../../modules/docs/editing/input/keys'
import { Lists } from '../../modules/docs/editing/lists'
import { setParagraphFormat, setStyle } from '../../modules/docs/editing/paragraph-format'
import { settleChanges } from '../../modules/docs/editing/tracking/settle-changes'
import { recorded } from '../../modules/docs/editing/tracking/tracked-changes'
import { toggleText } from '../../modules/docs/editing/text-format'
import { bodyOf } from '../../modules/docs/model/stories'
import { CHANGE, after } from '../fakes/docs-document'
import { numbersFrom } from '../fakes/random-numbers'
import { openInEditor, paragraphsOf, savedFrom, type EditedFile } from './docs-editor-files'
import { corpusFiles, readCorpusFile } from './files'

const EDITS = 14
const ROUNDS = 3

const type: Command = (state, dispatch) => {
  dispatch!(state.tr.insertText('new'))
  return true
}
const recording =
  (command: Command, change = CHANGE): Command =>
  (state, dispatch, view) =>
    command(state, tr => dispatch!(recorded(tr, state, change)), view)

function commandsFor({ look, shown }: EditedFile): Command[] {
  const lists = new Lists(shown)
  return [
    type,
    newParagraph,
    eraseBackward,
    insertPageBreak,
    tabForward,
    settleChanges(true),
    setStyle('Heading1'),
    ...[type, newParagraph, eraseBackward].map(command => recording(command)),
    toggleText('bold', look),
    addComment('why?', { stored: shown.comments, author: () => CHANGE }),
    setParagraphFormat({ align: 'center' }),
    lists.toggle('bullet'),
    insertTable(2, 3, 9000),
    addRow('after'),
    addRow('before'),
    deleteTableRow,
    addTableColumn('after'),
    deleteTableColumn,
    splitCell,
  ]
}

/** Selects up to five characters somewhere, or over several paragraphs. */
function selectAnywhere({ doc, tr }: EditorState, random: (below: number) => number): typeof tr {
  const places = paragraphsOf(doc)
  const index = random(places.length)
  const at = places[index]! + 1
  const size = doc.nodeAt(at - 1)!.content.size
  const from = at + random(size + 1)
  const to = random(4) === 0 ? places[Math.min(places.length - 1, index + random(4))]! + 1 : Math.min(at + size, from + random(5))
  return tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(Math.max(from, to))))
}

function textOf(doc: Node): string {
  return doc.textBetween(0, doc.content.size, '\n', ({ attrs, type: { spec } }) => attrs.fields?.text ?? spec.leafText?.(doc) ?? '')
}

/** Every comment begins once, ends once after that, and is then named; or it is only named, as some writers do. */
function brokenComments(xml: string): string[] {
  const places = new Map<string, string>()
  for (const [, name, id] of xml.matchAll(/<w:comment(RangeStart|RangeEnd|Reference)\s[^>]*w:id="(\d+)"/g)) {
    places.set(id!, `${places.get(id!) ?? ''}${name} `)
  }
  return [...places.values()].filter(place => !/^(?:RangeStart RangeEnd )?Reference $/.test(place))
}

/** A table at the end of a cell gets the paragraph that must follow it, and rows of unequal length are filled up. */
function words(doc: Node): string {
  return textOf(doc).replace(/\n+/g, '\n')
}

test.each(corpusFiles('docx', /^(?:content-controls|numbering|tracked|table-(?!huge)|footnotes|sections|right).*\.docx$/))(
  '%s',
  async name => {
    const file = await openInEditor(readCorpusFile('docx', name))
    const commands = commandsFor(file)
    for (let round = 1; round <= ROUNDS; round++) {
      const random = numbersFrom(round)
      let state = EditorState.create({ doc: file.doc, plugins: [tableEditing()] })
      for (let edit = 0; edit < EDITS; edit++) state = after(state.apply(selectAnywhere(state, random)), commands[random(commands.length)]!)
      state.doc.check()
      const again = await openInEditor(await savedFrom(file, state.doc))
      expect(words(again.doc), `round ${round}`).toBe(words(state.doc))
      expect(brokenComments(again.file.internal.documentXml), `round ${round}`).toEqual([])
    }
  },
)

test.each(corpusFiles('docx', /^table-(?!huge).*\.docx$/))(
  '%s keeps the rows and columns that change while changes are tracked, and gets back what it was',
  async name => {
    const commands = [type, addRow('after'), addTableColumn('after'), deleteTableRow, deleteTableColumn].map(command => recording(command))
    const file = await openInEditor(readCorpusFile('docx', name))
    for (let round = 1; round <= ROUNDS; round++) {
      const random = numbersFrom(round)
      const start = EditorState.create({ doc: file.doc, plugins: [tableEditing()] })
      let state = start
      for (let edit = 0; edit < EDITS; edit++) {
        const places = paragraphsOf(state.doc).filter(at => state.doc.resolve(at).parent.type.name === 'table_cell')
        const selection = TextSelection.create(state.doc, places[random(places.length)]! + 1)
        state = after(state.apply(state.tr.setSelection(selection)), commands[random(commands.length)]!)
      }
      const again = await openInEditor(await savedFrom(file, state.doc))
      expect(words(again.doc), `round ${round}`).toBe(words(state.doc))
      const rejected = after(EditorState.create({ doc: again.doc }), settleChanges(false, true))
      expect(words(rejected.doc), `round ${round}`).toBe(words(start.doc))
    }
  },
)

test.each(corpusFiles('docx', /^(?!broken|encrypted|table-huge).*\.docx$/))('%s gets back what two people changed in turns', async name => {
  const rejected = (doc: Node): string => words(after(EditorState.create({ doc }), settleChanges(false, true)).doc)
  let file = await openInEditor(readCorpusFile('docx', name))
  const before = rejected(file.doc)
  const random = numbersFrom(1)
  for (const author of ['Ana', 'Bruno']) {
    let state = EditorState.create({ doc: file.doc, plugins: [tableEditing()] })
    for (let edit = 0; edit < 5; edit++) {
      const places = paragraphsOf(bodyOf(state.doc))
      if (places.length === 0) return
      const index = random(places.length)
      const [from, to] = [index, index + random(3)].map(place => (places[place] ?? places.at(-1)!) + 1)
      const selection = TextSelection.create(state.doc, from!, to!)
      const command = [type, deleteSelection, newParagraph, addRow('after'), deleteTableRow][random(5)]!
      state = after(state.apply(state.tr.setSelection(selection)), recording(command, { author }))
    }
    file = await openInEditor(await savedFrom(file, state.doc))
    expect(words(file.doc)).toBe(words(state.doc))
    expect(rejected(file.doc)).toBe(before)
  }
})

test.each(corpusFiles('docx', /^(?:tracked|everything).*\.docx$/))('%s has no tracked change left when all are settled', async name => {
  for (const isAccepted of [true, false]) {
    const file = await openInEditor(readCorpusFile('docx', name))
    const settled = after(EditorState.create({ doc: file.doc }), settleChanges(isAccepted, true))
    const saved = await savedFrom(file, settled.doc)
    const again = await openInEditor(saved)
    expect(again.file.internal.documentXml).not.toMatch(/<w:(?:ins|del|delText|move\w+|\w+Change)[\s/>]/)
    // Pieces that the page could only show become text when their deletion is rejected.
    if (isAccepted) expect(words(again.doc)).toBe(words(settled.doc))
  }
})
