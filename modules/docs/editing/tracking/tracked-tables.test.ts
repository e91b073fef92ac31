// Rows and columns that come and go while changes are tracked.

import type { Node } from 'prosemirror-model'
import { Selection, TextSelection, type Command, type EditorState } from 'prosemirror-state'
import {
  CellSelection,
  TableMap,
  __insertCells as insertCells,
  mergeCells,
  selectedRect,
  splitCell,
  tableEditing,
} from 'prosemirror-tables'
import { expect, test } from 'vitest'
import { CHANGE, after, shownText, testDocument } from '../../../../test/fakes/docs-document'
import { openFile } from '../../../../test/fakes/docs-file'
import { docxBytes } from '../../../../test/fakes/docx'
import { numbersFrom } from '../../../../test/fakes/random-numbers'
import { decided, entriesOf, type ChangeEntry } from '../review/entries'
import { addRow, addTableColumn, deleteTableColumn, deleteTableRow } from '../tables'
import { settleChanges } from './settle-changes'
import { recorded, reshaping } from './tracked-changes'

const { schema, state } = await testDocument()

/**
 * ProseMirror allows no empty text node, so an empty string gives a paragraph without content.
 */
const cell = (text: string, attrs = {}): Node =>
  schema.node('table_cell', attrs, [schema.node('paragraph', null, text ? [schema.text(text)] : [])])
const row = (...cells: Node[]): Node => schema.node('table_row', null, cells)

/**
 * The table goes in right behind the first paragraph, so it is child 1 of the document, which is
 * where the helpers below look for it.
 */
function withTable(...rows: Node[]): EditorState {
  const start = state('Prices\nSigned', [tableEditing()])
  return start.apply(start.tr.insert(start.doc.firstChild!.nodeSize, schema.node('table', { columns: [3000, 2001, 999] }, rows)))
}

const PLAIN = withTable(
  row(cell('Item'), cell('Form'), cell('Sum')),
  row(cell('Steel'), cell('plate'), cell('12')),
  row(cell('Wood'), cell('oak'), cell('7')),
)
/** One cell lies over two columns, another over two rows. */
const MERGED = withTable(
  row(cell('Title', { colspan: 2 }), cell('Sum')),
  row(cell('Steel', { rowspan: 2 }), cell('plate'), cell('12')),
  row(cell('pipe'), cell('15')),
  row(cell('Wood'), cell('oak'), cell('7')),
)

/**
 * The command runs as usual, but its transaction passes through `recorded` before it is
 * dispatched. `now` must be the state that the command started from, and a dispatch must be given.
 */
const tracked =
  (command: Command): Command =>
  (now, dispatch, view) =>
    command(now, tr => dispatch!(recorded(tr, now, CHANGE)), view)

const type: Command = ({ tr }, dispatch) => {
  dispatch!(tr.insertText('new'))
  return true
}

/**
 * The four cells start at the top left of the selected one. `insertCells` takes each row as a
 * fragment of cells, hence the `content`, and lets the table grow where they don't fit.
 */
const paste: Command = (now, dispatch) => {
  const rect = selectedRect(now)
  const rows = [row(cell('p'), cell('q')), row(cell('r'), cell('s'))].map(({ content }) => content)
  insertCells(now, dispatch!, rect.tableStart, rect, { width: 2, height: 2, rows })
  return true
}

const EDITS: [name: string, command: Command][] = [
  ['type', type],
  ['row above', addRow('before')],
  ['row below', addRow('after')],
  ['column before', addTableColumn('before')],
  ['column after', addTableColumn('after')],
  ['delete row', deleteTableRow],
  ['delete column', deleteTableColumn],
]

// Two states go through the same edits: `now` with tracking, `plain` without. Both start from the
// same table, odd seeds with the plain one and even seeds with the merged one. The seed fixes the
// edits and places, so a failure can be repeated.
test('after any edits of a table, rejecting all gives the old one, and accepting all the one that was edited without tracking', () => {
  for (let seed = 1; seed <= 100; seed++) {
    const random = numbersFrom(seed)
    const start = seed % 2 > 0 ? PLAIN : MERGED
    let [now, plain] = [start, start]
    const script: string[] = []
    for (let count = 0; count < 8; count++) {
      const [name, command] = EDITS[random(EDITS.length)]!
      const places = livePlaces(now.doc)
      const place = places[random(places.length)]!
      now = now.apply(now.tr.setSelection(TextSelection.create(now.doc, place)))
      // Deleted cells still stand in `now` but are gone from `plain`, so the same cell has
      // different places in the two. Mapping through the accepted changes carries the place from
      // one to the other.
      const { mapping } = settlement(now, true)
      plain = plain.apply(plain.tr.setSelection(Selection.near(plain.doc.resolve(mapping.map(place)))))
      const next = after(now, tracked(command))
      // Only without tracking the last column, or row, cannot go.
      if (settlement(next, true).doc.child(1).type.name !== 'table') continue
      // Both states move on together. An edit that was skipped above changes neither, so they stay
      // comparable.
      now = next
      plain = after(plain, command)
      // Serves as the message of a failed expectation: each edit so far with its place and the
      // text it left.
      script.push(`${seed}: ${name} at ${place} ${shownText({ doc: plain.doc }).replaceAll('\n', '/')}`)
      const accepted = settlement(now, true).doc
      // `problems` is null only when the rows fit together, without overlapping or missing cells.
      expect(TableMap.get(accepted.child(1)).problems, script.join('\n')).toBeNull()
      // Whether a new column lies in a merged cell or beside it may depend on one that is deleted, but still there.
      if (start === PLAIN) expect(cellsOf(accepted), script.join('\n')).toEqual(cellsOf(plain.doc))
    }
    // Compared as full JSON, so a leftover record in an attribute or a mark would fail here as
    // well as a wrong text.
    expect(settlement(now, false).doc.content.toJSON(), script.join('\n')).toEqual(start.doc.content.toJSON())
  }
})

