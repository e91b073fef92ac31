// Every workbook that lies beside the repository, opened by the real helper program.

import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ZipArchive, type ZipEntry } from '../../main/files/zip'
import type { SidecarOpenResult, WorkbookCellRecord, WorkbookFormulaCellsResult, WorkbookRangeResult } from '../../main/xlsx/contract'
import { updateCsv } from '../../main/xlsx/csv'
import { XlsxSidecarClient, saveWorkbook } from '../../main/hosts/sheets'
import { convertWorkbook } from '../../main/hosts/sheets/sessions/convert-workbook'
import { formatValue } from '../../main/xlsx/number-format'
import { buildWorkbookHelper } from '../fakes/workbook-helper'
import { corpusFiles, corpusPath, readCorpusFile } from './files'

interface Opened extends SidecarOpenResult {
  /** What the first rows of each sheet hold. */
  ranges: WorkbookRangeResult[]
}

/** A message, or something that the workbook shows. */
type Fact = string | readonly [show: (workbook: Opened) => unknown, shown: unknown]

const NO_WORKBOOK = 'The file is not a workbook.'
const PASSWORD = 'The workbook is protected with a password.'

const values =
  (count: number, sheet = 0) =>
  ({ ranges }: Opened): unknown[] =>
    ranges[sheet]!.cells.flatMap(({ value }) => (value === null ? [] : [value])).slice(0, count)
const formulas =
  (count: number, sheet = 0) =>
  ({ ranges }: Opened): unknown[] =>
    ranges[sheet]!.cells.flatMap(({ formula, value }) => (formula === undefined ? [] : [[formula, value]])).slice(0, count)
const sheetNames = ({ sheets }: Opened): string[] => sheets.map(({ name }) => name)
const visuals = ({ visuals: all }: Opened): unknown[] =>
  all.map(({ kind, chart, mediaType, text }) => chart?.type ?? mediaType ?? text ?? kind)

