/*
 * Runs the marking code without a page or a file: changes are built by hand or by a `Marking`, and
 * the plain objects that come out are compared with worked-out numbers. Many tests end in
 * `saveRequestOf`, so one expectation covers the way from a box as seen to the place in the file.
 * `drawing` and `note` fill in defaults, which a test overrides where it matters. Where a
 * `Marking` is used, the order of calls is part of the test, as an undo acts on the history that
 * the calls before it left; no test shares its `Marking` with another.
 */
import { expect, test } from 'vitest'
import type { PdfStaticFormFill } from '../../../main/pdf/edit/channels'
import type { FormField, Matrix, SavedNote } from '../engine/messages'
import { combined, turnedView } from '../engine/places'
import { NO_CHANGES, changedPage, hasChanges, saveRequestOf, type Changes } from './changes'
import { inkOf, pastedBox, sizedBox, type Drawing, type DrawingLook } from './drawings'
import { totalsAfter } from './form-totals'
import { Marking } from './marking'
import { markText, markupOf } from './marks'
import { typedStep } from './typed-step'
import { threadsOf } from './threads'

/** A page of 600 by 800 points, shown upright or with its left edge on top. */
const UPRIGHT: Matrix = [1, 0, 0, -1, 0, 800]
/**
 * Swaps x and y, so it is its own inverse: what is seen at (10, 20) lies at (20, 10) in the file.
 * `UPRIGHT` only turns y over, as the file counts from the bottom: 20 becomes 780.
 */
const TURNED: Matrix = [0, 1, 1, 0, 0, 0]
const SHAPES = [{ width: 600, height: 800 }]
const PEN = { color: [0, 0, 0], widthPt: 1 } as const satisfies Partial<DrawingLook>

/**
 * The box is as seen, with y going down: 20 wide and 40 high. The id is the same each time, so a
 * test that must tell two drawings apart overrides it.
 */
const drawing = (look: DrawingLook, toView = UPRIGHT): Drawing => ({ ...look, id: 'a', page: 0, box: [10, 20, 30, 60], toView })
const requestFor = (...drawings: Drawing[]) => saveRequestOf('/a.pdf', { ...NO_CHANGES, drawings }, SHAPES)

test('drawings are saved where they are seen, on turned pages too', () => {
  const line: DrawingLook = { kind: 'line', ends: [0, 0, 1, 1], ...PEN, color: [0, 0, 0] }
  const ends = (toView: Matrix): unknown => requestFor(drawing(line, toView)).drawings
  // The ends are parts of the box: 0, 0 is its corner (10, 20), in the file 800 - 20 = 780 high;
  // 1, 1 is (30, 60), so 740.
  expect(ends(UPRIGHT)).toEqual([{ kind: 'line', pageIndex: 0, color: [0, 0, 0], width: 1, from: [10, 780], to: [30, 740] }])
  expect(ends(TURNED)).toMatchObject([{ from: [20, 10], to: [60, 30] }])

  const words: DrawingLook = { kind: 'text', text: 'Paid', sizePt: 10, color: [1, 0, 0] }
  const written = { pageIndex: 0, text: 'Paid', fontSize: 10, font: 'arial', color: [255, 0, 0], lineLeading: 12 }
  // The origin is the baseline, not the top of the box: 20 + 10 * 0.8 = 28 from above, so 800 - 28
  // = 772. The leading is 10 * 1.2 = 12, and colours go from 0 to 1 here but up to 255 in the
  // request.
  expect(requestFor(drawing(words)).textInserts).toEqual([{ ...written, origin: [10, 772], rotate: 0 }])
  // Lines as they were broken on the page are what gets written, not the text as typed.
  const [broken] = requestFor(drawing({ ...words, text: 'Paid in full', shown: 'Paid in\nfull' })).textInserts!
  expect(broken!.text).toBe('Paid in\nfull')
  // The same baseline point (10, 28) with its parts swapped; the quarter turn is read from the
  // matrix, so that the words stand upright for the reader.
  expect(requestFor(drawing(words, TURNED)).textInserts).toEqual([{ ...written, origin: [28, 10], rotate: 90 }])
})

