/*
 * Small PDFs are drawn here with fakes, analysed, rebuilt as a docx and read back, so that the
 * expectations speak of the saved file and not of the converter's own objects. `converted` goes
 * this whole way, and `shown` then turns the blocks into short strings that can be compared as a
 * list. Where the strings leave something out, as with headings or text boxes, a test reads the
 * parsed blocks, the sections or the XML itself. Places are in points from the lower left corner
 * of the page, so a larger y stands higher. The tests share constants and functions without state,
 * and can run in any order.
 */
import { expect, test } from 'vitest'
import { area, lines, pdfStream, rule, taggedPages, text, type PdfPage } from '../../../test/fakes/pdf'
import { analysed } from '../../../test/fakes/pdf-layout'
import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../common'
import { parseDocx, readSections, type DocBlock, type DocRun, type HfParagraph, type ParsedDocx } from '../../docx'
import { ZipArchive } from '../../files/zip'
import { rebuildDocx } from '.'

type Options = Parameters<typeof analysed>[1]

/**
 * A line of 100 characters without a full stop, so that nothing in its words ends a paragraph.
 * Slices of it make shorter lines: the first 90 characters end exactly behind "any", with no space
 * left over.
 */
const FULL = 'The tenant shall pay the rent to the landlord on the first day of every month, without any deduction'
const HALF = 'The parties agree on what follows here, in two'

/** Fonts are as wide as those of the PDF. */
const fonts = { isFamilyInstalled: () => true, advanceWidths: () => null, familyVerticalMetrics: async () => null }

/**
 * Tests that need more than the parsed document, such as the raw parts of the archive or other
 * font metrics, call `rebuildDocx` themselves with the same two steps.
 */
async function converted(pages: readonly (string | PdfPage)[], options?: Options): Promise<ParsedDocx> {
  const { bytes } = await rebuildDocx(await analysed(pages, options), { fonts })
  return parseDocx(bytes)
}

/**
 * `shownBlock` gives an empty string for what is to be passed over, and `flatMap` drops the empty
 * array put in its place, so such blocks leave no gap in the list.
 */
async function shown(pages: readonly (string | PdfPage)[], options?: Options): Promise<string[]> {
  return (await converted(pages, options)).blocks.flatMap(block => shownBlock(block) || [])
}

/** Before the text stands what a person would set by hand; spacers and the ends of sections are left out. */
function shownBlock(block: DocBlock): string {
  if (block.type === 'table') {
    // A bar parts cells, a semicolon rows and a pilcrow the paragraphs of one cell. The alignment
    // of the cell's first paragraph stands directly before its words, so an amount of 12.00 at the
    // right reads "right12.00".
    return `table: ${block.table!.rows.map(row => row.map(cell => `${cell.richParas?.[0]?.align ?? ''}${cell.paras.join(' ¶ ')}`).join(' | ')).join('; ')}`
  }
  if (block.type === 'image') return `picture ${block.imageWrap ?? 'in the text'}`
  // Headings end here as well and come to nothing, which is why the tests about them filter
  // `blocks` by type instead of calling `shown`.
  if (block.type !== 'paragraph' && block.type !== 'listItem') return ''
  const { format = {}, runs, list } = block
  const words = runs.map(shownRun).join('')
  // A paragraph without words is a spacer unless it begins a page; then the break itself is worth
  // showing.
  if (words === '') return format.pageBreakBefore ? 'new page' : ''
  const { align, indentLeft = 0, indentFirstLine = 0 } = format
  // Indents are saved in twips, twenty to a point. A left indent of 600 with a first line of -600
  // reads "30-30", and a first line that is not negative gets a plus sign. Marks keep this order:
  // page, list, alignment, indents.
  const marks = [
    ...(format.pageBreakBefore ? ['new page'] : []),
    ...(list ? [`${list.kind} ${list.ilvl}`] : []),
    ...(align ? [align] : []),
    // To whole points.
    ...(indentLeft || indentFirstLine
      ? [`${Math.round(indentLeft / 20)}${indentFirstLine < 0 ? '' : '+'}${Math.round(indentFirstLine / 20)}`]
      : []),
  ]
  return marks.length > 0 ? `${marks.join(', ')}: ${words}` : words
}

/**
 * The first look that fits wins: a reference to a note hides its own text, and bold letters hide
 * that they are raised. Raised and lowered letters both get the same sign.
 */
function shownRun({ text: words, bold, vertAlign, noteRef }: DocRun): string {
  if (noteRef) return `[note ${noteRef.id}]`
  return bold ? `*${words}*` : vertAlign ? `^${words}` : words
}

test('lines become paragraphs that wrap by themselves, at the indents they had', async () => {
  // The leftmost text stands at 60, which becomes the margin, so a label at 60 with its text at 90
  // gives "30-30", and one with its text at 80 gives "20-20". A number that became a list is no
  // longer among the words, while the section sign, which is no list, stays there with its tab.
  for (const [content, expected] of [
    [lines(60, 700, [FULL, FULL, 'and so on.']), [`${FULL} ${FULL} and so on.`]],
    // A label keeps the tab behind it, also where no second line shows how far the text hangs.
    [
      text(60, 700, '\xa7 4') +
        lines(90, 700, [FULL.slice(0, 90), 'and so on.']) +
        text(60, 670, '\xa7 5') +
        text(90, 670, 'Short.') +
        text(60, 640, FULL),
      [`30-30: § 4\t${FULL.slice(0, 90)} and so on.`, '30-30: § 5\tShort.', FULL],
    ],
    [
      text(60, 700, '1.') + text(80, 700, 'First.') + text(60, 680, '2.') + text(80, 680, 'Second.'),
      // A figure 1 begins a little inside its width.
      ['ordered 0, 20-20: First.', 'ordered 0, 20-20: Second.'],
    ],
    [
      text(60, 700, 'Area of 20 m') + text(118.2, 704, '2', 6) + text(126, 700, 'and more') + text(60, 688, FULL),
      [`Area of 20 m^2 and more`, FULL],
    ],
    // Also where the page draws it after its line.
    [
      text(60, 700, 'Area of 20 m') + text(126, 700, 'and more') + text(118.2, 704, '2', 6) + text(60, 688, FULL),
      [`Area of 20 m^2 and more`, FULL],
    ],
  ] as const) {
    expect(await shown([content])).toEqual(expected)
  }
})

test('a line that reaches the margin has room to stay one', async () => {
  // Word has no letters of 8.25 points.
  const page = text(50, 700, `${FULL} and without any delay, whatever reason there is`, 8.25)
  const document = await converted([page])
  const [{ settings }] = readSections(document) as [ReturnType<typeof readSections>[number]]
  const [block] = document.blocks
  // 8.25 points are 16.5 half points, and the saved size counts in whole ones. It has to be 16,
  // since 17 would make the line wider than it was drawn, and it would wrap.
  expect(block?.type === 'paragraph' && block.runs[0]!.sizeHalfPoints).toBe(16)
  const { irPages } = await analysed([page])
  // The left side is where the column ends, in points. `computeGeometry` makes the right margin
  // two points narrower than the white beside the line, as long as its smallest margin allows
  // that, so more than one point has to be left over here.
  expect((settings.pageWidth - settings.marginRight) / 20).toBeGreaterThan(irPages[0]!.blocks[0]!.box.x1 + 1)
})

