/*
 * Runs small workbooks, written as sheet XML, through `Calculation` and compares what their cells
 * show. Most tests open a file once and send it several lists of inputs in turn, so an answer also
 * depends on how well earlier inputs were taken back. Each list is complete: what the list before
 * had and this one lacks is withdrawn. Stored results in the XML matter as much as the formulas,
 * since some must be kept, some must be replaced, and some tell in which language the file was
 * written. Empty cells are left out of the answers, so a list of shown texts closes up over gaps.
 */
import { expect, test } from 'vitest'
import type { SidecarRecalcEdit } from '../../../main/xlsx/contract'
import { withXlsxFile, type XlsxTexts } from '../../../test/fakes/xlsx'
import { Calculation } from './calculation'

/**
 * The formula goes into the XML as it is, so callers escape ampersands, quotes and angle brackets
 * themselves. A stored string gets the type `str`, a number none, and without `stored` the cell
 * has a formula but no result.
 */
const cell = (address: string, formula: string, stored?: string | number) =>
  `<c r="${address}"${typeof stored === 'string' ? ' t="str"' : ''}><f>${formula}</f>${stored === undefined ? '' : `<v>${stored}</v>`}</c>`
/**
 * Takes addresses with one column letter and gives places that count from zero: `C2` becomes row
 * 1, column 2 (67 - 65). The sheet is `A`; tests that type elsewhere spread the result and replace
 * `sheet`.
 */
const input = (address: string, text: string): SidecarRecalcEdit => ({
  sheet: 'A',
  row: Number(address.slice(1)) - 1,
  column: address.charCodeAt(0) - 65,
  input: text,
})

const DATES: Record<string, string> = { en: 'm/d/yyyy', 'en-GB': 'dd/mm/yyyy', pt: 'dd/mm/yyyy' }

/** What the cells of the first row show, after each list of inputs in turn. */
function show(workbook: XlsxTexts, ...inputs: SidecarRecalcEdit[][]): Promise<{ shown: string[]; cached?: boolean }[]> {
  return showIn('en', workbook, ...inputs)
}

function showIn(locale: string, workbook: XlsxTexts, ...inputs: SidecarRecalcEdit[][]): ReturnType<typeof show> {
  return withXlsxFile(workbook, async path => {
    // One calculation serves all lists, which is what makes taking back visible. A locale that
    // `DATES` lacks is opened without a short date format.
    const calculation = await Calculation.open({ path, locale, shortDateFormat: DATES[locale] })
    const answers: { shown: string[]; cached?: boolean }[] = []
    for (const edits of inputs) {
      // The first row from A to J. Formulas further down or to the right count in a test only
      // through what they change here.
      const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 9 }
      const { cells, cached } = await calculation.recalculate({ edits, reads: [{ sheet: 'A', range }] })
      answers.push({ shown: cells.map(({ formatted }) => formatted), ...(cached && { cached }) })
    }
    return answers
  })
}

test('all that a workbook holds is calculated as it is', async () => {
  const text = (address: string, value: string) => `<c r="${address}" t="str"><v>${value}</v></c>`
  // Two hundred characters but four hundred bytes in UTF-8, so a `LEN` that counted bytes would
  // not give the expected 200.
  const long = 'é'.repeat(200)
  const data = `<row r="1"><c r="A1"><v>-0.1</v></c>${text('B1', '007')}<c r="C1" t="b"><v>1</v></c><c r="D1" t="e"><v>#DIV/0!</v></c>${text('E1', long)}</row>`
  // F2 to F301 hold 0, 1000, 2000 and so on to 299,000, together 44,850,000. The formula below
  // sums them twice, once as a whole column and once as a range with mixed dollar signs.
  const many = Array.from({ length: 300 }, (_, at) => `<row r="${at + 2}"><c r="F${at + 2}"><v>${at * 1000}</v></c></row>`).join('')
  // These are spellings that a reader of formulas can easily mistake. `LOG10` is a function but
  // also a possible cell address, `R1C1 A1` inside quotes must stay text, and `'My data'` needs
  // its quotes because of the blank. The last line adds 2 from the logarithm, 10 from the name
  // `LogBase` and 0 from an empty sheet.
  const formulas = [
    ["'My data'!A1*10", -1],
    ["ISTEXT('My data'!B1)&AND('My data'!C1,TRUE)", 'TRUETRUE'],
    ["ERROR.TYPE('My data'!D1)", 2],
    ['LEN(\'My data\'!E1)&"R1C1 A1"', '200R1C1 A1'],
    ["SUM('My data'!F:F)+SUM('My data'!$F$2:F301)", 2 * 44_850_000],
    ["COUNTA('My data'!1:1)+COUNTA('My data'!$1:$1)", 10],
    ['(1+2)%', 0.03],
    ['sum(a2,$A2,A$2,$A$2)', 28],
    ['LOG10(100)+LogBase+SUM(Sheet1!A1)', 12],
  ] as const
  const cells = formulas.map(([formula], at) => cell(`${'ABCDEFGHI'[at]}1`, formula.replaceAll('"', '&quot;'))).join('')
  // The sheets stand in the file as 3, 1, 2 and so on, so a sheet has to be found by its name and
  // not by the number in it.
  const others = Object.fromEntries([3, 1, 2, 4, 5, 6, 7, 8, 9].map(at => [`Sheet${at}`, '']))
  const second = '<row r="2"><c r="A2"><v>7</v></c><c r="J2"><v>10</v></c></row>'
  const sheets = { A: `<row r="1">${cells}</row>${second}`, ...others, 'My data': data + many }
  const names = '<definedNames><definedName name="LogBase">A!$J$2</definedName></definedNames>'
  const [{ shown }] = (await show({ sheets, workbook: names }, [])) as [{ shown: string[] }]
  expect(shown).toEqual(formulas.map(([, result]) => String(result)))
})