test('a page that the user turns is seen as one that the file has turned', () => {
  // The index in the list is the number of quarter turns. After an odd number the page is 800 wide
  // and 600 high, hence the 800 and 600 in the last matrix. `toEqual` tells -0 from 0, so a zero
  // is added to each part.
  for (const [turns, seen] of [UPRIGHT, TURNED, [-1, 0, 0, 1, 600, 0], [0, -1, -1, 0, 800, 600]].entries()) {
    // Without zeros below zero.
    expect(combined(UPRIGHT, turnedView(SHAPES[0]!, turns)).map(part => part + 0)).toEqual(seen)
  }
})

test('marks run along their words, also on a scan that lies askew and along the side of the page', () => {
  // Four numbers for each letter: left, top, right, bottom, as seen. A quad lists the start and
  // end of the upper side of the words, then those of the lower side.
  const quadsOf = (boxes: number[], askew?: Matrix): unknown => {
    const text = { text: 'ab', boxes: Float32Array.from(boxes), toView: UPRIGHT, ...(askew && { askew }) }
    const mark = markText(text, { page: 0, start: 0, end: 2 }, { kind: 'underline', color: [0, 0, 0], author: '' })
    return markupOf(mark).quads
  }
  // From the upper left corner of the first letter to the lower right one of the last.
  expect(quadsOf([10, 20, 20, 30, 20, 20, 30, 30])).toEqual([[10, 780, 30, 780, 10, 770, 30, 770]])
  // The letters' boxes are level, and `askew` leads from them to the page: (10, 20) goes to 0.5 *
  // 10 + 20 = 25 from above, so 775, and (30, 20) to 35, so 765.
  expect(quadsOf([10, 20, 20, 30, 20, 20, 30, 30], [1, 0.5, 0, 1, 0, 0])).toEqual([[10, 775, 30, 765, 10, 765, 30, 755]])
  // The second letter lies below the first, so the words run down and their upper side is the
  // right one: the quad starts at (20, 780).
  expect(quadsOf([10, 20, 20, 30, 10, 30, 20, 40])).toEqual([[20, 780, 20, 760, 10, 780, 10, 760]])
  // Here the second letter lies above the first: the words run up, and their upper side is the
  // left one, from 760 to 780.
  expect(quadsOf([10, 30, 20, 40, 10, 20, 20, 30])).toEqual([[10, 760, 10, 780, 20, 760, 20, 780]])
})

test('what nobody has written yet is not saved', () => {
  const request = requestFor(
    drawing({ kind: 'text', text: ' ', sizePt: 10, color: [0, 0, 0] }),
    drawing({ kind: 'note', text: '', color: [0, 0, 0], author: '', createdMs: 0 }),
  )
  // A blank is trimmed before the check, and notes pass through the same check as texts. The lists
  // are there but empty, not missing.
  expect([request.textInserts, request.drawings]).toEqual([[], []])
})

test('entries on forms are listed in the file until they are changed', () => {
  const tick = drawing({ kind: 'ink', paths: [[0, 0, 1, 1]], sign: 'check', ...PEN, color: [0, 0, 0] })
  const old = { id: 'old', kind: 'text', pageIndex: 0, rect: [0, 0, 9, 9] } satisfies PdfStaticFormFill
  const listed = (changes: Partial<Changes>): unknown =>
    saveRequestOf('/a.pdf', { ...NO_CHANGES, ...changes }, SHAPES, [old]).staticFormFills
  // A rectangle is no entry on a form. Undefined leaves the file's list alone, whereas the empty
  // list below replaces it with nothing.
  expect(listed({ drawings: [drawing({ kind: 'rect', ...PEN, color: [0, 0, 0] })] })).toBeUndefined()
  expect(listed({ drawings: [tick] })).toEqual([old, { id: 'a', kind: 'check', pageIndex: 0, rect: [10, 740, 30, 780], widthPt: 1 }])
  expect(listed({ takenFills: ['old'] })).toEqual([])
})

