/*
 * Runs editor commands on small documents written as text, where `|` is the cursor, `[+ +]` and
 * `[- -]` enclose inserted and deleted text, and `¶+` and `¶-` end paragraphs that were begun or
 * joined. `recording` passes what a command dispatches through `recorded`, and `after` applies
 * commands without that. The outcome is compared as marked text, or as the document left once
 * `settleChanges` has accepted or rejected the changes, which `settled` reads without applying.
 * The last two tests make seeded random edits in a tracked and a plain document side by side and
 * compare both after each edit.
 */
import { deleteSelection, joinBackward, splitBlock } from 'prosemirror-commands'
import { Fragment, Slice, type Node } from 'prosemirror-model'
import { Selection, TextSelection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import { Mapping, type Mappable } from 'prosemirror-transform'
import type { EditorView } from 'prosemirror-view'
import { expect, test } from 'vitest'
import { CHANGE, after, shownText, testDocument } from '../../../../test/fakes/docs-document'
import { numbersFrom } from '../../../../test/fakes/random-numbers'
import { insertInline, insertPageBreak, newParagraph, tabForward } from '../input/keys'
import { passDeleted } from '../input/pass-deleted'
import { changeLevel } from '../lists'
import { changeParagraphs, setStyle } from '../paragraph-format'
import { insertPicture } from '../pictures'
import { selectPart } from '../select-part'
import { addRow, addTableColumn, deleteTableColumn, insertTable } from '../tables'
import { pasteParagraphs } from '../whole-paragraphs'
import { settleChanges } from './settle-changes'
import { recorded } from './tracked-changes'

const { state } = await testDocument()

function recording(start: EditorState, command: Command): EditorState {
  const view = { state: start, endOfTextblock: () => true }
  // Recorded against the view's present state, not `start`, so a command that dispatches more than
  // once still fits the document it has changed.
  command(start, tr => (view.state = view.state.apply(recorded(tr, view.state, CHANGE))), view as unknown as EditorView)
  return view.state
}

/**
 * A selection is replaced, so typing `2` over `two` gives a deletion and an insertion in one step.
 * This command and `erase` need a dispatch function and cannot be used to ask whether they apply.
 */
const type =
  (text: string): Command =>
  ({ tr }, dispatch) => {
    dispatch!(tr.insertText(text))
    return true
  }
/**
 * Both numbers are document positions added to the selection, which equal letters only within one
 * text. With zeros just the selection goes.
 */
const erase =
  (before: number, behind = 0): Command =>
  ({ tr, selection }, dispatch) => {
    dispatch!(tr.delete(selection.from - before, selection.to + behind))
    return true
  }

// In the last row the paragraphs begin at 0, 5 and 10, and 2 to 13 is deleted. The first two end
// at 5 and 10, within that range, and get `¶-`; the third ends at 17 and keeps its end. Where the
// text or paragraph end was the author's own insertion, as in `[+ two+]` and `one¶+`, it really
// goes and no deletion is recorded.
test('edits are recorded instead of made', () => {
  const rows: [before: string, command: Command, expected: string][] = [
    ['one |two', type('new '), 'one [+new +]|two'],
    ['one |two| three', type('2'), 'one [-two-][+2+]| three'],
    ['one|', erase(1), 'on|[-e-]'],
    ['|one', erase(0, 1), '[-o-]|ne'],
    ['on|[-e-]', erase(1), 'o|[-n-][-e-]'],
    ['one[+ two+]|', erase(1), 'one[+ tw+]|'],
    ['o|ne', splitBlock, 'o¶+\n|ne'],
    ['one\n|two', joinBackward, 'one¶-\n|two'],
    ['one¶+\n|two', joinBackward, 'one|two'],
    ['o|ne\ntwo\nth|ree', erase(0), 'o[-ne-]¶-\n[-two-]¶-\n[-th-]|ree'],
  ]
  // `normal` takes the cursor out of both sides, so these rows compare text and marks; the `|` in
  // the expected column is for the reader.
  for (const [before, command, expected] of rows)
    expect(normal(shownText(recording(state(before), command))), before).toBe(normal(expected))
})

// The `x` must not take over the mark of the insertion it touches, or rejecting would remove it
// too. In the last row the paragraph's end was inserted as well, so rejecting joins `x` to
// `three`.
test('what is typed beside an insertion, and not recorded, stays when that is rejected', () => {
  for (const [before, expected] of [
    ['|[+one+] two', 'x two'],
    ['one [+two+]|', 'one x'],
    ['one\n[+two+]|¶+\nthree', 'one\nxthree'],
  ] as const)
    expect(shownText({ doc: after(after(state(before), type('x')), settleChanges(false, true)).doc }), before).toBe(expected)
})

// The slice ends in an empty open paragraph that becomes one with `two`. Only the picture counts
// as inserted, so rejecting has one block to remove and `two` is never marked deleted. Typing `x`
// afterwards shows where the cursor is: `xtwo` needs it at the start of that paragraph.
test('a picture that is pasted before a paragraph leaves it whole, with the cursor in it', () => {
  const start = state('one\n|two')
  const { schema } = start
  const blocks = Fragment.from([schema.node('picture'), schema.node('paragraph')])
  const paste: Command = ({ tr }, dispatch) => {
    dispatch!(tr.replaceSelection(new Slice(blocks, 0, 1)))
    return true
  }
  const pasted = recording(recording(start, paste), type('x'))
  expect(pasted.doc.children.map(({ type: { name }, textContent }) => textContent || name)).toEqual(['one', 'picture', 'xtwo'])
  expect(shownText({ doc: after(pasted, settleChanges(false, true)).doc })).toBe('one\ntwo')
})

// Unlike text typed in the inserted paragraph itself, the new one has an end of its own. When
// `two` and its `¶+` go, `mine` must join neither `one` nor `four`.
test('a paragraph that is begun behind an inserted one, and not recorded, stays apart when that is rejected', () => {
  const written = after(state('one\n[+two+]|¶+\nfour'), newParagraph, type('mine'))
  expect(shownText({ doc: after(written, settleChanges(false, true)).doc })).toBe('one\nmine\nfour')
})

// The line begun first is itself a recorded change by the same author. The paste uses it up: `one`
// ends unmarked again, and the two `¶+` belong to `a` and `b`, so rejecting leaves exactly the two
// old lines.
test('paragraphs pasted on a line that was just begun leave no deleted paragraph behind', () => {
  const { schema } = state('')
  const blocks = ['a', 'b'].map(text => schema.node('paragraph', null, schema.text(text)))
  const pastes: Command[] = [
    (now, dispatch) => (dispatch!(pasteParagraphs(now, new Slice(Fragment.from(blocks), 0, 0))!), true),
    ({ tr }, dispatch) => (dispatch!(tr.replaceSelection(new Slice(Fragment.from(blocks), 0, 1))), true),
  ]
  for (const paste of pastes) {
    const pasted = recording(recording(state('one|\ntwo'), newParagraph), paste)
    expect(shownText({ doc: pasted.doc })).toBe('one\n[+a+]¶+\n[+b+]¶+\ntwo')
    expect(shownText({ doc: after(pasted, settleChanges(false, true)).doc })).toBe('one\ntwo')
    expect(shownText({ doc: after(pasted, settleChanges(true, true)).doc })).toBe('one\na\nb\ntwo')
  }
})

// The handler only moves the cursor here; no text changes. A mark's edge takes up no position, so
// `a |[-long` and `a [-|long` are the same place, which `shownText` writes the second way. The
// last row therefore says that without recording the cursor has not moved.
test('keys that delete go on behind what is deleted already', () => {
  const pressed = (before: string, key: string, isRecording = true): string => {
    const plugin = passDeleted(() => isRecording)
    const view = { state: state(before), dispatch: (tr: Transaction) => (view.state = view.state.apply(tr)) }
    plugin.props.handleKeyDown!.call(plugin, view as unknown as EditorView, { key } as KeyboardEvent)
    return shownText(view.state)
  }
  expect(pressed('a |[-long -]way', 'Delete')).toBe('a [-long -]|way')
  expect(pressed('a [-long-]|', 'Backspace')).toBe('a [-|long-]')
  expect(pressed('a |[-long -]way', 'Delete', false)).toBe('a [-|long -]way')
})

test('whoever replaces all of the text leaves no empty line when that is rejected', () => {
  const written = recording(recording(recording(state('one\n|two'), selectPart), deleteSelection), type('new'))
  expect([true, false].map(isAccepted => shownText({ doc: after(written, settleChanges(isAccepted, true)).doc }))).toEqual([
    'new',
    'one\ntwo',
  ])
})

// Accepting `both` joins `b` and `c` at `¶-` and keeps the break at `¶+`, giving `bc d` and `e`.
// Rejecting does the reverse: `b` keeps its end and `c` joins `e`. With a second argument of true
// the whole document is settled, without it only the change at the selection, so `[+new+]` stays
// in the third and fourth rows.
test('recorded changes are accepted or rejected, alone or together', () => {
  const both = 'a [-old-][+new+] b¶-\nc[+ d+]¶+\ne'
  const rows: [before: string, command: Command, expected: string][] = [
    [both, settleChanges(true, true), 'a new bc d\ne'],
    [both, settleChanges(false, true), 'a old b\nce'],
    ['[-ol|d-] [+new+]', settleChanges(true), ' [+new+]'],
    ['[-ol|d-] [+new+]', settleChanges(false), 'old [+new+]'],
    ['one[+two+]¶+\n[+three+]¶+\nfour', settleChanges(false, true), 'onefour'],
  ]
  for (const [before, command, expected] of rows) {
    const start = state(before)
    // Stays the start state if the command dispatches nothing, so such a row compares the
    // unchanged text.
    let next = start
    command(start, tr => (next = start.apply(tr)))
    expect(shownText({ doc: next.doc }), before).toBe(expected)
  }
})

test('a paragraph that follows a deleted one keeps its own look, also when it has been written since the file was opened', () => {
  const start = state('one\n[-Rent-]¶-\n[-900-]¶-\nOne year.')
  const { tr } = start
  // Changing attributes leaves node sizes alone, so places counted in `start.doc` still hold after
  // earlier calls on the same transaction. Index 2, for example, is at 5 + 6 = 11.
  const look = (index: number, attrs: object): unknown => {
    const at = start.doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
    return tr.setNodeMarkup(at, undefined, { ...start.doc.child(index).attrs, ...attrs })
  }
  look(1, { source: '1', styleId: 'Heading1' })
  look(2, { source: '1' })
  look(3, { source: null, styleId: 'Clause' })
  // Accepting joins three paragraphs into one. It has to be a `Clause` like the last, whose text
  // is left, and not a `Heading1` like the deleted one that came first.
  const [doc] = settled(start.apply(tr), true)
  expect(doc.children.map(({ textContent, attrs }) => [textContent, attrs.styleId])).toEqual([
    ['one', null],
    ['One year.', 'Clause'],
  ])
})

// Deleted text and the deleted paragraph end behind it are two changes: the cursor in `last`
// settles the text, the cursor right before `¶-` the end. A paragraph that was inserted whole goes
// together with its end. In the last row the selection only touches `[+d+]`, which is not enough
// to settle it.
test('one change is accepted without its neighbours', () => {
  const rows: [before: string, isAccepted: boolean, expected: string][] = [
    ['the [-l|ast-]¶-\nclause', true, 'the ¶-\nclause'],
    ['the |last¶-\nclause', true, 'the last¶-\nclause'],
    ['the last|¶-\nclause', true, 'the lastclause'],
    ['[+a n|ew one+]¶+\nclause', false, 'clause'],
    ['a [-b-] |c|[+d+]', true, 'a [-b-] c[+d+]'],
  ]
  for (const [before, isAccepted, expected] of rows) {
    const start = state(before)
    let next = start
    settleChanges(isAccepted)(start, tr => (next = start.apply(tr)))
    expect(shownText({ doc: next.doc }), before).toBe(expected)
  }
})

// Each word reaches its own cell only if the recorded transaction left the cursor where the next
// command expects it. The table begins with two cells, so the second tab has to make room for
// `Plate`.
test('the cursor stays where the edit has put it', () => {
  const steps = [insertTable(1, 2, 9000), type('Item'), tabForward, type('Price'), tabForward, type('Plate'), tabForward, type('12')]
  const filled = steps.reduce(recording, state('Prices|\nSigned'))
  expect(normal(shownText(filled))).toBe('Prices\n[+Item+]\n[+Price+]\n[+Plate+]\n[+12+]\nSigned')
})

test('pictures and tables at the edge of a pasted text are recorded too', () => {
  const { schema } = state('')
  const words = schema.node('paragraph', null, schema.text('x'))
  const picture = schema.node('picture', { url: 'data:,' })
  const rows: [line: string, slice: Slice][] = [
    ['one|\ntwo', new Slice(Fragment.from([words, picture]), 1, 0)],
    ['one\n|two', new Slice(Fragment.from([picture, words]), 0, 1)],
    ['on|e\ntwo', new Slice(Fragment.from([words, picture]), 1, 0)],
  ]
  for (const [line, slice] of rows) {
    const before = state(line)
    const pasted = recording(before, ({ tr }, dispatch) => {
      dispatch!(tr.replaceSelection(slice))
      return true
    })
    // Compared as JSON, so that leftover marks or changed attributes count as well as text.
    expect(settled(pasted, false)[0].content.toJSON(), line).toEqual(before.doc.content.toJSON())
    expect(
      settled(pasted, true)[0].children.some(({ type }) => type === picture.type),
      line,
    ).toBe(true)
  }
})

// A table that the author inserted with recording on disappears at once when deleted, with nothing
// left to decide. One inserted without recording stays and is marked, so rejecting keeps it and
// accepting removes it.
test('tables that came or went are settled as a whole', () => {
  const hasTable = (doc: Node): boolean => doc.children.some(({ type }) => type.name === 'table')
  const start = state('one|')
  const inserted = recording(start, insertTable(2, 2, 9000))
  expect([false, true].map(isAccepted => hasTable(settled(inserted, isAccepted)[0]))).toEqual([false, true])
  const remove: Command = ({ tr, doc }, dispatch) => {
    dispatch!(tr.delete(doc.firstChild!.nodeSize, doc.firstChild!.nodeSize + doc.child(1).nodeSize))
    return true
  }
  expect(hasTable(recording(inserted, remove).doc)).toBe(false)
  const deleted = recording(after(start, insertTable(2, 2, 9000)), remove)
  expect([false, true].map(isAccepted => hasTable(settled(deleted, isAccepted)[0]))).toEqual([true, false])
})

test('a new row is one change, the cursor is in it, and a deleted column keeps its place until that is decided', () => {
  const table = after(state('one|'), insertTable(2, 2, 9000))
  // Rows, cells in the first row, and entries in the table's `columns`, which must stay in step
  // with the cells. The table is child 1, behind the paragraph `one`.
  const shape = ({ doc }: { doc: Node }): number[] => {
    const { attrs, childCount, firstChild } = doc.child(1)
    return [childCount, firstChild!.childCount, attrs.columns.length]
  }
  // The `x` is typed without recording, so it tells where the cursor is and does not keep the new
  // row alive: rejecting takes the row with it.
  const longer = after(recording(table, addRow('after')), type('x'))
  expect(longer.doc.child(1).children.map(row => [row.attrs.change?.kind, row.textContent])).toEqual([
    [undefined, ''],
    ['ins', 'x'],
    [undefined, ''],
  ])
  expect([false, true].map(isAccepted => shape({ doc: settled(longer, isAccepted)[0] }))).toEqual([
    [2, 2, 2],
    [3, 2, 2],
  ])
  expect(shape(after(table, addTableColumn('before')))).toEqual([2, 3, 3])
  expect(shape(after(table, deleteTableColumn))).toEqual([2, 1, 1])
  expect(shape(recording(table, deleteTableColumn))).toEqual([2, 2, 2])
})

// The break is an attribute of the paragraph behind it. Accepting joins the deleted paragraphs to
// ` rent`, so the attribute has to end up on the paragraph that survives the join.
test('a new page is still asked for when what was deleted beside it is gone', () => {
  for (const line of ['The |old| rent', 'The |[-old rent-]¶-\n[-is-]¶-\n[-n-] rent', 'The [-old|-]¶-\n[-n-] rent']) {
    const [doc] = settled(recording(state(line), insertPageBreak), true)
    expect(
      doc.children.map(({ textContent, attrs }) => [textContent, attrs.format.pageBreakBefore]),
      line,
    ).toEqual([
      ['The ', undefined],
      [' rent', true],
    ])
  }
})

// Accepted text is compared after each edit, but without looks, since joined paragraphs may
// rightly differ there. Rejecting is checked once at the end, against the complete JSON of the
// start.
test('after any edits, rejecting all gives the old document, and accepting all the one that was typed without tracking', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const { start, tracked, script } = editedBothWays(seed, 12, EDITS, (accepted, plain) => [
      shownText({ doc: accepted }),
      shownText({ doc: plain }),
    ])
    expect(settled(tracked, false)[0].content.toJSON(), script.join('\n')).toEqual(start.doc.content.toJSON())
  }
})

