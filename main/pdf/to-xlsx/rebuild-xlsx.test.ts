import { expect, test } from 'vitest'
import { packageProblems } from '../../../test/fakes/package-problems'
import { lines, rule, text } from '../../../test/fakes/pdf'
import { analysed } from '../../../test/fakes/pdf-layout'
import { ZipArchive } from '../../files/zip'
import { PackageEditor, archiveSource } from '../../office-graphics/package'
import { readCellValues } from '../../xlsx/package'
import { columnReader, parseCellValue } from './cell-values'
import { rebuildXlsx } from '.'

const fonts = { isFamilyInstalled: () => true }

/** The rows of each sheet by its name. */
async function sheetsOf(
  pages: readonly string[],
): Promise<{ sheets: Record<string, unknown[][]>; warnings: string[]; archive: ZipArchive }> {
  const { bytes, warnings } = await rebuildXlsx(await analysed(pages, { cellData: true }), { fonts })
  const archive = ZipArchive.open(bytes)
  expect(await packageProblems(archive)).toEqual([])
  const editor = new PackageEditor(archiveSource(archive), 'workbook')
  const names = [...(await archive.text('xl/workbook.xml'))!.matchAll(/<sheet name="([^"]*)"/g)].map(found => found[1]!)
  const area = { startRow: 0, startColumn: 0, endRow: 30, endColumn: 4 }
  const sheets = await Promise.all(
    names.map(async (name, index) => [name, await readCellValues(editor, `xl/worksheets/sheet${index + 1}.xml`, area)] as const),
  )
  const filled = (rows: unknown[][]) => rows.map(row => row.slice(0, row.findLastIndex(value => value !== null) + 1))
  return { sheets: Object.fromEntries(sheets.map(([name, rows]) => [name, filled(rows)])), warnings, archive }
}

/** A ruled table with its upper left corner at 50, 700. */
function table(...rows: readonly string[][]): string {
  const [width, height, bottom] = [120, 20, 700 - rows.length * 20]
  const cells = rows.flatMap((row, y) => row.map((words, x) => text(55 + x * width, 686 - y * height, words)))
  const across = [...rows, []].map((_, y) => rule(50, 700 - y * height, 50 + rows[0]!.length * width, 700 - y * height))
  const down = [...rows[0]!, ''].map((_, x) => rule(50 + x * width, bottom, 50 + x * width, 700))
  return [...cells, ...across, ...down].join('')
}

test('numbers in texts', () => {
  for (const [raw, number, format] of [
    ['42', 42],
    [' 42 ', 42],
    ['2.5', 2.5],
    ['2.50', 2.5, '0.00'],
    ['1.5e5', 150_000],
    ['1E-3', 0.001],
    ['1,234', 1234, '#,##0'],
    ['1,234.5', 1234.5, '#,##0.00'],
    ['12.3%', 0.123, '0.0%'],
    ['5 %', 0.05, '0%'],
    ['$1,234.56', 1234.56, '"$"#,##0.00'],
    ['-$5', -5, '"$"#,##0'],
    ['$-5', -5, '"$"#,##0'],
    ['10 €', 10, '"€"#,##0'],
    ['￥3,000', 3000, '"¥"#,##0'],
    ['100元', 100, '#,##0"元"'],
    ['123456789012345', 123_456_789_012_345],
  ] as const) {
    expect(parseCellValue(raw), raw).toEqual({ number, format })
  }
  for (const words of ['', '007', '3E5', '(250.00)', '01.5', '12,34', '-$-5', 'abc%', '1.234,56 €', '1234567890123456', ' Rent ']) {
    expect(parseCellValue(words), words).toEqual({ text: words })
  }
})

test('a table that runs on over pages is one sheet, with its header once', async () => {
  const header = ['Month', 'Rent']
  const { sheets, warnings } = await sheetsOf([
    text(50, 750, 'Payments') + table(header, ['May', '900'], ['June', '950']),
    table(header, ['July', '1,000']),
    table(['Year', 'Rent'], ['2026', '11,000']),
  ])
  expect(sheets).toEqual({
    'Pages 1-2': [['Payments'], ['Month', 'Rent'], ['May', 900], ['June', 950], ['July', 1000]],
    'Page 3': [
      ['Year', 'Rent'],
      [2026, 11_000],
    ],
  })
  expect(warnings).toEqual([])
})

