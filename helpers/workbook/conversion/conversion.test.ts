import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as CFB from 'cfb'
import { utils, write } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { ZipArchive } from '../../../main/files/zip'
import { readOldWorkbook } from '../../../main/xlsx/old-workbooks'
import { convertWorkbook } from '.'
import { withNewNames } from './old-names'
import { withQuotedSheets } from './other-workbooks'
import { writeParts } from './write-parts'

const [SETUP, HEADER, SHEET_SETTINGS, ROW_BREAKS, VALIDATION, OBJECT, PICTURE] = [0xa1, 0x14, 0x81, 0x1b, 0x1be, 0x5d, 0x7f]
const [PROTECTED, PASSWORD, VIEW, VIEW_END] = [0x12, 0x13, 0x1aa, 0x1ab]
/** The head of the record that names the table of letters. */
const CODEPAGE = Buffer.from([0x42, 0, 2, 0])
const [WORKBOOK, SHEETS_OF_WORKBOOKS, FORMULA] = [0x1ae, 0x17, 0x06]

/** An old workbook of one cell, with more records in its sheet. */
function oldWorkbook(records: readonly (readonly [type: number, ...numbers: number[]])[]): Uint8Array {
  const container = CFB.read(write(bookOf([[1]]), { type: 'buffer', bookType: 'biff8' }) as Buffer, { type: 'buffer' })
  const entry = CFB.find(container, 'Workbook')!
  const stream = Buffer.from(entry.content as Uint8Array)
  // The sheet is the last part of the stream, and its end takes four bytes.
  const added = records.map(([type, ...numbers]) => {
    const data = Buffer.from(Uint16Array.from(numbers).buffer)
    const head = Buffer.alloc(4)
    head.writeUInt16LE(type, 0)
    head.writeUInt16LE(data.length, 2)
    return Buffer.concat([head, data])
  })
  entry.content = Buffer.concat([stream.subarray(0, -4), ...added, stream.subarray(-4)])
  entry.size = entry.content.length
  return CFB.write(container, { type: 'buffer' }) as Buffer
}

function bookOf(cells: number[][]) {
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet(cells), 'A')
  return book
}

test('texts have the letters for which their file has its bytes', () => {
  // Windows' tables for the west and for Cyrillic.
  for (const [codepage, bytes, text] of [
    [1252, [0x93, 0x43, 0x94], '“C”'],
    [1251, [0xc4, 0xee, 0xe3], 'Дог'],
  ] as const) {
    const book = utils.book_new()
    utils.book_append_sheet(book, utils.aoa_to_sheet([['###']]), 'A')
    const old = write(book, { type: 'buffer', bookType: 'biff5' }) as Buffer
    old.set(bytes, old.indexOf('###'))
    old.writeUInt16LE(codepage, old.indexOf(CODEPAGE) + CODEPAGE.length)
    expect(readOldWorkbook(old).Sheets.A!.A1.v).toBe(text)
  }
})

test('a name whose cells are gone stays, so that formulas with it stay errors', () => {
  const book = bookOf([[1]])
  book.Workbook = { Names: [{ Name: 'Fees', Ref: '#REF!$A$1:$A$3' }] }
  expect(writeParts(book, undefined, true).get('xl/workbook.xml')).toContain('<definedName name="Fees">#REF!</definedName>')
})

test('the numbers of a chart that is a sheet are none of its cells', () => {
  const sheet = utils.aoa_to_sheet([[1]], { dense: true })
  const cells = (): boolean =>
    String(writeParts({ SheetNames: ['A'], Sheets: { A: sheet } }, undefined, true).get('xl/worksheets/sheet1.xml')).includes('<v>1</v>')
  expect(cells()).toBe(true)
  sheet['!type'] = 'chart'
  expect(cells()).toBe(false)
})

test('print settings come along, and what stays behind is named', async () => {
  const { warnings, sheet } = await convert([
    [SETUP, 9, 80, 1, 1, 0, 0, 600, 600],
    // One that a user keeps for himself.
    [VIEW],
    [SETUP, 1, 10, 1, 1, 0, 0, 600, 600],
    [VIEW_END],
    [HEADER, 2, 0x2600, 0x41],
    [SHEET_SETTINGS, 0x100],
    [ROW_BREAKS, 1, 5, 0, 255],
    [VALIDATION, 0],
    [OBJECT, 0x15, 0x12, 6],
  ])
  expect(
    (
      await convert([
        [OBJECT, 0x15, 0x12, 8],
        [PICTURE, 9],
      ])
    ).warnings,
  ).toEqual(['shapes-lost'])
  expect(warnings).toEqual(['validations-lost', 'shapes-lost'])
  expect(sheet).toContain('<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>')
  expect(sheet.slice(sheet.indexOf('<pageSetup '))).toBe(
    '<pageSetup paperSize="9" scale="80" fitToHeight="0" orientation="landscape"/><headerFooter><oddHeader>&amp;A</oddHeader></headerFooter>' +
      '<rowBreaks count="1" manualBreakCount="1"><brk id="5" max="16383" man="1"/></rowBreaks></worksheet>',
  )
})

