/*
 * Saves tables into small workbooks built in memory and compares the XML that results. The helpers
 * build table requests, cells and rows, and each test passes them through `openXlsx` and
 * `saveInto`. Between them the tests follow a new table through its part, its relationship and its
 * sheet, then the naming of columns, then the refusals. Several tests save into the same archive
 * twice, so the later step depends on what the earlier one left there.
 */
import { expect, test } from 'vitest'
import { packageProblems } from '../../../../test/fakes/package-problems'
import { openXlsx, saveInto, type ZipArchive } from '../../../../test/fakes/saved-workbook'
import { relationshipsXml } from '../../../../test/fakes/xlsx'
import type { WorkbookTableAdd } from '../../contract'
import { parseA1Area } from '../../package'

const TABLE = 'xl/tables/table1.xml'
const SHEET = 'xl/worksheets/sheet1.xml'
/**
 * Gives three cell styles: 0 is plain, 1 has the custom format mmm-yy, and 2 has number format 14,
 * the built-in short date.
 */
const STYLES =
  '<numFmts count="1"><numFmt numFmtId="170" formatCode="mmm-yy"/></numFmts><fonts><font/></fonts><fills><fill/></fills>' +
  '<cellXfs><xf/><xf numFmtId="170"/><xf numFmtId="14"/></cellXfs>'

/**
 * A valid request by default. `rest` comes last and can override each field, the name included.
 */
const table = (ref: string, columnNames: string[], rest: Partial<WorkbookTableAdd> = {}) => ({
  sheetName: 'Data',
  area: parseA1Area(ref)!,
  name: 'Sales',
  columnNames,
  bandedRows: true,
  ...rest,
})
/**
 * The content goes in as it is, so callers must write entities such as &lt; themselves.
 */
const text = (address: string, content: string): string => `<c r="${address}" t="inlineStr"><is><t>${content}</t></is></c>`
const header = (...cells: string[]): string => `<row r="1">${cells.join('')}</row>`
/**
 * Returns names as they stand in the attribute, still escaped, so _x000A_ is not turned back into
 * a line break.
 */
const columnsIn = async (archive: ZipArchive): Promise<string[]> =>
  Array.from((await archive.text(TABLE))!.matchAll(/<tableColumn id="\d+" name="(.*?)"/g), ([, name]) => name!)

// The stored table belongs to the other sheet, which shows that ids and part names are counted
// over the whole workbook: id 7 leads to 8 and table4.xml to table5.xml.
test('a new table has the next free id and name, and its sheet lists it', async () => {
  const archive = await openXlsx({
    sheets: { Data: `<sheetData>${header(text('A1', 'Region'), text('B1', '&lt;Net&gt;'))}</sheetData><extLst/>`, Other: '' },
    parts: {
      'xl/worksheets/_rels/sheet2.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table4.xml']),
      'xl/tables/table4.xml': '<table id="7" name="old" displayName="Old"><tableColumns/></table>',
    },
  })
  const old = (await archive.text(SHEET))!
  const plan = await saveInto(archive, {
    tableAdditions: [table('A1:B3', ['Region', '<Net>'], { style: 'TableStyleDark1', bandedRows: false })],
  })
  // The first sheet had no relationships, so their part is new as well.
  expect(plan.addedEntries).toEqual(['xl/tables/table5.xml', 'xl/worksheets/_rels/sheet1.xml.rels'])
  expect(await archive.text('xl/tables/table5.xml')).toBe(
    '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<table xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" ' +
      'id="8" name="Sales" displayName="Sales" ref="A1:B3" totalsRowShown="0"><autoFilter ref="A1:B3"/><tableColumns count="2">' +
      '<tableColumn id="1" name="Region"/><tableColumn id="2" name="&lt;Net&gt;"/></tableColumns><tableStyleInfo name="TableStyleDark1" ' +
      'showFirstColumn="0" showLastColumn="0" showRowStripes="0" showColumnStripes="0"/></table>',
  )
  // Apart from the list of tables, put in front of `extLst`, the sheet must stay as it was to the
  // letter.
  expect(await archive.text(SHEET)).toBe(old.replace('<extLst/>', '<tableParts count="1"><tablePart r:id="rId1"/></tableParts><extLst/>'))
  // A second save has to extend the existing list and its count rather than start another.
  await saveInto(archive, { tableAdditions: [table('D1:D3', ['x'], { name: 'Next' })] })
  expect(await archive.text(SHEET)).toContain(
    '<tableParts count="2"><tablePart r:id="rId1"/><tablePart r:id="rId2"/></tableParts><extLst/>',
  )
  expect(await packageProblems(archive)).toEqual([])
})

