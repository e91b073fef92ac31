// Tracked changes in files that others have written, and that several people change in turns.

import { deleteSelection } from 'prosemirror-commands'
import { history, redo, undo } from 'prosemirror-history'
import { Fragment, Slice, type Node } from 'prosemirror-model'
import { Selection, TextSelection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import { CellSelection, tableEditing } from 'prosemirror-tables'
import { expect, test } from 'vitest'
import { compareDocx, type CommentRecord } from '../../../../main/docx'
import { after } from '../../../../test/fakes/docs-document'
import { openFile, type OpenedFile } from '../../../../test/fakes/docs-file'
import { docxBytes } from '../../../../test/fakes/docx'
import { numbersFrom } from '../../../../test/fakes/random-numbers'
import { Sections } from '../../layout/sections'
import { bodyOf } from '../../model/stories'
import { changesOf, countChanges } from '../review/changes'
import { decided, entriesOf, type ChangeEntry } from '../review/entries'
import { eraseBackward, insertPageBreak, joinOverMarks, newParagraph } from '../input/keys'
import { withMovedComments, withoutComments } from '../comments'
import { changeIndent, setStyle } from '../paragraph-format'
import { insertPicture } from '../pictures'
import { insertSectionBreak, sectionEnds } from '../sections'
import { addRow, deleteTableRow, eraseCells, insertTable } from '../tables'
import { settleChanges } from './settle-changes'
import { recorded } from './tracked-changes'

/**
 * The turns in which the file is edited. Ana comes back after Bruno, so her second turn works
 * among her own earlier changes as well as his.
 */
const PEOPLE = ['Ana', 'Bruno', 'Ana']

const paragraph = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
const row = (...cells: string[]): string => `<w:tr>${cells.map(text => `<w:tc><w:tcPr/>${text}</w:tc>`).join('')}</w:tr>`
/**
 * Two paragraphs, a table of three rows and two columns, and two more paragraphs. With text on
 * both sides of the table a selection can begin outside it and end inside, and the first cell
 * holds two paragraphs, so a selection can also cross paragraphs within one cell.
 */
const BODY = [
  paragraph('The lessee pays.') + paragraph('Each month'),
  '<w:tbl><w:tblGrid><w:gridCol w:w="4000"/><w:gridCol w:w="4000"/></w:tblGrid>',
  row(paragraph('Rent') + paragraph('net'), paragraph('900')),
  row(paragraph('Water'), paragraph('40')),
  row(paragraph('Power'), paragraph('70')),
  `</w:tbl>${paragraph('the rent is due')}${paragraph('in advance.')}`,
].join('')

/**
 * Replaces whatever is selected, so with a range it deletes and inserts in one step. It still
 * answers when no dispatch is given, because some tests first ask a command whether it applies.
 */
const type: Command = ({ tr }, dispatch) => {
  dispatch?.(tr.insertText('new'))
  return true
}
/**
 * The order counts: one test below draws only from the first three, which work on text and its
 * paragraphs, and leaves the row commands out.
 */
const EDITS: Command[] = [type, deleteSelection, newParagraph, addRow('before'), addRow('after'), deleteTableRow]

/**
 * Sets the selection in a step of its own, so the command that runs next finds it in its state. It
 * needs a dispatch and cannot be used as a mere question.
 */
const select =
  (selection: Selection): Command =>
  ({ tr }, dispatch) => {
    dispatch!(tr.setSelection(selection))
    return true
  }
/**
 * Runs the command on the untouched state but catches its transaction, which goes through
 * `recorded` before it is dispatched. The result is true even if the command did nothing, so
 * whoever must know whether it applies has to ask the bare command.
 */
const tracked =
  (command: Command, author: string): Command =>
  (now, dispatch, view) => {
    command(now, tr => dispatch!(recorded(tr, now, { author })), view)
    return true
  }

test('rejecting all gives the file that nobody had changed, and accepting all the one that both have written', async () => {
  const bytes = await docxBytes(BODY)
  // Each seed gives its own sequence of edits, and the seed is in the message of every
  // expectation, so a failing sequence can be run again alone.
  for (let seed = 1; seed <= 30; seed++) {
    const random = numbersFrom(seed)
    let file = await openFile(bytes, [tableEditing()])
    // The same start, edited without tracking. It takes every edit that the file takes and is what
    // accepting all must lead to, while `original` is what rejecting all must lead to.
    let plain = file.state
    const original = outline(plain.doc)
    for (const author of PEOPLE) {
      for (let count = 0; count < 4; count++) {
        const command = EDITS[random(EDITS.length)]!
        const { at, node } = anyOf(textblocks(file.state.doc), random)
        // One more than the size is drawn from, so the end of the text can be hit too: in a first
        // paragraph of 16 letters the places run from 1 to 17.
        const start = at + 1 + random(node.content.size + 1)
        // About half of the selections are a mere cursor. Otherwise the other end is drawn in the
        // same paragraph and may lie before the start, so selections that run backwards occur as
        // well.
        const selection = TextSelection.create(file.state.doc, start, random(2) > 0 ? start : at + 1 + random(node.content.size + 1))
        // The tracked document still holds deleted text, so its positions do not fit the plain
        // one. The mapping of a settlement that accepts all leads from one to the other.
        const { mapping } = settlement(file.state, true)
        // A mapped place can land where no cursor can stand, for example between two blocks once
        // its paragraph is gone. The nearest valid selection is taken instead.
        const [anchor, head] = [selection.anchor, selection.head].map(place => Selection.near(plain.doc.resolve(mapping.map(place))).head)
        file.run(select(selection))
        const twin = after(plain, select(TextSelection.create(plain.doc, anchor!, head)))
        const next = after(twin, command)
        // The command has been tried on the plain twin and is now tried on the file, and neither
        // result is kept yet. If it changes only one of the two, the edit is dropped for both, or
        // they would drift apart.
        const before = file.state.doc
        // What is deleted already cannot be deleted again.
        if (next.doc.eq(twin.doc) !== after(file.state, tracked(command, author)).doc.eq(before)) continue
        file.run(tracked(command, author))
        plain = next
      }
      // Saved and opened after each turn, so the next person works on changes that were read from
      // a file and not on those still in memory. The plain state is never saved and simply goes
      // on.
      file = await file.reopened()
      expect(outline(settlement(file.state, true).doc), `${seed} ${author}`).toEqual(outline(plain.doc))
      expect(outline(settlement(file.state, false).doc), `${seed} ${author}`).toEqual(original)
      // Deciding one change after another has to end where deciding all at once does, in both
      // directions.
      expect(outline(oneByOne(file.state, true)), `${seed} ${author}`).toEqual(outline(plain.doc))
      expect(outline(oneByOne(file.state, false)), `${seed} ${author}`).toEqual(original)
    }
  }
})

test('changes that wait in a file give the same styles, lists, formats and tables as those decided at once', async () => {
  // Without text the paragraph gets no run at all, which makes a truly empty line.
  const line = (style: string, text: string, properties = ''): string =>
    `<w:p><w:pPr><w:pStyle w:val="${style}"/>${properties}</w:pPr>${text && `<w:r><w:t>${text}</w:t></w:r>`}</w:p>`
  const item = '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>'
  // Each line has a style of its own, and two have a list or an alignment besides, so a paragraph
  // that takes over its neighbour's properties shows up. The second is empty: the first takes
  // positions 0 to 18, so the cursor in the empty one stands at 19.
  const lines = [
    line('A', 'The lessee pays.'),
    line('B', ''),
    line('C', 'Each month', item),
    line('D', 'the rent', '<w:jc w:val="right"/>'),
  ]
  const bytes = await docxBytes(lines.join(''))
  // More than `outline` tells: style, list and format of each block in the body are compared as
  // well, but nothing of what is inside a table except its text.
  const looks = (doc: Node): unknown[] =>
    bodyOf(doc).children.map(({ type: { name }, textContent, attrs: { styleId, list, format } }) => [
      name,
      textContent,
      styleId,
      list,
      format,
    ])
  const url = `data:image/png;base64,${btoa('\x89PNG\r\n\x1a\n')}`
  const picture: Command = (now, dispatch) => insertPicture({ url, width: 10, height: 10 })(now, dispatch)
  // The slice is open by one level at both ends, so x runs into the text before the cursor and y
  // into the text behind it, while the picture stands between them as a block.
  const paste: Command = ({ schema, tr }, dispatch) => {
    const [x, y] = ['x', 'y'].map(text => schema.node('paragraph', { styleId: 'Quote' }, schema.text(text)))
    const blocks = [x!, schema.node('picture', { url, widthPx: 10, heightPx: 10 }), y!]
    dispatch?.(tr.replaceSelection(new Slice(Fragment.from(blocks), 1, 1)))
    return true
  }
  const table = insertTable(1, 1, 3000)
  const edits = [type, deleteSelection, newParagraph, insertPageBreak, changeIndent(1), setStyle('Quote'), table, picture, paste]
  // Settles the edited state and its reopened copy alike and compares them. Neither is altered,
  // since `settlement` only computes a transaction, so both outcomes start from the same changes.
  // A rejection must also equal a freshly opened file.
  const proves = async (file: OpenedFile, script: string): Promise<void> => {
    const reopened = await file.reopened()
    for (const isAccepted of [true, false]) {
      const now = looks(settlement(file.state, isAccepted).doc)
      if (!isAccepted) expect(now, script).toEqual(looks((await openFile(bytes)).state.doc))
      expect(looks(settlement(reopened.state, isAccepted).doc), script).toEqual(now)
    }
  }
  const at =
    (from: number, to = from): Command =>
    ({ doc, tr }, dispatch) => {
      // `between` moves ends that do not lie in text to places that do. The random numbers below
      // can point between two paragraphs, where `create` would not give a valid text selection.
      dispatch!(tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(to))))
      return true
    }

  // From before "pays." in the first line to before the last letter of "Each month": 12 is behind
  // the 11 characters of "The lessee ", and 30 is behind nine of the ten in the third line, which
  // begins at 21. The empty line lies wholly within.
  const erased = [at(12, 30), tracked(deleteSelection, 'Ana')]
  // Sequences that are spelled out rather than left to chance. All write at 19, in the empty line.
  // A tracked deletion leaves its text in place, so that position still holds after `erased`.
  const onEmptyLine: [name: string, commands: Command[]][] = [
    [
      'a new line where one was indented and then deleted',
      [at(15, 35), tracked(changeIndent(1), 'Ana'), ...erased, at(19), tracked(newParagraph, 'Ana')],
    ],
    ['a picture between pasted clauses', [at(19), tracked(paste, 'Ana')]],
    ['clauses that are pasted where a line was deleted', [...erased, at(19), tracked(paste, 'Ana')]],
  ]
  for (const [name, commands] of onEmptyLine) {
    const file = await openFile(bytes)
    file.run(...commands)
    await proves(file, name)
  }
  for (let seed = 1; seed <= 60; seed++) {
    const random = numbersFrom(seed)
    const edited = await openFile(bytes, [tableEditing()])
    const script: string[] = []
    for (let count = 0; count < 5; count++) {
      const command = anyOf(edits, random)
      // Positions are drawn from the whole body and not from one paragraph, so selections here
      // often span several blocks.
      const { size } = bodyOf(edited.state.doc).content
      const [from, to] = [random(size + 1), random(size + 1)]
      edited.run(at(from, random(2) > 0 ? to : from))
      // Written down after the selection was set, so the message names the places really used and
      // not the drawn numbers that they came from.
      script.push(`${edits.indexOf(command)} at ${edited.state.selection.from}-${edited.state.selection.to}`)
      // The bare command is asked without a dispatch first, because the tracked one claims success
      // in any case.
      if (command(edited.state)) edited.run(tracked(command, 'Ana'))
    }
    await proves(edited, `${seed}: ${script.join(', ')}`)
  }
})

