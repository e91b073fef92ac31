/*
 * Draws small PDF pages by hand, runs them through the whole layout analysis and compares the
 * intermediate document that comes out. Content streams are put together as strings, `analysed`
 * turns them into a document, and `shown` makes one line of text of a block, so that expectations
 * stay readable. The cases go from tagged paragraphs over forms, drawings, running headers and
 * page breaks to scans, annotations, workbooks and slides. Much rests on exact coordinates: y
 * grows upwards, and a few points more or less can change how lines are grouped. Extra `objects`
 * are numbered from 6 on, which is what references such as `6 0 R` count on.
 */
import { expect, test } from 'vitest'
import { PAGE_MARK } from '../../../../common'
import { area, lines, pdfStream, rule, taggedPages, text } from '../../../../test/fakes/pdf'
import { analysed, shown, shownPage } from '../../../../test/fakes/pdf-layout'
import type { OcrEngine, OcrResult } from '../../ocr'
import type { IrDocument } from '../records'

/**
 * Begins in lower case and ends without a full stop, so that by itself it looks neither like the
 * start nor like the end of a paragraph. Cutting it to 70, 79 or 80 characters falls at the end of
 * a word.
 */
const PROSE = 'the seller shall deliver to the buyer all the documents that relate to the said property within thirty days from'

/**
 * Takes nothing but `irPages`, so a test can also hand over an object that holds no more than
 * those.
 */
function pageTexts({ irPages }: IrDocument): string[][] {
  return irPages.map(page => page.blocks.map(shown))
}

/** Pages with a head and a foot; what a function gives for each page stands there. */
function pages(count: number, head: (page: number) => string, foot: (page: number) => string): string[] {
  // The numbers given to `head` and `foot` begin at 1, not at 0. The body stands far from both
  // edges, so it cannot be taken for a part of either.
  return Array.from({ length: count }, (_, index) => text(50, 770, head(index + 1)) + text(50, 400, 'Body') + text(50, 30, foot(index + 1)))
}

test('a tagged document tells its paragraphs, also over pages, unless it makes one of each line', async () => {
  const textsOf = async (elements: Parameters<typeof taggedPages>[0]) => pageTexts(await analysed(...taggedPages(elements)))
  // Neither gaps nor short lines part them, and each line begins and ends like a sentence.
  const sentence = (y: number, name: string): string => text(50, y, `${name} ${PROSE} her.`)
  // The lines follow each other at an even 12 pt, also from one element to the next: 750, 738,
  // 726, 714 and so on down to 126. So the tags alone can tell where a paragraph ends.
  const first: [string, string][] = [
    ['P', sentence(750, 'Ana')],
    ['P', sentence(738, 'Eva') + sentence(726, 'Ida')],
    ['P', Array.from({ length: 50 }, (_, at) => sentence(714 - at * 12, 'Lea')).join('')],
  ]
  const found = await textsOf([
    first,
    [
      ['', sentence(700, 'Mia')],
      ['P', sentence(688, 'Zoe')],
    ],
  ])
  // The third block has 51 lines: 50 of its own and one that came over from the second page, where
  // a single line remains.
  expect(found.map(page => page.map(block => block.split(' / ').length))).toEqual([[1, 2, 51], [1]])
  // Five elements of one line each, at the same even pitch. Tags like these say nothing about
  // paragraphs, so the lines must come out as one block.
  const lineByLine = await textsOf([Array.from({ length: 5 }, (_, at) => ['P', text(50, 750 - at * 12, `${PROSE} her`)])])
  expect(lineByLine.map(page => page.length)).toEqual([1])
})

test('a tagged document tells its lists, also of a single item, and no line within an item is one', async () => {
  const item = text(50, 750, `1. ${PROSE}`) + text(50, 738, `b. ${PROSE}`)
  // The same two lines are read twice, and the tag makes the difference. As `LI` the label `1.` is
  // parted from the words, while `b.` stays a plain line within the item; as `P` even `1.` remains
  // text.
  expect(pageTexts(await analysed(...taggedPages([[['LI', item]]])))).toEqual([[`1.0: ${PROSE} / b. ${PROSE}`]])
  expect(pageTexts(await analysed(...taggedPages([[['P', item]]])))).toEqual([[`1. ${PROSE} / b. ${PROSE}`]])
})

