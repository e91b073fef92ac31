import { expect, test } from 'vitest'
import { ZipArchive } from '../../files/zip'
import { csvToXlsxBuffer, decodeCsvBuffer, rewriteCsv, updateCsv, type CsvChanges } from '.'

const latin = (text: string): Buffer => Buffer.from(text, 'latin1')

test('a text is read in the charset in which it was written', () => {
  const chinese = Buffer.from([0xba, 0xcf, 0xcd, 0xac, 0x2c, 0xd7, 0xe2, 0xbd, 0xf0]) // GB 2312
  for (const [bytes, preferred, expected] of [
    [Buffer.from('\uFEFFé;1'), undefined, 'é;1'],
    [Buffer.from('\uFEFFé;1', 'utf16le'), undefined, 'é;1'],
    [Buffer.from('\uFEFFé;1', 'utf16le').swap16(), undefined, 'é;1'],
    [Buffer.from('日本;é'), 'windows-1252', '日本;é'],
    [
      latin('Descrição;Situação\r\nContrato de locação;Em execução\r\n'),
      'windows-1252',
      'Descrição;Situação\r\nContrato de locação;Em execução\r\n',
    ],
    [latin('Straße;Größe\n5 \x80'), 'windows-1252', 'Straße;Größe\n5 €'],
    [chinese, 'windows-1252', '合同,租金'],
    [chinese, 'gb18030', '合同,租金'],
    [Buffer.from([0xc4, 0xee, 0xe3, 0xee, 0xe2, 0xee, 0xf0, 0x3b, 0xd1, 0xf3, 0xec, 0xec, 0xe0]), 'windows-1251', 'Договор;Сумма'],
    [Buffer.from([0xe7, 0xe5, 0xe6, 0xe4, 0x3b, 0xf1, 0xeb, 0xe5, 0xed]), 'windows-1255', 'חוזה;סכום'],
    [Buffer.from([0xda, 0xde, 0xcf, 0x3b, 0xe3, 0xc8, 0xe1, 0xdb]), 'windows-1256', 'عقد;مبلغ'],
    [Buffer.from([0xca, 0xd1, 0xad, 0xad, 0xd2, 0x3b, 0xc3, 0xd2, 0xa4, 0xd2]), 'windows-874', 'สัญญา;ราคา'],
  ] as const)
    expect(decodeCsvBuffer(bytes, preferred).text).toBe(expected)
})

