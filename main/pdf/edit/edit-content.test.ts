/*
 * Runs save requests against small PDFs built in memory and checks what the new bytes say and look
 * like. Most tests go the same way: pdfBytes writes pages from content operators, apply saves the
 * changes, and the result is opened again to read its lines, letter boxes, fonts, objects or
 * pixels. Where the page is shown before a save, drawChangedPage is asked instead, with the same
 * edits. One PDFium, loaded once, serves all the tests and helpers. Places are in points from the
 * lower left corner, and boxes run left, bottom, right, top.
 */
import { createCanvas } from '@napi-rs/canvas'
import { PDFDocument, PDFName } from '@pdfme/pdf-lib'
import { expect, test } from 'vitest'
import { area, pdfBytes, pdfStream, text } from '../../../test/fakes/pdf'
import { linesOfPdf, testPdfTools } from '../../../test/fakes/pdfium'
import { bitmapToRgba, drawPage, fillColor, objectBounds, readUtf8, topObjects, withAlloc, withPdfDocument } from '../pdfium'
import { applySaveRequest, checkTextEdits, drawChangedPage, drawPageImage, listPageImages, type OpenDocument } from '.'
import type { PdfAnnotColor, PdfAnnotDelete, PdfColor, PdfImageEdit, PdfRect, PdfSaveRequest, PdfTextEdit } from './channels'
import { drawWholePage } from './page-pictures'
import { readPageText } from './page-texts'
import { readBookmarks, type Bookmark } from './pages/bookmarks'
import { rectOf } from './saved-annotations'

/**
 * Awaited at the top level, so PDFium is ready before a test begins. The helpers at the end of the
 * module use the same instance.
 */
const tools = await testPdfTools()
const { pdfium } = tools
/**
 * Fills in the fields that a request has here by default, and spreads the changes last, so that a
 * test may bring its own markups. The time is a fixed 0. The answer holds the new bytes beside
 * lists of what was skipped. Many tests take the rest of it as skips and compare that with {}, so
 * a change that was left out fails them even when the page looks right.
 */
const apply = (bytes: Uint8Array, changes: Partial<PdfSaveRequest>) =>
  applySaveRequest(bytes, { path: '/a.pdf', formValues: [], markups: [], ...changes }, { nowMs: 0 }, tools)
/**
 * The callbacks hand back numbers, text or pixels and keep no handle of a page or object for
 * later, since such a handle is worth nothing once its document is closed.
 */
const inDocument = <Result>(bytes: Uint8Array, use: (document: OpenDocument) => Result): Result =>
  withPdfDocument(pdfium, bytes, doc => use({ pdfium, doc }))

/**
 * The first line is drawn as two texts, at 60 and at 133, with no blank in either between them.
 * The edits still call it 'The tenant pays 100 EUR', so the blank has to come from the gap. The
 * second line and the second page are there to show that a change leaves its neighbours alone.
 */
const LEASE = pdfBytes([
  `${text(60, 700, 'The tenant pays')}${text(133, 700, '100 EUR')}${text(60, 680, 'in advance')}`,
  text(60, 700, 'Annex'),
])
/**
 * Reaches from 2 points below the baseline at 700 to 9 above it. The line at 680 lies outside, so
 * an edit with this box cannot mean 'in advance'.
 */
const LINE: PdfRect = [58, 698, 175, 709]
/**
 * An edit of the first line of the first page, unless told otherwise: what is in more is spread
 * last and wins over the box, the size and the page.
 */
const edit = (oldText: string, newText: string, more: Partial<PdfTextEdit> = {}): PdfTextEdit => ({
  pageIndex: 0,
  oldText,
  newText,
  rect: LINE,
  fontSize: 10,
  ...more,
})

test('a changed text takes the place of the old one, and what else is on the page stays', async () => {
  const whole = 'The tenant pays 100 EUR'
  // Each case starts from a fresh LEASE. They cover a change in either of the two drawn texts, one
  // word with a box of its own, letters of another script, a new look with the same words, a text
  // of blanks, which deletes, and a move of a part of the line.
  for (const [textEdit, line] of [
    [edit(whole, 'The tenant pays 250 EUR'), 'Thetenantpays250EUR'],
    [edit(whole, 'The owner pays 100 EUR'), 'Theownerpays100EUR'],
    [edit('tenant', 'owner', { rect: [78, 698, 107, 709] }), 'Theownerpays100EUR'],
    [edit(whole, 'Плательщик pays 100 EUR'), 'Плательщикpays100EUR'],
    [edit(whole, 'The tenant pays 100 EUR', { newBold: true, newFont: 'times' }), 'Thetenantpays100EUR'],
    [edit(whole, '  '), ''],
    [edit('100 EUR', '', { translate: [0, 100], rect: [132, 698, 175, 709] }), '100EUR|Thetenantpays'],
  ] as const) {
    const { bytes, ...skips } = await apply(LEASE, { textEdits: [textEdit] })
    const lines = linesOfPdf(pdfium, bytes)
    // linesOfPdf gives lines without their blanks, so the expected ones are written that way. A
    // bar parts two lines, and filter drops the empty one that ''.split('|') yields for the
    // deleted text. Both sides are sorted, because a part moved up by 100 is read at another place
    // in the order.
    expect([lines.toSorted(), skips]).toEqual([[...line.split('|'), 'inadvance', 'Annex'].filter(Boolean).toSorted(), {}])
  }
})

test('words before a changed one stay, also when its new letters need a font that comes without a blank', async () => {
  // Four texts in turns of the plain and the bold font. Only the last, 'EUR', changes, into
  // '[USD]'.
  const words = [text(60, 700, 'We pay '), text(96, 700, 'rent', 10, 'F3'), text(111.6, 700, ', in '), text(127.7, 700, 'EUR', 10, 'F3')]
  const sentence = pdfBytes([words.join('')], {
    resources: '/Font<</F1 3 0 R/F3 6 0 R>>',
    objects: ['<</Type/Font/Subtype/Type1/BaseFont/LiberationSerif-Bold/Encoding/WinAnsiEncoding>>'],
  })
  // Left edges of the first three texts, in whole points. The fourth is the changed one and is
  // left out, so the edges must equal those of the sentence before the save.
  const lefts = (file: Uint8Array) =>
    withPdfDocument(pdfium, file, doc => {
      const page = pdfium.FPDF_LoadPage(doc, 0)
      const boxes = topObjects(pdfium, page).map(object => objectBounds(pdfium, object)!)
      // The boxes are plain numbers by now. PDFium frees the objects of a page together with it,
      // so they have to be measured before this.
      pdfium.FPDF_ClosePage(page)
      return boxes.slice(0, 3).map(({ x0 }) => Math.round(x0))
    })
  const { bytes } = await apply(sentence, { textEdits: [edit('We pay rent, in EUR', 'We pay rent, in [USD]')] })
  expect(lefts(bytes)).toEqual(lefts(sentence))
})

test('blanks that bind words are blanks, also in a font that has one sign for both', async () => {
  const newText = 'The tenant płaci 100 EUR in May'
  // Once as the line falls, and once stretched to a width of 200 points, where the width of each
  // blank counts.
  for (const lineWidths of [undefined, [200]]) {
    const written = async (text: string) => {
      const { bytes, ...skips } = await apply(LEASE, { textEdits: [edit('The tenant pays 100 EUR', text, { lineWidths })] })
      return { skips, ...inDocument(bytes, document => readPageText(document, 0)) }
    }
    const plain = await written(newText)
    expect([plain.skips, plain.text.split('\r\n')[0]]).toEqual([{}, newText])
    // Only the blanks before EUR and May are replaced, since the lookahead leaves the words
    // themselves alone. The whole answer is compared, letter boxes included, so the binding blanks
    // must be as wide as the others and must be read as ordinary ones.
    expect(await written(newText.replaceAll(/ (?=EUR|May)/g, '\u00a0'))).toEqual(plain)
  }
})

test('the lines of one text are written all or none: words have moved from one to the other', async () => {
  // Both edits carry the paragraph 'a'. The second names words that the page does not have, so the
  // first, which could be written by itself, has to be given up too. Otherwise '100 EUR' would be
  // gone from the first line and stand nowhere.
  const lines = [
    edit('The tenant pays 100 EUR', 'The tenant pays in', { paragraph: 'a' }),
    edit('no such words', 'advance, and 100 EUR', { paragraph: 'a', rect: [58, 650, 175, 660] }),
  ]
  const { bytes, skippedTextEdits } = await apply(LEASE, { textEdits: lines })
  expect([linesOfPdf(pdfium, bytes)[0], skippedTextEdits?.length]).toEqual(['Thetenantpays100EUR', 2])
})

