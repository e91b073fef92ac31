/*
 * These tests plan saves that add, copy, rename, remove, hide or reorder sheets, and compare the
 * resulting package plan with expected markup. Each one builds a map from part paths to text,
 * adjusts single parts where a case needs it, and hands the map to the planner through `save`, or
 * to `planSave` directly when edits, row operations or a special source are involved. The
 * assertions then read the plan's replaced and added texts and its lists of added and removed
 * paths. Refusals show up as rejected promises. The last test plans no save and resolves a sheet's
 * name to the path of its part.
 */
import { expect, test } from 'vitest'
import { relationshipsXml } from '../../../../test/fakes/xlsx'
import type { PackagePlan } from '../../../office-graphics/package'
import { memorySource } from '../../../../test/fakes/memory-source'
import { planSave } from '../../../../test/fakes/saved-workbook'
import { formulaRow, testWorkbook } from '../../../../test/fakes/workbook-parts'
import type { SheetPlan } from './sheet-plan'
import { resolveWorksheetPath } from './sheet-elements'

/**
 * The rest is spread last, so whatever a test passes replaces the empty default as a whole.
 * `hiddenChanges` is optional in the plan and stays absent unless a test gives it.
 */
const plan = (rest: Partial<SheetPlan>): SheetPlan => ({
  renames: [],
  additions: [],
  removals: [],
  orderChanged: false,
  order: [],
  ...rest,
})
/**
 * For saves that change nothing but the set of sheets. Tests that also edit cells or insert rows
 * call `planSave` themselves.
 */
const save = (entries: Record<string, string>, sheetPlan: Partial<SheetPlan>): Promise<PackagePlan> =>
  planSave(entries, { sheetPlan: plan(sheetPlan) })
/**
 * Gives undefined when the workbook part was not replaced: the missing entry becomes the text
 * "undefined", in which the pattern finds nothing. The dot matches no line break, so the sheets
 * have to stand on one line.
 */
const sheetsIn = (saved: PackagePlan): string | undefined =>
  /<sheets>(.*)<\/sheets>/.exec(String(saved.replaced.get('xl/workbook.xml')))?.[1]
/**
 * Made to be spread into a partial plan next to other changes, such as a removal of the same
 * sheet.
 */
const rename = (sheetName: string, newName: string) => ({ renames: [{ sheetName, newName }] })

/**
 * `localSheetId` is a position in the list of sheets, not a `sheetId`. Name a belongs to the first
 * sheet and b to the second, so tests that move or remove sheets can see whether the scopes
 * follow.
 */
const names =
  '<definedNames><definedName name="a" localSheetId="0">Data!A1</definedName><definedName name="b" localSheetId="1">1</definedName></definedNames>'

