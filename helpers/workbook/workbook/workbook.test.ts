/*
 * Workbooks are built here from short pieces of XML, opened through OpenWorkbook and compared with
 * the records that it answers. Two helpers carry most tests: one asks for a range of cells, the
 * other for the description of the whole workbook, and both put the answer through the schema of
 * the contract before a test sees it. Tests that need several questions to one workbook, or other
 * methods, open it themselves and keep it. Rows and columns in the XML count from one, those in
 * the answers from zero. No workbook is shared between tests, so their order does not matter.
 */
import { expect, test } from 'vitest'
import type { WorkbookRangeResult } from '../../../main/xlsx/contract'
import { sidecarOpenResultSchema, workbookRangeResultSchema, workbookSheetResultSchema } from '../../../main/xlsx/contract'
import { R_NS, SHEET_NS } from '../../../main/office-graphics/package'
import { relationshipsXml, withXlsxFile, type XlsxTexts } from '../../../test/fakes/xlsx'
import { OpenWorkbook } from '.'

const ID = '0a1b2c3d-0000-4000-8000-000000000000'
/**
 * Both ends are included, so this covers 100 rows and 100 columns, enough for the small sheets
 * here.
 */
const ALL = { startRow: 0, endRow: 99, startColumn: 0, endColumn: 99 }

/**
 * The opened workbook leaves the callback that holds the path, so the tests put their questions
 * after withXlsxFile has done its work.
 */
const openTexts = (texts: XlsxTexts): Promise<OpenWorkbook> => withXlsxFile(texts, path => OpenWorkbook.open({ path, locale: 'en' }))

/** Every answer is checked as the program that asks would check it. */
async function readSheet(workbook: XlsxTexts, sheetId = '1', range = ALL): Promise<WorkbookRangeResult> {
  // Parsing throws on an answer that breaks the contract, so a test can fail here before its own
  // comparison.
  const opened = await openTexts(workbook)
  return workbookRangeResultSchema.parse(await opened.readRange({ sessionId: ID, sheetId, range }))
}
/**
 * Most tests look at sheets[0] of the result, which is the sheet given as A.
 */
async function describe(workbook: XlsxTexts) {
  const opened = await openTexts(workbook)
  return sidecarOpenResultSchema.parse(await opened.describe(ID, { path: 'book.xlsx', locale: 'en' }))
}

// Each pair holds the XML of a cell and the fields expected next to row 0 and column 0. Among the
// cases are text that comes shared, inline or from a formula, a date that turns into its serial
// number (noon of 15 March 2023 is 45000.5), and the same array formula twice, where the cm
// attribute alone makes it spill.
test('cells hold what their kind says', async () => {
  const plain = { bold: false, italic: false, underline: false, strikethrough: false }
  // Three entries, named by the index in the cell. The first mixes a real escape with an escaped
  // underscore: _x000B_ becomes the control character, while _x005F_x000B_ must remain the literal
  // text _x000B_. The second has no text. The third has two runs and a phonetic hint, whose x must
  // not get into "a b".
  const sharedStrings =
    '<si><t>one_x000B_&amp;_x005F_x000B_</t></si><si/><si><r><t xml:space="preserve">a </t></r><r><rPr><b/><sz val="9"/><color rgb="FF112233"/></rPr><t>b</t></r><rPh sb="0" eb="1"><t>x</t></rPh></si>'
  for (const [cell, record] of [
    ['<c r="A1"><v>1.5E3</v></c>', { value: 1500 }],
    ['<c r="A1" t="s"><v>0</v></c>', { value: 'one\u000B&_x000B_' }],
    ['<c r="A1" t="s"><v>1</v></c>', { value: '' }],
    ['<c r="A1" t="s"><v>9</v></c>', { value: '' }],
    [
      '<c r="A1" t="s"><v>2</v></c>',
      {
        value: 'a b',
        rich: [{ text: 'a ' }, { text: 'b', ...plain, bold: true, size: 9, color: '#112233' }],
      },
    ],
    ['<c r="A1" t="inlineStr"><is><t>x\r\ny</t></is></c>', { value: 'x\ny' }],
    ['<c r="A1" t="b"><v>1</v></c>', { value: true }],
    ['<c r="A1" t="e"><v>#N/A</v></c>', { value: '#N/A' }],
    ['<c r="A1" t="d"><v>2023-03-15T12:00:00</v></c>', { value: 45000.5 }],
    ['<c r="A1" t="str"><f>_xlfn.CONCAT("_xlfn.",B1)</f><v>t</v></c>', { value: 't', formula: 'CONCAT("_xlfn.",B1)' }],
    ['<c r="A1"><f t="array" ref="A1:A2">B1:B2*2</f><v>2</v></c>', { value: 2, formula: 'B1:B2*2', arrayRef: 'A1:A2' }],
    ['<c r="A1" cm="1"><f t="array" ref="A1:A2">B1:B2*2</f><v>2</v></c>', { value: 2, formula: 'B1:B2*2', spillRef: 'A1:A2' }],
    ['<c r="A1"><f t="dataTable" ref="A1:A2" r1="B1"/><v>2</v></c>', { value: 2 }],
    ['<c r="A1" s="1"/>', { value: null, styleIndex: 1 }],
    ['<c r="A1" s="7"><v>1</v></c>', { value: 1 }],
    ['<c r="A1" s="0.5"><v>1</v></c><c r="ZZZ1"><v>2</v></c>', { value: 1 }],
    ['<c><v>1</v></c>', { value: 1 }],
  ] as const) {
    // There are two formats, so index 1 is kept while 7 and 0.5 are ignored. The metadata has one
    // entry, which the one-based cm="1" points to.
    const workbook = {
      sheets: { A: `<row r="1">${cell}</row>` },
      sharedStrings,
      styles: '<cellXfs><xf/><xf/></cellXfs>',
      related: [['m', 'sheetMetadata', 'metadata.xml']] as const,
      parts: {
        'xl/metadata.xml':
          '<metadata><metadataTypes><metadataType name="XLDAPR"/></metadataTypes><cellMetadata><bk><rc t="1" v="0"/></bk></cellMetadata></metadata>',
      },
    }
    // The XML of the cell serves as the message, so a failure tells which case broke. Comparing
    // the whole list also shows that the far cell ZZZ1, outside the range asked for, is not told.
    expect((await readSheet(workbook)).cells, cell).toEqual([{ row: 0, column: 0, ...record }])
  }
})