test('a protected form keeps its password, and the cells that are to be filled in stay open', async () => {
  const old = Buffer.from(
    oldWorkbook([
      [PROTECTED, 1],
      [PASSWORD, 0xa1],
    ]),
  )
  // The format that cells have by themselves is the last, and locked.
  const format = old.lastIndexOf(Buffer.from([0xe0, 0, 20, 0])) + 4
  old[format + 4]! &= ~1
  const { archive } = await convertedFile(old)
  const [sheet, styles] = await Promise.all(['worksheets/sheet1', 'styles'].map(name => archive.text(`xl/${name}.xml`)))
  expect(sheet).toContain('<sheetProtection password="00A1" sheet="1" objects="1" scenarios="1"/>')
  expect(styles).toMatch(/<protection locked="0" hidden="0"\/><\/xf><\/cellXfs>/)
})

test('a formula that leads to another workbook keeps its result, and never becomes one of an own sheet', async () => {
  /** "+A!A1", the first sheet of the workbook that was named last, with the result 7. */
  const formula = [FORMULA, 1, 0, 0, 0, 0, 0, 0x401c, 0, 0, 0, 8, 0x3a, 0, 0, 0x12c0] as const
  const linked = await convert([[WORKBOOK, 1, 1, 0x6200, 1, 0x4100], [SHEETS_OF_WORKBOOKS, 1, 0, 0, 0], formula])
  expect(linked).toEqual({ warnings: ['links-lost'], sheet: expect.stringContaining('<c r="A2"><v>7</v></c>') })
  const own = await convert([[WORKBOOK, 1, 0x401], [SHEETS_OF_WORKBOOKS, 1, 0, 0, 0], formula])
  expect(own).toEqual({ warnings: [], sheet: expect.stringContaining('<c r="A2"><f>+A!A1</f><v>7</v></c>') })
})

test('names of numbers and cells with impossible numbers stay', async () => {
  const name = [0x18, 0, 0x0200, 3, 0, 0, 0, 0, 0x6100, 0x1e62, 5] as const
  /** The first cell of the third row, with all bits set. */
  const number = [0x203, 2, 0, 0, 0xffff, 0xffff, 0xffff, 0xffff] as const
  const { warnings, sheet } = await convert([name, number])
  expect({ warnings, sheet }).toEqual({ warnings: [], sheet: expect.stringContaining('<c r="A3" t="e"><v>#NUM!</v></c>') })
})

test('names of sheets stand in apostrophes where other programs would take them for something else', () => {
  expect(withQuotedSheets(`SUM(2024!A1,Fees!A1,'a b'!A1,"2024!A1")`)).toBe(`SUM('2024'!A1,Fees!A1,'a b'!A1,"2024!A1")`)
})

test('names that have become cells of larger sheets stay names', () => {
  expect(withNewNames('SUM(TAX2010,A1:IV65536,"TAX2010",Fees!B2)*On2+Log10(A1)+A70000+TAXES2010+XFE1')).toBe(
    'SUM(_TAX2010,A1:IV65536,"TAX2010",Fees!B2)*_On2+Log10(A1)+_A70000+TAXES2010+XFE1',
  )
})

test('a workbook is refused where its records break off, hide others, or are of a sheet that it does not list', async () => {
  const zeros = [0] as const
  const hidingOthers = [SETUP, ...Array<number>(4_200).fill(0)] as const
  const shortFormula = [FORMULA, ...Array<number>(8).fill(0)] as const
  const emptySheet = [[0x0a], [0x809, 0x600, 0x10, 0, 0, 0, 0, 0, 0]] as const
  const otherSheet = [...emptySheet, [0x203, 0, 0, 0, 0, 0, 0, 0]] as const
  for (const records of [[zeros], [hidingOthers], [shortFormula], otherSheet]) {
    await expect(convert(records)).rejects.toMatchObject({ code: 'damaged' })
  }
  expect((await convert(emptySheet)).sheet).toContain('<v>1</v>')
})

test('formulas of tools that write them without results are calculated', async () => {
  const old = Buffer.from(oldWorkbook([]))
  const isCalculated = async (): Promise<boolean> =>
    !(await (await convertedFile(old)).archive.text('xl/workbook.xml'))!.includes('<calcPr fullCalcOnLoad="1"/>')
  expect(await isCalculated()).toBe(false)
  // The record that names the calculator, in the place of two short ones that nobody misses.
  old.set(Buffer.from(Uint16Array.of(0x1c1, 8, 0x1c1, 0, 1, 0).buffer), old.indexOf(Buffer.from([0x9c, 0, 2, 0])))
  expect(await isCalculated()).toBe(true)
})

async function convert(records: Parameters<typeof oldWorkbook>[0]): Promise<{ warnings: string[]; sheet: string }> {
  const { warnings, archive } = await convertedFile(oldWorkbook(records))
  return { warnings, sheet: (await archive.text('xl/worksheets/sheet1.xml'))! }
}

async function convertedFile(old: Uint8Array): Promise<{ warnings: string[]; archive: ZipArchive }> {
  const folder = mkdtempSync(join(tmpdir(), 'conversion-'))
  try {
    const [path, targetPath] = [join(folder, 'old.xls'), join(folder, 'new.xlsx')]
    writeFileSync(path, old)
    const { warnings } = await convertWorkbook({ path, targetPath })
    return { warnings, archive: ZipArchive.open(readFileSync(targetPath)) }
  } finally {
    rmSync(folder, { recursive: true })
  }
}
