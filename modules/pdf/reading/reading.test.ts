/*
 * Checks what is done with the text of pages (finding, copying, pointing, stepping, selecting),
 * how pages are laid out and compared, and how a form is read again after a failure. Most text
 * tests build their pages with `pageOf`, whose letters lie on a plain grid, so expected places can
 * be worked out by hand.
 */
import { expect, test } from 'vitest'
import type { FormField, PageText } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import { findInText } from '../engine/find-in-text'
import { firstChanged, layPages, pageAt, pagesOfFile } from './page-places'
import { RunningLines } from './running-lines'
import { stepFrom } from './text-steps'
import { WholeForm } from './whole-form'
import { boxesOf, cleanText, joinLines, placeNear, rangeOn, readLines } from './selected-text'

/** Letters of 10 by 10 points, on lines that are 12 apart; 18 after an empty one. */
function pageOf(...all: string[]): PageText {
  // Empty strings do not become lines of the text; they only push the lines after them further
  // down.
  const lines = all.filter(line => line !== '')
  const text = lines.join('\r\n')
  const boxes: number[] = []
  lines.forEach((line, row) => {
    // Every empty string before a line adds 6: in 'first part', '', 'second' the last begins at 12
    // + 6 = 18. `indexOf` finds the first line with the same words, so lines that repeat would
    // take the gap of the first.
    const top = row * 12 + all.slice(0, all.indexOf(line)).filter(before => before === '').length * 6
    for (let at = 0; at < line.length; at++) boxes.push(at * 10, top, at * 10 + 10, top + 10)
    // The line end is two characters, each with four edges. Without these eight zeros the box at
    // `at * 4` would no longer belong to the character at `at`.
    if (row < lines.length - 1) boxes.push(...Array<number>(8).fill(0))
  })
  // The identity matrix: places on the page and in the view are the same.
  return { text, boxes: new Float32Array(boxes), toView: [1, 0, 0, 1, 0, 0] }
}

test('words are found across line ends, hyphens, accents and ligatures', () => {
  // Gives the matched pieces as they stand in the text, so the expected values show which marks
  // and line ends a match takes in.
  const find = (text: string, wanted: string, more = {}): string[] =>
    findInText(text, { text: wanted, matchCase: false, wholeWords: false, ...more }).map(([start, end]) => text.slice(start, end))
  expect(find('the Land\u0002\r\nlord pays', 'landlord')).toEqual(['Land\u0002\r\nlord'])
  // Nobody knows whether that hyphen is written in the middle of a line, too.
  const codes = ['4050-036', '4050\u0002\r\n036', '4050-\r\n036', '4050\u0002036']
  expect(find(codes.join(' or '), '4050-036')).toEqual(codes)
  for (const [written, typed] of [
    ['the tenant’s', "tenant's"],
    ['the “Lease”', '"lease"'],
    ['a «F»', '"F"'],
    ['in 2018–19', '2018-19'],
  ] as const) {
    // Drops the first word of the sample: of 'a «F»' the piece «F» must be found.
    expect(find(written, typed), written).toEqual([written.slice(written.indexOf(' ') + 1)])
  }
  expect(find('notice\r\nperiod', 'notice period')).toEqual(['notice\r\nperiod'])
  expect(find('Café, o\uFB03ce', 'cafe')).toEqual(['Café'])
  // The accent is a character of its own before a dotless i, and the match must take in both.
  expect(find('a na¨ıve licenc¸a', 'naïve')).toEqual(['na¨ıve'])
  expect(find('a na¨ıve licenc¸a', 'licença')).toEqual(['licenc¸a'])
  expect(find('o\uFB03ce', 'office')).toEqual(['o\uFB03ce'])
  expect(find('rent Rent parent', 'Rent', { matchCase: true })).toEqual(['Rent'])
  // 'parent' contains the word but is not one, while 'Rent' counts because case is ignored.
  expect(find('rent Rent parent', 'rent', { wholeWords: true })).toEqual(['rent', 'Rent'])
  expect(find('anything', '  ')).toEqual([])
})

test('each row of a table is a line of its own with tabs between its cells, and a clause goes on however far from its number it stands', () => {
  const lines = ['Category     Hourly fee', 'Partner          220.00', 'Trainee           75.00']
  for (const [texts, copied] of [
    [lines, 'Category\tHourly fee\nPartner\t220.00\nTrainee\t75.00'],
    [['1.      The tenant pays', 'what is due in the week'], '1.      The tenant pays what is due in the week'],
  ] as const) {
    // `pageOf` gives blanks a box like any letter. They are emptied here, so the width of a gap
    // can be told only from the letters around it.
    const page = pageOf(...texts)
    // Nothing is written there.
    for (let at = 0; at < page.text.length; at++) if (page.text[at] === ' ') page.boxes.fill(0, at * 4, at * 4 + 4)
    expect(cleanText(page)).toBe(copied)
  }
})