test('a line that goes elsewhere takes its bullet, its rules and its links along, and leaves those of others', async () => {
  const bullet = area(48, 702, 4, 4)
  // Written in a space twice as large, to see that boxes are compared as they are on the page: 30
  // 349 20 0.5 becomes 60 698 40 1 there, just below the words.
  const underline = `q 2 0 0 2 0 0 cm ${area(30, 349, 20, 0.5)}Q `
  // A rule across the page at 690 and the bullet of a line further down. Both are close to the
  // moved line, yet belong to something else.
  const others = area(40, 690, 400, 1) + area(48, 682, 4, 4)
  const link = '<</Type/Annot/Subtype/Link/Rect[60 697 100 710]/QuadPoints[60 710 100 710 60 697 100 697]/Border[0 0 0]>>'
  const page = pdfBytes([{ content: `${bullet}${underline}${others}${text(60, 700, 'The tenant pays')}`, entries: `/Annots[${link}]` }])
  const textEdits = [edit('The tenant pays', '', { translate: [0, -100], rect: [60, 698, 130, 709] })]
  const { bytes } = await apply(page, { textEdits })
  // The page as it is shown before a save must equal the saved file, byte for byte in its pixels.
  const shown = inDocument(page, document => drawChangedPage(document, tools.fonts, { pageIndex: 0, scale: 1, textEdits }).picture)
  expect(
    Buffer.compare(
      shown,
      inDocument(bytes, document => drawWholePage(document, 0, 1)),
    ),
  ).toBe(0)
  const drawn = inDocument(bytes, ({ doc }) => {
    const first = pdfium.FPDF_LoadPage(doc, 0)
    const boxes = topObjects(pdfium, first).map(object => objectBounds(pdfium, object)!)
    pdfium.FPDF_ClosePage(first)
    return boxes.map(({ x0, y0 }) => `${Math.round(x0)} ${Math.round(y0)}`)
  })
  // The bullet goes from 702 to 602 and the underline from 698 to 598, while the rule at 690 and
  // the bullet at 682 stay. The order counts as well: the objects are still drawn in the order
  // they had.
  expect(drawn.slice(0, 4)).toEqual(['48 602', '60 598', '40 690', '48 682'])
  // The link is no drawn object, so it is looked up with pdf-lib. Its Rect goes from 697 and 710
  // to 597 and 610, and its QuadPoints must go along, as readers may take the place to click from
  // them.
  const [moved] = (await PDFDocument.load(bytes)).getPage(0).node.Annots()!.asArray()
  expect(String(moved)).toMatch(/Rect \[ 60 597 100 610 \]\n\/QuadPoints \[ 60 610 /)
})

test('underlined words and links take their lines along when words before and behind them change', async () => {
  const link = '<</Type/Annot/Subtype/Link/Rect[104 697 119 710]/Border[0 0 0]>>'
  const words = text(60, 700, 'Ana ') + text(82, 700, 'and ') + text(104, 700, 'Rui ') + text(124, 700, 'of age')
  // A short rule right under 'Rui', which belongs to the word, and a long one under the whole
  // line, which does not.
  const rules = area(104, 698, 15, 0.5) + area(40, 690, 400, 1)
  const page = pdfBytes([{ content: `${rules}${words}`, entries: `/Annots[${link}]` }])
  for (const shift of [undefined, [0, -50]] as const) {
    const textEdits = [
      edit('Ana and Rui of age', 'Anabela and Rui of old', { rect: [58, 698, 155, 709], ...(shift && { shift: [...shift] }) }),
    ]
    const { bytes } = await apply(page, { textEdits })
    const [left, , , top] = inDocument(bytes, document => placeOf(document, 'Rui'))
    const drawn = inDocument(bytes, ({ doc }) => {
      const boxes = topObjects(pdfium, pdfium.FPDF_LoadPage(doc, 0)).map(object => objectBounds(pdfium, object)!)
      return boxes.slice(0, 2).map(({ x0, y0 }) => [Math.round(x0), Math.round(y0)])
    })
    // How far 'Rui' went to the right is measured on the saved page and not worked out from letter
    // widths. The rule and the link are then held to the same distance.
    const moved = Math.round(left - inDocument(page, document => placeOf(document, 'Rui'))[0])
    // If the word had not moved, a rule and a link that stayed behind would pass the checks below.
    expect(moved).toBeGreaterThan(10)
    expect([drawn, top > 0]).toEqual([
      [
        [104 + moved, 698 + (shift?.[1] ?? 0)],
        [40, 690],
      ],
      true,
    ])
    const [place] = (await PDFDocument.load(bytes)).getPage(0).node.Annots()!.asArray()
    // The distance is rounded, but the link moves by the exact one. Were it 18.9, moved would be
    // 19 and the link would begin at 122.9: the first half looks for 123, and the second accepts
    // 122 with a fraction.
    expect(String(place)).toMatch(new RegExp(`Rect \\[ ${104 + moved}|Rect \\[ ${103 + moved}\\.`))
  }
})

test('a page looks and reads as if the changed word had always stood there', async () => {
  const flat = '0.5 g 300 600 m 300 600 l 400 600 l 400 640 l 300 640 l f 0 g'
  // Each page is a function of the word, so the page before and the page wanted differ in nothing
  // else. Many of them lean on what earlier operators left behind: T* and ' count from the start
  // of the line before, and a number in TJ moves by thousandths of the size, so that -300 at size
  // 10 leaves a gap of 3 points. Text that is written anew must leave that state as the operators
  // after it expect it.
  const pages: Record<string, (word: string) => string> = {
    'the words after it go on where it ends': word =>
      `BT /F1 10 Tf 60 700 Td (The ) Tj (${word}) Tj ( pays) Tj [-300 (100) 200 (EUR)] TJ ET`,
    'lines count from those before them': word =>
      `BT /F1 10 Tf 12 TL 60 700 Td (The) Tj T* (${word}) Tj T* (pays) Tj 20 -15 TD (100) Tj (EUR) ' 2 1 (and more) " ET`,
    'letters are enlarged, narrow, apart and raised': word =>
      `q 2 0 0 2 10 20 cm BT /F1 1 Tf 5 0 0 6 30 300 Tm 80 Tz 0.1 Tc 0.2 Tw (The ) Tj 0.3 Ts (${word}) Tj 0 Ts ( pays) Tj ET Q`,
    'the letters around it stand closer to each other than their font has them': word =>
      String.raw`BT /F1 10 Tf 60 700 Td [(T)90(he \157wner )40(of\240the ) -50 (${word} pa)60 (y)70(s) 20 <20696e> -30 (\(all\))] TJ ET`,
    'its line ends with a divided word': word =>
      `BT /F1 10 Tf 60 700 Td [(The) 80 ( ten-ant ${word} pays the rent for non-)] TJ 0 -12 Td (payment) Tj ET`,
    'a column beside it stays': word => `BT /F1 10 Tf 60 700 Td [(The ${word}) -9000 (pays) -9000 (100)] TJ ET`,
    'it is set in by blanks': word => `BT /F1 10 Tf 60 700 Td (                    ${word}) Tj ET`,
    'text runs upwards': word => `BT /F1 10 Tf 0 1 -1 0 300 300 Tm (The ) Tj (${word}) Tj ( pays) Tj ET`,
    'its line is cut to its cell': word => `q 60 695 40 20 re W n BT /F1 10 Tf 60 700 Td (${word}) Tj ET Q`,
    'colours of rare kinds': word => `/Ink cs 0.5 scn BT /F1 10 Tf 60 700 Td (The) Tj 0 -12 Td (${word}) Tj 0 -12 Td (pays) Tj ET ${flat}`,
    'drawings lean on the transparency of the page': word => `BT /F1 10 Tf 60 700 Td (${word}) Tj ET /Mark Do ${flat}`,
    'more is given back than was kept': word => `Q 0.9 0 0 0.9 0 0 cm BT /F1 10 Tf 60 700 Td (${word}) Tj ET q 1 0 0 rg`,
  }
  // The line at 100 shows the letters of both 'band' and 'dune', so the page already has them in
  // its font whichever word it holds. The added objects are numbered 6, 7 and 8 in this order, as
  // the resources name them.
  const made = (content: string): Uint8Array =>
    pdfBytes([`BT /F1 10 Tf 60 100 Td (abdenu) Tj ET ${content}`], {
      objects: [
        '[/Separation/Gold/DeviceRGB<</FunctionType 2/Domain[0 1]/C0[1 1 1]/C1[0.8 0.6 0]/N 1>>]',
        '<</BM/Multiply>>',
        pdfStream('/Below gs 1 1 0 rg 60 690 200 20 re f', '/Subtype/Form/BBox[0 0 600 800]'),
      ],
      resources: '/ColorSpace<</Ink 6 0 R>>/ExtGState<</Below 7 0 R>>/XObject<</Mark 8 0 R>>',
    })
  // What a reader gets and what an eye sees, at twice the size. As base64 the picture is one
  // string, which can be compared along with the lines.
  const seen = (bytes: Uint8Array): unknown => [
    linesOfPdf(pdfium, bytes),
    inDocument(bytes, document => Buffer.from(drawWholePage(document, 0, 2)).toString('base64')),
  ]
  for (const [name, page] of Object.entries(pages)) {
    const place = inDocument(made(page('band')), document => placeOf(document, 'band'))
    // The edit gets the place that the letters have on this very page, since the word is
    // elsewhere, larger or upright from case to case.
    const { bytes, ...skips } = await apply(made(page('band')), { textEdits: [edit('band', 'dune', { rect: place })] })
    expect([skips, seen(bytes)], name).toEqual([{}, seen(made(page('dune')))])
    // Looking right is not enough: the old word must not be left in the bytes. Read as latin1,
    // each byte is one character, so the whole file can be searched. The name of the case goes
    // with the check to tell which one failed.
    expect(Buffer.from(bytes).toString('latin1'), name).not.toContain('(band)')
  }
})

test('a text in a stamp or form that the page only calls by name is changed there alone', async () => {
  const resources = '/Resources<</Font<</F1 4 0 R>>/Pattern<</P 8 0 R>>/XObject<</Mark 7 0 R>>>>'
  // Both pages draw object 6 as Mark, and that form draws object 7, which it calls Mark as well,
  // so a name must be looked up in the resources of the stream that uses it. The word is at 30 350
  // in the inner form. Its matrix doubles this to 60 700, and the first page halves it and adds 20
  // 300, which gives 50 650.
  const made = (word: string): Uint8Array =>
    pdfBytes([`q 0.5 0 0 0.5 20 300 cm /Mark Do Q ${text(60, 100, 'abdenu')}`, '/Mark Do'], {
      objects: [
        pdfStream(
          `/Pattern cs /P scn 50 690 80 30 re f 0 g /Mark Do ${text(60, 650, 'abdenu')}`,
          `/Subtype/Form/BBox[0 0 600 800]${resources}`,
        ),
        pdfStream(`/P <</MCID 0>>BDC ${text(30, 350, word)}EMC`, `/Subtype/Form/BBox[0 0 300 400]/Matrix[2 0 0 2 0 0]${resources}`),
        pdfStream('1 0 0 rg 0 0 2 2 re f', '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 4 4]/XStep 4/YStep 4/Resources<<>>'),
      ],
      resources: '/XObject<</Mark 6 0 R>>',
    })
  const before = made('band')
  const place = inDocument(before, document => placeOf(document, 'band'))
  const textEdits = [edit('band', 'dune', { rect: place })]
  const { bytes, ...skips } = await apply(before, { textEdits })
  // The text and the picture of one page as a single string.
  const pageOf = (file: Uint8Array, index: number): string =>
    inDocument(file, document => readPageText(document, index).text + Buffer.from(drawWholePage(document, index, 2)).toString('base64'))
  // The first page must equal one made with 'dune' from the start. The second draws the same forms
  // and must still have 'band', so the forms cannot be changed in place: the first page needs
  // copies of its own.
  expect([skips, pageOf(bytes, 0), pageOf(bytes, 1)]).toEqual([{}, pageOf(made('dune'), 0), pageOf(before, 1)])

  // What shines through as a whole would look otherwise in pieces.
  const group = pdfBytes(['/Half gs /Mark Do'], {
    objects: [pdfStream(`${area(50, 690, 80, 30)}${text(60, 700, 'band')}`, `/Subtype/Form/BBox[0 0 600 800]/Group<</S/Transparency>>`)],
    resources: '/XObject<</Mark 6 0 R>>/ExtGState<</Half<</ca 0.5>>>>',
  })
  const left = await apply(group, { textEdits: [edit('band', 'dune')] })
  // The word is plainly there, but in a transparency group drawn at half strength. It is therefore
  // reported as not found, and the page stays the same in text and picture.
  expect([left.skippedTextEdits?.[0]?.code, pageOf(left.bytes, 0)]).toEqual(['text-not-found', pageOf(group, 0)])
})

test('a text that makes room goes down with its changes, and the page tells where its letters are now', () => {
  // The same way down, told in two manners: shift goes with new words, while translate with an
  // empty new text moves the words that are there.
  const down = { shift: [0, -100] as [number, number] }
  for (const textEdit of [
    edit('The tenant pays 100 EUR', 'The owner pays 100 EUR', down),
    edit('The tenant pays 100 EUR', 'The tenant płaci 100 EUR', down),
    edit('The tenant pays 100 EUR', '', { translate: down.shift }),
  ]) {
    const { text: shown } = inDocument(LEASE, document =>
      drawChangedPage(document, tools.fonts, { pageIndex: 0, scale: 1, textEdits: [textEdit] }),
    )
    // There are four numbers for each letter, left, bottom, right and top, so the bottom of letter
    // n is at 4n + 1. It lies 3 below the baseline here: 700 - 100 - 3 is 597 for the moved line,
    // and 680 - 3 is 677 for the one that stays.
    const bottomOf = (word: string): number => Math.round(shown.boxes[shown.text.indexOf(word) * 4 + 1]!)
    expect([bottomOf('The'), bottomOf('100'), bottomOf('in advance')]).toEqual([597, 597, 677])
  }
})

test('lines are stretched to the edge of their column, whether their words are new or stay', () => {
  // One width for each line, from its left edge: 60 + 260 makes the first end at 320. The 0 of the
  // last line means that it is not stretched.
  const stretched = { lineWidths: [260, 0], lineLeading: 12 }
  for (const newText of ['The owner pays 100 EUR\nin May', 'The tenant pays 100 EUR on the first working day of every\nmonth']) {
    const { text: shown } = inDocument(LEASE, document =>
      drawChangedPage(document, tools.fonts, { pageIndex: 0, scale: 1, textEdits: [edit('The tenant pays 100 EUR', newText, stretched)] }),
    )
    // Right edge of the last letter of the given words, which is the third of its four numbers.
    const endOf = (line: string): number => Math.round(shown.boxes[(shown.text.indexOf(line) + line.length - 1) * 4 + 2]!)
    const [first, last] = newText.split('\n') as [string, string]
    expect([endOf(first.slice(-5)), endOf(last) < 120]).toEqual([320, true])
  }
})

test('a chosen size is what the user sees, also where the page makes all that it draws smaller, as browsers do', () => {
  // Both pages show the same word at the same place and size: 120 1400 at size 20, halved, is 60
  // 700 at size 10. A size of 20 must therefore mean 20 on the page in both. 'Rent' is about 21
  // points wide at size 10, so it is 42 at 20 and ends at 102.
  const ends = [text(60, 700, 'Rent'), `q 0.5 0 0 0.5 0 0 cm ${text(120, 1400, 'Rent', 20)} Q`].map(content => {
    const textEdit = edit('Rent', 'Rent', { rect: [58, 698, 85, 709], newFontSize: 20 })
    const { text: shown } = inDocument(pdfBytes([content]), document =>
      drawChangedPage(document, tools.fonts, { pageIndex: 0, scale: 1, textEdits: [textEdit] }),
    )
    return Math.round(shown.boxes[(shown.text.indexOf('Rent') + 3) * 4 + 2]!)
  })
  expect(ends).toEqual([102, 102])
})

test('the gaps of a stretched line are alike, also when the page draws it as one text with signs for several letters, or letter by letter', async () => {
  // Makes the sign <21>, an exclamation mark in the content below, read as two letters f. One sign
  // then stands for two letters of 'staff', and letters and signs can no longer be counted as the
  // same.
  const letters = 'begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <21> <00660066> endbfchar endcmap'
  const line = `BT /F1 10 Tf 60 700 Td [(The st) 30 (a)] TJ /F3 10 Tf (!) Tj /F1 10 Tf [( of the ten) 20 (ant pays)] TJ ET`
  // Of Helvetica, with blanks of five points.
  const widths: Readonly<Record<string, number>> = { T: 6.11, s: 5, f: 2.78, t: 2.78, y: 5, ' ': 5 }
  let x = 60
  // Puts each letter down as a text of its own and goes on by its width, 5.56 where the table has
  // none. The words are those of the line above, so one edit serves for both.
  const alone = Array.from('The staff of the tenant pays').map(letter => {
    const drawn = text(x, 700, letter)
    x += widths[letter] ?? 5.56
    return drawn
  })
  for (const drawn of [line, alone.join('')]) {
    const page = pdfBytes([`${drawn}${text(60, 100, 'abdeos')}`], {
      objects: [pdfStream(letters), '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/ToUnicode 6 0 R>>'],
      resources: '/Font<</F1 3 0 R/F3 7 0 R>>',
    })
    const stretched = edit('The staff of the tenant pays', 'These staff of the tenant pays', {
      rect: [60, 698, 190, 709],
      lineWidths: [180],
    })
    const { bytes, ...skips } = await apply(page, { textEdits: [stretched] })
    const { text: all, boxes } = inDocument(bytes, document => readPageText(document, 0))
    const words = ['These', 'staff', 'of', 'the', 'tenant', 'pays'].map(word => all.indexOf(word))
    // From the right edge of the last letter before a word to the left edge of the word. trimEnd
    // steps back over the blank between them, however the page came to have it.
    const gaps = words.slice(1).map(at => {
      const before = all.slice(0, at).trimEnd().length - 1
      return boxes[at * 4]! - boxes[before * 4 + 2]!
    })
    // A word that is missing would be at -1 and make its gap meaningless, so that is ruled out in
    // the same check. The gaps may differ by less than 1.5 points.
    expect([skips, words.includes(-1), Math.max(...gaps) - Math.min(...gaps) < 1.5]).toEqual([{}, false, true])
    // 'pays' has four letters, so its last is 3 further on. It must end at 60 + 180, the edge of
    // the wanted width.
    expect(Math.round(boxes[(words.at(-1)! + 3) * 4 + 2]!)).toBe(240)
  }
})

test('blanks that the page draws by themselves go with their line, and part no words of another', async () => {
  // In Courier, letter by letter.
  const drawn = (y: number, words: string): string => Array.from(words, (letter, at) => text(60 + 6 * at, y, letter, 10, 'F3')).join('')
  const page = pdfBytes([drawn(700, 'We pay the old') + drawn(688, 'inn in May, by post ')], {
    objects: ['<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>'],
    resources: '/Font<</F1 3 0 R/F3 6 0 R>>',
  })
  // A letter of Courier is 6 points wide at size 10: the 14 letters here reach from 60 to 144, and
  // the 19 of the line below to 174.
  const first = (newText: string, more?: Partial<PdfTextEdit>) => edit('We pay the old', newText, { rect: [60, 698, 144, 709], ...more })
  const second = (newText: string, more: Partial<PdfTextEdit>) =>
    edit('inn in May, by post', newText, { rect: [60, 686, 174, 697], ...more })
  // Two lines of one paragraph, where 'old' goes from the end of the first to the start of the
  // second. At 6 points a letter, 'old inn in May, by' needs 108 of the 110 points, and with
  // 'post' it needs 138, which is more than there is.
  const wrapped = (one: string, other: string) => [first(one, { paragraph: 'a' }), second(other, { paragraph: 'a', lineWidths: [110] })]
  // Up by 12 from 688, which is just the baseline of the first line. A blank that the first line
  // left behind there would be read among these words.
  const up = second('inn in May, by post', { translate: [0, 12] })
  for (const [textEdits, lines] of [
    [wrapped('We pay the', 'old inn in May, by'), ['We pay the', 'old inn in May, by']],
    [wrapped('We pay the', 'old inn in May, by post'), ['We pay the', 'old inn in May, by post']],
    [[first(''), up], ['inn in May, by post']],
    [
      [first('We pay the old', { translate: [0, -12] }), up],
      ['We pay the old', 'inn in May, by post'],
    ],
  ] as const) {
    const { bytes, ...skips } = await apply(page, { textEdits: [...textEdits] })
    // Trimmed, as a blank at the end of a line does no harm, and then sorted. Capitals sort before
    // small letters, so 'We pay the' comes first in the expected lists.
    const read = inDocument(bytes, document => readPageText(document, 0)).text.split('\r\n')
    expect([skips, read.map(line => line.trim()).toSorted()]).toEqual([{}, lines])
  }
})

test('new words follow a word in bold by one blank, whichever of both brings it', () => {
  // 'tenant' is 30 points wide in bold and ends at 110, and its own blank reaches to 112.8. In the
  // first case 'pays' begins right there. In the second its text starts at 110 with another blank,
  // which lies over the bold one. The two must count as one, so that 'pays' is at 113 both times.
  for (const [blank, x] of [
    ['', 112.8],
    [' ', 110],
  ] as const) {
    const line = pdfBytes([text(60, 700, 'The ') + text(80, 700, 'tenant ', 10, 'F2') + text(x, 700, `${blank}pays 100 EUR`)])
    const textEdits = [edit('The tenant pays 100 EUR', 'The tenant pays 250 EUR')]
    const { text: shown } = inDocument(line, document => drawChangedPage(document, tools.fonts, { pageIndex: 0, scale: 1, textEdits }))
    expect(Math.round(shown.boxes[shown.text.indexOf('pays') * 4]!)).toBe(113)
  }
})

test('words keep their fonts when another word of the line changes, and foreign letters get a font that looks alike', async () => {
  const bold = (x: number, words: string): string => text(x, 700, words, 10, 'F2')
  const line = pdfBytes([bold(60, 'Jazz:') + text(95, 700, 'the tenant pays')])
  // Only the last word changes, and it needs a letter that the rest of the line does not have.
  const { bytes } = await apply(line, {
    textEdits: [edit('Jazz: the tenant pays', 'Jazz: the tenant płaci', { rect: [58, 698, 175, 709] })],
  })
  const fonts = inDocument(bytes, ({ doc }) => {
    const page = pdfium.FPDF_LoadPage(doc, 0)
    const fontOf = (object: number): string =>
      readUtf8(pdfium, (buffer, size) => pdfium.FPDFFont_GetBaseFontName(pdfium.FPDFTextObj_GetFont(object), buffer, size))
    return topObjects(pdfium, page).map(fontOf)
  })
  // The bold word keeps its very font, and whatever font the new letters get must not be bold
  // because of it.
  expect(fonts[0]).toBe('Helvetica-Bold')
  expect(fonts.slice(1)).not.toContain('Helvetica-Bold')
  expect(linesOfPdf(pdfium, bytes)).toEqual(['Jazz:thetenantpłaci'])
})

test('several words of one text can change at once: what lies between them keeps its weight, and a colour goes along into the next line', async () => {
  // Two bold names with a plain word between them. The texts after them are plain too, and 'Faro'
  // is blue.
  const names = text(60, 700, 'Ana', 10, 'F2') + text(82, 700, 'and') + text(104, 700, 'Rui', 10, 'F2') + text(124, 700, ', of age, owe')
  const page = pdfBytes([`${names}0 0 1 rg ${text(190, 700, 'Faro')}0 g ${text(60, 688, 'ten euros')}${text(60, 100, 'Faro Evngli Lo')}`])
  // 'Faro' leaves the end of the first line for the start of the second, and both names are
  // replaced in the same edit. That asks for new words to be matched with old ones across the
  // lines of the paragraph.
  const lines = [
    edit('Ana and Rui, of age, owe Faro', 'Evangeline and Leo, of age, owe', { paragraph: 'a', rect: [58, 698, 215, 709] }),
    edit('ten euros', 'Faro ten euros', { paragraph: 'a', rect: [59, 686, 110, 697] }),
  ]
  const { bytes, ...skips } = await apply(page, { textEdits: lines })
  const looks = inDocument(bytes, document => {
    const { text: all } = readPageText(document, 0)
    const handle = pdfium.FPDF_LoadPage(document.doc, 0)
    const textPage = pdfium.FPDFText_LoadPage(handle)
    return ['Evangeline', 'and', 'Leo', ', of', 'age', 'Faro', 'ten'].map(word => {
      // The index of a word in the text that was read is also taken as PDFium's index of its first
      // letter, which leads to the object that draws it and so to its font and colour.
      const object = pdfium.FPDFText_GetTextObject(textPage, all.indexOf(word))
      const font = pdfium.FPDFTextObj_GetFont(object)
      const name = readUtf8(pdfium, (buffer, size) => pdfium.FPDFFont_GetBaseFontName(font, buffer, size))
      return `${word}${name.includes('Bold') ? ' bold' : ''}${fillColor(pdfium, object)?.blue === 255 ? ' blue' : ''}`
    })
  })
  expect([skips, looks]).toEqual([{}, ['Evangeline bold', 'and', 'Leo bold', ', of', 'age', 'Faro blue', 'ten']])
})

test('a longer text ends where the old one ended, or has its middle there, when that is wanted', async () => {
  for (const keeps of ['end', 'middle'] as const) {
    // The point that must not move: the right edge of the words, or the middle between their
    // edges.
    const placeIn = (file: Uint8Array, words: string): number => {
      const [left, , right] = inDocument(file, document => placeOf(document, words))
      return keeps === 'end' ? right : (left + right) / 2
    }
    const page = pdfBytes([text(100, 700, 'due 150,00') + text(300, 100, '1')])
    const { bytes } = await apply(page, { textEdits: [edit('due 150,00', 'due 1.150,00', { rect: [100, 698, 148, 709], keeps })] })
    // With 0 digits the two may differ by less than half a point. The new text is two signs
    // longer, so a text that kept its left edge would miss this.
    expect(placeIn(bytes, 'due 1.150,00')).toBeCloseTo(placeIn(page, 'due 150,00'), 0)
  }
})

test('the other cells of a row stay where they are, also when the page draws all of it as one text', async () => {
  // All three cells are in one TJ, where -9000 at size 10 is a gap of 90 points. What follows is
  // placed from the end of 'Vienna', and 'Lisbon' is about 1.7 points narrower, so the difference
  // has to be made up for.
  const row = pdfBytes(['BT /F1 10 Tf 60 700 Td [(Vienna) -9000 (EUR) -6000 (100)] TJ ET BT /F1 10 Tf 300 100 Td (Lisbon) Tj ET'])
  // In hundredths of a point, so that even a small drift of the other cells shows.
  const placesIn = (bytes: Uint8Array): number[] =>
    ['EUR', '100'].map(word => inDocument(bytes, document => Math.round(100 * placeOf(document, word)[0])))
  const { bytes, ...skips } = await apply(row, { textEdits: [edit('Vienna', 'Lisbon', { rect: [60, 698, 92, 709] })] })
  expect([skips, linesOfPdf(pdfium, bytes)[0], placesIn(bytes)]).toEqual([{}, 'LisbonEUR100', placesIn(row)])
})

test('letters take their weight and size along into the next line, and the words after a number begin where those of other clauses do', async () => {
  // The number is at 60 and the words after it at 90, where the second line begins too. 'Lisbon'
  // is bold and smaller, with size 8.
  const first = text(60, 700, '1.1.') + text(90, 700, 'The ') + text(110, 700, 'Lisbon', 8, 'F2') + text(145, 700, ' Company pays')
  const page = pdfBytes([first + text(90, 688, 'the rent') + text(300, 100, 'abcdefghijklmnopqrstuvwxyzLCT')])
  const lines = [
    edit('1.1. The Lisbon Company pays', '1.1. The old and honest', { paragraph: 'a', rect: [58, 698, 215, 709] }),
    edit('the rent', 'Lisbon Company pays the rent', { paragraph: 'a', rect: [89, 686, 130, 697] }),
  ]
  const { bytes, ...skips } = await apply(page, { textEdits: lines })
  const drawn = inDocument(bytes, document => {
    const { text: all, boxes } = readPageText(document, 0)
    const handle = pdfium.FPDF_LoadPage(document.doc, 0)
    const textPage = pdfium.FPDFText_LoadPage(handle)
    const isBold = (word: string): boolean => {
      const font = pdfium.FPDFTextObj_GetFont(pdfium.FPDFText_GetTextObject(textPage, all.indexOf(word)))
      return readUtf8(pdfium, (buffer, size) => pdfium.FPDFFont_GetBaseFontName(font, buffer, size)).includes('Bold')
    }
    const sizes = ['honest', 'Lisbon', 'Company'].map(word => Math.round(pdfium.FPDFText_GetFontSize(textPage, all.indexOf(word))))
    // The left edge of 'The', then three sizes, then whether each of five words is bold. 'Lisbon'
    // alone may be small and bold on its new line, and the new words 'old and honest', which take
    // its old place, must not get its look.
    return [Math.round(boxes[4 * all.indexOf('The')]!), ...sizes, ...['The', 'honest', 'Lisbon', 'Company', 'rent'].map(isBold)]
  })
  expect([skips, drawn]).toEqual([{}, [90, 10, 8, 10, false, false, true, false, false]])
})

test('what cannot be changed is left as it was and says why, and the rest is saved', async () => {
  // One edit that works and four that fail, each for another reason: its words are taken by the
  // first edit, they are not on the page, their script cannot be written, or the page does not
  // exist.
  const textEdits = [
    edit('The tenant pays', 'The owner pays', { rect: [58, 698, 131, 709] }),
    edit('The tenant pays', 'Nobody pays', { rect: [58, 698, 131, 709] }),
    edit('not there', 'x'),
    edit('in advance', 'مقدما', { rect: [58, 678, 110, 689] }),
    edit('Annex', 'x', { pageIndex: 7 }),
  ]
  // Nine zero bytes, which begin like neither a PNG nor a JPEG.
  const imageEdits: PdfImageEdit[] = [{ kind: 'insertImage', pageIndex: 0, rect: [0, 0, 9, 9], image: new Uint8Array(9) }]
  // The pages change places in the same save. Edits and skips go on counting them as they were
  // before: page 0 is the lease, though it comes second in the new file.
  const { bytes, ...skips } = await apply(LEASE, { textEdits, imageEdits, pageOrder: [1, 0] })
  expect(linesOfPdf(pdfium, bytes)).toEqual(['Annex', 'Theownerpays100EUR', 'inadvance'])
  expect(skips).toEqual({
    skippedTextEdits: [
      { pageIndex: 7, oldText: 'Annex', reason: 'page does not exist' },
      { pageIndex: 0, oldText: 'The tenant pays', reason: 'overlaps another pending text edit' },
      { pageIndex: 0, oldText: 'not there', reason: 'the edited text could not be located on the page', code: 'text-not-found' },
      { pageIndex: 0, oldText: 'in advance', reason: 'text in this script cannot be written into pages', code: 'script' },
    ],
    skippedImageEdits: [{ editIndex: 0, pageIndex: 0, reason: 'the picture is neither PNG nor JPEG', code: 'picture' }],
  })
})

test('what a page prints in an ink of its own keeps its colour when something else on it changes', async () => {
  const ink = '/ColorSpace<</Ink[/Separation/Pale/DeviceRGB<</FunctionType 2/Domain[0 1]/C0[1 1 1]/C1[0.2 0.4 0.8]/N 1>>]>>'
  const boxes = '/Ink cs 1 scn 60 600 50 50 re f /Ink CS 0.5 SCN 60 500 50 50 re S 0 1 1 0 k 60 400 50 50 re f '
  const before = pdfBytes([boxes + text(60, 700, 'The tenant pays')], { resources: ink })
  const { bytes } = await apply(before, { textEdits: [edit('The tenant pays', 'The owner pays')] })
  const colors = (file: Uint8Array): string[] =>
    inDocument(file, ({ doc }) => {
      const page = pdfium.FPDF_LoadPage(doc, 0)
      // Room for four numbers of 32 bits: red, green, blue and opacity. PDFium writes them to byte
      // addresses, and shifting by 2 turns such an address into an index of HEAPU32. The opacity
      // is not read.
      const read = (get: typeof pdfium.FPDFPageObj_GetFillColor, object: number): string =>
        withAlloc(pdfium, 16, place => {
          get(object, place, place + 4, place + 8, place + 12)
          return pdfium.memory.HEAPU32.subarray(place >> 2, (place >> 2) + 3).join(' ')
        })
      return [0, 1, 2].map(at => {
        const object = pdfium.FPDFPage_GetObject(page, at)
        // The three boxes are drawn before the text and so are objects 0 to 2. The middle one is
        // stroked, so its colour is not in the fill.
        return at === 1 ? read(pdfium.FPDFPageObj_GetStrokeColor, object) : read(pdfium.FPDFPageObj_GetFillColor, object)
      })
    })
  expect(colors(bytes)).toEqual(colors(before))
  // The ink at full strength is 0.2 0.4 0.8, which times 255 is 51 102 204. Equal colours alone
  // would also be found if both files had lost the ink.
  expect(colors(bytes)[0]).toBe('51 102 204')
})

test('a text on a page that cannot be read to its end is drawn over it, or left out with a word, and all else is saved', async () => {
  const insert = { text: 'Paid', origin: [60, 500] as [number, number], fontSize: 10, color: [0, 0, 0] as [number, number, number] }
  const textInserts = [0, 1].map(pageIndex => ({ ...insert, pageIndex }))
  // A picture of one pixel with one byte of data. A second EI follows its end and closes nothing,
  // which makes it hard to tell where the picture stops.
  const picture = 'BI /W 1 /H 1 /BPC 8 /CS /G ID x EI EI '
  const { bytes, skippedTextInserts } = await apply(pdfBytes([picture + text(60, 700, 'Rent'), text(60, 700, 'Due')]), { textInserts })
  expect([linesOfPdf(pdfium, bytes), skippedTextInserts]).toEqual([['Rent', 'Paid', 'Due', 'Paid'], undefined])
  // The text object and its string are still open where the content ends, so anything added behind
  // it would become part of the string. Here the new text is skipped, while the highlight, which
  // does not depend on the content, is still saved.
  const open = pdfBytes([`${text(60, 700, 'Rent')}BT /F1 10 Tf (never closed`])
  const quads = [[60, 710, 90, 710, 60, 698, 90, 698]]
  const saved = await apply(open, {
    textInserts: textInserts.slice(0, 1),
    markups: [{ type: 'highlight', pageIndex: 0, quads, color: [1, 1, 0] }],
  })
  expect([saved.skippedTextInserts?.length, Buffer.from(saved.bytes).includes('/Highlight')]).toEqual([1, true])
})

test('a page that stands twice in its document, or holds words that mean nothing, is changed and saved', async () => {
  // None of these words is an operator. __proto__ and constructor are names that every plain
  // JavaScript object answers to, so a careless lookup of operators by name would find something
  // for them.
  const doc = await PDFDocument.load(pdfBytes([`1 2 __proto__ 3 4 constructor ${text(60, 700, 'The tenant pays')}`]))
  const pages = doc.catalog.Pages()
  // The same page object is listed twice, and the count is raised to match. One edit of page 0
  // must then show on both, as they are one object.
  pages.Kids().push(pages.Kids().get(0))
  pages.set(PDFName.of('Count'), doc.context.obj(2))
  const { bytes, ...skips } = await apply(await doc.save(), { textEdits: [edit('The tenant pays', 'The owner pays')] })
  expect([linesOfPdf(pdfium, bytes), skips]).toEqual([['Theownerpays', 'Theownerpays'], {}])
})

test('a text that is drawn several times over itself is changed, moved and deleted as one', async () => {
  // Three copies, one of them 0.2 points to the right, with another line drawn in between.
  // Programs do this to make letters look bold. A copy left behind would show the old words
  // beneath the new ones.
  const page = `${text(60, 700, 'The tenant pays')}${text(60, 680, 'in advance')}${text(60.2, 700, 'The tenant pays')}${text(60, 700, 'The tenant pays')}`
  for (const [change, lines] of [
    [edit('The tenant pays', 'The owner pays'), ['Theownerpays', 'inadvance']],
    [edit('The tenant pays', ''), ['inadvance']],
    [edit('tenant', 'owner', { rect: [78, 698, 107, 709] }), ['Theownerpays', 'inadvance']],
    [edit('tenant', '', { rect: [78, 698, 107, 709] }), ['Thepays', 'inadvance']],
    [edit('The tenant pays', 'The tenant pays', { translate: [0, -40] }), ['Thetenantpays', 'inadvance']],
  ] as const) {
    const { bytes, ...skips } = await apply(pdfBytes([page]), { textEdits: [change] })
    expect([linesOfPdf(pdfium, bytes).toSorted(), skips]).toEqual([lines, {}])
  }
})

test('pasted texts may have tabs and emoji: those become blanks, and a text with these alone is left out', async () => {
  const insert = { pageIndex: 0, fontSize: 10, color: [0, 0, 0] as [number, number, number] }
  // The first has a tab and a zero character between its words, the second an emoji. They are 20
  // points apart, so that each would be a line of its own.
  const textInserts = ['Paid\tin\0May', 'Paid 😀'].map((words, at) => ({
    ...insert,
    text: words,
    origin: [60, 600 - 20 * at] as [number, number],
  }))
  const textEdits = [edit('The tenant pays', 'The\towner pays', { rect: [58, 698, 131, 709] })]
  const { bytes, ...skips } = await apply(LEASE, { textInserts, textEdits })
  expect(linesOfPdf(pdfium, bytes)).toEqual(['Theownerpays100EUR', 'inadvance', 'PaidinMay', 'Annex'])
  const reason = 'the replacement contains characters no available font can draw'
  // The second text is left out whole, so its 'Paid' is not on the page either. editIndex is its
  // position among the inserts.
  expect(skips).toEqual({ skippedTextInserts: [{ editIndex: 1, pageIndex: 0, reason, code: 'letters' }] })
})

test('words and numbers beside others that run from the right are saved, in whichever order they are read again', async () => {
  // Maps the letters a to z, in order, to the signs from U+05D0 on: a is read as alef, b as bet.
  // 'cba fed' thus looks like Latin letters on the page and is read as Hebrew, from the right.
  const letters = 'begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <61> <7A> <05D0> endbfrange endcmap'
  const font = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/ToUnicode 6 0 R>>'
  const page = pdfBytes([text(60, 700, 'cba fed', 10, 'F3')], {
    objects: [pdfStream(letters), font],
    resources: '/Font<</F1 3 0 R/F3 7 0 R>>',
  })
  // On the baseline of the Hebrew words and to the right of them, so that both are read as one
  // line of mixed direction.
  const insert = { pageIndex: 0, fontSize: 10, color: [0, 0, 0] as [number, number, number], origin: [100, 700] as [number, number] }
  for (const words of ['Lisboa, 3 March 2027', 'Paid 7']) {
    const { bytes, ...skips } = await apply(page, { textInserts: [{ ...insert, text: words }] })
    expect([linesOfPdf(pdfium, bytes), skips]).toEqual([[`גבאוהד${words.replaceAll(' ', '')}`], {}])
  }
})

test('before a save the page learns where the old text is, and in which colours', () => {
  const colored = pdfBytes([`1 0 0 rg ${text(60, 700, 'red')}0 0 1 rg ${text(80, 700, 'blue')}`])
  const checks = inDocument(colored, document =>
    checkTextEdits(document, [edit('red blue', 'x', { rect: [58, 698, 102, 709] }), edit('green', 'x')]),
  )
  // Only a check, nothing is written. The runs count letters of the old text, without the one at
  // end: 'red' is 0 to 3, 'blue' 4 to 8, and the blank at 3 is in neither. The base colour here is
  // that of the first run. The edges may be off by less than half a point.
  expect(checks).toEqual([
    {
      reason: null,
      bounds: [60.8, 699.9, 98.5, 707.2].map(edge => expect.closeTo(edge, 0)),
      colorRuns: [
        { start: 0, end: 3, color: [255, 0, 0] },
        { start: 4, end: 8, color: [0, 0, 255] },
      ],
      baseColor: [255, 0, 0],
      looks: { font: 'arial', bold: false, italic: false, sizePt: 10 },
    },
    { reason: 'the edited text could not be located on the page', code: 'text-not-found' },
  ])
})

test('text that runs upwards begins where it began', async () => {
  // The matrix turns the text a quarter to the left: it runs up the page, and y is where it
  // begins.
  const upwards = (y: number, words: string): string => `BT /F1 10 Tf 0 1 -1 0 100 ${y} Tm (${words}) Tj ET\n`
  const turned = pdfBytes([upwards(100, 'The ') + upwards(120, 'tenant')])
  // Counted in pixels from the top, so the bottom edge is where this text begins and the top edge
  // where it ends.
  const [, top, , bottom] = inkOf(turned, 0)
  const { bytes } = await apply(turned, { textEdits: [edit('The tenant', 'The owner!', { rect: [88, 98, 104, 152] })] })
  const [, newTop, , newBottom] = inkOf(bytes, 0)
  // The start must stay exactly. The end may differ by less than 8 pixels, as the new words are
  // not quite as long.
  expect([newBottom, Math.abs(newTop! - top!) < 8]).toEqual([bottom, true])
})

test('new text stands upright on a turned page', async () => {
  const turned = pdfBytes([{ content: '', entries: '/Rotate 90' }])
  const insert = {
    pageIndex: 0,
    text: 'One\n\nThree',
    origin: [100, 100] as [number, number],
    fontSize: 20,
    color: [255, 0, 0] as [number, number, number],
  }
  // The second insert has nothing but blanks and must leave no ink, or the box below would be
  // another. The empty line in the first one still counts as a line.
  const { bytes } = await apply(turned, {
    textInserts: [
      { ...insert, rotate: 90 },
      { ...insert, text: ' \n' },
    ],
  })
  // From the upper left corner as it is shown: the first baseline begins at 100, 100, the third is 48 below it.
  expect(inkOf(bytes, 0).map(edge => Math.round(edge / 10) * 10)).toEqual([100, 90, 160, 150])
})

const SQUARE = createCanvas(2, 2)
/**
 * The same small canvas is painted over for each picture. The colour covers all of it, and the
 * bytes handed out are a new array, so an earlier picture does not change with a later one.
 */
const png = (color: string): Uint8Array => {
  const context = SQUARE.getContext('2d')
  context.fillStyle = color
  context.fillRect(0, 0, 2, 2)
  return new Uint8Array(SQUARE.toBuffer('image/png'))
}
const RED = pdfStream('\xff\x00\x00', '/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB')
/** Each within a clip, as most programs write them. */
const drawnAt = (x: number): string => `q ${x} 100 50 50 re W n 50 0 0 50 ${x} 100 cm /I Do Q\n`
/**
 * Both drawings use the same picture object, with the left edge at 100 and at 200. The text comes
 * after them and so lies above.
 */
const PICTURES = pdfBytes([drawnAt(100) + drawnAt(200) + text(110, 120, 'over')], { objects: [RED], resources: '/XObject<</I 6 0 R>>' })
const FIRST: PdfRect = [100, 100, 150, 150]

test('pictures are replaced, moved, turned, deleted and added, each by itself', async () => {
  const [pageIndex, blue] = [0, png('blue')]
  // The colours are those at 105, 205 and 305, in the first picture, in the second and in the free
  // space to their right. At a height of 105 the points are inside the pictures and below the word
  // 'over'. The deletion names a box that is off by a point and still finds its picture.
  for (const [imageEdit, colors] of [
    // Both draw the same picture of the file.
    [{ kind: 'replaceImage', pageIndex, rect: FIRST, oldRect: FIRST, image: blue }, 'blue red white'],
    [{ kind: 'transformImage', pageIndex, rect: [300, 100, 400, 150], oldRect: FIRST, quarterTurns: 1 }, 'white red red'],
    [{ kind: 'deleteImage', pageIndex, oldRect: [101, 99, 150, 150] }, 'white red white'],
    [{ kind: 'insertImage', pageIndex, rect: [300, 100, 350, 150], image: blue, layer: 'belowText' }, 'red red blue'],
  ] satisfies [PdfImageEdit, string][]) {
    const { bytes, ...skips } = await apply(PICTURES, { imageEdits: [imageEdit] })
    expect([[105, 205, 305].map(x => colorAt(bytes, x, 105)).join(' '), skips]).toEqual([colors, {}])
  }
  // Three points off is too far: nothing is deleted, and the edit is reported.
  const missed = await apply(PICTURES, { imageEdits: [{ kind: 'deleteImage', pageIndex, oldRect: [103, 100, 150, 150] }] })
  expect(missed.skippedImageEdits).toEqual([{ editIndex: 0, pageIndex, reason: 'the image could not be located on the page' }])
})

test('the page gets its pictures, in bounds of memory', () => {
  expect(inDocument(PICTURES, listPageImages)).toEqual([
    { pageIndex: 0, rect: FIRST, aboveText: false },
    { pageIndex: 0, rect: [200, 100, 250, 150], aboveText: false },
  ])
  // A PNG has its width at byte 16 and its height at byte 20, with the highest byte first, as
  // DataView reads by default. byteOffset counts, as the bytes may be a view into a larger buffer.
  const sizeOf = (picture: Uint8Array | undefined): number[] => {
    const view = new DataView(picture!.buffer, picture!.byteOffset)
    return [view.getUint32(16), view.getUint32(20)]
  }
  // 50 points at a scale of 2 are 100 pixels.
  expect(sizeOf(inDocument(PICTURES, document => drawPageImage(document, { pageIndex: 0, rect: FIRST, scale: 2 })))).toEqual([100, 100])
  expect(() => inDocument(PICTURES, document => drawWholePage(document, 0, 1e6))).toThrow('too large')
})

test('saved marks are deleted one by one', async () => {
  const mark = (x: number) => ({
    type: 'highlight' as const,
    pageIndex: 0,
    color: [1, 1, 0] as [number, number, number],
    quads: [[x, 30, x + 40, 30, x, 10, x + 40, 10]],
  })
  const note = {
    kind: 'note' as const,
    pageIndex: 0,
    color: [1, 1, 0] as [number, number, number],
    at: [100, 200] as [number, number],
    contents: 'Why?',
  }
  // Four annotations: two highlights at the very same place, a third further right, and a note.
  const { bytes: marked } = await apply(LEASE, { markups: [mark(10), mark(10), mark(90)], drawings: [note] })
  // The corners are given the other way round. The edges are sorted before they are compared, so
  // this is the box from 10 10 to 50 30.
  const deletion = { pageIndex: 0, subtype: 'highlight', rect: [50, 30, 10, 10] } satisfies PdfAnnotDelete
  // The right and bottom edges of this box are made up. For a note only the left and top edges
  // count, 100 and 200.
  const onNote = { pageIndex: 0, subtype: 'note', rect: [100, 150, 180, 200] } satisfies PdfAnnotDelete
  const countAfter = async (...annotDeletes: PdfAnnotDelete[]): Promise<number> => {
    const { bytes } = await apply(marked, { annotDeletes })
    return inDocument(bytes, ({ doc }) => pdfium.FPDFPage_GetAnnotCount(pdfium.FPDF_LoadPage(doc, 0)))
  }
  expect(await countAfter(deletion)).toBe(3)
  // Each deletion takes the first match that is left. The first two remove the twins, and the
  // third finds nothing and does no harm.
  expect(await countAfter(deletion, deletion, deletion)).toBe(2)
  // The right place with the wrong kind, and the right note with other words: 'why?' is not
  // 'Why?'. Both must leave all four.
  expect(await countAfter({ ...deletion, subtype: 'underline' }, { ...onNote, contents: 'why?' })).toBe(4)
  expect(await countAfter({ ...onNote, contents: 'Why?' })).toBe(3)
})

test('a mark in another colour looks as if it had been drawn in it, and stays the mark it was', async () => {
  const red: PdfColor = [1, 0, 0]
  const blue: PdfColor = [0, 0, 1]
  const pen = (color: PdfColor) => ({ pageIndex: 0, color, width: 3 })
  const marked = (color: PdfColor) =>
    apply(LEASE, {
      markups: (['highlight', 'underline', 'strikeout'] as const).map((type, at) => {
        const [left, right] = [60 + 40 * at, 90 + 40 * at]
        return { type, pageIndex: 0, color, quads: [[left, 710, right, 710, left, 698, right, 698]] }
      }),
      drawings: [
        { kind: 'ink', ...pen(color), paths: [[60, 500, 80, 520, 100, 500]] },
        { kind: 'rect', ...pen(color), rect: [60, 400, 100, 420] },
        { kind: 'ellipse', ...pen(color), rect: [160, 400, 200, 420] },
        { kind: 'arrow', ...pen(color), from: [260, 400], to: [300, 420] },
        { kind: 'note', pageIndex: 0, color, at: [400, 500], contents: 'Why?' },
      ],
    })
  const drawn = (bytes: Uint8Array): string => Buffer.from(inDocument(bytes, document => drawWholePage(document, 0, 1))).toString('base64')
  const { bytes } = await marked(red)
  // The kinds stand in the order in which the marks were saved, highlights and lines first and
  // then the drawings, so the position here is also the index of the annotation. The arrow comes
  // back as a line.
  const annotColors = (['highlight', 'underline', 'strikeout', 'ink', 'rect', 'ellipse', 'line', 'note'] as const).map((subtype, at) => ({
    pageIndex: 0,
    subtype,
    rect: inDocument(bytes, ({ doc }) => rectOf(pdfium, pdfium.FPDFPage_GetAnnot(pdfium.FPDF_LoadPage(doc, 0), at))!),
    color: blue,
  }))
  const painted = await apply(bytes, { annotColors })
  // A red mark painted blue must look just like one that was drawn blue, for all eight kinds at
  // once.
  expect(drawn(painted.bytes)).toBe(drawn((await marked(blue)).bytes))
  // Nothing of the wanted kind lies there.
  const [{ rect }] = annotColors as [PdfAnnotColor]
  // The place of the highlight, but asked for as a note. The kind must match too, so the page
  // stays red.
  const missed = await apply(bytes, { annotColors: [{ pageIndex: 0, subtype: 'note', rect, color: blue }] })
  expect(drawn(missed.bytes)).toBe(drawn(bytes))
})

test('a box with which another program has highlighted words hides none in its new colour', async () => {
  const yellow = '/C[1 1 0]/IC[1 1 0]'
  // The left half of the box lies over black and the right half over bare paper.
  const boxed = pdfBytes([
    { content: '0 g 0 0 50 100 re f', entries: `/Annots[<</Type/Annot/Subtype/Square/Rect[0 0 100 100]${yellow}>>]` },
  ])
  const { bytes } = await apply(boxed, { annotColors: [{ pageIndex: 0, subtype: 'rect', rect: [0, 0, 100, 100], color: [0, 0, 1] }] })
  const { rgba } = inDocument(bytes, ({ doc }) => {
    // The page is 600 by 800 and is pushed up by 700, so that the picture of 100 by 100 shows its
    // lowest 100 points.
    const place = { left: 0, top: -700, width: 600, height: 800 }
    return drawPage(pdfium, pdfium.FPDF_LoadPage(doc, 0), { width: 100, height: 100, place, hasAnnotations: true })!
  })
  // Row 50, with four bytes for each pixel, of which the opacity is dropped. Over black the mark
  // must leave black, and over paper it must be pure blue. A plain cover would make both blue.
  const colorOf = (x: number): number[] => [...rgba.subarray(4 * (50 * 100 + x), 4 * (50 * 100 + x) + 3)]
  expect([colorOf(25), colorOf(75)]).toEqual([
    [0, 0, 0],
    [0, 0, 255],
  ])
})

test('a deleted comment leaves neither words nor author in the file, and its answers stay', async () => {
  const words = (text: string): string => `/T(Tim)/Contents(${text})`
  // The highlight is object 6, its popup 7 and the answer 8. The popup repeats the author and the
  // words, and the answer points back to the highlight, so removing object 6 from the page alone
  // would leave traces.
  const commented = pdfBytes([{ content: text(60, 700, 'Rent'), entries: '/Annots[6 0 R 7 0 R 8 0 R]' }], {
    objects: [
      `<</Type/Annot/Subtype/Highlight/Rect[60 700 90 710]/QuadPoints[60 710 90 710 60 700 90 700]/Popup 7 0 R${words('Too much')}>>`,
      `<</Type/Annot/Subtype/Popup/Rect[300 700 400 800]/Parent 6 0 R${words('Too much')}>>`,
      '<</Type/Annot/Subtype/Text/Rect[60 700 80 720]/IRT 6 0 R/RT/R/Contents(Why)>>',
    ],
    // As a tagged document leads to what lies on its pages.
    catalog: '/StructTreeRoot<</Type/StructTreeRoot/K<</S/Annot/K<</Type/OBJR/Obj 6 0 R>>>>>>',
  })
  // With a number the annotation is looked up directly, but its kind and place must still fit.
  const { bytes } = await apply(commented, { annotDeletes: [{ pageIndex: 0, subtype: 'highlight', rect: [60, 700, 90, 710], objNum: 6 }] })
  const file = Buffer.from(bytes).toString('latin1')
  expect(['Tim', 'Too much', 'Popup', 'IRT', 'Why'].filter(word => file.includes(word))).toEqual(['Why'])
})

test('what was written over is not told by the words that stand for it in a tagged document', async () => {
  // The words stand in three places besides the drawn text: in the ActualText of the content, and
  // in the Alt and ActualText of the tagged element. The second element belongs to a text that
  // does not change and must keep its description.
  const content = `/Span<</MCID 0/ActualText(Maria)>>BDC ${text(60, 700, 'Maria')}EMC /Span<</MCID 1>>BDC ${text(60, 600, 'Rent')}EMC`
  const tagged = pdfBytes([content], {
    catalog: '/StructTreeRoot<</K[<</S/P/Alt(About Maria)/ActualText(Maria)/Pg 6 0 R/K[0]>><</S/P/Alt(About rent)/Pg 6 0 R/K[1]>>]>>',
  })
  for (const newText of ['', 'Mia']) {
    const { bytes } = await apply(tagged, {
      textEdits: [{ pageIndex: 0, oldText: 'Maria', newText, rect: [60, 700, 90, 710], fontSize: 10 }],
    })
    const file = Buffer.from(bytes).toString('latin1')
    expect([linesOfPdf(pdfium, bytes).join(' ').trim(), file.includes('Maria'), file.includes('(About rent)')]).toEqual([
      `${newText} Rent`.trim(),
      false,
      true,
    ])
  }
})

test('the outline says what a changed heading says, and no longer what it said', async () => {
  const titlesOf = async (drawn: string, title: string, more: Partial<PdfTextEdit>): Promise<string[]> => {
    const book = pdfBytes([`${text(60, 715, 'Annex:')}${text(60, 700, drawn)}${text(60, 600, 'Rent')}`], {
      objects: [
        '<</First 7 0 R/Last 9 0 R/Count 3>>',
        `<</Title(${title})/Parent 6 0 R/Dest[10 0 R/Fit]/Next 9 0 R/First 8 0 R/Last 8 0 R/Count -1>>`,
        '<</Title(Below)/Parent 7 0 R/Dest[10 0 R/Fit]>>',
        '<</Title(Rent)/Parent 6 0 R/Dest[10 0 R/Fit]/Prev 7 0 R>>',
      ],
      catalog: '/Outlines 6 0 R',
    })
    const { bytes } = await apply(book, { textEdits: [edit(drawn, '', { rect: [58, 698, 300, 709], ...more })] })
    // Each title is followed by those below it, so the nesting shows as order.
    const titles = (bookmarks: readonly Bookmark[]): string[] => bookmarks.flatMap(one => [one.title, ...titles(one.children)])
    return titles(readBookmarks(await PDFDocument.load(bytes)))
  }
  for (const [drawn, title, newText, wanted] of [
    ['Lease with Maria', 'Lease with Maria', 'Lease with M.', 'Lease with M.'],
    // The capitals are the font's, and the number stands only on the page.
    ['2. LEASE WITH MARIA', 'Lease with Maria', '2. LEASE', 'LEASE'],
    // One line of a longer heading.
    ['Lease with Maria', 'Annex: Lease with Maria', 'Lease with M.', 'Annex: Lease with M.'],
    // A heading that the change leaves alone.
    ['Lease with Maria', 'Lease', 'Lease with M.', 'Lease'],
    // A heading that is no text, beside a number of something else.
    ['1', 'Clause 1', '2', 'Clause 1'],
    ['Lease with Maria', 'Lease with Maria', '', undefined],
  ] as const) {
    // Where no title is wanted, the empty list vanishes with flat. 'Below' is expected even then:
    // it is a child of the removed entry and must outlive it.
    expect(await titlesOf(drawn, title, { newText }), drawn).toEqual([wanted ?? [], 'Below', 'Rent'].flat())
  }
  // A text that only moves says what it said before, so its title stays.
  expect(await titlesOf('Lease', 'Lease', { translate: [0, 50] })).toEqual(['Lease', 'Below', 'Rent'])
})

test('a changed text keeps its place in a tagged document, whatever its tag is called', async () => {
  const content = `/Span /MC#201 BDC ${text(60, 700, 'Maria')} EMC`
  const tagged = pdfBytes([content], { resources: '/Properties<</MC#201<</MCID 7/ActualText(Maria)>>>>' })
  const { bytes } = await apply(tagged, { textEdits: [edit('Maria', 'Mia')] })
  const { node } = (await PDFDocument.load(bytes)).getPage(0)
  // #20 is a blank within a name, so the tag is called 'MC 1' and must be written with the escape
  // again. The MCID, which ties the text to the structure, is kept, and the ActualText with the
  // old word is gone.
  expect(String(node.Resources()!.lookup(PDFName.of('Properties'))).replaceAll(/\s+/g, ' ')).toBe('<< /MC#201Changed << /MCID 7 >> >>')
})

/**
 * The box around all letters of the last place where the word is found. The word must be on the
 * page: otherwise the search gives -1, the first letter is looked up before the start of the
 * boxes, and the edges are NaN.
 */
function placeOf(document: OpenDocument, word: string): PdfRect {
  const { text: all, boxes } = readPageText(document, 0)
  const at = all.lastIndexOf(word)
  const edges = (edge: number): number[] => Array.from(word, (_, letter) => boxes[4 * (at + letter) + edge]!)
  return [Math.min(...edges(0)), Math.min(...edges(1)), Math.max(...edges(2)), Math.max(...edges(3))]
}

function pixelsOf(bytes: Uint8Array, pageIndex: number) {
  return inDocument(bytes, ({ doc }) => {
    const page = pdfium.FPDF_LoadPage(doc, pageIndex)
    const [width, height] = [pdfium.FPDF_GetPageWidthF(page), pdfium.FPDF_GetPageHeightF(page)]
    const bitmap = pdfium.FPDFBitmap_CreateEx(width, height, 4, 0, 0)
    // The page is drawn onto white at one pixel for a point. Without this fill, bare paper would
    // not count as white for the helpers below.
    pdfium.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, 0xffffffff)
    pdfium.FPDF_RenderPageBitmap(bitmap, page, 0, 0, width, height, 0, 0)
    const image = bitmapToRgba(pdfium, bitmap)!
    pdfium.FPDFBitmap_Destroy(bitmap)
    pdfium.FPDF_ClosePage(page)
    return image
  })
}