test('a form whose cells hold many texts keeps each at its place, and in a workbook in its column', async () => {
  // Four texts a row, beginning at x 60, 170, 280 and 390. The ten rows go down from y 690 to 510
  // in steps of 20.
  const row = (index: number): string =>
    [`${index + 1}`, 'Wages', `${index + 1}a`, 'Tax'].map((words, column) => text(60 + column * 110, 690 - index * 20, words)).join('')
  const frame = [50, 550].map(x => rule(x, 480, x, 710)).concat([480, 710].map(y => rule(50, y, 550, y)))
  // The inner rules part only the strip below y 520. The nine rows from 690 to 530 thus share one
  // large cell, which is what makes a table of little use here.
  const content = [...frame, rule(300, 480, 300, 520), rule(50, 520, 550, 520), ...Array.from({ length: 10 }, (_, at) => row(at))].join('')
  const [page] = (await analysed([content])).irPages
  // Ten rows of four texts make 40 blocks. Were the texts of a cell run together, there would be
  // far fewer.
  expect([page!.canvas, page!.bgRender !== undefined, page!.blocks.length, shown(page!.blocks[1]!)]).toEqual([true, true, 40, 'Wages'])
  // Dots that lead to a field are drawn with its label; a sign by itself is a part of the picture.
  const led = `${content}BT /F1 10 Tf 60 486 Td [(Sum of all wages)-1500(.)-1500(.)-1500(.)] TJ ET ${text(320, 486, '>')}`
  // Each -1500 moves the pen 15 pt to the right at size 10, so the dots stand wide apart. They
  // belong to the label's text object, which has letters, and so `isOutsideGround` keeps them; the
  // `>` has an object of its own. `joinLeaders` and `spreadLeader` then give the dots as one text
  // with blanks between.
  const blocks = (await analysed([led])).irPages[0]!.blocks.map(shown)
  expect(blocks.slice(40)).toEqual(['Sum of all wages', '. . .'])
  // What somebody has typed onto the form is text as well, and in the picture no more than the rest.
  const objects = [
    pdfStream(text(5, 5, 'Received'), '/Type/XObject/Subtype/Form/BBox[0 0 100 20]/Resources 5 0 R'),
    '<</Type/Annot/Subtype/FreeText/F 4/Rect[60 720 160 740]/AP<</N 6 0 R>>>>',
  ]
  // The look of the annotation is object 6 and the annotation itself 7, hence the numbers in `/AP`
  // and `/Annots`.
  const [typedOn] = (await analysed([{ content, entries: '/Annots[7 0 R]' }], { objects })).irPages
  expect(typedOn!.blocks.map(shown)).toContain('Received')
  // Equal bytes show that the typed word was left out of the ground. Otherwise it would be seen
  // twice, once in the picture and once as the text over it.
  expect(Buffer.from(typedOn!.bgRender!.data).equals(page!.bgRender!.data)).toBe(true)
  // Its head stays on it: the picture would hide that of the document.
  const two = await analysed([1, 2].map(() => text(60, 770, 'Tax form', 16) + content))
  // A head on both pages would normally become a header. `readPage` calls `putBack` before it
  // places the form, so the head is a block on each page and no header entry is left.
  expect([two.furnitureHf, ...two.irPages.map(({ blocks }) => blocks.map(shown).includes('Tax form'))]).toEqual([[], true, true])
  // With `cellData` no picture is drawn and `tableOf` makes one table. The texts begin at four
  // places, 60, 170, 280 and 390, which gives four columns, and each line of texts becomes a row.
  const [sheet] = (await analysed([content], { cellData: true })).irPages
  expect(sheet!.blocks.map(shown)[0]).toMatch(/^table: 1 \| Wages \| 1a \| Tax; 2 \| Wages \| 2a \| Tax; /)
  // Lists are no such texts.
  const items = Array.from(
    { length: 22 },
    (_, at) => text(60, 690 - at * 9, `${'abcdefghijklmnopqrstuv'[at]}.`) + text(80, 690 - at * 9, 'Item'),
  )
  // Here the middle rule runs the full height, so there are two tall cells. The left one holds 44
  // short texts, more than the form above had in its large cell, but they are labels with their
  // items, and the page has to stay a table.
  const list = [...frame, rule(300, 480, 300, 710), ...items, text(310, 690, 'Remarks')].join('')
  expect((await analysed([list])).irPages[0]!.blocks.map(({ kind }) => kind)).toEqual(['table'])
})