test('the look that a new row takes from its neighbour is no change of its own', () => {
  const centred = schema.node('table_cell', null, [schema.node('paragraph', { format: { align: 'center' } }, [schema.text('Sum')])])
  const { doc } = after(selected(withTable(row(centred)), 'Sum'), tracked(addRow('after')))
  const added = doc.child(1).lastChild!.firstChild!.firstChild!
  expect(added.attrs).toMatchObject({ format: { align: 'center' }, formatChange: null })
})

test('pasted cells replace the text of others, and those beyond the edge are new', () => {
  // From "Steel" the two by two cells fit into the table. From "7", the last cell, only "p" has a
  // place: "q", "r" and "s" need a new column and a new row.
  for (const text of ['Steel', '7']) {
    const start = selected(PLAIN, text)
    const pasted = after(start, tracked(paste))
    expect(settlement(pasted, false).doc.content.toJSON()).toEqual(start.doc.content.toJSON())
    expect(cellsOf(settlement(pasted, true).doc)).toEqual(cellsOf(after(start, paste).doc))
  }
})

test('cells are merged and split at once', () => {
  const places: number[] = []
  PLAIN.doc.descendants((node, at) => {
    if (node.type.name === 'table_cell') places.push(at)
  })
  // Cells are counted row by row, so 0 is "Item" and 4 is "plate": the selection covers the first
  // two columns of the first two rows.
  const start = PLAIN.apply(PLAIN.tr.setSelection(CellSelection.create(PLAIN.doc, places[0]!, places[4])))
  const merged = after(start, tracked(reshaping(mergeCells)))
  // The same JSON as without tracking means that merging leaves no record of a change.
  expect(merged.doc.toJSON()).toEqual(after(start, mergeCells).doc.toJSON())
  expect(cellsOf(after(merged, tracked(reshaping(splitCell))).doc)).toEqual(cellsOf(after(merged, splitCell).doc))
})

test('a column is one change, also after the file was saved and opened again, and goes or stays by itself', async () => {
  const cellXml = (text: string, properties = ''): string =>
    `<w:tc><w:tcPr><w:tcW w:w="2000" w:type="dxa"/>${properties}</w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`
  const table = (...rows: string[]): string =>
    `<w:tbl><w:tblGrid>${'<w:gridCol w:w="2000"/>'.repeat(3)}</w:tblGrid>${rows.map(cells => `<w:tr>${cells}</w:tr>`).join('')}</w:tbl><w:p/>`
  // The first cell lies over both rows. The file still has a cell element in each row for it: one
  // that starts the merge and one that continues it.
  const merged = ['<w:vMerge w:val="restart"/>', '<w:vMerge/>']
  const body = table(...merged.map((merge, index) => cellXml(index ? '' : 'a', merge) + cellXml(`b${index}`) + cellXml(`c${index}`)))
  const opened = await openFile(await docxBytes(body))
  const at =
    (text: string, command: Command): Command =>
    (now, dispatch) =>
      command(selected(now, text), dispatch)
  // `selected` puts the cursor before the text it finds, so typing at "c1" gives "newc1".
  opened.run(at('a', tracked(deleteTableColumn)), at('c0', tracked(addTableColumn('after'))), at('c1', tracked(type)))
  const saved = await opened.reopened()
  const records = (xml: string): string[] => Array.from(xml.matchAll(/<w:(cellIns|cellDel|ins|del) [^>]*Ana/g), ([, name]) => name!)
  // One pair for each row: the deleted cell over two rows is marked in both of its elements,
  // though the document has it once.
  expect(records(saved.xml).filter(name => name.startsWith('cell'))).toEqual(['cellDel', 'cellIns', 'cellDel', 'cellIns'])
  const changes = entriesOf(saved.state.doc, [])
  expect(changes.map(entry => 'change' in entry && [entry.change.kind, entry.change.deleted.trim(), entry.change.added.trim()])).toEqual([
    ['deleted', 'a', ''],
    ['added', '', ''],
    ['added', '', 'new'],
  ])
  // Each call opens the saved file afresh, so accepting in one doesn't affect rejecting in the
  // other. The first entry is decided twice: once the deleted column is settled, the inserted one
  // comes first. The typed text stays undecided, hence the "ins" that remains.
  const bothColumns = async (isAccepted: boolean): Promise<unknown> => {
    const file = await opened.reopened()
    const decide: Command = (now, dispatch) => {
      dispatch!(decided(now, entriesOf(now.doc, [])[0] as ChangeEntry, isAccepted)!)
      return true
    }
    file.run(decide, decide)
    const { state: now, xml } = await file.reopened()
    return [now.doc.firstChild!.children.map(({ children }) => children.map(({ textContent }) => textContent)), records(xml)]
  }
  expect(await bothColumns(true)).toEqual([
    [
      ['b0', 'c0', ''],
      ['b1', 'newc1', ''],
    ],
    ['ins'],
  ])
  // "a" is back over both rows, so the second row has only two cells of its own.
  expect(await bothColumns(false)).toEqual([
    [
      ['a', 'b0', 'c0'],
      ['b1', 'newc1'],
    ],
    ['ins'],
  ])
})