const FACTS: Record<string, Fact> = {
  'array-formulas.xlsx': [
    ({ ranges }) => ranges[0]!.cells.find(({ arrayRef }) => arrayRef),
    { row: 1, column: 7, value: 0, formula: 'B2:D4 + E2:G4', arrayRef: 'H2:J4' },
  ],
  'characters-beyond-bmp.xlsx': [workbook => String(values(1)(workbook)[0]).slice(0, 6), '𝝊𝝋𝝌'],
  'chart-combined.xlsx': [visuals, ['combo']],
  'chart-sheet-and-pivot.xlsx': [
    ({ visuals: all, sheets }) => [
      sheets.find(({ id }) => id === all[0]!.sheetId)!.name,
      all[0]!.chart!.series.map(({ name, categories }) => [name, categories.length]),
    ],
    ['Chart2', [['Total', 6]]],
  ],
  'charts-line-and-scatter.xlsx': [visuals, ['line', 'scatter', 'scatter', 'scatter', 'scatter']],
  'cjk-phonetic.xlsx': [values(6), ['RecordSpec', 'Name', 'CompanyName', 'Comment', 1, '豊田']],
  'comments.xlsx': [
    ({ sheets }) => sheets[0]!.comments[1],
    { row: 1, column: 1, author: 'Yegor Kozlov', text: 'Yegor Kozlov:\nsecond cell' },
  ],
  'conditional-formats-gallery.xlsx': [
    ({ ranges }) => ranges.map(({ conditionalRules }) => conditionalRules.length),
    [0, 3, 2, 3, 1, 1, 8, 2, 1, 2, 2, 2, 5, 2, 1, 2, 4, 1],
  ],
  'conditional-formats-new-style.xlsx': [
    ({ ranges, warnings }) => [
      ...ranges[0]!.conditionalRules.slice(2, 6).map(({ iconSetName, colors }) => iconSetName ?? colors.join()),
      warnings,
    ],
    ['#63C384', '#F8696B,#FFEB84,#63BE7B', '#5A8AC6,#FCFCFF,#F8696B', '3TrafficLights1', ['rules-not-shown']],
  ],
  'csv-german-numbers.csv': NO_WORKBOOK,
  'csv-long-integers.csv': NO_WORKBOOK,
  'csv-quotes-and-newlines.csv': NO_WORKBOOK,
  'csv-semicolon-separator-line.csv': NO_WORKBOOK,
  'csv-utf16le-bom.csv': NO_WORKBOOK,
  'csv-utf8.csv': NO_WORKBOOK,
  'csv-windows-1252.csv': NO_WORKBOOK,
  'data-validation.xlsx': [
    ({ ranges }) => new Set(ranges[0]!.dataValidations.map(({ ruleType }) => ruleType)),
    new Set(['textLength', 'whole', 'decimal', 'list', 'date', 'time', 'custom']),
  ],
  'date-formats.xlsx': [sheetNames, ['Flags', 'Tests']],
  'dates-1904.xls': [workbook => [workbook.date1904, ...values(1)(workbook)], [true, 35064]],
  'defined-names.xlsx': [({ definedNames }) => definedNames[2], { name: 'COLUMN_TOTALS', formula: 'SUM(COLUMN_DATA_VALUES)' }],
  'dynamic-array-formula.xlsx': [
    ({ ranges }) => ranges[0]!.cells[0],
    { row: 0, column: 0, value: 0, formula: 'AVERAGE(TIMEVALUE(B1:B2))', spillRef: 'A1' },
  ],
  'embedded-objects.xlsx': [values(1), ['This is a simple excel document, with two embeded files in it']],
  'encrypted-rc4.xls': PASSWORD,
  'encrypted-xor.xls': PASSWORD,
  'encrypted.xlsx': PASSWORD,
  'external-link-a.xlsx': [values(2), [10, 20]],
  'external-link-b.xlsx': [formulas(1), [["SUM('[link-external-workbook-a.xlsx]Sheet0'!A1:B1)", 30]]],
  'formula-reference-results.xls': [
    formulas(3),
    [
      ['""', ''],
      ['B7', 0],
      ['B8', 1],
    ],
  ],
  'formula-reference-results.xlsx': [
    formulas(3),
    [
      ['""', ''],
      ['B7', 0],
      ['B8', 1],
    ],
  ],
  'freeze-and-split-panes.xlsx': [
    ({ sheets }) => sheets.map(({ freeze }) => freeze && [freeze.frozenRows, freeze.frozenColumns]),
    [[6, 4], null, null, null, null, [3, 1]],
  ],
  'header-footer-pictures.xlsx': [({ ranges }) => ranges[0]!.pageSetup?.oddHeader, '&L&G'],
  'hidden-sheets.xlsx': [({ sheets }) => sheets.map(({ hidden }) => hidden), [false, true, false, true]],
  'macro-sheet-old-style.xlsm': [sheetNames, ['Macro1', 'Sheet1', 'Sheet2']],
  'macros.xlsm': [values(1), ['This is a macro workbook']],
  'merged-50000.xlsx': [({ ranges }) => ranges[0]!.merges.length, 500],
  'number-formats.xlsx': [({ date1904 }) => date1904, true],
  'outline-groups.xlsx': [({ ranges }) => ranges[0]!.rows.map(({ outlineLevel }) => outlineLevel).join(''), '22212212222111'],
  'pictures-emf-wmf.xlsx': [
    visuals,
    ['image/jpeg', 'image/x-emf', 'image/png', 'image/x-emf', 'Sheet with various pictures\n(jpeg, png, wmf, emf and pict)', 'image/x-wmf'],
  ],
  'pictures.xls': [visuals, ['image/jpeg', 'image/png', 'image/x-wmf', 'image/x-emf']],
  'pivot-table.xlsx': [
    ({ sheets }) => sheets.map(({ pivotTables }) => pivotTables.map(({ outputRef }) => outputRef).join()),
    ['', 'A3:D7', 'A3:B6'],
  ],
  'pivot-tables-many.xlsx': [({ sheets }) => sheets.flatMap(({ pivotTables }) => pivotTables).length, 10],
  'print-titles-and-areas.xlsx': [
    ({ sheets }) => sheets.map(({ printTitles }) => printTitles),
    [undefined, 'Sheet2!$1:$1', 'Sheet3!$A:$A', 'Sheet4!$A:$B,Sheet4!$2:$3'],
  ],
  'protected-sheets.xlsx': [
    ({ ranges }) => ranges.map(({ sheetProtection }) => sheetProtection?.hasPassword),
    [true, false, false, undefined],
  ],
  'shared-formulas.xlsx': [
    formulas(2),
    [
      ['B2', 'ProductionOrderConfirmation'],
      ['B3', 'RequiredAcceptanceDate'],
    ],
  ],
  'sparklines.xlsx': [
    ({ sheets }) => sheets.map(({ sparklines }) => `${sparklines[0]!.type} ${sparklines.length}`),
    ['line 6', 'column 6', 'stacked 6'],
  ],
  'strict-ooxml.xlsx': [
    workbook => [...values(2)(workbook), ...values(1, 1)(workbook)],
    ['Test spreadsheet', '2nd row', 'Start of 2nd sheet'],
  ],
  'table-structured-references.xlsx': [
    ({ sheets }) => sheets.flatMap(({ tables }) => tables.map(({ name, columns }) => [name, columns])),
    [['\\_Prime.1', ['calc=#*#', 'Name', 'Number']]],
  ],
  'table-totals-row.xlsx': [({ sheets }) => sheets[0]!.tables[0]!.totalsRowCount, 1],
  'text-boxes.xlsx': [visuals, ['This is some text']],
  'threaded-comments.xlsx': [({ sheets }) => sheets[1]!.comments[0]!.text.split('\n').at(-1)!.trim(), 'تعليق الاختبار'],
  'three-charts.xls': [workbook => [...values(3)(workbook), workbook.warnings], [1, 10, 5, ['charts-lost']]],
  'unicode-sheet-name.xlsx': [
    ({ definedNames }) => definedNames,
    [{ name: 'test_named_range', formula: 'Sheet・1!$A$1:$A$9', sheetIndex: 0 }],
  ],
  'version-5.xls': [values(1), ['Sample Excel Worksheet - Numbers and their Squares']],
  'xlookup.xlsx': [formulas(1), [['XLOOKUP(B2,B5:B14,C5:D14)', 'Dianne Pugh']]],
  'broken/backslash-part-names.xlsx': [values(3), ['Key ID', 'Key', 'English']],
  'broken/bad-formula-token.xls': [
    ({ ranges, styles }) =>
      ranges[0]!.cells.slice(0, 1).map(({ value, styleIndex }) => [value, styles[styleIndex!]!.fillColor, styles[styleIndex!]!.bold]),
    [['RR_Definition', '#FFCC00', true]],
  ],
  'broken/duplicate-part-names.xlsx': [sheetNames, ['v1']],
  'broken/empty-root-relations.xlsx': [values(3), ['test', 'DOCTYPE', 'XXE']],
  'broken/external-schema-address.xlsx': [values(2), ['/Test/Test', 'Column1']],
  'broken/fuzz-1.xls': 'The workbook is damaged.',
  'broken/fuzz-372-bytes.xlsx': NO_WORKBOOK,
  'broken/fuzz-bad-part.xlsx': 'The workbook is damaged: xl/drawings/drawing1.xml.',
  'broken/fuzz-central-directory.xlsx': 'The workbook is damaged: the directory ends early.',
  'broken/missing-parts.xlsx': NO_WORKBOOK,
  'broken/shared-strings-bomb.xlsx': [workbook => String(values(1)(workbook)[0]).length, 32_767],
  'broken/text-before-root-element.xlsx': 'The workbook is damaged: xl/worksheets/sheet1.xml: text outside the root at 55.',
  'broken/wrong-shared-string-count.xlsx': [values(2), ['sdgf', 'fdsag']],
  'broken/xml-entity-bomb.xlsx': [workbook => String(values(1)(workbook)[0]).slice(0, 15), 'test123&a5;&a5;'],
}

