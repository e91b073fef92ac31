// A workbook of a million cells: opened, changed in one cell and saved, beside copying it with its changed part packed anew. And
// 50,000 formulas calculated by the helper, beside reading the workbook alone.

import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deflateRawSync } from 'node:zlib'
import { ZipArchive } from '../main/files/zip'
import type { WorkbookShift } from '../main/xlsx/contract'
import type * as Host from '../main/hosts/sheets'
import type { WorkbookChanges } from '../main/xlsx/package'
import { readBackOfficeFile } from '../main/hosts/shared'
import { saveOf } from '../test/fakes/save-request'
import { setup as buildWorkers } from '../test/built-workers'
import { buildWorkbookHelper, buildWorkbookHost } from '../test/fakes/workbook-helper'
import { buildXlsx } from '../test/fakes/xlsx'
import { measure, measureInTurns, row } from '../tools/measure'

const SHEET = 'xl/worksheets/sheet1.xml'
const WORDS = ['contract', 'party', 'amount due', 'paid', 'Lisboa', 'Porto', 'interest']

const ANCHOR = {
  fromRow: 1,
  fromColumn: 12,
  fromRowOffset: 0,
  fromColumnOffset: 0,
  toRow: 20,
  toColumn: 18,
  toRowOffset: 0,
  toColumnOffset: 0,
}
const SERIES = [{ name: 'A', categories: [], values: [1, 2], valuesRef: 'Data!$A$1:$A$2' }]
const HALF = { startRow: 50_000, startColumn: 0, endRow: 99_999, endColumn: 9 }
const FEATURE_CHANGES: WorkbookChanges = {
  edits: [],
  tableAdditions: [{ sheetName: 'Data', area: { ...HALF, endColumn: 2 }, name: 'Half', columnNames: ['', '', ''], bandedRows: true }],
  visualAdditions: [{ sheetName: 'Data', anchor: ANCHOR, chart: { chartType: 'line', title: 'T', series: SERIES } }],
  filterStates: [
    {
      sheetName: 'Data',
      filter: { range: { ...HALF, startRow: 0, endRow: 49_999 }, columns: [{ colId: 1, values: ['party'] }] },
      hiddenRows: Array.from({ length: 40_000 }, (_, at) => at + 1),
      visibilityRange: { ...HALF, startRow: 0, endRow: 49_999 },
    },
  ],
}

export async function bench(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-workbook-'))
  const removeWorkers = await buildWorkers()
  const host = await buildWorkbookHost()
  const client = new host.XlsxSidecarClient(await buildWorkbookHelper())
  try {
    await benchSaving(host, client, folder)
    await benchCalculating(client, folder)
  } finally {
    client.stop()
    removeWorkers()
    rmSync(folder, { recursive: true })
  }
}

async function benchSaving({ readBackWorkbook, saveWorkbook }: typeof Host, client: Host.XlsxSidecarClient, folder: string): Promise<void> {
  const sourcePath = join(folder, 'million.xlsx')
  writeFileSync(sourcePath, await workbook(100_000, millionCells))
  const memory = new MemoryWatch(client.binaryPath)
  const open = await measure(async () => client.close((await client.request('open', { path: sourcePath, locale: 'en' })).sessionId))
  row('open', open)
  const { sessionId, sheets } = await client.request('open', { path: sourcePath, locale: 'en' })
  const range = { startRow: 50_000, endRow: 50_199, startColumn: 0, endColumn: 9 }
  row('read 2,000 cells', await measure(() => client.request('read_range', { sessionId, sheetId: sheets[0]!.id, range })))
  await client.close(sessionId)
  console.log(`  ${'most memory of the helper'.padEnd(44)}${memory.close().toFixed(0).padStart(7)} MB  aim 1000`)
  const edit = { sheetName: 'Data', row: 50_000, column: 3, writeValue: true, cell: { value: 'changed' } }
  const order = { sourcePath, targetPath: join(folder, 'saved.xlsx'), changes: [{ edits: [edit] }] }
  const copy = async (): Promise<void> => {
    const source = readFileSync(sourcePath)
    const packed = deflateRawSync(new Uint8Array((await ZipArchive.open(source).bytes(SHEET))!))
    // The old part's bytes stand for the little that comes before and after it.
    writeFileSync(join(folder, 'copy.xlsx'), Buffer.concat([source.subarray(0, -packed.length), packed]))
  }
  const featureOrder = { ...order, changes: [FEATURE_CHANGES] }
  const [least, one, features] = await measureInTurns(
    copy,
    () => saveWorkbook(order),
    () => saveWorkbook(featureOrder),
  )
  row('copy, with the changed part packed by zlib', least!)
  row('save with one changed cell', one!, least, 1.5)
  row('save with a new table, filter and chart', features!, least, 1.5)
  await saveWorkbook(order)
  const saved = readFileSync(order.targetPath)
  const openSaved = () => client.request('open', { path: order.targetPath, locale: 'en' })
  const opened = await openSaved()
  const request = requestOf(opened.sessionId, opened.sheets[0]!.id, edit)
  const names = new Map(opened.sheets.map(({ id, name }) => [id, name]))
  // The helper opens the new workbook in any case, and the package is looked through meanwhile.
  const [opening, back] = await measureInTurns(
    async () => client.close((await openSaved()).sessionId),
    async () => {
      const [{ sessionId: id }] = await Promise.all([openSaved(), readBackOfficeFile(saved, { source: sourcePath })])
      await readBackWorkbook(client, opened, request, names)
      await client.close(id)
    },
  )
  row('read the saved workbook back', Math.max(0, back! - opening!), one, 0.25)
  await client.close(opened.sessionId)
}

