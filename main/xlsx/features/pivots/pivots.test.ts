/*
 * Saves pivot tables into a small workbook held in memory and checks the parts that come out.
 * `withPivots` fills partial tables up from `PIVOT`, and `saved` has the changes planned and
 * returns the entries as they would be afterwards. The tests compare that XML as text, read it
 * back with `parsePivotDefinition`, or pass it to `pivotProblems` for broken references. Some of
 * them alter entries between two saves, as another program would. No entries are changed in place,
 * so the tests can share the constants.
 */
import { expect, test } from 'vitest'
import { PivotAddError, PivotExpandError, parsePivotDefinition, setPivotRefreshOnLoad } from '.'
import { schemaProblems, type ContentModels } from '../../../../test/fakes/schema'
import { testWorkbook } from '../../../../test/fakes/workbook-parts'
import { memorySource } from '../../../../test/fakes/memory-source'
import { attrsOf, childrenOf, collectNodes, xmlParser } from '../../../office-graphics/xml'
import { WORKBOOK_FEATURES } from '..'
import { planCellEditsToXlsx, type PivotAddition, type PivotRefreshUpdate, type WorkbookChanges } from '../../package'

type Entries = Record<string, string>

/**
 * The paths that the first table of a workbook gets. A second table gets parts with the number 2,
 * which the tests on shared caches count on.
 */
const TABLE = 'xl/pivotTables/pivotTable1.xml'
const CACHE = 'xl/pivotCache/pivotCacheDefinition1.xml'
const RECORDS = 'xl/pivotCache/pivotCacheRecords1.xml'

/**
 * The children of an element in the order in which they may stand: "?" marks those that may be
 * missing, and "|" parts alternatives. `pivotProblems` holds the table and the cache definition
 * against these, but not the records.
 */
const MODELS: ContentModels = {
  pivotTableDefinition:
    'location pivotFields? rowFields? rowItems? colFields? colItems? pageFields? dataFields? formats? conditionalFormats? chartFormats? ' +
    'pivotHierarchies? pivotTableStyleInfo? filters? rowHierarchiesUsage? colHierarchiesUsage? extLst?',
  pivotField: 'items? autoSortScope? extLst?',
  filter: 'autoFilter extLst?',
  filterColumn: '(filters|top10|customFilters|dynamicFilter)?',
  pivotCacheDefinition: 'cacheSource cacheFields cacheHierarchies? kpis? extLst?',
  cacheField: 'sharedItems? fieldGroup? extLst?',
}

/** Region, Month, Sales: a header and three rows, the last without a sale. */
const ROWS =
  '<row r="1"><c r="A1"/></row>' +
  ['North|Jan|10', 'South|Jan|20.5', 'South|Feb|']
    .map((row, at) => {
      // The last row splits into an empty `sales`, and `sales && ...` then adds no cell at all. C4
      // is missing rather than empty, which the records tell as `<m/>`.
      const [region, month, sales] = row.split('|')
      const text = (column: string, value = ''): string => `<c r="${column}${at + 2}" t="str"><v>${value}</v></c>`
      // `at` counts from 0 and row 1 is the header, so the data stands in rows 2 to 4.
      return `<row r="${at + 2}">${text('A', region)}${text('B', month)}${sales && `<c r="C${at + 2}"><v>${sales}</v></c>`}</row>`
    })
    .join('')

/**
 * "Out" is the second sheet, hence `sheet2.xml.rels` in the first test. "More" gives a second
 * table a sheet of its own.
 */
const WORKBOOK = testWorkbook({ Data: { rows: ROWS }, Out: {}, More: {} })

/**
 * Rows and columns count from 0 and the ends are included: the source is A1:C4 and the location
 * A3:B6. The "&" in the name shows whether names are escaped in XML.
 */
const PIVOT: PivotAddition = {
  sheetName: 'Out',
  sourceSheetName: 'Data',
  sourceArea: { startRow: 0, startColumn: 0, endRow: 3, endColumn: 2 },
  location: { startRow: 2, startColumn: 0, endRow: 5, endColumn: 1 },
  name: 'P&1',
  fieldNames: ['Region', 'Month', 'Sales'],
  rowFieldIndices: [0],
  rowItems: ['North', 'South'],
  values: [{ fieldIndex: 2, agg: 'sum', numFmt: '#,##0' }],
}
const MONTHS = ['Jan', 'Feb']
/**
 * Members go from the outermost level inwards. A "default" line is a subtotal and names just the
 * levels down to the one it sums up.
 */
