/*
 * Runs the editing commands of a ProseMirror document on states held in memory and compares the
 * document, selection or text that results with written expectations. A start is written as text:
 * bars mark the ends of the selection, line breaks part paragraphs, and bracketed pieces and
 * pilcrows stand for tracked changes. The helper "after" runs commands in turn, so that the next
 * one starts from the state that the last one left. Where a plugin handler wants a view, a plain
 * object with a state, and mostly a dispatch, takes its place. The document's styles, the look and
 * one Lists are shared by the tests, and lists made along the way add their definitions to the
 * shared numbering.
 */
import { Fragment, Slice, type Node } from 'prosemirror-model'
import { deleteSelection } from 'prosemirror-commands'
import {
  AllSelection,
  EditorState,
  NodeSelection,
  Selection,
  TextSelection,
  type Command,
  type Plugin,
  type Transaction,
} from 'prosemirror-state'
import { CellSelection, mergeCells } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { expect, test, vi } from 'vitest'
import type { StyleInfo } from '../../../main/docx'
import { CHANGE, after, shownText, testDocument } from '../../../test/fakes/docs-document'
import { openLink } from '../../editor'
import { ListNumbers } from '../layout/numbers/list-numbers'
import { documentLook } from '../look/document-look'
import { CELL_MARGIN, type TableFields } from '../look/table-css'
import { entriesOf, type CommentEntry } from './review/entries'
import { clipboardPlugin } from './clipboard/clipboard'
import { copiedText, plainText } from './clipboard/copied-text'
import { withRows } from './clipboard/pasted-rows'
import { addComment, answerComment, commentsOf, deleteComment, initialsOf, withoutComments } from './comments'
import { emptyLines } from './empty-lines'
import { find, findPlugin, findState, matchesIn, replaceAllFound, replaceFound } from './find'
import { KEY_BINDINGS } from './input/key-bindings'
import { eraseBackward, goToEnd, insertPageBreak, newParagraph, tabBackward, tabForward, writeBesideBlock } from './input/keys'
import { navigation } from './input/navigation'
import { keptSelections, runWhereAsked } from './kept-selection'
import { addressOf, setLink, textBehindLinks } from './links'
import { Lists, changeLevel, listsPlugin, outOfList, type ListSort } from './lists'
import { setAlignment, setParagraphFormat, setStyle, toggleDirection } from './paragraph-format'
import { commentIdsOf } from '../model/comment-ranges'
import { addRow, addTableColumn, insertTable, moveColumnLine, splitTableCell } from './tables'
import { insertPicture } from './pictures'
import { clearTextFormat, keepNextFormat, setColour, setTextFormat, toggleText } from './text-format'
import { recorded } from './tracking/tracked-changes'
import { isOfWholeParagraphs, pasteParagraphs, wholeParagraphs, withoutLastEnd } from './whole-paragraphs'

const { shown, look, state } = await testDocument()
/**
 * Shared on purpose with the commands below: a Lists writes the definition of a list that it makes
 * into the numbering it was given, which is where a ListNumbers built from shown.numbering finds
 * it. A test that must leave the shared numbering alone has to build its own Lists on a copy of
 * the map.
 */
const lists = new Lists(shown)

/**
 * Gives one row for a run of text: its words, then what its marks carry. A format mark yields its
 * format and a link mark its link, so plain text is a row with nothing but the words. Neighbouring
 * texts with equal marks are one node in ProseMirror, which is why a format that is fully taken
 * off shows up as a single row again.
 */
function formats({ doc }: EditorState): unknown[] {
  const found: unknown[] = []
  doc.descendants(node => {
    if (node.isText) found.push([node.text, ...node.marks.map(mark => mark.attrs.format ?? mark.attrs.link)])
  })
  return found
}

/** Style and format of each paragraph. */
function paragraphs({ doc }: EditorState): unknown[] {
  // A missing style adds no key at all, so a plain paragraph compares equal to an empty object
  // rather than to one with a null style.
  return doc.children.map(({ attrs }) => ({ ...(attrs.styleId && { style: attrs.styleId }), ...attrs.format }))
}

test('the heading of a new column looks like the one beside it', () => {
  // Without positions, insertText replaces the selection and takes the stored marks, as typing
  // does. The comma expression makes the command answer true after it has dispatched.
  const type: Command = ({ tr }, dispatch) => (dispatch!(tr.insertText('x')), true)
  // Two rows and one column, 3000 wide. Bold is switched on in the empty cell before the first x,
  // and the second x shows both that the cursor went into the new column and that bold went along.
  const headed = after(state('|'), insertTable(2, 1, 3000), toggleText('bold', look), type, addTableColumn('after'), type)
  expect(formats(headed)).toEqual([
    ['x', { bold: true }],
    ['x', { bold: true }],
  ])
})

test('a picture is aligned like the text that is selected with it', () => {
  const inserted = after(state('one|'), insertPicture({ url: 'data:', width: 10, height: 10 }))
  // The size of the first paragraph is the position right behind it: three letters and two
  // boundaries make 5, where the picture stands.
  const at = inserted.doc.children[0]!.nodeSize
  // A picture keeps its alignment in its fields and a paragraph in its format, so both are read
  // into one list to compare them.
  const alignments = ({ doc }: EditorState): unknown[] =>
    doc.children.map(({ type, attrs }) => (type.name === 'picture' ? attrs.fields.imageAlign : attrs.format.align))
  const alone = after(inserted, (now, dispatch) => (dispatch!(now.tr.setSelection(NodeSelection.create(now.doc, at))), true))
  const centred = after(alone, setAlignment('center', look))
  // The slice leaves out the line below the picture. With the picture alone selected the paragraph
  // stays as it was, and the selection has to outlive the change, or a second alignment would no
  // longer go to the picture.
  expect(alignments(centred).slice(0, 2)).toEqual([undefined, 'center'])
  expect(centred.selection).toBeInstanceOf(NodeSelection)
  const all = after(inserted, (now, dispatch) => (dispatch!(now.tr.setSelection(new AllSelection(now.doc))), true))
  expect(alignments(after(all, setAlignment('right', look))).slice(0, 2)).toEqual(['right', 'right'])
})

test('formats go to the selected text and leave when they are switched off', () => {
  const selected = state('one |two| three')
  const bold = toggleText('bold', look)
  // Switching bold on splits the text into three runs, and switching it off must leave no empty
  // format behind, or the runs would not grow together again.
  expect(formats(after(selected, bold))).toEqual([['one '], ['two', { bold: true }], [' three']])
  expect(formats(after(selected, bold, bold))).toEqual([['one two three']])
  // Taking bold off removes that one field and leaves the colour, which was set in between, in
  // place.
  expect(formats(after(selected, bold, setColour('FF0000'), toggleText('bold', look)))[1]).toEqual(['two', { color: 'FF0000' }])
  expect(formats(after(selected, setTextFormat({ sizeHalfPoints: 30 }), clearTextFormat))).toEqual([['one two three']])
  // What is typed next has the format.
  const typed = after(state('one|'), bold, (now, dispatch) => (dispatch!(now.tr.insertText('!')), true))
  expect(formats(typed)).toEqual([['one'], ['!', { bold: true }]])
  // Also when its paragraph is changed first.
  const centred = after(state('one|'), bold, (now, dispatch) =>
    setParagraphFormat({ align: 'center' })(now, tr => {
      // A step added to a transaction clears its stored marks, and centring is such a step. The
      // bold that waits for the next letter therefore has to be put back before the transaction is
      // dispatched.
      keepNextFormat(tr, now)
      dispatch!(tr)
    }),
  )
  expect(centred.storedMarks).toHaveLength(1)
  // A heading is bold by its style, so the text itself has to say that it is not.
  const heading = after(state('o|n|e'), setStyle('Heading1'), bold)
  // The toggle goes by what is seen, not by whether the text has a mark: on bold heading text it
  // writes an explicit false, and the second time it takes that away again.
  expect(formats(heading)).toEqual([['o'], ['n', { bold: false }], ['e']])
  expect(formats(after(heading, bold))).toEqual([['one']])
  // Of a text that begins with it, the rest gets it too.
  const mixed = after(
    after(selected, bold),
    ({ tr, doc }, dispatch) => (dispatch!(tr.setSelection(TextSelection.create(doc, 5, 14))), true),
  )
  expect(formats(after(mixed, bold))).toEqual([['one '], ['two three', { bold: true }]])
  expect(formats(after(mixed, bold, bold))).toEqual([['one two three']])
})