test('what stands apart in a line keeps its place, an amount its end', async () => {
  // Four rules make a box, which comes out as a table of one cell; the rows stand inside it as two
  // paragraphs.
  const frame = [rule(60, 720, 400, 720), rule(60, 660, 400, 660), rule(60, 660, 60, 720), rule(400, 660, 400, 720)].join('')
  const rows = text(66, 700, 'Begin of the project:') + text(250, 700, 'End:') + text(66, 680, 'Total due') + text(350, 680, '671,33')
  const paragraphs = (await converted([frame + rows])).blocks.flatMap(block =>
    block.type === 'table' ? block.table!.rows[0]![0]!.richParas! : [],
  )
  const stops = ({ tabStops = [] }: (typeof paragraphs)[number]) => tabStops.map(({ val, pos }) => `${val} ${Math.round(pos / 20)}`)
  // Stops count from where the cell's text begins, near 66, and not from the edge of the page.
  // "End:" begins at 250, which gives about 185. The amount is some 30.6 points wide from 350 on,
  // so it ends near 380 and gets a right stop at 314.
  expect(paragraphs.map(paragraph => [paragraph.runs.map(({ text: words }) => words).join(''), ...stops(paragraph)])).toEqual([
    ['Begin of the project:\tEnd:', 'left 185'],
    ['Total due\t671,33', 'right 314'],
  ])
})

test('words that were parted at the end of lines are whole, and parted again where they have to be', async () => {
  const document = await converted([lines(60, 700, [`${FULL} agree-`, `ment ${FULL} agree-`, `ment ${FULL} agree-`, 'ment'])])
  // Three times the word is cut in the same place, and the whole must come back as one paragraph
  // in which no hyphen and no space is left within it.
  expect(document.blocks.map(shownBlock)[0]).toBe(`${FULL} agreement `.repeat(3).trim())
  expect(document.autoHyphenation).toBe(true)
  // With digits on both sides the hyphen belongs to the number and stays, while the break of the
  // line behind it still goes without leaving a space.
  const [numbers] = await shown([lines(60, 700, [`${FULL} 206-`, `3195 ${FULL} and`, 'so on'])])
  expect(numbers).toBe(`${FULL} 206-3195 ${FULL} and so on`)
})

test('a page begins where it began, but not within a paragraph', async () => {
  const full = lines(
    60,
    760,
    Array.from({ length: 50 }, () => FULL),
    10,
    14,
  )
  expect(await shown([text(60, 700, 'One.'), text(60, 700, 'Two.')])).toEqual(['One.', 'new page: Two.'])
  // Nor do stamps up the margin and large words over the text part it.
  const stamp = 'BT /F1 8 Tf 0 1 -1 0 30 100 Tm (Signed by Ana Reis) Tj ET '
  // The 50 lines of `full` run from 760 down to 760 - 49 * 14 = 74, so the page is full and its
  // last sentence open. A turned stamp or a word of 60 points must not pass for the end of the
  // text; neither shows up in `shown` as a block of its own.
  for (const last of ['', stamp, text(150, 100, 'DRAFT', 60)]) {
    const [paragraph, ...others] = await shown([full + last, lines(60, 760, ['goes on here.'])])
    expect(paragraph).toMatch(/deduction goes on here\.$/)
    expect(others).toEqual([])
  }
})

/** Numbered paragraphs of two lines, and below the third of each page a quotation that has no number. */
function judgmentPage(first: number, count: number): string {
  // An item takes 22 points to its first line and 12 to its second, 34 in all, and the quotation
  // 22 more. Twenty items end at 780 - 20 * 34 - 22 = 78, near the foot of the page. The
  // assignment within the first `text` runs before `lines` reads `y`, so the number and its words
  // share a line.
  let y = 780
  return Array.from({ length: count }, (_, at) => {
    const item = text(60, (y -= 22), `${first + at}.`) + lines(80, y, [FULL.slice(0, 90), 'as the court has held'])
    y -= 12
    return at === 2 ? item + text(110, (y -= 22), 'It is so ordered') : item
  }).join('')
}

// The first two pages are full to the foot, so the clauses simply flow on. The third ends after
// five items at 780 - 5 * 34 - 22 = 588, high above the foot, and only the annex behind it starts
// a page because somebody wanted so.
test('clauses have one numbering over all pages, and a page breaks only where somebody wanted it', async () => {
  const document = await converted([judgmentPage(1, 20), judgmentPage(21, 20), judgmentPage(41, 5), text(60, 758, 'Annex')])
  const texts = document.blocks.flatMap(block => (block.type === 'paragraph' || block.type === 'listItem' ? block : []))
  const items = texts.filter(({ list }) => list)
  // 20, 20 and 5 items make 45, and one `numId` among them means that neither the pages nor the
  // quotations between them began a new count.
  expect([items.length, new Set(items.map(({ list }) => list!.numId)).size]).toEqual([45, 1])
  const begun = texts.filter(({ format }) => format?.pageBreakBefore).map(({ runs }) => runs.map(run => run.text).join(''))
  expect(begun).toEqual(['Annex'])
})

test('a paragraph goes on over as many pages as it needs', async () => {
  const words = FULL.split(' ')
  const page = (from: number): string => {
    // Each row starts one word later than the row above, and the three pages start at different
    // words, so no two rows at the same height are alike. Lines that repeat at one height are what
    // later tests expect to become headers.
    const turned = Array.from({ length: 58 }, (_, row) =>
      [...words.slice((from + row) % 18), ...words.slice(0, (from + row) % 18)].join(' '),
    )
    return lines(60, 780, turned)
  }
  const texts = await shown([page(0), page(5), page(11) + text(60, 60, 'The end.')])
  // Turning the words keeps a row at 100 characters. The 174 rows with 173 spaces between them are
  // 17573 characters, above the limit of 17400, so the first text passes only if all three pages
  // became one paragraph. "The end." is the second.
  expect(texts.map(({ length }) => length > 3 * 58 * FULL.length)).toEqual([true, false])
})

