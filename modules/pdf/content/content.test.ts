/*
 * Feeds small hand-made pages and texts to the functions that part a page into texts, wrap changed
 * text, place a text in its cell and make room below one that grew, and compares the results with
 * exact values. Two fixtures keep the sums easy: ROOM measures a line by its count of letters, and
 * pageOf gives each letter a box of 5 by 10 points. The tests share no state that changes, so
 * their order is free.
 */
import { expect, test } from 'vitest'
import { placeInCell } from './cells'
import { riseInCell, roomBelow } from './make-room'
import { reasonText } from './reasons'
import { textBlocks } from './text-blocks'
import { writingPlace } from './writing-place'
import { goingOn, joinLines, wrapAnew, wrapText } from './wrap-text'

/** Eleven letters fit. */
const ROOM = { widthOf: (text: string) => text.length, roomIn: () => 11 }

// Each row holds the old lines, parted by '|', what the user does to the joined text, and the
// lines that must come out. 'the rent is' has eleven letters and just fits, while 'is always due'
// has thirteen, so 'due' goes down and stands before 'now'. 'ternative one' would have thirteen as
// well, so 'one' moves to the line below.
test('only lines in which something changed are written anew', () => {
  for (const [lines, change, wanted] of [
    ['one two|three four|five', (text: string) => text, 'one two|three four|five'],
    ['the rent is|due on time|each year', text => text.replace('rent', 'loan'), 'the loan is|due on time|each year'],
    ['the rent is|due on time|each year', text => text.replace('on time', 'on days'), 'the rent is|due on days|each year'],
    // What no longer fits goes on in the next lines, and those may need one more.
    ['the rent|is due now|each year', text => text.replace('is due', 'is always due'), 'the rent|is always|due now|each year'],
    // A line that gets short takes in what follows.
    ['the rent is|due on time|each year', text => text.replace('due on ', ''), 'the rent is|time each|year'],
    ['al\u0002|ternative', text => text, 'al-|ternative'],
    ['one al\u0002|ternative way|out', text => text.replace('way', 'one'), 'one al-|ternative|one out'],
    ['one two', text => `${text}\nthree`, 'one two|three'],
    ['one two', () => '', ''],
  ] as [string, (text: string) => string, string][]) {
    const old = lines.split('|')
    expect(wrapText(old, change(joinLines(old)), ROOM).join('|')).toBe(wanted)
  }
})

// After 'thre four', with nine letters, the word 'a' just fits into eleven. An ordinary line
// leaves it where it was, below; a stretched one takes it up, and 'five' stays alone.
test('a stretched line takes in what would leave wide gaps', () => {
  const wrapped = (isStretched: boolean): string =>
    wrapText(['one two', 'three four', 'a five'], 'one two thre four a five', { ...ROOM, isStretched }).join('|')
  expect(wrapped(false)).toBe('one two|thre four|a five')
  expect(wrapped(true)).toBe('one two|thre four a|five')
})

test('Chinese text ends its lines between any two letters, and a word without room is cut where that is wanted', () => {
  // Widths count letters, so a Chinese sign is as wide as a Latin one here. Eleven signs would fit
  // in the first line, but the twelfth is a comma, which would then begin the next. The sign
  // before it goes down with it, and ten remain.
  expect(wrapAnew('租金应于每月第一天支付，不得拖延。', ROOM)).toEqual(['租金应于每月第一天支', '付，不得拖延。'])
  expect(wrapAnew('a disestablishment', ROOM)).toEqual(['a', 'disestablishment'])
  expect(wrapAnew('a disestablishment', { ...ROOM, cutsWords: true })).toEqual(['a', 'disestablis', 'hment'])
})

// Each flag tells whether the line goes on in the next. `textEditsOf` gives a width to lines
// flagged true, so a last line, or one that the user has ended, must be false. The lines have to
// be found in the text again although 'al-' has a hyphen that the text lacks and 'first-' has one
// of its own.
test('lines that fill their column are told from those that end a paragraph', () => {
  for (const [text, lines, wanted] of [
    ['the rent is due', ['the rent is', 'due'], [true, false]],
    // The user has ended the first line.
    ['the rent is\ndue on time', ['the rent is', 'due on', 'time'], [false, true, false]],
    ['an alternative', ['an al-', 'ternative'], [true, false]],
    ['first-class post', ['first-', 'class post'], [true, false]],
  ] as const) {
    expect(goingOn(text, lines)).toEqual(wanted)
  }
})

