/*
 * Saves small documents through applySaveRequest and reads the bytes back, to check what becomes
 * of annotations, form fields, pages and properties. Some documents are written by hand in PDF
 * syntax, others are built with pdf-lib. Results are read with pdf-lib for their structure, with
 * PDFium for words and pixels as a reader shows them, and as raw text where something must be gone
 * from the file or still be in it. Several tests save the saved bytes again, so that a second save
 * has to cope with the output of the first.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { PDFBool, PDFDocument, PDFHexString, PDFName, PDFRef, decodePDFRawStream, type PDFDict, type PDFRawStream } from '@pdfme/pdf-lib'
import { expect, test } from 'vitest'
import { pdfBytes, pdfStream, text } from '../../../test/fakes/pdf'
import { linesOfPdf, testPdfTools, testPdfium } from '../../../test/fakes/pdfium'
import { savePdfDocument, withPdfDocument } from '../pdfium'
import { applySaveRequest } from '.'
import type { PdfDrawing, PdfMarkup, PdfNote, PdfRect, PdfSaveRequest } from './channels'
import { drawWholePage } from './page-pictures'
import { findStaticFormFills } from '../saved-fills'
import { readStaticFormFills } from './form-fills'
import { writeDocument } from './write-document'

const pdfium = await testPdfium()
/**
 * 3 May 2026 at midnight UTC, since months count from 0. Tests look for this time in dates and
 * properties.
 */
const NOW_MS = Date.UTC(2026, 4, 3)
/**
 * The changes are spread last, so a test's own form values or markups replace the empty lists.
 */
const apply = async (bytes: Uint8Array, changes: Partial<PdfSaveRequest>, author?: string) =>
  applySaveRequest(bytes, { path: '/a.pdf', formValues: [], markups: [], ...changes }, { author, nowMs: NOW_MS }, await testPdfTools())
/**
 * Page 0 is upright and page 1 is shown turned by 90 degrees, so one document serves both cases.
 */
const PAGES = pdfBytes([text(60, 700, 'First'), { content: text(60, 700, 'Second'), entries: '/Rotate 90' }])

/**
 * One list for each page, in the file's order, and an empty one for a page without annotations.
 * Entries are resolved to their dictionaries, so a test can compare them by identity with what a
 * reply leads to. Loading would set a new modification date without updateMetadata: false.
 */
async function annotationsOf(bytes: Uint8Array): Promise<PDFDict[][]> {
  const doc = await PDFDocument.load(bytes, { updateMetadata: false })
  return doc.getPages().map(({ node }) => {
    const list = node.Annots()
    return Array.from({ length: list?.size() ?? 0 }, (_, at) => list!.lookup(at) as PDFDict)
  })
}
/**
 * Reads the stream as it is stored, without decoding, so it only suits drawings that are written
 * uncompressed. The looks of form fields go through decodePDFRawStream instead.
 */
const drawingOf = (annotation: PDFDict): string => {
  const stream = (annotation.lookup(PDFName.of('AP')) as PDFDict).lookup(PDFName.of('N')) as unknown as { getContents(): Uint8Array }
  return new TextDecoder().decode(stream.getContents())
}
/**
 * The entry has to stand in the dictionary itself, as get does not follow references. Dates are
 * plain strings, which have decodeText too.
 */
const entryOf = (annotation: PDFDict, name: string): string => (annotation.get(PDFName.of(name)) as PDFHexString).decodeText()

/** Of the file's list of objects, each of which has to stand where the list says. */
function listedNumbers(bytes: Uint8Array): { numbers: number[]; free: number } {
  // Latin-1 gives one character for each byte, so offsets in the file are indices into this
  // string.
  const file = Buffer.from(bytes).toString('latin1')
  const [, place] = /startxref\n(\d+)/.exec(file)!
  // Only a list in one section that starts at object 0 matches, with entries of 20 bytes. With
  // gaps it would have several sections, the pattern would find nothing, and the destructuring
  // would throw.
  const [, count, list] = /^xref\n0 (\d+)\n((?:\d{10} \d{5} [fn] \n)+)\ntrailer/.exec(file.slice(Number(place)))!
  // The list ends with a line break, so the last piece of the split is empty.
  const entries = list!.split('\n').slice(0, -1)
  expect([entries.length, file.includes(`/Size ${count}\n`)]).toEqual([Number(count), true])
  const numbers = entries.flatMap((entry, number) => (entry.includes('n') ? [number] : []))
  for (const number of numbers) {
    // The first ten digits of an entry are the offset, and the object's own header has to begin
    // right there. Generation 1 is allowed for the test that uses a number twice.
    expect(file.slice(Number(entries[number]!.slice(0, 10)))).toMatch(new RegExp(`^${number} [01] obj`))
  }
  return { numbers, free: entries.length - numbers.length }
}

test('what a form holds that only other programs show stays in the file', async () => {
  const form = pdfBytes([text(60, 700, 'Please wait')], {
    catalog: '/NeedsRendering true/AcroForm<</Fields[]/XFA[(datasets)(<name>Ana</name>)]>>',
  })
  const insert = {
    pageIndex: 0,
    text: 'Seen',
    origin: [60, 500] as [number, number],
    fontSize: 10,
    color: [0, 0, 0] as [number, number, number],
  }
  const note: PdfNote = { kind: 'note', pageIndex: 0, color: [1, 1, 0], at: [100, 200], contents: 'Why?' }
  // The save changes the page in three ways but fills in no field. That matters because pdf-lib
  // drops XFA data when its getForm is called, so the form has to be left alone here.
  const { bytes } = await apply(form, { drawings: [note], textInserts: [insert], rotations: [{ pageIndex: 0, delta: 90 }] })
  expect(Buffer.from(bytes).toString('latin1')).toContain('(<name>Ana</name>)')
})