test('inputs lie over the workbook until they are gone', async () => {
  // Number format 10 is a percentage with two decimals, so B1 shows 50.00%. C1 joins the bare
  // value 0.5 to its text, not what B1 shows.
  const workbook = {
    sheets: {
      A: `<row r="1"><c r="A1"><v>2</v></c><c r="B1" s="1"><f>A1/4</f><v>0.5</v></c>${cell('C1', 'B1&amp;"x"', '0.5x')}</row>`,
    },
    styles: '<cellXfs><xf/><xf numFmtId="10"/></cellXfs>',
  }
  // Dates and times are typed into cells without a format and bring one along, so that 1/2/2024
  // shows as a date. The same day from `DATE` further down shows as the bare number 45293.
  const typed = [input('A1', '3'), input('D1', '1/2/2024'), input('E1', '1:30 pm'), input('F1', '2024-12-31')]
  const more = [...typed, input('G1', '=A1+1'), input('H1', '=DATE(2024,1,2)')]
  // The fourth list no longer has A1, so A1 is 2 again and the formula typed into B1 gives 2 *
  // 0.03 = 0.06, shown in the percentage format that the cell has in the file. The last, empty
  // list must bring back the first answer.
  expect(await show(workbook, [], typed, more, [input('B1', '=A1*(1+2)%')], [])).toEqual([
    { shown: ['2', '50.00%', '0.5x'] },
    { shown: ['3', '75.00%', '0.75x', '1/2/2024', '1:30 PM', '12/31/2024'] },
    { shown: ['3', '75.00%', '0.75x', '1/2/2024', '1:30 PM', '12/31/2024', '4', '45293'] },
    { shown: ['2', '6.00%', '0.06x'] },
    { shown: ['2', '50.00%', '0.5x'] },
  ])
})

test('what nobody knows here keeps its result, and others are calculated from that', async () => {
  // B1 and D1 name what cannot be calculated and keep 40 and 5. The others are worked out from
  // these whatever the file says: E1 is 1 + 40 = 41 although 6 is stored, and F1 is 2 although 99
  // is stored.
  const sheet = `<row r="1"><c r="A1"><v>1</v></c>${cell('B1', 'NOSUCH(A1)', 40)}${cell('C1', 'B1+A1', 41)}${cell('D1', "'[other.xlsx]S'!A1", 5)}${cell('E1', 'SUM(A1:(B1))', 6)}${cell('F1', 'A1+1', 99)}</row>`
  expect(await show({ sheets: { A: sheet } }, [], [input('A1', '2')])).toEqual([
    { shown: ['1', '40', '41', '5', '41', '2'], cached: true },
    { shown: ['2', '40', '42', '5', '42', '3'], cached: true },
  ])
})

test('texts that were stored with the blanks of their format, and all that uses them, are calculated again', async () => {
  // B1 is stored as `open` with blanks around it, and C1 has a 0 that came from comparing such a
  // text. Calculated again, B1 has no blanks, so C1 must turn to 1. Correcting B1 alone would
  // leave C1 wrong.
  const sheet = `<row r="1"><c r="A1"><v>2</v></c>${cell('B1', 'IF(A1=1,&quot;paid&quot;,&quot;open&quot;)', ' open ')}${cell('C1', 'IF(B1=&quot;open&quot;,1,0)', 0)}${cell('D1', '1/(A1-2)', ' #DIV/0! ')}</row>`
  const [opened, changed] = await show({ sheets: { A: sheet } }, [], [input('A1', '1')])
  expect([opened, changed]).toEqual([{ shown: ['2', 'open', '1', '#DIV/0!'] }, { shown: ['1', 'paid', '0', '-1'] }])
})

test('what other programs tell of themselves stays', async () => {
  // The column width that A1 asks for is kept as stored, and B1 adds 1 to it. The row of A5 can be
  // worked out, so C1 becomes 5 although 4 is stored.
  const sheet = `<row r="1">${cell('A1', 'CELL(&quot;width&quot;,A1)', 11)}${cell('B1', 'A1+1', 12)}${cell('C1', 'CELL(&quot;row&quot;,A5)', 4)}</row>`
  // The second round asks for a full calculation on opening. Even then the 11 has to stay.
  for (const workbook of ['', '<calcPr fullCalcOnLoad="1"/>'])
    expect(await show({ sheets: { A: sheet }, workbook }, [])).toEqual([{ shown: ['11', '12', '5'], cached: true }])
})

test('what uses a kept result, however far away, says that it may be old', async () => {
  // B1 keeps its 40, C1 sums over it and E1 uses C1 through a text. D1 reads A1 alone and so
  // depends on nothing that was kept.
  const sheet = `<row r="1"><c r="A1"><v>1</v></c>${cell('B1', 'NOSUCH(A1)', 40)}${cell('C1', 'SUM(B1:B9)+A1', 41)}${cell('D1', 'A1*2', 2)}${cell('E1', 'TEXT(C1+1,&quot;0&quot;)*1', 42)}</row>`
  await withXlsxFile({ sheets: { A: sheet } }, async path => {
    const calculation = await Calculation.open({ path, locale: 'en' })
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 9 }
    const unsure = async (...edits: SidecarRecalcEdit[]): Promise<string> => {
      const { cells } = await calculation.recalculate({ edits, reads: [{ sheet: 'A', range }] })
      // Gives the letters of the unsure columns in one string, so `CE` means that C1 and E1 are
      // marked. B1 is not among them: it is the kept result itself, not something made from one.
      return cells.flatMap(({ column, isUnsure }) => (isUnsure ? 'ABCDEFGHIJ'[column]! : [])).join('')
    }
    expect(await unsure()).toBe('CE')
    // The 5 typed over C1 cuts the path from B1, so E1 and F1 are sure as well. Once that input is
    // gone, C1, E1 and F1 are marked again, while G1, which reads D1, stays clear.
    expect(await unsure(input('F1', '=E1'), input('G1', '=D1'), input('C1', '5'))).toBe('')
    expect(await unsure(input('F1', '=E1'), input('G1', '=D1'))).toBe('CEF')
  })
})

test('zeros that a program stored for want of results are not believed', async () => {
  // Twelve formulas in A2 to A13 have 0 stored, though with 5 in B1 they come to 5, 6, 7 and so
  // on. A1 must therefore show 5 + 6 = 11 and not its own stored 0.
  const zeros = Array.from({ length: 12 }, (_, at) => cell(`A${at + 2}`, `B1+${at}`, 0)).map(
    (text, at) => `<row r="${at + 2}">${text}</row>`,
  )
  const sheet = `<row r="1">${cell('A1', 'SUM(A2:A3)', 0)}<c r="B1"><v>5</v></c></row>${zeros.join('')}`
  expect(await show({ sheets: { A: sheet } }, [])).toEqual([{ shown: ['11', '5'] }])
})