test('what is selected from a cell to another, or to text around the table, can be brought back', async () => {
  const bytes = await docxBytes(BODY)
  for (let seed = 1; seed <= 60; seed++) {
    const random = numbersFrom(seed)
    const file = await openFile(bytes, [tableEditing()])
    const original = outline(file.state.doc)
    for (const author of PEOPLE) {
      const { doc } = file.state
      // The two ends are drawn independently. They may fall into the same paragraph, into two
      // cells, or one into the table and one into the text around it, in either order.
      const [one, other] = [0, 1].map(() => anyOf(textblocks(doc), random))
      const cells = placesOf(doc, ({ type: { name } }) => name === 'table_cell')
      // About one time in three whole cells are selected and emptied, if there are still cells
      // outside deleted rows. Otherwise the text selection gets one of the first three edits,
      // which leave the rows to the selection.
      if (cells.length === 0 || random(3) > 0)
        file.run(select(TextSelection.create(doc, one!.at + 1, other!.at + 1)), tracked(EDITS[random(3)]!, author))
      else file.run(select(CellSelection.create(doc, anyOf(cells, random).at, anyOf(cells, random).at)), tracked(eraseCells, author))
      // Throws if the document no longer fits the schema, so a broken table is noticed at the edit
      // that broke it and not only at the comparison.
      file.state.doc.check()
      expect(outline(settlement(file.state, false).doc), `${seed} ${author}`).toEqual(original)
    }
  }
})