test('marks draw themselves at the foot of the line as the reader sees it, and the text stays', async () => {
  const UPRIGHT = [10, 30, 50, 30, 10, 10, 50, 10]
  const mark = (type: PdfMarkup['type'], pageIndex: number, quad = UPRIGHT): PdfMarkup => ({
    type,
    pageIndex,
    quads: [quad],
    color: [1, 0, 0.5],
  })
  // The fourth quad is for the turned page, where the top of the line runs along x = 10 and its
  // foot along x = 50. The last mark names a page that the document does not have, and is passed
  // over without a failure.
  const markups = [
    mark('highlight', 0),
    mark('underline', 0),
    mark('strikeout', 0),
    mark('underline', 1, [10, 10, 10, 30, 50, 10, 50, 30]),
    mark('underline', 7),
  ]
  // 400 days before the save is a day in 2025, so the year alone tells the mark's own time from
  // that of the save.
  const { bytes } = await apply(
    PAGES,
    { markups: [{ ...markups[0]!, createdMs: NOW_MS - 3_600_000 * 24 * 400 }, ...markups.slice(1)] },
    'Ana Reis',
  )
  const [first, second] = await annotationsOf(bytes)
  // Underline: 10 + 20 × 0.08 = 11.6. Strikeout: 10 + 20 × 0.46 = 19.2. Pen: 20 × 0.06 = 1.2. On
  // the turned page the line is 40 high, which gives 50 − 40 × 0.08 = 46.8 and a pen of 2.4.
  expect([first!.map(drawingOf), second!.map(drawingOf)]).toEqual([
    [
      '/GsM gs\n1 0 0.5 rg\n10 30 m 50 30 l 50 10 l 10 10 l f',
      '1 0 0.5 RG\n1.2 w\n10 11.6 m 50 11.6 l S',
      '1 0 0.5 RG\n1.2 w\n10 19.2 m 50 19.2 l S',
    ],
    ['1 0 0.5 RG\n2.4 w\n46.8 10 m 46.8 30 l S'],
  ])
  expect([entryOf(second![0]!, 'T'), entryOf(second![0]!, 'M')]).toEqual(['Ana Reis', expect.stringMatching(/^D:20260/)])
  // Marked long before it was saved.
  expect(entryOf(first![0]!, 'M')).toMatch(/^D:2025/)
  // They turn with their page.
  const turned = await apply(PAGES, { markups, rotations: [{ pageIndex: 0, delta: 90 }] })
  expect((await annotationsOf(turned.bytes))[0]!.map(drawingOf)).toEqual(first!.map(drawingOf))
  expect(linesOfPdf(pdfium, bytes)).toEqual(['First', 'Second'])
})

test('numbers of objects that are gone stay in the list, since some readers look for damage where it has gaps', async () => {
  const { bytes } = await apply(PAGES, { deletedPages: [0], rotations: [{ pageIndex: 1, delta: 90 }] })
  // Entry 0 is free in every such list, so only a count above 1 shows that the numbers of removed
  // objects are listed too.
  expect(listedNumbers(bytes).free).toBeGreaterThan(1)
})

test('rights that were signed for the bytes of the old file go with them, and the signature of its author stays', async () => {
  // The name is what the file's bytes are searched for. Object 6 stands under UR3, the usage
  // rights, and object 7 under DocMDP, the author's certification.
  const signed = (name: string): string => `<</Type/Sig/Filter/Adobe.PPKLite/Contents<00>/Name(${name})>>`
  const form = pdfBytes([text(60, 700, 'First')], {
    objects: [signed('rights'), signed('author')],
    catalog: '/Perms<</UR3 6 0 R/DocMDP 7 0 R>>',
  })
  const { bytes } = await apply(form, { metadata: { title: 'Lease' } })
  const file = Buffer.from(bytes).toString('latin1')
  expect(['(rights)', '(author)'].filter(name => file.includes(name))).toEqual(['(author)'])
})

test('a number that was used again stands once in the list, with its later object', async () => {
  const doc = await PDFDocument.load(PAGES)
  const { context, catalog } = doc
  const first = context.register(context.obj(['first']))
  // The same object number with generation 1. pdf-lib keeps both side by side in its context,
  // while the file's list has a single place for each number.
  const later = PDFRef.of(first.objectNumber, 1)
  context.assign(later, context.obj(['later']))
  // The catalog refers to the earlier object as well as to the later one, and still only the later
  // one may be written.
  catalog.set(PDFName.of('Marks'), context.obj([first, later, context.register(context.obj(['last']))]))
  const bytes = await writeDocument(doc)
  expect(listedNumbers(bytes).numbers).toContain(first.objectNumber)
  const file = Buffer.from(bytes).toString('latin1')
  // context.obj turns plain strings into names, hence the slashes. The last object shows that
  // those after the doubled number are still written.
  expect([file.includes('[ /first ]'), file.includes('[ /later ]'), file.includes('[ /last ]')]).toEqual([false, true, true])
})

test('ink, boxes, lines and arrows bring their drawing, and ink without a line leaves nothing', async () => {
  const pen = { pageIndex: 0, color: [1, 0, 0], width: 1 } satisfies Partial<PdfDrawing>
  // In the first ink the path of a single point is left out of the drawing and the other one
  // stays. The second ink has nothing but such a path, so six drawings give five annotations.
  const drawings: PdfDrawing[] = [
    {
      ...pen,
      kind: 'ink',
      paths: [
        [1, 2],
        [10, 10, 20, 20.004, 30, 10],
      ],
    },
    { ...pen, kind: 'ink', paths: [[1, 2]] },
    { ...pen, kind: 'rect', rect: [10, 20, 40, 50] },
    { ...pen, kind: 'ellipse', rect: [0, 0, 20, 10] },
    { ...pen, kind: 'line', from: [0, 0], to: [50, 0] },
    { ...pen, kind: 'arrow', from: [0, 0], to: [50, 0] },
  ]
  const [added = []] = await annotationsOf((await apply(PAGES, { drawings })).bytes)
  const first = '1 w 1 J 1 j 1 0 0 RG\n'
  // 20.004 is rounded to 20. The ellipse has its centre at 10, 5 and radii of 10 and 5, so its
  // curve points lie at 5 + 5 × 0.5522847 = 7.76 and 10 + 10 × 0.5522847 = 15.52. The arrow is the
  // same line with two more strokes from its tip.
  expect(added.map(annotation => [String(annotation.get(PDFName.of('Subtype'))), drawingOf(annotation)])).toEqual([
    ['/Ink', `${first}10 10 m\n20 20 l\n30 10 l\nS`],
    ['/Square', `${first}10 20 30 30 re S`],
    ['/Circle', `${first}20 5 m\n20 7.76 15.52 10 10 10 c\n4.48 10 0 7.76 0 5 c\n0 2.24 4.48 0 10 0 c\n15.52 0 20 2.24 20 5 c\nS`],
    ['/Line', `${first}0 0 m 50 0 l S`],
    ['/Line', `${first}0 0 m 50 0 l S\n50 0 m 41.9 3.91 l S\n50 0 m 41.9 -3.91 l S`],
  ])
})