test('a formula that many cells share reads in each as its own', async () => {
  // The group starts in B2, so B3 lies one row lower: A1 moves to A2, while $C$1 is absolute and
  // stays.
  const rows = [
    '<row r="2"><c r="B2"><f t="shared" si="0" ref="B2:B4">A1+$C$1</f></c></row>',
    '<row r="3"><c r="B3"><f t="shared" si="0"/></c></row>',
    // The number of a group may come again.
    '<row r="4"><c r="B4"><f t="shared" si="0" ref="B4:B5">SUM(A:A)</f></c></row><row r="5"><c r="B5"><f t="shared" si="0"/></c></row>',
  ].join('')
  // The workbook is opened directly, since formulas are asked for with a method of their own.
  const opened = await openTexts({ sheets: { A: rows } })
  const { cells, truncated } = await opened.readFormulaCells({ sessionId: ID, sheetId: '1' })
  // B4 lies within the range that the first group declares but brings a new formula for number 0.
  // B5 must follow that later one. Its reference to the whole column A has no row that could move.
  expect(cells.map(({ formula }) => formula)).toEqual(['A1+$C$1', 'A2+$C$1', 'SUM(A:A)', 'SUM(A:A)'])
  expect(truncated).toBe(false)
})

// The request covers A1:B10. Things that lie elsewhere are mixed in on purpose, so the test fails
// if they are told as well.
test('a range tells what touches it, and what belongs to the whole sheet', async () => {
  // Outside the range are the merge A50:B51, the list at C1:C9 and the link in C3. The rule for
  // the data bar comes in two places, joined by the id {1}: the extension holds the gradient and
  // the negative colour. The list at A5 comes in two forms, of which the fallback is the one
  // expected.
  const after = [
    '<sheetProtection sheet="1" password="CC1A"/><protectedRanges><protectedRange name="open" sqref="A1 B2"/></protectedRanges>',
    '<autoFilter ref="A1:B9"><filterColumn colId="0"><filters blank="1"><filter val="Porto"/></filters></filterColumn>',
    '<filterColumn colId="1"><filters><filter val="1.234,50"/></filters></filterColumn></autoFilter>',
    '<mergeCells><mergeCell ref="A1:B1"/><mergeCell ref="A50:B51"/></mergeCells>',
    '<conditionalFormatting sqref="A1:A9"><cfRule type="dataBar" priority="1"><dataBar><cfvo type="min"/><cfvo type="num" val="9"/><color rgb="FF638EC6"/></dataBar><extLst><ext><x14:id>{1}</x14:id></ext></extLst></cfRule></conditionalFormatting>',
    '<dataValidations><dataValidation type="list" sqref="C1:C9" showDropDown="1"><formula1>"a,b"</formula1></dataValidation>',
    '<dataValidation type="list" sqref="A5"><mc:AlternateContent><mc:Choice Requires="x12ac"><x12ac:list>1,"2,5"</x12ac:list></mc:Choice><mc:Fallback><formula1>"1,2,5"</formula1></mc:Fallback></mc:AlternateContent></dataValidation></dataValidations>',
    '<hyperlinks><hyperlink ref="A1:A2" r:id="l" location="B1"/><hyperlink ref="C3" location="Other!A1"/></hyperlinks>',
    '<pageSetup paperSize="300" scale="80" orientation="landscape"/><rowBreaks><brk id="5"/></rowBreaks>',
    '<extLst><ext><x14:conditionalFormattings><x14:conditionalFormatting><x14:cfRule id="{1}"><x14:dataBar gradient="0"><x14:negativeFillColor rgb="FFFF0000"/></x14:dataBar></x14:cfRule></x14:conditionalFormatting></x14:conditionalFormattings>',
    '<x14:dataValidations><x14:dataValidation type="list"><x14:formula1><xm:f>Other!A1:A3</xm:f></x14:formula1><xm:sqref>A3</xm:sqref></x14:dataValidation></x14:dataValidations></ext></extLst>',
  ].join('')
  // The id l is what the first hyperlink names. Its location is a separate attribute that has to
  // be appended to this target.
  const rels = relationshipsXml(['l', 'hyperlink', 'https://example.org/?a=1'])
  const workbook = {
    sheets: { A: `<sheetData><row r="3" ht="30" customHeight="1" hidden="1"/></sheetData>${after}` },
    parts: { 'xl/worksheets/_rels/sheet1.xml.rels': rels },
  }
  // Takes the start corner and then the end corner, row before column: area(0, 0, 0, 1) is A1:B1.
  const area = (startRow: number, startColumn: number, endRow: number, endColumn: number) => ({ startRow, startColumn, endRow, endColumn })
  // The end row 9 is the tenth row and the end column 1 is B.
  const found = await readSheet(workbook, '1', { startRow: 0, endRow: 9, startColumn: 0, endColumn: 1 })
  // Further fields may be present, but lists must agree in length, so one merge too many would
  // fail. The link over A1:A2 is told once for each cell, with its location after a #. The filter
  // range A1:B9 is told in full.
  expect(found).toMatchObject({
    rows: [{ row: 2, height: 30, customHeight: true, hidden: true }],
    merges: [area(0, 0, 0, 1)],
    hyperlinks: [0, 1].map(row => ({ row, column: 0, target: 'https://example.org/?a=1#B1' })),
    conditionalRules: [
      {
        ruleType: 'dataBar',
        colors: ['#638EC6'],
        cfvos: [{ kind: 'min' }, { kind: 'num', value: '9' }],
        gradient: false,
        negativeColor: '#FF0000',
      },
    ],
    dataValidations: [
      { ranges: [area(4, 0, 4, 0)], formulas: ['"1,2,5"'] },
      { ranges: [area(2, 0, 2, 0)], formulas: ['Other!A1:A3'] },
    ],
    autoFilter: area(0, 0, 8, 1),
    filterColumns: [
      { colId: 0, values: ['Porto'], blank: true, isStored: true },
      { colId: 1, values: ['1.234,50'], blank: false, isStored: true },
    ],
    sheetProtection: { protected: true, hasPassword: true },
    protectedRanges: [{ name: 'open', sqref: 'A1 B2', hasPassword: false }],
    rowBreaks: [5],
    pageSetup: { scale: 80, orientation: 'landscape' },
  })
  // The size 300 is dropped by itself: scale and orientation from the same element are still there
  // above.
  expect(found.pageSetup).not.toHaveProperty('paperSize')
})

