// Calculating follows rows and columns by itself. The judge is the workbook that a save would write.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { numbersFrom } from '../../../../test/fakes/random-numbers'
import { saveOf } from '../../../../test/fakes/save-request'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { buildXlsx, relationshipsXml } from '../../../../test/fakes/xlsx'
import type { WorkbookFile, WorkbookShift } from '../../../xlsx/contract'

const SEEDS = process.env['SEEDS'] ? process.env['SEEDS'].split(',').map(Number) : [1, 2, 7]
const STEPS = 25
const ALL = { startRow: 0, endRow: 40, startColumn: 0, endColumn: 16 }

interface Input {
  sheet: number
  row: number
  column: number
  input: string
}

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test.for(SEEDS)('after any change of rows and columns the results are those of the workbook that a save would write: %i', async seed => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const tab = await desk.openTab(desk.file(`${seed}.xlsx`, await startBook()))
  const file = await tab.ask('openWorkbook')
  const random = numbersFrom(seed)
  let shifts: WorkbookShift[] = []
  const steps: { draft: WorkbookFile; inputs: Input[]; shifts: WorkbookShift[]; followed: unknown }[] = []
  const resultsOf = async (inputs: readonly Input[], { sessionId, sheets }: WorkbookFile, followed?: WorkbookShift[]): Promise<unknown> => {
    const ids = sheets.map(({ id }) => id)
    const edits = inputs.map(({ sheet, ...edit }) => ({ sheetId: ids[sheet]!, ...edit }))
    const reads = ids.map(sheetId => ({ sheetId, range: ALL }))
    const { cells } = await tab.ask('recalculate', { sessionId, edits, reads, ...(followed && { shifts: followed }) })
    return cells.map(({ sheetId, ...cell }) => ({ sheet: ids.indexOf(sheetId), ...cell }))
  }
  for (let step = 0; step < STEPS; step++) {
    const { id: sheetId } = file.sheets[random(3)]!
    const [index, count] = [random(14), random(2) + 1]
    const kind = (['insert-rows', 'insert-cols', 'remove-rows', 'remove-cols', 'move-rows'] as const)[random(5)]!
    const next: WorkbookShift =
      kind === 'move-rows' ? { kind, sheetId, index, count, before: index + count + random(4) + 1 } : { kind, sheetId, index, count }
    const wanted = random(6) === 0 ? shifts.slice(0, -1) : [...shifts, next]
    const request = saveOf(file, { structuralOps: wanted, restoreWriteBack: true })
    const draft = await tab.ask('openDraft', request)
    expect(await tab.ask('findRefusal', request)).toEqual('refused' in draft ? draft.refused : null)
    if ('refused' in draft) continue
    shifts = wanted
    // Several changes may come at once.
    if (random(4) === 0) continue
    const sum = { sheet: 0, row: 30, column: 15, input: `=SUM(A1:A${random(20) + 1})` }
    const number = { sheet: random(3), row: random(16), column: random(2), input: String(random(9)) }
    // Who reads a cell is known after it has moved, too.
    for (const inputs of [[sum], [sum, number]]) steps.push({ draft, inputs, shifts, followed: await resultsOf(inputs, file, shifts) })
  }
  // Only the workbook that was calculated last is kept, so the others wait until all has moved.
  for (const { draft, inputs, shifts: done, followed } of steps)
    expect(followed, JSON.stringify({ shifts: done, inputs })).toEqual(await resultsOf(inputs, draft))
  vi.restoreAllMocks()
})

/** Formulas that want nothing but values, as most do. */
function ordinary(row: number): string {
  const texts = [
    `IF(A${row}>9,A${row},B${row})+Plain!$B$3`,
    `C${row}+${row > 1 ? `D${row - 1}` : '0'}`,
    `SUM(A${Math.max(1, row - 2)}:A${row})+COUNT(Data!A2:B4)`,
    `A$3:A$8+MATCH(9,A$2:A$6,0)`,
    `SUMIF(A$2:A$4,">5",C$2)+ROW()`,
    `IFERROR(VLOOKUP(A${row},A$1:D$12,4,FALSE),Data!E${row})`,
  ]
  return texts.map((text, at) => `<c r="${'CDEFGH'[at]}${row}"><f>${text.replace('>', '&gt;')}</f><v>0</v></c>`).join('')
}