test('clauses, the clauses below them and their letters are one numbering, which begins again where the text does', async () => {
  const rows = [
    '1. Price',
    '1.1 It is due at once',
    '(a) in cash',
    '(b) by card',
    '1.2 It is fixed',
    '2. Goods',
    '2.1 They are sent',
    '(a) by post',
  ]
  const page = rows.map((row, at) => text(row.startsWith('(') ? 90 : 60, 700 - at * 16, row)).join('')
  const { bytes } = await rebuildDocx(await analysed([`${page}${text(60, 500, FULL)}`]), { fonts })
  const archive = ZipArchive.open(bytes)
  const [body, numbering] = [(await archive.text('word/document.xml'))!, (await archive.text('word/numbering.xml'))!]
  // The digits of `w:ilvl`, read in the order of the rows, are compared as one string: 0 for "1.",
  // 1 for "1.1", 2 for a letter. "01221012" thus also shows that the second clause goes back to
  // the top level.
  const items = [...body.matchAll(/<w:ilvl w:val="(\d)"\/><w:numId w:val="(\d+)"/g)]
  expect([items.map(([, level]) => level).join(''), new Set(items.map(([, , id]) => id)).size]).toEqual(['01221012', 1])
  const levels = [...numbering.matchAll(/<w:numFmt w:val="(\w+)"\/><w:lvlText w:val="([^"]*)"/g)].map(([, ...level]) => level.join(' '))
  expect(levels).toEqual(expect.arrayContaining(['decimal %1.', 'decimal %1.%2', 'lowerLetter (%3)']))
  // Whoever adds an item finds it where the others of its level stand.
  const places = (xml: string): string[] => [...xml.matchAll(/<w:ind [^>]*\/>/g)].map(([place]) => place)
  // The first and the third indent in the body belong to "1. Price" and "(a) in cash". Both must
  // be found among the levels of the numbering word for word, so the definition and the items may
  // not round differently.
  expect(places(numbering)).toEqual(expect.arrayContaining([places(body)[0], places(body)[2]]))
})

test('letters that go on from elsewhere count on from there', async () => {
  const { bytes } = await rebuildDocx(await analysed([lines(60, 700, ['(c) in cash', '(d) by card'], 10, 16) + text(60, 500, FULL)]), {
    fonts,
  })
  const numbering = (await ZipArchive.open(bytes).text('word/numbering.xml'))!
  // "c" is the third letter, so the count starts at 3. With no clause above them the letters are
  // the first level, which is why the pattern says %1 and not %3.
  expect(numbering).toContain('<w:start w:val="3"/><w:numFmt w:val="lowerLetter"/><w:lvlText w:val="(%1)"')
})

test('a list within a clause does not move the next clause, and what only looks like numbers stays as it is written', async () => {
  /** For each paragraph which of the lists it belongs to. */
  const listsOf = async (content: string): Promise<number[]> => {
    const { blocks } = await converted([content])
    const ids = blocks.flatMap(block => (block.type === 'paragraph' || block.type === 'listItem' ? [block.list?.numId] : []))
    // Real ids depend on the order in which lists are made, so they are replaced by their place
    // among the ids found: 0 for the first list met, 1 for the next, and -1 for a paragraph
    // outside all lists.
    const known = [...new Set(ids.filter(id => id !== undefined))]
    return ids.map(id => (id === undefined ? -1 : known.indexOf(id)))
  }
  const within = lines(90, 680, ['1. in cash', '2. by card', '3. by transfer'], 10, 16)
  // The second clause has to come back to list 0 after the three items within the first. If they
  // shared a list, it would go on as number 4 or 5 instead of 2.
  expect(await listsOf(text(60, 700, '1. The price is due') + within + text(60, 628, '2. The goods are sent'))).toEqual([0, 1, 1, 1, 0])
  // Longer numbers leave no room before their text.
  expect(await listsOf(lines(60, 700, ['9. Costa v Silva', '10.Reis v Melo', '11.Sousa v Pinto'], 10, 16))).toEqual([0, 0, 0])
  const plain = ['12 months later', '13 days passed', '4.010 Purpose', '4.020 Review', 'A. Alone', 'No. 7 is sold']
  // Neighbours such as 12 and 13, or 4.010 and 4.020, count on from each other and still have to
  // stay words. Taken for list numbers, they would vanish from the text and be written anew by the
  // program that opens it.
  expect(await listsOf(lines(60, 700, plain, 10, 30))).toEqual(plain.map(() => -1))
})

test('the texts of a list begin below each other behind its widest number, also where that reaches its text', async () => {
  const items = ['8.', '9.', '10.', '11.'].map((label, at) => text(60, 700 - 16 * at, label) + text(74, 700 - 16 * at, 'Costa v Silva'))
  const { blocks } = await converted([items.join('')])
  // A hanging first line is negative, so the sign is turned, and twips become points. What is left
  // is the room that the number has before the text.
  const hanging = blocks.flatMap(block => (block.type === 'listItem' ? -block.format!.indentFirstLine! / 20 : []))
  expect([hanging.length, new Set(hanging.map(Math.round)).size]).toEqual([4, 1])
  // "10." at 10 points is two digits of 5.56 and a full stop of 2.78. The texts begin 14 points
  // behind their labels, which leaves 0.1, so the measured place alone would be too narrow; a
  // point more than the width is asked for.
  const widthOfTen = 13.9
  expect(Math.min(...hanging)).toBeGreaterThan(widthOfTen + 1)
})

test('chapters of a judgment are headings, those within them in italics too, and the names above its text are none', async () => {
  // This name hides the shared `fonts` within the test. It holds the font resources of the PDF,
  // while `converted` still hands the shared ones to the converter.
  const fonts = '/Font<</F1 3 0 R/F3 6 0 R/F4 7 0 R>>'
  // Objects given by a test are numbered from 6 on, so the bold font is 6 0 R, known as F3, and
  // the slanted one 7 0 R, known as F4.
  const objects = ['Bold', 'Oblique'].map(look => `<</Type/Font/Subtype/Type1/BaseFont/Helvetica-${look}>>`)
  const body = (y: number): string => lines(60, y, [FULL, FULL, FULL, 'and so on.'])
  const page =
    text(255, 740, 'In the High Court', 10, 'F3') +
    text(265, 725, 'Costa v Silva', 10, 'F3') +
    text(60, 700, 'Introduction', 10, 'F3') +
    body(680) +
    text(60, 620, 'The claim', 10, 'F4') +
    body(600) +
    text(60, 540, 'The defence', 10, 'F4') +
    body(520) +
    text(60, 460, 'The law', 10, 'F3') +
    body(440)
  const { blocks } = await converted([page], { objects, resources: fonts })
  const headings = blocks.flatMap(block => (block.type === 'heading' ? `${block.level} ${block.runs.map(run => run.text).join('')}` : []))
  // The two bold lines above the introduction are drawn with the very font of the chapters and yet
  // are not in the list. Slanted titles stand one level below bold ones, and "The law" returns to
  // the first.
  expect(headings).toEqual(['1 Introduction', '2 The claim', '2 The defence', '1 The law'])
})

test('larger titles are headings, also in a short text and where there are more looks of them than levels', async () => {
  // Gives pairs of the level and the size that the first run states itself, in half points. No
  // size there means that the style of the heading already has it.
  const headingsOf = async (sizes: readonly number[]): Promise<unknown[]> => {
    const page = sizes.map((size, at) => text(60, 740 - at * 60, 'Title', size) + text(60, 715 - at * 60, 'It is short.')).join('')
    const { blocks } = await converted([page])
    return blocks.flatMap(block => (block.type === 'heading' ? [[block.level, block.runs[0]!.sizeHalfPoints]] : []))
  }
  expect(await headingsOf([16, 16])).toHaveLength(2)
  // Eight sizes meet six levels. The sizes from 26 to 16 take one level each; 14 and 12 share the
  // sixth with 16, whose size is in its style, so their runs must say 28 and 24 half points
  // themselves.
  const found = await headingsOf([26, 24, 22, 20, 18, 16, 14, 12])
  // What the style says is not said again.
  expect(found).toEqual([...[1, 2, 3, 4, 5, 6].map(level => [level, undefined]), [6, 28], [6, 24]])
})

