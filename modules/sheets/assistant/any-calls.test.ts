// Whatever a model has done to the lists of a workbook, they say what was asked and nothing else, and so does what counts on them; one undo
// takes the answer back.

import { isDeepStrictEqual } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { assistedWorkbook } from '../../../test/fakes/assisted-workbook'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, relationshipsXml } from '../../../test/fakes/xlsx'
import { SHEET_NS } from '../../../main/office-graphics/package'
import { parseA1Area } from '../../../main/xlsx/package'
import { readRows } from '../book/read-cells'
import { readChartNow } from '../editing/charted-cells'
import { chartOfCells } from '../features/drawings/charts/chart-of-cells'
import { selectionOf } from '../formula/cell-ranges'
import { withFeature } from '../model/edits/features'
import type { Drawing } from '../model/features/drawings'
import type { SheetsEditor } from '../editor/sheets-editor'

const NAMES = ['Ana', 'Rui', 'Eva', 'Gil', 'Ivo', 'Lia', 'Zoe']
const KINDS = ['plain', 'filtered', 'table', 'grouped', 'titled'] as const
const RUNS = 2

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/** A name, hours and a rate; the amount is a formula. */
type Entry = readonly [name: string, hours: number, rate: number]

/** As the model is to leave it. */
interface List {
  sheet: 'Fees' | 'Costs'
  entries: readonly Entry[]
  /** A column of its own, which reckons with the amounts. */
  hasTax: boolean
}

test.for(KINDS.flatMap(kind => Array.from({ length: RUNS }, (_, seed) => [kind, seed + 1] as const)))(
  'lists say what a model was asked for, and nothing else: %s, %i',
  async ([kind, seed]) => {
    const random = numbersFrom(seed)
    const newEntry = (rate = (random(9) + 1) * 10): Entry => [NAMES[random(NAMES.length)]!, random(90) + 1, rate]
    const isHidden = ([, , rate]: Entry): boolean => kind === 'filtered' && rate === 20
    /** Rows above the list. */
    const top = kind === 'titled' ? 2 : 0
    const list = (sheet: List['sheet']): List => ({ sheet, entries: Array.from({ length: 6 }, () => newEntry()), hasTax: false })
    let [fees, costs] = [list('Fees'), { ...list('Costs'), entries: [newEntry(30), newEntry(40), newEntry(50)] }]
    fees = { ...fees, entries: fees.entries.with(2, newEntry(20)) }
    const path = desk.file(`${kind} ${seed}.xlsx`, await listBook(kind, top, fees.entries, costs.entries, isHidden))
    const editor = await openSheetsEditor(desk, path)
    await addChart(editor, `A${top + 1}:B${top + fees.entries.length + 1}`)
    const { document, call: ask } = assistedWorkbook(editor)
    const log: string[] = []
    const call = async (name: string, input: object): Promise<boolean> => {
      const { output, isError = false } = await ask(name, input)
      log.push(`${name} ${JSON.stringify(input)}: ${output}`)
      return !isError
    }
    for (let step = 0; step < 10; step++) {
      void document.readText()
      const before = await shownIn(editor)
      const old = random(3) ? fees : costs
      const { sheet, entries, hasTax } = old
      const above = sheet === 'Fees' ? top : 0
      const on = sheet === editor.sheet.name && random(2) ? '' : `${sheet}!`
      const at = random(entries.length)
      const row = above + at + 2
      const [first, end] = [above + 2, above + entries.length + 1]
      const wanted = [...entries]
      let [done, addsTax] = [false, false]
      const act = ['write', 'sort', 'insert', 'delete', 'append', 'column', 'look'][random(7)]!
      if (act === 'write') {
        wanted[at] = [NAMES[random(NAMES.length)]!, random(90) + 1, wanted[at]![2]]
        done = await call('write_cells', { cells: `${on}A${row}:B${row}`, rows: [[wanted[at][0], String(wanted[at][1])]] })
      } else if (act === 'sort') {
        const shown = entries.filter(entry => !isHidden(entry)).toSorted((a, b) => a[1] - b[1])
        for (const [place, entry] of entries.entries()) if (!isHidden(entry)) wanted[place] = shown.shift()!
        const cells = above === 0 && random(2) ? 'A:D' : `A${first - 1}:D${end}`
        done = await call('sort_rows', { cells: on + cells, by: 'B', has_header: true })
      } else if (act === 'delete' && entries.length > 3) {
        wanted.splice(at, 1)
        done = await call('delete_lines', { lines: `${on}${row}:${row}` })
      } else if (act === 'insert' || act === 'append') {
        const entry = newEntry(50)
        const to = act === 'insert' ? at : entries.length
        const [name, ...others] = entry.map(String)
        wanted.splice(to, 0, entry)
        done = await call('insert_lines', { lines: `${on}${above + to + 2}:${above + to + 2}` })
        if (random(2))
          done &&= await call('write_cells', { cells: `${on}A${above + to + 2}:C${above + to + 2}`, rows: [entry.map(String)] })
        else {
          done &&= await call('write_cells', { cells: `${on}A${above + to + 2}`, rows: [[name]] })
          for (const [column, field] of others.entries()) {
            done &&= await call('write_cells', { cells: `${on}${'BC'[column]}${above + to + 2}`, rows: [[field]] })
          }
        }
      } else if (act === 'column' && !hasTax) {
        addsTax = true
        done = await call('write_cells', { cells: `${on}E${first - 1}`, rows: [['Tax']] })
        done &&= await call('write_cells', { cells: `${on}E${first}:E${end}`, rows: [[`=D${first}*2`]] })
      } else if (act === 'look') {
        done = await call('format_cells', { cells: `${on}B${first}:B${end}`, style: { italic: true } })
      } else continue
      const after = await shownIn(editor)
      void document.endAnswer?.()
      const told = log.join('\n')
      if (!done) {
        expect(after, told).toEqual(before)
        continue
      }
      const next = { ...old, entries: wanted, hasTax: hasTax || addsTax }
      ;[fees, costs] = sheet === 'Fees' ? [next, costs] : [fees, next]
      expect(after.rows, told).toEqual(rowsOf(top, fees, costs))
      expect(after.chart, told).toEqual(fees.entries.filter(entry => !isHidden(entry)).map(([name, hours]) => [name, hours]))
      // A list that is sorted already.
      if (isDeepStrictEqual(after, before)) continue
      editor.undo()
      expect(await shownIn(editor), `undone:\n${told}`).toEqual(before)
      editor.redo()
      expect(await shownIn(editor), `redone:\n${told}`).toEqual(after)
    }
    editor.close()
  },
)