test('sheets are renamed everywhere, also when they swap their names', async () => {
  // Two more places that name a sheet outside cell formulas: a link's location, here with quotes
  // that the name does not need, and a formula in an extension.
  const link = `<hyperlinks><hyperlink ref="A1" location="'Data'!A1"/></hyperlinks><extLst><ext><xm:f>Data!A1</xm:f></ext></extLst>`
  // The formula in Other mentions Data twice, once as a reference and once inside a string
  // literal, which has to stay. The pivot cache writes the name in capitals, so its lookup must
  // ignore case.
  const entries = testWorkbook(
    { Data: { rows: formulaRow('A1', 'Other!B1+B1') }, Other: { rows: formulaRow('A1', 'Data!B1&amp;"Data!B1"'), after: link } },
    names,
    {
      'xl/charts/chart1.xml': '<c:chartSpace><c:f>Data!$A$1</c:f></c:chartSpace>',
      'xl/tables/table1.xml': '<table><calculatedColumnFormula>Data!A1</calculatedColumnFormula></table>',
      'xl/pivotCache/pivotCacheDefinition1.xml': '<pivotCacheDefinition><worksheetSource sheet="DATA" ref="A1:B2"/></pivotCacheDefinition>',
    },
  )
  // Both renames must apply in one pass. One after the other, a reference to Data would first
  // become Other and then 'Q1 Data', and so point to the wrong sheet.
  const swapped = await save(entries, {
    renames: [
      { sheetName: 'Data', newName: 'Other' },
      { sheetName: 'Other', newName: 'Q1 Data' },
    ],
    order: ['Other', 'Q1 Data'],
  })
  // The new name has a space and therefore needs quotes in a formula. The bare B1 means the
  // formula's own sheet and gets no prefix.
  expect(swapped.replaced.get('xl/worksheets/sheet1.xml')).toContain("<f>'Q1 Data'!B1+B1</f>")
  // The expected text comes from the input by three single replacements. The first pattern
  // includes the ampersand, so it hits the reference and leaves the literal "Data!B1" alone. The
  // link loses its quotes, because Other needs none.
  expect(swapped.replaced.get('xl/worksheets/sheet2.xml')).toBe(
    entries['xl/worksheets/sheet2.xml']!.replace('Data!B1&amp;', 'Other!B1&amp;')
      .replace("'Data'!A1", 'Other!A1')
      .replace('<xm:f>Data', '<xm:f>Other'),
  )
  expect(swapped.replaced.get('xl/charts/chart1.xml')).toContain('<c:f>Other!$A$1</c:f>')
  expect(swapped.replaced.get('xl/tables/table1.xml')).toContain('>Other!A1<')
  expect(swapped.replaced.get('xl/pivotCache/pivotCacheDefinition1.xml')).toContain('sheet="Other"')
  // The name's text changes but its scope stays 0, since a rename moves no sheet.
  expect(swapped.replaced.get('xl/workbook.xml')).toContain('localSheetId="0">Other!A1')
  // Identity lies in `sheetId` and the relationship, which stay with their sheets while the names
  // change.
  expect(sheetsIn(swapped)).toBe('<sheet name="Other" sheetId="1" r:id="rId1"/><sheet name="Q1 Data" sheetId="2" r:id="rId2"/>')
})

test('new formulas mean the sheets as they are called now, old ones as they were called', async () => {
  const entries = testWorkbook({ Data: {}, Gone: {}, Other: { rows: formulaRow('A1', 'Data!B1') } })
  // Two names change hands here: Data passes from a renamed sheet to a new one, and Gone from a
  // removed sheet to a new one. For this plan `standInsOf` gives ?Data and ?Gone, which keep new
  // formulas apart from old references until those are renamed.
  const changes = {
    renames: [{ sheetName: 'Data', newName: 'Old data' }],
    additions: [{ name: 'Data' }, { name: 'Gone' }],
    removals: ['Gone'],
    order: ['Old data', 'Data', 'Gone', 'Other'],
  }
  // Covers a name that is taken over, the renamed sheet's new name, and a span of sheets whose two
  // ends are both taken over.
  const formula = "=Data!A1+'Old data'!A1+SUM(Data:Gone!A1)"
  // Rows and columns count from 0, so this is A2 and the saved formula in A1 survives beside it.
  const edit = { sheetName: 'Other', row: 1, column: 0, writeValue: true, cell: { value: null, formula } }
  const saved = await planSave(entries, { edits: [edit], sheetPlan: plan(changes) })
  // The saved Data!B1 follows its sheet to the new name, while the new formula keeps Data, which
  // now means the added sheet. The equals sign is not part of the stored text.
  expect([...String(saved.replaced.get('xl/worksheets/sheet3.xml')).matchAll(/<f>(.*?)<\/f>/g)].map(([, text]) => text)).toEqual([
    "'Old data'!B1",
    "Data!A1+'Old data'!A1+SUM(Data:Gone!A1)",
  ])
})