/** Letters 5 wide and 10 high, from the left edge and the top. */
function pageOf(pieces: readonly (readonly [left: number, top: number, text: string])[]) {
  // Each join puts one '\n' into the text, and four zeros go into the boxes for it, so that the
  // box of the letter at n begins at 4n. Pieces must keep to characters of one UTF-16 unit: others
  // would take two places in the text but get one box.
  const text = pieces.map(([, , words]) => words).join('\n')
  const boxes = pieces.flatMap(([left, top, words], at) => [
    ...(at > 0 ? [0, 0, 0, 0] : []),
    ...Array.from(words).flatMap((_, letter) => [left + letter * 5, top, left + letter * 5 + 5, top + 10]),
  ])
  return { text, boxes: new Float32Array(boxes), toView: [1, 0, 0, 1, 0, 0] as const }
}

test('text along the side of the page is one text, which ends no line beside it', () => {
  const { text, boxes, toView } = pageOf([
    [0, 0, 'the rent is due in'],
    [0, 12, 'May and June'],
  ])
  const [up, down] = ['fls. 27', 'copy'].map((words, side) =>
    Array.from(words).flatMap((_, at) => (side === 0 ? [200, 95 - 5 * at, 210, 100 - 5 * at] : [300, 5 * at, 310, 5 * at + 5])),
  )
  // The first side text runs into 'the rent' with no line end between, so it must be told apart by
  // its boxes. The eight zeros are the boxes of '\r\n'.
  const page = {
    text: `fls. 27${text}\r\ncopy`,
    boxes: new Float32Array([...up!, ...boxes, ...Array<number>(8).fill(0), ...down!]),
    toView,
  }
  expect(textBlocks(page).map(({ lines, turn = '' }) => [turn, ...lines.map(line => line.text)].join('|'))).toEqual([
    '|the rent is due in|May and June',
    'up|fls. 27',
    'down|copy',
  ])
})

test('a word that is divided at the end of a line goes on in the next', () => {
  const { text, boxes, toView } = pageOf([
    [0, 0, 'the dyna\u0002'],
    [0, 12, 'mic types'],
  ])
  // PDFium gives no line end there.
  const page = { text: text.replace('\n', ''), boxes: new Float32Array([...boxes].toSpliced(9 * 4, 4)), toView }
  const [block] = textBlocks(page)
  expect(joinLines(block!.lines.map(line => line.text))).toBe('the dynamic types')
})

// Sixteen letters end at 80 and the comma begins at 79.9, so the two pieces overlap by a tenth of
// a point.
test('a line goes on behind the raised number of a note, also where a comma touches it', () => {
  const page = pageOf([
    [0, 0, 'the tenant pays1'],
    [79.9, 0, ', and leaves'],
  ])
  expect(textBlocks(page).map(({ lines }) => lines.map(({ text }) => text))).toEqual([['the tenant pays1, and leaves']])
})

test('the cursor stands in a paragraph where it stood on the page, also behind words that have changed', () => {
  const page = pageOf([
    [0, 0, 'Lease'],
    [0, 40, 'the tenant pays the dyna-'],
    [0, 52, 'mic rent each year'],
  ])
  const divided = { ...page, text: page.text.replace('-', '\u0002') }
  const block = textBlocks(divided).at(-1)!
  const text = joinLines(block.lines.map(line => line.text))
  // Each row gives the text as it is now, the word on the page at which the cursor is put, and
  // what must stand before it. With 'owner' for 'tenant' the text is one letter shorter, so a
  // plain count from the paragraph's start would be off by one.
  for (const [newText, word, before] of [
    [text, 'tenant', 'the '],
    [text, 'mic', 'the tenant pays the dyna'],
    [text, ' rent', 'the tenant pays the dynamic'],
    [text, 'the tenant', ''],
    [text.replace('tenant', 'owner'), 'rent', 'the owner pays the dynamic '],
  ] as const) {
    const place = writingPlace(divided, { lines: block.lines, newText }, divided.text.indexOf(word))
    expect(newText.slice(0, place)).toBe(before)
  }
  expect(writingPlace(divided, { lines: block.lines, newText: text }, divided.text.length)).toBe(text.length)
})

