// Rows and columns that are inserted or removed change no result: an office program of others calculates each workbook before and
// after. A removed row counts as one whose cells were emptied.

import { ZipArchive } from '../../main/files/zip'
import { parseSheetElements, type StructuralOp, type WorkbookChanges } from '../../main/xlsx/package'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { cellDifferences, type CellPlace, type Office } from '../readers/office'
import { changedWorkbook, workbookOf } from '../readers/xlsx'

const LEFT_OUT = [
  // The office program breaks down on it, and takes minutes for the other.
  'sparklines.xlsx',
  'merged-50000.xlsx',
  // It builds pivot tables anew when it opens them.
  'chart-sheet-and-pivot.xlsx',
  'pivot-table.xlsx',
  'pivot-tables-many.xlsx',
  // Results that are random, or that an empty row or column rightly changes: square matrices and times.
  'charts-line-and-scatter.xlsx',
  'array-formulas.xlsx',
  'dynamic-array-formula.xlsx',
]
/** This one tells its own row. */
const POSITIONS = ['EverythingTests!R1192C10']
/** What the user is told instead: formulas would point at nothing, or a table would need another column. */
const REFUSALS = /aborted|is not supported/

type Shift = Extract<StructuralOp, { index: number }>

export async function verify(office: Office): Promise<string[]> {
  const files = corpusFiles('xlsx', /^(?!encrypted|broken).*\.xls[xm]$/).filter(file => !LEFT_OUT.includes(file))
  const workbooks = [['generated', await generatedWorkbook()] as const, ...files.map(file => [file, readCorpusFile('xlsx', file)] as const)]
  const problems: string[] = []
  for (const [name, bytes] of workbooks)
    problems.push(...(await problemsOf(name, bytes, office).catch((error: Error) => [`${name}: ${error.message}`])))
  return problems
}

async function problemsOf(name: string, bytes: Uint8Array, office: Office): Promise<string[]> {
  const original = await office.cellsOf(bytes, 'xlsx')
  const sheets = parseSheetElements((await ZipArchive.open(bytes).text('xl/workbook.xml'))!).map(sheet => sheet.name)
  const problems: string[] = []
  for (const sheetName of sheets.slice(0, 4)) {
    const rows = original[sheetName]
    if (!rows || rows.length * rows[0]!.length < 2) continue
    const [row, column] = [rows.length >> 1, rows[0]!.length >> 1]
    const shifts: Shift[] = [
      { kind: 'insert-rows', index: row, count: 2 },
      { kind: 'insert-cols', index: column, count: 1 },
      { kind: 'remove-rows', index: row, count: 1 },
      { kind: 'remove-cols', index: column, count: 1 },
    ]
    for (const shift of shifts) {
      const before = shift.kind.startsWith('remove')
        ? await office.cellsOf(await changedWorkbook(bytes, { edits: emptied(sheetName, rows, shift) }), 'xlsx')
        : original
      const after = await changedWorkbook(bytes, { edits: [], structuralOps: [{ sheetName, ops: [shift] }] }).catch((error: Error) => error)
      if (after instanceof Error && REFUSALS.test(after.message)) continue
      if (after instanceof Error) throw after
      const found = cellDifferences(before, await office.cellsOf(after, 'xlsx'), place => placeAfter(place, sheetName, shift))
      problems.push(...found.map(difference => `${name}, ${shift.kind} ${shift.index} of ${sheetName}: ${difference}`))
    }
  }
  return problems
}

function emptied(sheetName: string, rows: readonly unknown[][], { kind, index }: Shift): WorkbookChanges['edits'] {
  const cells = kind === 'remove-rows' ? rows[0]!.map((_, column) => [index, column]) : rows.map((_, row) => [row, index])
  return cells.map(([row, column]) => ({ sheetName, row: row!, column: column!, writeValue: true, cell: { value: null } }))
}

/** Where a cell is after the shift; nothing for one that is gone, or that tells its own place. */
function placeAfter(place: CellPlace, edited: string, { kind, index, count }: Shift): CellPlace | undefined {
  if (POSITIONS.includes(`${place.sheet}!R${place.row + 1}C${place.column + 1}`)) return undefined
  const axis = kind.endsWith('rows') ? 'row' : 'column'
  const at = place[axis]
  if (place.sheet !== edited || at < index) return place
  if (kind.startsWith('insert')) return { ...place, [axis]: at + count }
  return at < index + count ? undefined : { ...place, [axis]: at - count }
}

/** References of every kind. Texts, names and columns of tables that look like cells are among them. */
function generatedWorkbook(): Promise<Uint8Array> {
  const shared = (column: string, index: number, formula: string, at: number): string =>
    at === 1 ? `<f t="shared" si="${index}" ref="${column}2:${column}10">${formula}</f>` : `<f t="shared" si="${index}"/>`
  const data = Array.from({ length: 9 }, (_, at) => [
    at + 1,
    (at + 1) * 10,
    shared('C', 0, 'N(C1)+A2', at + 1),
    shared('D', 1, '$A2*B$2', at + 1),
    `=SUM(Data!A$2:A${at + 2})`,
  ])
  const totals = [
    '=SUM(Data!A:A)+SUM(Data!2:3)',
    "=SUM('Other sheet'!A1:B9)",
    '=YTD2024*2+Rates',
    '="A5 & B$6"&Data!A5',
    '=SUM(Sales[Q1])+SUM(Sales[[Q1]:[Q2]])',
    '=SUMPRODUCT((Data!$A$2:$A$10>3)*Data!$B$2:$B$10)',
    "=SUM('Other sheet:Sales'!A3)",
    '=IF(Data!A6>2,Data!A7,LOG10(1000))',
  ]
  const other = Array.from({ length: 9 }, (_, at) => [
    at === 0 ? '<f t="shared" si="0" ref="A1:A9">Data!A2</f>' : '<f t="shared" si="0"/>',
    at === 0 ? '<f t="array" ref="B1">SUM(Data!A2:A10*Data!B2:B10)</f>' : `=$A$${at + 1}`,
  ])
  const sales = [['Q1', 'Q2'], ...Array.from({ length: 6 }, (_, at) => [at + 1, at * 2])]
  return workbookOf(
    {
      Data: { rows: [['a', 'b', 'c', 'd', 'e'], ...data] },
      Totals: { rows: totals.map(formula => [formula]) },
      'Other sheet': { rows: other },
      Sales: { rows: sales, table: { name: 'Sales', ref: 'A1:B7', columns: ['Q1', 'Q2'] } },
    },
    { YTD2024: 'Data!$A$6', Rates: 'Data!$B$2+Data!$B$9' },
  )
}