test('new sheets, empty or copied, get numbers that nobody has', async () => {
  // A copy must not inherit `tabSelected`, or two tabs would be selected at once.
  const view = '<sheetViews><sheetView tabSelected="1" workbookViewId="0"/></sheetViews>'
  // The hyperlink's relationship belongs in the copy, the printer settings do not. Once their
  // relationship is dropped, the `r:id` in `pageSetup` has to go too, or it would point to
  // nothing.
  const entries = testWorkbook({
    Data: {
      after: '<pageSetup orientation="portrait" r:id="rId2"/>',
      rels: relationshipsXml(['rId1', 'hyperlink', 'x'], ['rId2', 'printerSettings', 'y']),
    },
  })
  // The code name ties a sheet to its macro module and must be unique, so the copy is expected
  // without it.
  entries['xl/worksheets/sheet1.xml'] = entries['xl/worksheets/sheet1.xml']!.replace(
    '<sheetData>',
    `<sheetPr codeName="Sheet1"/>${view}<sheetData>`,
  )
  // This part belongs to no listed sheet, yet its path is taken. New parts are numbered after the
  // highest number found, so they become 8 and 9 although 2 to 6 are free.
  entries['xl/worksheets/sheet7.xml'] = '<worksheet/>'
  const saved = await save(entries, {
    additions: [{ name: 'New & old' }, { name: 'Copy', sourceSheetName: 'Data' }],
    order: ['Copy', 'Data', 'New & old'],
  })
  // Only the copy has a relationships part, because the empty sheet refers to nothing.
  expect(saved.addedEntries).toEqual(['xl/worksheets/_rels/sheet9.xml.rels', 'xl/worksheets/sheet8.xml', 'xl/worksheets/sheet9.xml'])
  expect(saved.added.get('xl/worksheets/sheet9.xml')).toBe(
    '<worksheet><sheetPr/><sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetData></sheetData><pageSetup orientation="portrait"/></worksheet>',
  )
  expect(saved.added.get('xl/worksheets/_rels/sheet9.xml.rels')).toBe(relationshipsXml(['rId1', 'hyperlink', 'x']))
  // Sheet ids and relationship ids follow the order of the additions, 2 and then 3, while the
  // elements follow the order of the tabs. The ampersand is escaped in the attribute.
  expect(sheetsIn(saved)).toBe(
    '<sheet name="Copy" sheetId="3" r:id="rId3"/><sheet name="Data" sheetId="1" r:id="rId1"/><sheet name="New &amp; old" sheetId="2" r:id="rId2"/>',
  )
  // Data moves from position 0 to 1 behind the copy, and the active tab moves with it.
  expect(saved.replaced.get('xl/workbook.xml')).toContain('activeTab="1"')
  expect(saved.replaced.get('[Content_Types].xml')).toContain('/xl/worksheets/sheet9.xml')
})