// The amounts share their right edge, 125, and the short words beside them their middle, 167.5.
// The heading runs from 107.5 to 152.5, so its middle is 130, as is that of the last line, which
// has 52 letters and is 260 wide.
test('amounts keep their end, headings and centred cells their middle, and all others their start', () => {
  const page = pageOf([
    [107.5, 0, 'Invoice 7'],
    [0, 40, 'The tenant pays what is due in May and June'],
    [0, 60, 'Rent'],
    [85, 60, '1.000,00'],
    [160, 60, 'one'],
    [0, 80, 'Water'],
    [95, 80, '150,00'],
    [157.5, 80, 'four'],
    [0, 100, 'Heating'],
    [100, 100, '15,00'],
    [162.5, 100, 'no'],
    [0, 120, 'The landlord sends a bill to the tenant in September'],
  ])
  const kept = (wanted: string | undefined): string[] =>
    textBlocks(page).flatMap(({ keeps, lines }) => (keeps === wanted ? lines[0]!.text : []))
  expect([kept('end'), kept('middle')]).toEqual([
    ['1.000,00', '150,00', '15,00'],
    ['Invoice 7', 'one', 'four', 'no'],
  ])
})

// The three items run from 35 to 65 and have their middle at 50, as do the two lines of twenty
// letters above. Nothing here may be taken as centred for that.
test('items whose bullets are pictures keep their start, also where lines that end early happen to have their middle', () => {
  const page = pageOf([
    [0, 0, 'Here are the grounds'],
    [0, 20, 'Here are the numbers'],
    [0, 40, 'The tenant pays all of the rent in May'],
    [35, 60, 'Unpaid'],
    [35, 80, 'Damage'],
    [35, 100, 'Sublet'],
    [0, 120, 'As we have told you already'],
  ])
  expect(textBlocks(page).filter(({ keeps }) => keeps)).toEqual([])
})

// The head, the date and the longest line of the letter end at 460, though they begin at 405, 310,
// 380 and 0. The two amounts end at 270, and two rows must be enough to tell that.
test('the date of a letter and the lines of its head keep their end, and so do two amounts of a bill', () => {
  const page = pageOf([
    [405, 0, 'REIS & SONS'],
    [310, 12, 'Solicitors in Porto, Faro, Lda'],
    [380, 60, 'Porto, 14 May 26'],
    [0, 100, 'The tenant has not paid the rent of May and June, and we ask him to do so within ten days of'],
    [0, 112, 'today.'],
    [0, 140, 'Rent'],
    [230, 140, '1.084,30'],
    [0, 160, 'Water'],
    [240, 160, '120,00'],
  ])
  expect(textBlocks(page).map(({ lines, keeps }) => `${lines.length} ${keeps}`)).toEqual([
    ...Array<string>(3).fill('1 end'),
    '2 undefined',
    '1 undefined',
    '1 end',
    '1 undefined',
    '1 end',
  ])
})

// The lines follow each other at 12 points, so distance parts none of them. 'V. Exa.', 'A. Sousa'
// and 'p. 45' look much like numbered items, but the first four lines must stay together, while
// 'a)' and 'b)' begin texts.
test('abbreviations and initials at the start of a line part no paragraph, and items do', () => {
  const lines = [
    'Exmo. Colega, venho comunicar a',
    'V. Exa. que o Dr. Reis, a Dra.',
    'A. Sousa e outros, cf. o doc.',
    'p. 45, vão pagar os meses em',
    'a) Maio, e',
    'b) Junho',
  ]
  const page = pageOf(lines.map((line, at) => [0, 12 * at, line] as const))
  expect(textBlocks(page).map(block => block.lines.length)).toEqual([4, 1, 1])
})