test('a page of fields keeps their boxes, buttons and lists, and what was written into them is text', async () => {
  const box = '0.5 0.5 99 19 re S '
  const field = (at: number, entries: string): string =>
    `<</Type/Annot/Subtype/Widget/F 4/Rect[100 ${600 - 40 * at} 200 ${620 - 40 * at}]${entries}>>`
  const look = (content: string): string => pdfStream(content, '/Type/XObject/Subtype/Form/BBox[0 0 100 20]/Resources 5 0 R')
  // Objects 6 to 8 are the looks: an empty box, a box with a filled part, and a box with `value`
  // in it. Objects 9 to 12 are the fields, and the order of this array must agree with the
  // references in them.
  const form = (value: string, last: string) => {
    const objects = [
      look(box),
      look(`${box}0 0 1 rg 0 0 50 20 re f`),
      look(box + text(5, 5, value)),
      field(0, `/FT/Tx/T(a)/V(${value})/AP<</N 8 0 R>>`),
      field(1, '/FT/Tx/T(b)/AP<</N 6 0 R>>'),
      field(2, '/FT/Ch/T(c)/Opt[(One)]/V(One)/AP<</N 7 0 R>>'),
      field(3, last),
    ]
    // The same references serve twice: as annotations of the page and as fields of the form.
    const fields = '[9 0 R 10 0 R 11 0 R 12 0 R]'
    return analysed([{ content: text(100, 700, 'Who signs'), entries: `/Annots${fields}` }], {
      objects,
      catalog: `/AcroForm<</Fields${fields}>>`,
    })
  }
  // `/AS/Off` picks object 6 of the two looks, the empty box.
  const button = '/FT/Btn/Ff 32768/T(d)/AS/Off/AP<</N<</Off 6 0 R/On 7 0 R>>>>'
  // `isMostlyFields` asks for four fields where the page has words of its own, and there are four.
  // The letters are few enough, too: `Who signs` and `Ana` have 11, and 50 × 4 = 200 would be
  // allowed.
  const [empty, filled, without] = await Promise.all([form('', button), form('Ana', button), form('', '/FT/Tx/T(d)')])
  expect(filled.irPages[0]!.blocks.map(shown)).toEqual(['Who signs', 'Ana'])
  const picture = ({ irPages: [page] }: typeof empty) => Buffer.from(page!.bgRender!.data)
  expect(picture(filled).equals(picture(empty))).toBe(true)
  // Without a look the fourth field draws no box, so the picture must differ. This also proves
  // that the comparison before it can tell two pictures apart.
  expect(picture(without).equals(picture(empty))).toBe(false)
  // Where nothing else is on the page, a single field is enough.
  const objects = [look(box), field(0, '/FT/Tx/T(a)/V(Ana)/AP<</N 6 0 R>>')]
  // The look draws nothing but the box, so `Ana` can come only from the value of the field. As no
  // letter belongs to a text object, `isMostlyFields` is content with one field.
  const [alone] = (await analysed([{ content: '', entries: '/Annots[7 0 R]' }], { objects, catalog: '/AcroForm<</Fields[7 0 R]>>' }))
    .irPages
  expect([alone!.bgRender !== undefined, ...alone!.blocks.map(shown)]).toEqual([true, 'Ana'])
})