test('a statement without rules is one sheet, though its amounts are wider on some pages and its last text takes two lines', async () => {
  const months = ['January', 'February', 'March', 'April']
  const payees = ['the landlord', 'our neighbour', 'the insurer', 'a good friend']
  const row = (y: number, cells: readonly string[]) => cells.map((words, index) => text([50, 130, 380, 480][index]!, y, words)).join('')
  const page = (month: number) =>
    row(770, ['Date', 'Details', 'Amount', 'Balance']) +
    row(752, [`13/0${month}/2026`, 'Rent', '9'.repeat(month), '1']) +
    row(734, [`01/0${month}/2026`, `Transfer to ${payees[month - 1]} for the month of`, '5', '6']) +
    text(130, 723, months[month - 1]!)
  const rowsOf = (month: number, serial: number) => [
    [serial + 12, 'Rent', Number('9'.repeat(month)), 1],
    [serial, `Transfer to ${payees[month - 1]} for the month of ${months[month - 1]}`, 5, 6],
  ]
  expect((await sheetsOf([1, 2, 3, 4].map(page))).sheets).toEqual({
    'Pages 1-4': [
      ['Date', 'Details', 'Amount', 'Balance'],
      ...rowsOf(1, 46_023),
      ...rowsOf(2, 46_054),
      ...rowsOf(3, 46_082),
      ...rowsOf(4, 46_113),
    ],
  })
})

/** Rows `pitch` apart from the top of the page, each text at the left or the right edge of its column. */
function wideTable(pitch: number, rows: readonly (readonly string[])[]): string {
  const [lefts, rights] = [
    [50, 130, 290, 370, 450],
    [120, 280, 360, 440, 530],
  ]
  return rows
    .flatMap((row, at) =>
      row.map((words, column) => {
        const isAmount = /^\d[\d,]*\.\d\d$/.test(words)
        return words && text(isAmount ? rights[column]! - 5 * words.length : lefts[column]!, 740 - at * pitch, words)
      }),
    )
    .join('')
}

test('a statement adds up, whatever its pages leave empty and however far apart its rows stand', async () => {
  const head = ['Date', 'Details', 'Out', 'In', 'Balance']
  const entry = (day: number, at: number): string[] => {
    const amount = `${day}.50`
    return [`${String(day).padStart(2, '0')}/03/2026`, 'Transfer', ...(at % 3 === 0 ? ['', amount] : [amount, '']), `${1000 + day}.00`]
  }
  // Only the last page tells that the day comes first.
  const pages = [0, 1, 2, 3].map(page => [head, ...Array.from({ length: 7 }, (_, at) => entry(page * 7 + at + 1, at))])
  for (const pitch of [14, 31]) {
    const { sheets } = await sheetsOf(pages.map(rows => wideTable(pitch, rows)))
    expect(Object.keys(sheets), `${pitch}`).toEqual(['Pages 1-4'])
    const [found, ...rows] = Object.values(sheets)[0]!
    expect([found, rows.length], `${pitch}`).toEqual([head, 28])
    expect(rows.every(([date, , , , balance]) => typeof date === 'number' && typeof balance === 'number')).toBe(true)
    const sum = (column: number): number => rows.reduce((total, row) => total + Number(row[column] ?? 0), 0)
    expect([sum(2), sum(3)], `${pitch}`).toEqual([240, 180])
  }
})

test('headings between the rows of a bill leave its amounts where they are, and rows of numbers are no head', async () => {
  const bill = [
    ['Work', '', 'Hours', 'Fee'],
    ['Court'],
    ['Claim', '', '6.50', '1300.00'],
    ['Costs'],
    ['Copies', '', '', '32.50'],
    ['Total', '', '6.50', '1332.50'],
  ]
  const { sheets } = await sheetsOf([wideTable(14, bill)])
  expect(Object.values(sheets)[0]).toEqual([
    ['Work', 'Hours', 'Fee'],
    ['Court'],
    ['Claim', 6.5, 1300],
    ['Costs'],
    ['Copies', null, 32.5],
    ['Total', 6.5, 1332.5],
  ])
  const row = ['1', '4', '7']
  const numbers = await sheetsOf([table(row, ['2', '5', '8']), table(row, ['3', '6', '9'])])
  expect(
    Object.values(numbers.sheets)
      .flat()
      .filter(([first]) => first === 1),
  ).toHaveLength(2)
})