/** By sheets: the header, the entries with their amounts, and their total; then the sums of both lists. */
function rowsOf(top: number, fees: List, costs: List): unknown[][][] {
  const listed = ({ entries, hasTax }: List): unknown[][] => {
    const rows = entries.map(([name, hours, rate]) => [name, hours, rate, hours * rate, hasTax ? hours * rate * 2 : null])
    const sum = (column: number): number => rows.reduce((total, row) => total + Number(row[column]), 0)
    return [['Name', 'Hours', 'Rate', 'Amount', hasTax ? 'Tax' : null], ...rows, ['Total', sum(1), null, sum(3), null]]
  }
  const amounts = ({ entries }: List, of?: string): number =>
    entries.reduce((sum, [name, hours, rate]) => sum + (of === undefined || of === name ? hours * rate : 0), 0)
  const hours = fees.entries.reduce((sum, [, one]) => sum + one, 0)
  const title = top > 0 ? [['Fees of this year', null, null, null, null]] : []
  const sums = [amounts(fees), amounts(costs), amounts(fees, 'Ana'), hours].map(sum => [sum, null, null, null, null])
  return [[...title, ...listed(fees)], listed(costs), sums]
}

interface Shown {
  /** By sheets, without empty rows. */
  rows: unknown[][][]
  looks: unknown[][][]
  /** Names and hours. */
  chart: unknown[][]
}

async function shownIn(editor: SheetsEditor): Promise<Shown> {
  const { book } = editor
  const area = { startRow: 0, startColumn: 0, endRow: 30, endColumn: 8 }
  await editor.calculation.settle(book.workbook.sheets.map(({ id: sheetId }) => ({ sheetId, area })))
  const shown: Shown = { rows: [], looks: [], chart: [] }
  for (const sheet of book.workbook.sheets) {
    const [rows, looks]: unknown[][][] = [[], []]
    for await (const { row, cells } of readRows(editor, sheet, area)) {
      for (const { column, cell } of cells) {
        if (cell.value !== null || cell.formula) (rows![row] ??= [null, null, null, null, null])[column] = cell.value
        ;(looks![row] ??= [])[column] = [cell.style.bold, cell.style.numberFormat, cell.formula && book.formula(sheet, cell.formula)]
      }
    }
    shown.rows.push(rows!.filter(Boolean))
    shown.looks.push(looks!)
  }
  const [drawing] = book.feature(book.workbook.sheets[0]!, 'drawings')
  const { series } = await readChartNow(editor, drawing!.chart!)
  shown.chart = series[0]!.categories.map((name, at) => [name, series[0]!.values[at]])
  return shown
}