test('a signature stands upright on a page that is shown turned, and names its field; a stamp belongs to the page', async () => {
  const png = createCanvas(4, 2).toBuffer('image/png')
  // As it arrives with a message: somewhere in larger memory.
  const image = new Uint8Array([0, ...png]).subarray(1)
  // No rotate is given, so the turn of 90 degrees is taken from the page.
  const signature: PdfDrawing = { kind: 'image', pageIndex: 1, image, rect: [100, 200, 120, 260], formFieldName: 'Tenant' }
  const { bytes } = await apply(PAGES, { drawings: [signature], stamps: [{ pageIndex: 0, image, rect: [0, 0, 40, 20], opacity: 0.5 }] })
  const [[...none], [added]] = (await annotationsOf(bytes)) as [PDFDict[], PDFDict[]]
  // The stamp on page 0 is drawn into the page's content and so is not among its annotations.
  expect(none).toEqual([])
  // For a box 20 wide and 60 high the matrix turns the picture by 90 degrees. That swings it to
  // the left of the corner, and the 20 near the end moves it back into the box.
  expect([drawingOf(added!), entryOf(added!, 'DovetrailFormField')]).toEqual(['q 0 60 -20 0 20 0 cm /Im0 Do Q', 'Tenant'])
  expect(linesOfPdf(pdfium, bytes)).toEqual(['First', 'Second'])
})

test('a stamp is seen as the user has placed it, whatever way the page is turned', async () => {
  // Red on the left and blue on the right, so that a wrong turn and a mirrored picture both show
  // in the colours.
  const canvas = createCanvas(40, 20)
  const context = canvas.getContext('2d')
  context.fillStyle = 'red'
  context.fillRect(0, 0, 20, 20)
  context.fillStyle = 'blue'
  context.fillRect(20, 0, 20, 20)
  const image = canvas.toBuffer('image/png')
  for (const angle of [0, 90, 180, 270]) {
    const page = pdfBytes([{ content: '', entries: `/MediaBox[0 0 100 100]/Rotate ${angle}` }])
    // On these square pages the middle is the middle, and the picture lies across it.
    const rect: PdfRect = angle % 180 === 0 ? [30, 40, 70, 60] : [40, 30, 60, 70]
    const { bytes } = await apply(page, { stamps: [{ pageIndex: 0, image, rect }] })
    const shown = await loadImage(Buffer.from(withPdfDocument(pdfium, bytes, doc => drawWholePage({ pdfium, doc }, 0, 1))))
    const drawn = createCanvas(100, 100).getContext('2d')
    drawn.drawImage(shown, 0, 0)
    const colorAt = (x: number): number[] => [...drawn.getImageData(x, 50, 1, 1).data.subarray(0, 3)]
    // As seen, the picture reaches from x = 30 to 70 in the middle row: 40 lies in its red half,
    // 60 in its blue half and 20 on the empty page. This must hold for all four angles.
    expect([colorAt(40), colorAt(60), colorAt(20)], `${angle}`).toEqual([
      [255, 0, 0],
      [0, 0, 255],
      [255, 255, 255],
    ])
  }
})

test('a note keeps every letter, is found by replies and changes, and nothing else is', async () => {
  const note: PdfNote = { kind: 'note', pageIndex: 0, color: [1, 1, 0], at: [100, 200], contents: 'Договор № 5 ✓' }
  const { bytes } = await apply(PAGES, {
    drawings: [
      { ...note, author: ' Ana ', localId: 'a', createdMs: NOW_MS },
      // The page tells texts without the blanks around them.
      { ...note, contents: 'Yes\n', replyToLocalId: 'a' },
    ],
  })
  const [[first, reply] = []] = await annotationsOf(bytes)
  // The author is trimmed when written, and the contents come back letter for letter.
  expect([entryOf(first!, 'Contents'), entryOf(first!, 'T')]).toEqual([note.contents, 'Ana'])
  // Compared by identity: the reply leads to the very object of the first note, which it knew only
  // by its local id.
  expect(reply!.lookup(PDFName.of('IRT'))).toBe(first)

  // Readers draw icons of their own size, so only the upper left corner counts.
  const saved = { objNum: 0, rect: [101, 150, 300, 199] as PdfRect, contents: note.contents }
  // The notes were written with the upper left corner at 100, 200, and 101, 199 is within the 2
  // points allowed. Number 0 belongs to no object, so place and words have to decide.
  const edit = { pageIndex: 0, objNum: 0, rect: saved.rect }
  // The reply in the file reads "Yes" with a line break. Blanks at the ends do not count but
  // capitals do, so the edit that looks for "yes" finds nothing and its words appear nowhere.
  const again = await apply(bytes, {
    drawings: [{ ...note, contents: 'No', replyToSaved: saved }],
    noteEdits: [
      { ...edit, oldContents: 'yes', contents: 'lost' },
      { ...edit, oldContents: 'Yes', contents: 'Maybe' },
    ],
  })
  const [notes = []] = await annotationsOf(again.bytes)
  expect(notes.map(added => entryOf(added, 'Contents'))).toEqual([note.contents, 'Maybe', 'No'])
  expect(notes[2]!.lookup(PDFName.of('IRT'))).toBe(notes[0])

  // Readers see a mark of the byte order and half a letter in another way.
  const drawings = ['\uFEFFPaid', 'a\uD83Db'].map(contents => ({ ...note, contents }))
  const [oddNotes = []] = await annotationsOf((await apply(PAGES, { drawings })).bytes)
  // Only the number of notes is checked, since such texts may read back differently from what was
  // handed in.
  expect(oddNotes).toHaveLength(2)
})