// Two cells have notes but just A1 has a thread, and one of its two speakers is missing from the
// list of persons.
test('a note that stands for a conversation tells who has said what', async () => {
  // Builds one remark of a thread. Remarks with the same ref belong to one conversation.
  const said = (ref: string, personId: string, text: string): string =>
    `<threadedComment ref="${ref}" personId="${personId}"><text>${text}</text></threadedComment>`
  // The text is what stands in the note itself. It must not turn up in the conversation.
  const note = (ref: string): string => `<comment ref="${ref}" authorId="0"><text><t>for older programs</t></text></comment>`
  // Notes and threads hang on the sheet, the persons on the workbook, so both lists of
  // relationships are needed.
  const found = await describe({
    sheets: { A: '' },
    related: [['p', 'person', 'persons/person.xml']],
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(
        ['c', 'comments', '../comments1.xml'],
        ['t', 'threadedComment', '../threads.xml'],
      ),
      'xl/comments1.xml': `<comments><authors><author>tc={1}</author></authors><commentList>${note('A1')}${note('B2')}</commentList></comments>`,
      'xl/threads.xml': `<ThreadedComments>${said('A1', '{a}', 'Paid?')}${said('A1', '{b}', 'Yes')}</ThreadedComments>`,
      'xl/persons/person.xml': '<personList><person displayName="Ana" id="{a}"/></personList>',
    },
  })
  // The id {b} has no person, so its answer appears without a name in front. B2 has a note without
  // a thread and therefore no conversation.
  expect(found.sheets[0]!.comments.map(({ conversation }) => conversation)).toEqual(['Ana: Paid?\nYes', undefined])
})

test('the workbooks that formulas call by numbers are told by their places', async () => {
  // The second reference names an id for which there is no relationship.
  const found = await describe({
    sheets: { A: '' },
    workbook: '<externalReferences><externalReference r:id="b"/><externalReference r:id="gone"/></externalReferences>',
    related: [['b', 'externalLink', 'externalLinks/externalLink1.xml']],
    parts: {
      'xl/externalLinks/externalLink1.xml': '<externalLink/>',
      'xl/externalLinks/_rels/externalLink1.xml.rels': relationshipsXml(['rId1', 'externalLinkPath', 'file:///C:/Experts/prices.xlsx']),
    },
  })
  // The list must still have two entries. Formulas name these workbooks by number, and leaving one
  // out would shift the numbers of those after it.
  expect(found.otherWorkbooks).toEqual(['file:///C:/Experts/prices.xlsx', ''])
})