test('nothing that a page draws is lost: a plot keeps its words at their places, a text has drawings behind it', async () => {
  const curve = (x: number, y: number) => `2 w ${x} ${y} m ${x + 20} ${y + 200} ${x + 180} ${y + 150} ${x + 200} ${y} c S\n`
  // A grid of 30 by 30 squares, each 13 pt wide and with a green of its own, so that neighbours
  // cannot be taken for one area of a single colour.
  const cells = Array.from({ length: 900 }, (_, at) =>
    area(100 + (at % 30) * 13, 200 + Math.floor(at / 30) * 13, 13, 13, `1 ${at / 900} 0`),
  )
  const names = text(60, 300, 'Low') + text(60, 500, 'High')
  for (const plot of [cells.join(''), curve(100, 300) + curve(250, 350)]) {
    const [page] = (await analysed([plot + names])).irPages
    expect([page!.canvas, page!.bgRender !== undefined, ...page!.blocks.map(shown)]).toEqual([true, true, 'Low', 'High'])
  }
  const prose = lines(50, 700, Array(12).fill(PROSE))
  const { irPages: written, warnings } = await analysed([prose + curve(300, 300)])
  // The page stays flowing text: no canvas, one block of prose, and the curve as a single picture
  // behind it. The empty list of warnings means that nothing was reported as lost.
  expect([written[0]!.canvas, written[0]!.blocks.length, written[0]!.decorImages?.length, warnings]).toEqual([undefined, 1, 1, []])
  // One path of 399 short strokes, a quarter of a point apart in x, as a pen on a tablet leaves
  // them. It has to become one picture, not hundreds.
  const pen = Array.from({ length: 400 }, (_, at) => `${300 + at / 4} ${300 + 20 * Math.sin(at / 60)} ${at === 0 ? 'm' : 'l'}`).join(' ')
  expect((await analysed([`${prose}${pen} S`])).irPages[0]!.decorImages).toHaveLength(1)
  const [empty] = (await analysed([''])).irPages
  expect([empty!.bgRender, empty!.canvas]).toEqual([undefined, undefined])
})

test('what stands on nearly all pages becomes a header or footer, the rest stays where it is', async () => {
  // Each row holds a name, the pages, the headers and footers expected, and the texts left on the
  // first page. Where no header is expected, the words usually stay in the text. The exception is
  // the numbers 7, 8, 9: they are taken off the pages although no footer stands for them.
  for (const [what, document, headers, firstPage] of [
    [
      'a title and page numbers',
      pages(
        4,
        () => 'Lease',
        page => `Page ${page} of 4`,
      ),
      ['Lease', 'Page # of 4'],
      ['Body'],
    ],
    [
      'a letterhead of several lines, whole',
      Array.from({ length: 4 }, () => lines(50, 780, ['Costa Lda.', 'Rua do Ouro', 'Lisboa', 'Tel. 213']) + text(50, 400, 'Body')),
      ['Costa Lda.', 'Rua do Ouro', 'Lisboa', 'Tel. 213'],
      ['Body'],
    ],
    [
      'no sentence that stands on all pages below their own headings',
      ['Rent', 'Term', 'Costs', 'Notice'].map(name => text(50, 780, name, 14) + text(50, 760, PROSE.slice(0, 79))),
      [],
      ['Rent', PROSE.slice(0, 79)],
    ],
    [
      'another head and foot on the left pages of a book than on the right ones',
      pages(
        7,
        page => (page % 2 === 1 ? 'Lease' : 'Costa & Partners'),
        page => (page % 2 === 1 ? `Page ${page}` : `${page} | Annexes`),
      ),
      ['Lease odd', 'Costa & Partners even', 'Page # odd', '# | Annexes even'],
      ['Body'],
    ],
    [
      'titles that count like the pages',
      pages(
        4,
        page => `Exhibit ${page}`,
        page => `Lease ${page} ends`,
      ),
      [],
      ['Exhibit 1', 'Body', 'Lease 1 ends'],
    ],
    [
      'heads of two parts',
      pages(
        10,
        page => (page < 6 ? 'Lease' : 'Annex'),
        () => '',
      ),
      [],
      ['Lease', 'Body'],
    ],
    [
      'numbers of invoices',
      pages(
        3,
        () => '',
        page => `Invoice 100${page} - ${page}`,
      ),
      [],
      ['Body', 'Invoice 1001 - 1'],
    ],
    [
      'stamps',
      pages(
        3,
        () => '',
        page => `EX-000${page}`,
      ),
      [],
      ['Body', 'EX-0001'],
    ],
    [
      'totals of a statement',
      pages(
        2,
        () => '',
        page => String(1500 - page * 520),
      ),
      [],
      ['Body', '980'],
    ],
    [
      'numbers that begin elsewhere',
      pages(
        3,
        () => '',
        page => String(page + 6),
      ),
      [],
      ['Body'],
    ],
  ] as const) {
    const found = await analysed(document)
    // The mark for the page number is shown as `#`, and the side follows the words, as in `Lease
    // odd`. Without a side, `trim` removes the blank that is left.
    expect(
      found.furnitureHf.map(({ text: words, side = '' }) => `${words.replace(PAGE_MARK, '#')} ${side}`.trim()),
      what,
    ).toEqual(headers)
    expect(pageTexts(found)[0], what).toEqual(firstPage)
  }
})

