import { PDFDocument } from '@pdfme/pdf-lib'
import { expect, test } from 'vitest'
import { pdfBytes, pdfStream, text } from '../../../test/fakes/pdf'
import { linesOfPdf, testPdfTools } from '../../../test/fakes/pdfium'
import { applySaveRequest } from '.'

const tools = await testPdfTools()
const FORM = '/Type/XObject/Subtype/Form/BBox[0 0 600 800]/Resources 5 0 R'
const inLatin = (pdf: Uint8Array): string => Buffer.from(pdf).toString('latin1')
const fromLatin = (pdf: string): Uint8Array => new Uint8Array(Buffer.from(pdf, 'latin1'))

/** What PDFium reads, and the library that writes only in part or not at all. */
const HALF_READ: Record<string, Uint8Array> = {
  'a name with a blank': pdfBytes([{ content: '/I Do', entries: '/Resources<</XObject 6 0 R>>' }], {
    objects: ['<</I 7 0 R/Name/Arial,Unicode MS>>', pdfStream(text(60, 700, 'Rent'), FORM)],
  }),
  'a drawing that holds the word at its end': pdfBytes([{ content: '/I Do', entries: '/Resources<</XObject<</I 6 0 R>>>>' }], {
    objects: [
      pdfStream(`% endstream\n${text(60, 700, 'Rent')}`, FORM).replace(/Length \d+/, 'Length 7 0 R'),
      String(`% endstream\n${text(60, 700, 'Rent')}`.length),
    ],
  }),
  'pages written into their list': pdfBytes([text(60, 700, 'Rent')], {
    tree: '/MediaBox[0 0 600 800]/Kids[<</Type/Page/Parent 2 0 R/Resources 5 0 R/Contents 7 0 R>>]',
  }),
  'pages without their type': fromLatin(
    inLatin(pdfBytes([text(60, 700, 'Rent')])).replaceAll(/\/Type\/(?:Catalog|Pages?)/g, match => ' '.repeat(match.length)),
  ),
}

test('a drawing that uses the fonts of its page keeps them when the page is written anew', async () => {
  const bytes = pdfBytes([{ content: '/I Do', entries: '/Resources<</Font<</Own 3 0 R>>/XObject<</I 6 0 R>>>>' }], {
    objects: [pdfStream(text(60, 700, 'Rent', 10, 'Own'), '/Type/XObject/Subtype/Form/BBox[0 0 600 800]')],
  })
  const textInserts = [{ pageIndex: 0, text: 'Paid', origin: [60, 600] as [number, number], fontSize: 10, color: [0, 0, 0] as [0, 0, 0] }]
  const saved = await applySaveRequest(bytes, { path: '', formValues: [], markups: [], textInserts }, { nowMs: 0 }, tools)
  expect(linesOfPdf(tools.pdfium, saved.bytes).toSorted()).toEqual(['Paid', 'Rent'])
})

test('names whose codes are written in small letters stay the same names', async () => {
  const resources = '/Resources<</Font<</F#2b 6 0 R>>>>'
  const bytes = pdfBytes([{ content: text(60, 700, 'Rent', 10, 'F#2b'), entries: resources }], {
    objects: ['<</Type/Font/Subtype/Type1/BaseFont/Courier#2cBold>>'],
  })
  const request = { path: '', formValues: [], markups: [], metadata: { title: 'Lease' } }
  const { bytes: saved } = await applySaveRequest(bytes, request, { nowMs: 0 }, tools)
  expect(inLatin(saved)).toMatch(/\/BaseFont\s*\/Courier(?:,|#2C)Bold/i)
  expect([linesOfPdf(tools.pdfium, saved), inLatin(saved).includes('#23')]).toEqual([['Rent'], false])
})

test('title and author stay in a file that lists its objects in an old and in a new form', async () => {
  const file = inLatin(pdfBytes([text(60, 700, 'Rent')], { objects: ['<</Title(Lease)/Author(Ana)>>'] }))
  const list = `\n20 0 obj\n${pdfStream('\0\0\0', '/Type/XRef/W[1 1 1]/Size 1')}\nendobj\n`
  const bytes = fromLatin(file.replace('/Root 1 0 R', '/Root 1 0 R/Info 6 0 R') + list)
  const request = { path: '', formValues: [], markups: [], rotations: [{ pageIndex: 0, delta: 90 }] }
  const doc = await PDFDocument.load((await applySaveRequest(bytes, request, { nowMs: 0 }, tools)).bytes, { updateMetadata: false })
  expect([doc.getTitle(), doc.getAuthor()]).toEqual(['Lease', 'Ana'])
})

test('every file that can be read is saved with all its words', async () => {
  const markups = [
    { type: 'highlight' as const, pageIndex: 0, quads: [[60, 710, 90, 710, 60, 700, 90, 700]], color: [1, 1, 0] as [1, 1, 0] },
  ]
  for (const [name, bytes] of Object.entries(HALF_READ)) {
    expect(linesOfPdf(tools.pdfium, bytes), name).toEqual(['Rent'])
    const saved = await applySaveRequest(bytes, { path: '', formValues: [], markups }, { nowMs: 0 }, tools)
    expect([linesOfPdf(tools.pdfium, saved.bytes), inLatin(saved.bytes).includes('/Highlight')], name).toEqual([['Rent'], true])
  }
})