test('what takes its time comes where it was asked for, and the user stays where he has gone', async () => {
  // The least that runWhereAsked needs of a view. Dispatch replaces the state on the same object,
  // so a command that reads view.state later sees all that has happened since.
  const view = {
    state: state('one|\ntwo', [keptSelections()]),
    isDestroyed: false,
    dispatch: (tr: Transaction) => void (view.state = view.state.apply(tr)),
  }
  let arrive: (command: Command) => void
  // The executor of a promise runs at once, so arrive is set before it is called further down, and
  // the test decides when the slow work is done.
  const slow = new Promise<Command>(resolve => (arrive = resolve))
  const put = runWhereAsked(
    view,
    () => slow,
    command => command(view.state, view.dispatch),
  )
  // While the work is pending, three letters are put in at the start, which moves the remembered
  // place from 4 to 7, and the cursor goes to the end of the document. The exclamation mark must
  // follow the remembered place, and the cursor must stay at the end.
  view.dispatch(view.state.tr.insertText('at ', 1))
  view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)))
  arrive!((now, dispatch) => (dispatch!(now.tr.insertText('!')), true))
  await put
  expect(shownText(view.state)).toBe('at one!\ntwo|')
})

test('paragraphs take formats and styles, each that the selection touches', () => {
  const two = state('o|ne\ntw|o\nthree')
  // The selection covers only part of the first two paragraphs, yet both get the format whole,
  // while the third, which it does not reach, stays plain.
  expect(paragraphs(after(two, setParagraphFormat({ align: 'center' })))).toEqual([{ align: 'center' }, { align: 'center' }, {}])
  expect(paragraphs(after(two, setStyle('Heading2'), setStyle(null)))).toEqual([{}, {}, {}])
  // Changing the direction also turns the alignment round: "right" becomes "left" in the same step
  // that sets bidi.
  expect(paragraphs(after(state('|one'), setParagraphFormat({ align: 'right' }), toggleDirection))).toEqual([{ align: 'left', bidi: true }])
})

test('lists begin, go on, change their level and end', () => {
  const bullets = lists.toggle('bullet')
  // Shows the level of a paragraph in its list, counted from 0, and a dash where it is in none.
  const listOf = (now: EditorState): unknown[] => now.doc.children.map(({ attrs }) => attrs.list?.ilvl ?? '-')
  const started = after(state('o|ne\ntw|o\nthree'), bullets)
  expect(listOf(started)).toEqual([0, 0, '-'])
  expect(listOf(after(started, bullets))).toEqual(['-', '-', '-'])
  // The level goes from 0 to 1 to 2 and back to 1 for both selected items, and the paragraph
  // outside the selection does not join the list.
  expect(listOf(after(started, changeLevel(1), changeLevel(1), changeLevel(-1)))).toEqual([1, 1, '-'])
  // Blank lines between texts are no points.
  const spaced = after(state('|\none\n\ntwo|'), bullets)
  // The second toggle has to see the whole selection as a list although two of its four lines are
  // blank, or it would start another one instead of ending this one.
  expect(listOf(spaced)).toEqual(['-', 0, '-', 0])
  expect(listOf(after(spaced, bullets))).toEqual(['-', '-', '-', '-'])
  // Enter goes on with the list, and ends it on an empty item.
  const item = after(state('one|'), bullets, newParagraph)
  expect(listOf(item)).toEqual([0, 0])
  expect(listOf(after(item, newParagraph))).toEqual([0, '-'])
  // Backspace at the start takes the bullet first.
  expect(shownText(after(state('one\n|two'), bullets, eraseBackward))).toBe('one\n|two')
  expect(shownText(after(state('one\n|two'), eraseBackward))).toBe('one|two')
  // A list right below one of its kind belongs to it; only lists in use are saved.
  const [first, second] = after(state('|one\ntwo'), bullets, selectSecond, bullets).doc.children
  // The second bullet is switched on by a toggle of its own, and yet both items must carry the
  // same list attributes, the identifier included.
  expect(second!.attrs.list).toEqual(first!.attrs.list)
  // Earlier steps have made other lists in the shared Lists. One definition comes back because
  // just the identifier that is passed in counts as used, and an identifier that it did not make
  // gives no edits.
  expect(lists.editsFor(new Set([first!.attrs.list.numId]))?.newDefs).toHaveLength(1)
  expect(lists.editsFor(new Set(['none']))).toBeUndefined()
})

test('numbers begin anew, and count on from those above', () => {
  // The numbers come per block of the document as a list of markers. Taking the first one gives
  // undefined for a paragraph without a number, so the positions in the result still match the
  // paragraphs.
  const numbers = ({ doc }: EditorState): unknown[] => new ListNumbers(shown.numbering).of(doc).map(([marker]) => marker)
  const counted = after(state('on|e\ntwo\nth|ree'), lists.toggle('ordered'))
  // Called without a dispatch, a command changes nothing and just says whether it could act. Here
  // no other list stands above to count on from.
  expect(lists.countOn(counted)).toBe(false)
  const anew = after(counted, selectSecond, lists.restart)
  // Restarting at the second item takes the items below it along: the third becomes 2 and does not
  // stay in the old count.
  expect(numbers(anew)).toEqual(['1.', '1.', '2.'])
  expect(numbers(after(anew, lists.countOn))).toEqual(['1.', '2.', '3.'])
  // A quotation belongs to the item that it stands under, other text ends the list.
  const afterText = (indentLeft?: number): unknown[] => {
    // The list starts on the first line, then the cursor goes to the second, which is left without
    // a number. With an indent of 720 that line counts as part of the item above, so the third
    // gets 2; without it the third starts at 1.
    const one = after(state('one|\ntwo\nthree'), lists.toggle('ordered'), selectSecond)
    return numbers(after(one, setParagraphFormat({ indentLeft }), goToEnd('end', false), lists.toggle('ordered')))
  }
  expect([afterText(720), afterText()]).toEqual([
    ['1.', undefined, '2.'],
    ['1.', undefined, '1.'],
  ])
  // Clauses go on below any text, at the level of the last one.
  const clauses = after(state('one|\ntwo\nthree'), lists.toggle('legal'), goToEnd('end', false), lists.toggle('legal'))
  expect(numbers(clauses)).toEqual(['1.', undefined, '2.'])
  // Going one level down turns the third line from 2. into 1.1, and a new paragraph follows as
  // 1.2. Switching the list off and on again must return to that level and number, not to 2. at
  // the top level.
  const again = after(clauses, changeLevel(1), newParagraph, lists.toggle('legal'), lists.toggle('legal'))
  expect(numbers(again)).toEqual(['1.', undefined, '1.1', '1.2'])
  // A clause that goes on on the next page leaves no number behind.
  expect(numbers(after(counted, goToEnd('start', false), insertPageBreak))).toEqual([undefined, '1.', '2.', '3.'])
})

test('a numbered heading is followed by clauses of plain text, and a clause that becomes a heading keeps its number', () => {
  const heading = after(state('Fees|'), lists.setStyle('Heading1'), lists.toggle('legal'))
  const looks = (now: EditorState): unknown[] => now.doc.children.map(({ attrs }) => [attrs.styleId, attrs.list?.ilvl])
  // Ending the heading opens a paragraph without its style but in the same list, so changing the
  // level puts it one below the heading's number.
  const clause = after(heading, lists.endHeading, changeLevel(1))
  expect(looks(clause)).toEqual([
    ['Heading1', 0],
    [null, 1],
  ])
  // Styling the clause as a heading must not drop its list: the level stays 0. Taking the style
  // off a numbered heading, as below, removes the number with it.
  expect(looks(after(clause, changeLevel(-1), lists.setStyle('Heading1')))).toEqual([
    ['Heading1', 0],
    ['Heading1', 0],
  ])
  expect(looks(after(heading, lists.setStyle(null)))).toEqual([[null, undefined]])
})