test('a copied sheet has charts, notes, tables and names of its own, which show its cells', async () => {
  const chart = (reference: string): string => `<c:chartSpace><c:f>${reference}</c:f></c:chartSpace>`
  // Only the start of the comment's id varies. The person's id is the same in original and copy,
  // as both have the same writer.
  const talk = (start: string): string => `<threadedComment ref="A1" personId="{0000000A-0000-4000}" id="{${start}-0000-4000}"/>`
  // A note for a threaded comment carries the thread's id in its author. Both parts of a copy must
  // therefore get the same new id, or the note loses its thread.
  const note = (start: string): string => `<comments><authors><author>tc={${start}-0000-4000}</author></authors></comments>`
  const sparkline = (sheet: string): string =>
    `<extLst><ext><x14:sparklineGroups><xm:f>${sheet}!A1:A9</xm:f></x14:sparklineGroups></ext></extLst>`
  const name = (sheet: string, at: number): string =>
    `<definedName name="_xlnm.Print_Area" localSheetId="${at}">${sheet}!$A$1:$C$9</definedName>`
  // The targets mix relative and absolute forms. The copy's relationships are expected in relative
  // form throughout.
  const rels = relationshipsXml(
    ['rId1', 'drawing', '../drawings/drawing1.xml'],
    ['rId2', 'comments', '/xl/comments1.xml'],
    ['rId3', 'threadedComment', '../threadedComments/threadedComment1.xml'],
    ['rId4', 'table', '../tables/table1.xml'],
  )
  // The table's formula names the table itself, so the copy has to change its name there as well
  // as in the two attributes.
  const table = (name: string, id: number): string =>
    `<table id="${id}" name="${name}" displayName="${name}" ref="A1:B3"><calculatedColumnFormula>${name}[[#This Row],[A]]</calculatedColumnFormula></table>`
  // The cell formula mixes a reference to its own sheet, the copied table in lower case, and
  // Other[A], which is not in `tableNames` and must come through unchanged.
  const entries = testWorkbook(
    { Data: { rows: formulaRow('A1', 'Data!B1+SUM(fees[A])+Other[A]'), after: sparkline('Data'), rels }, Other: {} },
    `<definedNames>${name('Data', 0)}</definedNames>`,
    {
      'xl/drawings/drawing1.xml': '<xdr:wsDr/>',
      'xl/drawings/_rels/drawing1.xml.rels': relationshipsXml(
        ['rId1', 'chart', '../charts/chart1.xml'],
        ['rId2', 'image', '../media/a.png'],
      ),
      'xl/charts/chart1.xml': chart('Data!$A$2:$A$9+Other!A1'),
      'xl/media/a.png': '',
      'xl/tables/table1.xml': table('Fees', 7),
      'xl/comments1.xml': note('FFFFFFFF'),
      'xl/threadedComments/threadedComment1.xml': talk('FFFFFFFF'),
    },
  )
  entries['[Content_Types].xml'] = '<Types><Override PartName="/xl/charts/chart1.xml" ContentType="a/chart"/></Types>'
  // The row operation addresses the new sheet as ?1, the plan's `sheetName` for it, not by its
  // final name. The inserted row must move references to the copy only. The apostrophe in the
  // final name checks that it is doubled inside quotes.
  const saved = await planSave(entries, {
    sheetPlan: plan({
      additions: [{ name: "May's", sheetName: '?1', sourceSheetName: 'Data', tableNames: { Fees: 'Fees_2' } }],
      order: ['Other', "May's", 'Data'],
    }),
    structuralOps: [{ sheetName: '?1', ops: [{ kind: 'insert-rows', index: 0, count: 1 }] }],
  })
  // The filter drops the worksheet itself but keeps its relationships, whose path has _rels
  // between the folder and the file. The table's id goes from 7 to 8, the next free one. The
  // chart's range moves from rows 2 to 9 to rows 3 to 10, while Other!A1 stays. The image is
  // shared, not copied.
  expect(Object.fromEntries([...saved.added].filter(([path]) => !path.includes('worksheets/sheet')))).toEqual({
    'xl/worksheets/_rels/sheet3.xml.rels': relationshipsXml(
      ['rId1', 'drawing', '../drawings/drawing2.xml'],
      ['rId2', 'comments', '../comments2.xml'],
      ['rId3', 'threadedComment', '../threadedComments/threadedComment2.xml'],
      ['rId4', 'table', '../tables/table2.xml'],
    ),
    'xl/tables/table2.xml': table('Fees_2', 8).replace('A1:B3', 'A2:B4'),
    'xl/drawings/drawing2.xml': '<xdr:wsDr/>',
    'xl/drawings/_rels/drawing2.xml.rels': relationshipsXml(['rId1', 'chart', '../charts/chart2.xml'], ['rId2', 'image', '../media/a.png']),
    'xl/charts/chart2.xml': chart("'May''s'!$A$3:$A$10+Other!A1"),
    'xl/comments2.xml': note('00000001'),
    'xl/threadedComments/threadedComment2.xml': talk('00000001').replace('ref="A1"', 'ref="A2"'),
  })
  expect(saved.added.get('xl/worksheets/sheet3.xml')).toContain(sparkline("'May''s'").replace('A1:A9', 'A2:A10'))
  // Data!B1 turns into the copy's own cell and moves down a row to B2. The lower-case fees is
  // still recognised as the copied table.
  expect(saved.added.get('xl/worksheets/sheet3.xml')).toContain("<f>'May''s'!B2+SUM(Fees_2[A])+Other[A]</f>")
  expect(saved.replaced.get('[Content_Types].xml')).toContain('<Override PartName="/xl/charts/chart2.xml" ContentType="a/chart"/>')
  // The original's print area only gets its new position, 2. The copy has its own at position 1,
  // with rows 1 to 9 moved to 2 to 10.
  expect(saved.replaced.get('xl/workbook.xml')).toContain(
    `<definedNames>${name('Data', 2)}${name("'May''s'", 1).replace('$A$1:$C$9', '$A$2:$C$10')}</definedNames>`,
  )
  // The original chart reads Data, where no row was inserted, so there is nothing to rewrite.
  expect([...saved.replaced.keys()]).not.toContain('xl/charts/chart1.xml')
})