// 'four parts.' ends at 85 where the line above reaches 165, so the text that follows at the same
// distance is a new paragraph. The line at 15 belongs to the item above: the first three
// characters of that, '1. ', are 15 wide.
test('lines that go on belong to one paragraph; numbers, short lines and other sizes part them', () => {
  const page = pageOf([
    [0, 0, '3.1'],
    [30, 0, 'The tenant pays the rent in'],
    [30, 12, 'four parts.'],
    [30, 24, 'The landlord sends a bill to'],
    [30, 36, 'the tenant'],
    [0, 80, 'Far below'],
    [0, 120, 'him; and'],
    [0, 132, 'The second party is the tenant'],
    [0, 160, '1. The tenant pays what the'],
    [15, 172, 'landlord asks.'],
  ])
  expect(textBlocks(page).map(({ lines }) => lines.map(({ text }) => text).join('|'))).toEqual([
    '3.1',
    'The tenant pays the rent in|four parts.',
    'The landlord sends a bill to|the tenant',
    'Far below',
    'him; and',
    'The second party is the tenant',
    '1. The tenant pays what the|landlord asks.',
  ])
})

test('each item of a list is a text of its own, also where all of them are as long', () => {
  const lists = pageOf([
    [0, 0, '• the rent is due in May'],
    [0, 12, '• the rest is due in June'],
    [0, 60, '•'],
    [20, 60, 'radio button 1'],
    [0, 72, '•'],
    [20, 72, 'radio button 2'],
  ])
  const found = textBlocks(lists).map(({ lines }) => lines.map(({ text }) => text).join('|'))
  expect(found).toEqual(['• the rent is due in May', '• the rest is due in June', '•', 'radio button 1', '•', 'radio button 2'])
  // Fonts of signs have their bullets where others have letters and marks.
  for (const bullet of ['!', '§', '▪', '\uE00A', 'o']) {
    // The second item begins 12 below the last line of the first, as far as the lines within an
    // item lie apart. Distance does not part them, so the bullet at the left must.
    const items = [0, 24].flatMap(top => [
      [0, top, bullet] as const,
      [20, top, 'the rent is due'] as const,
      [20, top + 12, 'in May'] as const,
    ])
    expect(textBlocks(pageOf(items)).map(({ lines }) => lines.length)).toEqual([1, 2, 1, 2])
  }
})

test('cells that stand close to each other, and the lines of an address, are texts of their own', () => {
  const row = (top: number, date: string, work: string, amount: string) => [
    [0, top, date] as const,
    [56, top, work] as const,
    [200, top, amount] as const,
  ]
  const page = pageOf([
    ...row(0, '02/12/2025', 'Claim', '1.170,00'),
    ...row(20, '05/12/2025', 'Two calls with the client', '360,00'),
    [0, 40, 'Total:'],
    [56, 40, 'two days'],
    [0, 80, 'Ana Reis'],
    [0, 92, 'Rua Direita 5'],
    [0, 104, 'Porto'],
    [0, 140, 'the tenant pays the rent on the first working'],
    [0, 152, 'day of every month and no party may deduct it'],
    [0, 190, '2. The rent is due with interest:'],
    [20, 202, 'a. from the due date and until it is paid'],
  ])
  expect(textBlocks(page).map(({ lines }) => lines.map(({ text }) => text).join('|'))).toEqual([
    '02/12/2025',
    'Claim',
    '1.170,00',
    '05/12/2025',
    'Two calls with the client',
    '360,00',
    'Total:',
    'two days',
    'Ana Reis',
    'Rua Direita 5',
    'Porto',
    'the tenant pays the rent on the first working|day of every month and no party may deduct it',
    '2. The rent is due with interest:',
    'a. from the due date and until it is paid',
  ])
})

test('an address that is set further in has a text in each line, and so has a form whose cells are empty', () => {
  const page = pageOf([
    [0, 0, 'please sign this form and send it to the landlord at'],
    [0, 12, 'this address:'],
    [30, 30, 'Ana Reis, Lda.'],
    [30, 42, 'Rua Direita'],
    [30, 54, '4000-123 Porto'],
    [5, 80, 'Full name'],
    [5, 95, 'Mailing address'],
    [0, 120, 'you accept these terms for all that you send to us now'],
    [0, 132, 'and later on.'],
  ])
  expect(textBlocks(page).map(({ lines }) => lines.length)).toEqual([2, 1, 1, 1, 1, 1, 2])
})