test('a column that one person inserted and another deleted leaves nothing behind, whatever is decided', async () => {
  const cells = (...texts: string[]): string => texts.map(text => `<w:tc><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`).join('')
  const bytes = await docxBytes(`<w:tbl><w:tblGrid/><w:tr>${cells('a', 'b')}</w:tr><w:tr>${cells('c', 'd')}</w:tr></w:tbl><w:p/>`)
  const by =
    (author: string, text: string, command: Command): Command =>
    (now, dispatch) => {
      // The selection is set first, and this state is both what the command runs on and what its
      // changes are recorded against.
      const start = selected(now, text)
      return command(start, tr => dispatch!(recorded(tr, start, { author })))
    }
  let file = await openFile(bytes)
  // The new cell is empty and can't be found by its text. From "a", `after(-1)` is the end of its
  // cell, and two more steps lead into the next cell and its paragraph.
  file.run(
    by('Ana', 'a', addTableColumn('after')),
    by('Ana', 'a', ({ tr, selection }, dispatch) => (dispatch!(tr.insertText('new', selection.$from.after(-1) + 2)), true)),
  )
  file = await file.reopened()
  file.run(by('Bruno', 'new', deleteTableColumn))
  const shown = async (...commands: Command[]): Promise<unknown> => {
    // Here `decided` is an opened file and hides the imported function of that name. The file is
    // saved and opened twice before anything is settled, so the records of both authors must
    // survive that.
    const decided = await (await file.reopened()).reopened()
    decided.run(...commands)
    const { state: now, xml } = await decided.reopened()
    return [now.doc.firstChild!.children.map(({ children }) => children.map(({ textContent }) => textContent)), /Ana|Bruno/.test(xml)]
  }
  const old = [
    ['a', 'b'],
    ['c', 'd'],
  ]
  // Accepting carries out the deletion, and rejecting takes back the insertion, so the column goes
  // either way.
  for (const isAccepted of [true, false]) expect(await shown(settleChanges(isAccepted, true))).toEqual([old, false])
})

/**
 * The text must be that of a whole text node. Of several that match, the last one counts.
 */
function selected(now: EditorState, text: string): EditorState {
  let place = 0
  now.doc.descendants((node, at) => {
    if (node.text === text) place = at
  })
  return now.apply(now.tr.setSelection(TextSelection.create(now.doc, place)))
}

/**
 * Gives the transaction rather than a state, as callers need its mapping as well as its document.
 * When nothing is dispatched, it is one without steps.
 */
function settlement(now: EditorState, isAccepted: boolean) {
  let tr = now.tr
  settleChanges(isAccepted, true)(now, given => (tr = given))
  return tr
}

/** Where one may write in cells that are not deleted. */
function livePlaces(doc: Node): number[] {
  const places: number[] = []
  doc.child(1).descendants((node, at) => {
    // `at` counts from inside the table: one step more enters the table and another the paragraph.
    // Behind "Prices", of size 8, the first paragraph is at 2, which gives 12, the start of
    // "Item".
    if (node.isTextblock) places.push(doc.firstChild!.nodeSize + at + 2)
    // Returning false keeps the walk out of deleted rows and cells.
    return node.attrs.change?.kind !== 'del'
  })
  return places
}

/**
 * Only spans and text are compared, so formats and records of changes make no difference here.
 */
function cellsOf(doc: Node): unknown {
  const table = doc.child(1)
  return table.children.map(({ children }) => children.map(({ attrs, textContent }) => [attrs.colspan, attrs.rowspan, textContent]))
}