test('accepted edits give the same styles, lists, formats, pictures and tables as edits without tracking', () => {
  // Of paragraphs that were joined, either look is right: who deletes the start of one keeps that of the next.
  const isClear: IsMeant = (name, { doc }, { $from, $to }) => {
    const isWhole = $from.parentOffset === 0 && $to.parentOffset === 0
    const isJoined = doc.children.some(({ attrs }) => attrs.change?.kind === 'del')
    // Within one paragraph, splitting is left out once any paragraph end is marked deleted. Across
    // paragraphs only `erase` is compared, from start to start or from inside the first one.
    // Erasing from offset 0 of `the rent` to offset 3 of `is due.` is skipped, for instance, as
    // either look could remain.
    return $from.sameParent($to)
      ? !isJoined || !/^(?:enter|page break)$/.test(name)
      : name === 'erase' && (isWhole || $from.parentOffset > 0)
  }
  for (let seed = 1; seed <= 300; seed++) {
    const { start, tracked, script } = editedBothWays(seed, 8, [...EDITS.slice(0, 6), ...LOOKS], (...docs) => docs.map(looks), isClear)
    expect(settled(tracked, false)[0].content.toJSON(), script.join('\n')).toEqual(start.doc.content.toJSON())
  }
})

/**
 * The state is the tracked one before the edit, but the selection lies in the plain document.
 * False skips the edit in both.
 */