test('the first page may have a header of its own, and the last one none', async () => {
  const heads = ['Lease', 'Elm Street', 'Elm Street', 'Elm Street', '']
  const found = await analysed(heads.map(head => text(60, 770, head) + text(60, 700, 'Body')))
  // Three pages share `Elm Street`, which becomes the header without a side. `Lease` stands at the
  // same place on page one alone and is kept as the header of the first page.
  expect(found.furnitureHf.map(({ text: words, side }) => [words, side])).toEqual([
    ['Elm Street', undefined],
    ['Lease', 'first'],
  ])
  // A title in its place is none.
  const titled = await analysed(heads.map((head, page) => text(60, 770, head, page === 0 ? 16 : 10) + text(60, 700, 'Body')))
  // Only the size of the first head has changed, from 10 to 16, and that makes it a title which
  // stays in the text.
  expect(pageTexts(titled)[0]).toEqual(['Lease', 'Body'])
})

test('slides keep their repeated lines, and a workbook those that no header takes over', async () => {
  const deck = pages(
    3,
    () => 'Overview',
    () => 'Confidential',
  )
  // With `areSlides` running lines are not looked for at all, so words repeated on each slide
  // remain blocks.
  expect(pageTexts(await analysed(deck, { areSlides: true }))[2]).toEqual(['Overview', 'Body', 'Confidential'])
  const numbered = pages(
    3,
    () => '',
    page => String(page + 6),
  )
  // The third page bears 9, a number that no footer of a document can reproduce. `cellData` is
  // passed on as `keepsUnemitted`, so it stays in the workbook, while other documents drop it.
  expect(pageTexts(await analysed(numbered, { cellData: true }))[2]).toEqual(['Body', '9'])
})

test('a paragraph runs on over the page break', async () => {
  const first = lines(
    50,
    740,
    Array.from({ length: 55 }, () => PROSE),
  )
  const rest = lines(50, 740, [PROSE, 'and ends here.'])
  const joined = await analysed([first, rest])
  // The second page is left without blocks, as its two lines went to the paragraph on the first
  // one, and `flowsFromPrev` records that.
  expect(joined.irPages.map(page => [page.blocks.length, page.flowsFromPrev])).toEqual([
    [1, undefined],
    [0, true],
  ])
  // The second page is the same as before. The short closing line on the first page is what keeps
  // the two apart.
  const ended = await analysed([first + text(50, 80, 'It ends.'), rest])
  expect(ended.irPages[1]!.blocks).toHaveLength(1)
})