test('clauses of two languages beside each other count for themselves', () => {
  // Flattening drops the paragraphs without a number and lines up the cells of the table in
  // document order, row by row.
  const numbers = ({ doc }: EditorState): string[] => new ListNumbers(shown.numbering).of(doc).flat()
  const clause = lists.toggle('legal')
  // The empty line below the clause is taken out of the list first, so the table that replaces it
  // starts with plain cells. The table has three rows and two columns, and the cursor is in its
  // first cell.
  const above = after(state('one|\n'), clause, goToEnd('end', false), outOfList, insertTable(3, 2, 9000))
  // Tab goes along the rows, so the four clauses lie left, right, left, right. The left column
  // counts on from the clause above with 2 and 3, the right one starts for itself with 1 and 2.
  const both = after(above, clause, tabForward, clause, tabForward, clause, tabForward, clause)
  expect(numbers(both)).toEqual(['1.', '2.', '1.', '3.', '2.'])
  // Where they count as one, the column gets its own numbers, and what follows the table keeps its.
  const oneList: Command = ({ doc, tr }, dispatch) => {
    const { list } = doc.firstChild!.attrs
    doc.descendants((node, at) => {
      if (node.isTextblock) tr.setNodeAttribute(at, 'list', list)
    })
    dispatch!(tr)
    return true
  }
  const restarted = after(above, oneList, tabForward, lists.restart)
  // Read by column: 2, 3, 4 on the left, 1, 2, 3 on the right from the restart in its first cell.
  // The line below the table gets 5, so the restart does not reach past the right column.
  expect(numbers(restarted)).toEqual(['1.', '2.', '1.', '3.', '2.', '4.', '3.', '5.'])
})

/**
 * Borrows the cursor position 6 of another document, the start of the second paragraph when the
 * first has three letters. In a document of one longer paragraph the same position lies inside its
 * text, which the test of answered comments makes use of.
 */
const selectSecond: Command = (now, dispatch) => {
  const { selection } = state('one\n|two')
  dispatch!(now.tr.setSelection(selection.getBookmark().resolve(now.doc)))
  return true
}

test('keys of a writer', () => {
  // Whatever the heading is called in the language of the file, and where that names no style for the text behind it.
  const styles = new Map([['berschrift1', { ...shown.styles.get('Heading1')!, styleId: 'berschrift1', next: undefined }]])
  for (const [style, own] of [
    ['Heading1', lists],
    ['berschrift1', new Lists({ ...shown, styles })],
  ] as const) {
    const afterHeading = after(state('Title|', [listsPlugin(own)]), setStyle(style), newParagraph)
    expect(paragraphs(afterHeading)).toEqual([{ style }, {}])
  }
  expect(shownText(after(state('o|ne'), tabForward))).toBe('o\t|ne')
  const broken = after(state('on|e'), insertPageBreak)
  // The break is not a character: the paragraph is split at the cursor, and its second half
  // carries a flag to begin on a new page.
  expect([shownText(broken), ...paragraphs(broken)]).toEqual(['on\n|e', {}, { pageBreakBefore: true }])
  // The next paragraph does not begin a page of its own.
  expect(paragraphs(after(broken, newParagraph)).at(-1)).toEqual({})
})

test('who goes to the start of a document, where its logo is, and writes there keeps the logo', () => {
  const start = state('Dear Sir|')
  const logo = start.schema.node('picture', { url: 'data:,' })
  // A picture offers no place for a text cursor, so writing at the start of the document has to
  // make a paragraph above it, and the picture must not be replaced by the text.
  const written = after(start.apply(start.tr.insert(0, logo)), goToEnd('start', false), writeBesideBlock('Lisbon'))
  const kinds = ({ doc }: EditorState): string[] => doc.children.map(({ type, textContent }) => textContent || type.name)
  expect(kinds(written)).toEqual(['Lisbon', 'picture', 'Dear Sir'])
  // A document that holds nothing but the picture has no text position at all, so here the
  // paragraph must be made below it.
  const alone = EditorState.create({ doc: start.schema.node('doc', null, logo) })
  expect(kinds(after(alone, goToEnd('end', false), writeBesideBlock('Yours')))).toEqual(['picture', 'Yours'])
  // Not between the lines of contents.
  const line = start.schema.node('kept', { block: { fieldDisplay: { kind: 'tocLine' } } })
  const contents = start.apply(start.tr.insert(start.doc.child(0).nodeSize, [line, line]))
  // The first of two lines of contents is selected. The new paragraph has to come after the second
  // one, because a line written between them would tear the contents apart.
  const selected = contents.apply(contents.tr.setSelection(NodeSelection.create(contents.doc, start.doc.child(0).nodeSize)))
  expect(kinds(after(selected, writeBesideBlock('Parties'))).slice(1, 4)).toEqual(['kept', 'kept', 'Parties'])
})

test('a new line looks like the text before it, also when the cursor comes back to it, and an emptied one like its text', () => {
  const type: Command = ({ tr }, dispatch) => (dispatch!(tr.insertText('x')), true)
  const up: Command = ({ tr, doc }, dispatch) => (dispatch!(tr.setSelection(Selection.atStart(doc))), true)
  const down: Command = ({ tr, doc }, dispatch) => (dispatch!(tr.setSelection(Selection.atEnd(doc))), true)
  // The text gets a size and italics, and the cursor then goes behind it. The states keep the
  // emptyLines plugin from here on, as the commands below run on what it has left.
  const small = after(state('|one|', [emptyLines()]), setTextFormat({ sizeHalfPoints: 18, italic: true }), down)
  expect(formats(after(small, newParagraph, type)).at(-1)).toEqual(['x', { sizeHalfPoints: 18, italic: true }])
  // Moving the selection clears ProseMirror's stored marks, so after going up and down the look
  // has to come from the empty paragraph itself. The size comes back that way, the italics do not.
  expect(formats(after(small, newParagraph, up, down, type)).at(-1)).toEqual(['x', { sizeHalfPoints: 18 }])
  // Positions 1 to 4 are the three letters of "one", so the paragraph stays but is empty. What is
  // typed then still has size and italics.
  const remove: Command = ({ tr }, dispatch) => (dispatch!(tr.delete(1, 4)), true)
  expect(formats(after(small, remove, type))).toEqual([['x', { sizeHalfPoints: 18, italic: true }]])
})

test('text goes on in its language, also behind a heading', () => {
  const english: Command = ({ tr, schema }, dispatch) => {
    // Bold and language sit together in one raw piece of the file's format. What goes on into the
    // next paragraph must keep the language and drop the bold, so the raw text has to be taken
    // apart and cannot be copied as it is.
    const format = { rawRPr: '<w:rPr><w:b/><w:lang w:val="en-GB"/></w:rPr>' }
    dispatch!(tr.addMark(1, 6, schema.mark('format', { format })))
    return true
  }
  const type: Command = ({ tr }, dispatch) => (dispatch!(tr.insertText('x')), true)
  // The heading and the plain paragraph expect the same: the new paragraph differs in what comes
  // before it, but its text has the language in both.
  for (const style of ['Heading1', null]) {
    const text = after(state('Title|', [listsPlugin(lists)]), english, setStyle(style), newParagraph, type)
    expect(formats(text).at(-1)).toEqual(['x', { rawRPr: '<w:rPr><w:lang w:val="en-GB"/></w:rPr>' }])
  }
})

test('a table takes the place of an empty line, and there is always a line to write on below it', () => {
  // An empty block is named by its type and any other by its text, which shows in one list whether
  // an empty line was used up, kept or added.
  const kinds = (now: EditorState): string[] => now.doc.children.map(({ type, textContent }) => textContent || type.name)
  for (const [text, expected] of [
    ['one|', ['one', 'table', 'paragraph']],
    ['one\n|', ['one', 'table', 'paragraph']],
    ['one|\ntwo', ['one', 'table', 'two']],
    ['|\ntwo', ['table', 'paragraph', 'two']],
    ['one\n|two', ['one', 'table', 'two']],
  ] as const)
    expect(kinds(after(state(text), insertTable(1, 1, 9000)))).toEqual(expected)
  const below = after(state('one|'), insertTable(1, 1, 9000), goToEnd('end', false))
  // The last empty line below the table resists Backspace, as the cursor would otherwise have no
  // paragraph left behind the table.
  expect(kinds(after(below, eraseBackward))).toEqual(['one', 'table', 'paragraph'])
})