// Covers how the kinds of criteria in a file are turned into values, periods, comparisons or
// colours. An empty object stands for criteria that cannot be told: the column is then recorded
// without any.
test('filters of a file are told by the values that they show', async () => {
  const item = (attributes: string): string => `<dateGroupItem ${attributes}/>`
  // A whole month of 2026, for which no day is given.
  const month = (number: number): string => item(`year="2026" month="${number}" dateTimeGrouping="month"`)
  const chosen = (items: string, blank = ''): string => `<filters${blank}>${items}</filters>`
  // The first argument is the attribute that joins the conditions with "and". Without it, one
  // fulfilled condition is enough.
  const conditions = (and: string, ...all: string[]): string => `<customFilters${and}>${all.join('')}</customFilters>`
  // Unequal to a single space is how a file says "not blank", which the cases below expect as
  // blank: false.
  const [some, notX] = ['<customFilter operator="notEqual" val=" "/>', '<customFilter operator="notEqual" val="x"/>']
  const compared = (operator: string, val: number | string): unknown => ({ val, operator })
  // A period includes its first day and excludes the day after its last, so neighbouring periods
  // meet without a gap or an overlap.
  const between = (from: number, to: number): object => ({
    customs: { and: true, filters: [compared('greaterThanOrEqual', from), compared('lessThan', to)] },
  })
  // Serial numbers of days: 46357 is 1 December 2026 and 46388 is 1 January 2027, 31 days later.
  const december = { from: 46_357, to: 46_388 }
  // December and November touch, so they become one span from 46327 to 46388 although the file
  // names the later one first. December and January of the same year do not touch and stay two
  // periods, sorted by date. A period next to a plain value also stays a period, as a comparison
  // could not hold both. For the top ten and the averages, the stored limit is used and not the
  // count.
  for (const [criteria, told] of [
    [chosen(month(12) + month(11)), between(46_327, 46_388)],
    [chosen(item('year="2026" dateTimeGrouping="year"')), between(46_023, 46_388)],
    [chosen(month(12) + month(1)), { values: [], blank: false, periods: [{ from: 46_023, to: 46_054 }, december] }],
    [chosen(`<filter val="x"/>${month(12)}`, ' blank="1"'), { values: ['x'], blank: true, periods: [december] }],
    [chosen(item('dateTimeGrouping="year"')), {}],
    [conditions('', some), { blank: false, customs: { and: false, filters: [compared('notEqual', ' ')] } }],
    [
      conditions(' and="1"', some, notX),
      { blank: false, customs: { and: true, filters: [compared('notEqual', ' '), compared('notEqual', 'x')] } },
    ],
    [conditions('', some, notX), {}],
    ['<top10 val="10" filterVal="7.5"/>', { customs: { and: true, filters: [compared('greaterThanOrEqual', 7.5)] } }],
    ['<top10 top="0" val="10" filterVal="7.5"/>', { customs: { and: true, filters: [compared('lessThanOrEqual', 7.5)] } }],
    ['<dynamicFilter type="belowAverage" val="3"/>', { customs: { and: true, filters: [compared('lessThan', 3)] } }],
    ['<dynamicFilter type="thisMonth" val="46357" maxVal="46388"/>', between(46_357, 46_388)],
    ['<dynamicFilter type="M12"/>', {}],
    ['<colorFilter dxfId="0"/>', { color: 'fillColor' }],
    ['<colorFilter dxfId="0" cellColor="0"/>', { color: 'fontColor' }],
    ['<iconFilter iconSet="3Arrows" iconId="1"/>', {}],
  ] as const) {
    // The first column has a hidden button but no criteria. It must not appear in the answer, so
    // the one expected record has colId 1.
    const filter = `<autoFilter ref="A1:B9"><filterColumn colId="0" hiddenButton="1"/><filterColumn colId="1">${criteria}</filterColumn></autoFilter>`
    const { filterColumns } = await readSheet({ sheets: { A: `<sheetData/>${filter}` } })
    expect(filterColumns, criteria).toEqual([{ colId: 1, ...told, isStored: true }])
  }
})

test('a workbook opens with a condition of a filter that is too long for an edit', async () => {
  // 256 characters, all in a single condition.
  const filter = `<filterColumn colId="0"><customFilters><customFilter val="${'x'.repeat(256)}"/></customFilters></filterColumn>`
  // Reading goes through the schema, so a condition that the contract refuses would make this line
  // throw.
  const found = await readSheet({ sheets: { A: `<sheetData/><autoFilter ref="A1:B9">${filter}</autoFilter>` } })
  // The range of the filter survives: row 9 of the sheet is 8 here.
  expect(found).toMatchObject({ autoFilter: { endRow: 8 } })
  // The column is still known to be filtered, while the condition itself is left out.
  expect(found.filterColumns).toEqual([{ colId: 0, isStored: true }])
})