test('numbers without measure in a damaged file keep nobody waiting', async () => {
  // The array claims the whole sheet, more than 17 thousand million cells. Filling them one by one
  // would not end in useful time, and the expected answer has a result in A1 alone.
  const filled = '<row r="1"><c r="A1"><f t="array" ref="A1:XFD1048576">1+1</f><v>2</v></c></row>'
  expect(await show({ sheets: { A: filled } }, [])).toEqual([{ shown: ['2'] }])
  // A1 adds 1 to itself in every round, and the file asks for more than four thousand million
  // rounds. The result shows that tens of thousands were done, and that the test ends at all shows
  // that there is a limit.
  const rounds = '<calcPr iterate="1" iterateCount="4294967295"/>'
  const [{ shown }] = (await show({ sheets: { A: `<row r="1">${cell('A1', 'A1+1', 2)}</row>` }, workbook: rounds }, [])) as [
    { shown: string[] },
  ]
  expect(Number(shown[0])).toBeGreaterThan(32_767)
})

test('a formula that takes one cell of a range does so again when an input is taken back', async () => {
  // B1 multiplies a range of two cells but stands for one result: it takes the cell in its own
  // row, 3 * 2 = 6. If taking back the input made it a formula that spills, it would need B2,
  // which holds a 1. With 5 in A1 it must give 10.
  const sheet = `<row r="1"><c r="A1"><v>3</v></c>${cell('B1', 'A1:A2*2', 6)}</row><row r="2"><c r="A2"><v>4</v></c><c r="B2"><v>1</v></c></row>`
  expect(await show({ sheets: { A: sheet } }, [], [input('B1', '1')], [input('A1', '5')])).toEqual([
    { shown: ['3', '6'] },
    { shown: ['3', '1'] },
    { shown: ['5', '10'] },
  ])
})

test('arrays, old and new, and formulas of a workbook that counts from 1904', async () => {
  const values = '<row r="2"><c r="A2"><v>1</v></c><c r="B2"><v>2</v></c><c r="C2"><v>3</v></c></row>'
  // An array of fixed size: A1 has the formula, and B1 and C1 are stored as plain values inside
  // its area. With 5 in B2 the middle result must become 10, so those stored values may not be
  // taken for contents of their own.
  const array = '<c r="A1"><f t="array" ref="A1:C1">A2:C2*2</f><v>2</v></c><c r="B1"><v>4</v></c><c r="C1"><v>6</v></c>'
  expect(await show({ sheets: { A: `<row r="1">${array}</row>${values}` } }, [], [input('B2', '5')], [input('B1', 'x')])).toEqual([
    { shown: ['2', '4', '6'] },
    { shown: ['2', '10', '6'] },
    // An input into the middle of an array: the rest keeps its results.
    { shown: ['2', 'x', '6'] },
  ])
  // This one is marked as dynamic through `cm` and the metadata below, and its size follows its
  // result. At first two of the three values are above 1; with 9 in A2 all three are, and the
  // result grows from A1:B1 to A1:C1.
  const spill = '<c r="A1" cm="1"><f t="array" ref="A1:B1">_xlfn._xlws.FILTER(A2:C2,A2:C2&gt;1)</f><v>2</v></c><c r="B1"><v>3</v></c>'
  const metadata =
    '<metadata><metadataTypes><metadataType name="XLDAPR"/></metadataTypes><cellMetadata><bk><rc t="1" v="0"/></bk></cellMetadata></metadata>'
  const related = [['m', 'sheetMetadata', 'metadata.xml']] as const
  const parts = { 'xl/metadata.xml': metadata }
  expect(await show({ sheets: { A: `<row r="1">${spill}</row>${values}` }, related, parts }, [], [input('A2', '9')])).toEqual([
    { shown: ['2', '3'] },
    { shown: ['9', '2', '3'] },
  ])
  // Day 0 falls in 1904 with this date system, so `YEAR` of 0 must be 1904.
  const years = `<row r="1"><c r="A1"><v>0</v></c>${cell('B1', 'YEAR(A1)', 1904)}${cell('C1', 'A1+1', 1)}</row>`
  expect(await show({ sheets: { A: years }, workbook: '<workbookPr date1904="1"/>' }, [])).toEqual([{ shown: ['0', '1904', '1'] }])
})

test('columns of a large workbook that no formula reads are there as soon as one does', async () => {
  // Fills J5 to J51004 with ones, which makes the sheet large without changing the first row. The
  // single 51056 below is made of them: 50 + 6 from column C and 51,000 counted in J.
  const filling = Array.from({ length: 51_000 }, (_, at) => `<row r="${at + 5}"><c r="J${at + 5}"><v>1</v></c></row>`).join('')
  const value = (address: string, number: number) => `<c r="${address}"><v>${number}</v></c>`
  const first = `<row r="1">${value('A1', 2)}${cell('B1', 'A1*2', 4)}${value('C1', 5)}${value('D1', 7)}${value('F1', 9)}</row>`
  const sheet = `${first}<row r="2">${value('C2', 6)}${value('D2', 8)}${value('F2', 1)}</row>${filling}`
  // C1 is typed over before the formula is asked for, in a column that no formula of the file
  // reads. The 50 has to survive when that column is needed later: `SUM(C1:D1)` must be 57 and not
  // 12.
  const typed = (formula: string) => [input('C1', '50'), input('H1', `=${formula}`)]
  const names = '<definedNames><definedName name="Rate">A!$F$1</definedName></definedNames>'
  // The ways to reach a column differ on purpose of the data: by a name, a range, a whole column,
  // and `OFFSET`, whose target F2 is known only once it is calculated. The last formula wants
  // E1:F2, meets the 9 in F1, and so gives an error instead of covering it.
  const shown = await show(
    { sheets: { A: sheet }, workbook: names },
    [],
    typed('Rate+1'),
    typed('SUM(C1:D1)'),
    typed('SUM(C:C)+COUNT(J:J)'),
    typed('OFFSET(A1,1,5)'),
    [input('E1', '=A1:A2*1')],
    [input('E1', '=C1:D2*1')],
    [],
  )
  expect(shown.map(({ shown: cells }) => cells.join())).toEqual([
    '2,4,5,7,9',
    '2,4,50,7,9,10',
    '2,4,50,7,9,57',
    '2,4,50,7,9,51056',
    '2,4,50,7,9,1',
    '2,4,5,7,2,9',
    '2,4,5,7,#SPILL!,9',
    '2,4,5,7,9',
  ])
})