test('a title in small capitals is a heading', async () => {
  // The widths tell words from letters. A T of 14 points is about 8.6 wide, so "ITLE" at 68.6
  // touches it, although it is smaller. "ITLE" ends near 92.4, and the 4.6 points before the O at
  // 97 are the space between the words.
  const title =
    text(60, 740, 'T', 14, 'F2') + text(68.6, 740, 'ITLE', 11, 'F2') + text(97, 740, 'O', 14, 'F2') + text(108, 740, 'NE', 11, 'F2')
  const { blocks } = await converted([title + lines(60, 700, [FULL, FULL, FULL])])
  expect(blocks.flatMap(block => (block.type === 'heading' ? block.runs.map(run => run.text).join('') : []))).toEqual(['TITLE ONE'])
})

test('headings may have a colour instead of bold letters, end like sentences if others do not, and be a title of many lines', async () => {
  const body = (y: number): string => lines(60, y, [FULL, FULL, FULL, 'and so on.'])
  // A fill colour in a PDF holds until the next one is set, so "0 g" has to bring back black
  // behind each coloured line; otherwise the body below would be coloured too and the title would
  // not stand out. The coloured remark begins with a small letter and is the one that must not
  // become a heading.
  const page =
    ['Agreement', 'on the rent', 'of a flat', 'in Lisbon'].map((line, at) => text(60, 760 - at * 40, line, 18, 'F2')).join('') +
    body(610) +
    text(60, 540, 'Price', 14) +
    body(520) +
    text(60, 450, 'Payment.', 14) +
    body(430) +
    `0.2 0.4 0.6 rg ${text(60, 360, 'How to pay')}0 g ` +
    body(340) +
    `0.2 0.4 0.6 rg ${text(60, 270, 'this is only a remark')}0 g ` +
    body(250)
  const { blocks } = await converted([page])
  const headings = blocks.flatMap(block => (block.type === 'heading' ? `${block.level} ${block.runs.map(run => run.text).join('')}` : []))
  // Size decides first: 18 points are level 1 and 14 points level 2, with or without a full stop.
  // The coloured title has the size of the body and comes below them as level 3.
  expect(headings).toEqual(['1 Agreement', '1 on the rent', '1 of a flat', '1 in Lisbon', '2 Price', '2 Payment.', '3 How to pay'])
})

test('headings of a tagged document have the levels that it names, whatever they look like', async () => {
  const body = (y: number): string => lines(60, y, [FULL, FULL, FULL, 'and so on.'])
  const [pages, parts] = taggedPages([
    [
      ['H2', text(60, 740, 'Price')],
      ['P', body(720)],
      ['P', text(60, 650, 'Not a title', 10, 'F2')],
      ['P', body(630)],
      ['H3', text(60, 560, 'Payment.')],
      ['P', body(540)],
    ],
  ])
  const { blocks } = await converted(pages, parts)
  const headings = blocks.flatMap(block => (block.type === 'heading' ? `${block.level} ${block.runs.map(run => run.text).join('')}` : []))
  // The levels start at 2 because the tags do; nothing moves them up to 1. The bold line tagged as
  // a paragraph stays one, though the look alone could speak for a heading.
  expect(headings).toEqual(['2 Price', '3 Payment.'])
})

test('bookmarks name the headings of a document without tags, with or without their numbers', async () => {
  const body = (y: number): string => lines(60, y, [FULL, FULL, FULL, 'and so on.'])
  const page = text(60, 740, '2.1 Price.') + body(720) + text(60, 650, 'How to pay') + body(630) + text(60, 560, 'By bank') + body(540)
  // Titles are written without the numbers that the page may show, and `entries` holds the links
  // to the other entries: by its parent the second bookmark lies below the first.
  const bookmark = (title: string, entries: string): string => `<</Title(${title})/Dest[9 0 R/Fit]${entries}>>`
  const objects = [
    '<</Type/Outlines/First 7 0 R/Last 7 0 R/Count 1>>',
    bookmark('Price.', '/Parent 6 0 R/First 8 0 R/Last 8 0 R/Count 1'),
    bookmark('How to pay', '/Parent 7 0 R/Next 7 0 R'),
  ]
  const { blocks } = await converted([page], { objects, catalog: '/Outlines 6 0 R' })
  const headings = blocks.flatMap(block => (block.type === 'heading' ? `${block.level} ${block.runs.map(run => run.text).join('')}` : []))
  // "Price." has to find "2.1 Price.", and the heading keeps its number. Depth in the bookmarks
  // gives the level, so "How to pay" is 2. "By bank" stands alone above its text like the others,
  // but has no bookmark and is no heading.
  expect(headings).toEqual(['1 2.1 Price.', '2 How to pay'])
})

test('names above addresses are no headings', async () => {
  const people = [0, 1, 2, 3, 4].map(
    at =>
      text(60, 740 - at * 80, `Costa, Maria ${'ABCDE'[at]}`, 10, 'F3') + lines(60, 728 - at * 80, ['12 High Street', 'Lisbon', 'Portugal']),
  )
  const fonts = { objects: ['<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>'], resources: '/Font<</F1 3 0 R/F3 6 0 R>>' }
  const typesOf = async (page: string): Promise<string[]> => (await converted([page], fonts)).blocks.map(({ type }) => type)
  expect(await typesOf(people.join(''))).not.toContain('heading')
  // Nothing but the line below the names is changed. With a sentence there the same bold names are
  // headings, so what follows a line decides along with its look.
  expect(await typesOf(people.join('').replaceAll('12 High Street', 'She is the seller.'))).toContain('heading')
})

test('the contents are one field from their first entry to the last, where headings can fill it again', async () => {
  const entries = ['1 Definitions ........ 1', '2 Price .............. 1', '3 Term ............... 2']
  const contents = entries.map((entry, row) => text(60, 700 - row * 14, entry)).join('')
  const chapter = text(60, 600, 'Definitions', 14) + lines(60, 570, [FULL, FULL, 'and so on.'])
  // The second page has the same entries but no heading from which a program could fill the
  // contents again. There they stay plain text, without any mark of a field.
  for (const [page, marks] of [
    [contents + chapter, ['begin', 'separate', 'end']],
    [contents, []],
  ] as const) {
    const { bytes } = await rebuildDocx(await analysed([page]), { fonts })
    const body = (await ZipArchive.open(bytes).text('word/document.xml'))!
    expect([...body.matchAll(/fldCharType="(\w+)"/g)].map(([, type]) => type)).toEqual(marks)
    // Stripped of the instruction and of all tags but the field marks, the body shows which words
    // lie inside the field. The first entry must follow "separate" at once and the last must touch
    // "end"; the dots between a title and its page are gone from the text.
    if (marks.length > 0)
      expect(body.replaceAll(/<w:instrText.*?<\/w:instrText>|<(?!w:fldChar)[^>]*>/g, '')).toMatch(
        /separate"\/>1 Definitions.*3 Term2<w:fldChar w:fldCharType="end"/,
      )
  }
})

