import { PDFDocument, PDFName, type PDFDict, type PDFHexString } from '@pdfme/pdf-lib'
import { expect, test } from 'vitest'
import { pdfBytes, text } from '../../../test/fakes/pdf'
import { linesOfPdf, testPdfium } from '../../../test/fakes/pdfium'
import { applySaveRequest } from '.'
import type { PdfMarkup, PdfSaveRequest } from './channels'

const pdfium = await testPdfium()
const request = (changes: Partial<PdfSaveRequest>): PdfSaveRequest => ({ path: '/a.pdf', formValues: [], markups: [], ...changes })
const PAGES = pdfBytes([text(60, 700, 'First'), { content: text(60, 700, 'Second'), entries: '/Rotate 90' }])

async function annotationsOf(bytes: Uint8Array): Promise<PDFDict[][]> {
  const doc = await PDFDocument.load(bytes, { updateMetadata: false })
  return doc.getPages().map(({ node }) => {
    const list = node.Annots()
    return Array.from({ length: list?.size() ?? 0 }, (_, at) => list!.lookup(at) as PDFDict)
  })
}
const drawing = (annotation: PDFDict): string => {
  const stream = (annotation.lookup(PDFName.of('AP')) as PDFDict).lookup(PDFName.of('N')) as unknown as { getContents(): Uint8Array }
  return new TextDecoder().decode(stream.getContents())
}

test('marks draw themselves at the foot of the line as the reader sees it, and the text stays', async () => {
  const mark = (type: PdfMarkup['type'], pageIndex: number): PdfMarkup => ({
    type,
    pageIndex,
    quads: [[10, 30, 50, 30, 10, 10, 50, 10]],
    color: [1, 0, 0.5],
  })
  const { bytes } = await applySaveRequest(
    PAGES,
    request({ markups: [mark('highlight', 0), mark('underline', 0), mark('strikeout', 0), mark('underline', 1), mark('underline', 7)] }),
  )
  const [first, second] = await annotationsOf(bytes)
  expect([first!.map(drawing), second!.map(drawing)]).toEqual([
    ['/GsM gs\n1 0 0.5 rg\n10 10 40 20 re f', '1 0 0.5 RG\n1.2 w\n10 11.6 m 50 11.6 l S', '1 0 0.5 RG\n1.2 w\n10 19.2 m 50 19.2 l S'],
    ['1 0 0.5 RG\n2.4 w\n46.8 10 m 46.8 30 l S'],
  ])
  expect(linesOfPdf(pdfium, bytes)).toEqual(['First', 'Second'])
})

test('a note keeps every letter, and a reply finds the note that it answers', async () => {
  const note = { kind: 'note', pageIndex: 0, color: [1, 1, 0], at: [100, 200] } as const
  const { bytes } = await applySaveRequest(
    PAGES,
    request({
      drawings: [
        { ...note, color: [1, 1, 0], at: [100, 200], contents: 'Договор № 5 ✓', author: ' Ana ', localId: 'a' },
        { ...note, color: [1, 1, 0], at: [100, 200], contents: 'Yes', replyToLocalId: 'a' },
      ],
    }),
  )
  const [[first, reply] = []] = await annotationsOf(bytes)
  const read = (name: string): string => (first!.get(PDFName.of(name)) as PDFHexString).decodeText()
  expect([read('Contents'), read('T')]).toEqual(['Договор № 5 ✓', 'Ana'])
  expect(reply!.lookup(PDFName.of('IRT'))).toBe(first)
})

test('forms are filled, also with letters that their font lacks', async () => {
  const doc = await PDFDocument.create()
  const form = doc.getForm()
  const page = doc.addPage()
  form.createTextField('name').addToPage(page)
  form.createCheckBox('agreed').addToPage(page)
  const empty = await doc.save()
  for (const name of ['Ana', 'Анна']) {
    const values: PdfSaveRequest['formValues'] = [
      { kind: 'text', name: 'name', value: name },
      { kind: 'checkbox', name: 'agreed', checked: true },
    ]
    const filled = (await PDFDocument.load((await applySaveRequest(empty, request({ formValues: values }))).bytes)).getForm()
    expect([filled.getTextField('name').getText(), filled.getCheckBox('agreed').isChecked()]).toEqual([name, true])
  }
})

test('pages are deleted, turned and moved, and keep what they had from their branch of the tree', async () => {
  const four = pdfBytes(['A', 'B', 'C', 'D'].map(name => text(60, 700, name)))
  const changes = { deletedPages: [1], pageOrder: [3, 0, 2], rotations: [{ pageIndex: 2, delta: 270 }] }
  const { bytes } = await applySaveRequest(four, request(changes))
  expect(linesOfPdf(pdfium, bytes)).toEqual(['D', 'A', 'C'])
  expect(new TextDecoder('latin1').decode(bytes)).not.toContain('(B)')
  const pages = (await PDFDocument.load(bytes)).getPages()
  expect(pages.map(page => [page.getWidth(), page.getRotation().angle])).toEqual([
    [600, 0],
    [600, 0],
    [600, 270],
  ])
  const partial = await applySaveRequest(four, request({ pageOrder: [3, 0] }))
  expect(linesOfPdf(pdfium, partial.bytes)).toEqual(['A', 'B', 'C', 'D'])
})

test('what cannot be written yet fails the save instead of getting lost', async () => {
  await expect(applySaveRequest(PAGES, request({ metadata: { title: 'New' } }))).rejects.toMatchObject({ code: 'not-supported' })
})