test('edits are undone, whether or not they and their decisions were tracked', async () => {
  const bytes = await docxBytes(BODY)
  for (let seed = 1; seed <= 40; seed++) {
    const random = numbersFrom(seed)
    // With a delay of 0 later edits are not gathered into an undo step merely because they follow
    // quickly, so undo has many small steps to go through.
    const file = await openFile(bytes, [tableEditing(), history({ newGroupDelay: 0 }), sectionEnds()])
    const original = file.state.doc
    // Decisions are drawn like other edits and may themselves be tracked. The last one has the
    // second argument with which the other tests settle a whole file.
    const decisions = [settleChanges(true), settleChanges(false), settleChanges(true, true)]
    // Made anew for each file, since the section break needs the `shown` of this very editor. Undo
    // and redo are in the list too, so new edits also follow on half-undone ones.
    const edits = [...EDITS, ...decisions, insertPageBreak, insertSectionBreak(new Sections(file.editor.shown)), undo, redo]
    for (let count = 0; count < 12; count++) {
      const command = anyOf(edits, random)
      const [from, to] = [0, 1].map(() => anyOf(textblocks(file.state.doc), random).at + 1)
      file.run(select(TextSelection.create(file.state.doc, from!, random(2) > 0 ? to : from)))
      // Undo and redo are never tracked: recording them would turn a step back into a change of
      // its own. The number is drawn before the command is looked at, so the sequence of a seed
      // does not depend on which command it is.
      const isTracked = random(2) > 0 && command !== undo && command !== redo
      if (command(file.state)) file.run(isTracked ? tracked(command, 'Ana') : command)
      file.state.doc.check()
    }
    // Without a dispatch `undo` only tells whether anything is left to undo, which ends the loop.
    while (undo(file.state)) file.run(undo)
    // The whole JSON is compared and not just the outline, so a leftover mark or attribute would
    // fail here even where the text is right.
    expect(file.state.doc.toJSON(), `${seed}`).toEqual(original.toJSON())
  }
})

test('a clause that was moved leaves no empty line behind', async () => {
  // One end of a move as Word writes it: range marks around the paragraph, a mark on the
  // paragraph's end and one around its run. A From and a To belong together by the range name,
  // which is the same for every move here.
  const moved = (way: 'From' | 'To', text: string): string => {
    const by = 'w:id="1" w:author="Ana"'
    const [start, end] = [`<w:move${way}RangeStart ${by} w:name="m"/>`, `<w:move${way}RangeEnd w:id="1"/>`]
    return `${start}<w:p><w:pPr><w:rPr><w:move${way} ${by}/></w:rPr></w:pPr><w:move${way} ${by}><w:r><w:t>${text}</w:t></w:r></w:move${way}></w:p>${end}`
  }
  // A second move, inside the table and from one cell to the other. The cells have another
  // paragraph each, so neither is empty whichever place the clause stays in.
  const cells = row(moved('From', 'net') + paragraph('Rent'), moved('To', 'net') + paragraph('900'))
  const table = `<w:tbl><w:tblGrid/>${cells}</w:tbl>`
  const bytes = await docxBytes(
    [paragraph('One'), moved('From', 'Rent'), paragraph('Two'), moved('To', 'Rent'), table, paragraph('End')].join(''),
  )
  // In an outline a table is a list of rows, a row a list of cells and a cell a list of texts. An
  // empty paragraph would appear as '', so these lists also prove that none is left.
  for (const [isAccepted, expected] of [
    [true, ['One', 'Two', 'Rent', [[['Rent'], ['net', '900']]], 'End']],
    [false, ['One', 'Rent', 'Two', [[['net', 'Rent'], ['900']]], 'End']],
  ] as const) {
    const file = await openFile(bytes)
    file.run(settleChanges(isAccepted, true))
    expect(outline(file.state.doc)).toEqual(expected)
    expect(outline((await file.reopened()).state.doc)).toEqual(expected)
  }
})

test('a rejected format gives way to the one that the file had, with all that only its properties or its style say', async () => {
  // A property element with its present content, followed by the record of a change that holds the
  // whole former element.
  const changed = (name: string, now: string, old: string): string =>
    `<w:${name}>${now}<w:${name}Change w:id="1" w:author="Ana"><w:${name}>${old}</w:${name}></w:${name}Change></w:${name}>`
  // The former run has fonts and the new one has two switched-off bold settings, while `w:rtl` is
  // in both. Rejecting must bring back the first set exactly, without adding anything of the
  // second.
  const [before, after] = ['<w:rFonts w:asciiTheme="minorHAnsi" w:cs="Arial"/><w:rtl/>', '<w:b w:val="0"/><w:bCs w:val="0"/><w:rtl/>']
  const body = `<w:p>${changed('pPr', '<w:pStyle w:val="Other"/>', '<w:pStyle w:val="Clause"/>')}<w:r>${changed('rPr', after, before)}<w:t>x</w:t></w:r></w:p>`
  const style =
    '<w:style w:type="paragraph" w:styleId="Clause"><w:name w:val="Clause"/><w:pPr><w:numPr><w:numId w:val="7"/></w:numPr></w:pPr></w:style>'
  const file = await openFile(await docxBytes(body, { 'word/styles.xml': `<w:styles>${style}</w:styles>` }))
  file.run(settleChanges(false, true))
  // The former properties name only the style. The list therefore has to come from the style's own
  // numbering: number 7, and level 0 as it gives no level.
  expect(file.state.doc.firstChild!.attrs).toMatchObject({ styleId: 'Clause', list: { numId: '7', ilvl: 0 } })
  expect((await file.reopened()).xml).toContain(`<w:rPr>${before}</w:rPr>`)
})