test('an item of which a page holds a single line begins at the left, as it does on the next page', async () => {
  // It ends where the lines above do.
  const rest = PROSE.slice('the seller shall '.length)
  const item = (y: number, label: string, words: readonly string[]): string => text(111, y, label) + lines(133, y, words)
  const first = lines(
    66,
    740,
    Array.from({ length: 50 }, () => PROSE),
  )
  const second = lines(133, 740, [rest, 'and ends here;']) + item(710, '(c)', ['who pays.'])
  // Item (b) has one line at the foot of the first page, and its rest opens the second page at the
  // same x of 133.
  const { irPages } = await analysed([first + item(120, '(a)', ['who sells;']) + item(104, '(b)', [rest]), second])
  // Four blocks in all, so the rest of (b) has joined it. An alignment would stand in front, as
  // `justify:` does, and (b) has none although its line reaches the right edge.
  expect(irPages.flatMap(page => page.blocks.map(block => shown(block).slice(0, 16)))).toEqual([
    'justify: the sel',
    '(a)0: who sells;',
    '(b)0: deliver to',
    '(c)0: who pays.',
  ])
})

test('short paragraphs of a justified document are justified, whatever stands beside them', async () => {
  const stretched = (x: number, y: number, count: number): string =>
    lines(x, y, [...Array.from({ length: count - 1 }, () => PROSE.slice(0, x === 50 ? 80 : 70)), 'and ends here.'])
  // Paragraphs of two lines have a single full line, too little to show how they are set. They
  // must take it from the longer ones, also the one indented to 90.
  const page = stretched(50, 740, 4) + stretched(50, 680, 3) + stretched(90, 630, 2) + stretched(50, 590, 3) + stretched(50, 540, 2)
  const { irPages } = await analysed([page])
  expect(irPages[0]!.blocks.map(block => block.kind === 'text' && block.align)).toEqual(Array(5).fill('justify'))
})

test('a single short paragraph is justified where its blanks are stretched', async () => {
  // The word spacing is set for each line, also when it is 0, because `Tw` outlives `ET` and would
  // carry over to the next line.
  const line = (y: number, words: string, wordSpace: number): string => `BT /F1 10 Tf ${wordSpace} Tw 50 ${y} Td (${words}) Tj ET `
  const full = 'the tenant pays the rent on the first day of each month to the landlord, who gives a receipt for it and'
  const alignOf = async (lastSpace: number): Promise<unknown> => {
    const { irPages } = await analysed([line(700, full, 2.9) + line(688, 'all costs.', lastSpace)])
    return irPages[0]!.blocks.map(block => block.kind === 'text' && [block.align, block.lines.length])
  }
  // A justified paragraph stretches its full lines but not its last one. Where the last line has
  // the same wide blanks, that is simply how the text is spaced, and it counts as left.
  expect([await alignOf(0), await alignOf(2.9)]).toEqual([[['justify', 2]], [['left', 2]]])
})

const SCAN = 'q 600 0 0 800 0 0 cm /I Do Q'
const picture = {
  objects: [pdfStream('\x99\x99\x99', '/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8')],
  resources: '/XObject<</I 6 0 R>>',
}

test('a scanned page is a picture until its text is recognised', async () => {
  // The box is given in shares of the page, from 0 to 1, with y growing upwards: the line at 0.8
  // is read before the one at 0.77.
  const line = (words: string, y: number, confidence = 0.9) => ({ text: words, confidence, box: { x0: 0.1, y0: y, x1: 0.5, y1: y + 0.02 } })
  const read: OcrResult = { lines: [line('Recognised words', 0.8), line('in two lines', 0.77), line('noise', 0.5, 0.2)] }
  const broken = async () => {
    throw new Error('no such program')
  }
  // Only the second engine gives usable text. Its line of confidence 0.2 is dropped and does not
  // lower the 0.90 reported. A low `paperShare`, a single word or an engine that throws leaves the
  // page a picture, and a failure is told before the other warnings.
  for (const [ocr, status, texts, warning] of [
    [undefined, 'scanned', [], 'page 1: scanned page, exported as full-page image'],
    [async () => read, 'ocr', ['Recognised words / in two lines'], 'page 1: scanned page, text recovered via local OCR (confidence 0.90)'],
    [async () => ({ ...read, paperShare: 0.4 }), 'scanned', [], 'page 1: scanned page, exported as full-page image'],
    [async () => ({ lines: [line('seven', 0.8)] }), 'scanned', [], 'page 1: scanned page, exported as full-page image'],
    [broken, 'scanned', [], 'page 1: text recognition failed: no such program'],
  ] as const) {
    const found = await analysed([SCAN], { ...picture, ocr })
    expect([found.pageResults[0]!.status, pageTexts(found)[0], found.warnings[0]]).toEqual([status, texts, warning])
    expect(found.irPages[0]!.render === undefined).toBe(status === 'ocr')
  }
})