/** The cursor is in the first cell. */
function withTable(...rows: (readonly [text: string, attrs?: object])[][]): EditorState {
  const { schema } = state('')
  // An empty text becomes a paragraph without content, because ProseMirror does not allow text
  // nodes of no length.
  const cells = (row: (typeof rows)[number]): Node[] =>
    row.map(([text, attrs]) => schema.node('table_cell', attrs, [schema.node('paragraph', null, text ? [schema.text(text)] : [])]))
  const table = schema.node(
    'table',
    null,
    rows.map(row => schema.node('table_row', null, cells(row))),
  )
  // The insertion changes the transaction before the argument of setSelection is worked out, so
  // tr.doc already holds the table there, and the selection near position 1 lands in its first
  // cell. The paragraph "end" stays below it.
  return after(state('end'), ({ tr }, dispatch) => (dispatch!(tr.insert(0, table).setSelection(Selection.near(tr.doc.resolve(1)))), true))
}

test('a new row has the cells of its neighbour, and those that lie over both rows around it become higher', () => {
  const start = withTable(
    [
      ['Title', { colspan: 2 }],
      ['Sum', { rowspan: 2 }],
      ['', { isGap: true }],
    ],
    [['a'], ['b'], ['c']],
  )
  const cellsOf = ({ doc }: EditorState): unknown =>
    doc.firstChild!.children.map(({ children }) => children.map(({ attrs }) => [attrs.colspan, attrs.rowspan, attrs.isGap]))
  // The cursor is in the title, so the new row copies the first row: a cell over two columns and
  // the gap. The cell "Sum" reaches from the first row into the next, past the new one, so it
  // grows from 2 to 3 rows and gets no copy.
  expect(cellsOf(after(start, addRow('after')))).toEqual([
    [
      [2, 1, false],
      [1, 3, false],
      [1, 1, true],
    ],
    [
      [2, 1, false],
      [1, 1, true],
    ],
    [
      [1, 1, false],
      [1, 1, false],
      [1, 1, false],
    ],
  ])
})

test('cells that are split again have the look of their text, and what is written after putting in a picture stands below it', () => {
  const table = after(state('|'), insertTable(1, 2, 3000))
  // In an empty table of one row the table opens at 0, the row at 1, the first cell at 2 and its
  // paragraph at 3. That puts the text at 4 and, after the closing boundaries, the second cell at
  // 6.
  const both: Command = ({ tr, doc }, dispatch) => (dispatch!(tr.setSelection(CellSelection.create(doc, 2, 6))), true)
  const into: Command = ({ tr, doc }, dispatch) => (dispatch!(tr.setSelection(TextSelection.create(doc, 4))), true)
  const [one, two] = after(table, both, mergeCells, into, splitTableCell).doc.firstChild!.firstChild!.children
  expect(two!.firstChild!.attrs.format).toEqual(one!.firstChild!.attrs.format)
  const type: Command = ({ tr }, dispatch) => (dispatch!(tr.insertText('x')), true)
  // With an empty line below, or none, the typing goes on under the picture. With text right below
  // it no line is added, and the cursor stays in the paragraph above, hence "onex".
  const written = ['one|', 'one|\n', 'one|\ntwo'].map(text =>
    after(state(text), insertPicture({ url: 'data:,', width: 10, height: 10 }), type).doc.children.map(node => node.textContent),
  )
  expect(written).toEqual([
    ['one', '', 'x'],
    ['one', '', 'x'],
    ['onex', '', 'two'],
  ])
})

test('Tab goes from cell to cell, over the room that a row leaves beside them', () => {
  // The two gaps lie between "a" and "b" in document order, so Tab has to pass both of them
  // forward and again backward.
  const next = after(withTable([['a'], ['', { isGap: true }]], [['', { isGap: true }], ['b']]), tabForward)
  expect([next, after(next, tabBackward)].map(({ selection }) => selection.$head.parent.textContent)).toEqual(['b', 'a'])
})

test('the line between two columns moves as far as both have room, the last one widens the table', () => {
  const table = after(state('|'), insertTable(1, 3, 3000))
  const widths = (column: number, byTwips: number): unknown =>
    after(table, moveColumnLine(0, [1000, 1000, 1000], column, byTwips)).doc.firstChild!.attrs.columns
  // What one column gains its neighbour loses, so the sum stays 3000. A move of -5000 stops where
  // the column has 200 left, which gives the neighbour 1800. The last line has no neighbour, so
  // 500 more widen the table to 3500.
  expect(widths(0, 300)).toEqual([1300, 700, 1000])
  expect(widths(1, -5000)).toEqual([1000, 200, 1800])
  expect(widths(2, 500)).toEqual([1000, 1000, 1500])
})

test('a new table begins where the text does, for whichever version of the format the document was laid out', () => {
  for (const compatibilityMode of [12, 15]) {
    const ofVersion = documentLook({ ...shown, compatibilityMode }, () => 1.2)
    const [made] = after(state('|'), insertTable(1, 1, 3000, 0, ofVersion.tableIndent)).doc.children
    // Some looks draw a table out to the left by the margin of its cells, others do not. The
    // indent that a new table is given has to make up for exactly that, so the difference must be
    // 0 in both modes.
    const overhang = ofVersion.table(undefined).includes('--overhang:0') ? 0 : CELL_MARGIN
    expect((made!.attrs.model as TableFields).indentTwips! - overhang).toBe(0)
  }
})

test('words are found across formats, and all replaced at once', () => {
  const text = state('The lessee and THE Lessor.\nlessee’s (a+b) thee')
  // Counts the places for a query, by default in any case and also within words. "the" is found in
  // The, THE and thee, with its case kept just in thee, and as a whole word in the first two.
  const count = (query: string, matchCase = false, wholeWords = false): number =>
    matchesIn(text.doc, { text: query, matchCase, wholeWords }).length
  // The last two queries show that the text is taken literally: brackets and plus find themselves,
  // and a dot does not stand for any character.
  expect([count('lessee'), count('the'), count('the', true), count('the', false, true), count('(a+b)'), count('a.b')]).toEqual([
    2, 3, 1, 2, 1, 0,
  ])

  const start = state('a |b| a\na', [findPlugin()])
  const found = after(start, toggleText('bold', look), find({ text: 'a', matchCase: false, wholeWords: false }))
  expect(findState(found)).toMatchObject({ current: 1, matches: { length: 3 } })
  // In JavaScript's own replace, this replacement would stand for the matched text. Here it must
  // be written out as it is, at all three places.
  expect(shownText({ doc: after(found, replaceAllFound('$&')).doc })).toBe('$& b $&\n$&')
})

test('words that are replaced keep their link and their comment, also while changes are tracked', () => {
  const comments = { stored: [], author: () => CHANGE }
  const start = after(state('the |Landlord| pays', [findPlugin()]), setLink('https://a.example/'), addComment('Who?', comments))
  const found = after(start, find({ text: 'landlord', matchCase: false, wholeWords: false }))
  // Collects the words that carry both marks. Replaced words stay in a tracked document marked as
  // deleted and still linked and commented, so those are left out.
  const marked = ({ doc }: EditorState): string[] => {
    const words: string[] = []
    doc.descendants(({ text, marks }) => {
      const names = marks.map(({ type }) => type.name)
      if (names.includes('link') && names.includes('comment') && !names.includes('deleted')) words.push(text!)
    })
    return words
  }
  for (const replace of [replaceFound('Lessor'), replaceAllFound('Lessor')]) {
    expect(marked(after(found, replace))).toEqual(['Lessor'])
    // Wraps the dispatch, so that the finished transaction is turned into a tracked one on the way
    // out, based on the state before it. The replacement itself does not need to know of the
    // tracking.
    const suggest: Command = (now, dispatch) => replace(now, tr => dispatch!(recorded(tr, now, CHANGE)))
    expect(marked(after(found, suggest))).toEqual(['Lessor'])
  }
})