// Follows each index of a cell format into the fonts, fills, borders and number formats, and
// checks colours that have to be calculated.
test('formats are resolved to what a cell shows', async () => {
  // Format 1 uses the second entry of each list, and format 2 a built-in number format with a
  // patterned fill. The second font switches italic and underline off explicitly, which must not
  // be read as on just because the elements exist.
  const styles = [
    '<numFmts><numFmt numFmtId="164" formatCode="0.0&quot; kg&quot;"/></numFmts>',
    '<fonts><font><sz val="11"/><name val="Arial"/></font><font><b/><i val="0"/><u val="none"/><color theme="4" tint="0.5"/><name val="x"/><scheme val="minor"/></font></fonts>',
    '<fills><fill/><fill><patternFill patternType="solid"><fgColor indexed="10"/></patternFill></fill><fill><patternFill patternType="mediumGray"><fgColor rgb="FF000000"/></patternFill></fill></fills>',
    '<borders><border/><border diagonalUp="1"><start style="thin"><color auto="1"/></start><diagonal style="hair"/></border></borders>',
    '<cellXfs><xf/><xf numFmtId="164" fontId="1" fillId="1" borderId="1"><alignment horizontal="center" textRotation="255" indent="2" wrapText="1"/></xf><xf numFmtId="14" fillId="2"/></cellXfs>',
    '<dxfs><dxf><font><color rgb="FF9C0006"/></font><fill><patternFill><bgColor rgb="FFFFC7CE"/></patternFill></fill></dxf></dxfs>',
  ].join('')
  // Gives one colour, accent1, which cells name as theme colour 4, and the two fonts that a scheme
  // can refer to.
  const theme =
    '<a:theme><a:themeElements><a:clrScheme><a:accent1><a:srgbClr val="404080"/></a:accent1></a:clrScheme><a:fontScheme><a:majorFont><a:latin typeface="Head"/></a:majorFont><a:minorFont><a:latin typeface="Body"/></a:minorFont></a:fontScheme></a:themeElements></a:theme>'
  const found = await describe({ sheets: { A: '' }, styles, related: [['t', 'theme', 'theme.xml']], parts: { 'xl/theme.xml': theme } })
  // The scheme "minor" goes before the font name x, hence Body. The tint of 0.5 lifts the
  // lightness of #404080 halfway to white, from about 0.376 to 0.688, which gives #9595CA. The
  // edge called start is told as the left one, and its automatic colour is left out.
  expect(found.styles[1]).toEqual({
    fontFamily: 'Body',
    fontScheme: 'minor',
    bold: true,
    italic: false,
    underline: false,
    strikethrough: false,
    fontColor: '#9595CA',
    fontColorTheme: 4,
    fontColorTint: 0.5,
    fillColor: '#FF0000',
    borderLeft: { style: 'thin' },
    borderDiagonal: { style: 'hair' },
    diagonalUp: true,
    diagonalDown: false,
    horizontalAlignment: 'center',
    textRotation: 255,
    indent: 2,
    wrapText: true,
    numberFormat: '0.0" kg"',
  })
  // A medium grey pattern of black on white is told as the even mix of the two. Number format 14
  // is not listed in the file and comes from the built-in ones.
  expect(found.styles[2]).toMatchObject({ fillColor: '#808080', numberFormat: 'm/d/yyyy' })
  // Eleven entries reach exactly up to index 10, the one that the fill of format 1 names.
  const own = `<colors><indexedColors>${'<rgbColor rgb="00123456"/>'.repeat(11)}</indexedColors></colors>`
  // The same cell format now takes its fill from the palette of the workbook, where it was red
  // before.
  expect((await describe({ sheets: { A: '' }, styles: styles + own })).styles[1]).toMatchObject({ fillColor: '#123456' })
  // In a differential format the fill stands in bgColor, unlike in the fills of cells, where a
  // solid pattern shows fgColor.
  expect(found.dxfStyles[0]).toMatchObject({ fontColor: '#9C0006', fillColor: '#FFC7CE' })
  expect(found).toMatchObject({ normalFontName: 'Arial', themeFonts: { major: 'Head', minor: 'Body' } })
  // Position 4 in this list is the number by which formats call accent1.
  expect(found.themeColors?.[4]).toBe('#404080')
})

test('lists that are longer than a record may hold do not keep a workbook from opening', async () => {
  // Each sparkline sits in its own row: number 3 is drawn in A3 from B3:F3.
  const sparkline = (at: number) => `<x14:sparkline><xm:f>A!B${at}:F${at}</xm:f><xm:sqref>A${at}</xm:sqref></x14:sparkline>`
  const group = (count: number) =>
    `<x14:sparklineGroup><x14:sparklines>${Array.from({ length: count }, (_, at) => sparkline(at + 1)).join('')}</x14:sparklines></x14:sparklineGroup>`
  // One group is too large, and 150 small ones follow. Split up, they make 2 + 150 = 152 pieces,
  // which is more than the list may hold.
  const extensions = `<sheetData/><extLst><ext><x14:sparklineGroups>${group(600)}${group(1).repeat(150)}</x14:sparklineGroups></ext></extLst>`
  const { sheets } = await describe({ sheets: { A: extensions } })
  // The large group comes first as 500 and 100 cells, and the next piece is already the first
  // small group.
  expect(sheets[0]!.sparklines.slice(0, 3).map(({ cells }) => cells.length)).toEqual([500, 100, 1])
  expect(sheets[0]!.sparklines).toHaveLength(100)
})

// Guards the cost of finding the last cell. Searching backwards through the whole sheet from each
// empty row would take time that grows with the square of the number of rows.
test('a sheet of nothing but empty rows is read in one pass', async () => {
  const { sheets } = await describe({ sheets: { A: '<row/>'.repeat(200_000) } })
  // No row has content, so the last one is taken to be row 0, which makes a count of 1.
  expect(sheets[0]!.rowCount).toBe(1)
})