test('words that another program has written into a mark are answered and changed', async () => {
  // Place, author, name and words are the same for all three marks, so nothing but the subtype
  // tells them apart.
  const mark = (subtype: string): string => `<</Type/Annot/Subtype/${subtype}/Rect[60 700 90 710]/T(Tim)/NM(x)/Contents(Too much)>>`
  // The strikeout is object 6, while the other two are written straight into the page's list.
  // Those have no number that a reply could refer to until the save gives them one.
  const marked = pdfBytes([{ content: '', entries: `/Annots[6 0 R ${mark('Highlight')} ${mark('Squiggly')}]` }], {
    objects: [mark('StrikeOut')],
  })
  const place = { rect: [60, 700, 90, 710] as PdfRect, objNum: 0 }
  const { bytes } = await apply(marked, {
    drawings: (['highlight', 'squiggly'] as const).map(subtype => ({
      kind: 'note',
      pageIndex: 0,
      color: [1, 1, 0],
      at: [500, 710],
      contents: `Yes, ${subtype}`,
      replyToSaved: { ...place, subtype, contents: 'Too much' },
    })),
    noteEdits: [{ pageIndex: 0, ...place, subtype: 'highlight', oldContents: 'Too much', contents: 'Enough' }],
  })
  const [notes = []] = await annotationsOf(bytes)
  const textOf = (note: PDFDict): string => (note.get(PDFName.of('Contents')) as PDFHexString).decodeText()
  // The highlight is answered and changed in one save, the other marks keep their words, and the
  // replies come last in the list.
  expect(notes.map(textOf)).toEqual(['Too much', 'Enough', 'Too much', 'Yes, highlight', 'Yes, squiggly'])
  // Places 1 and 2 are the highlight and the squiggly line, although the strikeout with the same
  // words comes first.
  expect(notes.slice(3).map(note => notes.indexOf(note.lookup(PDFName.of('IRT')) as PDFDict))).toEqual([1, 2])
})

test('the old words of a changed note are nowhere in the file', async () => {
  // The old word stands three times: in the note's contents, in their formatted copy and in the
  // note's window.
  const noted = pdfBytes([{ content: '', entries: '/Annots[6 0 R 7 0 R]' }], {
    objects: [
      '<</Type/Annot/Subtype/Text/Rect[60 700 80 720]/Popup 7 0 R/Contents(Liar)/RC(<p>Liar</p>)>>',
      '<</Type/Annot/Subtype/Popup/Rect[300 700 400 800]/Parent 6 0 R/Contents(Liar)>>',
    ],
  })
  const noteEdits = [{ pageIndex: 0, objNum: 6, rect: [60, 700, 80, 720] as PdfRect, oldContents: 'Liar', contents: 'Wrong' }]
  const { bytes } = await apply(noted, { noteEdits })
  // The raw bytes are searched, because reading the note back would not show a copy that is left
  // elsewhere.
  expect([entryOf((await annotationsOf(bytes))[0]![0]!, 'Contents'), Buffer.from(bytes).includes('Liar')]).toEqual(['Wrong', false])
})

test('forms are filled, also with letters that their font lacks', async () => {
  const doc = await PDFDocument.create()
  const form = doc.getForm()
  const page = doc.addPage()
  form.createTextField('name').addToPage(page)
  const short = form.createTextField('code')
  // Room for four characters: of 1050-094 only 1050 goes in, and the cut is reported.
  short.setMaxLength(4)
  short.addToPage(page)
  form.createCheckBox('agreed').addToPage(page)
  const kind = form.createRadioGroup('kind')
  for (const option of ['lease', 'sale']) kind.addOptionToPage(option, page)
  const button = form.createButton('send')
  button.addToPage('Send', page)
  // The file has lost its look, and of another field all but its place in the list.
  button.acroField.getWidgets()[0]!.dict.set(PDFName.of('AP'), doc.context.obj({ N: PDFRef.of(998) }))
  // Like 998 above, 999 is the number of no object. Filling in the other fields has to get past
  // both.
  form.acroForm.addField(PDFRef.of(999))
  // pdf-lib would otherwise draw the looks of the fields itself while saving.
  const empty = await doc.save({ updateFieldAppearances: false })
  // The second name is in Cyrillic letters, which the standard Helvetica of a form cannot encode.
  for (const name of ['Ana', 'Анна']) {
    const formValues: PdfSaveRequest['formValues'] = [
      { kind: 'text', name: 'name', value: name },
      { kind: 'text', name: 'code', value: '1050-094' },
      { kind: 'checkbox', name: 'agreed', checked: true },
      // Its state's name, as the page reads it.
      { kind: 'radio', name: 'kind', value: '1' },
    ]
    const { bytes, cutFormValues } = await apply(empty, { formValues })
    expect(cutFormValues).toMatchObject([{ name: 'code', code: 'too-long' }])
    const filled = (await PDFDocument.load(bytes)).getForm()
    expect([
      filled.getTextField('name').getText(),
      filled.getTextField('code').getText(),
      filled.getCheckBox('agreed').isChecked(),
      filled.getRadioGroup('kind').getSelected(),
    ]).toEqual([name, '1050', true, 'sale'])
    // Where readers that draw the fields anew look for the fonts.
    const fonts = (filled.acroForm.dict.lookup(PDFName.of('DR')) as PDFDict).lookup(PDFName.of('Font')) as PDFDict
    expect(fonts.keys().map(String)).toEqual(expect.arrayContaining(['/Helvetica', '/ZaDb']))
  }
})

test('entries are drawn in letters that the font of their form lacks, also where the form leaves that to its readers', async () => {
  const doc = await PDFDocument.create()
  const page = doc.addPage()
  const form = doc.getForm()
  for (const name of ['old', 'new'])
    form.createTextField(name).addToPage(page, { x: 10, y: name === 'old' ? 10 : 60, width: 200, height: 20 })
  // One field is filled in before the save and has to keep its word and its look. The other gets
  // Polish letters that the form's font lacks.
  form.getTextField('old').setText('Lease')
  const plain = await doc.save()
  form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True)
  // The first bytes were saved before the flag was set and the second after it, so the same checks
  // run on a form with and without NeedAppearances.
  for (const bytes of [plain, await doc.save()]) {
    const saved = await apply(bytes, { formValues: [{ kind: 'text', name: 'new', value: 'Łukasz Żółć' }] })
    const [fields = []] = await annotationsOf(saved.bytes)
    expect(fields.map(field => field.has(PDFName.of('AP')))).toEqual([true, true])
    // With the flag gone, readers have no order to draw the fields anew with a font that lacks the
    // letters.
    expect(Buffer.from(saved.bytes).includes('NeedAppearances')).toBe(false)
    // As other programs write on there.
    const { acroForm } = (await PDFDocument.load(saved.bytes)).getForm()
    for (const [{ dict }] of acroForm.getFields()) expect(String(dict.get(PDFName.of('DA')))).toContain('/Helvetica ')
    const words = withPdfDocument(pdfium, saved.bytes, file => {
      const shown = pdfium.FPDF_LoadPage(file, 0)
      // Flattening makes the looks of the fields part of the page, so the words read next are
      // those that are drawn and not the stored values.
      pdfium.FPDFPage_Flatten(shown, 0)
      return linesOfPdf(pdfium, savePdfDocument(pdfium, file))
    })
    expect(words).toEqual(['Lease', 'ŁukaszŻółć'])
  }
})