test('a text becomes a sheet: numbers are those that lose nothing, all else is text', async () => {
  const sheetOf = async (csv: string): Promise<string> =>
    (await ZipArchive.open(await csvToXlsxBuffer(csv)).text('xl/worksheets/sheet1.xml'))!.replace(/^.*?<sheetData>|<\/sheetData>.*$/gs, '')
  const text = (address: string, value: string, style?: number): string =>
    `<c r="${address}"${style === undefined ? '' : ` s="${style}"`} t="inlineStr"><is><t xml:space="preserve">${value}</t></is></c>`
  for (const [csv, expected] of [
    ['1.50,-0.1,1e+3\n', '<row r="1"><c r="A1" s="1"><v>1.50</v></c><c r="B1"><v>-0.1</v></c><c r="C1"><v>1e+3</v></c></row>'],
    // The number of a case is no power of ten.
    ['12E5;12e+5;1.2E5', `<row r="1">${text('A1', '12E5')}<c r="B1"><v>12e+5</v></c><c r="C1"><v>1.2E5</v></c></row>`],
    // One decimal comma tells how its column writes numbers, and that points in others mean something else.
    ['007;-1.234,50;+1;', `<row r="1">${text('A1', '007', 1)}<c r="B1" s="2"><v>-1234.50</v></c>${text('C1', '+1')}</row>`],
    // Banks write so what comes in, and all dial so.
    ['-1.250,00;\n+2.000;', '<row r="1"><c r="A1" s="1"><v>-1250.00</v></c></row><row r="2"><c r="A2" s="2"><v>2000</v></c></row>'],
    [
      '+1.250,00;+351 912 345\n-5,20;+44.20',
      `<row r="1"><c r="A1" s="1"><v>1250.00</v></c>${text('B1', '+351 912 345')}</row>` +
        `<row r="2"><c r="A2" s="2"><v>-5.20</v></c>${text('B2', '+44.20')}</row>`,
    ],
    // One code makes codes of all in its column, unless some are plainly numbers.
    [
      '01067;01\n20095;1.5',
      `<row r="1">${text('A1', '01067', 1)}${text('B1', '01')}</row><row r="2">${text('A2', '20095', 1)}<c r="B2"><v>1.5</v></c></row>`,
    ],
    [
      '1.234;"2,5";501.964.843\n1;1.234;12',
      `<row r="1">${text('A1', '1.234')}<c r="B1"><v>2.5</v></c>${text('C1', '501.964.843')}</row>` +
        '<row r="2"><c r="A2"><v>1</v></c><c r="B2" s="1"><v>1234</v></c><c r="C2"><v>12</v></c></row>',
    ],
    ['1.234;2.5;12.345,6.7', `<row r="1"><c r="A1"><v>1.234</v></c><c r="B1"><v>2.5</v></c>${text('C1', '12.345,6.7')}</row>`],
    // Points and commas in this order are those of English amounts.
    ['"1,250.00",-12.50', '<row r="1"><c r="A1" s="1"><v>1250.00</v></c><c r="B1" s="1"><v>-12.50</v></c></row>'],
    ['"1,5",2', `<row r="1">${text('A1', '1,5')}<c r="B1"><v>2</v></c></row>`],
    ['1234567890123456,123456789012345', `<row r="1">${text('A1', '1234567890123456')}<c r="B1"><v>123456789012345</v></c></row>`],
    [
      '"a ""b"", c\nd"e,=1\n\n,<',
      `<row r="1">${text('A1', 'a "b", c\nde', 1)}${text('B1', '=1')}</row><row r="3">${text('B3', '&lt;')}</row>`,
    ],
    ['a\vb', `<row r="1">${text('A1', 'a_x000B_b')}</row>`],
    // The first line rules, also where another sign comes more often.
    ['sep=;\r\na,b,c;1', `<row r="1">${text('A1', 'a,b,c')}<c r="B1"><v>1</v></c></row>`],
    ['"sep=|"\n1|2', '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c></row>'],
    ['"open\n1', `<row r="1">${text('A1', 'open\n1', 1)}</row>`],
    // Commas only within the numbers of a single column part nothing.
    [
      'Total\n12,50\n7,25\n',
      `<row r="1">${text('A1', 'Total')}</row><row r="2"><c r="A2" s="1"><v>12.50</v></c></row><row r="3"><c r="A3" s="1"><v>7.25</v></c></row>`,
    ],
    [
      '2,5\n3,4\n',
      '<row r="1"><c r="A1"><v>2</v></c><c r="B1"><v>5</v></c></row><row r="2"><c r="A2"><v>3</v></c><c r="B2"><v>4</v></c></row>',
    ],
    // Blanks that align a number are no part of it.
    [' 5.25; x', `<row r="1"><c r="A1" s="1"><v>5.25</v></c>${text('B1', ' x')}</row>`],
  ])
    expect(await sheetOf(csv!), csv).toBe(expected)
  // The subject of a case is seen up to its end, also on paper.
  const wide = await ZipArchive.open(await csvToXlsxBuffer(`${'x'.repeat(70)};1`)).text('xl/worksheets/sheet1.xml')
  expect(Number(/width="([\d.]+)"/.exec(wide!)?.[1])).toBeGreaterThan(70)
  // Amounts keep their figures: with the thousands parted where the file does so.
  for (const [csv, format] of [
    ['1.377,70;5,00', '4'],
    ['"1,377.70",5.00', '4'],
    ['1377,70;5,00', '2'],
    ['1377.70,5', '2'],
  ] as const)
    expect(await ZipArchive.open(await csvToXlsxBuffer(csv)).text('xl/styles.xml')).toMatch(
      new RegExp(`<xf numFmtId="${format}"[^>]*applyNumberFormat`),
    )
  const date = (address: string, serial: number, style = 1): string => `<c r="${address}" s="${style}"><v>${serial}</v></c>`
  for (const [csv, format, expected, shortDate] of [
    ['31/12/2026;05/02/2026;1,5', 'dd/mm/yyyy', date('A1', 46387) + date('B1', 46058)],
    ['12/31/2026\n31/12/2026', undefined, text('A1', '12/31/2026')],
    // Each column has its own way; where days and months could be either, it is that of the others.
    ['31/12/2026,2/5/2026,2026-02-05', 'dd/mm/yyyy', date('A1', 46387) + date('B1', 46144, 2) + date('C1', 46058, 3)],
    ['31/12/2026,12/31/2026,02/05/2026', 'dd/mm/yyyy', date('A1', 46387) + date('B1', 46387, 2) + text('C1', '02/05/2026')],
    ['12/31/2026,2/5/2026', 'mm/dd/yyyy', date('A1', 46387) + date('B1', 46058, 2)],
    // People do not write all in the same way.
    ['01.02.1980;28.2.1975\n15.3.1990;2026-04-01', 'dd.mm.yyyy', date('A1', 29_252) + date('B1', 27_453, 2), 'd.m.yyyy'],
    ['2026-12-31,2026-02-30', 'yyyy-mm-dd', date('A1', 46387) + text('B1', '2026-02-30')],
    // Hearings have a time.
    ['2026-12-31 09:30,2026-12-31 24:00', 'yyyy-mm-dd hh:mm', date('A1', 46387 + 9.5 / 24) + text('B1', '2026-12-31 24:00')],
    ['31/12/2026 9:30:00', 'dd/mm/yyyy h:mm:ss', date('A1', 46387 + 9.5 / 24)],
    // The hours of a time sheet can be added up.
    ['09:30,36:00,9:5', 'hh:mm', date('A1', 9.5 / 24) + date('B1', 1.5, 2) + text('C1', '9:5')],
    [
      '1/14/2027 1:30 PM,12:15:00 AM,13:00 PM',
      'm/d/yyyy h:mm AM/PM',
      date('A1', 46_401 + 13.5 / 24) + date('B1', 0.25 / 24, 2) + text('C1', '13:00 PM'),
    ],
    ['31/12/26;05/02/27', 'dd/mm/yy', date('A1', 46387) + date('B1', 46423)],
    ['12/31/26,2/5/27', 'mm/dd/yy', date('A1', 46387) + date('B1', 46423, 2)],
    // Clauses and sort codes.
    ['1.2.10;12-05-10\n1.2.11;20-00-00', undefined, text('A1', '1.2.10') + text('B1', '12-05-10')],
    // Where neither a day beyond 12 nor a decimal comma tells, the user's own writing does.
    ['05/02/2026;1,5', 'dd/mm/yyyy', date('A1', 46058)],
    ['05/02/2026,1.5', 'dd/mm/yyyy', date('A1', 46058), 'd.m.yyyy'],
    ['05/02/2026,1.5', 'mm/dd/yyyy', date('A1', 46144), 'm/d/yyyy'],
    ['05/02/2026,1.5', undefined, text('A1', '05/02/2026'), 'yyyy-mm-dd'],
  ] as [string, string | undefined, string, string?][]) {
    const zip = ZipArchive.open(await csvToXlsxBuffer(csv, undefined, shortDate))
    expect(/formatCode="([^"]*)"/.exec((await zip.text('xl/styles.xml')) ?? '')?.[1], csv).toBe(format)
    expect(await zip.text('xl/worksheets/sheet1.xml'), csv).toContain(`<row r="1">${expected}`)
  }
  for (const [csv, locale, code, expected] of [
    ['mar/25;1,5', 'pt', 'mmm/yy', date('A1', 45_717)],
    ['março de 2025;1,5', 'pt', 'mmmm &quot;de&quot; yyyy', date('A1', 45_717)],
    ['Mar 2025,1.5', 'en', 'mmm yyyy', date('A1', 45_717)],
    ['4 jan 2027;04-jan-27', 'pt', 'd mmm yyyy', date('A1', 46_391) + date('B1', 46_391, 2)],
    ['15 de março de 2025', 'pt', 'd &quot;de&quot; mmmm &quot;de&quot; yyyy', date('A1', 45_731)],
    ['"Jan 4, 2027",x', 'en', 'mmm d, yyyy', date('A1', 46_391)],
    // These would be shown otherwise, or are no months.
    ['MAR/25;1,5', 'pt', undefined, text('A1', 'MAR/25')],
    ['Lote 25;1,5', 'pt', undefined, text('A1', 'Lote 25')],
  ] as const) {
    const zip = ZipArchive.open(await csvToXlsxBuffer(csv, undefined, 'dd/mm/yyyy', locale))
    expect(/formatCode="([^"]*)"/.exec((await zip.text('xl/styles.xml')) ?? '')?.[1], csv).toBe(code)
    expect(await zip.text('xl/worksheets/sheet1.xml'), csv).toContain(`<row r="1">${expected}`)
  }
  await expect(csvToXlsxBuffer('\n,,\n')).rejects.toMatchObject({ code: 'no-rows' })
})