/** On the first page, from its lower left corner. */
function colorAt(bytes: Uint8Array, x: number, y: number): string | undefined {
  const { rgba, width, height } = pixelsOf(bytes, 0)
  // Rows are counted from the top and y from the bottom: on a page 800 high, a y of 105 is row
  // 694. The colour must be exactly one of the three below, or the answer is undefined, so points
  // should be well inside an even area.
  const at = 4 * ((height - 1 - y) * width + x)
  return { '255,0,0': 'red', '0,0,255': 'blue', '255,255,255': 'white' }[rgba.slice(at, at + 3).join()]
}

/** Left, top, right and bottom of what is not white. */
function inkOf(bytes: Uint8Array, pageIndex: number): number[] {
  const { rgba, width } = pixelsOf(bytes, pageIndex)
  const box = [Infinity, Infinity, 0, 0]
  for (let at = 0; at < rgba.length; at += 4) {
    // Green alone tells ink from paper here: it is 255 in white, and 0 in both black and the pure
    // red of the inserted text. Faint edges of letters above 128 do not count, and a page without
    // ink gives Infinity, Infinity, 0, 0.
    if (rgba[at + 1]! > 128) continue
    const [x, y] = [(at / 4) % width, Math.floor(at / 4 / width)]
    box.splice(0, 4, Math.min(box[0]!, x), Math.min(box[1]!, y), Math.max(box[2]!, x), Math.max(box[3]!, y))
  }
  return box
}