test('an entry is drawn no larger than its field is high, and else as the form says', async () => {
  // Fills in a single field and gives back two sizes of interest: the one in the look, taken from
  // its first Tf, and, within the default appearance, the one that later entries start from.
  const drawnSize = async (height: number, sizePt: number, value: string, hasLines = false): Promise<[size: number, look: string]> => {
    const doc = await PDFDocument.create()
    const field = doc.getForm().createTextField('note')
    if (hasLines) field.enableMultiline()
    field.addToPage(doc.addPage(), { x: 10, y: 100, width: 200, height })
    field.setFontSize(sizePt)
    const { bytes } = await apply(await doc.save(), { formValues: [{ kind: 'text', name: 'note', value }] })
    const [[widget] = []] = await annotationsOf(bytes)
    const look = (widget!.lookup(PDFName.of('AP')) as PDFDict).lookup(PDFName.of('N')) as PDFRawStream
    const drawn = new TextDecoder().decode(decodePDFRawStream(look).decode())
    const { acroField } = (await PDFDocument.load(bytes)).getForm().getTextField('note')
    return [Number(/([\d.]+) Tf/.exec(drawn)![1]), acroField.getDefaultAppearance()!]
  }
  // 11 points do not fit into a height of 8, so the entry is drawn smaller. At a height of 20 they
  // do, and the form's size is used unchanged.
  expect((await drawnSize(8, 11, 'Gypsy'))[0]).toBeLessThan(8)
  expect((await drawnSize(20, 11, 'Gypsy'))[0]).toBe(11)
  // A single word does not fill a field of several lines, whose next entry may be longer.
  for (const sizePt of [0, 69]) expect(await drawnSize(80, sizePt, 'Yes', true)).toEqual([11, expect.stringContaining(' 0 Tf')])
  // A size that suits the field is kept, unlike the 0 and the 69 above, which both come out as 11.
  expect((await drawnSize(80, 14, 'Yes', true))[0]).toBe(14)
  // All of a long one is on the paper, whatever the form says.
  for (const sizePt of [0, 10]) {
    // 26 characters eight times over make 208, too many for a field of 200 by 30 points at a usual
    // size.
    const [size, look] = await drawnSize(30, sizePt, 'The tenant pays the rent. '.repeat(8), true)
    expect(size).toBeLessThan(8)
    // The small size is for this look alone. The default appearance keeps what the form says, or
    // the next short entry would be tiny as well.
    expect(look).toContain(` ${sizePt} Tf`)
  }
  // Somebody pastes a whole judgment: the test would not end if each line were looked for from the end of the text.
  expect((await drawnSize(80, 10, 'The tenant pays the rent. '.repeat(2000), true))[0]).toBe(4)
})

test('a long entry is on the paper up to its end, and the next one is as large as the form says', async () => {
  // Too long for a box 200 wide at the usual size, but not for one 500 wide.
  const address = 'Avenida Almirante Reis, n.º 1234, 5.º andar direito, 1150-019 Lisboa'
  // A form may leave the size to its fields.
  for (const [formSize, usual] of [
    [0, 11],
    [9, 9],
  ] as const) {
    const doc = await PDFDocument.create()
    const [page, form] = [doc.addPage(), doc.getForm()]
    const place = { x: 10, width: 200, height: 20 }
    const [text, list] = [form.createTextField('text'), form.createDropdown('list')]
    list.setOptions(['Porto', address])
    text.addToPage(page, { ...place, y: 100 })
    // Another box of the same field, with more room.
    text.addToPage(page, { ...place, y: 200, width: 500 })
    list.addToPage(page, { ...place, y: 300 })
    // Size 0 means automatic in PDF, and a short entry then comes out at 11.
    for (const field of [text, list]) field.setFontSize(formSize)
    // Without an appearance string on its boxes, the size of the text field has to be found on the
    // field above them.
    for (const { dict } of text.acroField.getWidgets()) dict.delete(PDFName.of('DA'))
    let bytes: Uint8Array = await doc.save({ updateFieldAppearances: false })
    // Short, long and short again, each on the bytes of the round before. The third round shows
    // that the 6.5 of the second has not become the field's usual size.
    for (const [value, size] of [
      ['Porto', usual],
      [address, 6.5],
      ['Porto', usual],
    ] as const) {
      const formValues = ['text', 'list'].map(name => ({ kind: name === 'text' ? 'text' : 'choice', name, value }) as const)
      ;({ bytes } = await apply(bytes, { formValues }))
      const [widgets = []] = await annotationsOf(bytes)
      const sizes = widgets.map(widget => {
        const look = (widget.lookup(PDFName.of('AP')) as PDFDict).lookup(PDFName.of('N')) as PDFRawStream
        return Number(/([\d.]+) Tf/.exec(new TextDecoder().decode(decodePDFRawStream(look).decode()))![1])
      })
      // In the order of the page: the narrow text box, the wide one and the list. Two boxes of one
      // field may thus differ in size, as each is fitted for itself.
      expect(sizes, `${formSize}: ${value}`).toEqual([size, usual, size])
    }
  }
})