test('paragraphs are joined where a bookmark begins or ends between them, and it stays around its words', async () => {
  // The marks stand between the paragraphs and not inside them, so "One" and "Two" are not direct
  // neighbours: the end of the first bookmark and the start of the second lie between.
  const [start, end] = ['<w:bookmarkStart w:id="1" w:name="a"/>', '<w:bookmarkEnd w:id="1"/>']
  const [nextStart, nextEnd] = ['<w:bookmarkStart w:id="2" w:name="b"/>', '<w:bookmarkEnd w:id="2"/>']
  const bytes = await docxBytes(start + paragraph('One') + end + nextStart + paragraph('Two') + nextEnd)
  // The offset counts from before the paragraph: 1 is the start of "Two", where erasing backward
  // joins, and 4 is the end of "One", behind its three letters, where joining forward does.
  for (const [key, words, offset] of [
    [eraseBackward, 'Two', 1],
    [joinOverMarks('forward'), 'One', 4],
  ] as const) {
    const [file, plain] = [await openFile(bytes), await openFile(bytes)]
    const putCursor: Command = ({ doc, tr }, dispatch) => {
      const { at } = placesOf(doc, node => node.isTextblock && node.textContent === words)[0]!
      dispatch!(tr.setSelection(TextSelection.create(doc, at + offset)))
      return true
    }
    plain.run(putCursor, key)
    expect(outline(plain.state.doc)).toEqual(['OneTwo'])
    file.run(putCursor, tracked(key, 'Ana'))
    // While the change is tracked both paragraphs stay. Only accepting it makes them one.
    expect(outline(file.state.doc)).toEqual(['One', 'Two'])
    file.run(settleChanges(true, true))
    const { xml } = await file.reopened()
    const joined = '<w:p><w:r><w:t xml:space="preserve">OneTwo</w:t></w:r></w:p>'
    // One paragraph cannot have a body-level mark in its middle. The second start therefore moves
    // before the joined paragraph and the first end behind it, so each bookmark still encloses its
    // words, if more besides.
    expect(xml).toContain(`<w:body>${start}${nextStart}${joined}${end}${nextEnd}</w:body>`)
  }
})

test('text that was copied from within a cell on can be put in and taken back', async () => {
  const file = await openFile(await docxBytes(BODY))
  const { doc } = file.state
  // The end of the document less one is the end of the text in the last paragraph.
  const [cell, last] = [placesOf(doc, ({ textContent, isTextblock }) => isTextblock && textContent === '70')[0]!, doc.content.size]
  // The slice begins deep in the table, inside row, cell and paragraph, but ends only one level
  // deep. Its two sides are thus open to different depths, which is what makes it hard to fit into
  // a plain paragraph.
  const slice = doc.slice(cell.at + 1, last - 1)
  const paste: Command = ({ tr }, dispatch) => (dispatch!(tr.replaceSelection(slice)), true)
  file.run(select(TextSelection.create(doc, 5)), tracked(paste, 'Ana'))
  // Position 5 is behind "The ". The pasted texts "70", "the rent is due" and "in advance." follow
  // directly on it, because `textContent` puts nothing between paragraphs.
  expect(settlement(file.state, true).doc.textContent).toContain('The 70the rent is duein advance.')
  expect(outline(settlement(file.state, false).doc)).toEqual(outline(doc))
})

test('changes in contents and equations are listed, and nothing is left of what was decided', async () => {
  const by = 'w:author="Rui" w:date="2026-05-01T10:00:00Z"'
  // The second argument goes into the run properties of the paragraph's end, where Word records
  // that the paragraph itself was inserted or deleted.
  const line = (content: string, mark = ''): string => `<w:p><w:pPr><w:pStyle w:val="TOC1"/><w:rPr>${mark}</w:rPr></w:pPr>${content}</w:p>`
  const ins = (content: string): string => `<w:ins ${by}>${content}</w:ins>`
  const del = (text: string): string => `<w:del ${by}><w:r><w:delText>${text}</w:delText></w:r></w:del>`
  const run = (text: string): string => `<w:r><w:t>${text}</w:t></w:r>`
  const body =
    line(run('Rent') + del('3') + ins(run('4'))) +
    line(del('Old'), `<w:del ${by}/>`) +
    line(ins(run('New')), `<w:ins ${by}/>`) +
    `<w:p>${run('x')}${ins('<m:oMath><m:r><m:t>a=b</m:t></m:r></m:oMath>')}</w:p>`
  for (const [isAccepted, texts] of [
    [true, ['Rent4', 'New', 'xa=b']],
    [false, ['Rent3', 'Old', 'x']],
  ] as const) {
    const file = await openFile(await docxBytes(body))
    // The body has seven `w:ins` and `w:del` elements, five around content and two on paragraph
    // ends, but they make four changes: neighbouring pieces are not listed singly.
    expect(changesOf(file.state.doc)).toHaveLength(4)
    file.run(settleChanges(isAccepted, true))
    const { xml } = await file.reopened()
    // The space or bracket after the name matters. Without it names that merely begin alike, such
    // as `w:instrText` or `w:delText`, would match as well.
    expect(xml).not.toMatch(/<w:(?:ins|del)[ >]/)
    // Reads the saved file paragraph by paragraph without its tags. Pieces without text are
    // dropped, so what is compared is the words and their order.
    expect(
      xml
        .split('</w:p>')
        .map(one => one.replace(/<[^>]+>/g, ''))
        .filter(Boolean),
    ).toEqual(texts)
  }
})

test('clauses that somebody moved are decided on at both places, whatever else was changed beside them or in them', async () => {
  // A whole paragraph that is inserted or deleted, its end included. With an empty text only the
  // end is marked, as for an empty line that moved along with its neighbours.
  const clause = (kind: 'ins' | 'del', author: string, text: string): string => {
    const change = `<w:${kind} w:author="${author}"`
    const run = kind === 'ins' ? `<w:r><w:t>${text}</w:t></w:r>` : `<w:r><w:delText>${text}</w:delText></w:r>`
    return `<w:p><w:pPr><w:rPr>${change}/></w:rPr></w:pPr>${text && `${change}>${run}</w:${kind}>`}</w:p>`
  }
  const rent = 'The rent is due on the first working day of each month in advance.'
  // One word differs, so the later clause is a move that was also edited. It must still count as
  // one change, and each decision must give the wording of its own version.
  const [first, later] = [rent, rent.replace('first', 'third')]
  // A leading "-" is deleted by Ana, "+" inserted by Ana, "*" inserted by Rui, and anything else
  // is plain. Then come the number of changes and the texts after accepting or rejecting only the
  // move. In the third case that number is 3: "Old.", the moved block of three paragraphs, and
  // "New."
  for (const [lines, count, accepted, rejected] of [
    [['-Retain 900.', 'Price', '+Retain 900.', 'End'], 1, 'Price|Retain 900.|End', 'Retain 900.|Price|End'],
    // Two by different people only read alike.
    [['-Sent here.', 'Claims', '*Sent here.', 'End'], 2, 'Claims|Sent here.|End', 'Sent here.|Claims|Sent here.|End'],
    // Others beside them stay to be decided.
    [
      ['-Old.', '-a)', '-', '-b)', 'Price', '+a)', '+', '+b)', '+New.', 'End'],
      3,
      'Old.|Price|a)||b)|New.|End',
      'Old.|a)||b)|Price|New.|End',
    ],
    [[`-${first}`, 'Price', `+${later}`, 'End'], 1, `Price|${later}|End`, `${first}|Price|End`],
  ] as const) {
    const body = lines.map(line => {
      const [sign, text] = [line[0], line.slice(1)]
      return sign === '-'
        ? clause('del', 'Ana', text)
        : sign === '+'
          ? clause('ins', 'Ana', text)
          : sign === '*'
            ? clause('ins', 'Rui', text)
            : paragraph(line)
    })
    const { state } = await openFile(await docxBytes(body.join('')))
    expect(countChanges(state.doc), lines.join()).toBe(count)
    const entries = entriesOf(state.doc, [])
    // Only moves are decided here, and the deletion of "Sent here.", which has no counterpart but
    // must leave Rui's insertion alone when it is decided.
    const moved = entries.filter(entry => 'change' in entry && (entry.change.counterpart || entry.change.deleted.startsWith('Sent')))
    for (const entry of moved) {
      for (const [isAccepted, text] of [
        [true, accepted],
        [false, rejected],
      ] as const) {
        // Each decision is applied to the same unchanged state, so starting from either place of a
        // move must give the same text.
        const { doc } = state.apply(decided(state, entry as ChangeEntry, isAccepted)!)
        expect(doc.children.map(({ textContent }) => textContent).join('|'), lines.join()).toBe(text)
      }
    }
  }
})