test('functions of all kinds come to the results of other programs', async () => {
  const numbers = [
    [3, 30, 1, 46_000],
    [1.5, 10, 0, 46_040],
    [4.5, 20, 1, 46_080],
  ]
  const rows = numbers.map(
    (values, at) =>
      `<row r="${at + 2}">${values.map((value, column) => `<c r="${'ABCD'[column]}${at + 2}"><v>${value}</v></c>`).join('')}</row>`,
  )
  // Data stands in A2 to D4, and each formula is typed into A1. Relative addresses start there:
  // `R[2]C2` is B3. Where a function meets a list it must answer for each element:
  // `1/COUNTIF(C2:C4,C2:C4)` gives 1/2, 1 and 1/2, which sum to 2, the count of different values.
  const formulas = [
    ['TEXT(TIME(0,13,0),"hh:mm")', '00:13'],
    ['MINUTE(TIME(0,13,0))', '13'],
    ['TEXT(12,"£0")&TEXT(46000,"[$-816]yyyy")', '£122025'],
    ['BINOM.INV(0,0.9,0.9)', '0'],
    ['ROUND(YEARFRAC(37622,36893,1),3)', '1.997'],
    ['AGGREGATE(9,6,B2:B4)+AGGREGATE(14,6,B2:B4/(C2:C4=1),2)', '80'],
    ['AGGREGATE(3,6,A2:B5)+AGGREGATE(9,6,A2:A4,B2)', '45'],
    ['INDIRECT("R2C1",FALSE)+INDIRECT("R[2]C2",0)+INDIRECT("B3",TRUE)', '23'],
    ['SUM(A!A2:B4 A!B3:C9)', '30'],
    ['TEXT("15","0.00")&TEXT(5,A9)&TEXT("007","@")', '15.00007'],
    ['DATEDIF(A9,B9,"M")', '0'],
    ['SUMIF(A3,1.5,B3)', '10'],
    ['SUM(A2:INDEX(A2:A4,2))', '4.5'],
    ['SUM(XLOOKUP(1.5,A2:A4,B2:D4))', '46050'],
    ['XLOOKUP(9,A2:A4,B2:C4,"none")', 'none'],
    // One result for each cell, where functions take single values.
    ['SUMPRODUCT(1/COUNTIF(C2:C4,C2:C4))', '2'],
    ['SUM(COUNTIF(C2:C4,{1,0}))', '3'],
    ['SUMPRODUCT((TEXT(D2:D4,"yyyy")="2025")*B2:B4)', '30'],
    ['SUMPRODUCT(ISNUMBER(SEARCH("0",B2:B4))*ROUND(A2:A4,0))', '10'],
    ['SUMPRODUCT(SMALL(B2:B4,ROW(1:2)))', '30'],
    ['SUM(MOD(B2:B4,A2:A4))', '3'],
  ]
  // Each formula has a list of its own, so the one before is taken back first and a result that
  // spilled cannot disturb the next.
  const shown = await show({ sheets: { A: rows.join('') } }, ...formulas.map(([formula]) => [input('A1', `=${formula}`)]))
  // Formula and result are compared as pairs, so a failure names the formula it belongs to.
  expect(shown.map((answer, at) => [formulas[at]![0], answer.shown[0]])).toEqual(formulas)
})

test('a table of fees is looked up and summed as lawyers do it', async () => {
  const fees = [
    ['Silva', 450, 'paid', 0.3],
    ['Costa', 275.63, 'open', 0.1],
    ['Álvares', 900, '', 0.2],
    ['Silva', 540, 'open', ''],
    ['', '', '', ''],
    ['Ng', 99.99, 'paid', ''],
  ]
  // An empty string leaves the cell out of the file altogether. Several formulas hang on this:
  // `<>paid` also counts missing cells, so it sums 275.63 + 900 + 540 = 1715.63.
  const written = (value: string | number, address: string): string =>
    value === '' ? '' : `<c r="${address}"${typeof value === 'string' ? ' t="str"' : ''}><v>${value}</v></c>`
  const rows = fees.map(
    (row, at) => `<row r="${at + 2}">${row.map((value, column) => written(value, `${'ABCD'[column]}${at + 2}`)).join('')}</row>`,
  )
  // Two cases guard against binary remainders: 0.3 - 0.1 - 0.2 leaves about -2.8E-17 and must show
  // 0, and 0.3 * 3 must read 0.9 within a text. Whole columns count their empty rows too: all but
  // five of the 1,048,576 cells in B are below 1, which gives 1,048,571.
  const formulas = [
    ['SUMIFS(B2:B7,C2:C7,"<>paid")', '1715.63'],
    ['SUMIFS(B2:B7,C2:C7,"<>"&C2,A2:A7,"<>Silva")', '1175.63'],
    ['COUNTIF(C2:C7,"<>open")', '4'],
    ['AVERAGEIF(C2:C7,"<>open",B2:B7)', '483.33'],
    ['COUNTIF(C2:C7,"<>o*")', '4'],
    ['COUNTIF(B2:B7,"<>open")', '6'],
    ['COUNTIF(C2:C7,">=open")', '4'],
    ['COUNTIF(B2:B7,"<>"&B2)', '5'],
    ['SUMIF(A2:A7,"Silva",B2)', '990'],
    ['LOOKUP(2,1/(A2:A7="Silva"),B2:B7)', '540'],
    ['TEXTJOIN(", ",TRUE,SORT(UNIQUE(A2:A7)))', 'Álvares, Costa, Ng, Silva'],
    ['LET(names,FILTER(A2:A7,C2:C7="open"),TEXTJOIN("; ",TRUE,names)&ROWS(names))', 'Costa; Silva2'],
    ['AVERAGE(IF(C2:C7="open",B2:B7))', '407.815'],
    ['COUNT(FILTER(B2:B7,C2:C7="open"))', '2'],
    ['VLOOKUP("open",CHOOSE({1,2},C2:C7,A2:A7),2,0)', 'Costa'],
    ['IFERROR(VLOOKUP(D6,A2:B7,2,FALSE),"none")&IFNA(MATCH(D6,A2:A9,0),0)', 'none0'],
    // Whole columns, of which most rows are empty.
    ['AVERAGE(IF(C:C="open",B:B))', '407.815'],
    ['SUM(FILTER(B:B,(C:C="open")*(B:B>300)))', '540'],
    ['COUNTA(FILTER(C:C,ISNUMBER(SEARCH("pe",C:C))))', '2'],
    ['TEXTJOIN(",",TRUE,SORT(B:B,1,-1))', '900,540,450,275.63,99.99'],
    ['XLOOKUP(1,(C:C="open")*(B:B<500),B:B)', '275.63'],
    ['ROWS(FILTER(B:B,B:B<1))', '1048571'],
    ['D2-D3-D4', '0'],
    ['"Share "&D2*3', 'Share 0.9'],
    ['YEAR(B6)&"-"&MONTH(B6)&"-"&DAY(B6)', '1900-1-0'],
    ['LEFT("contract","3")', 'con'],
    ['SUMPRODUCT((WEEKDAY(ROW(INDIRECT(45000&":"&45006)),2)<6)*1)', '5'],
    ['DATEDIF(DATE(2018,12,31),DATE(2019,5,9),"md")&" "&DATEDIF(DATE(2020,2,29),DATE(2025,7,1),"yd")', '8 122'],
    ['SUM(NETWORKDAYS({45000,45001},45006))', '9'],
    ['INDIRECT(ADDRESS(2,1,,,"A"))', 'Silva'],
    // Half typed.
    ['SUBSTITUTE("a","b")', '#VALUE!'],
    ['AGGREGATE(9,5,B2:B7)', '2265.62'],
  ]
  const shown = await show({ sheets: { A: rows.join('') } }, ...formulas.map(([formula]) => [input('A1', `=${formula}`)]))
  expect(shown.map((answer, at) => [formulas[at]![0], answer.shown[0]])).toEqual(formulas)
  // In older formulas a range stands for one of its cells, but not an array that is written out.
  const older = [
    ['ISBLANK(D1:D4)', 'TRUE'],
    ['SUM(COUNTIF(A2:A7,{"Silva","Ng"}))', '3'],
    ['SORT(A2:A7)', 'Álvares'],
  ] as const
  // These formulas are stored in the file without an array mark, unlike those typed above, which
  // may spill. `ISBLANK(D1:D4)` in row 1 therefore looks at the empty D1, and `SORT` leaves one
  // name in C1.
  const first = older.map(([formula], at) => cell(`${'ABC'[at]}1`, formula.replaceAll('"', '&quot;'))).join('')
  const [plain] = await show({ sheets: { A: `<row r="1">${first}</row>${rows.join('')}` } }, [])
  expect(plain!.shown).toEqual(older.map(([, result]) => result))
})