test('copied text has whole words, and line ends only between paragraphs', () => {
  const page = pageOf('The tenant pays the land\u0002', 'lord each month in good', 'time.', 'The next one begins here')
  expect(cleanText(page)).toBe('The tenant pays the landlord each month in good time.\nThe next one begins here')
  // Here the hyphens and the dash are written characters, not the mark, so they stay and just the
  // line end goes.
  expect(cleanText(pageOf('call the office at 206-', '3195 or the good first-', 'class hotel of 2018–', '19'))).toBe(
    'call the office at 206-3195 or the good first-class hotel of 2018–19',
  )
  // The mark for a hyphen may be all that tells where a line ends, and the page tells whether it belongs to the word.
  for (const [written, copied] of [
    ['cross-examination', 'cross-examination'],
    ['crossexamination', 'crossexamination'],
  ]) {
    // The second line shows the word unbroken, with or without its hyphen. The range covers the 27
    // characters of the first line and ends before the second one's words, which therefore serve
    // as evidence without being copied.
    const parted = pageOf('The cross\u0002examination ends.', `Another ${written} begins`)
    expect(cleanText(parted, { start: 0, end: 28 })).toBe(`The ${copied} ends.`)
  }
  // A full last line is known by the gap below it, and a line of which the end is selected is a full one all the same.
  const clauses = pageOf(
    '1. The tenant pays what',
    'is due in the first week',
    '',
    '2. The landlord repairs',
    'the roof, namely without',
    '• charging',
    '• delay',
  )
  // Character 14 is the p of 'pays', so the selection begins in the middle of a line.
  expect(cleanText(clauses, { start: 14, end: Infinity })).toBe(
    'pays what is due in the first week\n2. The landlord repairs the roof, namely without\n• charging\n• delay',
  )
  expect(
    cleanText(
      pageOf(
        'as agreed upon in May.',
        '3.1 The price is as in',
        '2. above, and is due as',
        'follows, namely today;',
        'b) in June and in July',
      ),
    ),
  ).toBe('as agreed upon in May.\n3.1 The price is as in 2. above, and is due as follows, namely today;\nb) in June and in July')
})

test('a sentence goes on over the end of its page, without headers and page numbers', async () => {
  const bodies = [
    ['Annex 7', 'The tenant pays what is'],
    ['Annex 8', 'due in the first week. '],
    ['Annex 9', 'The roof belongs to the'],
  ]
  // The page numbers run from 3 to 5 and the annexes from 7 to 9. Both count up with the pages,
  // yet only the first and last lines are to be left out.
  const pages = bodies.map((body, at) => pageOf('Draft 1', ...body, `Page ${at + 3}`))
  // Four lines, 12 apart and 10 high, end at 3 * 12 + 10 = 46, so the text fills the page from top
  // to bottom.
  const shapes = pages.map(() => ({ width: 600, height: 46 }))
  const running = new RunningLines(shapes, async page => pages[page]!)
  const lines = []
  for (const [at, page] of pages.entries())
    lines.push(...readLines(page, undefined, new Set((await running.on(at)).map(({ start }) => start))))
  expect(joinLines(lines)).toBe('Annex 7\nThe tenant pays what is Annex 8\ndue in the first week.\nAnnex 9\nThe roof belongs to the')
})

test('a point beside a line means its end, and a selection is one box a line', () => {
  const page = pageOf('first', 'second line')
  expect(placeNear(page, 300, 5)).toBe(5)
  // Characters 5 and 6 are the line end, and their empty boxes must not stretch the result. That
  // leaves 3 and 4 of the first line, and 7 and 8, the first two letters of the second.
  expect(boxesOf(page, { start: 3, end: 9 })).toEqual([
    [30, 0, 50, 10],
    [0, 12, 20, 22],
  ])
})

test('a point between two paragraphs of a column means one of them, not the line of the next column', () => {
  const column = pageOf('first part', '', 'second')
  const other = pageOf('beside it', 'also', 'there')
  const text = `${column.text}\r\n${other.text}`
  const boxes = new Float32Array([
    ...column.boxes,
    ...Array<number>(8).fill(0),
    ...other.boxes.map((edge, at) => (at % 2 === 0 ? edge + 120 : edge)),
  ])
  const page = { ...column, text, boxes }
  // All three points are level with 'also', which spans 12 to 22 but begins at 120. The first two
  // must stay in the left column: 32 is the fourth letter of 'second', 12 + 3 = 15. The third lies
  // in the right column itself.
  expect([placeNear(page, 92, 14), placeNear(page, 32, 17), placeNear(page, 152, 16)]).toEqual([9, 15, text.indexOf('also') + 3])
  // Where a line is indented, its start is meant.
  expect(placeNear(pageOf('first line', 'x'), 70, 16)).toBe(13)
})