test('dates are days where their column tells which part is the month', () => {
  const day = { number: 46_155 }
  for (const [texts, read] of [
    [['Date', '13/05/2026', '1/5/2026'], { ...day, format: 'dd/mm/yyyy' }],
    [['05-13-2026'], { ...day, format: 'mm-dd-yyyy' }],
    [['2026-05-13', '—', '2026-05-02'], { ...day, format: 'yyyy-mm-dd' }],
    [['03/04/2026', '05/06/2026'], undefined],
    [['13/05/2026', '05/13/2026'], undefined],
    [['13/05/2026', 'on demand'], undefined],
    [['31.02.2026'], undefined],
  ] as const) {
    const found = texts.find(text => text.includes('13')) ?? texts[0]
    expect(columnReader(texts, parseCellValue)(found), texts.join()).toEqual(read ?? { text: found })
  }
})

test('a day that a narrow column has cut is one, and its row too', async () => {
  const ys = [700, 670, 640]
  const grid = [...ys.map(y => rule(50, y, 400, y)), ...[50, 100, 300, 400].map(x => rule(x, 640, x, 700))].join('')
  const row = (y: number, day: readonly string[], act: string, fee: string) =>
    lines(54, y - 11, day) + text(104, y - 18, act) + text(304, y - 18, fee)
  const page = grid + row(700, ['13-11-', '2026'], 'Claim', '306,00') + row(670, ['27-11-', '2026'], 'Hearing', '12,50')
  expect(Object.values((await sheetsOf([page])).sheets)).toEqual([
    [
      [46_339, 'Claim', 306],
      [46_353, 'Hearing', 12.5],
    ],
  ])
})

test('a row whose columns hold lines beside each other becomes several rows', async () => {
  const column = (x: number, words: readonly string[]) => words.map((word, index) => text(x, 686 - index * 16, word)).join('')
  const frame = [700, 620].map(y => rule(50, y, 290, y)).concat([50, 170, 290].map(x => rule(x, 620, x, 700)))
  const page = frame.join('') + column(55, ['May', 'June', 'July', 'August']) + column(175, ['900', '950', '1,000', '1,050'])
  expect(Object.values((await sheetsOf([page])).sheets)).toEqual([
    [
      ['May', 900],
      ['June', 950],
      ['July', 1000],
      ['August', 1050],
    ],
  ])
})

test('a column of amounts with decimal commas becomes numbers, and others stay as they were written', async () => {
  const columnsOf = (...columns: string[][]) => table(...columns[0]!.map((_, row) => columns.map(column => column[row]!)))
  for (const [written, read] of [
    [
      ['Valor', '1.234,56 £', '-98,00 £', ''],
      ['Valor', 1234.56, -98],
    ],
    // The others tell what the point means.
    [
      ['Valor', '1.500', '1.234,56', '12'],
      ['Valor', 1500, 1234.56, 12],
    ],
    [
      ['IVA', '23 %', '6,5 %', '13 %'],
      ['IVA', 0.23, 0.065, 0.13],
    ],
    [
      ['1 234,56', '£ 12', '0,5', '7'],
      [1234.56, 12, 0.5, 7],
    ],
    // Words and dashes say nothing of the numbers beside them.
    [
      ['4,50', '-', 'isento', '11,00'],
      [4.5, '-', 'isento', 11],
    ],
    // Books have losses in brackets; clauses have them too.
    [
      ['Amount', '1,000.00', '(250.00)', '£(75)', '(3)'],
      ['Amount', 1000, -250, -75, -3],
    ],
    [
      ['Saldo', '1.000,00', '(250,00)', '(1.500,00 £)', '-'],
      ['Saldo', 1000, -250, -1500, '-'],
    ],
    [
      ['Clause', '1.1', '(2)', '3'],
      ['Clause', 1.1, '(2)', 3],
    ],
    [
      ['Fee', '900.00', '(2)', '3 days'],
      ['Fee', 900, '(2)', '3 days'],
    ],
    // These may be thousands or thousandths.
    ...['1,500', '1.500'].map(text => [
      ['Valor', text, '2', '98,00 (a)'],
      ['Valor', text, 2, '98,00 (a)'],
    ]),
    [
      ['Valor', '1.234,56', '12.5', '007'],
      ['Valor', '1.234,56', 12.5, '007'],
    ],
  ] as [string[], unknown[]][]) {
    const [sheet] = Object.values(
      (await sheetsOf([columnsOf(['Renda', 'Água', 'Luz', 'Gás', 'Outros'].slice(0, written.length), written)])).sheets,
    )
    expect(sheet!.map(row => row[1]).filter(value => value !== undefined)).toEqual(read)
  }
})