test('ink keeps its shape when its box is sized, and a dot has one', () => {
  const { box, paths } = inkOf([[10, 10, 30, 20]])
  expect([box, paths]).toEqual([[10, 10, 30, 20], [[0, 0, 1, 1]]])
  // A dot's box has no width or height; the divisor is kept at 1e-6 or more, so the parts are 0
  // and not NaN.
  expect(inkOf([[5, 5]]).paths).toEqual([[0, 0]])
  expect(sizedBox(box, [true, true], [50, 50])).toEqual([10, 10, 50, 50])
  // The corner at (30, 20) stays. The pointer asks for 30 by 20, which is narrower than 2 to 1, so
  // the height is kept and the width grows to 40: the left edge goes to -10.
  expect(sizedBox(box, [false, false], [0, 0], 2)).toEqual([-10, 0, 30, 20])
  // A corner does not pass the one across.
  expect(sizedBox(box, [true, true], [0, 0])).toEqual([10, 10, 16, 16])
})

test('a copied drawing is seen: beside the first one, and on a smaller page', () => {
  const copied = [100, 100, 200, 150] as const
  expect(pastedBox([...copied], [600, 800], [])).toEqual(copied)
  // Steps of 12 go on until no box has the same upper left corner: 100 and 112 are taken, 124 is
  // free.
  expect(pastedBox([...copied], [600, 800], [[...copied], [112, 112, 212, 162]])).toEqual([124, 124, 224, 174])
  // The copy is first pushed left by 50 to fit a page 150 wide. It then lies right of the middle,
  // so it steps left, to 38, but still down, to 112.
  expect(pastedBox([...copied], [150, 800], [[50, 100, 150, 150]])).toEqual([38, 112, 138, 162])
})

test('a drag, and the letters of a text, are one step back', () => {
  const marking = new Marking()
  marking.addDrawing(drawing({ kind: 'text', text: '', sizePt: 10, color: [0, 0, 0] }))
  for (const text of ['H', 'Hi']) marking.changeDrawing('a', { text }, typedStep('write', text.slice(1), text))
  // One step name for all three moves joins them, so a single undo must lead from 3 back to 10.
  // The next one takes the letters together with the empty text that was added for them.
  for (const left of [1, 2, 3]) marking.changeDrawing('a', { box: [left, 0, 9, 9] }, 'move 1')
  const boxes = (): unknown => marking.changes.drawings.map(({ box }) => box[0])
  expect(boxes()).toEqual([3])
  marking.undo()
  expect(boxes()).toEqual([10])
  marking.undo()
  expect(hasChanges(marking.changes)).toBe(false)
  marking.redo()
  expect(marking.changes.drawings).toMatchObject([{ text: 'Hi' }])
})

test('whoever takes back what he deleted, pasted or wrote over by mistake keeps what he wrote before it', () => {
  const marking = new Marking()
  const write = (value: string): void => marking.fill({ kind: 'text', name: 'Facts', value })
  for (const value of ['P', 'Pa', 'Pai', 'Paid', '', 'D', 'Du', 'Due', 'Due', 'Due on Monday', 'Due on Monday\n', 'Due on Monday\nA'])
    write(value)
  // A total that follows from `Facts` gets no step of its own: the first undo below already
  // changes `Facts`.
  marking.fillTotal({ kind: 'text', name: 'Letters', value: '15' }, 'Facts')
  const stepsBack = Array.from({ length: 6 }, () => {
    marking.undo()
    return (marking.changes.fields['Facts'] as { value?: string } | undefined)?.value
  })
  // Letters typed one after another go back together, but clearing, pasting and a new line each
  // end a step. Writing `Due` a second time adds none.
  expect(stepsBack).toEqual(['Due on Monday\n', 'Due on Monday', 'Due', '', 'Paid', undefined])
  // What is typed over selected words is one step.
  for (const value of ['Due', 'Due now', 'Due l', 'Due la', 'Due lat']) write(value)
  marking.undo()
  expect(marking.changes.fields['Facts']).toMatchObject({ value: 'Due now' })
  marking.undo()
  marking.undo()
  // An accent that is typed first replaces a letter.
  for (const value of ['Jo', 'Jo~', 'Joã', 'João']) write(value)
  marking.undo()
  expect(marking.changes.fields).toEqual({})
})

