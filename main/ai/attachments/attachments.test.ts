import { createCanvas } from '@napi-rs/canvas'
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import CFB from 'cfb'
import { utils, write } from '@e965/xlsx'
import { afterAll, expect, test } from 'vitest'
import { pdfBytes, pdfStream, text } from '../../../test/fakes/pdf'
import { ZipArchive } from '../../files/zip'
import { parseFileToText } from '.'
import { docToText } from './doc-text'
import { pdfToText } from './pdf-text'
import { pptToText } from './ppt-text'
import { pptxToText } from './pptx-text'
import { xlsxToText } from './xlsx-text'

const folder = mkdtempSync(join(tmpdir(), 'dovetrail-attachments-'))
afterAll(() => rmSync(folder, { recursive: true }))

function attach(name: string, content: string | Uint8Array): string {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

function oldWorkbook(): Uint8Array {
  const book = utils.book_new()
  const due = { t: 'n', v: 46_056, z: 'dd/mm/yyyy' }
  utils.book_append_sheet(book, { '!ref': 'A1:C1', A1: { t: 's', v: 'Due' }, B1: due, C1: { t: 'n', v: 0.23, z: '0%' } }, 'Fees')
  return write(book, { type: 'buffer', bookType: 'biff8' }) as Uint8Array
}

async function zip(parts: Record<string, string>): Promise<Uint8Array> {
  const archive = new ZipArchive()
  for (const [path, text] of Object.entries(parts)) archive.set(path, text)
  return archive.write()
}

test('the extension decides how a file is read, and every failure is an answer', async () => {
  for (const [path, expected] of [
    ['/nowhere/SCAN.JPG', { ok: true, kind: 'image', mime: 'image/jpeg' }],
    [attach('rates.csv', 'a;b\n1;ü'), { ok: true, kind: 'text', text: 'a;b\n1;ü' }],
    [attach('deploy.YAML', 'a: 1'), { ok: true, kind: 'text', text: 'a: 1' }],
    [attach('older.csv', Buffer.from('premi\xe8re;1 \x80', 'latin1')), { ok: true, kind: 'text', text: 'première;1 €' }],
    [attach('fees.xls', oldWorkbook()), { ok: true, kind: 'text', text: '# Fees\nDue | 2026-02-03 | 23%' }],
    [attach('letter.doc', doc('Свидетель\r')), { ok: true, kind: 'text', text: 'Свидетель\n' }],
    [attach('lease.pdf', pdf(['BT /F 12 Tf 10 100 Td (Rent) Tj ET'])), { ok: true, kind: 'text', text: '[Page 1]\nRent' }],
    ['/nowhere/old.odt', { ok: false, kind: 'unsupported', error: 'Unsupported file type: .odt' }],
    ['/nowhere.d/README', { ok: false, kind: 'unsupported', error: 'Unsupported file type: .unknown' }],
    ['/nowhere/notes.txt', { ok: false, kind: 'text', code: 'ENOENT', error: expect.stringContaining('ENOENT') }],
    [attach('cut.pptx', 'PK'), { ok: false, kind: 'text', code: 'damaged', error: expect.not.stringContaining('zip') }],
    [
      attach('locked.docx', Buffer.from('d0cf11e0a1b11ae1', 'hex')),
      { ok: false, kind: 'text', code: 'encrypted', error: expect.anything() },
    ],
  ] as const) {
    expect(await parseFileToText(path), path).toEqual(expected)
  }
})

test.skipIf(process.platform === 'win32')('a pipe that nobody writes to holds up nothing', async () => {
  const pipes = ['1.txt', '2.txt', '3.txt', '4.txt', '5.txt'].map(name => join(folder, name))
  execFileSync('mkfifo', pipes)
  const answers = await Promise.all(pipes.map(parseFileToText))
  expect(answers.map(({ code }) => code)).toEqual(Array(5).fill('not-a-file'))
})

test('slides come in the order of their numbers, with one line for each paragraph that says something', async () => {
  const slide = (body: string) => `<p:sld><p:txBody>${body}</p:txBody></p:sld>`
  const line = (text: string) => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`
  const bytes = await zip({
    'ppt/slides/slide10.xml': slide(line('Terms')),
    'ppt/slides/slide2.xml': slide(
      `<a:p><a:r><a:t>One</a:t></a:r><a:br/><a:fld><a:t> two</a:t></a:fld></a:p>${line(' ')}${line(' kept ')}`,
    ),
    'ppt/slides/_rels/slide2.xml.rels': '<Relationships/>',
    'ppt/notesSlides/notesSlide1.xml': slide(line('Hidden')),
  })
  expect(await pptxToText(bytes)).toBe('## Slide 2\nOne\n two\n kept \n\n## Slide 10\nTerms')
})

const BOOK = {
  'xl/workbook.xml':
    '<workbook><sheets><sheet name="Fees" r:id="a"/><sheet name="Lost" r:id="b"/><sheet name="Other" r:id="c"/></sheets></workbook>',
  'xl/_rels/workbook.xml.rels':
    '<Relationships><Relationship Id="a" Target="/xl/one.xml"/><Relationship Id="b" Target="none.xml"/><Relationship Id="c" Target="two.xml"/></Relationships>',
  'xl/sharedStrings.xml': '<sst><si><t>Fee</t></si><si><r><t>Net </t></r><r><t>sum</t></r><rPh><t>x</t></rPh></si></sst>',
  'xl/two.xml': '<x:worksheet><x:sheetData><x:row><x:c><x:v>7</x:v></x:c></x:row></x:sheetData></x:worksheet>',
}
const sheet = (cells: string) => ({ 'xl/one.xml': `<worksheet><sheetData><row>${cells}</row><row/></sheetData></worksheet>` })

test('cells go to their columns, dates in one form and all else as stored', async () => {
  for (const [cells, row] of [
    ['<c r="A1" t="s"><v>0</v></c><c r="C1" t="s"><v>1</v></c>', 'Fee |  | Net sum'],
    ['<c t="b"><v> 1 </v></c><c t="b"><v>0</v></c><c t="s"><v>9</v></c><c t="s"/>', 'TRUE | FALSE |  | '],
    ['<c t="inlineStr"><is><t>In</t></is></c><c t="str"><f>A1</f><v>a&amp;b</v></c><c><v>45000</v></c>', 'In | a&b | 45000'],
    [
      '<c><f>SUM(A1:A2)</f></c><c><f>A1</f><v/></c><c><v>88.40000000000001</v></c><c><v>1234567890123456</v></c>',
      '=SUM(A1:A2) | =A1 | 88.4 | 1234567890123456',
    ],
    // Beyond the last column that a sheet can have: a few such cells once filled the memory with separators.
    ['<c r="ZZZZZ1"><v>1</v></c><c r="XFE1"><v>2</v></c><c r="B1"><v>3</v></c>', ' | 3'],
  ] as const) {
    expect(await xlsxToText(await zip({ ...BOOK, ...sheet(cells) }))).toBe(`# Fees\n${row}\n\n\n# Other\n7`)
  }
  const styles =
    '<styleSheet><numFmts><numFmt numFmtId="170" formatCode="dd/mm/yyyy"/></numFmts><cellXfs><xf numFmtId="0"/><xf numFmtId="170"/><xf numFmtId="9"/></cellXfs></styleSheet>'
  const dated = { ...BOOK, 'xl/styles.xml': styles, ...sheet('<c s="1"><v>46056</v></c><c s="2"><v>0.23</v></c><c s="0"><v>46056</v></c>') }
  expect(await xlsxToText(await zip(dated))).toContain('# Fees\n2026-02-03 | 23% | 46056\n')
  await expect(xlsxToText(await zip({ 'xl/other.xml': '<a/>' }))).rejects.toThrow('Invalid xlsx: missing xl/workbook.xml')
})