// Puts one kind of header cell in each column from A to I, with G left out, and asks for names
// that partly disagree with the cells.
test('columns are named as their header cells are saved, which become texts', async () => {
  // The serial 45323 is 1 February 2024. C1 and D1 hold the same number and differ just in style,
  // which is why they end up with different names.
  const cells = [
    text('A1', 'a&#10;b _x0041_'),
    '<c r="B1"><v>2024</v></c>',
    '<c r="C1" s="1"><v>45323</v></c>',
    '<c r="D1" s="2"><v>45323</v></c>',
    '<c r="E1"><f>A2</f></c>',
    '<c r="F1" t="b"><v>1</v></c>',
    '<c r="H1" t="s"><v>1</v></c>',
    text('I1', 'column1'),
  ]
  const archive = await openXlsx({
    sheets: { Data: header(...cells) },
    styles: STYLES,
    sharedStrings: '<si/><si><r><t>Sha</t></r><r><t>red</t></r><rPh sb="0" eb="1"><t>x</t></rPh></si>',
  })
  // Writes A1 in the same save, so the new table must take its name from the edited cell and not
  // from the stored text.
  const edit = { sheetName: 'Data', row: 0, column: 0, writeValue: true, cell: { value: 'Area\n1' } }
  // Requests that lose to the cells: "gone" gives way to the date shown in D1, and "old" to a
  // generated name, as G1 is empty. "fev-24" is kept for the custom date format, and "Total" for
  // the formula that has no stored value.
  const asked = ['a b', '2024', 'fev-24', 'gone', 'Total', 'TRUE', 'old', 'Shared', 'column1']
  await saveInto(archive, { edits: [edit], tableAdditions: [table('A1:I2', asked)] })
  // G becomes Column2 because I1 already holds "column1", and names are compared without regard to
  // case. H joins the two text runs "Sha" and "red" and leaves out the phonetic text.
  expect(await columnsIn(archive)).toEqual(['Area_x000A_1', '2024', 'fev-24', '2/1/2024', 'Total', 'TRUE', 'Column2', 'Shared', 'column1'])
  const row = /<row r="1">.*?<\/row>/s.exec((await archive.text(SHEET))!)![0]
  // Reduces each cell to column, style, type and content, joined by bars. A cell without a style
  // leaves the second place empty.
  const shown = Array.from(row.matchAll(/<c r="(.)1"(?: s="(\d)")? t="(\w+)">(?:<is><t[^>]*>|<v>)([^<]*)/g), found =>
    found.slice(1).join('|'),
  )
  // Styles stay on the cells that become texts. H1 was a text already and keeps its index into the
  // shared strings.
  expect(shown).toEqual([
    'A||inlineStr|Area\n1',
    'B||inlineStr|2024',
    'C|1|inlineStr|fev-24',
    'D|2|inlineStr|2/1/2024',
    'E||inlineStr|Total',
    'F||inlineStr|TRUE',
    'G||inlineStr|Column2',
    'H||s|1',
    'I||inlineStr|column1',
  ])
})

test('a table that readers would not accept, or that stands in the way, is refused', async () => {
  // The filter inside the custom view covers A1:B2 and must not count. The case with two tables
  // proves it: its first table at A1:A2 has to get through before the second can fail on its name.
  const sheet =
    `<sheetData>${header(text('A1', 'x'), text('B1', ' X'))}</sheetData><autoFilter ref="$F$1:$G$9"/>` +
    '<customSheetViews><customSheetView><autoFilter ref="A1:B2"/></customSheetView></customSheetViews>' +
    '<mergeCells><mergeCell ref="J1:K1"/></mergeCells><tableParts/>'
  // `name` and `displayName` differ here, so the request for "old" can collide with the display
  // name alone.
  const parts = {
    'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
    [TABLE]: '<table id="1" name="T" displayName="OLD" ref="D5:D9"><tableColumns/></table>',
  }
  const workbook = '<definedNames><definedName name="rates">1</definedName></definedNames>'
  // The ranges touch the obstacle in a single cell or column edge, such as M5 for the two new
  // tables and G9 for the filter, so an error of one row or column would show.
  for (const [added, message] of [
    [[table('A1:A2', ['x'], { name: 'Q1' })], '"Q1" is not a valid table name.'],
    [[table('A1:A1', ['x'])], 'Table "Sales" needs a header row plus at least one data row.'],
    [[table('A1:B2', ['x'])], 'Table "Sales" spans 2 columns but has 1 column names.'],
    [[table('A1:A2', ['x'], { name: 'old' })], 'Table name "old" is already taken in this workbook.'],
    [[table('A1:A2', ['x']), table('B1:B2', ['x'], { name: 'SALES' })], 'Table name "SALES" is already taken in this workbook.'],
    [[table('A1:A2', ['x'], { name: 'Rates' })], 'Table name "Rates" collides with a defined name in the workbook.'],
    [[table('C4:D5', ['x', 'y'])], 'Table "Sales" overlaps an existing table (D5:D9).'],
    [[table('M1:M5', ['x']), table('M5:M9', ['x'], { name: 'Next' })], 'Table "Next" overlaps an existing table (M1:M5).'],
    [[table('G9:G10', ['x'])], 'Table "Sales" overlaps the sheet auto-filter ($F$1:$G$9) — clear it first.'],
    [[table('J1:J2', ['x'])], 'Table "Sales" overlaps merged cells (J1:K1) — unmerge them first.'],
  ] as const) {
    // A fresh archive for each case keeps one refusal from influencing the next.
    const archive = await openXlsx({ sheets: { Data: sheet }, workbook, parts })
    await expect(saveInto(archive, { tableAdditions: added }), message).rejects.toThrow(message)
  }
})

test('a new name that a table has is refused, also one of the same save', async () => {
  const names = (...list: string[]) => ({ names: list.map(name => ({ name, formula: '1' })), preserveNames: [] })
  const archive = await openXlsx({ sheets: { Data: header(text('A1', 'x')) } })
  // The table is "Sales" and the defined name "SALES", so the check has to ignore case and see a
  // table that this very save adds.
  const both = { tableAdditions: [table('A1:A2', ['x'])], definedNamesState: names('SALES') }
  await expect(saveInto(archive, both)).rejects.toThrow('The name "SALES" is already taken by a table.')
  // The same table is accepted now, which also shows that the refused save left no table behind.
  await saveInto(archive, { ...both, definedNamesState: names('Rate') })
  // "Rate" is defined by now and passes, so the refusal is due to "Sales".
  await expect(saveInto(archive, { definedNamesState: names('Rate', 'Sales') })).rejects.toThrow('The name "Sales" is already taken')
})