test('an entry has the size and the colour that the form gives to all of its fields, or to a group of them', async () => {
  // Object 6 has no appearance string and takes the form's, red at 9 points. Object 8 takes that
  // of its parent, object 7, blue at 7 points, which is nearer than the form's.
  const fields = [
    '<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/Rect[100 100 300 120]>>',
    '<</T(tenant)/FT/Tx/DA(/Helv 7 Tf 0 0 1 rg)/Kids[8 0 R]>>',
    '<</Type/Annot/Subtype/Widget/Parent 7 0 R/T(name)/Rect[100 200 300 220]>>',
  ]
  const catalog = '/AcroForm<</Fields[6 0 R 7 0 R]/DA(/Helv 9 Tf 1 0 0 rg)>>'
  const form = pdfBytes([{ content: '', entries: '/Annots[6 0 R 8 0 R]' }], { objects: fields, catalog })
  // A full name joins the names from the top down with dots. Both boxes are called name, and only
  // the second has a parent that adds tenant.
  const { bytes } = await apply(form, { formValues: ['name', 'tenant.name'].map(name => ({ kind: 'text', name, value: 'Ana' }) as const) })
  const [widgets = []] = await annotationsOf(bytes)
  const looks = widgets.map(widget => {
    const look = (widget.lookup(PDFName.of('AP')) as PDFDict).lookup(PDFName.of('N')) as PDFRawStream
    // Finds a colour and the first font size after it. [^] matches line breaks as well, which a
    // dot would not.
    return /([\d. ]+ rg)[^]*?([\d.]+ Tf)/.exec(new TextDecoder().decode(decodePDFRawStream(look).decode()))?.slice(1)
  })
  expect(looks).toEqual([
    ['1 0 0 rg', '9 Tf'],
    ['0 0 1 rg', '7 Tf'],
  ])
})

test('a filled field keeps its frame and the lines between its boxes, and readers that draw it anew find its font', async () => {
  // The flag 16777216 makes it a comb field, split into as many equal boxes as MaxLen says. BC
  // asks for a black frame and gives no width, so 1 is used.
  const field = '<</Type/Annot/Subtype/Widget/FT/Tx/T(tax)/Ff 16777216/MaxLen 4/MK<</BC[0]>>/DR<<>>/Rect[100 100 140 110]>>'
  const form = pdfBytes([{ content: '', entries: '/Annots[6 0 R]' }], { objects: [field], catalog: '/AcroForm<</Fields[6 0 R]>>' })
  const { bytes } = await apply(form, { formValues: [{ kind: 'text', name: 'tax', value: '12' }] })
  const [[widget]] = (await annotationsOf(bytes)) as [[PDFDict]]
  const look = (widget.lookup(PDFName.of('AP')) as PDFDict).lookup(PDFName.of('N')) as PDFRawStream
  const drawn = new TextDecoder().decode(decodePDFRawStream(look).decode())
  expect(drawn.match(/^1 w$/gm)).toHaveLength(2)
  // 40 points in four boxes make 10 for each, so three lines stand at 10, 20 and 30, from the foot
  // to the height of 10.
  expect(drawn).toContain('10 0 m\n10 10 l\n20 0 m\n20 10 l\n30 0 m\n30 10 l\nS')
  // The field has brought an empty DR of its own, and the font has to be entered there.
  const fonts = (widget.lookup(PDFName.of('DR')) as PDFDict).lookup(PDFName.of('Font')) as PDFDict
  expect(fonts.keys().map(String)).toContain('/Helvetica')
})

test('buttons and boxes that are fields of their own with one name exclude each other', async () => {
  const look = pdfStream('', '/Type/XObject/Subtype/Form/BBox[0 0 9 9]')
  const field = (name: string, state: string, flags: number): string =>
    `<</Type/Annot/Subtype/Widget/FT/Btn/Ff ${flags}/T(${name})/V/${state}/AS/${state}/Rect[0 0 9 9]/AP<</N<</${state} 10 0 R/Off 10 0 R>>>>>>`
  // This bit of the flags makes a button field a radio button. With 0 it is a checkbox.
  const radio = 1 << 15
  // Four fields at the top of the form, not two fields with two boxes each. All of them start
  // switched on, which the save has to put right.
  const objects = [field('kind', 'lease', radio), field('kind', 'sale', radio), field('paid', 'yes', 0), field('paid', 'no', 0), look]
  const fields = '[6 0 R 7 0 R 8 0 R 9 0 R]'
  const form = pdfBytes([{ content: '', entries: `/Annots${fields}` }], { objects, catalog: `/AcroForm<</Fields${fields}>>` })
  const { bytes } = await apply(form, {
    formValues: [
      { kind: 'radio', name: 'kind', value: 'sale' },
      { kind: 'checkbox', name: 'paid', checked: true, value: 'no' },
    ],
  })
  // Ticking one switches off the other field with the same name, for radio buttons and checkboxes
  // alike.
  expect((await annotationsOf(bytes))[0]!.map(widget => String(widget.get(PDFName.of('AS'))))).toEqual(['/Off', '/sale', '/Off', '/no'])
})

test('a form keeps its own words and plain numbers, and shows those for people', async () => {
  // map hands over the place in the list as well, so the fields are named 0 to 3.
  const field = (more: string, at: number): string => `<</Type/Annot/Subtype/Widget/T(${at})/F 4/Rect[60 100 200 140]${more}>>`
  // In each pair the first word is what the form stores and the second what people see.
  const countries = '/Opt[[(pt)(Portugal)][(es)(Spain)][(fr)(France)]]'
  // By their flags these are a drop-down list, a list that allows several choices, a text field
  // and a drop-down list that also takes words of one's own.
  const objects = [`/FT/Ch/Ff 131072${countries}`, `/FT/Ch/Ff 2097152${countries}`, '/FT/Tx', `/FT/Ch/Ff 393216${countries}`].map(field)
  const fields = '[6 0 R 7 0 R 8 0 R 9 0 R]'
  const form = pdfBytes([{ content: '', entries: `/Annots${fields}` }], { objects, catalog: `/AcroForm<</Fields${fields}>>` })
  const { bytes } = await apply(form, {
    formValues: [
      { kind: 'choice', name: '0', value: 'Spain' },
      { kind: 'choice', name: '1', values: ['Portugal', 'France'] },
      { kind: 'text', name: '2', value: '1250.5', shown: '1.250,50 €' },
      // None of those that it offers.
      { kind: 'choice', name: '3', value: 'Angola' },
    ],
  })
  const filled = (await PDFDocument.load(bytes)).getForm().getFields()
  // The request names the words that people see, and the stored ones are written: Spain becomes
  // es. Angola has no pair, so it goes in as it was typed. The number is stored plain.
  expect(filled.map(({ acroField }) => acroField.dict.get(PDFName.of('V'))!.toString())).toEqual([
    '(es)',
    '[ (pt) (fr) ]',
    PDFHexString.fromText('1250.5').toString(),
    PDFHexString.fromText('Angola').toString(),
  ])
  const [, , number] = (await annotationsOf(bytes))[0]!
  const drawn = (number!.lookup(PDFName.of('AP')) as PDFDict).lookup(PDFName.of('N')) as PDFRawStream
  // The look holds the formatted number and not the stored 1250.5. The euro sign is left out of
  // the comparison, because its UTF-8 bytes here are not the code that a font uses.
  expect(new TextDecoder().decode(decodePDFRawStream(drawn).decode())).toContain(Buffer.from('1.250,50 ').toString('hex').toUpperCase())
})