const line = (t: 'data' | 'default', ...members: number[]) => ({ t, members })

/**
 * Lays the plan over the entries as a copy: replaced and added parts win over the old ones, and
 * removed ones are dropped last. The result can go into another save.
 */
async function saved(entries: Entries, changes: Partial<WorkbookChanges>): Promise<Entries> {
  const plan = await planCellEditsToXlsx(memorySource(entries), { edits: [], ...changes }, WORKBOOK_FEATURES)
  const after = { ...entries, ...Object.fromEntries([...plan.replaced, ...plan.added]) } as Entries
  for (const path of plan.removedEntries) delete after[path]
  return after
}
/**
 * Several tables go into one save, so their part numbers and names are settled together.
 */
const withPivots = (...pivots: Partial<PivotAddition>[]): Promise<Entries> =>
  saved(WORKBOOK, { pivotAdditions: pivots.map(pivot => ({ ...PIVOT, ...pivot })) })

test('a new pivot table comes with its cache, and both are known to whom they belong', async () => {
  const after = await withPivots({})
  const namespaces =
    'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"'
  const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
  // Region lies on an axis, so its values are numbers of shared items: "South" is `x` with 1.
  // Month is on no axis and keeps its text in the record.
  expect(after[RECORDS]).toBe(
    `${declaration}<pivotCacheRecords ${namespaces} count="3"><r><x v="0"/><s v="Jan"/><n v="10"/></r>` +
      '<r><x v="1"/><s v="Jan"/><n v="20.5"/></r><r><x v="1"/><s v="Feb"/><m/></r></pivotCacheRecords>',
  )
  // Sales tells its kinds and its bounds, 10 and 20.5, without listing items. The blank of the
  // last row shows as `containsBlank`.
  expect(after[CACHE]).toBe(
    `${declaration}<pivotCacheDefinition ${namespaces} r:id="rId1" refreshedBy="dovetrail" createdVersion="8" refreshedVersion="8" ` +
      'minRefreshableVersion="3" recordCount="3"><cacheSource type="worksheet"><worksheetSource ref="A1:C4" sheet="Data"/></cacheSource>' +
      '<cacheFields count="3"><cacheField name="Region" numFmtId="0"><sharedItems count="2"><s v="North"/><s v="South"/></sharedItems></cacheField>' +
      '<cacheField name="Month" numFmtId="0"><sharedItems/></cacheField><cacheField name="Sales" numFmtId="0">' +
      '<sharedItems containsString="0" containsBlank="1" containsNumber="1" minValue="10" maxValue="20.5"/></cacheField></cacheFields></pivotCacheDefinition>',
  )
  // The field has three items for two members, as the subtotal item counts too. Member 0 is
  // written as a bare `<x/>`, and the format "#,##0" is the built-in number 3.
  expect(after[TABLE]).toBe(
    `${declaration}<pivotTableDefinition xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" name="P&amp;1" cacheId="1" ` +
      'applyNumberFormats="0" applyBorderFormats="0" applyFontFormats="0" applyPatternFormats="0" applyAlignmentFormats="0" applyWidthHeightFormats="1" ' +
      'dataCaption="Values" updatedVersion="8" createdVersion="8" minRefreshableVersion="3" useAutoFormatting="1" itemPrintTitles="1" ' +
      'outline="1" outlineData="1" multipleFieldFilters="0"><location ref="A3:B6" firstHeaderRow="1" firstDataRow="1" firstDataCol="1"/>' +
      '<pivotFields count="3"><pivotField axis="axisRow" showAll="0"><items count="3"><item x="0"/><item x="1"/><item t="default"/></items></pivotField>' +
      '<pivotField showAll="0"/><pivotField dataField="1" showAll="0"/></pivotFields><rowFields count="1"><field x="0"/></rowFields>' +
      '<rowItems count="3"><i><x/></i><i><x v="1"/></i><i t="grand"><x/></i></rowItems><colItems count="1"><i/></colItems>' +
      '<dataFields count="1"><dataField name="Sum of Sales" fld="2" baseField="0" baseItem="0" numFmtId="3"/></dataFields>' +
      '<pivotTableStyleInfo name="PivotStyleLight16" showRowHeaders="1" showColHeaders="1" showRowStripes="0" showColStripes="0" showLastColumn="1"/>' +
      '</pivotTableDefinition>',
  )
  // A reader finds the parts along this chain: from sheet to table, from table to cache, and from
  // cache to records. The workbook must know the cache as well. The targets are relative to the
  // folder of their owner.
  for (const [owner, target] of [
    ['xl/worksheets/_rels/sheet2.xml.rels', '../pivotTables/pivotTable1.xml'],
    ['xl/pivotTables/_rels/pivotTable1.xml.rels', '../pivotCache/pivotCacheDefinition1.xml'],
    ['xl/pivotCache/_rels/pivotCacheDefinition1.xml.rels', 'pivotCacheRecords1.xml'],
    ['xl/_rels/workbook.xml.rels', 'pivotCache/pivotCacheDefinition1.xml'],
  ] as const) {
    expect(after[owner]).toContain(`Target="${target}"`)
  }
  // The list of caches has to come after the sheets, as the order of the workbook's children is
  // fixed.
  expect(after['xl/workbook.xml']).toMatch(/<\/sheets>.*<pivotCaches><pivotCache cacheId="1" [^>]*r:id="rId4"\/><\/pivotCaches>/)
  for (const path of [TABLE, CACHE, RECORDS]) expect(after['[Content_Types].xml']).toContain(`PartName="/${path}"`)
})