test('a hyphen at the end of a line stays where the document writes the word with one', async () => {
  const wordsIn = async (...found: string[]): Promise<string> => (await shown([lines(60, 700, found)])).join(' ')
  const crossing = ['The tenant pays the rent and then the cross-', 'examination of the landlord begins and the']
  // The same two lines are read three times, and only the words elsewhere in the document change.
  // The spelling found there decides: with a hyphen it stays, as one word it goes, and where both
  // halves occur as words of their own it stays as well.
  expect(await wordsIn(...crossing, 'cross-examination ends.')).toBe(`${crossing[0]}${crossing[1]} cross-examination ends.`)
  expect(await wordsIn(...crossing, 'crossexamination ends.')).toContain('then the crossexamination of')
  expect(await wordsIn(...crossing, 'Examination of a cross.')).toContain('then the cross-examination of')
  // A capital letter behind the break speaks for a double name, without any other place in the
  // text that writes it so.
  expect(await wordsIn('The tenant pays the rent that is due to the landlord Maria Costa-', 'Silva, who lives in Lisbon')).toContain(
    'Costa-Silva',
  )
  // A text of this length would part more than one word, if it parted any.
  const others = Array.from({ length: 55 }, () => FULL)
  expect(await wordsIn(...crossing, ...others)).toContain('then the cross-examination of')
  // Nor would it leave long words whole that end a line early.
  const whole = [FULL.slice(0, 88), ...[68, 68].map(end => `uncharacteristically ${FULL.slice(0, end)}`)]
  expect(await wordsIn(FULL, ...whole, `uncharacteristically ${FULL.slice(0, 60)} cross-`, 'examination of the landlord')).toContain(
    ' cross-examination of',
  )
})

test('columns are columns, and a paragraph goes on from one to the next', async () => {
  const column = (x: number, count: number) =>
    lines(
      x,
      760,
      Array.from({ length: count }, () => HALF),
      10,
      14,
    )
  const document = await converted([column(50, 50) + column(320, 20)])
  // 50 rows in the first column and 20 in the second are 70 times the same words, in one string:
  // the break between the columns leaves neither a new paragraph nor a double space.
  expect(document.blocks.flatMap(block => shownBlock(block) || [])).toEqual([Array.from({ length: 70 }, () => HALF).join(' ')])
  expect(readSections(document).map(({ settings }) => settings.columns)).toEqual([2])
  // A side panel is a text of its own.
  const beside = await shown([area(305, 0, 295, 800, '0.9 0.9 1') + column(50, 50) + column(320, 20)])
  // The shaded area covers the right column from 305 to 600, and now the words stay two paragraphs
  // of 50 and 20 rows. The filter looks for the words alone, whatever block the panel itself
  // becomes.
  expect(beside.filter(block => block.includes(HALF))).toEqual([50, 20].map(count => Array(count).fill(HALF).join(' ')))
})

test('a column reaches to the margin, also where it holds no more than a short heading in its middle', async () => {
  const above = text(50, 760, FULL)
  const heading = lines(190, 700, ['Article 1', 'Object'], 14, 18)
  const aside = lines(400, 702, ['Summary of the act', 'It changes the rent of flats', 'and comes into force in May'], 9, 11)
  const document = await converted([above + heading + aside + lines(50, 640, [FULL, FULL, FULL])])
  const [width] = readSections(document).flatMap(({ settings }) => settings.colWidths ?? [])
  const [indent] = document.blocks.flatMap(block =>
    block.type === 'heading' && block.runs[0]?.text.startsWith('Article') ? (block.format?.indentLeft ?? 0) : [],
  )
  // "Article 1" is about 51 points wide at 14 points, so 60 points, here in twips, are room enough
  // to keep it on one line. Measured is what the column has left behind the indent of the heading.
  const headingTwips = 60 * 20
  expect(width! - indent!).toBeGreaterThan(headingTwips)
})

test('the two sides of a head above a text stay as they are', async () => {
  const left = lines(50, 760, ['Reed & Partners', 'Lawyers']) + lines(50, 700, ['Mr John Smith', '4 Mill Lane', 'Taunton'])
  const right =
    lines(400, 760, ['12 Long Street, first floor', 'Bristol, in the West', 'Telephone 213 400 500']) + text(400, 715, '12 March 2026')
  const analysis = await analysed([left + right + lines(50, 640, [FULL, FULL])])
  // Cut at the breaks between columns, the body must give exactly two pieces, so there is one such
  // break. The second pattern has no end, since the full lines below the head follow in the same
  // piece.
  const body = await ZipArchive.open((await rebuildDocx(analysis, { fonts })).bytes).text('word/document.xml')
  // Otherwise Word makes both equally long.
  expect(body!.split('<w:br w:type="column"/>').map(side => side.replaceAll(/<[^>]+>/g, ''))).toEqual([
    expect.stringMatching(/Reed.*Taunton$/),
    expect.stringMatching(/^12 Long Street.*12 March 2026/),
  ])
})

test('text in columns goes on past figures and small print, from page to page, in columns that all pages share', async () => {
  const words = HALF.toLowerCase().replace(',', '').split(' ')
  // Rows are turned by a word each, as in the test of the long paragraph, and all in small letters
  // without commas or stops. Thus "So it is." and "columns." are the two places where a paragraph
  // can end.
  const rows = (from: number, count: number): string[] =>
    Array.from({ length: count }, (_, row) => [...words.slice((from + row) % 9), ...words.slice(0, (from + row) % 9)].join(' '))
  const curves = Array.from({ length: 8 }, (_, at) => `${100 + at * 10} 630 m ${90 + at * 9} 720 ${180 + at * 9} 720 250 630 c S\n`).join(
    '',
  )
  const figure = `${curves}${text(50, 616, 'Figure 1. How they agree.', 10, 'F2')}`
  const smallPrint = lines(50, 84, ['Copies of this paper may be made', 'by those who teach.'], 8, 10)
  // Left are 44 rows and the small print at the foot, right 47 rows with "So it is." as the sixth.
  // The first paragraph is therefore the left column and six rows of the right, and has to skip
  // the small print between them.
  const first = lines(50, 720, rows(0, 44), 10, 14) + smallPrint + lines(320, 720, [...rows(2, 5), 'So it is.', ...rows(0, 41)], 10, 14)
  const second = figure + lines(50, 580, rows(4, 37), 10, 14) + lines(320, 720, [...rows(7, 20), 'columns.'], 10, 14)
  const document = await converted([first, second])
  // The small print became note 101, bound to the end of the first paragraph. The second runs from
  // the right column over the figure into the next page, so the figure and its caption come behind
  // it and not in its middle.
  expect(document.blocks.flatMap(block => shownBlock(block) || [])).toEqual([
    expect.stringMatching(/^the parties .* So it is\.\[note 101\]$/),
    expect.stringMatching(/^justify: the parties .* columns\.$/),
    'picture in the text',
    '*Figure 1. How they agree.*',
  ])
  expect(readSections(document).map(({ settings }) => settings.columns)).toEqual([2])
  // The picture has to stay with its caption, which is the next paragraph; without this mark a
  // page or column could end between them.
  expect(document.blocks.find(({ type }) => type === 'image')!.originalXml).toContain('<w:keepNext/>')
  expect(JSON.stringify(document.footnotes)).toContain('by those who teach.')
})