test('texts show values as cells do, in the language of who stored them, and follow what they are made of', async () => {
  const sheet = (month: string, year: string) =>
    `<row r="1"><c r="A1"><v>45000.5</v></c>${cell('B1', `TEXT(A1,"d mmmm")`, `15 ${month}`)}${cell('C1', 'TEXT(VALUE(TEXT(A1,A2))+1,"0,0")')}` +
    `${cell('D1', 'TEXT(TODAY(),"yyyy")', year)}</row><row r="2"><c r="A2" t="str"><v>0</v></c></row>`
  const year = String(new Date().getFullYear())
  // The first word is the language of the user, the month that of the stored text. In the third
  // case they differ, so the file must be read as English for a Portuguese user: the comma in
  // `0,0` then groups thousands instead of starting decimals.
  for (const [locale, march, april, number] of [
    ['en', 'March', 'April', '45,019'],
    ['pt', 'março', 'abril', '45019,0'],
    ['pt', 'March', 'April', '45,019'],
  ] as const) {
    // The year 1999 is stored for a formula with `TODAY`. It must give way to the present year,
    // and it may not count as a sign of another language.
    const [before, after] = await showIn(locale, { sheets: { A: sheet(march, '1999') } }, [], [input('A1', '45017.5')])
    expect(before).toEqual({ shown: ['45000.5', `15 ${march}`, expect.anything(), year] })
    expect(after).toEqual({ shown: ['45017.5', `1 ${april}`, number, year] })
  }
  // The formats come from several languages while the user has English. `#.##0,00` is read with
  // its own separators, and `TT.MM.JJJJ` with the letters for day and year that it uses.
  const typed = [
    'TEXT(2.5,"0")',
    'TEXT(1234.5,"#.##0,00 €")',
    'TEXT(45000,"TT.MM.JJJJ")',
    'TEXT(45000,"[$-816]mmmm")',
    'TEXT("x","0")',
    'TEXT(1/0,"0")',
  ]
  const [shown] = await show(
    { sheets: { A: '' } },
    typed.map((formula, at) => input(`${'ABCDEF'[at]}1`, `=${formula}`)),
  )
  expect(shown!.shown).toEqual(['3', '1.234,50 €', '15.03.2023', 'março', 'x', '#DIV/0!'])
})

test('a text that no cell can hold is an error, as in other programs', async () => {
  // 32,767 characters are the most a cell can hold. B1 has just as many and is fine, while one
  // more letter in C1 makes the error.
  const formulas = cell('A1', 'LEN(B1)') + cell('B1', 'REPT("a",32767)') + cell('C1', 'B1&amp;"a"')
  const [{ shown } = { shown: [] }] = await show({ sheets: { A: `<row r="1">${formulas}</row>` } }, [])
  expect(shown.map(text => text.slice(0, 8))).toEqual(['32767', 'aaaaaaaa', '#VALUE!'])
})

test('a cell that shows a formula shows it as it was written', async () => {
  // The formula has a comma between arguments and a point in 1.5. A Portuguese user must see both
  // unchanged, although numbers that formulas turn into texts follow his own writing.
  const sheet = `<row r="1">${cell('A1', 'FORMULATEXT(B1)', '=LEFT("ab"&amp;C1*1.5,3)')}${cell('B1', 'LEFT("ab"&amp;C1*1.5,3)', 'ab3')}<c r="C1"><v>2</v></c></row>`
  const answers = await showIn('pt', { sheets: { A: sheet } }, [], [input('B1', '=ROUND(C1,1)&"x"')])
  expect(answers.map(({ shown }) => shown[0])).toEqual(['=LEFT("ab"&C1*1.5,3)', '=ROUND(C1,1)&"x"'])
})

