/*
 * Builds small PDFs in memory, opens them with a real PDFium and compares what `OpenPdf` reads
 * from them with what the page should be told. Most tests hand raw PDF objects to `opened`, which
 * puts them on a one-page document and closes it after reading. Those that need several pages,
 * resources or tagged content build and close their own. All share one PDFium, so a document left
 * open stays in its memory for the tests after it. Files write heights from the bottom of the
 * page, while expected boxes count from the top.
 */
import { expect, test } from 'vitest'
import { pdfBytes, pdfStream, taggedTable, text } from '../../../test/fakes/pdf'
import { testPdfium } from '../../../test/fakes/pdfium'
import { textBlocks } from '../content/text-blocks'
import { NO_CHANGES } from '../marking/changes'
import { isSigned } from '../marking/filled-field'
import type { FormField } from './messages'
import { OpenPdf } from './open-pdf'

const pdfium = await testPdfium()
const YELLOW = '/C[1 0.5 0]'

/**
 * The first of `objects` becomes object 6, the next 7 and so on, and the tests write these numbers
 * by hand in their references. Putting an object in front of others therefore shifts every
 * reference behind it. All of them are also listed in the page's `/Annots`, even outline entries
 * or field groups, which the readers have to pass over.
 */
function opened<Result>(objects: readonly string[], read: (pdf: OpenPdf) => Result, catalog = '', drawn = ''): Result {
  const annotations = objects.map((_, index) => `${6 + index} 0 R`).join(' ')
  const page = { content: text(60, 700, 'The tenant pays', 20) + drawn, entries: `/Annots[${annotations}]` }
  const pdf = new OpenPdf(pdfium, pdfBytes([page], { objects, catalog }), undefined)
  try {
    // `read` must finish its work at once: a promise returned here would go on after the document
    // is closed.
    return read(pdf)
  } finally {
    pdf.close()
  }
}

test('notes are read with the words that are marked, their answers, colours and times', () => {
  // The corners are given as upper left, upper right, lower left, lower right. On this page, 800
  // points high, the heights 720 and 695 become 80 and 105 in the expected box.
  const mark = '/QuadPoints[60 720 95 720 60 695 95 695]/Rect[60 695 95 720]'
  const notes = opened(
    [
      `<</Type/Annot/Subtype/Highlight${mark}${YELLOW}>>`,
      `<</Type/Annot/Subtype/Text/Rect[500 700 520 718]/Contents(Who?)/T(Ana)/M(D:20260503120000+02'00')${YELLOW}>>`,
      `<</Type/Annot/Subtype/Text/Rect[500 700 520 718]/Contents(The buyer)/IRT 7 0 R>>`,
      `<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Contents(no remark)>>`,
      // Others leave out what goes without saying.
      `<</Subtype/Text/Rect[500 600 520 618]/Contents(Which one?)>>`,
      `<</Subtype/Text/Rect[500 600 520 618]/Contents(The new one)/IRT 10 0 R>>`,
    ],
    pdf => pdf.readNotes(0, 9),
  )
  // A key is the page and the place among all its annotations. The link takes place 3 without
  // being a note, so 0:4 follows 0:2. Object 10 is the fifth annotation, hence `replyTo` 0:4. Noon
  // at +02:00 is 10:00 UTC, and month 4 is May in JavaScript.
  expect(notes).toMatchObject([
    { key: '0:0', kind: 'highlight', excerpt: 'The', contents: '', box: [60, 80, 95, 105], color: [1, expect.closeTo(0.5, 1), 0] },
    { key: '0:1', kind: 'note', author: 'Ana', contents: 'Who?', objNum: 7, writtenMs: Date.UTC(2026, 4, 3, 10) },
    { key: '0:2', contents: 'The buyer', replyTo: '0:1' },
    { key: '0:4', contents: 'Which one?' },
    { key: '0:5', contents: 'The new one', replyTo: '0:4' },
  ])
})