test('tables with a style of the workbook have its inner lines, and points of sparklines a colour only where it shows', async () => {
  // The horizontal line has a style and a colour, the vertical one a style only. The table style
  // refers to this format by its position, 0.
  const styles =
    '<dxfs><dxf><border><horizontal style="thin"><color rgb="FF112233"/></horizontal><vertical style="hair"/></border></dxf></dxfs>' +
    '<tableStyles><tableStyle name="Own"><tableStyleElement type="wholeTable" dxfId="0"/></tableStyle></tableStyles>'
  // Both groups store the same two colours. The attributes passed in decide whether the points
  // show at all.
  const group = (attributes: string): string =>
    `<x14:sparklineGroup${attributes}><x14:colorNegative rgb="FFFF0000"/><x14:colorHigh rgb="FF00FF00"/><x14:sparklines><x14:sparkline><xm:f>A!B1</xm:f><xm:sqref>A1</xm:sqref></x14:sparkline></x14:sparklines></x14:sparklineGroup>`
  // The first group switches nothing on, the second its negative and highest points.
  const { sheets, dxfStyles } = await describe({
    sheets: {
      A: `<sheetData/><tableParts><tablePart r:id="t"/></tableParts><extLst><ext>${group('')}${group(' negative="1" high="1"')}</ext></extLst>`,
    },
    styles,
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['t', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml': '<table ref="A1:B4"><tableStyleInfo name="Own"/></table>',
    },
  })
  // The name Own is found among the styles of the workbook, and its part for the whole table
  // supplies the inner lines.
  expect(sheets[0]!.tables[0]).toMatchObject({
    innerHorizontalBorderColor: '#112233',
    innerHorizontalBorderStyle: 'thin',
    innerVerticalBorderStyle: 'hair',
  })
  // Stored colours alone are not enough: the first group has no pointColors, not even an empty
  // object.
  expect(sheets[0]!.sparklines.map(({ pointColors }) => pointColors)).toEqual([undefined, { negative: '#FF0000', high: '#00FF00' }])
  // Inner lines belong to the look of the table. The record of the differential format itself must
  // not carry them.
  expect(dxfStyles[0]).not.toHaveProperty('innerHorizontal')
})

test('names, tables and layout', async () => {
  // The name of the first column holds an escaped line break, which has to arrive decoded. No
  // number of header rows is given.
  const table =
    '<table displayName="Sales" ref="A1:B4" totalsRowCount="1"><tableColumns><tableColumn name="a_x000a_b"/><tableColumn name="c"/></tableColumns><tableStyleInfo name="TableStyleMedium2" showRowStripes="1"/></table>'
  // The declared range ends in B although there is a cell in D2. The line breaks around the cells
  // are deliberate: the search for the last cell of a row has to cope with text behind it.
  const sheet =
    '<sheetPr><tabColor rgb="FF00FF00"/></sheetPr><dimension ref="A1:B2"/><sheetViews><sheetView showGridLines="0" rightToLeft="1"><pane xSplit="1" ySplit="2" state="frozen"/></sheetView></sheetViews><cols><col min="2" max="16384" width="12" style="1"/></cols><sheetData><row r="2">\n<c r="A2"/><c r="D2"/>\n</row></sheetData>'
  // Three kinds of names: an ordinary one, a hidden one and the print area, which belongs to the
  // sheet in position 0.
  const names =
    '<definedNames><definedName name="Rate">A!$A$1</definedName><definedName name="secret" hidden="1">1</definedName><definedName name="_xlnm.Print_Area" localSheetId="0">A!$A$1:$B$2</definedName></definedNames>'
  // The target of the table starts with a slash, so it counts from the root of the package and not
  // from the folder of the sheet.
  const parts = {
    'xl/tables/table1.xml': table,
    'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['t', 'table', '/xl/tables/table1.xml']),
  }
  const found = await describe({ sheets: { A: sheet }, workbook: names, styles: '<cellXfs><xf/><xf/></cellXfs>', parts })
  // The hidden name is left out, and the print area moves to the record of its sheet.
  expect(found.definedNames).toEqual([{ name: 'Rate', formula: 'A!$A$1' }])
  // The workbook has no theme, so no theme colours are claimed, although the built-in table style
  // below still gets its fills.
  expect(found).not.toHaveProperty('themeColors')
  // Four columns and not two, because D2 counts. The span of columns 2 to 16384 becomes 1 to
  // 16383. The fills come from the built-in style that the table names.
  expect(found.sheets[0]).toMatchObject({
    rowCount: 2,
    columnCount: 4,
    columnWidths: [{ startColumn: 1, endColumn: 16_383, width: 12, hidden: false, styleIndex: 1 }],
    freeze: { frozenColumns: 1, frozenRows: 2 },
    tabColor: '#00FF00',
    showGridLines: false,
    rightToLeft: true,
    printArea: 'A!$A$1:$B$2',
    hasScopedDefinedNames: true,
    tables: [{ name: 'Sales', columns: ['a\nb', 'c'], totalsRowCount: 1, headerFill: '#4F81BD', stripeFill: '#DCE6F2' }],
  })
})