type IsMeant = (name: string, tracked: EditorState, selection: Selection) => boolean

/** The same random edits with tracking and without. What `read` gives for both is the same after each of them. */
function editedBothWays(
  seed: number,
  steps: number,
  edits: typeof EDITS,
  read: (accepted: Node, plain: Node) => unknown[],
  isMeant: IsMeant = () => true,
): { start: EditorState; tracked: EditorState; script: string[] } {
  const random = numbersFrom(seed)
  const start = withSources(state('The lessee pays.\n\nEach month\nthe rent\nis due.'))
  let [tracked, plain] = [start, start]
  const script: string[] = []
  for (let count = 0; count < steps; count++) {
    const [name, command] = edits[random(edits.length)]!
    const places = [random(tracked.doc.content.size + 1), random(tracked.doc.content.size + 1)]
    const selection = TextSelection.between(tracked.doc.resolve(places[0]!), tracked.doc.resolve(random(3) > 0 ? places[0]! : places[1]!))
    // `way` leads from the tracked document to the one with everything accepted, whose text the
    // checks so far have found equal to that of `plain`. That is what lets a tracked place be
    // looked up in the plain document.
    const [, way] = settled(tracked, true)
    // A paragraph whose end was deleted goes on in the next one.
    const [anchor, head] = [selection.anchor, selection.head].map(place => Selection.near(plain.doc.resolve(way.map(place))).head)
    const twin = TextSelection.create(plain.doc, anchor!, head)
    // A skipped edit still uses up its turn and its random numbers, so a run may make fewer edits
    // than `steps`.
    if (!isMeant(name, tracked, twin)) continue
    tracked = tracked.apply(tracked.tr.setSelection(selection))
    plain = plain.apply(plain.tr.setSelection(twin))
    // Noted before the edit is made, so when a comparison fails, the last line of the message
    // names the edit and both states that led to it.
    script.push(`${seed}: ${name} ${shownText(tracked)} <> ${shownText(plain)}`.replaceAll('\n', '/'))
    tracked = recording(tracked, command)
    plain = after(plain, command)
    // Settling is only tried out here. `tracked` keeps its open changes, so later edits meet the
    // deletions and insertions of earlier ones.
    const [accepted, expected] = read(settled(tracked, true)[0], plain.doc)
    expect(accepted, script.join('\n')).toEqual(expected)
  }
  return { start, tracked, script }
}

