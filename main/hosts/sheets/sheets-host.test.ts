import { utils, write } from '@e965/xlsx'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { encryptOfficeFile } from '../../files/office-encryption'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { buildXlsx } from '../../../test/fakes/xlsx'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('workbooks of every kind are opened, read and calculated', async () => {
  const book = await buildXlsx({ sheets: { Data: '<row r="1"><c r="A1"><v>2</v></c><c r="B1"><f>A1*2</f><v>4</v></c></row>' } })
  const old = write(
    { SheetNames: ['Data'], Sheets: { Data: utils.aoa_to_sheet([[2, 4]]) } },
    { type: 'buffer', bookType: 'biff8' },
  ) as Buffer
  for (const [path, expected] of [
    [desk.file('a.xlsx', book), { name: 'a.xlsx', needsSaveAs: false }],
    [desk.file('a.xlsm', book), { name: 'a.xlsm', needsSaveAs: false }],
    // So programs encrypt what nobody has given a password.
    [desk.file('shared.xlsx', await encryptOfficeFile(book, 'VelvetSweatshop')), { name: 'shared.xlsx', needsSaveAs: false }],
    // What portals give their names to is often of another kind.
    [desk.file('new.xls', book), { name: 'new.xls', needsSaveAs: true }],
    [desk.file('new.csv', book), { name: 'new.csv', needsSaveAs: true }],
    [desk.file('old.xlsx', old), { name: 'old.xlsx', needsSaveAs: true }],
    [desk.file('a.csv', '2,=A1*2\n'), { name: 'a.csv', csvPath: desk.path('a.csv'), warnings: [] }],
    [desk.file('wide.csv', `2,=A1*2${','.repeat(16_382)}beyond\n`), { warnings: [] }],
    [desk.file('too-wide.csv', `2,=A1*2${','.repeat(16_383)}beyond\n`), { warnings: ['cells-not-shown'] }],
    [undefined, { needsSaveAs: true }],
  ] as const) {
    const tab = await desk.openTab(path)
    const file = await tab.ask('openWorkbook')
    expect(file, path).toMatchObject(expected)
    const { sessionId, sheets } = file
    const sheetId = sheets[0]!.id
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 1 }
    const edits = [
      { sheetId, row: 0, column: 0, input: '21' },
      { sheetId, row: 0, column: 1, input: '=A1*2' },
    ]
    const { cells } = await tab.ask('recalculate', { sessionId, edits, reads: [{ sheetId, range }] })
    expect(cells.map(({ formatted }) => formatted)).toEqual(['21', '42'])
    const stored = await tab.ask('readRange', { sessionId, sheetId, range })
    expect(stored.cells.map(({ value }) => value)[0]).toBe(path && 2)
  }
})

test('the tables of portals and banks open, although they are called old workbooks', async () => {
  const head = '<head><style>td { color: red }</style></head>'
  const table = `<table><tr><th colspan="2">Conta &amp; cliente<th rowspan=2>Saldo<tr><td>Data<td>N.º</tr>
    <tr><td>31/12/2026</td><td> 007<br>B </td><td>1.250,50</td></tr></table>`
  for (const [name, text, expected] of [
    [
      'page.xls',
      `<html>${head}<p>Extrato</p>${table}</html>`,
      [
        ['Conta & cliente', null, 'Saldo'],
        ['Data', 'N.º', null],
        [46_387, '007\nB', 1250.5],
      ],
    ],
    [
      'tabs.xls',
      'Data\tValor\n31/12/2026\t1.250,50\n',
      [
        ['Data', 'Valor'],
        [46_387, 1250.5],
      ],
    ],
  ] as const) {
    const tab = await desk.openTab(desk.file(name, text))
    const { sessionId, sheets, needsSaveAs } = await tab.ask('openWorkbook')
    const range = { startRow: 0, startColumn: 0, endRow: 9, endColumn: 9 }
    const { cells } = await tab.ask('readRange', { sessionId, sheetId: sheets[0]!.id, range })
    const rows = expected.map((row, at) =>
      row.map((_, column) => cells.find(one => one.row === at && one.column === column)?.value ?? null),
    )
    expect([rows, needsSaveAs], name).toEqual([expected, true])
  }
})

test('what cannot be opened is told in words', async () => {
  const book = await buildXlsx({ sheets: { Data: '' } })
  for (const [name, bytes, message] of [
    ['text.xlsx', 'text', '“text.xlsx” is damaged, or it is not a workbook'],
    ['secret.xlsx', await encryptOfficeFile(book, 'x'), '“secret.xlsx” is protected with a password and cannot be opened here'],
    ['half.xlsx', book.subarray(0, book.length / 2), '“half.xlsx” is damaged, or it is not a workbook'],
    ['old.xls', 'text', '“old.xls” is damaged and cannot be opened'],
    ['empty.csv', '', 'The CSV file has no data rows.'],
    // Blanks for as much memory as the file likes.
    ['bomb.xlsx', await buildXlsx({ sheets: { Data: ' '.repeat(2 ** 25) } }), 'The workbook is too large for this.'],
  ] as const) {
    const tab = await desk.openTab(desk.file(name, bytes))
    await expect(tab.ask('openWorkbook'), name).rejects.toThrow(message)
  }
})

test('what breaks a limit is refused in the words of the user', async () => {
  const tab = await desk.openTab()
  const { sessionId, sheets } = await tab.ask('openWorkbook')
  const edit = { sheetId: sheets[0]!.id, row: 0, column: 0, input: '1' }
  const recalculate = (edits: object[]) => tab.ask('recalculate', { sessionId, edits: edits as (typeof edit)[], reads: [] })
  vi.spyOn(console, 'error').mockReturnValue()
  await expect(recalculate(Array.from({ length: 10_001 }, () => edit))).rejects.toThrow('The workbook is too large for this.')
  await expect(recalculate([{ ...edit, row: -1 }])).rejects.toThrow('The workbook holds something that this program cannot take.')
  vi.restoreAllMocks()
})
