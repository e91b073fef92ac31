// Charts of other programs take every change: what comes out is as valid as before, or the change is refused in words.

import { expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { ChartEditError, applyChartEdit, type ChartEdit } from '../../main/charts/edit'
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
  ...(['column', 'bar', 'line', 'area', 'pie', 'doughnut'] as const).map(chartType => ({ chartType })),
  { seriesSet: [{ name: 'N', values: [1, 2], valuesRef: 'S!A1:A2', categories: ['a', 'b'] }] },
  { series: [{ index: 0, name: 'N', values: [1, 2], categories: ['1', '2'] }] },
]

for (const kind of ['docx', 'pptx', 'xlsx']) {
  for (const file of corpusFiles(kind, /^(?!encrypted|broken).*\.(?:doc|ppt|xls)[xm]$/)) {
    const archive = ZipArchive.open(readCorpusFile(kind, file))
    const parts = archive.entries().filter(({ path }) => /\/charts\/chart[^/]*\.xml$/.test(path))
    if (parts.length === 0) continue
    test(file, async () => {
      for (const { path } of parts) {
        const xml = (await archive.text(path))!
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