test('dates of a workbook that counts from 1904 are gathered by their own years', async () => {
  // The sales 10 and 20.5 serve as days here. Counted from 1904 they fall into January 1904,
  // whereas counted from 1900 they would miss the one row item "1904".
  const workbook = WORKBOOK['xl/workbook.xml']!.toString().replace('<sheets>', '<workbookPr date1904="1"/><sheets>')
  const groupings = [{ kind: 'date', fieldIndex: 2, dateUnit: 'year' } as const]
  const pivot = { ...PIVOT, rowFieldIndices: [2], rowItems: ['1904'], values: [{ fieldIndex: 0, agg: 'count' } as const], groupings }
  const after = await saved({ ...WORKBOOK, 'xl/workbook.xml': workbook }, { pivotAdditions: [pivot] })
  expect(after[RECORDS]).toContain('<r><s v="North"/><s v="Jan"/><x v="0"/></r>')
})

test('groups stay groups in other programs, which fill the table anew', async () => {
  // 45,300 and 45,310.5 lie in January 2024 and 45,400 in April. The second column holds 0, 60 and
  // 120, one value for each range of 50.
  const days = [45_300, 45_310.5, 45_400].map(
    (day, at) => `<row r="${at + 2}"><c r="A${at + 2}"><v>${day}</v></c><c r="B${at + 2}"><v>${at * 60}</v></c></row>`,
  )
  const workbook = testWorkbook({ Data: { rows: days.join('') }, Out: {} })
  const pivot = {
    ...PIVOT,
    fieldNames: ['Day', 'Net'],
    sourceArea: { ...PIVOT.sourceArea, endColumn: 1 },
    values: [{ fieldIndex: 1, agg: 'sum' as const }],
  }
  // `shown` counts the groups and the two outer items: 12 + 2 for months, 4 + 2 for quarters, 3 +
  // 2 for ranges. `lines` start at 1 because the item before the first group takes place 0.
  // Records then point at the single source values, 0 to 2. Without native groups they point at
  // the labels instead, so both January days have 0.
  for (const [groupings, rowItems, steps, shown, lines, records] of [
    [[{ kind: 'date', fieldIndex: 0, dateUnit: 'month' }], ['Jan', 'Apr'], 'groupBy="months"', 14, [1, 4], ['0', '1', '2']],
    [[{ kind: 'date', fieldIndex: 0, dateUnit: 'quarter' }], ['Q1', 'Q2'], 'groupBy="quarters"', 6, [1, 2], ['0', '1', '2']],
    [
      [{ kind: 'range', fieldIndex: 1, rangeStep: 50 }],
      ['0-50', '50-100', '100-150'],
      'startNum="0" endNum="150" groupInterval="50"',
      5,
      [1, 2, 3],
      ['0', '1', '2'],
    ],
    // The format has no such groups.
    [[{ kind: 'date', fieldIndex: 0, dateUnit: 'yearMonth' }], ['2024-01', '2024-04'], undefined, 2, [0, 1], ['0', '0', '1']],
  ] as const) {
    const [{ fieldIndex }] = groupings
    const after = await saved(workbook, {
      pivotAdditions: [{ ...pivot, rowFieldIndices: [fieldIndex], rowItems: [...rowItems], groupings: [...groupings] }],
    })
    expect(pivotProblems(after)).toEqual([])
    if (steps) expect(after[CACHE]).toMatch(new RegExp(`<fieldGroup base="${fieldIndex}"><rangePr [^>]*${steps}`))
    expect([...after[RECORDS]!.matchAll(/<x v="(\d+)"/g)].map(([, place]) => place)).toEqual(records)
    const { fields, fieldItems, rowLines, unsupported } = parsePivotDefinition(after[TABLE]!, after[CACHE]!)
    // The last line is the grand total, which stands for no group.
    expect([fieldItems[fieldIndex]!.length, rowLines.slice(0, -1).map(({ members }) => members[0]), unsupported]).toEqual([
      shown,
      lines,
      [],
    ])
    // The places have moved, but the labels found there must still be those that were asked for.
    expect(lines.map(at => fields[fieldIndex]!.sharedItems[at])).toEqual(rowItems)
    // As other programs make them, in whatever language.
    const foreign = parsePivotDefinition(after[TABLE]!.replace(/<extLst>.*<\/extLst>/, ''), after[CACHE]!.replace('"Apr"', '"avr."'))
    // Ranges are left out of this comparison: `rangesOf` writes `autoStart` and `autoEnd` as 0,
    // and `readNativeGroup` refuses groups that say so.
    if (steps?.startsWith('groupBy'))
      expect(foreign).toMatchObject({
        fields: [{ grouping: fields[0]!.grouping, sharedItems: fields[0]!.sharedItems }, {}],
        unsupported: [],
      })
  }
})