test('what a statement says of its owner has a text in each line, also where the next word would have no room', () => {
  const said = ['Owner: Ana Reis, Lda.', 'Account: 0651 0001 2345', 'IBAN: PT50 0035 0651 0001 2345', 'Period: 2026-11-01 to 2026-11-30']
  const address = ['Ana Reis & Filhos, Lda.', 'Rua de Santa Catarina 801', '4000-123 Porto']
  const owners = ['Tenant: Ana Reis and sons', 'Landlord: Rui Sousa and sons']
  const below = (texts: readonly string[], top: number) => texts.map((text, at) => [0, top + 12 * at, text] as const)
  const wide = 'the tenant pays the rent on the first working day of every month, and no party may deduct what the other owes'
  const page = pageOf([...below(said, 0), ...below(address, 70), ...below(owners, 130), [0, 180, wide]])
  expect(textBlocks(page).map(({ lines }) => lines.map(({ text }) => text).join('|'))).toEqual([...said, ...address, ...owners, wide])
})

test('a cell of two lines is one text, whose neighbours stand at half its height, and a cell ends where the next one begins', () => {
  const page = pageOf([
    [0, 7, '02/11/2026'],
    [56, 0, 'Opinion on the contract, on'],
    [56, 13, 'penalties'],
    [200, 7, '4,50'],
    [0, 40, '09/11/2026'],
    [56, 40, 'Meeting'],
    [200, 40, '1,25'],
  ])
  const found = textBlocks(page)
  expect(found.map(({ lines }) => lines.map(({ text }) => text).join('|'))).toEqual([
    '02/11/2026',
    'Opinion on the contract, on|penalties',
    '4,50',
    '09/11/2026',
    'Meeting',
    '1,25',
  ])
  // 'Meeting' ends at 91 and the next cell begins at 200. The room must reach almost there, but
  // the exact margin is left open.
  const { roomTo } = found.find(({ lines }) => lines[0]!.text === 'Meeting')!
  expect([roomTo! > 190, roomTo! < 200]).toEqual([true, true])
})

test('each amount, date and entry of a statement is a text of its own, however near its columns and rows are', () => {
  const row = (top: number, entry: string, paid: string, left: string) => [
    [0, top, '01-07-2024'] as const,
    [56, top, '02-07-2024'] as const,
    [112, top, entry] as const,
    [300 - paid.length * 5, top, paid] as const,
    [350 - left.length * 5, top, left] as const,
  ]
  const rows = [
    row(0, 'Fee of the court in Porto', '306,00', '5.194,15'),
    row(13, 'Rent for the office in July', '1.850,00', '3.344,15'),
    row(26, 'Paid by the client in cash', '15,00', '3.359,15'),
  ]
  const sums = [[200, 60, 'Net £3,200.00'] as const, [200, 72, 'VAT £640.00'] as const]
  const found = textBlocks(pageOf([...rows.flat(), ...sums])).map(({ lines }) => lines.map(({ text }) => text).join('|'))
  expect(found).toEqual([...rows.flat(), ...sums].map(([, , text]) => text))
})

test('cells below each other are texts of their own, and so is what stands above a table', () => {
  const table = pageOf([
    [0, 0, 'Cities'],
    ...[12, 24].flatMap(top => [[0, top, 'Vienna'] as const, [100, top, 'EUR'] as const, [200, top, '8,935'] as const]),
  ])
  expect(textBlocks(table).map(({ lines }) => lines.length)).toEqual([1, 1, 1, 1, 1, 1, 1])
})

test('a text is stretched where its full lines end at one place, and amounts are none', () => {
  const lines = [
    'the tenant pays the rent',
    'on the first working day',
    'of every month',
    'and no party may deduct',
    'what the other one owes',
  ]
  const endsOf = (pieces: Parameters<typeof pageOf>[0]) => textBlocks(pageOf(pieces)).map(({ fullTo }) => fullTo)
  const below = (words: readonly string[], right?: number) =>
    words.map((text, at) => [right === undefined ? 0 : right - text.length * 5, at * 12, text] as const)
  // Padding brings the lines other than 'of every month' to 24 letters, so that they end at 120.
  // That one stays at 14 letters and ends the first paragraph.
  const full = lines.map(text => (text.startsWith('of') ? text : text.padEnd(24, 's')))
  expect(endsOf([...below(full), [0, 90, 'Signed']])).toEqual([120, 120, 120])
  // Headings and cells are no measure of it, however many there are.
  const short = Array.from({ length: 12 }, (_, at) => [0, 90 + 30 * at, 'Clause'] as const)
  expect(endsOf([...below(full), ...short])[0]).toBe(120)
  const none = expect.not.arrayContaining([expect.any(Number)]) as unknown
  expect(endsOf(below(lines.map((text, at) => text + 's'.repeat(at * 2))))).toEqual(none)
  // These end at 100 one and all, but amounts set to the right are no stretched text.
  expect(endsOf(below(['12', '1 250', '30', '7'], 100))).toEqual(none)
})

