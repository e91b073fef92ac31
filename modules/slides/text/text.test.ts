/*
 * Checks the editing of text, the keys, the clipboard and the places of letters on plain data,
 * with no host and no painted canvas. Edits are run directly on a draft made by hand, so the queue
 * in TextEditing takes no part. Results are often compared as the fields that would be sent, where
 * srcPara and srcRun name the paragraph and run a piece takes its look from. Places are checked
 * against a made-up layout in which letters have a fixed width, so the expected pixels can be
 * worked out by hand.
 */
import { expect, test } from 'vitest'
import type { TextLayout, TextLine, TextRun } from '../../../main/slides/render/text/channels'
import type { TextParagraph } from '../../../main/hosts/slides/channels'
import { caretAt, placeAt, placeLines, rangeRects, type PlacedLine } from './caret-places'
import { editedText, formatText, paragraphFields, replaceText, selectedText, textOf, type TextPlace } from './edited-text'
import { copiedParagraphs, pasting } from './pasted-text'
import { editOfKey, paragraphFormat } from './text-keys'
import { endOfChange } from './text-editing'
import { keyAcross } from './turned-text'

const at = (para: number, offset: number): TextPlace => ({ para, offset })
/**
 * With one place it is a bare cursor.
 */
const range = (anchor: TextPlace, head = anchor) => ({ anchor, head })
/**
 * The offsets in the tests count on this: "Offer now" has 9 letters with bold from 6 on, and
 * "Wait" has 4.
 */
const paragraphs: TextParagraph[] = [{ runs: [{ text: 'Offer ' }, { text: 'now', bold: true }] }, { runs: [{ text: 'Wait' }] }]

test('typing, pasting and deleting keep for every letter where its look comes from', () => {
  // A row holds the range, what is typed over it, the paragraphs that come out and the cursor. At
  // 6, between two runs, the letter joins the run before it. A paragraph that is split gives both
  // halves the same source.
  for (const [from, to, typed, expected, caret] of [
    [at(0, 8), at(0, 8), 'X', ['0: 0"Offer " 1"noXw"', '1: 0"Wait"'], at(0, 9)],
    [at(0, 6), at(0, 6), 'X', ['0: 0"Offer X" 1"now"', '1: 0"Wait"'], at(0, 7)],
    [at(0, 2), at(0, 7), '', ['0: 0"Of" 1"ow"', '1: 0"Wait"'], at(0, 2)],
    // The end of a paragraph that joins another keeps its look.
    [at(0, 9), at(1, 0), '', ['0: 0"Offer " 1"now" 1.0"Wait"'], at(0, 9)],
    // One whose beginning is gone is gone with its list and its level.
    [at(0, 0), at(1, 1), '', ['1: 0"ait"'], at(0, 0)],
    [at(0, 0), at(1, 4), '', ['0: 0""'], at(0, 0)],
    [at(0, 3), at(0, 3), '\n', ['0: 0"Off"', '0: 0"er " 1"now"', '1: 0"Wait"'], at(1, 0)],
    [at(1, 4), at(1, 4), ' a\vb', ['0: 0"Offer " 1"now"', '1: 0"Wait a" 0"\n" 0"b"'], at(1, 8)],
    [at(1, 0), at(1, 4), '', ['0: 0"Offer " 1"now"', '1: 0""'], at(1, 0)],
  ] as const) {
    const changed = replaceText(editedText(paragraphs), range(from, to), typed)
    // Each paragraph is told as its source and its runs, so 1"now" comes from run 1 of the same
    // paragraph. A run that was joined from elsewhere names its paragraph too: 1.0"Wait" is run 0
    // of paragraph 1.
    const told = changed.paragraphs.map(
      ({ srcPara, runs }) =>
        `${srcPara}: ${runs.map(run => `${run.srcPara === undefined ? '' : `${run.srcPara}.`}${run.srcRun}"${run.text}"`).join(' ')}`,
    )
    expect([told, changed.caret]).toEqual([expected, caret])
  }
})

test('after undoing the cursor stands behind what has come back, or where something was', () => {
  // In the second row "Of" is the same in front. Behind, the comparison stops after six
  // characters, so that no letter of the shorter text counts twice. Three of the nine characters
  // remain, "Off", hence offset 3.
  for (const [before, after, place] of [
    [['Offer'], ['Offer now'], at(0, 9)],
    [['Ofer', 'now'], ['Offer', 'now'], at(0, 3)],
    [['Offer now'], ['now'], at(0, 0)],
    [['Offer'], ['Offer', 'No', 'w'], at(2, 1)],
    [['Offer'], ['Offer'], undefined],
  ] as const)
    expect(endOfChange(before, after)).toEqual(place)
})