/** Each block with its words, whichever paragraph of the file it comes from. */
function looks(doc: Node): unknown[] {
  return doc.children.map(({ type, textContent, attrs: { styleId, list, format } }) => [type.name, textContent, styleId, list, format])
}

const LOOKS: typeof EDITS = [
  ['style', setStyle('Quote')],
  ['list', changeParagraphs(() => ({ list: { numId: '1', ilvl: 0 } }))],
  ['level', changeLevel(1)],
  ['picture', (now, dispatch) => insertPicture({ url: 'data:,', width: 10, height: 10 })(now, dispatch)],
  ['table', insertTable(1, 2, 9000)],
]

/**
 * The order counts: the test of looks takes the first six and so leaves out both pastes. Moving an
 * entry also changes what each seed does.
 */
const EDITS: [name: string, command: Command][] = [
  ['type', type('new')],
  ['erase', deleteSelection],
  ['enter', newParagraph],
  ['tab', insertInline('tab')],
  ['page break', insertPageBreak],
  ['centre', changeParagraphs(({ format }) => ({ format: { ...format, align: 'center' } }))],
  ['paste on a line', pasteBlocks(0)],
  ['paste', pasteBlocks(1)],
]

/**
 * Open at both ends, `a|b` becomes `ax`, `y` and `zb`. `openStart` matters only on an empty line
 * without a recorded change, where 0 puts in the first paragraph whole, with its style.
 */