test('words that were moved without the end of their paragraph are decided on at both places, too', async () => {
  const by = 'w:author="Ana"'
  const rent = 'The rent is due on the first working day of each month.'
  const gone = `<w:del ${by}><w:r><w:delText>${rent}</w:delText></w:r></w:del>`
  const added = `<w:ins ${by}><w:r><w:t>${rent}</w:t></w:r></w:ins>`
  const text = (words: string): string => `<w:r><w:t xml:space="preserve">${words}</w:t></w:r>`
  // Only the end of this paragraph is inserted. When that is rejected, "Price" runs together with
  // the next paragraph, which is then empty, and so two paragraphs remain instead of three.
  const lineForIt = `<w:p><w:pPr><w:rPr><w:ins ${by}/></w:rPr></w:pPr>${text('Price')}</w:p>`
  // In the first case accepting leaves an empty first paragraph, since only its words were deleted
  // and not its end. The second has other words in both paragraphs, which stay in either outcome.
  for (const [body, count, accepted, rejected] of [
    [`<w:p>${gone}</w:p>${lineForIt}<w:p>${added}</w:p>`, 1, `|Price|${rent}`, `${rent}|Price`],
    [`<w:p>${text('Price. ')}${gone}</w:p><w:p>${text('Costs. ')}${added}</w:p>`, 1, `Price. |Costs. ${rent}`, `Price. ${rent}|Costs. `],
    // Written anew in its place.
    [`<w:p>${gone}${added}</w:p>`, 1, rent, rent],
  ] as const) {
    const { state } = await openFile(await docxBytes(body))
    expect(countChanges(state.doc), body).toBe(count)
    for (const entry of entriesOf(state.doc, [])) {
      const texts = [true, false].map(isAccepted => {
        const { doc } = state.apply(decided(state, entry as ChangeEntry, isAccepted)!)
        return doc.children.map(({ textContent }) => textContent).join('|')
      })
      expect(texts).toEqual([accepted, rejected])
    }
  }
})

test('a clause that a comparison shows as moved has its bookmark wherever it stays', async () => {
  const clause = (name: string, text: string): string =>
    `<w:p><w:bookmarkStart w:id="${name.slice(1)}" w:name="${name}"/><w:r><w:t>${text}</w:t></w:r><w:bookmarkEnd w:id="${name.slice(1)}"/></w:p>`
  const clauses = [
    clause('c1', 'The lessee pays the rent in advance.'),
    clause('c2', 'Insurance covers fire and theft only.'),
    clause('c3', 'Notices are sent to these addresses.'),
    clause('c4', 'Disputes go before courts of Lisbon.'),
  ]
  // The third clause goes to the front and the others keep their order.
  const moved = [2, 0, 1, 3].map(index => clauses[index])
  const change = { author: 'Ana', date: '2026-05-01T10:00:00Z' }
  const { bytes } = await compareDocx(await docxBytes(clauses.join('')), await docxBytes(moved.join('')), change)
  for (const [isAccepted, names] of [
    [true, 'c3 c1 c2 c4'],
    [false, 'c1 c2 c3 c4'],
  ] as const) {
    const file = await openFile(bytes)
    file.run(settleChanges(isAccepted, true))
    const { xml } = await file.reopened()
    // Names are collected in the order of the file, so a bookmark that is lost, doubled or left at
    // the wrong place changes the string.
    expect(Array.from(xml.matchAll(/w:name="(\w+)"/g), ([, name]) => name).join(' ')).toBe(names)
  }
})

test('after a comparison references find the clauses of the version that stays', async () => {
  // "a|b: Text" is a clause with the bookmarks a and b, to which the last line refers.
  const line = (text: string): string => {
    // A text without such names does not match and is taken whole, with no bookmark. Ids come from
    // the letter, "a" being 97, so a name has the same id in both versions.
    const [, names = '', words = text] = /^([\w|]+): (.*)/.exec(text) ?? []
    const marks = names.split('|').filter(Boolean)
    const ids = marks.map(name => name.charCodeAt(0))
    const start = marks.map((name, at) => `<w:bookmarkStart w:id="${ids[at]}" w:name="${name}"/>`)
    return `<w:p>${start.join('')}<w:r><w:t xml:space="preserve">${words}</w:t></w:r>${ids.map(id => `<w:bookmarkEnd w:id="${id}"/>`).join('')}</w:p>`
  }
  // Every version ends with references to a, b and c, even where no such bookmark exists, so the
  // last line is the same on both sides of the comparison.
  const references = `<w:p>${['a', 'b', 'c'].map(name => `<w:fldSimple w:instr=" REF ${name} \\r "><w:r><w:t>1</w:t></w:r></w:fldSimple>`).join('')}</w:p>`
  const version = (clauses: readonly string[]): Promise<Uint8Array> => docxBytes(clauses.map(line).join('') + references)
  const [term, rent] = ['The lease ends in May of the year 2030.', 'The rent is due on the first day of a month.']
  // The old version, the new one and, where accepting gives something else than the new one, what
  // is expected then. When two clauses become one, b belongs before the second sentence and not
  // beside a at the start.
  for (const [old, now, others] of [
    // One heading in the place of another.
    [
      ['a: Rent', `b: ${term}`],
      ['c: Insurance', `b: ${term}`, 'a: Rent'],
    ],
    // Two clauses become one: each number is still found.
    [[`a: ${term}`, `b: ${rent}`], [`a|b: ${term} ${rent}`], [`a: ${term} b: ${rent}`]],
    // Nobody refers to it any more.
    [[`a: ${term}`], [term], [`a: ${term}`]],
  ] as const) {
    const { bytes } = await compareDocx(await version(old), await version(now), { author: 'Ana', date: '2026-05-01T10:00:00Z' })
    for (const isAccepted of [true, false]) {
      const file = await openFile(bytes)
      file.run(settleChanges(isAccepted, true))
      // Turns each saved paragraph back into the notation above: a bookmark's start becomes its
      // name with a colon, wherever it stands in the text, and other tags vanish. The line of
      // references comes last and is cut off before comparing.
      const found = Array.from((await file.reopened()).xml.matchAll(/<w:p[ >].*?<\/w:p>/gs), ([paragraph]) =>
        paragraph.replaceAll(/<w:bookmarkStart [^<>]*w:name="(\w+)"\/>/g, '$1: ').replaceAll(/<[^<>]*>/g, ''),
      )
      expect(found.slice(0, -1)).toEqual(isAccepted ? (others ?? now) : old)
    }
  }
})