test('a format reaches the selected letters and no others', () => {
  // The anchor lies behind the head on purpose, as after selecting backwards. The run "now" is
  // split at 7 and both pieces keep srcRun 1, which stands for its bold, so only the new italic is
  // listed.
  const changed = formatText(editedText(paragraphs), range(at(1, 2), at(0, 7)), { italic: true })
  expect(paragraphFields(changed, paragraphs)).toEqual([
    {
      srcPara: 0,
      level: 0,
      runs: [
        { text: 'Offer ', srcRun: 0 },
        { text: 'n', srcRun: 1 },
        { text: 'ow', srcRun: 1, italic: true },
      ],
    },
    {
      srcPara: 1,
      level: 0,
      runs: [
        { text: 'Wa', srcRun: 0, italic: true },
        { text: 'it', srcRun: 0 },
      ],
    },
  ])
  expect(selectedText(paragraphs, range(at(0, 7), at(1, 2)))).toBe('ow\nWa')
})

test('arrows lead where they point, in turned text too, and in text from right to left', () => {
  // Down and right, as they count in text that runs across.
  for (const [vert, down, right] of [
    [undefined, 'ArrowDown', 'ArrowRight'],
    ['vert', 'ArrowRight', 'ArrowUp'],
    ['eaVert', 'ArrowRight', 'ArrowUp'],
    ['vert270', 'ArrowLeft', 'ArrowDown'],
    ['wordArtVert', 'ArrowRight', 'ArrowDown'],
  ] as const) {
    // The key that is pressed is turned into the one that means the same in text running across:
    // with vert, down counts as right.
    expect([keyAcross('ArrowDown', vert), keyAcross('ArrowRight', vert)]).toEqual([down, right])
  }
  // The direction of an arrow depends on nothing else in a line, so the rest is left out.
  const line = (rtl?: true) => ({ para: 0, line: { rtl } }) as PlacedLine
  // With no modifier held, the key means the same on every platform.
  const left = editOfKey({ key: 'ArrowLeft', shiftKey: false, ctrlKey: false, metaKey: false, altKey: false })!
  for (const [rtl, offset] of [
    [undefined, 1],
    [true, 3],
  ] as const) {
    const now = { paragraphs: editedText(paragraphs), lines: [line(rtl)], range: range(at(0, 2)), look: undefined }
    // From offset 2 the left arrow goes back to 1, or on to 3 where the text runs from right to
    // left.
    expect(left.run(now)!.range!.head).toEqual(at(0, offset))
  }
})

test('a list that is begun keeps the look that was chosen for the next letters', () => {
  // A look that a change does not bring back is cleared by TextEditing, so the change itself must
  // carry it.
  const now = { paragraphs: editedText(paragraphs), lines: [], range: range(at(1, 0)), look: { bold: false } }
  const changed = paragraphFormat(() => ({ bullet: 'number' })).run(now)
  expect([changed!.look, changed!.paragraphs![1]!.bullet]).toEqual([{ bold: false }, 'number'])
})

/** Ten pixels for each letter. */
const run = (text: string, x: number, more: Partial<TextRun> = {}): TextRun => ({
  text,
  x,
  baselineY: 0,
  fontFamily: 'Arial',
  fontSizePx: 20,
  color: '#000000',
  bold: false,
  italic: false,
  underline: false,
  widthPx: 10 * text.length,
  ascentPx: 16,
  ...more,
})
const line = (top: number, runs: TextRun[], more: Partial<TextLine> = {}): TextLine => ({
  runs,
  top,
  height: 24,
  paraStart: false,
  ...more,
})
/**
 * How far the given number of letters reaches from the start of a run.
 */
const measure = (_: TextRun, count: number): number => 10 * count