test('every layout is what strict readers accept, and reads back as what was asked for', async () => {
  // North has one month and South has two, each region followed by its subtotal. The fourth line
  // shares South with the third, so it is written with `r="1"` and a single member, and reading
  // must restore the pair [1, 1].
  const levels = {
    rowFieldIndices: [0, 1],
    rowLevelItems: [['North', 'South'], MONTHS],
    rowLines: [line('data', 0, 0), line('default', 0), line('data', 1, 0), line('data', 1, 1), line('default', 1)],
  }
  const columns = { columnFieldIndex: 1, columnItems: MONTHS }
  const filter = { kind: 'value', field: 0, dataField: 0 } as const
  // Pairs of what is changed in `PIVOT` and what reading must then find. The grand total reads as
  // [0, null] with depth 0: its bare `<x/>` gives 0, and levels that a line other than data does
  // not name become null.
  for (const [pivot, read] of [
    [{ pageFieldIndices: [1] }, { pageFields: [{ field: 1, item: null }] }],
    [columns, { colFields: [1], colLines: [{ members: [0] }, { members: [1] }, { t: 'grand', depth: 0 }] }],
    [
      levels,
      {
        rowFields: [0, 1],
        rowLines: [
          { t: 'data', members: [0, 0], depth: 2 },
          { t: 'default', members: [0, null], depth: 1 },
          { t: 'data', members: [1, 0], depth: 2 },
          { t: 'data', members: [1, 1], depth: 2 },
          { t: 'default', members: [1, null], depth: 1 },
          { t: 'grand', members: [0, null], depth: 0 },
        ],
      },
    ],
    // The field of the rows is counted as well, and no caption comes twice.
    [
      {
        values: [
          { fieldIndex: 0, agg: 'count' },
          { fieldIndex: 0, agg: 'count', showDataAs: 'percentOfTotal' },
        ],
      },
      {
        dataFields: [
          { name: 'Count of Region', subtotal: 'count' },
          { name: 'Count of Region2', showDataAs: 'percentOfTotal' },
        ],
        colLines: [{ dataField: 0 }, { dataField: 1 }],
      },
    ],
    [
      { values: [{ fieldIndex: -1, agg: 'sum', calcName: 'Half', formula: '= sales / 2' }] },
      { fields: [{}, {}, {}, { name: 'Half', formula: "('Sales'/2)" }], dataFields: [{ field: 3, formula: "('Sales'/2)" }] },
    ],
    [
      { rowHiddenItems: [[1]], filters: [{ kind: 'label', field: 0, op: 'contains', value: 'N"' }] },
      { fieldItems: [[{ hidden: false }, { hidden: true }], [], []], filters: [{ kind: 'label', field: 0, op: 'contains', value: 'N"' }] },
    ],
    ...(
      [
        { ...filter, op: 'top', count: 5 },
        { ...filter, op: 'greaterThan', from: 1.5 },
        { ...filter, op: 'between', from: 2, to: 3 },
      ] as const
    ).map(one => [{ filters: [one] }, { filters: [one] }]),
    [
      { groupings: [{ kind: 'date', fieldIndex: 0, dateUnit: 'quarter' }], rowItems: ['Q1'] },
      { fields: [{ grouping: { kind: 'date', dateUnit: 'quarter' }, sharedItems: ['Q1'] }, {}, {}] },
    ],
    [{ fieldNames: ['Line\nbreak', 'Month', 'Sales'] }, { fields: [{ name: 'Line\nbreak' }, {}, {}] }],
  ] as [Partial<PivotAddition>, object][]) {
    const after = await withPivots(pivot)
    // The pivot as JSON tells which of the cases failed.
    expect(pivotProblems(after), JSON.stringify(pivot)).toEqual([])
    // Just the named properties are compared. `read` is spread last, so a case could also replace
    // the properties given here.
    expect(parsePivotDefinition(after[TABLE]!, after[CACHE]!)).toMatchObject({
      sourceSheet: 'Data',
      sourceRef: 'A1:C4',
      unsupported: [],
      ...read,
    })
  }
})