test('a step back leads to the page that it changes', () => {
  const marking = new Marking()
  const text: DrawingLook = { kind: 'text', text: 'Paid', sizePt: 10, color: [0, 0, 0] }
  const stepBack = (): number | undefined => {
    const before = marking.changes
    marking.undo()
    return changedPage(before, marking.changes)
  }
  marking.addDrawing(drawing(text))
  marking.addDrawing({ ...drawing(text), id: 'b', page: 4 })
  marking.changeDrawing('a', { text: 'Due' })
  marking.changeNote(note('old', { page: 7 }), { contents: 'new' })
  marking.fill({ kind: 'text', name: 'Tenant', value: 'Ana' })
  // Steps come back last first. Field values carry no page, hence undefined. A changed drawing is
  // a new object, so it is found by identity; one whose adding is undone is found only in the
  // state before.
  expect([1, 2, 3, 4, 5].map(stepBack)).toEqual([undefined, 7, 0, 4, 0])
})

test('totals follow their fields, through other totals, and keep to what the form calls a number', () => {
  const text = { kind: 'text', box: [0, 0, 9, 9], options: [], align: 'end', isChecked: false, isReadOnly: false, hasLines: false } as const
  const field = (name: string, value: string, more: Partial<FormField> = {}): FormField => ({ ...text, name, label: name, value, ...more })
  const euros = { decimals: 2, group: '.', point: ',', before: '', after: ' €' }
  const fields = [
    field('due', '', { total: { how: 'SUM', of: ['lines', 'fee'] }, look: euros }),
    field('lines.1', '', { total: { how: 'PRD', of: ['hours', 'rate'] } }),
    field('lines.2', '1.000,00 €', { look: euros }),
    field('hours', ''),
    field('rate', '220.5'),
    field('fee', '', { kind: 'checkbox', options: ['50'], isChecked: true }),
    field('other', '7', { total: { how: 'SUM', of: ['nothing'] } }),
  ]
  const after = (name: string, value: string): unknown => totalsAfter(name, fields, { [name]: { kind: 'text', name, value } })
  // `due` stands before `lines.1`, which it needs, so it is reached in the second round: 10 *
  // 220.5 = 2205, then 2205 + 1000 + 50 = 3255. `lines` takes in both names that start with
  // `lines.`, and the ticked box counts as its option, 50.
  expect(after('hours', '10')).toEqual([
    { kind: 'text', name: 'lines.1', value: '2205' },
    { kind: 'text', name: 'due', value: '3255', shown: '3.255,00 €' },
  ])
  // The comma is the decimal sign in this field's look, so the dot only groups: 1250.5 + 50, and
  // the empty `lines.1` counts as zero.
  expect(after('lines.2', '1.250,5')).toEqual([{ kind: 'text', name: 'due', value: '1300.5', shown: '1.300,50 €' }])
  // A total that the user fills in himself is not worked out over his entry.
  expect(after('other', '8')).toEqual([])
})

/**
 * The tests above can use this although it is declared below them, since their bodies run after
 * the whole module has been read. `rect` is `box` in the file's places: 800 - 118 = 682 and 800 -
 * 100 = 700.
 */
const note = (key: string, more: Partial<SavedNote> = {}): SavedNote => ({
  key,
  page: 0,
  kind: 'note',
  box: [500, 100, 520, 118],
  pieces: [],
  toView: [1, 0, 0, -1, 0, 800],
  rect: [500, 682, 520, 700],
  objNum: 7,
  color: [1, 0.8, 0.2],
  author: 'Ana',
  contents: key,
  excerpt: '',
  ...more,
})