test('a text cursor goes by letters, words and lines, and off the page at its ends', () => {
  const page = pageOf('the rent is', 'due', 'in May 😀')
  // The lines begin at 13 and 18, since each line end takes two characters. The emoji is two units
  // long, so a step over it goes from 7 to 9 within its line.
  const [second, third] = [page.text.indexOf('due'), page.text.indexOf('in May')]
  // Undefined means that the step leaves the page. Going down from 9 ends at the end of 'due',
  // which is too short to have a letter below that place.
  for (const [at, key, isByWord, wanted] of [
    [0, 'ArrowRight', false, 1],
    [0, 'ArrowRight', true, 3],
    [3, 'ArrowRight', true, 8],
    [11, 'ArrowRight', false, second],
    [second, 'ArrowLeft', false, 11],
    [second, 'ArrowLeft', true, 9],
    [third + 7, 'ArrowRight', false, third + 9],
    [third + 9, 'ArrowLeft', false, third + 7],
    [1, 'ArrowDown', false, second + 1],
    [9, 'ArrowDown', false, second + 3],
    [third + 1, 'ArrowUp', false, second + 1],
    [second + 1, 'Home', false, second],
    [second + 1, 'End', false, second + 3],
    [0, 'ArrowLeft', false, undefined],
    [5, 'ArrowUp', false, undefined],
    [third, 'ArrowDown', false, undefined],
    [page.text.length, 'ArrowRight', false, undefined],
  ] as const) {
    expect(stepFrom(page, at, key, isByWord), `${key} from ${at}`).toBe(wanted)
  }
})

test('pages fit the window, alone or in pairs, also when the view is turned', () => {
  const shapes = Array.from({ length: 3 }, () => ({ width: 600, height: 800 }))
  const pages = shapes.map((_, page) => ({ page, turns: 0 }))
  // 600 points are 800 pixels at 100 %, and with a gap of 16 on both sides they fill 832 exactly.
  const window = { width: 832, height: 600 }
  const lay = (view: Partial<Parameters<typeof layPages>[2]>) =>
    layPages(shapes, pages, { zoom: 'width', isSpread: false, turns: 0, ...view }, window, 0)
  expect(lay({}).places[1]).toEqual({ page: 1, turns: 0, left: 16, top: 16 + 800 * (4 / 3) + 16, width: 800, height: 800 * (4 / 3) })
  // Turned, the page is 800 points wide and has to fit the same 800 pixels.
  expect(lay({ turns: 1 }).zoom).toBe(0.75)
  // A pair has three gaps, so 784 pixels are left for 1200 points. A row is then about 523 high,
  // and the next begins at 16 + 523 + 16.
  expect(lay({ isSpread: true }).places.map(({ top }) => Math.round(top))).toEqual([16, 16, 555])
  expect(lay({ zoom: 'fit' }).zoom).toBe(1)
  // The line that decides is at 1000 + 600 / 3 = 1200, and the first page with its gap ends at
  // about 1099.
  expect(pageAt(lay({}), 1_000, 600)).toBe(1)
})

test('the page where two arrangements differ is found: one that comes back, one that was moved or turned, the one behind those deleted', () => {
  const pages = pagesOfFile(4)
  const without = (...gone: number[]) => pages.filter(({ page }) => !gone.includes(page))
  expect(firstChanged(without(1), pages)).toBe(1)
  // In the second case nothing stands differently, the end is merely missing, so the last page
  // that is left is the answer.
  expect([firstChanged(pages, without(1, 2)), firstChanged(pages, without(2, 3)), firstChanged(without(3), pages)]).toEqual([3, 1, 3])
  expect(firstChanged(pages, [pages[0]!, pages[2]!, pages[1]!, pages[3]!])).toBe(2)
  expect(firstChanged(pages, pages.with(2, { page: 2, turns: 1 }))).toBe(2)
  expect(firstChanged(pages, pages)).toBeUndefined()
})

test('a selection goes over the pages as they are shown, whatever their places in the file', () => {
  const selection = { anchor: { page: 3, at: 5 }, head: { page: 0, at: 7 } }
  const on = (page: number, order: readonly number[]): unknown => rangeOn(selection, page, order)
  const moved = [3, 2, 0, 1]
  // In this order the anchor's page comes first, so the selection runs from there to its end, over
  // all of page 2, and up to the head on page 0.
  expect([on(3, moved), on(2, moved), on(0, moved), on(1, moved)]).toEqual([
    { page: 3, start: 5, end: Infinity },
    { page: 2, start: 0, end: Infinity },
    { page: 0, start: 0, end: 7 },
    undefined,
  ])
  // In the order of the file the same anchor is the end of the selection, not its start.
  expect(on(3, [0, 1, 2, 3])).toEqual({ page: 3, start: 0, end: 5 })
  // Page 3 is not in this order, so there is no selection to place.
  expect(on(1, [0, 1, 2])).toBeUndefined()
})

test('a form that could not be read once is read again when it is next needed', async () => {
  const field = { name: 'Total' } as FormField
  // One answer for each request: the first fails, the second brings the field.
  const answers = [Promise.reject(new Error('busy')), Promise.resolve([field])]
  const form = new WholeForm({ ask: () => answers.shift() } as unknown as PdfReader, 1)
  await expect(form.read()).rejects.toThrow('busy')
  // No answer is left for the second of these reads, so it has to come from what the first one
  // kept.
  expect([await form.read(), await form.read()]).toEqual([[field], [field]])
})