test('a new sheet names its relationship where each sheet binds the prefix for it, and modules of old macros stay where they are', async () => {
  const entries = testWorkbook({ Data: {}, Module1: {}, Other: {} }, names)
  // Moves the relationship attribute to a prefix that is bound on the sheet element alone. A new
  // sheet that simply wrote `r:id`, or x without binding it, could not rely on the surrounding
  // markup. The pattern also accepts the empty id of Module1.
  const bound = (sheet: string): string => sheet.replace(/r:id="(\w*)"/, 'x:id="$1" xmlns:x="http://x/relationships"')
  const [data, module, other] = ['Data', 'Module1', 'Other'].map((name, at) =>
    bound(`<sheet name="${name}" sheetId="${at + 1}" r:id="${name === 'Module1' ? '' : `rId${at + 1}`}"/>`),
  )
  entries['xl/workbook.xml'] = entries['xl/workbook.xml']!.replace(/<sheets>.*<\/sheets>/, `<sheets>${data}${module}${other}</sheets>`)
  // Module1 is in the workbook but not in this order, and that must neither fail the save nor lose
  // the sheet.
  const saved = await save(entries, { additions: [{ name: 'New' }], orderChanged: true, order: ['Other', 'New', 'Data'] })
  const added = '<sheet name="New" sheetId="4" xmlns:x="http://x/relationships" x:id="rId4"/>'
  expect(sheetsIn(saved)).toBe(`${other}${added}${data}${module}`)
  // Name a follows Data from position 0 to position 2, behind Other and New.
  expect(saved.replaced.get('xl/workbook.xml')).toContain('name="a" localSheetId="2">')
})

test('the active tab is never a hidden one', async () => {
  const entries = testWorkbook({ Data: {}, Other: {} })
  // Once with a view that names no active tab, which means the first one, and once with no views
  // at all. Both must end in the same markup.
  for (const windows of ['<bookViews><workbookView/></bookViews>', '']) {
    const workbook = entries['xl/workbook.xml']!.replace(/<bookViews>.*<\/bookViews>/, windows)
    const change = { hiddenChanges: [{ sheetName: 'Data', hidden: true }], order: ['Data', 'Other'] }
    const saved = await save({ ...entries, 'xl/workbook.xml': workbook }, change)
    // Data at position 0 is hidden, so the active tab becomes 1. Views that are newly made have to
    // stand before the sheets, as the schema fixes the order of a workbook's children.
    expect(saved.replaced.get('xl/workbook.xml')).toContain('<bookViews><workbookView activeTab="1"/></bookViews><sheets>')
  }
})

test('a removed sheet takes along what only it uses, and its names', async () => {
  // Both drawings use the shared image, whereas the chart and the printer settings can be reached
  // only from Data. The chart's target is absolute, so the search for what Data uses has to
  // resolve that form too.
  const entries = testWorkbook(
    {
      Data: {
        rels: relationshipsXml(['rId1', 'drawing', '../drawings/drawing1.xml'], ['rId2', 'printerSettings', '../printerSettings/1.bin']),
      },
      Other: { rels: relationshipsXml(['rId1', 'drawing', '../drawings/drawing2.xml']) },
    },
    names,
    {
      'xl/drawings/drawing1.xml': '',
      'xl/drawings/_rels/drawing1.xml.rels': relationshipsXml(
        ['rId1', 'image', '../media/shared.png'],
        ['rId2', 'chart', '/xl/charts/chart1.xml'],
      ),
      'xl/drawings/drawing2.xml': '',
      'xl/drawings/_rels/drawing2.xml.rels': relationshipsXml(['rId1', 'image', '../media/shared.png']),
      'xl/media/shared.png': '',
      'xl/charts/chart1.xml': '<c:chartSpace><c:f>Data!A1</c:f></c:chartSpace>',
      'xl/printerSettings/1.bin': 'the name of a printer',
    },
  )
  const saved = await save(entries, { removals: ['Data'], order: ['Other'] })
  // The shared image is missing from this list because the drawing on Other still needs it.
  expect(saved.removedEntries).toEqual([
    'xl/charts/chart1.xml',
    'xl/drawings/_rels/drawing1.xml.rels',
    'xl/drawings/drawing1.xml',
    'xl/printerSettings/1.bin',
    'xl/worksheets/_rels/sheet1.xml.rels',
    'xl/worksheets/sheet1.xml',
  ])
  // Name a goes with its sheet. Name b keeps its sheet, which moves from position 1 to 0, so its
  // scope has to be lowered or it would point past the end.
  expect(saved.replaced.get('xl/workbook.xml')).toContain(
    '</sheets><definedNames><definedName name="b" localSheetId="0">1</definedName></definedNames>',
  )
  // The remaining relationship keeps its id rId2, because the workbook's sheet element refers to
  // it.
  expect(saved.replaced.get('xl/_rels/workbook.xml.rels')).toBe(relationshipsXml(['rId2', 'worksheet', 'worksheets/sheet2.xml']))
  expect(saved.replaced.get('[Content_Types].xml')).toBe('<Types><Override PartName="/xl/worksheets/sheet2.xml"/></Types>')
})