test('a note is about the words with its colour and height, and answers stand below it', () => {
  const mark = note('mark', { kind: 'highlight', contents: '', excerpt: 'reasonable notice', box: [60, 101, 200, 113] })
  const other = note('other mark', { kind: 'highlight', contents: '', excerpt: 'rent', box: [60, 30, 200, 42] })
  const threads = threadsOf([
    note('late', { replyTo: 'note', writtenMs: 2 }),
    mark,
    other,
    note('note'),
    note('early', { replyTo: 'note', writtenMs: 1 }),
    note('in a circle', { replyTo: 'in a circle', page: 1 }),
    note('lost', { replyTo: 'deleted', page: 2 }),
  ])
  // The mark at the height of `note` gives its words to that thread and has none of its own.
  // Answers go by time, not by their order in the list. An answer whose note is gone stands alone,
  // while one that answers itself is left out.
  expect(threads.map(thread => [thread.note.key, thread.excerpt, ...thread.replies.map(({ key }) => key)])).toEqual([
    ['other mark', 'rent'],
    ['note', 'reasonable notice', 'early', 'late'],
    ['lost', ''],
  ])
})

test('the user answers a note of his own before it is saved', () => {
  const said = { color: [1, 1, 0] as [number, number, number], author: 'Ana', createdMs: 1 }
  const replies = [{ id: 'r', text: 'Yes', author: 'Rui', createdMs: 2 }]
  const marked = { kind: 'highlight', page: 0, boxes: [[10, 20, 90, 30]], toView: UPRIGHT, excerpt: 'rent' } as const
  const written = (changes: Partial<Changes>): unknown => saveRequestOf('/a.pdf', { ...NO_CHANGES, ...changes }, SHAPES).drawings
  // A mark with a note and a note put on the page must ask for the same pair. Neither has a number
  // in the file yet, so the answer points to the id given here.
  for (const changes of [
    { marks: [{ ...marked, ...said, id: 'a', note: 'Who?', replies }] },
    { drawings: [drawing({ kind: 'note', text: 'Who?', ...said, replies })] },
  ]) {
    expect(written(changes)).toMatchObject([
      { contents: 'Who?', author: 'Ana', localId: 'a' },
      { contents: 'Yes', author: 'Rui', replyToLocalId: 'a' },
    ])
  }
})

test('an answer finds the note with its old text, and a deleted one asks for nothing more', () => {
  const marking = new Marking()
  const reply = { id: 'r', text: 'Yes', author: '', createdMs: 1 }
  marking.changeNote(note('old'), { contents: 'new' })
  // This second change must keep the new text from the first, as both are expected in one request.
  marking.changeNote(note('old'), { replies: [reply] })
  const request = (): ReturnType<typeof saveRequestOf> => saveRequestOf('/a.pdf', marking.changes, SHAPES)
  expect(request()).toMatchObject({
    drawings: [{ contents: 'Yes', replyToSaved: { objNum: 7, contents: 'old' } }],
    noteEdits: [{ oldContents: 'old', contents: 'new' }],
  })
  marking.deleteNotes([note('old')])
  expect(request()).toMatchObject({ drawings: [], noteEdits: [], annotDeletes: [{ subtype: 'note', objNum: 7 }] })
})

test('an answer to marked words lies in the margin, in the colour that they have now', () => {
  const marking = new Marking()
  const mark = note('mark', { kind: 'highlight', contents: '', pieces: [[60, 100, 200, 112]], rect: [60, 688, 200, 700] })
  marking.changeNotes([mark], { color: [0, 1, 0] })
  marking.changeNote(mark, { replies: [{ id: 'r', text: 'Yes', author: '', createdMs: 1 }] })
  const place = { subtype: 'highlight', rect: mark.rect, objNum: 7 }
  // The height comes from the marked piece, 800 - 100 = 700, and not from `box`. The colour is the
  // changed one, not that of the note as read. No text was changed, so there is no note edit.
  expect(saveRequestOf('/a.pdf', marking.changes, SHAPES)).toMatchObject({
    drawings: [{ contents: 'Yes', at: [572, 700], color: [0, 1, 0], replyToSaved: { ...place, contents: '' } }],
    annotColors: [{ ...place, color: [0, 1, 0] }],
    noteEdits: [],
  })
  marking.deleteNotes([mark])
  expect(saveRequestOf('/a.pdf', marking.changes, SHAPES)).toMatchObject({ drawings: [], annotColors: [], annotDeletes: [place] })
})