test('a copy of what somebody else has inserted is a change of its own', async () => {
  const rule = '<w:p><w:r><w:pict><v:rect style="height:1.5pt" o:hr="t"/></w:pict></w:r></w:p>'
  let file = await openFile(await docxBytes(paragraph('One') + rule + paragraph('End')))
  // Reads `file` at each call, so after a reopening it tells the kinds in the new file.
  const kinds = (): string[] => file.state.doc.children.map(({ type: { name } }) => name)
  const before = kinds()
  for (const author of ['Ana', 'Bruno']) {
    // Takes the first atom in the document. For Ana that is the original line, but for Bruno it is
    // the copy that Ana has just put at the front, with her change still undecided.
    const copy: Command = ({ doc, tr }, dispatch) => (
      dispatch!(
        tr.insert(
          0,
          doc.children.find(({ isAtom }) => isAtom)!,
        ),
      ),
      true
    )
    file.run(tracked(copy, author))
    file = await file.reopened()
  }
  expect(kinds()).toEqual(['kept', 'kept', ...before])
  // Rejecting has to remove both copies. If Bruno's had merely passed for Ana's or for an
  // original, one too many would stay.
  file.run(settleChanges(false, true))
  expect(kinds()).toEqual(before)
})

test('a moved clause has its content control wherever it stays, and when that is rejected, all else that the file has around it', async () => {
  // The comment begins before the content control and ends inside its paragraph, so its range
  // crosses the border of the control.
  const [start, end] = ['<w:commentRangeStart w:id="1"/>', '<w:commentRangeEnd w:id="1"/><w:r><w:commentReference w:id="1"/></w:r>']
  const control = (content: string): string => `<w:sdt><w:sdtPr><w:tag w:val="x"/></w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const table = `<w:tbl><w:tblGrid/>${row(paragraph('900'))}</w:tbl>`
  const comments =
    '<w:comments xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:comment w:id="1" w:author="Rui"><w:p><w:r><w:t>Why?</w:t></w:r></w:p></w:comment></w:comments>'
  const bytes = await docxBytes(
    `${paragraph('One')}${start}${control(`<w:p><w:r><w:t>Rent</w:t></w:r>${end}</w:p>`)}${control(table)}${paragraph('Two')}${paragraph('End')}`,
    { 'word/comments.xml': comments },
  )
  // Brackets stand for the control and parentheses for the comment's range, so that their nesting
  // can be read from one line of text.
  const signs: Record<string, string> = { 'w:sdt': '[', '/w:sdt': ']', 'w:commentRangeStart': '(', 'w:commentRangeEnd': ')' }
  for (const [from, to, accepted] of [
    ['Rent', 'End', 'One [900] Two [Rent] End'],
    ['Rent', 'One', '[Rent] One [900] Two End'],
    ['900', 'End', 'One [Rent] Two [900] End'],
    ['900', 'One', '[900] One [Rent] Two End'],
  ]) {
    const file = await openFile(bytes, [tableEditing()])
    const move: Command = ({ doc, tr }, dispatch) => {
      const [moved, before] = [from, to].map(text => doc.children.findIndex(({ textContent }) => textContent === text))
      // The position before a child is the sum of the sizes of all children ahead of it.
      const placeOf = (index: number): number => doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
      const node = doc.child(moved!)
      // Deletes first and then maps the target through that deletion, because a target behind the
      // clause has shifted by its size. Both happen in one transaction, and the places are all
      // reckoned in the document as it was before.
      tr.delete(placeOf(moved!), placeOf(moved!) + node.nodeSize)
      dispatch!(tr.insert(tr.mapping.map(placeOf(before!)), withoutComments(new Slice(Fragment.from(node), 0, 0), doc).content))
      return true
    }
    file.run(tracked(move, 'Ana'))
    for (const isAccepted of [true, false]) {
      // Opened anew for each outcome, since settling alters the file that it runs on.
      const again = await file.reopened()
      again.run(settleChanges(isAccepted, true))
      const { xml } = await again.reopened()
      // Each tag gives its sign, if it has one, and the text behind it. A paragraph's end gives a
      // space, which keeps the clauses apart.
      const found = Array.from(
        xml.matchAll(/<([/\w:]+)[^<>]*>([^<]*)/g),
        ([, name, text]) => (signs[name!] ?? '') + text + (name === '/w:p' ? ' ' : ''),
      )
      // A control closes after its paragraph, so "[Rent ]" comes out first. The space is moved
      // behind the bracket to give "[Rent] ".
      const seen = found.join('').replaceAll(/\s+/g, ' ').replaceAll(' ]', '] ').trim()
      // After accepting, the comment's parentheses are left out of the comparison. After rejecting
      // they count, and all four moves must give the same original line.
      expect(isAccepted ? seen.replaceAll(/[()]/g, '') : seen, `${from} ${to}`).toBe(isAccepted ? accepted : 'One ([Rent)] [900] Two End')
    }
  }
})

test('a moved clause has its comments with their answers wherever it stays, and once', async () => {
  // Two comments on the same word. The second is an answer to the first, which is said only in the
  // extended part, through the paragraph ids.
  const commented = '<w:commentRangeStart w:id="4"/><w:commentRangeStart w:id="5"/><w:r><w:t>Rent</w:t></w:r><w:commentRangeEnd w:id="4"/>'
  const references = '<w:r><w:commentReference w:id="4"/></w:r><w:commentRangeEnd w:id="5"/><w:r><w:commentReference w:id="5"/></w:r>'
  const [w, w15] = ['http://schemas.openxmlformats.org/wordprocessingml/2006/main', 'http://schemas.microsoft.com/office/word/2012/wordml']
  const comment = (id: number, text: string): string =>
    `<w:comment w:id="${id}" w:author="Rui"><w:p w14:paraId="0000000${id}"><w:r><w:t>${text}</w:t></w:r></w:p></w:comment>`
  const w14 = 'xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml"'
  const bytes = await docxBytes(`${paragraph('One')}<w:p>${commented}${references}</w:p>${paragraph('End')}`, {
    'word/comments.xml': `<w:comments xmlns:w="${w}" ${w14}>${comment(4, 'Why?')}${comment(5, 'Because')}</w:comments>`,
    'word/commentsExtended.xml': `<w15:commentsEx xmlns:w15="${w15}"><w15:commentEx w15:paraId="00000004"/><w15:commentEx w15:paraId="00000005" w15:paraIdParent="00000004"/></w15:commentsEx>`,
  })
  // Dragging deletes and inserts in a single transaction. Cutting deletes in one and pastes later,
  // here even twice, and still the comment may be there only once. "Rent" lies from 5 to 11,
  // behind "One" with its size of 5.
  const cut = (isDragged: boolean): Command[] => {
    let slice = Slice.empty
    const take: Command = ({ doc, tr }, dispatch) => {
      slice = doc.slice(5, 11)
      dispatch!(tr.delete(5, 11))
      return true
    }
    const put: Command = ({ doc, tr }, dispatch) => {
      // When dragging, the slice is taken from the document at hand and its range is passed along.
      // After a cut the text comes from the variable that `take` has filled, so `take` must run
      // first.
      const moved = withMovedComments(isDragged ? doc.slice(5, 11) : slice, doc, stored, isDragged ? { from: 5, to: 11 } : undefined)
      // The deletion can come before the insertion without mapping, because position 0 lies ahead
      // of everything that is deleted.
      if (isDragged) tr.delete(5, 11)
      tr.insert(0, moved.slice.content)
      if (moved.comments) tr.setDocAttribute('comments', moved.comments)
      dispatch!(tr)
      return true
    }
    return isDragged ? [put] : [take, put, put]
  }
  // Filled anew for each opened file, before the commands run. `put` reads it only when it is
  // executed and so gets the comments of the right file.
  let stored: readonly CommentRecord[] = []
  for (const isDragged of [false, true]) {
    for (const isAccepted of [true, false]) {
      const file = await openFile(bytes)
      stored = file.editor.shown.comments
      file.run(...cut(isDragged).map(command => tracked(command, 'Ana')))
      const again = await file.reopened()
      again.run(settleChanges(isAccepted, true))
      const { state, editor } = await again.reopened()
      // A comment gives its text, its answers and the paragraph that it stands in. Any other entry
      // gives an empty list, so a change left undecided would fail the comparison too.
      const said = entriesOf(state.doc, editor.shown.comments).map(entry =>
        'comment' in entry
          ? [entry.comment.text, ...entry.answers.map(({ text }) => text), state.doc.resolve(entry.from).parent.textContent]
          : [],
      )
      expect(said, `${isDragged} ${isAccepted}`).toEqual([['Why?', 'Because', 'Rent']])
    }
  }
})

/** Not in rows that are deleted: who writes there loses it with them. */
function placesOf(doc: Node, isWanted: (node: Node) => boolean): { at: number; node: Node }[] {
  const places: { at: number; node: Node }[] = []
  // Returning false keeps the walk out of a deleted node's content. The node itself has been
  // looked at by then and is still collected if it is wanted.
  doc.descendants((node, at) => {
    if (isWanted(node)) places.push({ at, node })
    return node.attrs.change?.kind !== 'del'
  })
  return places
}

function textblocks(doc: Node): { at: number; node: Node }[] {
  return placesOf(doc, ({ isTextblock }) => isTextblock)
}

/**
 * The list must not be empty, as there would be nothing to return.
 */
function anyOf<Item>(items: readonly Item[], random: (below: number) => number): Item {
  return items[random(items.length)]!
}

/**
 * Catches the transaction instead of applying it, so callers can use its document or its mapping
 * while the state stays as it is. If nothing is dispatched, the empty transaction remains, whose
 * document is the unchanged one.
 */
function settlement(now: EditorState, isAccepted: boolean): Transaction {
  let { tr } = now
  settleChanges(isAccepted, true)(now, given => (tr = given))
  return tr
}

/**
 * Always decides the first entry and then lists them afresh, because a decision shifts positions
 * and can settle a second place along with the first. The limit turns a change that never goes
 * away into an error instead of an endless loop.
 */
function oneByOne(now: EditorState, isAccepted: boolean): Node {
  for (let count = 0; count < 100; count++) {
    const [entry] = entriesOf(now.doc, [])
    if (!entry) return now.doc
    now = now.apply(decided(now, entry as ChangeEntry, isAccepted)!)
  }
  throw new Error('changes are left')
}

/** Without what only marks the ends of a range. */
function outline(node: Node): unknown {
  // A paragraph becomes its text and anything else a list of its children, so the nesting of
  // tables is kept. Styles and marks are not in it: equal outlines do not mean equal formats.
  return node.isTextblock ? node.textContent : node.children.filter(({ isAtom }) => !isAtom).map(outline)
}

test('how tables and pages were changed, and what fields showed before, counts before sending and is decided with all else', async () => {
  const by = 'w:id="1" w:author="Ana"'
  const page = (size: string): string => `<w:pgSz w:w="${size}" w:h="12000"/>`
  const fill = (colour: string): string => `<w:shd w:val="clear" w:fill="${colour}"/>`
  const cell = `<w:tcPr>${fill('FFFF00')}<w:tcPrChange ${by}><w:tcPr>${fill('00FF00')}</w:tcPr></w:tcPrChange></w:tcPr>`
  const table = `<w:tblPr><w:jc w:val="center"/><w:tblPrChange ${by}><w:tblPr><w:jc w:val="right"/></w:tblPr></w:tblPrChange></w:tblPr>`
  // The change is in the result that the field shows, "1" before and "2" now, and not in its
  // instruction.
  const field = `<w:fldSimple w:instr="REF a"><w:del ${by}><w:r><w:delText>1</w:delText></w:r></w:del><w:ins ${by}><w:r><w:t>2</w:t></w:r></w:ins></w:fldSimple>`
  const body =
    `<w:tbl>${table}<w:tblGrid/><w:tr><w:tc>${cell}<w:p/></w:tc></w:tr></w:tbl><w:p>${field}</w:p>` +
    `<w:sectPr>${page('20000')}<w:sectPrChange ${by}><w:sectPr>${page('10000')}</w:sectPr></w:sectPrChange></w:sectPr>`
  const shown = ({ editor, state }: OpenedFile): unknown[] => {
    const { section } = new Sections(editor.shown).at(bodyOf(state.doc), 1)
    const table = state.doc.firstChild!
    return [table.attrs.model.align, table.firstChild!.firstChild!.attrs.fill, String(section.settings.pageWidth)]
  }
  for (const [isAccepted, align, size, text, colour] of [
    [true, 'center', '20000', '2', 'FFFF00'],
    [false, 'right', '10000', '1', '00FF00'],
  ] as const) {
    const file = await openFile(await docxBytes(body))
    // The list of changes has none of these. They are counted apart, in `otherChanges`, which must
    // be back at 0 once all is settled.
    expect([countChanges(file.state.doc), file.editor.shown.otherChanges]).toEqual([0, 3])
    file.run(settleChanges(isAccepted, true))
    // At once, and not only when it is opened again.
    expect(shown(file)).toEqual([align, colour, size])
    const saved = await file.reopened()
    expect(shown(saved)).toEqual([align, colour, size])
    expect(saved.editor.shown.otherChanges).toBe(0)
    // The author's name occurs only in the records of changes, so its absence shows that none of
    // them was saved.
    expect(saved.xml).not.toContain('Ana')
    for (const part of [`<w:jc w:val="${align}"/>`, page(size), `>${text}</w:t>`]) expect(saved.xml).toContain(part)
  }
})

test('how a paragraph in a cell was changed is listed and decided, too', async () => {
  const change = '<w:pPrChange w:id="1" w:author="Ana"><w:pPr><w:jc w:val="center"/></w:pPr></w:pPrChange>'
  const cell = `<w:tc><w:tcPr/><w:p><w:pPr><w:jc w:val="right"/>${change}</w:pPr><w:r><w:t>900</w:t></w:r></w:p></w:tc>`
  const body = `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="2000"/></w:tblGrid><w:tr>${cell}</w:tr></w:tbl><w:p/>`
  for (const [isAccepted, align] of [
    [true, 'right'],
    [false, 'center'],
  ] as const) {
    const file = await openFile(await docxBytes(body))
    const [entry, ...others] = entriesOf(file.state.doc, []) as ChangeEntry[]
    // Taking the first entry and comparing the rest with an empty list makes sure that there is
    // exactly one.
    expect([entry!.change, others]).toMatchObject([{ kind: 'formatted', author: 'Ana' }, []])
    // Decides this single entry as a reader of the list would, rather than settling the whole
    // file.
    file.run((state, dispatch) => (dispatch?.(decided(state, entry!, isAccepted)!), true))
    const { xml } = await file.reopened()
    // The alignment is the only thing between the tags, so the record of the change must be gone
    // as well.
    expect(xml).toContain(`<w:pPr><w:jc w:val="${align}"/></w:pPr>`)
  }
})

test('a clause that is begun behind a heading comes with its end, so that the heading stays one in every program', async () => {
  const line = (style: string, text: string): string =>
    `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  const type =
    (text: string): Command =>
    ({ tr }, dispatch) => (dispatch?.(tr.insertText(text)), true)
  const heading = '<w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/></w:style>'
  const parts = { 'word/styles.xml': `<w:styles>${heading}</w:styles>` }
  // "Fees" has four letters, so position 5, where the writing starts, is the end of the heading.
  const file = await openFile(await docxBytes(line('Heading1', 'Fees') + line('Clause', 'Old'), parts))
  const commands = [newParagraph, type('New'), newParagraph, type('Newer')].map(command => tracked(command, 'Ana'))
  file.run(select(TextSelection.create(file.state.doc, 5)), ...commands)
  const saved = await file.reopened()
  expect(saved.xml).toContain(line('Heading1', 'Fees'))
  // Two paragraphs were added and two ends are marked as inserted. As the heading was found
  // unmarked just above, neither of them is its own.
  expect(saved.xml.match(/<w:rPr><w:ins [^>]*\/><\/w:rPr><\/w:pPr>/g)).toHaveLength(2)
  saved.run(settleChanges(false, true))
  expect((await saved.reopened()).xml).toContain(line('Heading1', 'Fees') + line('Clause', 'Old'))

  // At the end of the text that end is the heading's own, and says so.
  const last = await openFile(await docxBytes(line('Heading1', 'Fees'), parts))
  // Here no paragraph follows the heading. The saved file must then have a paragraph without a
  // style of its own, whose recorded former style is the heading's.
  last.run(select(TextSelection.create(last.state.doc, 5)), tracked(newParagraph, 'Ana'), tracked(type('New'), 'Ana'))
  expect((await last.reopened()).xml).toMatch(/<w:p><w:pPr><w:pPrChange [^>]*><w:pPr><w:pStyle w:val="Heading1"\/><\/w:pPr><\/w:pPrChange>/)
})