test('a sheet goes with its pivot tables, and with what these remember unless others need it', async () => {
  const caches = (...numbers: number[]): string =>
    `<pivotCaches>${numbers.map(number => `<pivotCache cacheId="${number}" r:id="rIdP${number}"/>`).join('')}</pivotCaches>`
  // The slice gives pivot table 1 both caches and pivot table 2 only the second. Removing Data
  // therefore leaves cache 1 without a user, while cache 2 is still in use.
  const table = (number: number): [string, string] => [
    `xl/pivotTables/_rels/pivotTable${number}.xml.rels`,
    relationshipsXml(
      ...[1, 2]
        .slice(number - 1)
        .map((cache): [string, string, string] => [
          `rId${cache}`,
          'pivotCacheDefinition',
          `../pivotCache/pivotCacheDefinition${cache}.xml`,
        ]),
    ),
  ]
  const sheet = (...numbers: number[]): string =>
    relationshipsXml(
      ...numbers.map((number): [string, string, string] => [`rId${number}`, 'pivotTable', `../pivotTables/pivotTable${number}.xml`]),
    )
  const entries = testWorkbook({ Data: { rels: sheet(1) }, Other: { rels: sheet(2) } }, caches(1, 2), {
    'xl/pivotTables/pivotTable1.xml': '',
    'xl/pivotTables/pivotTable2.xml': '',
    ...Object.fromEntries([table(1), table(2)]),
    'xl/pivotCache/pivotCacheDefinition1.xml': '<p><worksheetSource sheet="Data"/></p>',
    'xl/pivotCache/_rels/pivotCacheDefinition1.xml.rels': relationshipsXml(['rId1', 'pivotCacheRecords', 'pivotCacheRecords1.xml']),
    'xl/pivotCache/pivotCacheRecords1.xml': '',
    'xl/pivotCache/pivotCacheDefinition2.xml': '<p><worksheetSource sheet="Other"/></p>',
  })
  // The workbook has to reach the caches under the ids that `caches` writes, so its relationships
  // are replaced as a whole, worksheets included.
  entries['xl/_rels/workbook.xml.rels'] = relationshipsXml(
    ['rId1', 'worksheet', 'worksheets/sheet1.xml'],
    ['rId2', 'worksheet', 'worksheets/sheet2.xml'],
    ['rIdP1', 'pivotCacheDefinition', 'pivotCache/pivotCacheDefinition1.xml'],
    ['rIdP2', 'pivotCacheDefinition', 'pivotCache/pivotCacheDefinition2.xml'],
  )
  const saved = await save(entries, { removals: ['Data'], order: ['Other'] })
  // Cache 1 goes with its records and relationships. That it reads from Data does not stop the
  // removal, as it disappears in the same save.
  expect(saved.removedEntries.filter(path => path.includes('pivot'))).toEqual([
    'xl/pivotCache/_rels/pivotCacheDefinition1.xml.rels',
    'xl/pivotCache/pivotCacheDefinition1.xml',
    'xl/pivotCache/pivotCacheRecords1.xml',
    'xl/pivotTables/_rels/pivotTable1.xml.rels',
    'xl/pivotTables/pivotTable1.xml',
  ])
  // The workbook's list and its relationships must lose the cache together, or one would refer to
  // something that is gone.
  expect(saved.replaced.get('xl/workbook.xml')).toContain(caches(2))
  expect(saved.replaced.get('xl/_rels/workbook.xml.rels')).not.toContain('rIdP1')
})