test('only a signature that was given counts: fields that wait for one are offered, and ask for nothing before a change', () => {
  const field = (more: string): string => `<</Type/Annot/Subtype/Widget/FT/Sig/T(Tenant)/F 4/Rect[60 100 200 140]${more}>>`
  // The stamp is tied to the field only by the name in its own entry, not by lying on the same
  // rectangle.
  const picture = '<</Type/Annot/Subtype/Stamp/Rect[60 100 200 140]/DovetrailFormField(Tenant)>>'
  const form = '/AcroForm<</Fields[6 0 R]>>'
  /** Whether the document is signed, and the field: as it is read, and once all its pictures are taken out. */
  const read = (...objects: string[]): unknown =>
    opened(
      objects,
      pdf => {
        const [signature] = pdf.readFields(0)
        // Marks every note as deleted, so that a signature which exists only as a picture has to
        // vanish from the third answer.
        const notes = Object.fromEntries(pdf.readNotes(0, 1).map(note => [note.key, { note, replies: [], isDeleted: true }]))
        return [pdf.describe().isSigned, isSigned(NO_CHANGES, signature!), isSigned({ ...NO_CHANGES, notes }, signature!)]
      },
      form,
    )
  expect(read(field(''))).toEqual([false, false, false])
  // The picture signs the field for the user, but it is no digital signature, so the document
  // itself stays unsigned.
  expect(read(field(''), picture)).toEqual([false, true, false])
  // Here the field has a value of its own, which makes `isChecked` true; deleting notes cannot
  // take that away.
  expect(read(field('/V<</Type/Sig/Contents<00ff>>>'))).toEqual([true, true, true])
})

test('a form of which other programs make pages is told from one whose fields lie on its pages', () => {
  const kindOf = (more: string): boolean =>
    opened([], pdf => pdf.describe().isDynamicForm, `/AcroForm<</Fields[]/XFA[(form)(<xdp/>)]>>${more}`)
  // Both documents have an XFA form, so its presence alone must not decide. The added entry lands
  // in the catalog, behind the end of the AcroForm.
  expect([kindOf(''), kindOf('/NeedsRendering true')]).toEqual([false, true])
})

test('the outline tells which parts are shown at first', () => {
  const entry = (title: string, more: string): string => `<</Title(${title})/Parent 6 0 R${more}>>`
  // These become objects 6 to 10: the root, Rent, Term, Due, Notice. A negative `Count` means that
  // the entry's children are folded away, as for Term.
  const objects = [
    '<</First 7 0 R/Last 8 0 R/Count 3>>',
    entry('Rent', '/Next 8 0 R/First 9 0 R/Last 9 0 R/Count 1'),
    entry('Term', '/Prev 7 0 R/First 10 0 R/Last 10 0 R/Count -1'),
    entry('Due', ''),
    entry('Notice', ''),
  ]
  const { outline } = opened(objects, pdf => pdf.describe(), '/Outlines 6 0 R')
  expect(outline).toEqual([
    { title: 'Rent', children: [{ title: 'Due', children: [] }] },
    { title: 'Term', isFolded: true, children: [{ title: 'Notice', children: [] }] },
  ])
})

test('a field tells what goes into it', () => {
  const field = (more: string, at: number): string => `<</Type/Annot/Subtype/Widget/T(${at})/F 4/Rect[60 100 200 140]${more}>>`
  const fields = [
    '/FT/Tx/MaxLen 4',
    '/FT/Tx',
    '/FT/Ch/Opt[(Lisboa)(Porto)]',
    '/FT/Ch/Ff 131072/Opt[(Lisboa)]',
    '/FT/Ch/Ff 393216/Opt[(Lisboa)]',
  ].map(field)
  const form = '/AcroForm<</Fields[6 0 R 7 0 R 8 0 R 9 0 R 10 0 R]>>'
  // Takes the first that is set. 131072 makes a choice a combo box, so `hasLines` is false; 393216
  // adds 262144, which lets other text be written, so `takesOthers` is true. The choice without
  // flags is a list box and has lines.
  const told = ({ maxLength, hasLines, takesOthers }: FormField): unknown => maxLength ?? takesOthers ?? hasLines
  expect(opened(fields, pdf => pdf.readFields(0).map(told), form)).toEqual([4, false, true, false, true])
})

test('the lines that a page has drawn around its cells are found, and no areas', () => {
  // Two stroked lines, then two filled rectangles. The one of 100 by 40 is an area and must be
  // missing; the one of 90 by 1 is as thin as a line and counts, from 800 - 651 = 149 to 150.
  const drawn = '0.5 w 50 700 m 250 700 l S 50 700 m 50 740 l S 300 600 100 40 re f 60 650 90 1 re f'
  const rules = opened([], pdf => pdf.readRules(0).map(box => box.map(Math.round)), '', drawn)
  expect(rules).toEqual([
    [50, 100, 251, 101],
    [50, 60, 51, 101],
    [60, 149, 150, 150],
  ])
})