test('the lines of one column go on, however wide the next column is', () => {
  const columns = [0, 12, 24, 36].flatMap(top => [[0, top, 'ten letters'] as const, [100, top, 'a much longer line'] as const])
  expect(textBlocks(pageOf(columns)).map(({ lines }) => lines.length)).toEqual([4, 4])
})

// The quotation's full lines have 32 letters and run from 50 to 210, while the text around it
// reaches 295. Measured by the wider edge, each of them would look like a short last line.
test('a quotation is one text, whose full lines end before those around it', () => {
  const text = 'the tenant pays what is due in May and in June of each year'
  const quoted = [
    'the rent is due on the first day',
    'of each month and is paid by the',
    'tenant who has no right to delay',
    'it for any reason that may arise',
    'later.',
  ]
  const below = (lines: readonly string[], left: number, top: number) => lines.map((words, row) => [left, top + row * 12, words] as const)
  const page = pageOf([...below([text, text, text], 0, 0), ...below(quoted, 50, 50), ...below([text, text, text], 0, 124)])
  expect(textBlocks(page).map(({ lines }) => lines.length)).toEqual([3, 5, 3])
})

test('the last item of a list ends where a table above it has cells that end a little further right', () => {
  const page = pageOf([
    ...[0, 12, 24].map(top => [0, top, 'the tenant pays the rent on the first day of every month'] as const),
    ...[60, 75, 90].flatMap(top => [[0, top, 'Rent'] as const, [110, top, '01/03/24'] as const, [260, top, 'EUR'] as const]),
    [20, 120, '1. The landlord has keys.'],
    [20, 132, '2. The tenant has a key.'],
    [0, 148, 'Porto, 20 February'],
  ])
  const found = textBlocks(page).map(({ lines }) => lines.map(({ text }) => text).join('|'))
  expect(found.slice(-3)).toEqual(['1. The landlord has keys.', '2. The tenant has a key.', 'Porto, 20 February'])
})

test('text below a paragraph that grew goes down as far as it must, with its numbers, and never over the foot of the page', () => {
  const text = (name: string, left: number, top: number, right = 500) => ({ name, box: [left, top, right, top + 20] as const })
  // '1.2' is left of the text that grew but beside 'next', so it goes along with that. 'aside'
  // begins at 520, beyond the right edge of 500, and stays. 'foot' is the limit, at 760.
  const [number, next, far, aside, foot] = [
    text('1.2', 40, 130, 60),
    text('next', 100, 130),
    text('far', 100, 300),
    text('aside', 520, 130, 600),
    text('foot', 290, 760, 310),
  ]
  // It ended at 120, and the next one began 10 below that.
  const moved = (bottom: number) => {
    const moves = roomBelow([100, 100, 500, bottom], 120, [foot!, next!, number!, far!, aside!], 800)
    return moves && Object.fromEntries([...moves].map(([{ name }, down]) => [name, down]))
  }
  expect(moved(120)).toEqual({})
  expect(moved(160)).toEqual({ '1.2': 40, next: 40 })
  // Wide gaps give way first.
  expect(moved(260)).toEqual({ '1.2': 140, next: 140, far: 26 })
  // A full page brings its paragraphs closer to each other.
  expect(moved(688)).toEqual({ '1.2': 563, next: 563, far: 431 })
  // At 688 'next' lies from 693 to 713 and 'far' from 731 to 751, still above 760. At 700 the two,
  // each 20 high, would have 60 points with their gaps, and the move is refused.
  expect(moved(700)).toBeUndefined()
})