test('a total of totals counts nothing twice, or says that it cannot', async () => {
  // The third entry is a total itself, 2 + 3 = 5, and it leaves its value open because the
  // template below closes it.
  const rows = ['2', '3', '<f>SUBTOTAL(9,A2:A3)</f><v>5', '4'].map((value, at) => {
    const content = value.startsWith('<') ? value : `<v>${value}`
    return `<row r="${at + 2}"><c r="A${at + 2}">${content}</v></c></row>`
  })
  const sheets = { A: `${rows.join('')}<row r="9"><c r="A9" t="e"><v>#N/A</v></c></row>` }
  // The second argument decides what is left out. With 0 or 2 the nested total does not count, 2 +
  // 3 + 4 = 9; with 4 or 6 it does, which makes 14. The two that reach A9 must also pass over the
  // error there.
  const formulas = ['AGGREGATE(9,0,A2:A5)', 'AGGREGATE(9,2,A2:A5)', 'AGGREGATE(9,4,A2:A5)', 'AGGREGATE(9,2,A2:A9)', 'AGGREGATE(9,6,A2:A9)']
  const shown = await show({ sheets }, ...formulas.map(formula => [input('A1', `=${formula}`)]))
  expect(shown.map(answer => answer.shown[0])).toEqual(['9', '9', '14', '9', '14'])
})

test('totals leave out the rows that a filter hides, and count those that somebody hid', async () => {
  const rows = [2, 3, 4].map(at => `<row r="${at}"${at === 3 ? ' hidden="1"' : ''}><c r="A${at}"><v>${at}</v></c></row>`).join('')
  const sheet = (total: number, filter: string): string =>
    `<sheetData><row r="1">${cell('A1', 'SUBTOTAL(9,A2:A4)', total)}</row>${rows}</sheetData>${filter}`
  // The condition inside the filter makes the difference. With it, hidden row 3 counts as filtered
  // out, and the total is 10 + 4 = 14. A filter without a condition hides nothing, so the row was
  // hidden by hand and counts: 10 + 3 + 4 = 17.
  const filter = '<autoFilter ref="A1:A4"><filterColumn colId="0"><filters><filter val="2"/></filters></filterColumn></autoFilter>'
  const [filtered] = await show({ sheets: { A: sheet(6, filter) } }, [input('A2', '10')])
  const [hidden] = await show({ sheets: { A: sheet(9, '<autoFilter ref="A1:A4"/>') } }, [input('A2', '10')])
  expect([filtered?.shown, hidden?.shown]).toEqual([['14'], ['17']])
})

test('texts within formulas mean what the user writes, and numbers become texts as he writes them', async () => {
  // Column A has dates as day numbers, from 45,660 for 3 January 2025 to 46,000 for 9 December.
  // Column D has numbers, dates and a condition as texts in Portuguese writing, which formulas
  // have to read.
  const invoices = [
    [45_719, 1000.5, 'paid', '1.234,56'],
    [45_660, 1000, 'open', '1.234'],
    [45_731, 2000.25, 'paid', '05/03/2025'],
    [46_000, 12.5, 'Silva, Lda', '>1000,4'],
    [45_717, 1, 'Mar 2025', 'Mar 2025'],
  ]
  const rows = invoices.map((row, at) => {
    const cells = row.map((value, column) => {
      const address = `${'ABCD'[column]}${at + 2}`
      return `<c r="${address}"${typeof value === 'string' ? ' t="str"' : ''}><v>${String(value).replace('>', '&gt;')}</v></c>`
    })
    return `<row r="${at + 2}">${cells.join('')}</row>`
  })
  // The shown result of a number has a point even here, as in 2000.25, but a number that a formula
  // turns into text gets a comma: `"Total "&B2` gives 1000,5. A condition with a point, `>1000.4`,
  // is no number in this writing and finds nothing.
  const portuguese = [
    ['SUMIFS(B2:B5,C2:C5,"paid",A2:A5,">=04/03/2025")', '2000.25'],
    ['SUMIFS(B2:B5,C2:C5,"paid",B2:B5,">1000,5")', '2000.25'],
    ['COUNTIF(B2:B5,"1000,5")', '1'],
    ['COUNTIF(D2:D5,"1.234,56")', '1'],
    ['COUNTIF(A2:A5,"15/03/2025")', '1'],
    ['COUNTIF(B2:B5,D5)', '2'],
    ['COUNTIF(B2:B5,">="&B2)', '2'],
    ['COUNTIF(B2:B5,">1000.4")', '0'],
    ['SUM(COUNTIF(B2:B5,{">1000,4","<20,5"}))', '3'],
    ['COUNTIF(C2:C5,C5)', '1'],
    ['COUNTIF(A2:C6,"mar/25")+COUNTIF(C2:C6,"Mar 2025")', '2'],
    ['COUNTIF(C2:C6,"<>Mar 2025")', '4'],
    ['MAXIFS(B2:B5,A2:A5,"<01/03/2025")', '1000'],
    ['DATEVALUE("05/03/2025")+DATEVALUE(D4)', '91442'],
    ['"05/03/2025"+0', '45721'],
    ['VALUE("1.234,56")+VALUE(D2)+"1,5"*2', '2472.12'],
    ['SUM(VALUE(D2:D3))', '2468.56'],
    ['MONTH(D4)', '3'],
    ['DATEDIF(D4,A5,"m")&" "&DATEDIF(D4,A5,"md")&" "&DATEDIF(D4,DATE(2025,12,9),"ym")', '9 4 9'],
    ['ROUND(YEARFRAC(D4,A5),4)', '0.7611'],
    ['D3*2+A!D3-B3', '2702'],
    ['"Total "&B2&"/"&0.5&": "&SUM(B2:B4)', 'Total 1000,5/0,5: 4000,75'],
    ['LEFT(B2,FIND(",",B2)-1)&CONCAT(B5,1)&FIXED(1234.5,1)', '100012,511.234,5'],
    ['TEXTJOIN("; ",TRUE,"a","",B5,B2:B3)', 'a; 12,5; 1000,5; 1000'],
    ['SUM({1.5,2;3,4})*.5', '5.25'],
    ['TEXT(B4,"#,##0.00")&" "&TEXT(B4,"#.##0,00")', '2.000,25 2.000,25'],
    ['DOLLAR(-1234.5)&"/"&DOLLAR(B4,0)', '-1.234,50 €/2.000 €'],
  ] as const
  // Here days come first as in Portuguese, but the point starts the decimals and the comma groups
  // thousands. From 4 March on, rows 4 and 5 match: 2000.25 + 12.5 = 2012.75.
  const british = [
    ['SUMIFS(B2:B5,A2:A5,">=04/03/2025")', '2012.75'],
    ['DATEVALUE("05/03/2025")+MONTH(D4)', '45724'],
    ['COUNTIF(B2:B5,">1,000")&" of "&1.5', '2 of 1.5'],
    ['COUNTIF(B2:B5,">£1,000")', '2'],
    ['TEXTJOIN("; ",TRUE,"a","",J9,B2:B3,"b")', 'a; 1000.5; 1000; b'],
    ['LEN(99.99*1.5)&LEFT((99.99*1.5),9)&0.5', '7149.9850.5'],
    ['COUNTIF(B2:B5,">="&"1,000")', '3'],
  ] as const
  for (const [locale, formulas] of [
    ['pt', portuguese],
    ['en-GB', british],
  ] as const) {
    const typed = formulas.map(([formula]) => [input('A1', `=${formula}`)])
    const shown = await showIn(locale, { sheets: { A: rows.join('') } }, ...typed)
    expect(shown.map((answer, at) => [formulas[at]![0], answer.shown[0]])).toEqual(formulas)
  }
})