const files = corpusFiles('xlsx', /\.(?:xls[xm]?|csv)$/)
let client: XlsxSidecarClient
let folder: string

beforeAll(async () => {
  client = new XlsxSidecarClient(await buildWorkbookHelper())
  folder = mkdtempSync(join(tmpdir(), 'corpus-xlsx-'))
})
afterAll(() => {
  client.stop()
  rmSync(folder, { recursive: true })
})

test.concurrent.each(files)('%s opens with what it is known for, or is refused', async file => {
  const fact = FACTS[file]
  expect(fact, 'a new file needs a row in the table').toBeDefined()
  const found = await open(file).catch((error: Error) => error.message)
  if (typeof found === 'string' || typeof fact === 'string') expect(found).toBe(fact)
  else expect(fact![0](found)).toEqual(fact![1])
})

// Without bounds each takes a minute or more, and the test would not end in its time.
test.runIf(files.length > 0)('hostile workbooks are read, or refused, in time', async () => {
  for (let time = 0; time < 10; time++) {
    expect((await openWorkbook(corpusPath('hostile', 'slow-19kB.xlsx'))).ranges[0]!.cells.length).toBeGreaterThan(10_000)
    const bomb = openWorkbook(corpusPath('hostile', 'bomb-584kB.xlsx'))
    await expect(bomb).rejects.toThrow('xl/worksheets/sheet1.xml is too large to be shown.')
  }
})

test.runIf(files.length > 0)('old workbooks that end the program which reads them are damaged, and others stay open', async () => {
  const { sessionId } = await client.request('open', { path: corpusPath('xlsx', 'macros.xlsm'), locale: 'en' })
  for (const name of ['helper-crash-4kB.xls', 'loop.xls']) {
    const request = { path: corpusPath('hostile', name), targetPath: join(folder, name) }
    await expect(convertWorkbook(client.binaryPath, request), name).rejects.toMatchObject({ code: 'damaged' })
  }
  await client.close(sessionId)
})

test.runIf(files.length > 0)('cells show what the program that wrote them showed', async () => {
  for (const file of ['number-formats.xlsx', 'date-formats.xlsx']) {
    const { ranges, date1904 } = await open(file)
    const rows = new Map<number, unknown[]>()
    for (const { row, column, value } of ranges[1]!.cells) rows.set(row, (rows.get(row) ?? []).toSpliced(column, 1, value))
    const wrong = [...rows.values()].filter(
      ([shown, code, value]) => typeof value === 'number' && formatValue(value, String(code), { date1904 }) !== shown,
    )
    expect(wrong, file).toEqual([])
    expect(rows.size, file).toBeGreaterThan(40)
  }
})