test('amounts keep their look', () => {
  const read = columnReader(['1.234,56 €', '98,0'], parseCellValue)
  for (const [text, format] of [
    ['1.234,56 €', '#,##0.00" €"'],
    ['€ 98,00', '"€"#,##0.00'],
    ['98,00', '0.00'],
    ['12', undefined],
    ['6,5 %', '0.0%'],
    ['1.500 EUR', '#,##0" EUR"'],
  ] as const) {
    expect(read(text), text).toMatchObject({ number: expect.any(Number) as number })
    expect((read(text) as { format?: string }).format, text).toBe(format)
  }
})

test('running lines are printed by the sheets, with codes of their own for pages and signs', async () => {
  const pages = [1, 2, 3, 4].map(page => text(50, 770, 'Smith & Sons') + table(['Rent', `${page}00`]) + text(290, 30, `Page ${page}`))
  const { archive } = await sheetsOf(pages)
  const second = (await archive.text('xl/worksheets/sheet2.xml'))!
  expect(second.slice(second.indexOf('<pageSetup'))).toBe(
    '<pageSetup firstPageNumber="2" fitToHeight="0" orientation="portrait" useFirstPageNumber="1"/>' +
      '<headerFooter><oddHeader>&amp;LSmith &amp;&amp; Sons</oddHeader><oddFooter>&amp;CPage &amp;P</oddFooter></headerFooter></worksheet>',
  )
})

test('long texts wrap within the width of their page, and sheets are printed as wide as the paper', async () => {
  const long = 'The tenant shall pay the rent on the first day of every month, without any deduction, to the landlord'
  const { sheets, archive } = await sheetsOf([lines(50, 750, [long, long, 'and so on.']) + table(['Month', 'Rent'], ['May', '900'])])
  expect(Object.values(sheets)[0]![0]).toEqual([`${long} ${long} and so on.`])
  const xml = (await archive.text('xl/worksheets/sheet1.xml'))!
  expect(xml).toMatch(/<pageSetUpPr fitToPage="1"\/>.*<mergeCell ref="A1:C1"\/>.*<pageSetup [^>]*fitToHeight="0"/)
})

test('what stands above a table stands in its columns, so that it can be sorted and filtered', async () => {
  const head = [50, 190, 320].map(x => rule(x, 780, x, 800)).concat([780, 800].map(y => rule(50, y, 320, y)))
  const cells = text(55, 786, 'Tenant') + text(195, 786, 'Ana')
  const page = head.join('') + cells + text(200, 760, 'Payments', 16) + text(45, 730, 'For the flat on the second floor')
  const { sheets, archive } = await sheetsOf([page + table(['Month', 'Rent', 'Paid'], ['May', '900', '900'])])
  expect(Object.values(sheets)).toEqual([
    [['Tenant', 'Ana'], [null, 'Payments'], ['For the flat on the second floor'], ['Month', 'Rent', 'Paid'], ['May', 900, 900]],
  ])
  expect(await archive.text('xl/worksheets/sheet1.xml')).not.toContain('mergeCell')
})

test('a column is wide enough for its numbers, and a row high enough for its text', async () => {
  const grid = [700, 689, 678].map(y => rule(50, y, 200, y)).concat([50, 80, 200].map(x => rule(x, 678, x, 700)))
  const words = [text(52, 691, '220.00', 9), text(84, 691, 'for each hour', 9), text(52, 680, '360.00', 9), text(158, 680, 'in court', 9)]
  const { archive } = await sheetsOf([[...grid, ...words].join('')])
  const xml = (await archive.text('xl/worksheets/sheet1.xml'))!
  const [width, height] = [/<col [^>]*width="([\d.]+)"/, / ht="([\d.]+)"/].map(pattern => Number(pattern.exec(xml)![1]))
  // In characters and points.
  expect([width, height]).toEqual([6.9, 11.25])
})

test('a document without tables says so', async () => {
  expect(await sheetsOf([text(50, 700, 'Only words')])).toMatchObject({
    sheets: { 'Page 1': [['Only words']] },
    warnings: ['no tables detected'],
  })
})