test('a wide table is printed on its side, across as few pages as can be read', async () => {
  const setup = async (columns: number): Promise<string | undefined> => {
    const zip = ZipArchive.open(await csvToXlsxBuffer(Array(columns).fill('Description').join(',')))
    return /<pageSetup .*?>/.exec((await zip.text('xl/worksheets/sheet1.xml'))!)?.[0]
  }
  expect(await setup(5)).toBeUndefined()
  expect(await setup(15)).toBe('<pageSetup orientation="landscape" fitToWidth="1" fitToHeight="0"/>')
  expect(await setup(40)).toContain('fitToWidth="2"')
})

test('amounts are read as their column writes them, or as the user does, with their currency', async () => {
  const cells = async (csv: string, locale: string): Promise<string[]> => {
    const zip = ZipArchive.open(await csvToXlsxBuffer(csv, undefined, undefined, locale))
    const codes = new Map([
      ['3', '#,##0'],
      ['4', '#,##0.00'],
      ['9', '0%'],
      ['10', '0.00%'],
      ...Array.from(
        (await zip.text('xl/styles.xml'))!.matchAll(/numFmtId="(\d+)" formatCode="([^"]*)"/g),
        ([, id, code]) => [id!, code!] as const,
      ),
    ])
    const styles = Array.from((await zip.text('xl/styles.xml'))!.split('<cellXfs')[1]!.matchAll(/<xf numFmtId="(\d+)"/g), ([, id]) =>
      codes.get(id!),
    )
    return Array.from(
      (await zip.text('xl/worksheets/sheet1.xml'))!.matchAll(/<c r="\w+"(?: s="(\d+)")?( t=)?.*?<\/c>/g),
      ([cell, style, isText]) =>
        isText
          ? `'${cell.replaceAll(/<.*?>/g, '')}`
          : [cell.replaceAll(/<.*?>/g, ''), style && styles[Number(style)]].filter(Boolean).join(' '),
    )
  }
  const euros = '#,##0.00&quot; €&quot;'
  for (const [csv, locale, expected] of [
    ['Valor\n1.234\n12.500\n980', 'pt', ["'Valor", '1234 #,##0', '12500 #,##0', '980']],
    ['Value\n1.234\n12.500\n980', 'en', ["'Value", '1.234', '12.500', '980']],
    ['Valor\n1.234\n12.5', 'pt', ["'Valor", '1.234', '12.5']],
    ['"1,234.50"\n"2,000"\n12', 'pt', ['1234.50 #,##0.00', '2000 #,##0', '12']],
    ['"2,000"\n12', 'en', ['2000 #,##0', '12']],
    ['"2,000"\n12', 'fr', ['2.000', '12']],
    ['4.700,98;x\n1.000,00 €;y', 'en', ['4700.98 #,##0.00', "'x", `1000.00 ${euros}`, "'y"]],
    ['-$5.50,€ 1,EUR 2.25,$ 3 €', 'en', ['-5.50 &quot;$&quot;0.00', '1 &quot;€ &quot;0', '2.25 &quot;EUR &quot;0.00', "'$ 3 €"]],
    // Less than nothing, as accountants write it, but no numbers of clauses.
    [
      '1.250,50;(45,00);(1.300,00 €);(12)',
      'pt',
      ['1250.50 #,##0.00', '-45.00 #,##0.00;(#,##0.00)', `-1300.00 ${euros};(${euros})`, "'(12)"],
    ],
    // So do programs of accounting, and who sets texts.
    [
      '45,00-;\u22125,20 €;2020-;\u22121.5',
      'pt',
      ['-45.00 0.00;0.00-', `-5.20 0.00&quot; €&quot;;&quot;\u2212&quot;0.00&quot; €&quot;`, "'2020-", "'\u22121.5"],
    ],
    ['(45.00),(a 1.50),(1.5)', 'en', ['-45.00 0.00;(0.00)', "'(a 1.50)", "'(1.5)"]],
    ['20%;-7,25%;20 %;x%', 'pt', ['0.2 0%', '-0.0725 0.00%', '0.2 0 %', "'x%"]],
    ['1 234,56;-1 234 567,80 €;912 345 678', 'pt', ['1234.56 #,##0.00', `-1234567.80 ${euros.replace('"', '')}`, "'912 345 678"]],
    // No figure is rounded away.
    ['-750,5 €;1.234,5;1.234,567;7,5', 'pt', [`-750.5 ${euros}`, '1234.5 #,##0.00', '1234.567 #,##0.000', '7.5']],
    // The numbers of taxpayers.
    ['501.964.843\n123.456.789', 'pt', ["'501.964.843", "'123.456.789"]],
  ] as const)
    expect(await cells(csv, locale), `${csv} in ${locale}`).toEqual(expected)
})

