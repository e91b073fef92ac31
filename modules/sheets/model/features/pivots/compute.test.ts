/*
 * Runs computePivot over one small table of fees and compares the outcome with plain text, so
 * labels, their order and the numbers are checked together. A helper lays a change over the base
 * design, computes it and joins the cells with bars and line breaks. Two tests first send the
 * design through withSourceField or withMovedField, to see what these leave in it. The last test
 * looks at the members and lines instead of the cells.
 */
import { expect, test } from 'vitest'
import type { CellScalar } from '../../../../../main/xlsx/contract'
import { computePivot } from './compute'
import type { PivotDesign } from './design'
import { withMovedField, withSourceField } from '../../../features/pivot-tables/source'

const WORDS = { grandTotal: 'All', total: (name: string) => `${name} in all`, blank: '(blank)' }
/** Lead, client, day, fees. */
const SOURCE: CellScalar[][] = [
  ['Brandt', 'Norrvik', 45_660, 100],
  ['Okafor', 'Fennwick', 45_690, 50],
  ['Brandt', 'Aldermoor', 45_670, 30],
  ['Okafor', 'Norrvik', 45_750, 20],
  ['Brandt', 'Norrvik', 45_755, null],
]
const SUM = { fieldIndex: 3, agg: 'sum' } as const
/**
 * Each test spreads its own change over this design, so whatever it does not mention stays at Lead
 * in the rows and the sum of Fees.
 */
const DESIGN: PivotDesign = { fieldNames: ['Lead', 'Client', 'Day', 'Fees'], rows: [{ field: 0 }], columns: [], pages: [], values: [SUM] }
const QUARTERS = { field: 2, grouping: { kind: 'date', dateUnit: 'quarter' } } as const

/**
 * An empty cell and an empty text both come out as nothing between two bars, while a 0 stays
 * visible.
 */
const table = (change: Partial<PivotDesign>): string =>
  computePivot({ ...DESIGN, ...change }, { rows: SOURCE, date1904: false }, WORDS)
    .cells.map(row => row.map(({ value }) => value ?? '').join('|'))
    .join('\n')

test('values are gathered by the members of rows and columns, with a total for each group', () => {
  expect(table({})).toBe('Lead|Sum of Fees\nBrandt|130\nOkafor|70\nAll|200')
  // Brandt's second Norrvik row lies in Q2 and has no fee, so its group exists and sums to 0.
  // Aldermoor has no row in Q2 at all, and that cell stays empty.
  expect(table({ rows: [{ field: 0 }, { field: 1 }], columns: [QUARTERS] })).toBe(
    [
      'Sum of Fees||Day||',
      'Lead|Client|Q1|Q2|All',
      'Brandt|Aldermoor|30||30',
      '|Norrvik|100|0|100',
      'Brandt in all||130|0|130',
      'Okafor|Fennwick|50||50',
      '|Norrvik||20|20',
      'Okafor in all||50|20|70',
      'All||180|20|200',
    ].join('\n'),
  )
})

test('a group is named where it begins, whatever totals lie in it', () => {
  // Without Fennwick Okafor loses the only row in Q1, so no Q1 line is left there and the grand
  // total falls from 200 to 150.
  const rows = [{ field: 0 }, QUARTERS, { field: 1, hidden: ['Fennwick'] }]
  expect(table({ rows })).toBe(
    [
      'Lead|Day|Client|Sum of Fees',
      'Brandt|Q1|Aldermoor|30',
      '||Norrvik|100',
      '|Q1 in all||130',
      '|Q2|Norrvik|0',
      '|Q2 in all||0',
      'Brandt in all|||130',
      'Okafor|Q2|Norrvik|20',
      '|Q2 in all||20',
      'Okafor in all|||20',
      'All|||150',
    ].join('\n'),
  )
})

test('days begin as months, which tell their year where there are several', () => {
  const numberFormats = [undefined, undefined, 'd/m/yyyy', undefined]
  const monthly = (rows: CellScalar[][], date1904 = false): string => {
    const source = { fieldNames: DESIGN.fieldNames, rows, date1904, numberFormats }
    return computePivot(withSourceField({ ...DESIGN, rows: [] }, source, 2, 'rows'), source, WORDS)
      .cells.map(([label]) => label!.value)
      .join(' ')
  }
  expect(monthly(SOURCE)).toBe('Day Jan Feb Apr All')
  expect(monthly([...SOURCE, ['Brandt', 'Norrvik', 45_660 + 365, 7]])).toBe('Day 2025-01 2025-02 2025-04 2026-01 All')
  // The two date systems lie 1,462 days apart, so these are the same days as 45,660 and 46,025 in
  // a source that counts from 1904.
  const from1904 = [45_660, 46_025].map((day): CellScalar[] => ['Brandt', 'Norrvik', day - 1_462, 7])
  expect(monthly(from1904, true)).toBe('Day 2025-01 2026-01 All')
})