test('charts, rules and names say so when the sheet goes that they read', async () => {
  const rule = (formula: string): string => `<conditionalFormatting><cfRule><formula>${formula}</formula></cfRule></conditionalFormatting>`
  // Hides the constant of the same name above. These names have no `localSheetId`, so they outlast
  // the removed sheet.
  const names = (formula: string): string => `<definedNames><definedName name="x">${formula}</definedName></definedNames>`
  const chart = (formula: string): string => `<c:chartSpace><c:f>${formula}</c:f></c:chartSpace>`
  // The rule writes the sheet's name in small letters and must be recognised all the same.
  const entries = testWorkbook(
    { 'My Data': {}, Other: { after: rule("'my data'!$A$1&gt;Other!$A$1") } },
    names("SUM('My Data'!$A$1:$B$2,Other!$A$1)"),
    {
      'xl/charts/chart1.xml': chart("'My Data'!$A$1:$A$3"),
    },
  )
  const saved = await save(entries, { removals: ['My Data'], order: ['Other'] })
  // The whole reference becomes #REF!, sheet and cells together, and what reads Other stays. Cell
  // formulas are treated more strictly: the next test expects a removal to be refused because of
  // them.
  expect(saved.replaced.get('xl/worksheets/sheet2.xml')).toContain(rule('#REF!&gt;Other!$A$1'))
  expect(saved.replaced.get('xl/workbook.xml')).toContain(names('SUM(#REF!,Other!$A$1)'))
  expect(saved.replaced.get('xl/charts/chart1.xml')).toBe(chart('#REF!'))
})

test('what would break the workbook is refused before anything is written', async () => {
  // `other` holds the rows of Other and `rels` the relationships of Data, the sheet that most
  // cases try to remove.
  const book = (other: string, extra: Record<string, string> = {}, rels?: string, workbook = ''): Record<string, string> =>
    testWorkbook({ Data: { rels }, Other: { rows: other } }, workbook, extra)
  const nameFor = (formula: string): string => `<definedNames><definedName name="x">${formula}</definedName></definedNames>`
  const removal = { removals: ['Data'], order: ['Other'] }
  const table = { 'xl/tables/table1.xml': '<table displayName="Sales"/>' }
  // Each case is a workbook, a plan and a part of the expected message, or undefined where the
  // save must go through. Those exceptions guard against refusing too much: a sheet's name inside
  // a string literal is no reference, and Other!Sales is a name on another sheet, not the table
  // Sales.
  for (const [entries, sheetPlan, message] of [
    [book(formulaRow('A1', 'SUM(Data!A:A)')), removal, `Another sheet's formulas reference "Data" — deleting it is not allowed.`],
    [book(formulaRow('A1', '"Data!A1"')), removal, undefined],
    [
      book('', { 'pivotCache/pivotCacheDefinition1.xml': '<p><worksheetSource sheet="data"/></p>' }),
      removal,
      'A pivot table reads its source data from "Data"',
    ],
    [
      book(formulaRow('A1', 'SUM(sales[Amount])'), table, relationshipsXml(['rId1', 'table', '../tables/table1.xml'])),
      removal,
      `Another sheet's formulas use table "Sales" on "Data"`,
    ],
    [
      book('', table, relationshipsXml(['rId1', 'table', '../tables/table1.xml']), nameFor('SUM(sales[Amount])')),
      removal,
      `A workbook defined name uses table "Sales" on "Data"`,
    ],
    [book('', table, relationshipsXml(['rId1', 'table', '../tables/table1.xml']), nameFor('Other!Sales')), removal, undefined],
    [book('', { 'xl/slicerCaches/s.xml': '' }, relationshipsXml(['rId1', 'pivotTable', 'x'])), removal, 'carries a pivot table'],
    [book('', {}, relationshipsXml(['rId1', 'slicer', 'x'])), removal, 'carries a part this build cannot delete safely'],
    [book(''), { removals: ['Data', 'Other'] }, 'A workbook needs at least one visible sheet.'],
    [book(''), { removals: ['Data'], ...rename('Data', 'X'), order: ['Other'] }, 'cannot be renamed and removed in one save'],
    [book(''), { ...rename('Data', 'OTHER'), order: ['OTHER', 'Other'] }, 'Two sheets would end up with the same name — aborted.'],
    [book(''), { ...rename('Data', 'a/b'), order: ['a/b', 'Other'] }, 'contains a forbidden character'],
    [book(''), { ...rename('Gone', 'X'), order: ['Data', 'Other'] }, 'Sheet "Gone" was not found in the workbook.'],
    [book(''), { orderChanged: true, order: ['Data', 'Data'] }, 'The sheet order does not match the final sheet set.'],
    [
      book(''),
      {
        hiddenChanges: [
          { sheetName: 'Data', hidden: true },
          { sheetName: 'Other', hidden: true },
        ],
        order: ['Data', 'Other'],
      },
      'at least one visible sheet',
    ],
    [
      book(''),
      { removals: ['Data'], hiddenChanges: [{ sheetName: 'Data', hidden: true }], order: ['Other'] },
      'was not found for a visibility change',
    ],
    [
      book('', table, relationshipsXml(['rId1', 'table', '../tables/table1.xml'])),
      { additions: [{ name: 'C', sourceSheetName: 'Data' }], order: ['Data', 'Other', 'C'] },
      'duplicating it is not supported yet',
    ],
  ] as [Record<string, string>, Partial<SheetPlan>, string | undefined][]) {
    // Not awaited here, so that a rejection reaches the assertion instead of ending the test.
    const saved = save(entries, sheetPlan)
    // `toThrow` with a string looks for it anywhere in the message, so a fragment is enough. The
    // message also labels the assertion, which tells the cases apart when one fails.
    if (message === undefined) await expect(saved).resolves.toBeDefined()
    else await expect(saved, message).rejects.toThrow(message)
  }
})