test('a pivot table that cannot be is refused with its name', async () => {
  // Two levels with one region and two months. The lines are added by the cases: the first names
  // one member too few, the second names month 2 where only 0 and 1 exist.
  const levels = { rowFieldIndices: [0, 1], rowLevelItems: [['North'], MONTHS] }
  const value = { fieldIndex: -1, agg: 'sum' } as const
  // " sales " collides with "Sales" because names are compared without outer blanks and letter
  // case. "between" lacks its upper bound, and hidden item 2 lies past the two row items.
  for (const [pivot, fault] of [
    [{ rowFieldIndices: [3] }, 'references a field outside its source.'],
    [{ values: [{ ...value, formula: 'Sales', calcName: ' sales ' }] }, 'has an invalid calculated field.'],
    [
      { values: [{ ...value, formula: 'Sale', calcName: 'X' }] },
      'has a bad calculated-field formula: The formula references a nonexistent field "Sale".',
    ],
    [{ columnFieldIndex: 1, values: [...PIVOT.values, ...PIVOT.values] }, 'with a column field supports exactly one values entry.'],
    [{ rowFieldIndices: [0, 1] }, 'has 2 row levels but no per-level items/lines.'],
    [{ ...levels, rowLines: [line('data', 0)] }, 'has an inconsistent row line.'],
    [{ ...levels, rowLines: [line('data', 0, 2)] }, 'has an inconsistent row line.'],
    [{ groupings: [{ kind: 'date', fieldIndex: 1, dateUnit: 'year' }] }, 'has an invalid field grouping.'],
    [{ filters: [{ kind: 'value', field: 0, dataField: 0, op: 'between', from: 1 }] }, 'has an invalid pivot filter.'],
    [{ rowHiddenItems: [[2]] }, 'has an out-of-range hidden item.'],
    [{ fieldNames: ['Region', 'Month', 'Sales', 'Cost'] }, 'has 4 field names for a 3-column source.'],
  ] as [Partial<PivotAddition>, string][]) {
    await expect(withPivots(pivot), fault).rejects.toThrow(new PivotAddError(`Pivot "P&1" ${fault}`))
  }
  // Both tables come in the same save, and "p&1" differs from "P&1" only in letter case. Names
  // must therefore differ by more than that, also among tables that are added together.
  await expect(withPivots({}, { name: 'p&1' })).rejects.toThrow('Pivot name "p&1" is already taken in this workbook.')
})