test('a field that only shows something says so, whatever else is set', () => {
  // One letter in each box of a row, as on forms of authorities, is the highest of the usual flags.
  const flags = [0, 1, 16_777_216, 16_777_217]
  // 16777217 is the telling case: a 32-bit float rounds it to 16777216 and loses the read-only
  // bit. `readField` therefore trusts the entry only below 1 << 24 and asks PDFium for the flags
  // from there on.
  const fields = flags.map((set, at) => `<</Type/Annot/Subtype/Widget/FT/Tx/T(${at})/F 4/Ff ${set}/Rect[0 0 9 9]>>`)
  const form = '/AcroForm<</Fields[6 0 R 7 0 R 8 0 R 9 0 R]>>'
  expect(opened(fields, pdf => pdf.readFields(0).map(({ isReadOnly }) => isReadOnly), form)).toEqual([false, true, false, true])
})

test('a field tells what it is the total of and how its numbers look, as the form says it by the calls that all readers have', () => {
  const scripts = [
    ['AFSimple_Calculate("SUM", new Array ("Rent", "Heat\\u0069ng"));', 'AFNumber_Format(2, 2, 0, 0, " \\u20ac", false);'],
    ["AFSimple_Calculate('PRD', 'Hours, Rate')", 'AFNumber_Format(0, 0, 0, 0, "$", true)'],
    ['event.value = AFSimple_Calculate("SUM", new Array("a")); app.alert(1)', 'AFDate_FormatEx("dd/mm/yyyy")'],
  ]
  const written = (script = ''): string => `<</S/JavaScript/JS(${script.replaceAll(/[\\()]/g, '\\$&')})>>`
  const fields = scripts.map(
    ([total, look], at) =>
      `<</Type/Annot/Subtype/Widget/FT/Tx/T(${at})/F 4/Q 2/Rect[0 0 9 9]/AA<</C ${written(total)}/F ${written(look)}>>>>`,
  )
  const form = '/AcroForm<</Fields[6 0 R 7 0 R 8 0 R]>>'
  // Style 2 picks the point between thousands and the comma before decimals, and `false` puts the
  // currency behind the number. 'Hours, Rate' is split because no array surrounds it. The third
  // script has more around the call than the pattern allows, so nothing is read from it.
  expect(opened(fields, pdf => pdf.readFields(0).map(({ total, look, align }) => ({ total, look, align })), form)).toEqual([
    {
      total: { how: 'SUM', of: ['Rent', 'Heating'] },
      look: { decimals: 2, group: '.', point: ',', before: '', after: ' €' },
      align: 'end',
    },
    { total: { how: 'PRD', of: ['Hours', 'Rate'] }, look: { decimals: 0, group: ',', point: '.', before: '$', after: '' }, align: 'end' },
    { total: undefined, look: undefined, align: 'end' },
  ])
})

test('links lead to the web and to mail, and nowhere else', () => {
  const addresses = ['https://a.test/b', 'www.a.test/b', 'mailto:ana@a.test', 'javascript:alert', 'file:///etc/passwd', '../annex.pdf']
  const link = (address: string): string => `<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(${address})>>>>`
  expect(opened(addresses.map(link), pdf => pdf.readLinks(0).map(found => 'url' in found && found.url))).toEqual([
    'https://a.test/b',
    'http://www.a.test/b',
    'mailto:ana@a.test',
  ])
})

test('a link that fits its page into the window leads to that page, whatever was followed before', () => {
  // Object 8 is the page itself, which comes after the two links; a third object would move it to
  // 9.
  const link = (place: string): string => `<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest[8 0 R/${place}]>>`
  // The order matters: a point left over from the first link would show up in the second, which
  // must have none.
  expect(opened([link('XYZ 10 20 0'), link('Fit')], pdf => pdf.readLinks(0).map(found => 'target' in found && found.target))).toEqual([
    { page: 0, point: [10, 20] },
    { page: 0 },
  ])
})

test('each button of a group has a name of its own, and tells whether it is chosen', () => {
  const button = (state: string, now: string): string =>
    `<</Type/Annot/Subtype/Widget/Parent 8 0 R/Rect[0 0 9 9]/F 4/AS/${now}/AP<</N<</${state} 9 0 R/Off 9 0 R>>>>>>`
  // 49152 is 32768, which makes the buttons radio buttons, plus 16384, which forbids switching the
  // chosen one off.
  for (const [kind, flags] of [
    ['radio', 49152],
    ['checkbox', 0],
  ] as const) {
    const group = `<</FT/Btn/Ff ${flags}/T(Kind)/V/sale/Kids[6 0 R 7 0 R]>>`
    // The kind and name stand only in the group, so they are read through the form. The group is
    // listed among the annotations too, but is no widget and yields no field.
    const fields = opened([button('lease', 'Off'), button('sale', 'sale'), group], pdf => pdf.readFields(0), '/AcroForm<</Fields[8 0 R]>>')
    expect(fields).toMatchObject([
      { name: 'Kind', kind, options: ['lease'], isChecked: false },
      { name: 'Kind', kind, options: ['sale'], isChecked: true },
    ])
  }
})

