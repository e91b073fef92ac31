/*
 * Checks how text copied from a spreadsheet ends up in the data of a chart, and how single texts
 * are read as amounts. Copied text is split into rows and fields, then laid over existing data
 * from a chosen field on, which adds rows and series where it reaches beyond them. Expected
 * results are flattened to lists of a name followed by its values.
 */
import { expect, test } from 'vitest'
import { amountIn } from './amounts'
import { copiedRange, withRange } from './pasted-range'

/**
 * Names for what the range adds without naming it. They count from 1, so a third row becomes
 * "Category 3".
 */
const names = { series: (number: number) => `Series ${number}`, category: (number: number) => `Category ${number}` }
const chart = { categories: ['Q1', 'Q2'], series: [{ name: 'Fees', values: [1, 2] }] }

test('a copied range fills the data of a chart from the chosen field on, one value each', () => {
  // Each case holds the text, the field, the categories and the series. Column -1 is that of the
  // category names and column 0 the first series. In the first case the range starts at the second
  // row, so "Series 2" has null at Q1.
  for (const [range, field, categories, series] of [
    [
      '3\t4\n5\t6',
      { row: 1, col: 0 },
      ['Q1', 'Q2', 'Category 3'],
      [
        ['Fees', 1, 3, 5],
        ['Series 2', null, 4, 6],
      ],
    ],
    ['May\nJune\n', { row: 0, col: -1 }, ['May', 'June'], [['Fees', 1, 2]]],
    // With the names of both sides it stands where they belong, wherever the cursor is.
    [
      '\t2024\t2025\nLisbon\t€ 1,234.50\t(7)\nPorto\t1.234,5\t12%',
      { row: 0, col: 0 },
      ['Lisbon', 'Porto'],
      [
        ['2024', 1234.5, 1234.5],
        ['2025', -7, 0.12],
      ],
    ],
    // Years are names beside amounts, and amounts among themselves.
    [
      'Matter\t2025\t2026\nOrion\t8300\t9100\nPell\t4200\t5600',
      { row: 0, col: -1 },
      ['Orion', 'Pell'],
      [
        ['2025', 8300, 4200],
        ['2026', 9100, 5600],
      ],
    ],
    [
      '15%\t3\n12,5%\t4%',
      { row: 0, col: 0 },
      ['Q1', 'Q2'],
      [
        ['Fees in percent', 0.15, 0.125],
        ['Series 2', 3, 0.04],
      ],
    ],
    ['Founded\t1998\nMoved\t2007', { row: 0, col: -1 }, ['Founded', 'Moved'], [['Fees', 1998, 2007]]],
    ['Office\tCosts\nLisbon\t1,234\nPorto\tnone', { row: 1, col: 0 }, ['Lisbon', 'Porto'], [['Costs', 1234, null]]],
    [
      '7\t8\n\t9',
      { row: 0, col: 0 },
      ['Q1', 'Q2'],
      [
        ['Fees', 7, null],
        ['Series 2', 8, 9],
      ],
    ],
  ] as const) {
    const filled = withRange(chart, copiedRange(range)!, field, names)
    // Whether a series holds shares is folded into its name, so that one comparison covers it too.
    expect([
      filled.categories,
      filled.series.map(({ name, areShares, values }) => [areShares ? `${name} in percent` : name, ...values]),
    ]).toEqual([categories, series])
  }
  // What a new chart begins with gives way to a whole table, but not what somebody has written.
  const sample = { categories: ['A', 'B', 'C'], series: [1, 2].map(number => ({ name: `S${number}`, values: [1, 2, 3] })) }
  // The sample goes along as the last argument, so that data still equal to it can be told from
  // data somebody changed.
  const pasteInto = (data: typeof sample, text: string): unknown => {
    const { categories, series } = withRange(data, copiedRange(text)!, { row: 0, col: 0 }, names, sample)
    return [categories, ...series.map(({ name, values }) => [name, ...values])]
  }
  expect(pasteInto(sample, '\tFees\nMay\t7')).toEqual([['May'], ['Fees', 7]])
  // Only July differs from the sample. The pasted row takes the place of A, B goes as untouched
  // sample, and July stays with its value 3 in both series.
  const written = { ...sample, categories: ['A', 'B', 'July'] }
  expect(pasteInto(written, '\tFees\tTax\nMay\t7\t8')).toEqual([
    ['May', 'July'],
    ['Fees', 7, 3],
    ['Tax', 8, 3],
  ])
  // Without names the range is no whole table, so it overwrites just the two fields it covers and
  // the sample stays around them.
  expect(pasteInto(sample, '7\t8')).toEqual([
    ['A', 'B', 'C'],
    ['S1', 7, 2, 3],
    ['S2', 8, 2, 3],
  ])
  // Points stand at numbers: a word among these would move them all.
  const points = { categories: ['0.5', '0.125'], arePlaces: true, series: chart.series }
  // A word leaves an existing place as it was, here 0.125. In an added row there is nothing to
  // keep, so the number of the row, 3, stands in.
  expect(withRange(points, [['1.250,5'], ['May'], ['x']], { row: 0, col: -1 }, names).categories).toEqual(['1250.5', '0.125', '3'])
  expect(copiedRange('12')).toBeUndefined()
  // The range starts one column past the only series, so Fees keeps its values and gets null for
  // the added third row.
  expect(withRange(chart, [['3'], ['4'], ['5']], { row: 0, col: 1 }, names).series[0]!.values).toEqual([1, 2, null])
  // The third text has a true minus sign instead of a hyphen, and the last is too large for a
  // finite number.
  expect(['1e-7', '1234.567', '−5', 'n/a', '', '1e999'].map(amountIn)).toEqual([1e-7, 1234.567, -5, undefined, undefined, undefined])
  // A currency may stand before the sign or behind it. Codes with letters are no amounts, and
  // neither is 007 with its leading zeros, though 0.5 is one.
  expect(['R$ 5', 'EUR 5', '-€5', '€ -5', '0.5', 'P-001', 'DOC 001', 'A1', '007'].map(amountIn)).toEqual([
    5,
    5,
    -5,
    -5,
    0.5,
    undefined,
    undefined,
    undefined,
    undefined,
  ])
})