test('a pivot table grows where the cells are free, and only itself when others share its cache', async () => {
  // Each table starts with a cache of its own. `sharing` then points the second table at the first
  // cache, while the second cache stays in the package and keeps its number taken.
  const two = await withPivots({}, { name: 'P2', sheetName: 'More' })
  // Other programs let both use one cache.
  const sharing = (entries: Entries): Entries => ({
    ...entries,
    'xl/pivotTables/_rels/pivotTable2.xml.rels': entries['xl/pivotTables/_rels/pivotTable1.xml.rels']!,
  })
  const shared = sharing(two)
  // The cache and the sheet together tell which table is meant, as both tables use this cache. The
  // range is in small letters on purpose.
  const update = (change: Partial<PivotRefreshUpdate>): Promise<Entries> =>
    saved(shared, { pivotRefreshUpdates: [{ cachePath: CACHE, sheetName: 'More', newOutputRef: 'a3:b9', ...change }] })

  const grown = await update({})
  // Growing touches the one table on "More". Its range is written in capitals, and nothing else in
  // the part may change.
  expect(differences(shared, grown)).toEqual(['xl/pivotTables/pivotTable2.xml'])
  expect(grown['xl/pivotTables/pivotTable2.xml']).toBe(shared['xl/pivotTables/pivotTable2.xml']!.replace('A3:B6', 'A3:B9'))
  // An update to the range that the table already has, or for a cache that does not exist, changes
  // no part.
  expect(differences(shared, await update({ newOutputRef: 'A3:B6' }))).toEqual([])
  expect(differences(shared, await update({ cachePath: 'xl/pivotCache/none.xml' }))).toEqual([])

  // A new layout needs other cache fields, which would break the other table on the shared cache.
  // The table therefore moves to a new cache, number 3 as 1 and 2 are taken.
  const relaid = await update({ relayout: { ...PIVOT, name: 'Other', rowFieldIndices: [1], rowItems: MONTHS } })
  const own = 'xl/pivotCache/pivotCacheDefinition3.xml'
  expect(relaid[TABLE]).toBe(shared[TABLE])
  expect(relaid[CACHE]).toBe(shared[CACHE])
  // The new cache holds no records and asks to be filled when the workbook is opened.
  expect(relaid[own]).toMatch(/recordCount="0" refreshOnLoad="1"/)
  expect(relaid['xl/pivotTables/_rels/pivotTable2.xml.rels']).toContain('Target="../pivotCache/pivotCacheDefinition3.xml"')
  expect(relaid['xl/workbook.xml']).toContain('cacheId="3"')
  // The range comes from the update, A3:B9, and not from the location in the layout, which ends at
  // row 6.
  expect(parsePivotDefinition(relaid['xl/pivotTables/pivotTable2.xml']!, relaid[own]!)).toMatchObject({
    rowFields: [1],
    outputRef: 'A3:B9',
  })
  // The table keeps its name although the layout says "Other", and its `cacheId` must match the
  // number that the workbook lists.
  expect(relaid['xl/pivotTables/pivotTable2.xml']).toMatch(/name="P2" cacheId="3"/)

  // Alone with its cache, a table keeps it.
  const alone = await saved(two, { pivotRefreshUpdates: [{ cachePath: CACHE, sheetName: 'Out', newOutputRef: 'A3:B6', relayout: PIVOT }] })
  // The layout is the same, so the table part stays as it was while the cache is emptied.
  // `differences` keeps the order of the entries, so the records have to come first here.
  expect(differences(two, alone)).toEqual([RECORDS, CACHE])
  expect(alone[RECORDS]).toMatch(/ count="0"\/>$/)

  // Here both tables share the sheet as well as the cache, so these two no longer tell them apart.
  // The top-left cell does: A21 belongs to the second table.
  const below = sharing(await withPivots({}, { name: 'P2', location: { startRow: 20, startColumn: 0, endRow: 23, endColumn: 1 } }))
  const pivotRefreshUpdates = [{ cachePath: CACHE, sheetName: 'Out', newOutputRef: 'A21:B30' }]
  expect(differences(below, await saved(below, { pivotRefreshUpdates }))).toEqual(['xl/pivotTables/pivotTable2.xml'])
})