test('a small workbook cannot unfold into an endless text', async () => {
  const long = 'x'.repeat(32_000)
  const rows = '<row><c t="s"><v>0</v></c></row>'.repeat(4_000)
  const bytes = await zip({
    ...BOOK,
    'xl/sharedStrings.xml': `<sst><si><t>${long}</t></si></sst>`,
    'xl/one.xml': `<worksheet><sheetData>${rows}</sheetData></worksheet>`,
  })
  await expect(xlsxToText(bytes)).rejects.toMatchObject({ code: 'too-large' })
})

test('pages of a PDF keep their places, empty ones too, and lines end where they end on the page', async () => {
  const page = (text: string) => `BT /F 12 Tf 10 100 Td (${text}) Tj 0 -20 Td (more) Tj ET`
  expect(await pdfToText(pdf([page('First'), '', page('Third')]))).toBe('[Page 1]\nFirst\nmore\n\n[Page 2]\n\n\n[Page 3]\nThird\nmore')
  const divided = 'BT /F 12 Tf 10 100 Td (pays the land-) Tj 0 -14 Td (lord each month) Tj ET'
  expect(await pdfToText(pdf([divided]))).toBe('[Page 1]\npays the land-\nlord each month')
  await expect(pdfToText(new TextEncoder().encode('%PDF-1.7 nothing'))).rejects.toThrow()
})