test('the rows of a table do not leave their lines for a text that grew above them, or above some of their cells', () => {
  const at = (left: number, top: number) => ({ box: [left, top, left + 50, top + 10] as const })
  const [near, ...row] = [at(200, 112), at(0, 140), at(70, 140), at(200, 140)]
  // Up to 120, the text pushes 'near' from 112 to 122, and it ends at 132, above the row at 140.
  // Up to 134 it would end beyond 140, and the whole move is refused, as the row stays where it
  // is.
  const room = (bottom: number) => roomBelow([200, 100, 250, bottom], 110, [near!, ...row], 800)
  expect([...room(120)!]).toEqual([[near, 10]])
  expect(room(134)).toBeUndefined()
  expect(roomBelow([0, 100, 250, 134], 110, row, 800)).toEqual(new Map())
  // A bottom of 134 stays above the row and moves nothing, which is an empty map; one of 145 would
  // cross it, and that is undefined. Callers must tell the two apart.
  expect(roomBelow([0, 100, 250, 145], 110, row, 800)).toBeUndefined()
  // A wide heading below the cell that grew does not go down over the first row of its own table.
  const heading = { box: [0, 115, 250, 125] as const }
  expect(roomBelow([200, 100, 250, 125], 110, [heading, at(0, 130)], 800)).toBeUndefined()
})

test('clauses in two languages stay beside each other when one of them grows', () => {
  // Three rows of four columns. The text that grew is in the second column, from 110 to 122, yet
  // the first two rows go down by 12 as a whole. The second then ends at 152, so the row at 190
  // can stay.
  const clauses = [112, 130, 190].flatMap((top, at) =>
    [`1.${at}.`, 'Next clause', `1.${at}.`, 'Cláusula seguinte'].map((text, column) => {
      const box = [100 * column, top, 100 * column + 50, top + 10] as const
      return { box, block: { lines: [{ text, box }] } }
    }),
  )
  const foot = { box: [300, 780, 350, 790] as const }
  const moves = roomBelow([100, 100, 150, 122], 110, [...clauses, foot], 800)!
  expect([...clauses, foot].map(text => moves.get(text) ?? 0)).toEqual([12, 12, 12, 12, 12, 12, 12, 12, 0, 0, 0, 0, 0])
})

// The grown text lies from 110 to 134, and each number is the top of a line across the cell. A
// lower line at 128 runs through the text, so it rises if there is room above. Without lines, or
// with the lower one at 140, it stays; with the upper one at 109, or none above, the result is
// undefined.
test('a text that gets a second line moves up in its cell, if that has room', () => {
  const rise = (...lines: number[]) =>
    riseInCell(
      [10, 110, 90, 134],
      122,
      12,
      lines.map(y => [0, y, 100, y + 1]),
    )
  expect(rise(100, 128)).toBeCloseTo(3.6)
  expect([rise(), rise(100, 140), rise(109, 128), rise(128)]).toEqual([0, 0, undefined, undefined])
})

test('a text keeps the side of its cell at which it stands, and has the room up to the other one', () => {
  const side = (x: number, top: number) => [x, top, x + 1, top + 20] as const
  // The text's middle is at 116, so the upright lines from 105 to 125 count; the one at 100 begins
  // lower, at 130, and the last rule is flat. Of those that count, the nearest on either side
  // bound the cell: 4 to 5 and 120 to 121. With the padding of 2, the room is from 7 to 118.
  const rules = [side(-100, 105), side(4, 105), side(200, 105), side(120, 105), side(100, 130), [5, 115, 300, 116] as const]
  const place = (left: number, right: number) => placeInCell([left, 110, right, 122], undefined, rules)
  expect(place(10, 90)).toEqual({ keeps: undefined, roomTo: 118 })
  // 60 points are free before it and 1 behind, which means `end` at a height of 12. The room to
  // the left is mirrored: 67 + 117 - 7 = 177.
  expect(place(67, 117)).toEqual({ keeps: 'end', roomTo: 177 })
  // 45.5 points are free on either side, so it is centred, and 52.5 + 2 * 55.5 = 163.5.
  expect(place(52.5, 72.5)).toEqual({ keeps: 'middle', roomTo: 163.5 })
  // No line stands beside this text, so both sides are infinite; what the caller passed is kept,
  // and the room has no end.
  expect(placeInCell([10, 10, 90, 22], 'end', rules)).toEqual({ keeps: 'end', roomTo: Infinity })
})