test('a scanned page has the text that was read on it, also for those who search; pages with letters are no scans', () => {
  const picture = pdfStream('\u00ff', '/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8')
  // These 208 characters run up the margin, turned by a quarter. They outnumber the 130 of the
  // letter page, so counting characters alone would take the scan for a page with letters.
  const signed = 'Signed by the clerk of the court, see the register. '.repeat(4)
  const scan = `q 600 0 0 800 0 0 cm /I Do Q ${text(10, 10, 'EX-0001')}BT /F1 6 Tf 0 1 -1 0 20 60 Tm (${signed}) Tj ET`
  const letter = `q 600 0 0 800 0 0 cm /I Do Q ${text(10, 700, 'The tenant pays the rent. '.repeat(5))}`
  const bytes = pdfBytes([letter, scan, ''], { objects: [picture], resources: '/XObject<</I 6 0 R>>' })
  const pdf = new OpenPdf(pdfium, bytes, undefined)
  expect(pdf.listScans(0, 9)).toEqual([1])
  // Five code units need 20 numbers. They are fractions of the page: 0.5 of 600 by 800 gives the
  // 300 and 400 expected below.
  pdf.keepScan(1, { text: 'Rent\n', boxes: Array<number>(20).fill(0.5) })
  expect(pdf.readText(1)).toMatchObject({ text: 'Rent\n', isScan: true })
  expect([...pdf.readText(1).boxes.subarray(0, 4)]).toEqual([300, 400, 300, 400])
  expect([pdf.listScans(0, 9), pdf.find({ text: 'rent', matchCase: false, wholeWords: false }, 1, 2)]).toEqual([
    [],
    [{ page: 1, start: 0, end: 4 }],
  ])
  pdf.close()
})

test('an accent that the page draws by itself belongs to its letter wherever the text is read', () => {
  // `\250` is a diaeresis drawn before its i, `\264` an acute drawn after its e. The numbers
  // behind them move the pen back, so that accent and letter overlap. The backtick stands between
  // spaces and must stay by itself.
  const drawn = 'BT /F1 12 Tf 100 700 Td [(a na) (\\250) 305 (i) (ve caf) (e) 445 (\\264) 111 ( ` acute)] TJ ET'
  const pdf = new OpenPdf(pdfium, pdfBytes([drawn]), undefined)
  const page = pdf.readText(0)
  expect(page.text).toBe('a naïve café ` acute')
  expect(page.boxes).toHaveLength(page.text.length * 4)
  const [found] = pdf.find({ text: 'CAFÉ', matchCase: false, wholeWords: true }, 0, 1)
  expect(page.text.slice(found!.start, found!.end)).toBe('café')
  // Changes of the text name it as the file has it.
  expect(textBlocks(page)[0]!.lines).toMatchObject([{ text: page.text, drawn: 'a na¨ive cafe´ ` acute' }])
  pdf.close()
})

test('the cells of a printed web page are texts of their own, however near to each other they stand', () => {
  // The lines at 700, 686 and 672 are all 14 points apart, though the last belongs to another
  // cell. Distance cannot separate them; the table's cells must.
  const rows = [
    [text(50, 693, '09/01/2026'), text(103, 700, 'Letter that the post office could') + text(103, 686, 'not deliver')],
    [text(50, 672, '21/01/2026'), text(103, 672, 'Defence')],
  ]
  const [pages, parts] = taggedTable(rows)
  const pdf = new OpenPdf(pdfium, pdfBytes(pages, parts), undefined)
  const texts = textBlocks(pdf.readText(0), pdf.readRules(0), pdf.readCells(0)).map(({ lines }) => lines.map(line => line.text).join('|'))
  // Sorted, since only the grouping is checked here and not the order of the blocks.
  expect(texts.toSorted()).toEqual(['09/01/2026', '21/01/2026', 'Defence', 'Letter that the post office could|not deliver'])
  pdf.close()
})