test('a field that moves to the other axis stays grouped and filtered', () => {
  const numberFormats = [undefined, undefined, 'd/m/yyyy', undefined]
  const source = { fieldNames: DESIGN.fieldNames, rows: SOURCE, date1904: false, numberFormats }
  const days = { ...QUARTERS, hidden: ['Q2'] }
  const moved = withMovedField({ ...DESIGN, rows: [...DESIGN.rows, days] }, source, days.field, 'columns')
  expect(moved).toMatchObject({ rows: DESIGN.rows, columns: [days] })
  expect(withMovedField(moved, source, days.field, undefined).columns).toEqual([])
})

test('values are counted, compared and calculated', () => {
  const values = (...all: PivotDesign['values']): string => table({ values: all })
  // Brandt's empty fee is not counted: two fees average 130 / 2 = 65. The average of all is 200 /
  // 4, taken from the fees and not from the averages above it.
  expect(values({ ...SUM, agg: 'count' }, { ...SUM, agg: 'average' }, { ...SUM, agg: 'max' })).toBe(
    'Lead|Count of Fees|Average of Fees|Max of Fees\nBrandt|2|65|100\nOkafor|2|35|50\nAll|4|50|100',
  )
  expect(values({ ...SUM, showDataAs: 'percentOfTotal' })).toBe('Lead|Sum of Fees\nBrandt|0.65\nOkafor|0.35\nAll|1')
  // The formula works on the sum of a group, 130 / 2 for Brandt, and not on single rows.
  expect(values({ fieldIndex: -1, agg: 'sum', calcName: 'Half', formula: 'Fees / 2' })).toBe(
    'Lead|Sum of Half\nBrandt|65\nOkafor|35\nAll|100',
  )
  expect(values({ fieldIndex: -1, agg: 'sum', calcName: 'None', formula: 'Fees / 0' })).toContain('Brandt|#DIV/0!')
})

test('what a filter leaves out counts in no total', () => {
  const clients = (rest: object): string => table({ rows: [{ field: 1, ...rest }] }).replaceAll('\n', ' ')
  expect(clients({ hidden: ['Norrvik'] })).toBe('Client|Sum of Fees Aldermoor|30 Fennwick|50 All|80')
  expect(clients({ filter: { kind: 'label', op: 'contains', value: 'WICK' } })).toBe('Client|Sum of Fees Fennwick|50 All|50')
  // The clients measure 30, 50 and 120, so the second largest, 50, is the least that stays. The
  // order remains that of the labels, not of the sizes.
  expect(clients({ filter: { kind: 'value', dataField: 0, op: 'top', count: 2 } })).toBe(
    'Client|Sum of Fees Fennwick|50 Norrvik|120 All|170',
  )
  expect(clients({ filter: { kind: 'value', dataField: 0, op: 'between', from: 10, to: 60 } })).toBe(
    'Client|Sum of Fees Aldermoor|30 Fennwick|50 All|80',
  )
})

test('a save is told the members, and which of them are left out', () => {
  const { rows, columns } = computePivot(
    { ...DESIGN, rows: [{ field: 0 }, { field: 1, hidden: ['Norrvik'] }], columns: [QUARTERS] },
    { rows: SOURCE, date1904: false },
    WORDS,
  )
  expect(rows).toEqual({
    labels: [
      ['Brandt', 'Okafor'],
      ['Aldermoor', 'Fennwick', 'Norrvik'],
    ],
    hidden: [[], [2]],
    lines: [
      { t: 'data', members: [0, 0] },
      { t: 'default', members: [0] },
      { t: 'data', members: [1, 1] },
      { t: 'default', members: [1] },
    ],
  })
  // Q2 is still a label, and not a hidden one, but its rows all belong to Norrvik, so no line is
  // left for it.
  expect(columns).toEqual({ labels: [['Q1', 'Q2']], hidden: [[]], lines: [{ t: 'data', members: [0] }] })
})