test('scans count while they are read', async () => {
  const told: number[] = []
  const ocr: OcrEngine = async (_picture, _page, watch) => {
    watch!.onProgress!(0.5)
    return undefined
  }
  await analysed([SCAN, text(60, 700, 'The rent')], { ...picture, ocr, onProgress: done => told.push(done) })
  // The look at the edges counts 0.2 for each of the two pages, which makes 0.4. Half of the scan
  // then adds 0.8 × 0.5 = 0.4, and a finished page 0.8 in place of its share, so the count cannot
  // fall. It ends at 0.4 + 1.6 = 2, after at least five different values.
  expect(told).toEqual(told.toSorted((a, b) => a - b))
  expect(told.at(-1)).toBe(2)
  expect(new Set(told).size).toBeGreaterThan(4)
})

test('heads and page numbers of a scanned document are no part of its text', async () => {
  const line = (words: string, y: number) => ({ text: words, confidence: 0.9, box: { x0: 0.1, y0: y, x1: 0.5, y1: y + 0.02 } })
  const texts = ['The tenant pays the rent.', 'The landlord repairs the roof.', 'The lease ends in May.']
  const ocr: OcrEngine = async (_, { index }) => ({
    // The text follows the head so closely that they look like one paragraph.
    lines: [line('Lease of the flat', 0.95), line(texts[index]!, 0.93), line(`Page ${index + 1}`, 0.03)],
  })
  // A scan has no characters when the edges are first read, so its running lines can be found only
  // after recognition. That is done because all pages here are scans.
  const found = await analysed([SCAN, SCAN, SCAN], { ...picture, ocr })
  expect(found.furnitureHf.map(({ text: words }) => words)).toEqual(['Lease of the flat', `Page ${PAGE_MARK}`])
  expect(pageTexts(found)).toEqual(texts.map(words => [words]))
})

test('a signature, a stamp and a typed-in text are found on the page, a hidden one is not', async () => {
  const look = (content: string): string => pdfStream(content, '/Type/XObject/Subtype/Form/BBox[0 0 100 40]/Resources 5 0 R')
  const annotation = (subtype: string, bottom: number, form: number, flags = 4): string =>
    `<</Type/Annot/Subtype/${subtype}/F ${flags}/Rect[60 ${bottom} 160 ${bottom + 40}]/AP<</N ${form} 0 R>>>>`
  // Objects 6 and 7 are the looks, 8 to 11 the annotations. The stamp has other flags than the
  // rest, which hide it, and the last subtype carries an `/FT` entry along with it.
  const objects = [
    look('0 0 1 RG 3 w 5 5 m 30 60 60 -20 95 35 c S'),
    look(text(5, 10, 'Received')),
    annotation('Ink', 600, 6),
    annotation('FreeText', 500, 7),
    annotation('Stamp', 400, 6, 2),
    annotation('Widget/FT/Sig', 300, 6),
  ]
  const { irPages } = await analysed([{ content: text(60, 700, 'Signed:'), entries: '/Annots[8 0 R 9 0 R 10 0 R 11 0 R]' }], { objects })
  expect(irPages[0]!.blocks.map(block => (block.kind === 'text' ? block.lines[0]!.spans[0]!.text : block.kind))).toEqual([
    'Signed:',
    'image',
    'Received',
    'image',
  ])
})