function pasteBlocks(openStart: number): Command {
  return ({ tr, schema, selection }, dispatch) => {
    const paragraphs = ['x', 'y', 'z'].map(text => schema.node('paragraph', { styleId: 'Quote' }, schema.text(text)))
    const { content, attrs } = selection.$from.parent
    const isLine = selection.empty && content.size === 0 && attrs.change === null
    dispatch!(tr.replaceSelection(new Slice(Fragment.from(paragraphs), isLine ? openStart : 1, 1)))
    return true
  }
}

function settled(start: EditorState, isAccepted: boolean): [doc: Node, way: Mappable] {
  // If nothing is dispatched, the document is returned as it is, with an empty mapping that leaves
  // places where they are.
  let result: [Node, Mappable] = [start.doc, new Mapping()]
  settleChanges(isAccepted, true)(start, tr => (result = [tr.doc, tr.mapping]))
  return result
}

/** Paragraphs of a file, each with a look of its own. */
function withSources(start: EditorState): EditorState {
  const { tr } = start
  // The five paragraphs get `S0` to `S4` and sources of their own, so a paragraph that comes back
  // with its neighbour's attributes fails the JSON comparison.
  start.doc.forEach((node, at, index) => tr.setNodeMarkup(at, undefined, { ...node.attrs, source: `${index}`, styleId: `S${index}` }))
  return start.apply(tr)
}

/** Where two pieces of the same kind meet does not matter, nor on which side of a mark's edge the cursor stands. */
function normal(text: string): string {
  // `o|[-n-][-e-]` becomes `o[-ne-]`. Only deletions are merged; insertions that meet stay two
  // pieces.
  return text.replaceAll(/-\]\|?\[-/g, '').replaceAll('|', '')
}
