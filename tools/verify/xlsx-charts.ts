// Charts and pivot tables that a save has written, as an office program of others reads them: new ones of every kind, changed ones, and
// those of other programs.

import { ZipArchive } from '../../main/files/zip'
import type { NewChart, WorkbookChartEdit } from '../../main/xlsx/contract'
import type { PivotAddition } from '../../main/xlsx/package'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { featureDifferences, type Office, type OfficeFeatures } from '../readers/office'
import { changedWorkbook, workbookOf } from '../readers/xlsx'

type ChartType = NewChart['chartType']

const DATA = '|A|B; x|1|3; y|2|4'
/** The program tells a chart's type, its legend, and each series with its cells. */
const told = (type: string, series: readonly string[], data = DATA, legend = 'legend bottom'): string => {
  const cells = series.map((kind, at) => `${kind} $${'BC'[at]}$2:$${'BC'[at]}$${data.split('; ').length}`)
  return [type, legend, ...cells, data].join('; ')
}
const CHARTS: Partial<Record<ChartType, string>> = {
  column: told('bar', ['bar', 'bar']),
  bar: told('bar', ['bar', 'bar']),
  line: told('line', ['line', 'line']),
  area: told('area', ['area', 'area']),
  pie: told('circle', ['circle', 'circle']),
  doughnut: told('ring', ['circle', 'circle']),
  radar: told('radar', ['radar', 'radar']),
  combo: told('bar', ['bar', 'line']),
}
const CHANGES: [type: ChartType, change: Omit<WorkbookChartEdit, 'chartPath'>, told: string][] = [
  ['column', { chartType: 'line', legend: 'left' }, told('line', ['line', 'line'], DATA, 'legend start')],
  ['bar', { series: [{ index: 1, name: 'N', values: [7, 8] }] }, told('bar', ['bar', 'bar'], '|A|N; x|1|7; y|2|8')],
  ['line', { chartType: 'doughnut', legend: 'none' }, told('ring', ['circle', 'circle'], DATA, 'no legend')],
  ['area', { chartType: 'column', grouping: 'stacked', dataLabelPosition: 'outside-end' }, told('bar', ['bar', 'bar'])],
  ['pie', { chartType: 'bar' }, told('bar', ['bar', 'bar'])],
  ['radar', { seriesSet: [{ name: 'N', values: [5], categories: ['z'] }] }, told('radar', ['radar'], '|N; z|5')],
]

const REGIONS = ['North', 'South']
const MONTHS = ['Jan', 'Feb']
const FEES = [
  ['Region', 'Month', 'Fee'],
  ['North', 'Jan', 1],
  ['South', 'Jan', 2],
  ['South', 'Feb', 4],
]
const area = (startRow: number, startColumn: number, endRow: number, endColumn: number) => ({ startRow, startColumn, endRow, endColumn })
const PIVOT: PivotAddition = {
  sheetName: 'Out',
  sourceSheetName: 'Data',
  sourceArea: area(0, 0, 3, 2),
  location: area(2, 0, 5, 1),
  name: 'New',
  fieldNames: ['Region', 'Month', 'Fee'],
  rowFieldIndices: [0],
  rowItems: REGIONS,
  values: [{ fieldIndex: 2, agg: 'sum' }],
}
/** Where it stands is the program's own: it computes each table anew. */
const PIVOTS: [pivot: Partial<PivotAddition>, place: string, fields: string][] = [
  [{}, 'A3:B6', 'Region row auto, Fee data sum'],
  [{ pageFieldIndices: [1] }, 'A1:B6', 'Region row auto, Month page auto, Fee data sum'],
  [{ columnFieldIndex: 1, columnItems: MONTHS }, 'A3:D7', 'Region row auto, Month column auto, Fee data sum'],
  [
    {
      rowFieldIndices: [0, 1],
      rowLevelItems: [REGIONS, MONTHS],
      rowLines: [
        { t: 'data', members: [0, 0] },
        { t: 'default', members: [0] },
        { t: 'data', members: [1, 0] },
        { t: 'data', members: [1, 1] },
        { t: 'default', members: [1] },
      ],
    },
    'A3:C9',
    'Region row auto, Month row auto, Fee data sum',
  ],
]

export async function verify(office: Office): Promise<string[]> {
  const problems = [...(await ownCharts(office)), ...(await ownPivots(office)), ...(await sharedCache(office))]
  for (const file of corpusFiles('xlsx', /^(?!encrypted|broken).*\.xls[xm]$/)) problems.push(...(await retitled(office, file)))
  return problems
}