test('a part that is too large to load stops a rename or removal only when it may name the sheet', async () => {
  // The markup holds the name as R&amp;D, so a plain search for R&D would miss it.
  // `searchableName` splits at such characters and gives R for this name, which the text does
  // contain.
  const entries = testWorkbook({ 'R&D': {}, Other: { rows: formulaRow('A1', "'R&amp;D'!A1") }, Third: {} })
  // Only the second sheet counts as too large to rewrite. It mentions the first sheet but not the
  // third.
  const source = { ...memorySource(entries), canPatch: (name: string) => name !== 'xl/worksheets/sheet2.xml' }
  const renamed = (sheetName: string, order: string[]): Promise<PackagePlan> =>
    planSave(source, { sheetPlan: plan({ ...rename(sheetName, 'New'), order }) })
  await expect(renamed('R&D', ['New', 'Other', 'Third'])).rejects.toThrow(
    'xl/worksheets/sheet2.xml references "R&D" but is too large to rewrite',
  )
  // Nothing in the large part can mean Third, so the same restriction does not stop this rename.
  expect(sheetsIn(await renamed('Third', ['R&D', 'Other', 'New']))).toContain('name="New"')
})

test('a sheet is found by its exact name, however its target is written', async () => {
  const at = (target: string): Promise<string> =>
    resolveWorksheetPath(
      memorySource({ ...testWorkbook({ Data: {} }), 'xl/_rels/workbook.xml.rels': relationshipsXml(['rId1', 'worksheet', target]) }),
      'Data',
    )
  // Targets count from the workbook's folder, or from the package's root with a leading slash. The
  // third form means the root without saying so, and would lead to xl/xl/worksheets/a.xml if its
  // prefix were not cut off first.
  for (const target of ['worksheets/a.xml', '/xl/worksheets/a.xml', 'xl/worksheets/a.xml', './worksheets/a.xml'])
    expect(await at(target)).toBe('xl/worksheets/a.xml')
  // Unlike references in formulas and pivot caches, this lookup compares names exactly, capital
  // letters included.
  await expect(resolveWorksheetPath(memorySource(testWorkbook({ Data: {} })), 'data')).rejects.toThrow(
    'Sheet "data" was not found in workbook.xml.',
  )
})