test('a pivot table never covers what stands in its way', async () => {
  const rows = '<row r="4"><c r="D4"><f>1</f></c><c r="E4" s="1"/></row><row r="5"><c r="D5"><v>1</v></c></row>'
  const pivot = { ...PIVOT, sheetName: 'Data' }
  const after = await saved(testWorkbook({ Data: { rows } }), { pivotAdditions: [pivot] })
  const update = (newOutputRef: string): Promise<Entries> =>
    saved(after, { pivotRefreshUpdates: [{ cachePath: CACHE, sheetName: 'Data', newOutputRef }] })
  // D5 holds a value. A3:C20 ends to the left of it and A3:E4 above it, so both ranges are
  // accepted.
  expect((await update('A3:C20'))[TABLE]).toContain('ref="A3:C20"')
  expect((await update('A3:E4'))[TABLE]).toContain('ref="A3:E4"')
  // The table stands at A3:B6, so growing to A3:E12 first takes the strip to its right, C3:E6, in
  // which D5 lies. The message names that strip and not the whole range. A range must also keep
  // its top-left cell, and its corners are parted by a colon.
  for (const [reference, message] of [
    ['A3:E12', 'Pivot expansion into C3:E6 conflicts with existing worksheet content. Clear the area first or move the pivot.'],
    ['B3:C6', 'Pivot "B3:C6" cannot change its top-left cell during refresh.'],
    ['A3-C6', 'Cannot parse area ref "A3-C6".'],
  ] as const) {
    await expect(update(reference)).rejects.toMatchObject({ name: PivotExpandError.name, message })
  }
})

test('what the page cannot compute is noted', () => {
  // The least that can be parsed: a location and whatever the case adds. Without a location there
  // is nothing to note, and parsing throws, as the end of this test shows.
  const table = (content: string): string => `<pivotTableDefinition><location ref="A1"/>${content}</pivotTableDefinition>`
  const cache = (fields: string, source = '<worksheetSource ref="A1:B2" sheet="S"/>'): string =>
    `<pivotCacheDefinition><cacheSource>${source}</cacheSource><cacheFields>${fields}</cacheFields></pivotCacheDefinition>`
  const data = '<dataFields><dataField name="D" fld="0"/></dataFields>'
  // The groupings are JSON inside an attribute, so their quotes have to be escaped.
  const grouping = (v: string): string => `<extLst><ext><a:dozPivotGroupings v="${v.replaceAll('"', '&quot;')}"/></ext></extLst>`
  // The notes are compared as a whole list, so their order counts too. In the longest case "F" is
  // calculated but stands before the source field "G", and the row field 2 is "H", which is
  // calculated as well.
  for (const [tableXml, cacheXml, notes] of [
    [table(data), cache('', ''), ['the data source is not a worksheet range (external/consolidated source)']],
    [
      table(data),
      cache('', '<worksheetSource ref="A1" sheet="S" r:id="r"/>'),
      ['the data source is not a worksheet range (external/consolidated source)'],
    ],
    [table(data), cache('', '<worksheetSource name="N"/>'), ['the data source uses a defined name, recompute not supported yet']],
    [
      table(data + grouping('[{"kind":"range","fieldIndex":0,"rangeStep":0}]')),
      cache(''),
      ['grouped-field extension metadata cannot be parsed'],
    ],
    [
      table('<rowFields><field x="2"/></rowFields><dataFields><dataField fld="0" subtotal="stdDev" showDataAs="index"/></dataFields>'),
      cache('<cacheField name="F" formula="1"/><cacheField name="G"><fieldGroup/></cacheField><cacheField name="H" formula=" =X"/>'),
      [
        'calculated field "F" does not come after the source fields, recompute not supported',
        'the formula of calculated field "H" does not support recompute (The formula references a nonexistent field "X".)',
        'grouped field "G" does not support recompute',
        '"show values as" mode "index" does not support recompute',
        'aggregation "stdDev" does not support recompute',
        'calculated field "H" is used as a dimension, recompute not supported',
      ],
    ],
    [
      table(
        '<filters><filter type="captionNotEqual"/><filter type="count"><autoFilter><top10 val="3" top="0"/></autoFilter></filter></filters>',
      ),
      cache(''),
      [
        'this pivot table has no data fields',
        'value/label filter (pivotFilters) type "captionNotEqual" does not support recompute',
        'value/label filter (pivotFilters) type "count" does not support recompute',
      ],
    ],
  ] as const) {
    expect(parsePivotDefinition(tableXml, cacheXml).unsupported).toEqual(notes)
  }
  expect(() => parsePivotDefinition('<pivotTableDefinition><x/></pivotTableDefinition>', cache(''))).toThrow(
    'pivotTable part has no location element.',
  )
  // The attribute is there already with 0. It has to be replaced, since a second one of the same
  // name would make the XML invalid.
  expect(setPivotRefreshOnLoad('<pivotCacheDefinition refreshOnLoad="0"><x/></pivotCacheDefinition>')).toBe(
    '<pivotCacheDefinition refreshOnLoad="1"><x/></pivotCacheDefinition>',
  )
})