test('a paragraph that a pasted table parts is one again when that is rejected, in a cell as in the text', async () => {
  const line = '<w:p><w:r><w:t>abcd</w:t></w:r></w:p>'
  const inCell = `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="2000"/></w:tblGrid><w:tr><w:tc><w:tcPr/>${line}</w:tc></w:tr></w:tbl><w:p/>`
  const paste: Command = ({ schema, tr }, dispatch) => {
    const [x, y, z] = ['x', 'y', 'z'].map(text => schema.node('paragraph', null, schema.text(text)))
    const table = schema.node('table', { columns: [2000], model: {} }, schema.node('table_row', null, schema.node('table_cell', null, y)))
    // Open by one level at both ends: pasted between "ab" and "cd" it leaves "abx", the table and
    // "zcd". Rejecting must take out x, y and z with the table and also join the two halves again.
    dispatch?.(tr.replaceSelection(new Slice(Fragment.from([x!, table, z!]), 1, 1)))
    return true
  }
  // Both places are behind "ab". In the text that is 3, and in the cell 6, since table, row and
  // cell each open one position before the paragraph.
  for (const [body, place] of [
    [line, 3],
    [inCell, 6],
  ] as const) {
    const file = await openFile(await docxBytes(body), [tableEditing()])
    const before = outline(file.state.doc)
    file.run(select(TextSelection.create(file.state.doc, place)), tracked(paste, 'Ana'))
    file.run(settleChanges(false, true))
    expect(outline(file.state.doc)).toEqual(before)
  }
})