test('tables keep their lines and align amounts at the right', async () => {
  const cell = (x: number, y: number, words: string) => text(x, y, words)
  const grid = [700, 680, 660, 640].map(y => rule(60, y, 360, y)).join('') + [60, 260, 360].map(x => rule(x, 640, x, 700)).join('')
  const rows =
    cell(64, 686, 'Rent') +
    cell(330, 686, '12.00') +
    cell(64, 666, 'Water') +
    cell(324.4, 666, '112.00') +
    cell(64, 646, 'Heating') +
    cell(335.6, 646, '2.00')
  // The amounts begin at 330, 324.4 and 335.6, but digits of 5.56 and a point of 2.78 make all
  // three end at about 355. Only that common end tells that they are aligned at the right. The
  // words at 64 share their beginning and get no mark.
  expect(await shown([grid + rows])).toEqual(['table: Rent | right12.00; Water | right112.00; Heating | right2.00'])
})

test('a statement over several pages is one table with its head on each, in the columns that its heads name', async () => {
  // Columns are 110 points apart. In the last two a cell with digits is set from its end: "1000"
  // in the fifth ends at 140 + 440 = 580 and so begins 4 * 5.56 earlier, at about 557.8. The first
  // three columns are set from their beginning, amounts included.
  const row = (y: number, cells: readonly string[]): string =>
    // Amounts end below each other, their heads begin where the columns do.
    cells.map((cell, at) => text(at < 3 || !/\d/.test(cell) ? 50 + at * 110 : 140 + at * 110 - cell.length * 5.56, y, cell)).join('')
  const page = (first: number, count: number): string =>
    row(760, ['Date', 'Details', 'Paid out', 'Paid in', 'Balance']) +
    Array.from({ length: count }, (_, at) => {
      // Rows with an even place put the amount under "Paid out", the others under "Paid in", so
      // each row has an empty cell and no row alone shows all the columns.
      const amount = `${(first + at) * 7}00`
      return row(744 - at * 16, ['02/01/2026', `Entry ${first + at}`, ...(at % 2 === 0 ? [amount, ''] : ['', amount]), '1000'])
    }).join('')
  const found = (await converted([page(1, 43), page(44, 4)])).blocks.filter(block => block.type === 'table').map(block => block.table!)
  // One head and 43 + 4 entries are 48 rows: the head of the second page is not kept as a row, but
  // comes back through the mark that repeats the first.
  expect(found.map(({ rows, repeatHeaderRows }) => [rows.length, repeatHeaderRows?.[0]])).toEqual([[48, true]])
  // Nobody sees where the pages of the statement ended.
  expect(found[0]!.rowHeightsTwips!.slice(0, -1).every(height => height === 16 * 20)).toBe(true)
  // Entry 45 is the second on its page, so its amount, 45 * 7 with two zeros, is paid in. It
  // stands at row 45 because the one head takes place 0, which shows that nothing of the page
  // break is left between the rows.
  expect([0, 1, 45].map(at => found[0]!.rows[at]!.map(cell => cell.paras.join()).join(' | '))).toEqual([
    'Date | Details | Paid out | Paid in | Balance',
    '02/01/2026 | Entry 1 | 700 |  | 1000',
    '02/01/2026 | Entry 45 |  | 31500 | 1000',
  ])
})

test('amounts with as many digits are aligned at the right, where their head ends or far behind its beginning', async () => {
  const behind = [
    ['Year', 'Monthly rent', 'Sum'],
    ['2026', '950.00', '10450.00'],
    ['2027', '970.90', '11650.80'],
    ['2028', '992.26', '11907.12'],
  ].map((row, at) => row.map((words, column) => text((at === 0 ? [72, 150, 355] : [72, 310, 467])[column]!, 700 - 16 * at, words)).join(''))
  // Amounts with equally many digits share their beginning as well as their end, so they cannot
  // tell the side themselves. The head does: "Monthly rent" begins at 150, the amounts far behind
  // it at 310. "Year" begins where its numbers do, and they stay at the left.
  expect(await shown([behind.join('')])).toEqual([
    'table: Year | Monthly rent | Sum; 2026 | right950.00 | right10450.00; 2027 | right970.90 | right11650.80; 2028 | right992.26 | right11907.12',
  ])
  const rows = [
    ['Entry', 'Day', 'Sum'],
    ['Opening', '01/07/2026', '12430.15'],
    ['Rent', '02/07/2026', '17350.15'],
    ['Fees', '03/07/2026', '15500.15'],
  ].map(
    ([entry, day, sum], at) =>
      text(60, 700 - 16 * at, entry!) + text(200, 700 - 16 * at, day!) + text(at === 0 ? 376.6 : 355, 700 - 16 * at, sum!),
  )
  // Here the head ends with its amounts: "Sum" is some 20.6 points wide from 376.6 on and ends
  // near 397, as do eight characters that begin at 355. So the head is aligned at the right too.
  // "Day" begins at 200 like the dates, and nothing moves them.
  const [table] = await shown([rows.join('')])
  expect(table).toBe(
    'table: Entry | Day | rightSum; Opening | 01/07/2026 | right12430.15; Rent | 02/07/2026 | right17350.15; Fees | 03/07/2026 | right15500.15',
  )
})

test('a frame around a text grows with it, and one around the first page is a border of the page', async () => {
  // The first rectangle leaves 20 points to the edges on all sides and has a line of 1 point; the
  // second, 22 points high, encloses a single line of text.
  const frames = '1 w 20 20 560 760 re S 200 595 200 22 re S '
  const document = await converted([frames + text(60, 700, FULL) + text(208, 602, 'This is a text box'), text(60, 700, FULL)])
  const [{ settings }] = readSections(document) as [ReturnType<typeof readSections>[number]]
  // The second page has no frame, so `pageBorderOf` counts none among the others and limits the
  // border to the first page. The smallest distance to an edge, 20, is below its limit of 31 and
  // is kept.
  expect(settings.pageBorderProps).toMatchObject({ display: 'firstPage', spacePt: 20, widthPt: 1 })
  const framed = document.blocks.filter(block => block.type === 'paragraph' && block.format?.borders === 'tblr')
  expect(framed.map(shownBlock)).toEqual([expect.stringContaining('This is a text box')])
  const thick = `6 w 0 0 600 800 re S ${text(60, 700, FULL)}`
  // Of the two later pages one has a frame, neither none nor all, so `pageBorderOf` gives nothing.
  // `drawFrames` then puts a picture on each framed page, which makes two.
  expect((await shown([thick, thick, text(60, 700, FULL)])).filter(block => block.startsWith('picture'))).toEqual(
    Array(2).fill('picture behind'),
  )
})