async function ownCharts(office: Office): Promise<string[]> {
  const empty = await workbookOf({ Data: { rows: [['x']] } }, {})
  const types = Object.keys(CHARTS) as ChartType[]
  const series = [
    { name: 'A', categories: ['x', 'y'], values: [1, 2] },
    { name: 'B', categories: ['x', 'y'], values: [3, 4] },
  ]
  const offsets = { fromRowOffset: 0, fromColumnOffset: 0, toRowOffset: 0, toColumnOffset: 0 }
  const visualAdditions = types.map((chartType, at) => ({
    sheetName: 'Data',
    anchor: { fromRow: at * 10, fromColumn: 1, toRow: at * 10 + 9, toColumn: 6, ...offsets },
    chart: { chartType, title: chartType, series },
  }))
  const withCharts = await changedWorkbook(empty, { edits: [], visualAdditions })
  const expected = Object.fromEntries(types.map(type => [`chart Data: ${type}`, CHARTS[type]!]))
  const chartEdits = CHANGES.map(([type, change]) => ({ chartPath: `xl/charts/chart${types.indexOf(type) + 1}.xml`, ...change }))
  const changes = Object.fromEntries(CHANGES.map(([type, , text]) => [`chart Data: ${type}`, text]))
  return [
    ...(await differences(office, withCharts, expected, 'new')),
    ...(await differences(office, await changedWorkbook(withCharts, { edits: [], chartEdits }), { ...expected, ...changes }, 'changed')),
  ]
}

async function ownPivots(office: Office): Promise<string[]> {
  const empty = await workbookOf({ Data: { rows: FEES }, Out: { rows: [] } }, {})
  const problems: string[] = []
  for (const [pivot, place, fields] of PIVOTS) {
    const saved = await changedWorkbook(empty, { edits: [], pivotAdditions: [{ ...PIVOT, ...pivot }] })
    problems.push(...(await differences(office, saved, { [`pivot Out!${place}`]: `from A1:C4: ${fields}` }, 'new')))
  }
  return problems
}

/** One of the tables gets another layout, and the others stay. */
async function sharedCache(office: Office): Promise<string[]> {
  const [file] = corpusFiles('xlsx', /^chart-sheet-and-pivot\.xlsx$/)
  if (!file) return []
  const bytes = readCorpusFile('xlsx', file)
  const relayout: PivotAddition = {
    ...PIVOT,
    sourceSheetName: 'Sheet1',
    sourceArea: area(0, 0, 12, 3),
    fieldNames: ['Year', 'Category', 'Cost', 'Revenue'],
    rowItems: ['2005', '2006', '2007'],
  }
  const update = { cachePath: 'xl/pivotCache/pivotCacheDefinition1.xml', sheetName: 'Sheet5', newOutputRef: 'A3:B7', relayout }
  const saved = await changedWorkbook(bytes, { edits: [], pivotRefreshUpdates: [update] })
  const { 'pivot Sheet5!A3:G9': _, ...others } = await office.featuresOf(bytes)
  return differences(office, saved, { ...others, 'pivot Sheet5!A3:B7': 'from A1:D13: Year row auto, Cost data sum' }, file)
}

/** Every chart of another program gets a title of its own, and nothing else changes. */
async function retitled(office: Office, file: string): Promise<string[]> {
  const bytes = readCorpusFile('xlsx', file)
  const parts = ZipArchive.open(bytes).entries()
  const chartEdits = parts
    .filter(({ path }) => /^xl\/charts\/chart\d+\.xml$/.test(path))
    .map(({ path }, at) => ({ chartPath: path, title: `Changed ${at}` }))
  if (chartEdits.length === 0) return []
  const after = shown(await office.featuresOf(await changedWorkbook(bytes, { edits: [], chartEdits })))
  const missing = chartEdits.filter(({ title }) => !Object.keys(after).some(place => place.endsWith(`: ${title}`)))
  const lost = Object.entries(shown(await office.featuresOf(bytes))).filter(([, text]) => !Object.values(after).includes(text))
  return [...missing.map(({ title }) => `${file}: no chart "${title}"`), ...lost.map(([place]) => `${file}: ${place} shows something else`)]
}

async function differences(office: Office, saved: Uint8Array, expected: OfficeFeatures, about: string): Promise<string[]> {
  const found = shown(await office.featuresOf(saved))
  return featureDifferences(shown(expected), found).map(difference => `${about}: ${difference}`)
}

function shown(features: OfficeFeatures): OfficeFeatures {
  return Object.fromEntries(Object.entries(features).filter(([place]) => /^(?:chart|pivot) /.test(place)))
}
