// Whatever a model has done to a list, the sheet says what was asked and nothing else; one undo takes the answer back.

import { isDeepStrictEqual } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, relationshipsXml } from '../../../test/fakes/xlsx'
import { valueWriting } from '../../../main/xlsx/number-format'
import { SHEET_NS } from '../../../main/office-graphics/package'
import { runTool } from '../../assistant'
import { readRows } from '../book/read-cells'
import type { Desk } from '../desk/desk'
import type { SheetsEditor } from '../editor/sheets-editor'
import { assistantDocument } from './assistant-document'

const RUNNING = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }
const NAMES = ['Ana', 'Rui', 'Eva', 'Gil', 'Ivo', 'Lia', 'Zoe']
const KINDS = ['plain', 'filtered', 'table', 'grouped'] as const
const RUNS = 2

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/** A name, hours and a rate; the amount is a formula. */
type Entry = readonly [name: string, hours: number, rate: number]

test.for(KINDS.flatMap(kind => Array.from({ length: RUNS }, (_, seed) => [kind, seed + 1] as const)))(
  'a list says what a model was asked for, and nothing else: %s, %i',
  async ([kind, seed]) => {
    const random = numbersFrom(seed)
    let entries = Array.from({ length: 6 }, (): Entry => [NAMES[random(NAMES.length)]!, random(90) + 1, (random(9) + 1) * 10])
    const isHidden = ([, , rate]: Entry): boolean => kind === 'filtered' && rate === 20
    entries[2] = [entries[2]![0], entries[2]![1], 20]
    const path = desk.file(`${kind} ${seed}.xlsx`, await listBook(kind, entries, isHidden))
    const editor = await openSheetsEditor(desk, path)
    const document = assistantDocument(deskOf(editor))
    const log: string[] = []
    const call = async (name: string, input: object): Promise<boolean> => {
      const { output, isError = false } = await runTool(document.tools!, { id: '1', name, input }, { ...RUNNING })
      log.push(`${name} ${JSON.stringify(input)}: ${output}`)
      await editor.calculation.accepted()
      return !isError
    }
    for (let step = 0; step < 8; step++) {
      const before = await shownIn(editor)
      const at = random(entries.length)
      const row = at + 2
      const wanted = [...entries]
      let done = false
      const act = ['write', 'sort', 'insert', 'delete', 'append'][random(5)]!
      if (act === 'write') {
        wanted[at] = [NAMES[random(NAMES.length)]!, random(90) + 1, wanted[at]![2]]
        done = await call('write_cells', { cells: `A${row}:B${row}`, rows: [[wanted[at][0], String(wanted[at][1])]] })
      } else if (act === 'sort') {
        const shown = entries.filter(entry => !isHidden(entry)).toSorted((a, b) => a[1] - b[1])
        for (const [place, entry] of entries.entries()) if (!isHidden(entry)) wanted[place] = shown.shift()!
        done = await call('sort_rows', { cells: random(2) ? `A1:D${entries.length + 1}` : 'A:D', by: 'B', has_header: true })
      } else if (act === 'delete' && entries.length > 3) {
        wanted.splice(at, 1)
        done = await call('delete_lines', { lines: `${row}:${row}` })
      } else if (act === 'insert' || act === 'append') {
        const entry: Entry = [NAMES[random(NAMES.length)]!, random(90) + 1, 50]
        const to = act === 'insert' ? at : entries.length
        wanted.splice(to, 0, entry)
        done = await call('insert_lines', { lines: `${to + 2}:${to + 2}` })
        if (done) done = await call('write_cells', { cells: `A${to + 2}:C${to + 2}`, rows: [entry.map(String)] })
      } else continue
      const after = await shownIn(editor)
      void document.endAnswer?.()
      const told = log.join('\n')
      if (!done) {
        expect(after, told).toEqual(before)
        continue
      }
      expect(after.rows, told).toEqual(sheetOf(wanted))
      entries = wanted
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

/** As it is to be read: the header, the entries with their amounts, and their total. */
function sheetOf(entries: readonly Entry[]): unknown[][] {
  const rows = entries.map(([name, hours, rate]) => [name, hours, rate, hours * rate])
  const sum = (column: number): number => rows.reduce((total, row) => total + Number(row[column]), 0)
  return [['Name', 'Hours', 'Rate', 'Amount'], ...rows, ['Total', sum(1), null, sum(3)]]
}

async function shownIn(editor: SheetsEditor): Promise<{ rows: unknown[][]; looks: unknown[][] }> {
  const { book } = editor
  const [sheet] = book.workbook.sheets
  const area = { startRow: 0, startColumn: 0, endRow: 30, endColumn: 8 }
  await editor.calculation.settle([{ sheetId: sheet!.id, area }])
  const [rows, looks]: unknown[][][] = [[], []]
  for await (const { row, cells } of readRows(editor, sheet!, area)) {
    for (const { column, cell } of cells) {
      if (cell.value !== null || cell.formula) (rows![row] ??= [null, null, null, null])[column] = cell.value
      ;(looks![row] ??= [])[column] = [cell.style.bold, cell.style.numberFormat, cell.formula && book.formula(sheet!, cell.formula)]
    }
  }
  return { rows: rows!, looks: looks! }
}

function listBook(kind: (typeof KINDS)[number], entries: readonly Entry[], isHidden: (entry: Entry) => boolean): Promise<Uint8Array> {
  const text = (address: string, words: string): string => `<c r="${address}" t="inlineStr"><is><t>${words}</t></is></c>`
  const number = (address: string, value: number): string => `<c r="${address}" s="1"><v>${value}</v></c>`
  const formula = (address: string, words: string): string => `<c r="${address}" s="1"><f>${words}</f></c>`
  const end = entries.length + 1
  const rows = entries.map((entry, at) => {
    const row = at + 2
    const look = `${isHidden(entry) ? ' hidden="1"' : ''}${kind === 'grouped' && at % 3 > 0 ? ' outlineLevel="1"' : ''}`
    const [name, hours, rate] = entry
    return `<row r="${row}"${look}>${text(`A${row}`, name)}${number(`B${row}`, hours)}${number(`C${row}`, rate)}${formula(`D${row}`, `B${row}*C${row}`)}</row>`
  })
  const names = ['Name', 'Hours', 'Rate', 'Amount']
  const header = `<row r="1">${names.map((name, at) => text(`${'ABCD'[at]}1`, name)).join('')}</row>`
  const total = `<row r="${end + 1}">${text(`A${end + 1}`, 'Total')}${formula(`B${end + 1}`, `SUM(B2:B${end})`)}${formula(`D${end + 1}`, `SUM(D2:D${end})`)}</row>`
  const rates = [...new Set(entries.filter(entry => !isHidden(entry)).map(([, , rate]) => rate)), 50]
  const filter = `<autoFilter ref="A1:D${end}"><filterColumn colId="2"><filters>${rates.map(rate => `<filter val="${rate}"/>`).join('')}</filters></filterColumn></autoFilter>`
  const columns = names
    .map(
      (name, at) =>
        `<tableColumn id="${at + 1}" name="${name}">${at === 3 ? '<calculatedColumnFormula>B2*C2</calculatedColumnFormula>' : ''}</tableColumn>`,
    )
    .join('')
  return buildXlsx({
    sheets: {
      Fees: `<sheetData>${header}${rows.join('')}${total}</sheetData>${kind === 'filtered' ? filter : ''}${kind === 'table' ? '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>' : ''}`,
    },
    styles:
      '<fonts><font/><font><b/></font></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf fontId="1" applyFont="1"/></cellXfs>',
    workbook: '<calcPr fullCalcOnLoad="1"/>',
    parts:
      kind === 'table'
        ? {
            'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
            'xl/tables/table1.xml': `<table xmlns="${SHEET_NS}" id="1" name="Fees1" displayName="Fees1" ref="A1:D${end}"><autoFilter ref="A1:D${end}"/><tableColumns count="4">${columns}</tableColumns></table>`,
          }
        : {},
  })
}

function deskOf(editor: SheetsEditor): Desk {
  const entry = { hasKeys: false, snapshot: { isOpen: false }, commit: () => true }
  return { editor, entry, rules: () => valueWriting('en'), t: (key: string) => key, session: { title: 'Fees' } } as never
}