async function addChart(editor: SheetsEditor, cells: string): Promise<void> {
  editor.select(selectionOf([parseA1Area(cells)!]))
  const chart = (await chartOfCells(editor, 'column', 'Series'))!
  const corner = { fromRow: 40, fromColumn: 1, fromRowOffset: 0, fromColumnOffset: 0 }
  const anchor = { ...corner, toRow: 50, toColumn: 4, toRowOffset: 0, toColumnOffset: 0 }
  const drawing: Drawing = { id: 'new', sheetId: editor.sheet.id, kind: 'chart', anchor, chart, added: { chartColors: [] } }
  editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'drawings', [drawing]))
}

function listBook(
  kind: (typeof KINDS)[number],
  top: number,
  fees: readonly Entry[],
  costs: readonly Entry[],
  isHidden: (entry: Entry) => boolean,
): Promise<Uint8Array> {
  const text = (address: string, words: string): string => `<c r="${address}" t="inlineStr"><is><t>${words}</t></is></c>`
  const number = (address: string, value: number): string => `<c r="${address}" s="1"><v>${value}</v></c>`
  const formula = (address: string, words: string): string => `<c r="${address}" s="1"><f>${words}</f></c>`
  const names = ['Name', 'Hours', 'Rate', 'Amount']
  const listed = (entries: readonly Entry[], above: number): string => {
    const [first, end] = [above + 2, above + entries.length + 1]
    const rows = entries.map((entry, at) => {
      const row = first + at
      const look = `${isHidden(entry) ? ' hidden="1"' : ''}${kind === 'grouped' && at % 3 > 0 ? ' outlineLevel="1"' : ''}`
      const [name, hours, rate] = entry
      return `<row r="${row}"${look}>${text(`A${row}`, name)}${number(`B${row}`, hours)}${number(`C${row}`, rate)}${formula(`D${row}`, `B${row}*C${row}`)}</row>`
    })
    const header = `<row r="${first - 1}">${names.map((name, at) => text(`${'ABCD'[at]}${first - 1}`, name)).join('')}</row>`
    const total = `<row r="${end + 1}">${text(`A${end + 1}`, 'Total')}${formula(`B${end + 1}`, `SUM(B${first}:B${end})`)}${formula(`D${end + 1}`, `SUM(D${first}:D${end})`)}</row>`
    return header + rows.join('') + total
  }
  const [first, end] = [top + 2, top + fees.length + 1]
  const rates = [...new Set(fees.filter(entry => !isHidden(entry)).map(([, , rate]) => rate)), 50]
  const filter = `<autoFilter ref="A1:D${end}"><filterColumn colId="2"><filters>${rates.map(rate => `<filter val="${rate}"/>`).join('')}</filters></filterColumn></autoFilter>`
  const columns = names
    .map(
      (name, at) =>
        `<tableColumn id="${at + 1}" name="${name}">${at === 3 ? '<calculatedColumnFormula>B2*C2</calculatedColumnFormula>' : ''}</tableColumn>`,
    )
    .join('')
  const title = top > 0 ? `<row r="1">${text('A1', 'Fees of this year')}</row>` : ''
  const sums = [
    `SUM(Fees!D${first}:D${end})`,
    `SUM(Costs!D2:D${costs.length + 1})`,
    `SUMIF(Fees!A${first}:A${end},"Ana",Fees!D${first}:D${end})`,
    'SUM(Hours)',
  ]
  const after = {
    filtered: filter,
    table: '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>',
    titled: '<mergeCells><mergeCell ref="A1:D1"/></mergeCells>',
    plain: '',
    grouped: '',
  }
  return buildXlsx({
    sheets: {
      Fees: `<sheetData>${title}${listed(fees, top)}</sheetData>${after[kind]}`,
      Costs: listed(costs, 0),
      Sums: sums.map((words, at) => `<row r="${at + 1}">${formula(`A${at + 1}`, words)}</row>`).join(''),
    },
    styles:
      '<fonts><font/><font><b/></font></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf fontId="1" applyFont="1"/></cellXfs>',
    workbook: `<definedNames><definedName name="Hours">Fees!$B$${first}:$B$${end}</definedName></definedNames><calcPr fullCalcOnLoad="1"/>`,
    parts:
      kind === 'table'
        ? {
            'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
            'xl/tables/table1.xml': `<table xmlns="${SHEET_NS}" id="1" name="Fees1" displayName="Fees1" ref="A1:D${end}"><autoFilter ref="A1:D${end}"/><tableColumns count="4">${columns}</tableColumns></table>`,
          }
        : {},
  })
}