test('a file from another country means what its author wrote', async () => {
  // Read with the month first, the condition means 3 January 2025, and both dates match, as the
  // stored 2 says. Read with the day first it means 1 March, and 45701, a day in February, would
  // drop out. So the stored results decide for English, and later inputs are calculated in the
  // same way.
  const sheet = `<row r="1">${cell('A1', 'COUNTIF(A2:A3,"&gt;=01/03/2025")', 2)}${cell('B1', '"Sum "&amp;A2/2', 'Sum 22850.5')}</row><row r="2"><c r="A2"><v>45701</v></c></row><row r="3"><c r="A3"><v>45900</v></c></row>`
  expect(await showIn('pt', { sheets: { A: sheet } }, [], [input('A2', '3')])).toEqual([
    { shown: ['2', 'Sum 22850.5'] },
    { shown: ['1', 'Sum 1.5'] },
  ])
})

test('look-ups and conditions in long lists follow what is typed, cleared, calculated and spilled there', async () => {
  const formulas = ['VLOOKUP("k7",L!A:C,3,0)', 'SUMIFS(L!B:B,L!A:A,"k7",L!C:C,"<>x")', 'COUNTIF(L!A:A,"<>k7")', 'LOOKUP(9E+9,L!B:B)']
  const list = Array.from({ length: 200 }, (_, at) => {
    // Row 151 builds its key from A!A2. While that cell is empty the key is a bare K; with 7 there
    // it becomes a second K7, so that the list changes through a formula and not by typing.
    const key = at === 150 ? '<f>"K"&amp;A!A2</f><v>K</v>' : `<v>K${at}</v>`
    return `<row r="${at + 1}"><c r="A${at + 1}" t="str">${key}</c><c r="B${at + 1}"><v>${at}</v></c><c r="C${at + 1}" t="str"><v>c${at}</v></c></row>`
  })
  const sheets = {
    A: `<row r="1">${formulas.map((formula, at) => cell(`${'ABCD'[at]}1`, formula.replaceAll('<', '&lt;'))).join('')}</row>`,
    L: list.join(''),
  }
  const inList = (address: string, text: string): SidecarRecalcEdit => ({ ...input(address, text), sheet: 'L' })
  // Traced for the second step: rows 8 and 151 both match, so the look-up still finds c7 first,
  // the sum is 7 + 150 = 157, and the count of others falls by one. In the fifth step the formula
  // in A300 spills K7 into A301 and A302; B301 adds 1000, and B302 is empty, so the sum is 1007.
  const steps: [SidecarRecalcEdit[], string[]][] = [
    [[], ['c7', '7', '1048575', '199']],
    [[input('A2', '7')], ['c7', '157', '1048574', '199']],
    [[inList('A8', '')], ['#N/A', '0', '1048576', '199']],
    [
      [inList('A8', 'other'), input('A2', '7')],
      ['c150', '150', '1048575', '199'],
    ],
    [
      [inList('A300', '=IF(SEQUENCE(3)>1,"K7","")'), inList('B301', '1000')],
      ['c7', '1007', '1048573', '1000'],
    ],
    [[], ['c7', '7', '1048575', '199']],
  ]
  const answers = await show({ sheets }, ...steps.map(([edits]) => edits))
  expect(answers.map(({ shown }) => shown)).toEqual(steps.map(([, shown]) => shown))
})

test('results that are made of each other in long chains are all there, and none is given where one needs itself', async () => {
  const LAST = 60
  // Each text adds 1 to the one above, so A61 is 61 when A1 is 1, and reading it first leads
  // through all sixty.
  const numbers = Array.from({ length: LAST }, (_, at) => `<row r="${at + 2}">${cell(`A${at + 2}`, `TEXT(A${at + 1}+1,"000")`)}</row>`)
  // Each row continues the one whose name it has.
  const steps = Array.from({ length: 200 }, (_, at) => {
    // Row n looks up n - 1 in a range that also contains row n itself. The cell depends on the row
    // it finds and not on the whole range, otherwise every row would need itself. From A1 on 199
    // ones are added, so C200 gives 200, or 699 for 500.
    const row = at + 1
    return `<row r="${row}"><c r="A${row}"><v>${row}</v></c>${cell(`B${row}`, at === 0 ? 'A!A1' : `VLOOKUP(${at},L!A$1:C$200,3,0)+1`)}${cell(`C${row}`, `B${row}`)}</row>`
  })
  const first = `<row r="1"><c r="A1"><v>1</v></c>${cell('B1', `A${LAST + 1}`)}${cell('C1', 'L!C200')}${cell('D1', 'COUNTIF(L!D1:D200,5)')}${cell('E1', 'L!D9')}</row>`
  const sheets = { A: first + numbers.join(''), L: steps.join('') }
  // D1 counts in a range that now includes L!D9, and L!D9 needs D1. The cell in the loop becomes
  // an error, which E1 passes on, while the count finds no 5 and shows 0.
  const loop: SidecarRecalcEdit = { ...input('D9', '=A!D1+5'), sheet: 'L' }
  const answers = await show({ sheets }, [], [input('A1', '500')], [loop])
  expect(answers.map(({ shown }) => shown)).toEqual([
    ['1', '061', '200', '0', '0'],
    ['500', '560', '699', '0', '0'],
    ['1', '061', '200', '0', '#CIRC!'],
  ])
})

