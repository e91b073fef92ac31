/*
 * Checks the XML that a filter leaves in the worksheet, in the workbook's hidden names and in the
 * part of a table. Most tests call the functions directly on short strings and compare the whole
 * result, so a lost neighbour or a wrong element order fails as well. The last one goes through a
 * planned save, since only there do the table's part and the worksheet change together.
 */
import { expect, test } from 'vitest'
import type { WorkbookFilterState } from '../../contract'
import { planSave } from '../../../../test/fakes/saved-workbook'
import { testWorkbook } from '../../../../test/fakes/workbook-parts'
import { applyFilterNames, applyFilterState } from '.'

type State = Omit<WorkbookFilterState, 'sheetId'>

/**
 * Counts from zero with both ends included, so area(0, 9) is A1:C10.
 */
const area = (startRow: number, endRow: number, endColumn = 2) => ({ startRow, startColumn: 0, endRow, endColumn })
const sheet = (rows: string, after = ''): string => `<worksheet><sheetData>${rows}</sheetData>${after}</worksheet>`
/**
 * The visibility range holds only the header row. Rows are handled from the one below it, so none
 * is touched and the tests see the filter element alone.
 */
const filtered = (columns: NonNullable<State['filter']>['columns'], range = area(0, 9)): State => ({
  filter: { range, columns },
  hiddenRows: [],
  visibilityRange: area(0, 0),
})

test('criteria are written column by column, one kind for each', () => {
  // Holds an autoFilter of its own, one level deeper. It has to stay as it is, and the new filter
  // has to go in before these views.
  const views = '<customSheetViews><customSheetView><autoFilter ref="A1"/></customSheetView></customSheetViews>'
  // A column without criteria is not written, but an empty list of values is: it gives an empty
  // filters element. Columns come out by colId whatever their order here, and the operator "equal"
  // is left out.
  for (const [columns, criteria] of [
    [[], ''],
    [[{ colId: 1 }], ''],
    [[{ colId: 1, values: [] }], '<filterColumn colId="1"><filters></filters></filterColumn>'],
    [
      [
        { colId: 2, blank: true },
        { colId: 0, values: ['R & D', "'"] },
      ],
      `<filterColumn colId="0"><filters><filter val="R &amp; D"/><filter val="'"/></filters></filterColumn>` +
        '<filterColumn colId="2"><filters blank="1"></filters></filterColumn>',
    ],
    [
      [
        {
          colId: 0,
          customs: {
            and: true,
            filters: [
              { val: 1.5, operator: 'notEqual' },
              { val: 'a*', operator: 'equal' },
            ],
          },
        },
      ],
      '<filterColumn colId="0"><customFilters and="1"><customFilter operator="notEqual" val="1.5"/><customFilter val="a*"/></customFilters></filterColumn>',
    ],
    // A reader takes a column with both kinds for damaged.
    [
      [{ colId: 0, values: ['a'], customs: { filters: [{ val: 1 }] } }],
      '<filterColumn colId="0"><filters><filter val="a"/></filters></filterColumn>',
    ],
  ] as [NonNullable<State['filter']>['columns'], string][]) {
    const written = criteria ? `<autoFilter ref="A1:C10">${criteria}</autoFilter>` : '<autoFilter ref="A1:C10"/>'
    expect(applyFilterState(sheet('', views), filtered(columns))).toBe(sheet('', written + views))
  }
  // Even one cell is written as a range, A3:A3. The filter goes between its two neighbours, and a
  // null filter takes it out again without touching them.
  const single = applyFilterState(sheet('', '<sheetProtection/><mergeCells/>'), filtered([], area(2, 2, 0)))
  expect(single).toBe(sheet('', '<sheetProtection/><autoFilter ref="A3:A3"/><mergeCells/>'))
  expect(applyFilterState(single, { ...filtered([]), filter: null })).toBe(sheet('', '<sheetProtection/><mergeCells/>'))
})

test('columns without a button have none after another column is filtered', () => {
  // Column 0 hides its button by one attribute and column 1 by the other. Both ways have to be
  // recognised and kept.
  const old =
    '<autoFilter ref="A1:C10"><filterColumn colId="0" hiddenButton="1"/><filterColumn colId="1" showButton="0"><filters><filter val="x"/></filters></filterColumn></autoFilter>'
  // Column 0 is not in the new list, yet it is written again without criteria, because dropping
  // its element would bring the button back.
  const written = applyFilterState(
    sheet('', old),
    filtered([
      { colId: 1, values: ['y'] },
      { colId: 2, blank: true },
    ]),
  )
  expect(written).toBe(
    sheet(
      '',
      '<autoFilter ref="A1:C10"><filterColumn colId="0" hiddenButton="1"/>' +
        '<filterColumn colId="1" showButton="0"><filters><filter val="y"/></filters></filterColumn>' +
        '<filterColumn colId="2"><filters blank="1"></filters></filterColumn></autoFilter>',
    ),
  )
  // The cells are now A1:C6 and no longer A1:C10, so the stored columns might not be the same
  // ones, and their hidden buttons are not carried over.
  expect(applyFilterState(sheet('', old), filtered([], area(0, 5)))).toBe(sheet('', '<autoFilter ref="A1:C6"/>'))
})