test('what was written over in a form is in the file no more, and letters without a font leave other fields as filled', async () => {
  // Both fields share one look, object 8, which spells the old word too. It has to go along with
  // the two values.
  const field = (name: string): string =>
    `<</Type/Annot/Subtype/Widget/FT/Tx/T(${name})/V(Privileged)/DA(/Helv 10 Tf)/Rect[60 100 200 120]/AP<</N 8 0 R>>>>`
  const objects = [field('a'), field('b'), pdfStream('BT (Privileged) Tj ET', '/Subtype/Form/BBox[0 0 90 20]')]
  const form = pdfBytes([{ content: '', entries: '/Annots[6 0 R 7 0 R]' }], { objects, catalog: '/AcroForm<</Fields[6 0 R 7 0 R]>>' })
  // The first field gets Hebrew letters, the second Latin ones.
  const formValues = ['שלום', 'Ana'].map((value, at) => ({ kind: 'text' as const, name: 'ab'[at]!, value }))
  const { bytes } = await apply(form, { formValues })
  const [fields = []] = await annotationsOf(bytes)
  // The first field is left without a look, as its letters could not be drawn, rather than with
  // the old one. That does not keep the second from getting a new look.
  expect([Buffer.from(bytes).includes('Privileged'), ...fields.map(found => found.has(PDFName.of('AP')))]).toEqual([false, false, true])
})

test('of boxes that share a name, the one is ticked that the user meant', async () => {
  // Both boxes belong to object 8 and have no name of their own. What differs is the name of the
  // state in which each is ticked.
  const box = (state: string): string =>
    `<</Type/Annot/Subtype/Widget/Parent 8 0 R/Rect[0 0 9 9]/AS/Off/AP<</N<</${state} 9 0 R/Off 9 0 R>>>>>>`
  const objects = [box('single'), box('married'), '<</FT/Btn/T(Status)/Kids[6 0 R 7 0 R]>>', pdfStream('', '/Subtype/Form/BBox[0 0 9 9]')]
  const form = pdfBytes([{ content: '', entries: '/Annots[6 0 R 7 0 R]' }], { objects, catalog: '/AcroForm<</Fields[8 0 R]>>' })
  // The value names the second box, so a choice of simply the first one would show.
  const status = { kind: 'checkbox', name: 'Status', value: 'married' } as const
  // Ticking switches on the named box alone, and unticking leaves both off.
  for (const [checked, states] of [
    [true, ['/Off', '/married']],
    [false, ['/Off', '/Off']],
  ] as const) {
    const { bytes } = await apply(form, { formValues: [{ ...status, checked }] })
    const [boxes = []] = await annotationsOf(bytes)
    expect(boxes.map(found => String(found.get(PDFName.of('AS'))))).toEqual(states)
  }
})

test('what readers take for other letters in names and notes of others is no reason to refuse a save', async () => {
  const widget = '<</Type/Annot/Subtype/Widget/FT/Btn/T(a)/V/#C3#89/AS/#C3#89/Rect[0 0 9 9]/AP<</N<</#C3#89 9 0 R/Off 9 0 R>>>>>>'
  const note = (contents: string): string => `<</Type/Annot/Subtype/Text/Rect[9 9 30 30]/Contents<FEFF${contents}>>>`
  // The field's state is named with escaped bytes, and the string of the second note has an odd
  // number of digits. Neither is touched by the request.
  const objects = [widget, note('001B00700074001B0041'), note('00410'), pdfStream('', '/Subtype/Form/BBox[0 0 9 9]')]
  const form = pdfBytes([{ content: '', entries: '/Annots[6 0 R 7 0 R 8 0 R]' }], { objects, catalog: '/AcroForm<</Fields[6 0 R]>>' })
  const added: PdfNote = { kind: 'note', pageIndex: 0, color: [1, 1, 0], at: [100, 200], contents: 'Paid' }
  // The field and the two odd notes are still there, and the new note is the fourth.
  expect((await annotationsOf((await apply(form, { drawings: [added] })).bytes))[0]).toHaveLength(4)
})

test('pages are deleted, turned and moved, and keep what they had from their branch of the tree', async () => {
  const four = pdfBytes(['A', 'B', 'C', 'D'].map(name => text(60, 700, name)))
  // All numbers are places in the old file: B goes, D, A and C follow each other, and C, the old
  // page 2, is turned.
  const changes = { deletedPages: [1], pageOrder: [3, 0, 2], rotations: [{ pageIndex: 2, delta: 270 }] }
  // Page 1 is deleted and there is no page 9, so the fills of both are dropped. The other two are
  // to be stored under the new places of their pages.
  const staticFormFills = [0, 1, 3, 9].map(pageIndex => ({
    id: `${pageIndex}`,
    kind: 'check' as const,
    pageIndex,
    rect: [0, 0, 9, 9] as PdfRect,
  }))
  const { bytes } = await apply(four, { ...changes, staticFormFills })
  expect(linesOfPdf(pdfium, bytes)).toEqual(['D', 'A', 'C'])
  // The deleted page's content is gone from the file, not only its place in the tree.
  expect(new TextDecoder('latin1').decode(bytes)).not.toContain('(B)')
  const doc = await PDFDocument.load(bytes)
  expect(doc.getPages().map(page => [page.getWidth(), page.getRotation().angle])).toEqual([
    [600, 0],
    [600, 0],
    [600, 270],
  ])
  // The same fills are read once from the opened document and once from the raw bytes, and both
  // ways have to agree.
  for (const fills of [readStaticFormFills(doc), findStaticFormFills(bytes)]) {
    expect(fills.map(({ id, pageIndex }) => [id, pageIndex])).toEqual([
      ['0', 1],
      ['3', 0],
    ])
  }
  // This order leaves out pages that are not deleted, so it is not followed and no page is lost.
  const partial = await apply(four, { pageOrder: [3, 0] })
  expect(linesOfPdf(pdfium, partial.bytes)).toEqual(['A', 'B', 'C', 'D'])
})