/** Breaches of the schema, and numbers that point at nothing. */
function pivotProblems(entries: Entries): string[] {
  const [table, cache, records] = [TABLE, CACHE, RECORDS].map(path => xmlParser.parse(entries[path]!))
  const all = [...table!, ...cache!, ...records!]
  const lists = [
    'pivotFields',
    'items',
    'rowFields',
    'rowItems',
    'colFields',
    'colItems',
    'pageFields',
    'dataFields',
    'filters',
    'cacheFields',
    'groupItems',
  ]
  // Each of these lists tells its own length in `count`, which has to agree with its children.
  const wrongCounts = lists
    .flatMap(name => collectNodes(all, name))
    .filter(list => Number(attrsOf(list)['count']) !== childrenOf(list).length)
  // The lists stand in the order of the cache fields, and the values of a record do too, so one
  // index serves both. An `x` value must be lower than the length of its field's list.
  const items = collectNodes(cache!, 'sharedItems').map(childrenOf)
  const outOfRange = collectNodes(records!, 'r').filter(record =>
    childrenOf(record).some((value, field) => 'x' in value && Number(attrsOf(value)['v']) >= items[field]!.length),
  )
  // The item for the subtotal is no member, hence the 1 taken off. A field without items comes to
  // -1 and is skipped below by `count >= 0`.
  const members = collectNodes(table!, 'pivotField').map(field => collectNodes([field], 'item').length - 1)
  // For a grouped field the table's items stand for the groups, so they are counted against
  // `groupItems`. Other fields are counted against their shared items.
  const named = collectNodes(cache!, 'cacheField').map(field => collectNodes([field], 'groupItems').map(childrenOf)[0])
  const unlike = members.filter((count, field) => count >= 0 && count !== (named[field] ?? items[field]!).length)
  const captions = collectNodes(table!, 'dataField').map(field => attrsOf(field)['name']!)
  const fields = collectNodes(table!, 'pivotField')
  // A field that supplies data has to say so in its own `pivotField` too.
  const unmarked = collectNodes(table!, 'dataField').filter(data => attrsOf(fields[Number(attrsOf(data)['fld'])]!)['dataField'] !== '1')
  return [
    ...schemaProblems(entries[TABLE]!, MODELS),
    ...schemaProblems(entries[CACHE]!, MODELS),
    ...wrongCounts.map(list => `wrong count: ${JSON.stringify(list)}`),
    ...outOfRange.map(record => `no such item: ${JSON.stringify(record)}`),
    ...unlike.map(count => `a field with ${count} members differs from its cache`),
    ...unmarked.map(data => `not marked as data: ${JSON.stringify(data)}`),
    ...(new Set(captions).size < captions.length ? ['captions come twice'] : []),
  ]
}

function differences(before: Entries, after: Entries): string[] {
  // The workbook part is left out of the comparison, so tests that care about it check it
  // themselves. Added parts are reported, since they have no earlier text, but removed ones are
  // not, as only the later entries are gone through.
  const isWorkbook = (path: string): boolean => path === 'xl/workbook.xml'
  return Object.keys(after).filter(path => after[path] !== before[path] && !isWorkbook(path))
}