test('letters are found where they were painted, also beside blanks that no line shows', () => {
  const layout = {
    lines: [
      line(0, [run('•', 0, { isBullet: true }), run('one', 20), run('two', 60)], { paraStart: true, trailingSpace: true }),
      line(24, [run('six', 20)], { softBreakAfter: 1 }),
      line(48, [run('end', 20)], { trailingSpace: true }),
      line(72, [run('', 20)], { paraStart: true }),
      line(96, [run('שלום', 20, { rtl: true })], { paraStart: true }),
    ],
  } as TextLayout
  // A piece may stand for a blank too.
  layout.lines[0]!.runs.splice(2, 0, run(' ', 50))
  // Numbered only after the blank was put in, so that it has its place in the order between "one"
  // and "two".
  for (const [index, one] of layout.lines[0]!.runs.entries()) one.logicalOrder = index
  const lines = placeLines(layout, ['one two six\nend  ', '', 'שלום'])
  // The blank at the wrap belongs to the first line, which ends at 8 where the next begins. The
  // soft break takes offset 11, so the third line starts at 12, and it reaches 17 with both blanks
  // behind "end".
  expect(lines.map(({ para, from, to }) => [para, from, to])).toEqual([
    [0, 0, 8],
    [0, 8, 11],
    [0, 12, 17],
    [1, 0, 0],
    [2, 0, 4],
  ])
  // The bullet takes no offset, so the text begins at 20. Offset 8 stands at the start of the
  // second line, not at the end of the first. At 17 the two blanks that were not painted bring the
  // cursor from 50 to 60. From right to left, offset 0 is at the right edge, 60, and offset 4 at
  // 20.
  for (const [place, x, top] of [
    [at(0, 0), 20, 0],
    [at(0, 5), 70, 0],
    [at(0, 8), 20, 24],
    [at(0, 12), 20, 48],
    [at(0, 17), 60, 48],
    [at(1, 0), 20, 72],
    [at(2, 0), 60, 96],
    [at(2, 4), 20, 96],
  ] as const) {
    expect(caretAt(lines, place, measure)).toMatchObject({ x, top })
    expect(placeAt(lines, x, top + 5, measure)).toEqual(place)
  }
  // The selection gives one box for each line: "two" is 30 wide and the unpainted blank adds 5,
  // then "si" takes 20.
  expect(rangeRects(lines, range(at(0, 4), at(0, 10)), measure)).toEqual([
    { x: 60, y: 0, w: 35, h: 24 },
    { x: 20, y: 24, w: 20, h: 24 },
  ])
  expect(textOf({ runs: [] })).toBe('')
})

test('a date goes on following the calendar while others change the text around it', () => {
  const deck = [{ runs: [{ text: 'Lisbon, ' }, { text: '1/1/2027', stored: '12/16/2016', field: 'datetime1' }] }]
  // Gives the texts of the runs as they would be sent after the letters between the two offsets
  // are replaced.
  const sent = (from: number, to: number, typed: string): unknown =>
    paragraphFields(replaceText(editedText(deck), range(at(0, from), at(0, to)), typed).paragraphs, deck).flatMap(paragraph =>
      (paragraph as { runs: { text: string }[] }).runs.map(({ text }) => text),
    )
  // The date covers 8 to 16. Left untouched, it goes back as it was stored and not as it is shown;
  // once it is typed over, the stored text must no longer be sent.
  expect(sent(0, 6, 'Porto')).toEqual(['Porto, ', '12/16/2016'])
  expect(sent(8, 16, '5 May')).not.toContain('12/16/2016')
})

test('text that is copied here and pasted there keeps its emphasis and its lists, and goes on with the line of the cursor', () => {
  // The range cuts both paragraphs, so "y ", the red bold "now" and the list item "or" are copied.
  const copied = copiedParagraphs(
    [
      { runs: [{ text: 'Pay ' }, { text: 'now', bold: true, color: '#FF0000' }] },
      { runs: [{ text: 'or wait' }], level: 1, bullet: { type: 'char' }, pPrExplicit: { bullet: true } },
    ],
    range(at(0, 2), at(1, 2)),
  )
  const now = { paragraphs: editedText(paragraphs), lines: [], range: range(at(1, 4)), look: undefined }
  const changed = pasting(copied).run(now)!
  // "or" becomes paragraph 2, and the cursor stands behind its two letters.
  expect(changed.range).toEqual(range(at(2, 2)))
  // The first pasted paragraph runs on in "Wait", which is not empty and so keeps its own level
  // and has no bullet. "y " has no emphasis of its own and joins the run there, while the second
  // paragraph brings its bullet and level along.
  expect(paragraphFields(changed.paragraphs!, paragraphs).slice(1)).toEqual([
    {
      srcPara: 1,
      level: 0,
      runs: [
        { text: 'Waity ', srcRun: 0 },
        { text: 'now', srcRun: 0, bold: true, color: '#FF0000' },
      ],
    },
    { srcPara: 1, level: 1, bullet: 'char', runs: [{ text: 'or', srcRun: 0 }] },
  ])
})