/** With all that finds its cells in another way. */
function startBook(): Promise<Uint8Array> {
  const value = (address: string, content: number | string, style = 0): string =>
    typeof content === 'number'
      ? `<c r="${address}" s="${style}"><v>${content}</v></c>`
      : `<c r="${address}" t="str" s="${style}"><v>${content}</v></c>`
  const formula = (address: string, text: string, attributes = '', cell = ''): string =>
    `<c r="${address}"${cell}><f${attributes}>${text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')}</f><v>0</v></c>`
  const own = [
    'SUM(A:A)',
    'ROW()+COLUMN(B3)*100',
    'OFFSET(A1,4,0)+OFFSET($A$2,ROW(A3),0)',
    'INDIRECT("A5")+INDEX(A1:A12,6)',
    'Fixed+Beside',
    'SUM(Plain!B2:B9)+COUNTBLANK(Plain!A1:C20)',
    'SUM(Sales[Price])+ROWS(Sales[#All])',
    'SUBTOTAL(109,A1:A12)',
    'MATCH(7,A1:A12,0)&"/"&FORMULATEXT(C1)',
    'VLOOKUP(5,$A$1:$B$12,2,FALSE)',
    "SUM('Other one':Plain!A3)",
    'A1:A12*2',
  ]
  const data = own.map((text, at) => {
    const row = at + 1
    const more =
      row === 2
        ? formula('E2', 'A1:A3*{1,2}', ' t="array" ref="E2:F4"')
        : row === 7
          ? formula('H7', 'SEQUENCE(2,3)', ' t="array" ref="H7:J8"', ' cm="1"')
          : ''
    const filled = row === 3 || row === 4 ? value(`E${row}`, 0) + value(`F${row}`, 0) : row === 8 ? value('H8', 0) + value('I8', 0) : ''
    const running = `<c r="D${row}"><f>SUM(A$1:A${row})</f><v>0</v></c>`
    return `<row r="${row}"${row === 5 ? ' hidden="1"' : ''}>${value(`A${row}`, row, row % 2)}${value(`B${row}`, row * 10)}${formula(`C${row}`, text)}${running}${more}${filled}</row>`
  })
  const other = Array.from(
    { length: 12 },
    (_, at) =>
      `<row r="${at + 1}">${formula(`A${at + 1}`, `Data!A${at + 1}*3`)}${formula(`B${at + 1}`, `Data!$A:$A`)}${ordinary(at + 1)}</row>`,
  )
  const plain = Array.from({ length: 9 }, (_, at) => {
    const row = at + 1
    return `<row r="${row}">${value(`A${row}`, row === 2 ? 'Item' : row)}${value(`B${row}`, row === 2 ? 'Price' : row * 4)}</row>`
  })
  const columns = '<tableColumns count="2"><tableColumn id="1" name="Item"/><tableColumn id="2" name="Price"/></tableColumns>'
  const metadata =
    '<metadata><metadataTypes><metadataType name="XLDAPR"/></metadataTypes><cellMetadata><bk><rc t="1" v="0"/></bk></cellMetadata></metadata>'
  return buildXlsx({
    sheets: {
      Data: data.join(''),
      'Other one': other.join(''),
      Plain: `<sheetData>${plain.join('')}</sheetData><tableParts count="1"><tablePart r:id="rId1"/></tableParts>`,
    },
    workbook:
      '<definedNames><definedName name="Beside">Data!A1</definedName><definedName name="Fixed">Data!$A$6</definedName></definedNames>',
    styles: '<cellXfs><xf/><xf numFmtId="10"/></cellXfs>',
    related: [['m', 'sheetMetadata', 'metadata.xml']],
    parts: {
      'xl/metadata.xml': metadata,
      'xl/worksheets/_rels/sheet3.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml': `<table xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" id="1" name="Sales" displayName="Sales" ref="A2:B6">${columns}</table>`,
    },
  })
}