test('a scanned letter between printed pages is read too', async () => {
  const canvas = createCanvas(1200, 1600)
  const pen = canvas.getContext('2d')
  pen.fillStyle = 'white'
  pen.fillRect(0, 0, 1200, 1600)
  pen.fillStyle = 'black'
  pen.font = '44px Liberation Serif'
  pen.fillText('The tenant gives notice', 120, 200)
  const jpeg = canvas.toBuffer('image/jpeg').toString('hex')
  const entries =
    '/Type/XObject/Subtype/Image/Width 1200/Height 1600/BitsPerComponent 8/ColorSpace/DeviceRGB/Filter[/ASCIIHexDecode/DCTDecode]'
  const scan = 'q 600 0 0 800 0 0 cm /I Do Q'
  const bytes = pdfBytes([text(20, 700, 'Exhibit 3'), scan], {
    objects: [pdfStream(`${jpeg}>`, entries)],
    resources: '/XObject<</I 6 0 R>>',
  })
  expect(await pdfToText(bytes)).toBe('[Page 1]\nExhibit 3\n\n[Page 2]\nThe tenant gives notice')
})

test('a PDF tells what is filled into its form', async () => {
  const look = pdfStream(
    'BT /F1 10 Tf 2 4 Td (Ana Reis) Tj ET',
    '/Type/XObject/Subtype/Form/BBox[0 0 90 20]/Resources<</Font<</F1 3 0 R>>>>',
  )
  const field = '<</Type/Annot/Subtype/Widget/FT/Tx/T(Tenant)/V(Ana Reis)/F 4/Rect[90 500 180 520]/AP<</N 7 0 R>>>>'
  const page = { content: text(20, 504, 'Tenant:'), entries: '/Annots[6 0 R]' }
  const bytes = pdfBytes([page], { objects: [field, look], catalog: '/AcroForm<</Fields[6 0 R]>>' })
  expect(await pdfToText(bytes)).toBe('[Page 1]\nTenant:\nAna Reis')
})

test('a binary presentation gives the texts of its last save, slide by slide', () => {
  const oldSlide = container(1006, utf16('Old text'))
  const first = container(1006, atom(3998, int32(1)), latin1('Shape\rtwo'))
  const second = container(1006, utf16('Ünited'))
  // The outline lists a text that no shape refers to, and one that the first slide shows.
  const list = container(
    4080,
    atom(1011, int32(2), Buffer.alloc(16)),
    HEADER,
    utf16('Title'),
    HEADER,
    latin1('Body'),
    atom(1011, int32(3), Buffer.alloc(16)),
  )
  const masters = container(4080 | 0x10000, atom(1011, int32(9), Buffer.alloc(16)))
  const documentRecord = container(1000, masters, list)

  const stream = new Stream()
  const places = [documentRecord, oldSlide, second].map(record => stream.add(record))
  const firstSave = stream.add(edit(0, stream.add(directory(1, places))))
  const lastSave = stream.add(edit(firstSave, stream.add(directory(2, [stream.add(first)]))))
  expect(pptToText(presentation(stream.bytes, lastSave))).toBe('## Slide 1\nTitle\nBody\nShape\ntwo\n\n## Slide 2\nÜnited')

  expect(() => pptToText(presentation(stream.bytes, 4))).toThrow(expect.objectContaining({ code: 'damaged' }))
  expect(() => pptToText(presentation(stream.bytes.subarray(0, 60), lastSave))).toThrow(expect.objectContaining({ code: 'damaged' }))
  expect(() => pptToText(presentation(stream.bytes, lastSave, 0xf3d1c4df))).toThrow(expect.objectContaining({ code: 'encrypted' }))
})