test('running lines become a header and a footer that count the pages', async () => {
  const page = (number: number) => text(60, 770, 'Lease of Elm Street') + text(60, 700, FULL) + text(270, 30, `Page ${number} of 4`)
  const { headerText, footerText } = await converted([1, 2, 3, 4].map(page))
  // The numbers on the pages are replaced by the marks that count: what rises from page to page
  // becomes the page number, and the 4 that equals their number becomes the total.
  expect([headerText, footerText]).toEqual(['Lease of Elm Street', `Page ${PAGE_MARK} of ${TOTAL_PAGES_MARK}`])
  // What stands at both ends of a line stays there; of two pages both have to say it.
  const parted = (number: number) => text(60, 770, 'Lease of Elm Street') + text(535, 770, String(number)) + text(60, 700, FULL)
  // Pages with odd numbers say one thing and those with even numbers another, three times each
  // over six pages, so neither line runs through all of them. They must become two headers and the
  // setting that turns both on.
  const sided = (number: number) => text(60, 770, number % 2 === 1 ? 'Lease' : 'Annexes') + text(60, 400, 'Body')
  const book = await converted([1, 2, 3, 4, 5, 6].map(sided))
  expect([book.headerText, book.headerEven?.text, book.evenAndOddHeaders]).toEqual(['Lease', 'Annexes', true])
  const { headerParas } = await converted([1, 2].map(parted))
  const [{ runs, tabStops = [] }] = headerParas as [HfParagraph]
  // The number at 535 stands far from the title, so a tab with a right stop parts them. Two pages
  // suffice, since both have the title and a number that counts on.
  expect([runs.map(run => run.text).join(''), tabStops.map(stop => stop.val)]).toEqual([`Lease of Elm Street\t${PAGE_MARK}`, ['right']])
})

test('notes beside a letter leave it one column, and items keep the space between them', async () => {
  const letter = lines(
    60,
    700,
    Array.from({ length: 20 }, () => FULL.slice(0, 70)),
  )
  // The two short lines at 460 stand beside the letter like a second column would, but next to 20
  // rows they are too little to be one. The letter keeps its single column, and they go into a
  // box.
  const document = await converted([letter + lines(460, 690, ['Our reference', 'TR/10482/ac'], 8)])
  expect(readSections(document).map(({ settings }) => settings.columns)).toEqual([1])
  const inBox = document.blocks.find(block => block.originalXml.includes('TR/10482/ac'))?.originalXml
  expect(inBox).toMatch(/<w:txbxContent>.*Our reference.*<\/w:txbxContent>/)
  const items = [1, 2, 3].map(number => text(60, 700 - number * 30, `${number}.`) + text(80, 700 - number * 30, 'An item.')).join('')
  const { blocks } = await converted([items])
  // `textBlockToSave` sets this to false where an item has space before it. Otherwise the list
  // style would swallow the space between paragraphs of the same kind, and the 30 points from item
  // to item would shrink.
  expect(blocks.flatMap(block => (block.type === 'listItem' ? [block.format?.contextualSpacing] : []))).toEqual([false, false, false])
})

test('notes are notes again', async () => {
  const marked = text(50, 700, 'as agreed') + text(94, 704, '1', 6) + text(50, 680, FULL)
  const note = rule(50, 120, 200, 120) + text(50, 108, '1', 8) + text(56, 105, 'See the annex.', 8)
  const document = await converted([marked + note])
  expect(document.blocks.flatMap(block => shownBlock(block) || [])[0]).toBe('as agreed[note 101]')
  // The mark and the number before the note are no longer words: both come from the reference with
  // the id 101. The text is trimmed because `notesToSave` puts a space between the number and the
  // first word.
  expect(document.footnotes.map(({ id, text: words }) => [id, words.trim()])).toEqual([['101', 'See the annex.']])
})

test('lists in cells and notes count by themselves', async () => {
  const list = (x: number, y: number, size: number) =>
    ['a. Rent', 'b. Heating and water'].map((words, index) => text(x, y - index * 14, words, size)).join('')
  // Three rules across and three down make four cells. The list stands in the upper left one and
  // another word beside it, so the cell has to keep two paragraphs of its own.
  const grid = [660, 600, 560].map(y => rule(50, y, 350, y)).concat([50, 200, 350].map(x => rule(x, 560, x, 660)))
  const marked = text(50, 700, 'as agreed') + text(94, 704, '1', 6) + text(50, 680, FULL)
  const note = rule(50, 120, 200, 120) + text(50, 108, '1', 8) + text(56, 105, 'He pays:', 8)
  const document = await converted([marked + grid.join('') + list(60, 640, 10) + text(210, 640, 'Monthly') + note + list(60, 91, 8)])
  const cell = document.blocks.find(block => block.type === 'table')!.table!.rows[0]![0]!
  // The key is the one that `notesToSave` builds, the word "footnote" with the id of the note.
  const inNote = document.stories.get('footnote:101')!
  expect(cell.richParas!.map(({ list: item, runs }) => [item?.kind, runs.map(shownRun).join('')])).toEqual([
    ['ordered', 'Rent'],
    ['ordered', 'Heating and water'],
  ])
  expect(inNote.map(shownBlock)).toEqual([
    ' He pays:',
    expect.stringMatching(/^ordered 0.*: Rent$/),
    expect.stringMatching(/^ordered 0.*: Heating and water$/),
  ])
  // Each has numbers of its own.
  const [, item] = inNote
  // Both lists have the same letters and look alike. With one number they would count on together,
  // and the second would begin with "c" instead of "a".
  expect(cell.richParas![0]!.list!.numId).not.toBe(item?.type === 'listItem' && item.list!.numId)
})

test('signature lines up the margin run up a box of their own, and leave the text as it is', async () => {
  const up = 'BT /F1 8 Tf 0 1 -1 0 30 100 Tm (Assinado por Ana Reis, consulte o tribunal) Tj ET '
  const down = 'BT /F1 8 Tf 0 -1 1 0 570 700 Tm (Copia de 3 de maio) Tj ET '
  // This name hides the imported `text` within the test; the stamps are written as operators
  // because their matrices turn the letters, one up the page and one down.
  const text = lines(70, 740, Array<string>(6).fill(FULL.slice(0, 90)), 10, 13)
  const [plain, stamped] = await Promise.all([shown([text]), converted([up + text + down])])
  // Compared with a document made without the stamps, not with a written list, so any change that
  // they cause in the paragraphs or their indents is found.
  expect(stamped.blocks.flatMap(block => shownBlock(block) || [])).toEqual(plain)
  const boxes = stamped.blocks.flatMap(block => /vert="(vert\w*)".*?/.exec(block.originalXml)?.[1] ?? [])
  // "vert" lets the words run down the page and "vert270" up, so each stamp keeps the direction in
  // which it was drawn.
  expect(boxes.toSorted()).toEqual(['vert', 'vert270'])
})

test('pictures stand in the text, those of whole pages behind it', async () => {
  const image = pdfStream('\xff\x00\x00', '/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8')
  // An image fills a square of one unit, which the matrix stretches to 100 by 80 points at the
  // given place. Between "q" and "Q" it has no effect on what is drawn next.
  const picture = (x: number, y: number) => `q 100 0 0 80 ${x} ${y} cm /I Do Q\n`
  const options = { objects: [image], resources: '/XObject<</I 6 0 R>>' }
  expect(await shown([text(60, 700, FULL) + picture(250, 560) + text(60, 540, FULL)], options)).toEqual([FULL, 'picture in the text', FULL])
  const poster = { content: 'q 2000 0 0 1000 0 0 cm /I Do Q', entries: '/MediaBox[0 0 2000 1000]' }
  const scan = await converted([poster], options)
  expect(scan.blocks.map(shownBlock)).toContain('picture behind')
  // No side of a page may be longer than 22 inches.
  expect(readSections(scan)[0]!.settings).toMatchObject({ pageWidth: 31_680, pageHeight: 15_840, orientation: 'landscape' })
})