test('names and the open tab count modules of old macros, which are no sheets', async () => {
  // One name for each of the three positions, with the position as its formula, so the result
  // shows which of them survive.
  const names = [0, 1, 2].map(at => `<definedName name="Rate" localSheetId="${at}">${at}</definedName>`).join('')
  // Module1 takes up the middle position but leads to no worksheet.
  const sheets =
    '<sheet name="A" sheetId="1" r:id="rId1"/><sheet name="Module1" sheetId="2" r:id=""/><sheet name="B" sheetId="3" r:id="rId2"/>'
  // The workbook part is written out in full here, as the sheet list itself is what matters.
  // Position 2 is B, both for the open tab and for the print area.
  const workbook =
    `<workbook xmlns="${SHEET_NS}" xmlns:r="${R_NS}"><bookViews><workbookView activeTab="2"/></bookViews><sheets>${sheets}</sheets>` +
    `<definedNames>${names}<definedName name="_xlnm.Print_Area" localSheetId="2">B!$A$1</definedName></definedNames></workbook>`
  // Once the module is gone, B moves from position 2 to 1, and with it the open tab and its name.
  // The name that belonged to the module goes too.
  expect(await describe({ sheets: { A: '', B: '' }, parts: { 'xl/workbook.xml': workbook } })).toMatchObject({
    activeTab: 1,
    sheets: [{ name: 'A' }, { name: 'B', printArea: 'B!$A$1' }],
    definedNames: [
      { formula: '0', sheetIndex: 0 },
      { formula: '2', sheetIndex: 1 },
    ],
  })
})

test('a workbook whose formulas have no results, or those of another day, asks to be calculated', async () => {
  // The second case has a formula with a stored result without letters, which still counts as a
  // result. The third has a number that holds only for the day it was calculated on. Where nothing
  // is to be asked, the key is absent and not false.
  for (const [cell, asks] of [
    ['<c r="A1"><f>1+1</f></c>', true],
    ['<c r="A1" t="str"><f>""</f><v></v></c>', undefined],
    ['<c r="A1"><f>B1-TODAY()</f><v>50</v></c>', true],
    ['<c r="A1" t="e"><f>1+1</f><v>#ERROR!</v></c>', true],
  ] as const)
    expect((await describe({ sheets: { A: `<row r="1">${cell}</row>` } })).asksForCalculation).toBe(asks)
})

test('pictures in cells are found by way of metadata, values and relationships', async () => {
  // The way to the picture: vm="1" is the first entry of valueMetadata, whose v="0" leads to the
  // first rvb, whose i="1" leads to the second rich value. That one has structure 0, _localImage,
  // and its first value, 0, picks the first rel, which names the image. The first rich value has
  // another structure and serves as a decoy, as does vm="9", which leads nowhere.
  const opened = await openTexts({
    sheets: { A: '<row r="2"><c r="B2" t="e" vm="1"><v>#VALUE!</v></c><c r="C2" vm="9"/></row>' },
    related: [
      ['m', 'sheetMetadata', 'metadata.xml'],
      ['v', 'rdRichValue', 'richData/rdrichvalue.xml'],
      ['s', 'rdRichValueStructure', 'richData/rdrichvaluestructure.xml'],
      ['l', 'richValueRel', 'richData/richValueRel.xml'],
    ],
    parts: {
      'xl/metadata.xml':
        '<metadata><futureMetadata name="XLRICHVALUE"><bk><extLst><ext><xlrd:rvb i="1"/></ext></extLst></bk></futureMetadata><valueMetadata><bk><rc t="1" v="0"/></bk></valueMetadata></metadata>',
      'xl/richData/rdrichvalue.xml': '<rvData><rv s="1"><v>x</v></rv><rv s="0"><v>0</v><v>5</v></rv></rvData>',
      'xl/richData/rdrichvaluestructure.xml': '<rvStructures><s t="_localImage"/><s t="_other"/></rvStructures>',
      'xl/richData/richValueRel.xml': '<richValueRels><rel r:id="p"/></richValueRels>',
      'xl/richData/_rels/richValueRel.xml.rels': relationshipsXml(['p', 'image', '../media/image1.png']),
      'xl/media/image1.png': 'PNG',
    },
  })
  // The workbook is kept, since the picture has to be asked for afterwards by the id in this
  // description.
  const { sheets } = sidecarOpenResultSchema.parse(await opened.describe(ID, { path: 'book.xlsx', locale: 'en' }))
  const [image] = sheets[0]!.cellImages
  // Cell B2, counted from zero.
  expect(image).toMatchObject({ row: 1, column: 1 })
  // The bytes come back in base64, with the media type of a PNG.
  expect(await opened.readMedia({ sessionId: ID, visualId: image!.id })).toEqual({ mediaType: 'image/png', base64: btoa('PNG') })
})