test('rows below the headers are hidden exactly when listed', () => {
  const hide = (rows: string, hiddenRows: number[]): string =>
    applyFilterState(sheet(rows), { filter: null, hiddenRows, visibilityRange: area(0, 9) })
  // Only indexes 1 to 9 are in reach. Index 0 is the header and index 10 lies below the range, so
  // rows 1 and 11 stay as they were although both are listed. Row 2 is shown again and keeps its
  // height.
  expect(hide('<row r="1" hidden="1"/><row r="2" hidden="1" ht="9"><c r="A2"/></row><row r="3"/><row r="11"/>', [0, 2, 10])).toBe(
    sheet('<row r="1" hidden="1"/><row r="2" ht="9"><c r="A2"/></row><row r="3" hidden="1"/><row r="11"/>'),
  )
  // Rows that the sheet does not have yet are made so that they can be hidden. They go in by
  // number, although the list is not sorted.
  expect(hide('<row r="1"/><row r="6"/>', [7, 3])).toBe(sheet('<row r="1"/><row r="4" hidden="1"/><row r="6"/><row r="8" hidden="1"/>'))
})

test('the hidden name of a filter follows it', () => {
  const book = (names: string): string => `<workbook><sheets><sheet name="A"/><sheet name="O'Neil"/></sheets>${names}</workbook>`
  // The sheet is the second of the workbook, hence localSheetId 1, and the apostrophe in its name
  // is doubled within the quotes.
  const names = (cells: string): string =>
    `<definedNames><definedName name="_xlnm._FilterDatabase" localSheetId="1" hidden="1">'O''Neil'!${cells}</definedName></definedNames>`
  const set = (before: string, range: ReturnType<typeof area> | null): string =>
    applyFilterNames(book(before), [{ sheetName: "O'Neil", range }])
  expect(set('', area(0, 9))).toBe(book(names('$A$1:$C$10')))
  // The name that exists is replaced, so the sheet does not get a second one.
  expect(set(names('$A$1:$C$10'), area(1, 4))).toBe(book(names('$A$2:$C$5')))
  // With its last name gone, the definedNames element goes too.
  expect(set(names('$A$1:$C$10'), null)).toBe(book(''))
})

test('the filter of a table stands in its own part, and only its rows in the sheet', async () => {
  const table = (name: string, filter: string): string => `<table name="${name}" ref="A1:B4">${filter}<tableColumns/></table>`
  // The sheet has a filter of its own at F1:G9, which must outlast a change to the filter of a
  // table.
  const parts = testWorkbook({ S: { rows: '<row r="2"/>', after: '<autoFilter ref="F1:G9"/>' } }, '', {
    'xl/tables/table1.xml': table('Other', '<autoFilter ref="D1:E4"/>'),
    'xl/tables/table2.xml': table('Fees', '<autoFilter ref="A1:B4"/>'),
  })
  // The table is called "Fees" in its part, so it has to be found without regard to case.
  const state = { sheetName: 'S', tableName: 'fees', hiddenRows: [1], visibilityRange: area(0, 3, 1) }
  const save = (filter: State['filter']) => planSave(parts, { filterStates: [{ ...state, filter }] })
  const plan = await save({ range: area(0, 3, 1), columns: [{ colId: 1, values: ['x'] }] })
  expect(Object.fromEntries(plan.replaced)).toMatchObject({
    'xl/tables/table2.xml': table(
      'Fees',
      '<autoFilter ref="A1:B4"><filterColumn colId="1"><filters><filter val="x"/></filters></filterColumn></autoFilter>',
    ),
    'xl/worksheets/sheet1.xml': expect.stringContaining('<row r="2" hidden="1"/></sheetData><autoFilter ref="F1:G9"/>') as string,
  })
  expect((await save(null)).replaced.get('xl/tables/table2.xml')).toBe(table('Fees', ''))
  expect(plan.replaced.has('xl/tables/table1.xml')).toBe(false)
})