test('only what was changed differs in the file', () => {
  const nothing: CsvChanges = { ops: [], cells: [], fills: [], formulas: [], results: [] }
  const cell = (row: number, column: number, isText = true) => ({ row, column, isText })
  const update = (file: string, sheet: string, changes: Partial<CsvChanges>): string =>
    Buffer.from(updateCsv(latin(file), sheet, { ...nothing, ...changes }, 'windows-1252')).toString('latin1')
  for (const [file, sheet, changes, expected] of [
    ['Größe;"x";1.50\r\n007;"a;b";\r\n;;\r\n', '', {}, 'Größe;"x";1.50\r\n007;"a;b";\r\n;;\r\n'],
    ['Größe;"x";1.50\r\n007;"a;b";', 'Größe,x,1.5\n007,new', { cells: [cell(1, 1)] }, 'Größe;"x";1.50\r\n007;new;'],
    ['a,"b"\nc,d\n', 'a,b\nc,"say ""d"", e"', { cells: [cell(1, 1)] }, 'a,"b"\nc,"say ""d"", e"\n'],
    ['sep=;\r\na;1\r\nb;2\r\n', 'a,1\nc,2', { cells: [cell(1, 0)] }, 'sep=;\r\na;1\r\nc;2\r\n'],
    // A German file writes numbers with commas, and dates with points.
    ['1.234,50;x\n', '99.5,12.05', { cells: [cell(0, 0, false), cell(0, 1)] }, '99,5;12.05\n'],
    // Its thousands are parted in new amounts, too.
    ['1.234,50;1\n', '1234567.50,1234', { cells: [cell(0, 0, false), cell(0, 1, false)] }, '1.234.567,50;1234\n'],
    ['"1,234.50",1\n', '1234567.50,1234', { cells: [cell(0, 0, false), cell(0, 1, false)] }, '"1,234,567.50",1234\n'],
    // Its shares are percentages, as all of a column are.
    ['20%;7,25%\n', '0.075,0.0725\n,0.1', { cells: [cell(0, 0, false), cell(1, 1, false)] }, '7,5%;7,25%\n;10%\n'],
    ['20%;0,5\n5;-20%\n', '0.1,0.1', { cells: [cell(0, 0, false)] }, '0,1;0,5\n5;-20%\n'],
    // Its days and months stay in order, however the user writes them: 2 June is not 6 February.
    [
      '15/04/2026;a\n03/04/2026;b\n',
      '15/04/2026,a\n6/2/2026,6/2/2026,6/2/2026',
      { cells: [{ ...cell(1, 0, false), number: 46_175 }, cell(1, 1), { ...cell(1, 2, false), number: 46_175 }] },
      '15/04/2026;a\n02/06/2026;6/2/2026;02/06/2026\n',
    ],
    ['2026-04-15 09:30\n', '15/06/2026 14:00', { cells: [{ ...cell(0, 0, false), number: 46_188 + 14 / 24 }] }, '2026-06-15 14:00\n'],
    ['4/15/2026\n', '02/06/2026', { cells: [{ ...cell(0, 0, false), number: 46_175 }] }, '6/2/2026\n'],
    ['4/15/26\n', '02/06/2026', { cells: [{ ...cell(0, 0, false), number: 46_175 }] }, '6/2/26\n'],
    ['4/15/2026\n', '02/06/2026', { fills: [{ startRow: 0, endRow: 0, startColumn: 0, endColumn: 0, value: 46_175 }] }, '6/2/2026\n'],
    // So does the day that a formula gives: first a new formula, then those that a save has left in the sheet, with new results and old ones.
    [
      '4/15/2026\n',
      '15/04/2026,02/06/2026',
      { cells: [cell(0, 1, false)], results: [{ row: 0, column: 1, value: 46_175 }] },
      '4/15/2026,6/2/2026\n',
    ],
    [
      '4/15/2026\n1/1/2026\n1/2/2026\n',
      '15/04/2026\n\n02/06/2026\n03/06/2026\n',
      {
        ops: [{ kind: 'insert-rows', index: 1, count: 1 }],
        formulas: [
          { row: 1, column: 0, value: 1 },
          { row: 2, column: 0, value: 46_176 },
        ],
        results: [{ row: 2, column: 0, value: 46_175 }],
      },
      '4/15/2026\n\n6/2/2026\n6/3/2026\n',
    ],
    // Nothing tells how this file writes them.
    ['4/5/2026\n', '02/06/2026', { cells: [{ ...cell(0, 0, false), number: 46_175 }] }, '02/06/2026\n'],
    ['a;b\nc;d\n', 'a,b\nc,d', { cells: [cell(0, 2), cell(1, 3)] }, 'a;b\nc;d\n'],
    ['a;b\n', 'a,b\n\n,,new', { cells: [cell(2, 2)] }, 'a;b\n;\n;;new\n'],
    ['a;1\nb;2\nb;2\n', 'a,1\nb,2\n', { cells: [cell(2, 0), cell(2, 1)] }, 'a;1\nb;2\n'],
    // Rows and columns take their fields along.
    [
      '"1";2\n"3";4\n',
      '1,,2\n,,\n3,,4',
      {
        ops: [
          { kind: 'insert-rows', index: 1, count: 1 },
          { kind: 'insert-cols', index: 1, count: 1 },
        ],
      },
      '"1";;2\n;;\n"3";;4\n',
    ],
    [
      '"1"\n"2"\n"3"\n',
      '3\n1',
      {
        ops: [
          { kind: 'remove-rows', index: 1, count: 1 },
          { kind: 'move-rows', index: 1, count: 1, before: 0 },
        ],
      },
      '"3"\n"1"\n',
    ],
    [
      '1,"2",3\n',
      '5,2,7',
      { formulas: [{ row: 0, column: 2 }], fills: [{ startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }] },
      '5,"2",7\n',
    ],
  ] as const)
    expect(update(file, sheet, changes as Partial<CsvChanges>)).toBe(expected)

  // A column of whole amounts goes on being read as one.
  const changes = { ...nothing, cells: [cell(1, 0, false)] }
  expect(Buffer.from(updateCsv(latin('1.234\n12.500\n'), '1234\n13500.5', changes, undefined, 'pt')).toString()).toBe('1.234\n"13.500,5"\n')

  // The first decimals of a file are the user's, where they end no field. Others go on as they are.
  const rent = { ...nothing, cells: [cell(1, 1, false)] }
  for (const [file, written] of [
    ['Nome;Renda\nAna;\n', 'Nome;Renda\nAna;1250,75\n'],
    ['Nome,Renda\nAna,\n', 'Nome,Renda\nAna,1250.75\n'],
    ['Nome;2.5\nAna;\n', 'Nome;2.5\nAna;1250.75\n'],
  ] as const)
    expect(Buffer.from(updateCsv(latin(file), 'Nome,Renda\nAna,1250.75\n', rent, undefined, 'pt')).toString()).toBe(written)

  // A second column, as the user's other programs part it.
  expect(Buffer.from(updateCsv(latin('a\n'), 'a,b', { ...nothing, cells: [cell(0, 1)] }, undefined, 'pt')).toString()).toBe('a;b\n')

  const withMark = Buffer.from('\uFEFFé\n')
  expect(Buffer.from(updateCsv(withMark, 'ж', { ...nothing, cells: [cell(0, 0)] })).toString()).toBe('\uFEFFж\n')
  // What the old charset lacks is written in one that every program knows, and so are the first letters that charsets write differently.
  expect(Buffer.from(updateCsv(latin('e\n'), 'é', { ...nothing, cells: [cell(0, 0)] }, 'windows-1252')).toString()).toBe('\uFEFFé\n')
  expect(Buffer.from(updateCsv(latin('é\n'), 'ж', { ...nothing, cells: [cell(0, 0)] }, 'windows-1252')).toString()).toBe('\uFEFFж\n')
})

test('another sheet takes over the way in which the file was written', () => {
  const file = latin('Größe;Betrag\n007;1.234,50\n')
  expect(Buffer.from(rewriteCsv(file, 'Süd,2000.5\n"a;b",-1', 'windows-1252', 'de')).toString('latin1')).toBe('Süd;2.000,5\n"a;b";-1\n')
})