test('texts between which a line is drawn are cells, and so are amounts whose currency has letters', () => {
  const found = (...page: Parameters<typeof textBlocks>) => textBlocks(...page).map(({ lines }) => lines.map(({ text }) => text).join('|'))
  const letters = 'one more call with the client'
  const { boxes, toView } = pageOf([[0, 0, letters]])
  const page = { text: letters, boxes, toView }
  expect(found(page)).toEqual([letters])
  // 'call' ends at 65 and 'with' begins at 70. The line from 67 to 68 is between them, and from -2
  // to 12 it crosses the middle of the letters at 5, as isParted asks.
  expect(found(page, [[67, -2, 68, 12]])).toEqual(['one more call', 'with the client'])
  const amounts = [0, 15, 30].flatMap(top => [[0, top, 'R$ 120,00'] as const, [52, top, 'R$ 450,00'] as const])
  expect(found(pageOf([...amounts, [52, 45, 'R$ 990,00']]))).toEqual([...amounts.map(([, , text]) => text), 'R$ 990,00'])
})

test('the words of a line that is stretched to its column are one text, and what the writer has put on the next line is another', () => {
  // The full lines end at 180. 'everlasting' ends at 105 and 'contracts' begins at 135, yet they
  // are one line, as are the three names with 37.5 points between them. The names reach 180 too,
  // but 'Lawyer', 12 below, is still a text of its own.
  const page = pageOf([
    [50, 100, 'the rent is due in May and'],
    [50, 112, 'later on in each and every'],
    [50, 124, 'month that the two parties'],
    [50, 136, 'everlasting '],
    [135, 136, 'contracts'],
    [50, 148, 'notwithstanding its nature'],
    [50, 172, 'Ann '],
    [102.5, 172, 'Lee '],
    [155, 172, 'Smith'],
    [50, 184, 'Lawyer'],
  ])
  expect(textBlocks(page).map(({ lines }) => lines.map(({ text }) => text).join('|'))).toEqual([
    'the rent is due in May and|later on in each and every|month that the two parties|everlasting contracts|notwithstanding its nature',
    'Ann Lee Smith',
    'Lawyer',
  ])
})

test('lines that stand further apart than those of longer texts are texts of their own', () => {
  const page = pageOf([
    [50, 100, 'Subject: payment of the bill of May'],
    [50, 117, 'Dear Sir or Madam,'],
    [50, 140, 'we ask you to pay the bill that we have'],
    [50, 152, 'sent in May, within two weeks, to the'],
    [50, 164, 'account that is named there.'],
    [50, 187, 'It was signed by both of the parties.'],
    [50, 203, 'Signed by Reed Ltd'],
  ])
  expect(textBlocks(page).map(({ lines }) => lines.length)).toEqual([1, 1, 3, 1, 1])
})

test('texts in two languages side by side keep their last lines, and each box to tick has its own words', () => {
  const clause = (left: number, top: number, ends: string): (readonly [number, number, string])[] => [
    [left, top, 'the parties agree on this text'],
    [left, top + 12, 'and will keep it safe as it is'],
    [left, top + 24, ends],
  ]
  const both = [100, 150, 200].flatMap(top => [...clause(50, top, 'for good'), ...clause(220, top, 'for ever')])
  expect(textBlocks(pageOf(both)).map(({ lines }) => lines.length)).toEqual([3, 3, 3, 3, 3, 3])
  const boxes = ['a lawyer for the case', 'the costs of a lawyer', 'a judge'].flatMap((what, row) => [
    [50, 100 + 30 * row, `☐ ${what}`] as const,
    [172, 100 + 30 * row, '☒ no fees to be paid'] as const,
  ])
  expect(textBlocks(pageOf(boxes)).map(({ lines }) => lines[0]!.text)).toEqual(boxes.map(([, , words]) => words))
  // The next part of a form.
  const form = pageOf([
    [50, 100, '88 Long Street, 4710 Braga'],
    [50, 116, '2. WHAT IS ASKED FOR'],
  ])
  expect(textBlocks(form)).toHaveLength(2)
})

test('whoever wants to change Arabic text reads that its script is why that cannot be done', () => {
  // The same refusal gets two reasons, as the text that was to be changed decides between them.
  const refused = { code: 'text-not-found' } as const
  expect([reasonText(refused, 'عقد إيجار'), reasonText(refused, 'a lease')]).toEqual(['scriptNotWritten', 'textNotFound'])
})