function requestOf(
  sessionId: string,
  sheetId: string,
  { row: at, column, writeValue, cell }: { row: number; column: number; writeValue: boolean; cell: object },
): Host.PackedRequest {
  const { edits, ...request } = saveOf({ sessionId }, { edits: [{ sheetId, row: at, column, writeValue, value: null, ...cell }] })
  return { ...request, editTexts: [JSON.stringify(edits)] }
}

async function benchCalculating(client: Host.XlsxSidecarClient, folder: string): Promise<void> {
  const path = join(folder, 'formulas.xlsx')
  writeFileSync(path, await workbook(10_000, formulaRow))
  const reads = [{ sheet: 'Data', range: { startRow: 9_000, endRow: 9_999, startColumn: 0, endColumn: 6 } }]
  const openAlone = async (): Promise<void> => {
    const { sessionId, sheets } = await client.request('open', { path, locale: 'en' })
    await client.request('read_formula_cells', { sessionId, sheetId: sheets[0]!.id })
    await client.close(sessionId)
  }
  const [alone, first] = await measureInTurns(openAlone, async () => {
    const { sessionId } = await client.request('open', { path, locale: 'en' })
    await client.request('recalc_cells', { path, edits: [], reads })
    await client.close(sessionId)
  })
  row('open and read 50,000 formulas', alone!)
  row('open and calculate 50,000 formulas', first!, alone, 2.5)

  let value = 0
  const inputIn = (column: number) => () =>
    client.request('recalc_cells', { path, edits: [{ sheet: 'Data', row: 0, column, input: String(value++) }], reads })
  const [apart, input] = await measureInTurns(inputIn(9), inputIn(0))
  row('one more input that no formula reads', apart!)
  row('one more input', input!, apart, 2)

  const shifts: { sheet: string; op: WorkbookShift }[] = []
  const typing = (): Promise<unknown> => {
    const edits = [{ sheet: 'Data', row: 0, column: 9, input: String(value++) }]
    return client.request('recalc_cells', { path, edits, reads, shifts: [...shifts] })
  }
  const [typed, inserted] = await measureInTurns(typing, () => {
    shifts.push({ sheet: 'Data', op: { kind: 'insert-rows', sheetId: '', index: 5_000, count: 1 } })
    return client.request('recalc_cells', { path, edits: [], reads, shifts: [...shifts] })
  })
  row('one more row, and all its formulas anew', inserted!, typed)
}

/** Ten cells: numbers, texts and a date, some with formats. */
function millionCells(row_: number): string {
  const text = (column: string, value: string): string => `<c r="${column}${row_}" t="inlineStr"><is><t>${value}</t></is></c>`
  const number = (column: string, value: number): string => `<c r="${column}${row_}"><v>${value}</v></c>`
  return [
    number('A', row_),
    text('B', WORDS[row_ % 7]!),
    number('C', (row_ * 7919) % 100_003),
    number('D', ((row_ * 31) % 9973) / 100),
    text('E', `${WORDS[(row_ * 3) % 7]} ${row_ % 1000}`),
    number('F', 40_000 + (row_ % 5000)),
    ...['G', 'H', 'I', 'J'].map((column, at) => number(column, (row_ * (at + 3)) % 1009)),
  ].join('')
}

const formulasOf = (row_: number): string[] => [
  `A${row_}*B${row_}`,
  `C${row_}+${row_ > 1 ? `D${row_ - 1}` : '0'}`,
  `IF(A${row_}>5,C${row_},B${row_})`,
  `ROUND(E${row_}/3,2)`,
  `SUM(A${Math.max(1, row_ - 9)}:A${row_})`,
]

function formulaRow(row_: number): string {
  const formulas = formulasOf(row_).map((formula, at) => `<c r="${'CDEFG'[at]}${row_}"><f>${formula.replace('>', '&gt;')}</f></c>`)
  return `<c r="A${row_}"><v>${row_ % 17}</v></c><c r="B${row_}"><v>${row_ % 23}</v></c>${formulas.join('')}`
}

function workbook(rows: number, cells: (row: number) => string): Promise<Uint8Array> {
  const texts = Array.from({ length: rows }, (_, at) => `<row r="${at + 1}">${cells(at + 1)}</row>`)
  return buildXlsx({ sheets: { Data: `<dimension ref="A1:J${rows}"/><sheetData>${texts.join('')}</sheetData>` } })
}

/** The largest share of the machine's memory that any run of a program had while this watched. */
class MemoryWatch {
  readonly #program: string
  readonly #timer: NodeJS.Timeout
  #most = 0

  constructor(program: string) {
    this.#program = program
    this.#timer = setInterval(() => this.#look(), 50)
  }

  /** In megabytes. */
  close(): number {
    this.#look()
    clearInterval(this.#timer)
    return this.#most
  }

  #look(): void {
    for (const line of execFileSync('ps', ['-eo', 'rss,args'], { encoding: 'utf8' }).split('\n')) {
      if (line.includes(this.#program)) this.#most = Math.max(this.#most, Number.parseInt(line, 10) / 1000)
    }
  }
}
