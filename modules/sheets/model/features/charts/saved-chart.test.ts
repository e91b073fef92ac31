/*
 * Checks which differences between two charts reach a save request, and how a new chart is told
 * whole. A table of pairs runs against one chart of two column series, and the later tests bring
 * their own data. Kinds mostly change through `withKind`, so the tests also cover how its result
 * gets on with `chartChanges`, as with the legend that a pie gains.
 */
import { expect, test } from 'vitest'
import type { ChartInfo, ChartSeries } from '../../../../../main/xlsx/contract'
import { withKind } from './chart-kind'
import { chartChanges, newChart } from './saved-chart'

const FEES: ChartSeries = { name: 'Fees', categories: ['a', 'b'], values: [1, 2], valuesRef: 'S!$B$1:$B$2', categoriesRef: 'S!$A$1:$A$2' }
const COSTS: ChartSeries = { ...FEES, name: 'Costs', values: [3, 4], valuesRef: 'S!$C$1:$C$2' }
const COLUMNS: ChartInfo = {
  type: 'column',
  title: 'T',
  series: [FEES, COSTS],
  legend: 'bottom',
  grouping: 'clustered',
  gridlines: true,
  gapWidthPct: 80,
  valueAxis: { max: 9 },
}

test('a save is told what has changed of a chart, and nothing else', () => {
  for (const [now, changes] of [
    [{ ...COLUMNS, series: COLUMNS.series.map(series => ({ ...series })) }, undefined],
    [
      { ...COLUMNS, title: 'New', legend: 'none' },
      { title: 'New', legend: 'none' },
    ],
    // Round charts have no axes to speak of.
    [withKind({ ...COLUMNS, grouping: 'stacked', axisTitles: { value: 'Euro' } }, 'pie'), { chartType: 'pie' }],
    [{ ...COLUMNS, valueAxis: { min: 1 } }, { valueAxis: { min: 1, max: null } }],
    [{ ...COLUMNS, axisTitles: { category: 'Month', value: null } }, { axisTitles: { category: 'Month' } }],
    [withKind(COLUMNS, 'bar'), { chartType: 'bar' }],
    [
      {
        ...COLUMNS,
        series: [
          { ...FEES, color: '#112233' },
          { ...COSTS, name: 'Out' },
        ],
      },
      { seriesColors: { 0: '#112233' }, series: [{ index: 1, name: 'Out' }] },
    ],
    [
      { ...COLUMNS, series: [FEES, { ...COSTS, values: [5], valuesRef: 'S!$D$1' }] },
      { series: [{ index: 1, values: [5], valuesRef: 'S!$D$1' }] },
    ],
    [{ ...COLUMNS, series: [COSTS] }, { seriesSet: [COSTS] }],
  ] as [ChartInfo, object | undefined][]) {
    const found = chartChanges(COLUMNS, now)
    if (changes) expect(found).toMatchObject(changes)
    // `toMatchObject` lets surplus keys pass, so the keys are compared as well. A pie that also
    // told the gridlines it lost would fail here.
    expect(Object.keys(found ?? {}).toSorted()).toEqual(Object.keys(changes ?? {}).toSorted())
  }
})

test('numbers that no cells hold can be typed', () => {
  const alone: ChartInfo = { ...COLUMNS, series: [{ name: 'Fees', categories: ['a', 'b'], values: [1, 2] }] }
  // Without a `valuesRef` the arrays themselves are compared, so typing has to make a new one. An
  // emptied number stays as null in its place.
  const typed = { ...alone, series: [{ ...alone.series[0]!, values: [null, 7.5] }] }
  expect(chartChanges(alone, typed)).toEqual({ series: [{ index: 0, values: [null, 7.5] }] })
})

test('slices are told by a legend when columns without one become a pie', () => {
  const alone: ChartInfo = { ...COLUMNS, legend: 'none', series: [FEES] }
  expect(chartChanges(alone, withKind(alone, 'pie'))).toEqual({ chartType: 'pie', legend: 'bottom' })
  // A pie without a legend was already round, so its 'none' is kept when it becomes a doughnut.
  expect(withKind({ ...alone, type: 'pie' }, 'doughnut').legend).toBe('none')
})

test('slices get the colours of the theme, but for those that have their own', () => {
  const pie = { ...withKind(COLUMNS, 'pie'), series: [{ ...FEES, pointColors: [{ index: 1, color: '#abcdef' }] }] }
  // Slice 0 has no colour and takes the first accent. Slice 1 keeps '#abcdef', and the second
  // accent goes unused.
  expect(newChart(pie, ['#000001', '#000002'])).toMatchObject({
    chartType: 'pie',
    series: [{ pointColors: { 0: '#000001', 1: '#abcdef' } }],
  })
})