test('a binary document gives its text; one with a password is refused', async () => {
  expect(await docToText(doc('Свидетель “А”\r'))).toBe('Свидетель “А”\n')
  // Letters of one byte: a euro sign, an optional and a fixed hyphen.
  expect(await docToText(doc(Buffer.from('900 \x80, con\x1ftract\x1ebound', 'latin1')))).toBe('900 €, con\u00adtract\u2011bound')
  await expect(docToText(doc('Свидетель\r', 0x0100))).rejects.toMatchObject({ code: 'encrypted' })
  await expect(docToText(Buffer.from('no document'))).rejects.toThrow()
})

function pdf(contents: readonly string[]): Uint8Array {
  const pages = contents.map((_, index) => `${index * 2 + 4} 0 R`).join(' ')
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Kids[${pages}]/Count ${contents.length}/MediaBox[0 0 200 200]/Resources<</Font<</F 3 0 R>>>>>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...contents.flatMap((content, index) => [
      `<</Type/Page/Parent 2 0 R/Contents ${index * 2 + 5} 0 R>>`,
      `<</Length ${content.length}>>stream\n${content}\nendstream`,
    ]),
  ]
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj\n`).join('')
  return new TextEncoder().encode(`%PDF-1.7\n${body}trailer\n<</Root 1 0 R/Size ${objects.length + 1}>>\nstartxref\n0\n%%EOF`)
}

const int32 = (value: number) => Buffer.from(Int32Array.of(value).buffer)
const HEADER = atom(3999, int32(0))

function atom(type: number, ...parts: Buffer[]): Buffer {
  return record(0, type, parts)
}

/** The instance stands in the bits above the type. */
function container(type: number, ...parts: Buffer[]): Buffer {
  return record(15 | ((type >> 16) << 4), type & 0xffff, parts)
}

function record(flags: number, type: number, parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts)
  return Buffer.concat([Buffer.from(Uint16Array.of(flags, type).buffer), int32(content.length), content])
}

function utf16(text: string): Buffer {
  return atom(4000, Buffer.from(text, 'utf16le'))
}

function latin1(text: string): Buffer {
  return atom(4008, Buffer.from(text, 'latin1'))
}

function edit(previous: number, directoryPlace: number): Buffer {
  return atom(4085, int32(0), int32(0), int32(previous), int32(directoryPlace), int32(1))
}

function directory(firstId: number, places: readonly number[]): Buffer {
  return atom(6002, int32(firstId | (places.length << 20)), ...places.map(int32))
}

class Stream {
  bytes = Buffer.alloc(8)

  add(bytes: Buffer): number {
    const place = this.bytes.length
    this.bytes = Buffer.concat([this.bytes, bytes])
    return place
  }
}

function presentation(stream: Buffer, lastSave: number, token = 0xe391c05f): Uint8Array {
  const user = atom(4086, int32(20), int32(token | 0), int32(lastSave))
  return ole({ 'PowerPoint Document': stream, 'Current User': user })
}

/** One piece of text, and the table that tells where it lies. Bytes are letters of one byte each. */
function doc(text: string | Buffer, flags = 0): Uint8Array {
  const letters = Buffer.from(text as string, 'utf16le')
  const place = typeof text === 'string' ? 1024 : 2048 | 0x40000000
  const main = Buffer.concat([Buffer.alloc(1024), letters, Buffer.alloc(4096)])
  main.writeUInt16LE(0xa5ec, 0)
  main.writeUInt16LE(flags, 10)
  main.writeUInt32LE(text.length, 0x4c)
  const pieces = Buffer.concat([
    Buffer.from([2]),
    int32(16),
    int32(0),
    int32(text.length),
    Buffer.alloc(2),
    int32(place),
    Buffer.alloc(4096),
  ])
  return ole({ WordDocument: main, '0Table': pieces })
}

function ole(streams: Record<string, Buffer>): Uint8Array {
  const file = CFB.utils.cfb_new()
  for (const [name, content] of Object.entries(streams)) CFB.utils.cfb_add(file, `/${name}`, content)
  return CFB.write(file, { type: 'buffer' }) as Uint8Array
}
