/*
 * Builds a chart of each type in TYPES, stacked and not, with each label place, and applies every
 * change in CHANGES to it. A change must either throw ChartEditError, for the types its table
 * entry names, or give XML in which chartProblems finds nothing. Each edit starts from the same
 * built XML, so changes do not pile up.
 */
import { expect, test } from 'vitest'
import { ChartEditError, applyChartEdit, buildChartXml } from '.'
import { chartProblems } from '../../../../test/fakes/chart-schema'
import type { NewChart, WorkbookChartEdit } from '../../contract'

type Change = Omit<WorkbookChartEdit, 'chartPath'>

const edited = (xml: string, change: Change): string => applyChartEdit(xml, { chartPath: 'xl/charts/chart1.xml', ...change })
/**
 * Series A refers to cells while B has only values and no categories, so each test chart mixes
 * both kinds. `rest` is spread last and can replace the title or the series.
 */
const chart = (chartType: NewChart['chartType'], rest: Partial<NewChart> = {}): string =>
  buildChartXml({
    chartType,
    title: 'T',
    series: [
      { name: 'A', categories: ['1', '2'], values: [3, 4], valuesRef: 'S!$B$1:$B$2', categoriesRef: 'S!$A$1:$A$2' },
      { name: 'B', categories: [], values: [5, 6] },
    ],
    ...rest,
  })
const TYPES = ['column', 'bar', 'line', 'area', 'pie', 'scatter', 'radar', 'doughnut', 'combo'] as const
const PLACES = ['center', 'inside-end', 'outside-end'] as const

/** Everything a user can change, each with the types of chart that refuse it. */
const CHANGES: [change: Change, refused: string][] = [
  [{ title: 'New' }, ''],
  ...(['none', 'right'] as const).map((legend): [Change, string] => [{ legend }, '']),
  ...(['column', 'bar', 'line', 'area', 'pie', 'doughnut'] as const).map((chartType): [Change, string] => [
    { chartType },
    'scatter radar combo',
  ]),
  ...PLACES.map((dataLabelPosition): [Change, string] => [{ dataLabelPosition, dataLabelFormat: '0.0' }, 'scatter radar']),
  [{ dataLabels: 'category-percent' }, 'scatter radar'],
  [{ axisTitles: { category: 'X', value: 'Y' } }, 'pie doughnut scatter'],
  ...(['clustered', 'stacked', 'percentStacked'] as const).map((grouping): [Change, string] => [
    { grouping },
    'pie doughnut scatter radar',
  ]),
  [{ gridlines: true }, 'pie doughnut'],
  [{ valueAxis: { min: -1.5, max: null } }, 'pie doughnut'],
  [{ gapWidthPct: 40 }, 'line area pie doughnut scatter radar'],
  [{ holeSizePct: 40 }, 'column bar line area pie scatter radar combo'],
  [{ explosionPct: 40 }, 'column bar line area scatter radar combo'],
  [{ pointExplosions: { 7: 10, 1: 20 } }, 'column bar line area scatter radar combo'],
  [{ seriesColors: { 1: '#a0b0c0' }, pointColors: { 0: { 10: '#000000', 9: '#ffffff' } } }, ''],
  [{ seriesSet: [{ name: 'N', values: [1, 2], categories: ['x', 'y', 'z'], color: '#123456' }] }, 'combo'],
  [{ series: [{ index: 1, name: 'N', values: [], categories: ['x'] }] }, ''],
]

test('every chart and every change of one is what strict readers accept', () => {
  for (const type of TYPES) {
    for (const grouping of ['standard', 'stacked'] as const) {
      // 9 types, 2 groupings and 3 label places make 54 charts; with 26 changes each, that is
      // 1,404 edits.
      for (const dataLabelPosition of PLACES) {
        const xml = chart(type, {
          grouping,
          dataLabelPosition,
          gridlines: true,
          axisTitles: { category: 'X', value: 'Y' },
          valueAxis: { min: 1, max: 2 },
        })
        // Checked before any change, or a problem of the new chart would look like one of the
        // edit.
        expect(chartProblems(xml), `${type} ${grouping}`).toEqual([])
        for (const [change, refused] of CHANGES) {
          const name = `${type} ${grouping} ${dataLabelPosition} ${JSON.stringify(change)}`
          // Types are compared as whole words. An empty text splits into one empty name, which
          // equals no type, so that change must succeed everywhere. The edit is wrapped in a
          // function because `expect` has to call it to catch the error.
          if (refused.split(' ').includes(type)) expect(() => edited(xml, change), name).toThrow(ChartEditError)
          else expect(chartProblems(edited(xml, change)), name).toEqual([])
        }
      }
    }
  }
})