test('what is written into a form later is not cut off: its boxes grow, and reach to the next words', async () => {
  // Four fields for writing, 80 points wide and 30 apart from each other, numbered 6 to 9 like all
  // given objects. The first stands between "Court" and "Number", the second beside "Claimant".
  const objects = [0, 1, 2, 3].map(
    at => `<</Type/Annot/Subtype/Widget/FT/Tx/F 4/T(${at})/Rect[120 ${700 - 30 * at} 200 ${715 - 30 * at}]>>`,
  )
  const fields = '[6 0 R 7 0 R 8 0 R 9 0 R]'
  const content = area(60, 100, 480, 300) + text(60, 700, 'Court') + text(300, 700, 'Number') + text(60, 670, 'Claimant')
  const { blocks } = await converted([{ content, entries: `/Annots${fields}` }], { objects, catalog: `/AcroForm<</Fields${fields}>>` })
  const boxes = blocks.flatMap(({ originalXml: xml }) => {
    const words = /<w:t [^>]*>([^<]*)/.exec(xml)?.[1]
    // The first offset in the XML is the one across the page, and with the width it gives the
    // right end of the box. There are 12700 of these units to a point.
    const [x, width] = [/<wp:posOffset>(\d+)/, /<wp:extent cx="(\d+)/].map(sign => Number(sign.exec(xml)?.[1]) / 12_700)
    return words ? `${words} to ${Math.round(x! + width!)}${xml.includes('<a:spAutoFit/>') ? ' and below' : ''}` : []
  })
  // "Court" may reach as far as "Number", which begins at 300; the other two have no words to
  // their right and go on to where the shaded area ends, near 540. Boxes that fit their shape to
  // the text also grow downwards.
  expect(boxes).toEqual(['Court to 301 and below', 'Number to 539 and below', 'Claimant to 539 and below'])
})

test('large words over a text lie in a box of their own, on the page of that text', async () => {
  const page = (more = ''): string => lines(60, 760, Array<string>(54).fill(FULL.slice(0, 90)), 10, 13) + more
  const { blocks } = await converted([page(), page(text(150, 300, 'DRAFT', 60))])
  const at = blocks.findIndex(block => /<w:txbxContent>.*DRAFT/.test(block.originalXml))
  const words = (from: readonly DocBlock[]): string => from.flatMap(block => shownBlock(block) || []).join(' ')
  // The first page has 54 lines of 90 characters. If more than that stands before the box, it is
  // anchored behind the text of the first page, and so on the second, where the word was drawn.
  expect(words(blocks.slice(0, at)).length).toBeGreaterThan(54 * 90)
  expect(words(blocks)).not.toContain('DRAFT')
})

test('the logo of a letterhead stands in the header once, beside the running text', async () => {
  const image = pdfStream('\xff\x00\x00', '/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8')
  const options = { objects: [image], resources: '/XObject<</I 6 0 R>>' }
  const logo = 'q 60 0 0 40 50 740 cm /I Do Q\n'
  const page = (head: string) => logo + text(300, 770, head) + text(60, 700, FULL)
  // Without a running text the header exists for the logo alone, and its words have to be empty;
  // with one, both must share the same header.
  for (const head of ['', 'Silva & Reis']) {
    const document = await converted(
      [1, 2, 3].map(() => page(head)),
      options,
    )
    expect(document.blocks.filter(block => block.type === 'image')).toEqual([])
    const [{ headers }] = readSections(document) as [ReturnType<typeof readSections>[number]]
    const { images = [], text: words } = document.hfParts.get(headers.default!)!
    // One picture for three pages, and none left in the body by the check above. It lies behind
    // the words, so that it does not push the running text aside.
    expect([images.map(({ behind }) => behind), words.trim()]).toEqual([[true], head])
  }
  // A title page may have none, as it has no other running lines.
  const later = logo + text(60, 700, FULL) + text(60, 30, 'Statutes')
  const statutes = await converted([text(60, 700, FULL), ...[2, 3, 4, 5].map(() => later)], options)
  const [{ headers }] = readSections(statutes) as [ReturnType<typeof readSections>[number]]
  const picturesIn = (id = ''): number => statutes.hfParts.get(id)?.images?.length ?? 0
  // The title page has neither the logo nor the foot line. It needs a first header without a
  // picture, while the default one serves the four later pages.
  expect([picturesIn(headers.default), picturesIn(headers.first)]).toEqual([1, 0])
  expect(statutes.blocks.filter(block => block.type === 'image')).toEqual([])
})

test('the budget of each page is told to those who ask', async () => {
  const told: string[] = []
  await rebuildDocx(await analysed([area(0, 0, 1, 1) + text(60, 700, FULL)]), { fonts, onBudget: line => told.push(line) })
  // One page gives one line. Most values depend on measured fonts and are left open, but a single
  // line of text must need no squeezing, so the scale has to be exactly 1.
  expect(told).toEqual([
    expect.stringMatching(/^\[budget\] page 1 heights=\S+ usable=\S+ want=0\.0 lead=\S+ scale=1\.000 marginT=\S+ marginB=\S+$/),
  ])
})

test('lines may grow with larger letters unless their font needs more room than the page gave it', async () => {
  const prose = lines(60, 700, [FULL, FULL, 'and so on.'])
  const table = [0, 16, 32].map(y => text(60, 600 - y, 'Rent') + text(200, 600 - y, '100.00') + text(300, 600 - y, '90.00')).join('')
  // Ascender and descender together are 1.1 or 1.5 times the size of the letters, so 11 or 15
  // points at size 10. In the second case lines that may grow would all be set higher than they
  // were drawn, and the text would no longer fit its page.
  for (const [hheaAscender, lineRule] of [
    [900, 'atLeast'],
    [1300, 'exact'],
  ] as const) {
    const height = { unitsPerEm: 1000, hheaAscender, hheaDescender: -200, hheaLineGap: 0, winAscent: null, winDescent: null }
    // The shared `fonts` know no heights at all, so this test replaces that one answer and keeps
    // the others.
    const { bytes } = await rebuildDocx(await analysed([prose + table]), { fonts: { ...fonts, familyVerticalMetrics: async () => height } })
    const { blocks } = await parseDocx(bytes)
    const rules = blocks.flatMap(block => {
      if (block.type === 'table') return block.table!.rows[0]![0]!.richParas![0]!.lineRule
      return block.type === 'paragraph' && block.runs.length > 0 ? block.format?.lineRule : []
    })
    // The prose and the first cell of the table have to follow the same rule, though their lines
    // stand at different distances.
    expect(rules).toEqual([lineRule, lineRule])
  }
})