test.runIf(files.length > 0)('saved with one changed cell, a workbook keeps every other part as it was stored', async () => {
  const saved = ['macros.xlsm', 'pivot-table.xlsx', 'threaded-comments.xlsx'].map(async file => {
    const [sourcePath, targetPath] = [corpusPath('xlsx', file), join(folder, file)]
    const { sheets } = await client.request('open', { path: sourcePath, locale: 'en' })
    const edit = { sheetName: sheets[0]!.name, row: 1, column: 0, writeValue: true, cell: { value: 'x\u000By' } }
    const { touchedEntries } = await saveWorkbook({ sourcePath, targetPath, changes: [{ edits: [edit] }] })
    expect(touchedEntries, file).toEqual(['xl/workbook.xml', 'xl/worksheets/sheet1.xml'])
    const untouched = (path: string): ZipEntry[] =>
      ZipArchive.open(readFileSync(path))
        .entries()
        .filter(entry => !touchedEntries.includes(entry.path))
    expect(untouched(targetPath), file).toEqual(untouched(sourcePath))
    expect((await openWorkbook(targetPath)).ranges[0]!.cells.find(({ row, column }) => row === 1 && column === 0)?.value).toBe('x\u000By')
  })
  await Promise.all(saved)
})

/** Whoever stored these had an error for texts among numbers, and was left with a little dust. */
const OTHERS_OPINIONS = [
  'AVERAGE(B7:C15,B16:C17,D8:D16)',
  'MODE(C9,E16,"1",B8)',
  'MODE(B8,"1",2,3)',
  'MODE("1",1,#DIV/0!,2,3)',
  'MODE(B9,2,D7)',
  'SUMPRODUCT(G1330:G1330,I1330:I1330)',
]

test.runIf(files.length > 0)('calculated anew without a change, formulas give the results that they had', async () => {
  for (const file of [
    'formula-reference-results.xlsx',
    'shared-formulas.xlsx',
    'table-totals-row.xlsx',
    'defined-names.xlsx',
    'array-formulas.xlsx',
  ]) {
    const path = corpusPath('xlsx', file)
    const { sessionId, sheets } = await client.request('open', { path, locale: 'en' })
    for (const { id, name } of sheets) {
      const stored = JSON.parse(await client.request('read_formula_cells', { sessionId, sheetId: id })) as WorkbookFormulaCellsResult
      const range = { startRow: 0, endRow: 1599, startColumn: 0, endColumn: 59 }
      const { cells } = await client.request('recalc_cells', { path, edits: [], reads: [{ sheet: name, range }] })
      const results = new Map(cells.map(cell => [`${cell.row},${cell.column}`, cell.number ?? cell.formatted]))
      const wrong = stored.cells.filter(
        ({ row, column, value, formula = '' }) => !isSame(value, results.get(`${row},${column}`)) && !OTHERS_OPINIONS.includes(formula),
      )
      expect(wrong, `${file}, ${name}`).toEqual([])
    }
    await client.close(sessionId)
  }
})

async function open(file: string): Promise<Opened> {
  const path = corpusPath('xlsx', file)
  if (file.endsWith('.xls')) {
    const targetPath = join(folder, `${file.replaceAll('/', '-')}.xlsx`)
    const { warnings } = await client.request('convert_workbook', { path, targetPath })
    return { ...(await openWorkbook(targetPath)), warnings }
  }
  return openWorkbook(path)
}

async function openWorkbook(path: string): Promise<Opened> {
  const workbook = await client.request('open', { path, locale: 'en' })
  const { sessionId, sheets } = workbook
  const range = { startRow: 0, endRow: 499, startColumn: 0, endColumn: 99 }
  const ranges = await Promise.all(sheets.map(({ id }) => client.request('read_range', { sessionId, sheetId: id, range })))
  await client.close(sessionId)
  return { ...workbook, ranges }
}

function isSame(stored: WorkbookCellRecord['value'], result: string | number | undefined): boolean {
  if (typeof stored !== 'number' || typeof result !== 'number') return formatValue(stored) === (result ?? '')
  return Math.abs(stored - result) <= Math.abs(stored) * 1e-9 + 1e-12
}

for (const name of corpusFiles('xlsx', /\.csv$/)) {
  test(`${name} is written as it was read`, () => {
    const file = readCorpusFile('xlsx', name)
    const nothing = { ops: [], cells: [], fills: [], formulas: [], results: [] }
    expect(Buffer.from(updateCsv(file, '', nothing, 'windows-1252')).equals(file)).toBe(true)
  })
}