// Whoever waited for them to come to rest would have to give up without a result.
test('texts and look-ups of what is another each time are there at once', async () => {
  const list = Array.from(
    { length: 200 },
    (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c><c r="B${at + 1}"><v>7</v></c></row>`,
  )
  // The random key changes with each calculation, but every row of the list has a 7 beside it, so
  // the answer can be checked. A1 is below 1 and may still round up, hence the patterns that allow
  // a leading 0 or 1.
  const formulas = [
    'RAND()',
    'TEXT(A1,"0.0000000 [$€-816]")',
    'VLOOKUP(INT(A1*200),L!A1:B200,2,0)',
    'TEXT(RAND(),"0")',
    'TEXT(NOW(),"yyyy")',
  ]
  const typed = formulas.map((formula, at) => input(`${'ABCDE'[at]}1`, `=${formula}`))
  // The second list adds an input that none of the formulas reads, which makes a further
  // calculation with the random cells still in place.
  for (const { shown } of await show({ sheets: { A: '', L: list.join('') } }, typed, [...typed, input('A2', '1')])) {
    const [, amount, found, digit, year] = shown
    expect(amount).toMatch(/^[01]\.\d{7} €$/)
    expect(digit).toMatch(/^[01]$/)
    expect([found, year]).toEqual(['7', String(new Date().getFullYear())])
  }
})

test('a what-if table has the result of its formula for each input', async () => {
  const value = (address: string, number: number) => `<c r="${address}"><v>${number}</v></c>`
  // The row heading goes into A1 and the column heading into B1, and the formula in A3 is worked
  // out for each pair. C5 has 20 and 4, so 20 * 4 + 1 = 81. The zeros stored in the table are old
  // results and must go.
  const table = '<c r="B4"><f t="dataTable" ref="B4:C5" dt2D="1" dtr="1" r1="A1" r2="B1"/><v>0</v></c><c r="C4"><v>0</v></c>'
  const rows = [
    value('A1', 2) + value('B1', 5) + value('C1', 1),
    cell('A2', 'SUM(B4:C5)'),
    cell('A3', 'A1*B1+C1') + value('B3', 10) + value('C3', 20),
    value('A4', 3) + table,
    value('A5', 4) + value('B5', 0) + value('C5', 0),
  ]
  await withXlsxFile({ sheets: { A: rows.map((cells, at) => `<row r="${at + 1}">${cells}</row>`).join('') } }, async path => {
    const calculation = await Calculation.open({ path, locale: 'en' })
    const results = async (...edits: SidecarRecalcEdit[]): Promise<string> => {
      const range = { startRow: 1, endRow: 4, startColumn: 0, endColumn: 2 }
      // `onlyCalculated` leaves out the headings, which are plain values. In the second answer A5
      // does appear, as 1, because an input lies over it.
      const { cells } = await calculation.recalculate({ edits, reads: [{ sheet: 'A', range }], onlyCalculated: true })
      return cells.map(({ formatted }) => formatted).join(' ')
    }
    expect(await results()).toBe('214 11 31 61 41 81')
    expect(await results(input('C1', '0'), input('A5', '1'))).toBe('120 10 30 60 1 10 20')
  })
})

// Inputs come, change and go in any order, also over formulas that fill several cells.
test('whatever was typed before, the results are those of a workbook that was just opened', async () => {
  // The seed is fixed, so each run goes through the same steps and a failure can be repeated. The
  // products stay below 2 to the 53rd, so the arithmetic is exact.
  let seed = 11
  const below = (limit: number): number => (seed = (seed * 48_271) % 0x7fff_ffff) % limit
  const COLUMNS = ['A', 'B', 'C', 'D', 'E']
  /** Formulas read what stands before them, so that none needs itself. */
  const before = (column: number): string => `${COLUMNS[below(column)]}${1 + below(8)}`
  const typedIn = (column: number): string => {
    const formulas = [`${before(column)}+1`, `SUM(${before(column)}:${before(column)})`, 'SEQUENCE(2,2)', 'TRANSPOSE(A1:A3)']
    // Column A has nothing before it and so gets numbers. An empty input also occurs, which clears
    // a cell rather than leaving it as in the file.
    return column === 0 || below(3) === 0 ? String(below(9)) : below(4) === 0 ? '' : `=${formulas[below(4)]}`
  }
  const array = '<f t="array" ref="C3:D4">A1:A2*{1,2}</f><v>0</v>'
  const rows = Array.from({ length: 8 }, (_, at) => {
    const cells = COLUMNS.map((letter, column) => {
      const address = `${letter}${at + 1}`
      if (address === 'C3') return `<c r="C3">${array}</c>`
      // These three cells belong to the array C3:D4. The file has plain values in them, so no
      // other formula may be put there.
      const isFilled = 'C4 D3 D4'.includes(address)
      return column === 0 || isFilled || below(2) === 0 ? `<c r="${address}"><v>${below(9)}</v></c>` : cell(address, `${before(column)}*2`)
    })
    return `<row r="${at + 1}">${cells.join('')}</row>`
  })
  await withXlsxFile({ sheets: { A: rows.join('') } }, async path => {
    const open = () => Calculation.open({ path, locale: 'en', shortDateFormat: DATES['en'] })
    // Reads more than the eight rows and five columns that are typed into, because results may
    // spill past them: three values from E1 reach G1, and two rows from E8 reach row 9.
    const reads = [{ sheet: 'A', range: { startRow: 0, endRow: 11, startColumn: 0, endColumn: 7 } }]
    const kept = await open()
    let edits: SidecarRecalcEdit[] = []
    for (let step = 0; step < 150; step++) {
      const column = below(5)
      const typed = input(`${COLUMNS[column]}${1 + below(8)}`, typedIn(column))
      // A new input replaces an older one in the same cell. Of the others about one in five goes,
      // and in one step out of four the new one is not added, so that some steps only take back.
      edits = [
        ...edits.filter(edit => (edit.row !== typed.row || edit.column !== column) && below(5) > 0),
        ...(below(4) > 0 ? [typed] : []),
      ]
      // The kept calculation has been through all steps so far, the fresh one knows just the
      // present inputs. Any difference means that something was left behind by an input that has
      // changed or gone.
      const [shown, fresh] = [await kept.recalculate({ edits, reads }), await (await open()).recalculate({ edits, reads })]
      expect(shown.cells, JSON.stringify(edits)).toEqual(fresh.cells)
    }
  })
})