test('rows that say no height have room for their letters', async () => {
  // One row with a single cell in column A. The last argument adds attributes to the row, such as
  // a height.
  const cell = (row: number, style: number, content = '<v>1</v>', more = ''): string =>
    `<row r="${row}"${more}><c r="A${row}" s="${style}">${content}</c></row>`
  // Rows 1, 4 and 5 use the large font and give no height. Row 2 has the normal font, row 3 has a
  // height of its own, and row 6 has a format but no content.
  const rows = [cell(1, 1), cell(2, 0), cell(3, 1, '', ' ht="15"'), cell(4, 1), cell(5, 1), '<row r="6"><c r="A6" s="1"/></row>'].join('')
  // Format 1 leads to the font of 28 points, format 0 to the normal one of 11.
  const styles = '<fonts><font><sz val="11"/></font><font><sz val="28"/></font></fonts><cellXfs><xf/><xf fontId="1"/></cellXfs>'
  // The same rows, in a sheet that fixes its default height.
  const fixed = `<sheetFormatPr defaultRowHeight="15" customHeight="1"/><sheetData>${rows}</sheetData>`
  const opened = await openTexts({ sheets: { A: rows, B: fixed }, styles })
  // Neighbouring rows that are alike come as one span, so each entry has a start and an end.
  const heights = async (sheetId: string): Promise<unknown[]> => {
    const sheet = workbookSheetResultSchema.parse(await opened.readSheet({ sessionId: ID, sheetId }))
    return sheet.rows.map(({ startRow, endRow, height }) => [startRow, endRow, height])
  }
  // The large font needs 36. Row 3 keeps its stored 15 although the letters are larger. Rows 2 and
  // 6 are missing because the default height is enough for them.
  expect(await heights('1')).toEqual([
    [0, 0, 36],
    [2, 2, 15],
    [3, 4, 36],
  ])
  // With a fixed default nothing grows, and just the row with its own height is told.
  expect(await heights('2')).toEqual([[2, 2, 15]])
})

test('rows that say no height have room for all lines of their texts', async () => {
  // Long enough to need several lines in a column that is 30 wide.
  const text = 'The tenant shall pay the rent on the first working day of each month, without any deduction.'
  const cell = (address: string, content: string): string => `<c r="${address}" s="1" t="inlineStr"><is><t>${content}</t></is></c>`
  // A long text, a short one, one with a line break of its own, a long one in a merged cell, and a
  // long one in a row that states its height.
  const rows = [
    `<row r="1">${cell('A1', text)}</row>`,
    `<row r="2">${cell('A2', 'Rent')}</row>`,
    `<row r="3">${cell('A3', 'One\nTwo')}</row>`,
    `<row r="4">${cell('B4', text)}</row>`,
    `<row r="5" ht="15">${cell('A5', text)}</row>`,
  ]
  // Only column A has a width here. The long text of row 4 has the merged width of B to H and must
  // not raise its row.
  const sheet = `<cols><col min="1" max="1" width="30"/></cols><sheetData>${rows.join('')}</sheetData><mergeCells><mergeCell ref="B4:H4"/></mergeCells>`
  // Wrapping is what makes the height depend on the text, and format 1 switches it on.
  const styles = '<fonts><font/></fonts><cellXfs><xf/><xf applyAlignment="1"><alignment wrapText="1"/></xf></cellXfs>'
  const opened = await openTexts({ sheets: { A: sheet }, styles })
  const { rows: found } = await opened.readSheet({ sessionId: ID, sheetId: '1' })
  // At 15 for each line, the long text takes three lines and the one with a break takes two. The
  // short text and the merged cell need no entry, and row 5 stays at its stored 15 even without
  // customHeight.
  expect(found.map(({ startRow, endRow, height }) => [startRow, endRow, height])).toEqual([
    [0, 0, 45],
    [2, 2, 30],
    [4, 4, 15],
  ])
})

test('a sheet tells of all its rows and rules at once', async () => {
  const high = 'ht="30" customHeight="1"'
  // Rows 3 and 4 differ in their spans alone, which must not keep them apart. Row 5 is absent, row
  // 1 says nothing, and row 7 is hidden without a height.
  const opened = await openTexts({
    sheets: {
      A: `<row r="1"/><row r="3" ${high}/><row r="4" spans="1:2" ${high}/><row r="6" ${high}/><row r="7" hidden="1"/>`,
    },
  })
  const sheet = workbookSheetResultSchema.parse(await opened.readSheet({ sessionId: ID, sheetId: '1' }))
  // Rows 3 and 4 become one span. Row 6 looks the same but stands apart, because row 5 lies
  // between them. The hidden row has no height rather than an assumed one.
  expect(sheet.rows).toEqual([
    { startRow: 2, endRow: 3, height: 30, customHeight: true, hidden: false },
    { startRow: 5, endRow: 5, height: 30, customHeight: true, hidden: false },
    { startRow: 6, endRow: 6, hidden: true },
  ])
  // A sheet without merged cells answers with an empty list, not with a missing one.
  expect(sheet.merges).toEqual([])
})

test('a workbook whose relationships are damaged shows no empty sheets for its full ones', async () => {
  const sheets = { A: '<row r="1"><c r="A1" t="s"><v>0</v></c></row>' }
  const sharedStrings = '<si><t>Rent</t></si>'
  // Lists the worksheet but not the part with the shared texts, which is in the package all the
  // same.
  const withoutTexts = relationshipsXml(['rId1', 'worksheet', 'worksheets/sheet1.xml'])
  const read = await readSheet({ sheets, sharedStrings, parts: { 'xl/_rels/workbook.xml.rels': withoutTexts } })
  // The text must be found in spite of that, or the cell would look as if it had no content.
  expect(read.cells.map(({ value }) => value)).toEqual(['Rent'])
  // Here the relationship leads to a part that exists but is no worksheet: the workbook itself.
  const elsewhere = relationshipsXml(['rId1', 'worksheet', 'workbook.xml'])
  // Opening has to fail with a code that callers can tell apart, because an empty sheet would pass
  // for the real content.
  await expect(describe({ sheets, parts: { 'xl/_rels/workbook.xml.rels': elsewhere } })).rejects.toMatchObject({ code: 'damaged' })
})