test('deleted words are neither found nor replaced', () => {
  const start = state('|the [-CLIENT-][+CUSTOMER+] and CL[-AI-]IENT', [findPlugin()])
  const found = after(start, find({ text: 'client', matchCase: false, wholeWords: false }))
  // The deleted CLIENT is no match, whereas CL and IENT are one, as the deleted letters between
  // them do not count as text. Replacing that match takes the deleted letters away with it.
  expect(findState(found).matches).toHaveLength(1)
  expect(shownText({ doc: after(found, replaceAllFound('tenant')).doc })).toBe('the [-CLIENT-][+CUSTOMER+] and tenant')
})

test('a copy has no deleted words, and the numbers of its clauses', () => {
  const numbers = new ListNumbers(shown.numbering)
  const copyOf = (start: EditorState): string => {
    const { slice, markers } = copiedText(start.selection.content(), start, doc => numbers.of(doc))
    // No bracket or pilcrow may be left in the copied content, in other words no deletion,
    // insertion or changed paragraph end, before it is turned into plain text.
    expect(shownText({ doc: start.schema.node('doc', null, slice.content) })).not.toMatch(/\[[+-]|¶/)
    return plainText(slice.content, markers)
  }
  // The deleted end of "b" joins it with "c". The paragraph "gone" vanishes with its end, leaving
  // no blank line, and "d" stays, since its end was inserted and not deleted.
  expect(copyOf(state('a| [-old-][+new+] b¶-\nc\n[-gone-]¶-\nd¶+\n|e'))).toBe(' new bc\nd\n')
  const clauses = after(state('|one\ntwo\nthr|ee'), lists.toggle('legal'))
  expect(copyOf(clauses)).toBe('1.\tone\n2.\ttwo\n3.\tthr')
  const table = after(state('one|'), insertTable(2, 2, 9000))
  // A row is one line with a tab between its cells. Two empty rows give a tab and a line break
  // each, and the empty paragraph below the table adds nothing visible.
  expect(plainText(table.doc.content, new Map())).toBe('one\n\t\n\t\n')
  const merged = withTable(
    [
      ['Client', { rowspan: 2 }],
      ['2026', { colspan: 2 }],
    ],
    [['Jan'], ['Feb']],
    [['Ana'], ['10'], ['20']],
  )
  // Cells that span others leave empty fields, so the columns stay in line: "2026" is followed by
  // an empty field for its second column, and the second row starts with one for the place that
  // "Client" covers.
  expect(plainText(merged.doc.content, new Map())).toBe('Client\t2026\t\n\tJan\tFeb\nAna\t10\t20\nend')
})

test('clauses of a template change their style with their level, and a heading is followed by what the template wants', () => {
  // Builds a style that brings its own numbering, in the form of a map entry. The level in numPr
  // is what ties a style to a level of the list.
  const clause = (styleId: string, ilvl: number, more: Partial<StyleInfo> = {}): [string, StyleInfo] => [
    styleId,
    { styleId, name: styleId, type: 'paragraph', numPr: { numId: '9', ilvl }, ...more },
  ]
  const text: StyleInfo = { styleId: 'Body', name: 'Body', type: 'paragraph' }
  const styles = new Map([clause('One', 0, { headingLevel: 1, next: 'Body' }), clause('Two', 1, { next: 'Body' }), ['Body', text]])
  const own = new Lists({ ...shown, styles })
  const looks = (...commands: Command[]): unknown[] =>
    after(state('Fees|', [listsPlugin(own)]), own.setStyle('One'), ...commands).doc.children.map(({ attrs }) => [
      attrs.styleId,
      attrs.list?.ilvl,
    ])
  // The level decides the style: one level down from One means Two. Back up after a new paragraph
  // gives One again, although Two names Body as its next style, so a clause is followed by a
  // clause. One has a heading level, and there Body comes next, outside the list.
  expect(looks(changeLevel(1))).toEqual([['Two', 1]])
  expect(looks(changeLevel(1), newParagraph, changeLevel(-1))).toEqual([
    ['Two', 1],
    ['One', 0],
  ])
  expect(looks(newParagraph)).toEqual([
    ['One', 0],
    ['Body', undefined],
  ])
})

test('undoing another look of a new list gives it back the one that it was made with', () => {
  // Two copies are needed: Lists writes its new list into "numbering", while "ofFile" stays
  // without it and so plays the file as it was before.
  const ofFile = new Map(shown.numbering)
  const numbering = new Map(ofFile)
  const own = new Lists({ ...shown, numbering })
  const numId = own.make('legal')
  const made = numbering.get(numId)!
  own.renew(new Map([...ofFile, [numId, { ...made, levels: new Map() }]]))
  expect(numbering.get(numId)!.levels.size).toBe(0)
  // The numbering that comes back has no entry for the new list. It must not be lost or keep the
  // emptied levels, but return to the definition that make gave it.
  own.renew(ofFile)
  expect(numbering.get(numId)).toEqual(made)
})

/**
 * A fresh plugin for a test, as it remembers what was copied last. The callbacks are fixed: no
 * markers, changes not tracked, and 9000 for the width of the text.
 */
const clipboard = (): Plugin =>
  clipboardPlugin({
    schema: state('').schema,
    look,
    shown,
    lists,
    markersOf: () => [],
    copyImage: async () => true,
    isRecording: () => false,
    textTwips: () => 9000,
  })

test('paragraphs that are pasted over a whole clause leave the next one alone', () => {
  const plugin = clipboard()
  // The clipboard holds no HTML and no files, so the handler has just the slice to go by.
  const event = { clipboardData: { getData: () => '', files: [] } } as unknown as ClipboardEvent
  const paste =
    (text: string): Command =>
    (now, dispatch) =>
      plugin.props.handlePaste!.call(
        plugin,
        { state: now, dispatch } as unknown as EditorView,
        event,
        new Slice(state(text).doc.content, 1, 1),
      )!
  // The selection ends at the start of "c", so a plain replacement would join the last pasted line
  // with it. "c" must stay a paragraph of its own.
  for (const text of ['x', 'x\ny']) expect(shownText(after(state('a\n|b\n|c'), paste(text)))).toBe(`a\n${text}|\nc`)
})

test('a clause keeps its look, whatever text of other programs is pasted at its start, into it or behind it', () => {
  const plugin = clipboard()
  const pasted = (place: string, html: string, text: string): string[] => {
    const start = after(state(place), lists.toggle('legal'))
    const event = { clipboardData: { getData: () => html, files: [] } } as unknown as ClipboardEvent
    let now = start
    const view = { state: start, dispatch: (tr: Transaction) => (now = start.apply(tr)) } as unknown as EditorView
    const slice = new Slice(state(text).doc.content, 1, 1)
    // A handler that answers false leaves the paste to the editor. The fallback does what
    // ProseMirror does then, so both ways end in the same comparison.
    if (!plugin.props.handlePaste!.call(plugin, view, event, slice)) now = start.apply(start.tr.replaceSelection(slice))
    // The prefix just tells that a paragraph is in a list; it is not the number that it would
    // show.
    return now.doc.children.map(({ textContent, attrs }) => (attrs.list ? '1. ' : '') + textContent)
  }
  const page = '<p>x</p><p>y</p>'
  // Two foreign paragraphs at the start of a clause stand above it as plain text. A page marked as
  // a copy, or no HTML at all, splits the clause instead, and "y" runs into "ab". Inside a clause
  // both halves keep their number; behind it the second paragraph is plain. A single paragraph
  // just goes into the text.
  for (const [place, html, text, expected] of [
    ['|ab', page, 'x\ny', ['x', 'y', '1. ab']],
    ['|ab', '<p data-copy="other">x</p><p>y</p>', 'x\ny', ['1. x', '1. yab']],
    ['|ab', '', 'x\ny', ['1. x', '1. yab']],
    ['a|b', page, 'x\ny', ['1. ax', '1. yb']],
    ['a|b', page, 'x\ny\n', ['1. ax', 'y', '1. b']],
    ['ab|', page, 'x\ny', ['1. abx', 'y']],
    ['|ab', '<p>x</p>', 'x', ['1. xab']],
  ] as const)
    expect(pasted(place, html, text), `${text} at ${place}`).toEqual(expected)
})

/** Pastes what is selected there. */
function copied(source: EditorState, type: 'copy' | 'cut' = 'copy'): Command {
  const plugin = clipboard()
  const { handleDOMEvents, transformCopied, handlePaste } = plugin.props
  const mark = vi.spyOn(crypto, 'randomUUID')
  // Keeps the order of a browser: the event comes first and tells whether it is a copy or a cut,
  // then the selected content is handed over.
  handleDOMEvents![type]!.call(plugin, { state: source } as EditorView, { type } as ClipboardEvent)
  transformCopied!.call(plugin, source.selection.content(), { state: source } as EditorView)
  // The plugin marks what it copies with a random identifier. The spy catches the one it drew, so
  // that the HTML built here is recognised as this plugin's own copy.
  const html = `<p data-copy="${mark.mock.results[0]!.value}">`
  mark.mockRestore()
  const event = { clipboardData: { getData: () => html, files: [] } } as unknown as ClipboardEvent
  // The slice is empty, so what arrives can come only from what the plugin has remembered. The
  // returned command uses the same plugin, and running it twice means pasting twice.
  return (now, dispatch) => handlePaste!.call(plugin, { state: now, dispatch } as unknown as EditorView, event, Slice.empty) === true
}

test('cells that are pasted into the text are a table that looks the same, with a line to go on below it', () => {
  const source = after(state('|'), insertTable(2, 3, 9000))
  const cells: number[] = []
  source.doc.descendants((node, at) => {
    if (node.type.name === 'table_cell') cells.push(at)
  })
  // Of two rows with three cells, the cells 1 and 5 span the last two columns in both rows. The
  // pasted table therefore has two rows and two columns of 3000, a third of 9000 each.
  const selection = CellSelection.create(source.doc, cells[1]!, cells[5])
  const { doc, selection: cursor } = after(state('one|'), copied(source.apply(source.tr.setSelection(selection))))
  const [, table, line] = doc.children
  expect([doc.childCount, table!.childCount, line!.type.name, cursor.$from.parent]).toEqual([3, 2, 'paragraph', line])
  expect(table!.attrs).toMatchObject({ columns: [3000, 3000], model: source.doc.firstChild!.attrs.model })
})

test('rows that are pasted where something is written come above it; they fill empty ones, and single cells take the place of others', () => {
  const table = after(state('|'), insertTable(3, 2, 9000))
  const cells: number[] = []
  table.doc.descendants((node, at) => {
    if (node.type.name === 'table_cell') cells.push(at)
  })
  const texts = ['Fee', '100', 'Costs']
  // Filled from the last cell to the first, because an insertion moves the positions behind it but
  // not those before. The text of an empty cell begins two places after the cell itself.
  const written = table.apply(texts.reduceRight((tr, text, index) => tr.insertText(text, cells[index]! + 2), table.tr))
  const [first] = written.doc.firstChild!.children as [Node]
  const pasteAt = (row: number, pasted: Node): string[] | undefined => {
    // The text of the first cell in the first row is at 4, behind the starts of table, row, cell
    // and paragraph. The sizes of the rows above are added to that.
    const place = written.doc.firstChild!.children.slice(0, row).reduce((at, { nodeSize }) => at + nodeSize, 4)
    const here = written.apply(written.tr.setSelection(TextSelection.create(written.doc, place)))
    const tr = withRows(here, new Slice(Fragment.from(pasted), 0, 0))
    return tr?.doc.firstChild!.children.map(({ children }) => children.map(cell => cell.textContent).join(' '))
  }
  // A whole row pasted at "Costs" is put in above it. For an empty row, or for a piece of a row,
  // withRows gives no transaction, which leaves the paste to be handled in another way.
  expect(pasteAt(1, first)).toEqual(['Fee 100', 'Fee 100', 'Costs ', ' '])
  expect(pasteAt(2, first)).toBeUndefined()
  expect(pasteAt(1, first.copy(Fragment.from(first.firstChild!)))).toBeUndefined()
})

test('a list takes the place of numbers that were typed by hand, and of nothing else', () => {
  // Expected is the level and the text that is left. Numbers go when the lines form a sequence
  // that fits the kind of list; "(i)" is left as text and outside the list. A date, an amount and
  // a lone digit keep their figures, since they would lose meaning with them.
  const rows: [text: string, sort: ListSort, expected: string[]][] = [
    ['|1. Definitions\n1.1 Fee\n2. Term|', 'legal', ['0 Definitions', '1 Fee', '0 Term']],
    [
      '|1. Fee\n1.1 in full\n(a) cash\n(b) card\n(i) any\n2. Term|',
      'legal',
      ['0 Fee', '1 in full', '2 cash', '2 card', 'undefined (i) any', '0 Term'],
    ],
    ['|1) Fee\n2) Term|', 'ordered', ['0 Fee', '0 Term']],
    ['|a) Fee\nb) Term|', 'ordered', ['0 Fee', '0 Term']],
    ['|- Fee\n• Term|', 'bullet', ['0 Fee', '0 Term']],
    ['3. September 2026|', 'ordered', ['0 3. September 2026']],
    ['1.5 million|', 'legal', ['0 1.5 million']],
    ['|(a) Fee\n1|', 'legal', ['0 (a) Fee', '0 1']],
  ]
  for (const [text, sort, expected] of rows) {
    const { doc } = after(state(text), lists.toggle(sort))
    expect(
      doc.children.map(node => `${node.attrs.list?.ilvl} ${node.textContent}`),
      text,
    ).toEqual(expected)
  }
  // The cursor is on one line at a time here. "2." is just the number that the second line gets in
  // the list above it, so the typed one goes.
  const second = after(state('1. Fee|\n2. Term'), lists.toggle('ordered'), goToEnd('end', false), lists.toggle('ordered'))
  expect(second.doc.lastChild!.textContent).toBe('Term')
})

test('a key that joins paragraphs selects the picture between them first, and only the next one deletes it', () => {
  for (const [text, at, key] of [
    ['one\n|two', 5, 'Backspace'],
    ['one|\ntwo', 5, 'Delete'],
  ] as const) {
    const start = state(text)
    // Position 5 lies between the two paragraphs for both texts. The cursor stays beside the
    // picture, behind it for Backspace and before it for Delete.
    const drawn = start.apply(start.tr.insert(at, start.schema.node('picture', { url: 'data:,' })))
    const selected = after(drawn, KEY_BINDINGS[key]!)
    // The first press may change nothing but the selection, so that a picture is not lost by a key
    // that was meant to join text. The second press leaves the document as it was before the
    // picture came.
    expect([selected.doc.eq(drawn.doc), selected.selection instanceof NodeSelection]).toEqual([true, true])
    expect(after(selected, KEY_BINDINGS[key]!).doc.eq(start.doc)).toBe(true)
  }
})

test('the first key between two pages that were parted takes that back, and the next one joins their paragraphs', () => {
  const parted = after(state('one|'), insertPageBreak, ({ tr }, dispatch) => (dispatch!(tr.insertText('two')), true))
  // Puts the cursor at a given place: 6 is the start of "two", and 4 the end of "one".
  const before = (at: number): EditorState => parted.apply(parted.tr.setSelection(TextSelection.create(parted.doc, at)))
  for (const [start, key] of [
    [before(6), 'Backspace'],
    [before(4), 'Delete'],
  ] as const) {
    const joined = after(start, KEY_BINDINGS[key]!)
    // Both paragraphs are still there after the first key, and just the flag for the new page is
    // gone.
    expect(paragraphs(joined)).toEqual([{}, {}])
    expect(shownText(after(joined, KEY_BINDINGS[key]!))).toBe('one|two')
  }
})

test('a key that joins paragraphs leaves the table between them alone, and so does what is written next', () => {
  for (const [at, text, key] of [
    [0, '|two', 'Backspace'],
    [5, 'one|', 'Mod-Delete'],
  ] as const) {
    const start = state(text)
    const table = after(state('|'), insertTable(1, 1, 3000), ({ tr }, dispatch) => (dispatch!(tr.insertText('c')), true)).doc.firstChild!
    const beside = start.apply(start.tr.insert(at, start.schema.nodeFromJSON(table.toJSON())))
    const next = after(beside, KEY_BINDINGS[key]!)
    // The selection has to stay a text cursor. If the key had selected the table, the next letter
    // typed would replace it.
    expect(next.selection.eq(beside.selection)).toBe(true)
    expect(next.doc.eq(beside.doc)).toBe(true)
  }
})

test('a table that comes above a line leaves its words their look, and touches no other table', () => {
  const source = withTable([['Fee'], ['100']])
  // The size of the table is also the position of the paragraph below it, and one more is the
  // start of that paragraph's text.
  const [line] = [source.doc.firstChild!.nodeSize]
  const styled = source.apply(source.tr.setNodeAttribute(line, 'styleId', 'Signature'))
  const above = styled.apply(styled.tr.setSelection(TextSelection.create(styled.doc, line + 1)))
  const cells = source.apply(source.tr.setSelection(CellSelection.create(source.doc, 2)))
  // A table can come in by pasting or by inserting, and both have to keep the same rules at the
  // start of a styled line.
  for (const putIn of [copied(cells), insertTable(1, 1, 9000)]) {
    const { doc } = after(above, putIn)
    expect(
      doc.children.map(({ type, attrs, textContent }) => [type.name, attrs.styleId ?? null, type.name === 'table' || textContent]),
    ).toEqual([
      ['table', null, true],
      ['paragraph', null, ''],
      ['table', null, true],
      ['paragraph', 'Signature', 'end'],
    ])
  }
})

test('whoever pastes a chart or picture goes on writing below it', () => {
  const { schema } = state('')
  const plugin = clipboard()
  const event = { clipboardData: { getData: () => '<figure>', files: [] } } as unknown as ClipboardEvent
  for (const type of ['kept', 'picture']) {
    const slice = new Slice(Fragment.from(schema.node(type)), 0, 0)
    const paste: Command = (now, dispatch) =>
      plugin.props.handlePaste!.call(plugin, { state: now, dispatch } as unknown as EditorView, event, slice) === true
    const written = ['one|', 'one\n|', 'on|e', 'one|\ntwo'].map(place => {
      const pasted = after(state(place), paste)
      // Typing right after the paste shows where the cursor is. In the middle of a word the
      // paragraph is split and the x stands before its rest; with text below, a line of its own is
      // added, unlike when a picture is inserted by command.
      return pasted.apply(pasted.tr.insertText('x')).doc.children.map(node => (node.isTextblock ? node.textContent : node.type.name))
    })
    expect(written).toEqual([
      ['one', type, 'x'],
      ['one', type, 'x'],
      ['on', type, 'xe'],
      ['one', type, 'x', 'two'],
    ])
  }
})

test('a clause that is cut and pasted has its tracked changes still, and a copy of it has none', () => {
  const source = state('a\n|b [-old-][+new+]|\nc')
  for (const [type, pasted] of [
    ['cut', ['b [-old-][+new+]', 'b new']],
    ['copy', ['b new', 'b new']],
  ] as const) {
    const paste = copied(source, type)
    // The same command runs once for an expected text, in order. After a cut the first paste moves
    // the clause with its changes; the second is a copy like any other and has the new word as
    // plain text.
    expect(pasted.map(() => shownText({ doc: after(state('x|'), paste).doc }))).toEqual(pasted.map(text => `x${text}`))
  }
})

test('a clause that is dragged elsewhere has its tracked changes still', () => {
  const source = state('a\n|b [-old-][+new+]|\nc')
  const plugin = clipboard()
  const { transformCopied, transformPasted } = plugin.props
  const dragged = transformCopied!.call(plugin, source.selection.content(), { state: source } as EditorView)
  // The same dragged slice is dropped twice, and just the move flag of the drag differs: moved
  // text keeps its tracked changes, copied text has them resolved.
  const dropped = (move: boolean): string => {
    const { content } = transformPasted!.call(plugin, dragged, { dragging: { move } } as EditorView, false)
    return shownText({ doc: source.schema.node('doc', null, content) })
  }
  expect([dropped(true), dropped(false)]).toEqual(['b [-old-][+new+]', 'b new'])
})

test('a pasted heading stays one on an empty line, and takes the look of a line with text', () => {
  const { schema } = state('')
  const plugin = clipboard()
  const pasted = [
    schema.node('paragraph', { styleId: 'Heading1' }, schema.text('Title')),
    schema.node('paragraph', null, schema.text('text')),
  ]
  const event = { clipboardData: { getData: () => '<h1>', files: [] } } as unknown as ClipboardEvent
  const paste: Command = (now, dispatch) => {
    const slice = new Slice(Fragment.from(pasted), 1, 1)
    // Where the handler declines, the editor's own replacement follows, so the expectations hold
    // for whichever of the two puts the text in.
    if (!plugin.props.handlePaste!.call(plugin, { state: now, dispatch } as unknown as EditorView, event, slice))
      dispatch!(now.tr.replaceSelection(slice))
    return true
  }
  // The empty line gives way to the heading, style included. Behind "one" the title runs into an
  // existing paragraph, which keeps its own look.
  expect(paragraphs(after(state('one\n|\ntwo'), paste))).toEqual([{}, { style: 'Heading1' }, {}, {}])
  expect(shownText(after(state('one\n|\ntwo'), paste))).toBe('one\nTitle\ntext|\ntwo')
  expect(paragraphs(after(state('one|\ntwo'), paste))).toEqual([{}, {}, {}])
})

test('a clause that is selected with its end goes and comes as a whole, and what replaces its words leaves the next one alone', () => {
  const [clause] = after(state('x|'), lists.toggle('legal')).doc.children
  const { list } = clause!.attrs
  const selected = state('one\n|two\n|three')
  const removed = after(selected, deleteSelection)
  expect(shownText(removed)).toBe('one\n|three')
  // The selection reaches to the start of "three". withoutLastEnd draws its end back before the
  // paragraph boundary, so that the typed text replaces the words and "three" does not join them.
  expect(shownText({ doc: withoutLastEnd(selected)!.insertText('2').doc })).toBe('one\n2\nthree')
  expect(after(selected, setParagraphFormat({ align: 'center' })).doc.children.map(({ attrs }) => attrs.format.align)).toEqual([
    undefined,
    'center',
    undefined,
  ])
  // Closed on both sides, the slice is a complete paragraph and cannot melt into the text where it
  // is pasted. It goes above at the start of a line, below at its end, and replaces an empty one.
  const whole = new Slice(Fragment.from(selected.schema.node('paragraph', { list }, selected.schema.text('two'))), 0, 0)
  const pasted = (place: string): unknown[] =>
    pasteParagraphs(state(place), whole)!.doc.children.map(({ textContent, attrs }) => [textContent, attrs.list !== null])
  const both = [
    ['two', true],
    ['a', false],
  ]
  expect(pasted('|a')).toEqual(both)
  expect(pasted('a|')).toEqual(both.toReversed())
  expect(pasted('|\na')).toEqual(both)
})

function threeClicks(start: EditorState, at: number): EditorState {
  // The dispatch stores the new state on the object, so the selection that the handler makes can
  // be read back from it.
  const view = { state: start, dispatch: (tr: Transaction) => void (view.state = view.state.apply(tr)) }
  const { handleTripleClick } = wholeParagraphs().props
  handleTripleClick!.call(wholeParagraphs(), view as unknown as EditorView, at, {} as MouseEvent)
  return view.state
}

test('a clause above the end of a bookmark is deleted as a whole, and the bookmark still ends', () => {
  const text = state('one\ntwo')
  const mark = text.schema.node('kept', { block: { invisibleMarker: true } })
  // The marker is a block of its own between the two paragraphs, at 5. The three clicks in "one"
  // therefore select across it to the next paragraph.
  const selected = threeClicks(text.apply(text.tr.insert(5, mark)), 2)
  const suggest: Command = (now, dispatch) => deleteSelection(now, tr => dispatch!(recorded(tr, now, CHANGE)))
  // The name "shown" is the expected text here and hides the shared document of the same name.
  // With tracking on, the words and the paragraph end stay, marked as deleted; in both cases the
  // marker must survive.
  for (const [command, shown] of [
    [deleteSelection, '|two'],
    [suggest, '[-one-]¶-\n|two'],
  ] as const) {
    const left = after(selected, command)
    expect([shownText(left), left.doc.children.filter(({ type }) => type.name === 'kept')]).toEqual([shown, [mark]])
  }
  expect(shownText(after(selected, ({ tr }, dispatch) => (dispatch!(tr.insertText('1')), true)))).toBe('1|\ntwo')
})

test('the last clause is copied as a whole, too, but not the words of a line or a cell', () => {
  const text = state('|one\ntwo')
  expect([2, 7].map(at => isOfWholeParagraphs(threeClicks(text, at).selection))).toEqual([true, true])
  // There is no next paragraph to reach into, so the selection ends with the last word. It looks
  // like the plain selection of "two" below, which does not count as whole paragraphs, so the
  // selection itself has to carry the difference.
  expect(shownText(threeClicks(text, 7))).toBe('one\n|two|')
  const whole = (marked: string): boolean => isOfWholeParagraphs(state(marked).selection)
  // Selected by hand, whole paragraphs are recognised when several are covered from the first
  // start to the end of the document. A single line, a part of one, or an end before a further
  // paragraph is taken as words.
  expect(['one\n|two|', '|one\ntwo|', '|one\ntw|o', 'o|ne\ntwo|', '|one\ntwo|\nthree'].map(whole)).toEqual([
    false,
    true,
    false,
    false,
    false,
  ])
  const cell = after(state('|'), insertTable(1, 1, 9000), ({ tr }, dispatch) => (dispatch!(tr.insertText('Rent')), true))
  const { selection } = threeClicks(cell, cell.selection.from)
  expect([cell.doc.textBetween(selection.from, selection.to), isOfWholeParagraphs(selection)]).toEqual(['Rent', false])
})

test('links take addresses as people write them', () => {
  const rows: [string, string | undefined][] = [
    ['example.org/a?b', 'https://example.org/a?b'],
    [' ana@example.org ', 'mailto:ana@example.org'],
    ['http://example.org', 'http://example.org'],
    ['javascript:alert(1)', undefined],
    ['two words.org', undefined],
  ]
  // An address without a scheme gets https, one with an at sign becomes a mail address, and spaces
  // around it are cut off. Script addresses and text with spaces inside give undefined, so no link
  // is made.
  for (const [text, expected] of rows) expect(addressOf(text), text).toBe(expected)
  const linked = after(state('see |here| now'), setLink('https://a.example'))
  expect(formats(linked)).toEqual([['see '], ['here', { href: 'https://a.example' }], [' now']])
  expect(formats(after(linked, setLink(undefined)))).toEqual([['see here now']])

  const blue = after(
    state('see |here|', [textBehindLinks()]),
    setTextFormat({ color: '0563C1', underline: true, bold: true }),
    setLink('https://a.example'),
  )
  const typed = after(
    blue,
    ({ tr, doc }, dispatch) => (dispatch!(tr.setSelection(Selection.atEnd(doc))), true),
    ({ tr }, dispatch) => (dispatch!(tr.insertText(' now')), true),
  )
  // Text typed behind a link loses the link and also the colour and the underline that make it
  // look like one. Bold has nothing to do with the link and goes on.
  expect(formats(typed).at(-1)).toEqual([' now', { bold: true }])
})

test('comments are answered and go with their answers', () => {
  const comments = { stored: shown.comments, author: () => ({ author: 'Ana' }) }
  const add = (text: string): Command => addComment(text, comments)
  // The cursor stands within "one" for the first comment and, at position 6, within "two" for the
  // second. With nothing selected a comment lies on the word around the cursor.
  const answered = after(state('on|e two'), add('why?'), selectSecond, add('more'), answerComment('0', 'because', comments))
  const [first] = entriesOf(answered.doc, []) as CommentEntry[]
  expect([first!.comment, ...first!.answers].map(({ text }) => text)).toEqual(['why?', 'because'])
  // The answer goes with the comment it belongs to, and the comment on the other word stays.
  const left = after(answered, deleteComment('0', comments))
  expect(commentsOf(left.doc, []).map(({ text }) => text)).toEqual(['more'])
  // A copy of the text is not commented; text that was cut out is.
  const slice = answered.doc.slice(1, 4)
  // The document passed in decides: while it still holds the comment, the slice is a copy and
  // loses it; where it is no longer there, the slice was cut out and brings it along.
  const commented = (doc: EditorState['doc']): boolean => withoutComments(slice, doc).content.firstChild!.marks.length > 0
  expect([commented(answered.doc), commented(state('').doc)]).toEqual([false, true])
})

test('a comment on a picture lies on the words beside it, and one on cells on all of them', () => {
  const comments = { stored: [], author: () => ({ author: 'Ana' }) }
  const commented = (start: EditorState): string[] => {
    const words: string[] = []
    after(start, addComment('why?', comments)).doc.descendants(node => {
      if (commentIdsOf(node).length > 0) words.push(node.text!)
    })
    return words
  }
  const text = state('Before|\nCaption')
  const place = text.doc.child(0).nodeSize
  const withPicture = text.apply(text.tr.insert(place, text.schema.node('picture', { url: 'data:,' })))
  // The picture itself holds no text for a comment to lie on, so it goes to the paragraph right
  // below.
  expect(commented(withPicture.apply(withPicture.tr.setSelection(NodeSelection.create(withPicture.doc, place))))).toEqual(['Caption'])

  const table = after(text, insertTable(1, 2, 9000))
  const cells: number[] = []
  table.doc.descendants((node, at) => {
    if (node.type.name === 'table_cell') cells.push(at)
  })
  // The second cell is filled first, so that the position of the first still holds. Afterwards the
  // second cell has moved by the three letters of "one", hence the 3 added to its position in the
  // selection.
  const filled = table.apply(table.tr.insertText('two', cells[1]! + 2).insertText('one', cells[0]! + 2))
  expect(commented(filled.apply(filled.tr.setSelection(CellSelection.create(filled.doc, cells[0]!, cells[1]! + 3))))).toEqual([
    'one',
    'two',
  ])
})

test('who writes on after a comment does not write over the words that it is on', () => {
  const comments = { stored: shown.comments, author: () => ({ author: 'Ana' }) }
  // Typing replaces whatever is selected. Adding the comment must therefore leave a cursor behind
  // the commented words.
  const write: Command = ({ tr }, dispatch) => (dispatch!(tr.insertText('!')), true)
  const written = (text: string): string => {
    const { doc } = after(state(text), addComment('why?', comments), write)
    return doc.textBetween(0, doc.content.size, '/')
  }
  // Three clicks on a paragraph end at the start of the next one.
  expect(['|one| two\nthree', '|one two\n|three'].map(written)).toEqual(['one! two/three', 'one two!/three'])
})

test('initials are those of the person, whatever stands behind the name', () => {
  const names = ['Ines Calder', 'Ines Calder (Hale LLP)', 'tom [guest]', 'Hale & Partners', '(Hale)', '']
  // What stands in brackets and signs without letters do not count, letters keep their case, and a
  // name with nothing left gives an empty text and no error.
  expect(names.map(initialsOf)).toEqual(['IC', 'IC', 't', 'HP', '', ''])
})

test('a link leads to a website, and says so when it leads elsewhere', () => {
  const [open, say] = [vi.fn(), vi.fn(() => '')]
  vi.stubGlobal('open', open)
  const plugin = navigation(address => openLink(address, say))
  for (const address of ['https://a.example/', 'file:///C:/prices.xlsx', 'mailto:a@b.example']) {
    const linked = after(state('see |here| now'), setLink(address))
    const view = { state: linked } as EditorView
    // Position 6 lies within "here", which starts at 5, and the Ctrl key is held as for opening a
    // link.
    plugin.props.handleClickOn!.call(plugin, view, 6, linked.doc, 0, { ctrlKey: true } as MouseEvent, true)
  }
  // One call for three clicks: the web address is opened in a new tab that gets no access to this
  // window, while the file and the mail address end in a message with their address.
  expect(open.mock.calls).toEqual([['https://a.example/', '_blank', 'noopener']])
  expect(say.mock.calls).toEqual(['file:///C:/prices.xlsx', 'mailto:a@b.example'].map(address => ['linkNotOpened', { address }]))
  // The replaced global "open" would otherwise stay in place for whatever runs after this test.
  vi.unstubAllGlobals()
})
