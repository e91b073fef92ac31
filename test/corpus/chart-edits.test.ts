// Charts of other programs take every change: what comes out is as valid as before, or the change is refused in words.

import { expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { ChartEditError, applyChartEdit, readChartData, setChartData, type ChartEdit } from '../../main/charts/edit'
import { EDITABLE_TYPES } from '../../main/charts/kinds'
import { withUsualPrefix } from '../../main/charts/parts'
import { chartChangeProblems } from '../fakes/chart-changes'
import { chartProblems } from '../fakes/chart-schema'
import { corpusFiles, readCorpusFile } from './files'

const CHANGES: ChartEdit[] = [
  { title: 'New', legend: 'left', seriesColors: { 0: '#123456' }, pointColors: { 0: { 3: '#654321', 1: '#000000' } } },
  { dataLabels: 'value', dataLabelPosition: 'outside-end', dataLabelFormat: '0.0' },
  { dataLabelPosition: 'center' },
  { dataLabels: 'none', legend: 'none' },
  { axisTitles: { value: 'Y' }, gridlines: true, valueAxis: { min: 0, max: 9 } },
  { axisTitles: { value: null }, gridlines: false, valueAxis: { min: null, max: null } },
  { grouping: 'percentStacked' },
  { grouping: 'clustered' },
  { gapWidthPct: 30 },
  { explosionPct: 5, pointExplosions: { 1: 20 } },
  ...EDITABLE_TYPES.map(chartType => ({ chartType })),
  { seriesSet: [{ name: 'N', values: [1, 2], valuesRef: 'S!A1:A2', categories: ['a', 'b'] }] },
  { series: [{ index: 0, name: 'N', values: [1, 2], categories: ['1', '2'] }] },
]

for (const kind of ['docx', 'pptx', 'xlsx']) {
  for (const file of corpusFiles(kind, /^(?!encrypted|broken).*\.(?:doc|ppt|xls)[xm]$/)) {
    const archive = ZipArchive.open(readCorpusFile(kind, file))
    const parts = archive.entries().filter(({ path }) => /\/charts\/chart[^/]*\.xml$/.test(path))
    if (parts.length === 0) continue
    test(file, async () => {
      expect(await chartChangeProblems(file, readCorpusFile(kind, file))).toEqual([])
      for (const { path } of parts) {
        const xml = (await archive.text(path))!
        expectOneChange(xml, path)
        const before = chartProblems(xml)
        for (const change of CHANGES) {
          try {
            const after = chartProblems(applyChartEdit(xml, change))
            expect(
              after.filter(problem => !before.includes(problem)),
              `${path} ${JSON.stringify(change)}`,
            ).toEqual([])
          } catch (error) {
            if (!(error instanceof ChartEditError)) throw error
          }
        }
      }
    })
  }
}

/** One number in the data, whichever it is, leaves every other byte as it was. */
function expectOneChange(xml: string, path: string): void {
  const data = readChartData(xml)
  const places =
    data?.series.flatMap(({ values }, at) => values.flatMap((value, row) => (value === null ? [] : [[at, row] as const]))) ?? []
  if (!data || places.length === 0) return
  expect(setChartData(xml, data) === withUsualPrefix(xml), path).toBe(true)
  const [at, row] = places[path.length % places.length]!
  const series = data.series[at]!
  const changed = setChartData(xml, { ...data, series: data.series.with(at, { ...series, values: series.values.with(row, 987_654.25) }) })
  const [before, after] = changed.split('987654.25')
  expect(withUsualPrefix(xml).startsWith(before!) && xml.endsWith(after!), path).toBe(true)
  expect(changed.length - withUsualPrefix(xml).length, path).toBeLessThan(10)
}