test('what a court stamps onto a page keeps no scan from being one, and changes no letter of a text', async () => {
  const signed = 'Document signed by the clerk of the court, see the public register. '.repeat(2)
  // The matrix turns the text by 90 degrees, so it runs up the left edge.
  const stamp = `BT /F1 10 Tf 0 1 -1 0 20 60 Tm (${signed}) Tj ET `
  const { pageResults } = await analysed([`${SCAN} ${stamp}${text(60, 20, 'EX-000123')}`], picture)
  expect(pageResults[0]!.status).toBe('scanned')
  const order = lines(60, 700, ['The court orders that', 'the rent is to be paid.'])
  const { irPages } = await analysed([stamp + order])
  const texts = irPages[0]!.blocks.flatMap(block => (block.kind === 'text' ? block.lines : []))
  // The turned stamp must not distort the sizes: its own lines and those of the order all come out
  // at 10.
  expect(texts.map(({ spans }) => Math.round(spans[0]!.fontSize))).toEqual(texts.map(() => 10))
  expect(pageTexts({ irPages } as never)[0]).toContain('The court orders that / the rent is to be paid.')
})

test('a page of a workbook whose drawings got lost is given as a picture', async () => {
  // Five slanted triangles, which no border or fill of a cell can stand for.
  const slanted = Array.from(
    { length: 5 },
    (_, index) => `0.2 0.4 0.6 rg ${index * 120} 0 m ${index * 120 + 110} 20 l ${index * 120 + 110} 800 l f\n`,
  )
  const { irPages, pageResults, warnings } = await analysed([slanted.join('') + text(50, 790, 'few')], { cellData: true })
  const [page] = irPages
  // The page was emptied in favour of its picture, and so the word `few` is to be seen only there.
  expect([pageResults[0]!.status, page!.blocks, page!.sections, page!.render !== undefined]).toEqual(['degraded', [], undefined, true])
  expect(warnings[0]).toMatch(/^page 1: .*exported as full-page image$/)
})

test('slides are told from pages of text', async () => {
  const slide = (words: string) => ({
    content: area(0, 0, 720, 405, '0.1 0.2 0.5') + `1 g ${text(60, 300, words, 30)}${text(60, 200, 'One', 18)}${text(300, 150, 'Two', 18)}`,
    entries: '/MediaBox[0 0 720 405]',
  })
  const deck = await analysed([slide('First'), slide('Second')], { areSlides: true })
  expect(deck.irPages.map(page => page.canvas)).toEqual([true, true])
  const letter = await analysed([
    lines(
      50,
      700,
      Array.from({ length: 40 }, () => PROSE),
    ) + rule(50, 710, 560, 710),
  ])
  expect(letter.irPages[0]!.canvas).toBeUndefined()
})

test('a sign that its font only names is read as its letters', async () => {
  // The font gives no letters for codes 30 and 31, just glyph names. They have to be read as `ffi`
  // and `ff`, with the ending `.alt` ignored. In the content the same codes are written in octal,
  // `\036` and `\037`.
  const encoding = '/Encoding<</Differences[30/f_f_i.alt/f_f]>>'
  const font = (name: string): string => `<</Type/Font/Subtype/Type1/BaseFont/${name}${encoding}/FirstChar 30/LastChar 31/Widths[800 600]>>`
  const options = { objects: [font('ABCDEF+Garamond')], resources: '/Font<</F1 3 0 R/L 6 0 R>>' }
  const content = 'BT /F1 10 Tf 60 700 Td (The o) Tj /L 10 Tf (\\036) Tj /F1 10 Tf (ce has sta) Tj /L 10 Tf (\\037) Tj ET'
  expect(await shownPage(content, options)).toEqual(['The office has staff'])
})

test('a document without pages is refused', async () => {
  // `extractDocument` refuses a page count of zero with this code, before any page is read.
  await expect(analysed([])).rejects.toMatchObject({ code: 'corrupt' })
})