test('the properties that other readers believe are changed as well, and the rest of them stays', async () => {
  // XMP may write a property as an attribute, like the keywords here, or as an element, like the
  // title. Old values have to be found in both forms.
  const xmp =
    '<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF><rdf:Description rdf:about="" pdf:Keywords="old words" pdf:Producer="Writer">' +
    '<dc:title><rdf:Alt><rdf:li>Old title</rdf:li></rdf:Alt></dc:title><dc:creator><rdf:Seq><rdf:li>Ana</rdf:li></rdf:Seq></dc:creator>' +
    '<pdfaid:part>2</pdfaid:part></rdf:Description></rdf:RDF></x:xmpmeta>'
  const described = pdfBytes([text(60, 700, 'First')], {
    objects: [pdfStream(xmp, '/Type/Metadata/Subtype/XML')],
    catalog: '/Metadata 6 0 R',
  })
  // The dialog sends all four; this document has told its author here alone.
  const { bytes } = await apply(described, { metadata: { title: 'Lease & annex', author: '', subject: '', keywords: 'rent' } })
  const file = new TextDecoder().decode(bytes)
  expect(['old words', 'Old title'].filter(words => file.includes(words))).toEqual([])
  // The empty author of the request does not wipe out Ana, who is named only in the XMP. The date
  // of change is the time handed in with the save.
  for (const kept of [
    'pdf:Producer="Writer"',
    '<rdf:li>Ana</rdf:li>',
    '<pdfaid:part>2</pdfaid:part>',
    '<xmp:ModifyDate>2026-05-03T00:00:00Z<',
  ]) {
    expect(file).toContain(kept)
  }
  // The ampersand is escaped, as the properties are stored in XML.
  expect(file).toContain('<rdf:li xml:lang="x-default">Lease &amp; annex</rdf:li>')
  expect(file).toContain('<pdf:Keywords>rent</pdf:Keywords>')
})

test('keywords keep their bounds, and an empty title is one', async () => {
  // The title in this Info dictionary is a name where a string belongs. Setting a title has to
  // replace it instead of failing on it.
  const damaged = Buffer.from(pdfBytes([''], { objects: ['<</Title/Lease>>'] }))
    .toString('latin1')
    .replace('/Root 1 0 R', '/Root 1 0 R/Info 6 0 R')
  const mended = await apply(new Uint8Array(Buffer.from(damaged, 'latin1')), { metadata: { title: 'Lease' } })
  expect((await PDFDocument.load(mended.bytes)).getTitle()).toBe('Lease')
  const titled = await apply(PAGES, { metadata: { title: 'Lease', author: 'Ana' } })
  // Commas and semicolons part the keywords, in their wide forms too. The blank piece between the
  // two semicolons falls away, while the space within title deed stays.
  const { bytes } = await apply(titled.bytes, { metadata: { title: '', keywords: 'title deed，lease； ;sale ' } })
  const doc = await PDFDocument.load(bytes, { updateMetadata: false })
  // The empty title is written as such, and the author, whom the second request does not mention,
  // is kept.
  expect([doc.getTitle(), doc.getAuthor(), doc.getKeywords(), doc.getModificationDate()?.getTime()]).toEqual([
    '',
    'Ana',
    'title deed, lease, sale',
    NOW_MS,
  ])
})

test('boxes of forms are filled in also where neither their field nor the form lists them', async () => {
  const look = '/AP<</N<</lease 9 0 R/Off 9 0 R>>>>'
  // The box in object 7 names object 6 as its parent, which has no list of boxes. The text field
  // in object 8 is on the page but not in the form's Fields.
  const bytes = pdfBytes([{ content: '', entries: '/Annots[7 0 R 8 0 R]' }], {
    objects: [
      '<</FT/Btn/Ff 32768/T(kind)>>',
      `<</Type/Annot/Subtype/Widget/Parent 6 0 R/F 4/Rect[60 100 80 120]/AS/Off${look}>>`,
      '<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/F 4/Rect[60 200 180 220]>>',
      '<</Type/XObject/Subtype/Form/BBox[0 0 20 20]/Length 0>>stream\n\nendstream',
    ],
    catalog: '/AcroForm<</Fields[6 0 R]/DA(/Helv 0 Tf 0 g)>>',
  })
  const formValues: PdfSaveRequest['formValues'] = [
    { kind: 'radio', name: 'kind', value: 'lease' },
    { kind: 'text', name: 'name', value: 'Ana' },
  ]
  const form = (await PDFDocument.load((await apply(bytes, { formValues })).bytes)).getForm()
  // pdf-lib finds fields by the form's list, so the text field has to have been entered there by
  // the save.
  expect([form.getRadioGroup('kind').getSelected(), form.getTextField('name').getText()]).toEqual(['lease', 'Ana'])
})

test('a field that was turned with its page only by its look is filled in along that look', async () => {
  // The box is 20 wide and 100 high, while its look is 100 by 20 and turned by 90 degrees through
  // its matrix. No entry of the field itself tells of the turn.
  const bytes = pdfBytes([{ content: '', entries: '/Annots[6 0 R]' }], {
    objects: [
      '<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/F 4/Rect[60 100 80 200]/AP<</N 7 0 R>>>>',
      '<</Type/XObject/Subtype/Form/BBox[0 0 100 20]/Matrix[0 1 -1 0 20 0]/Length 0>>stream\n\nendstream',
    ],
    catalog: '/AcroForm<</Fields[6 0 R]/DA(/Helv 0 Tf 0 g)>>',
  })
  const saved = await apply(bytes, { formValues: [{ kind: 'text', name: 'name', value: 'Ana' }] })
  const doc = await PDFDocument.load(saved.bytes)
  const [widget] = doc.getForm().getTextField('name').acroField.getWidgets()
  const look = doc.context.lookup(widget!.getNormalAppearance()) as PDFRawStream
  // Other readers draw it anew by the entry.
  expect(widget!.getAppearanceCharacteristics()?.getRotation()).toBe(90)
  // The new look turns its content by 90 degrees. The cosine of that is hardly ever a plain 0 in
  // floating point, so its two places may hold anything.
  expect(new TextDecoder().decode(decodePDFRawStream(look).decode())).toMatch(/^\S+ 1 -1 \S+ 0 0 cm$/m)
})
