/*
 * Tests saving from the page's side: a fake desk opens a tab, the test asks that tab for things as
 * its page would, and then reads what lies on disk. Each test gets a desk of its own, disposed
 * afterwards. Opening gives a file with a session, and saveOf or edited turns that file into a
 * request. A plain save ends the session, so the next request must be made from the file that the
 * save answered, unless ask gets true as its third argument. Answers to dialogs are queued before
 * the request or the closing that shows them, and are used in that order.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { read, utils, write } from '@e965/xlsx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveOf } from '../../../../test/fakes/save-request'
import { openSheetsDesk, type SheetsDesk, type SheetsTab } from '../../../../test/fakes/sheets-desk'
import { buildXlsx, relationshipsXml } from '../../../../test/fakes/xlsx'
import { ZipArchive } from '../../../files/zip'
import { DOCUMENT } from '../../shared/channels'
import { SHEET_NS } from '../../../office-graphics/package'
import { xmlFault } from '../../../office-graphics/xml'
import type { WorkbookFile, WorkbookRefusal, WorkbookSaveRequest } from '../../../xlsx/contract'
import { SHEETS } from '../channels'

const SHEET = 'xl/worksheets/sheet1.xml'
/**
 * toThrow looks for this text within the message, so a change of wording there fails these tests.
 */
const DISK_CHANGED = 'The workbook changed on disk after it was opened — use Save As instead.'

let desk: SheetsDesk
beforeEach(async () => {
  desk = await openSheetsDesk()
  // Keeps expected errors out of the test output. The next test gets its own spy, as afterEach
  // restores the real console.
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(async () => {
  vi.restoreAllMocks()
  await desk.dispose()
})

const book = (value = 1): Promise<Uint8Array> => buildXlsx({ sheets: { Data: `<row r="1"><c r="A1"><v>${value}</v></c></row>` } })
/**
 * Reads the stored XML and not a parsed workbook. The result is undefined when A1 is absent or
 * when something else, such as a formula, comes before its value.
 */
const valueIn = async (path: string): Promise<string | undefined> =>
  /<c r="A1"[^>]*><v>([^<]*)/.exec((await ZipArchive.open(readFileSync(path)).text(SHEET))!)?.[1]

/**
 * A sheet on which each kind of refusal can be provoked: a table in A1:B3 with one header row and
 * two rows of data, a cell in use below it, and a formula in the last row a sheet can have.
 */
function bookWithTable(): Promise<Uint8Array> {
  const cell = (address: string, text: string): string => `<c r="${address}" t="str"><v>${text}</v></c>`
  const row = (at: number, ...cells: string[]): string => `<row r="${at}">${cells.join('')}</row>`
  const rows = [1, 2, 3].map(at => row(at, cell(`A${at}`, `a${at}`), cell(`B${at}`, `b${at}`)))
  // Row 5 lies outside the table, and the formula depends on it, so removing that row would break
  // a cell. As row 1048576 is taken, inserting any row above pushes that cell off the sheet.
  const others = row(5, cell('A5', 'x')) + row(1_048_576, '<c r="A1048576"><f>A5</f></c>')
  // The column names repeat the texts of A1 and B1, since a table's header cells have to agree
  // with its columns.
  const columns = '<tableColumns count="2"><tableColumn id="1" name="a1"/><tableColumn id="2" name="b1"/></tableColumns>'
  // The sheet is given with its own sheetData element here, because tableParts has to come after
  // it.
  return buildXlsx({
    sheets: { Data: `<sheetData>${rows.join('')}${others}</sheetData><tableParts count="1"><tablePart r:id="rId1"/></tableParts>` },
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml': `<table xmlns="${SHEET_NS}" id="1" name="Tabela1" displayName="Tabela1" ref="A1:B3">${columns}</table>`,
    },
  })
}

async function open(path?: string): Promise<{ tab: SheetsTab; file: WorkbookFile }> {
  const tab = await desk.openTab(path)
  return { tab, file: await tab.ask('openWorkbook') }
}

/** Writes the number into A1. */
function edited(file: WorkbookFile, value: number, more: Partial<WorkbookSaveRequest> = {}): WorkbookSaveRequest {
  // Rows and columns count from 0, so 0 and 0 is A1, on the first sheet. What is in more comes
  // last and may replace the edits too.
  return saveOf(file, { edits: [{ sheetId: file.sheets[0]!.id, row: 0, column: 0, writeValue: true, value }], ...more })
}

test('a workbook is saved in place again and again, and never over the work of others', async () => {
  const path = desk.file('a.xlsx', await book())
  const { tab, file } = await open(path)
  // This save ends the session of file. The same file is refused below, and the work goes on with
  // the one answered here.
  const first = await tab.ask('save', edited(file, 2))
  expect([first.canceled, await valueIn(path)]).toEqual([false, '2'])
  await expect(tab.ask('save', edited(file, 3))).rejects.toThrow('Unknown workbook session.')
  const { file: second } = first as { file: WorkbookFile }
  const third = (await tab.ask('save', edited(second, 3))) as { file: WorkbookFile }

  // Stands for another program that writes the file while the tab has it open. The save after it
  // must fail and leave the 99.
  writeFileSync(path, await book(99))
  await expect(tab.ask('save', edited(third.file, 4))).rejects.toThrow(DISK_CHANGED)
  expect(await valueIn(path)).toBe('99')
  await open(desk.file('b.xlsx', await book()))
  // The first dialog is cancelled, the second one picks b.xlsx, which another tab has open at that
  // moment.
  desk.runtime.answers.save.push(undefined, desk.path('b.xlsx'))
  const saveAs = edited(third.file, 4, { mode: 'save-as' })
  // A cancelled dialog leaves the session usable: the same request succeeds on the next line.
  // "Save As" is also not stopped by the change on disk.
  expect(await tab.ask('save', saveAs)).toEqual({ canceled: true })
  expect(await tab.ask('save', saveAs)).toMatchObject({ canceled: false, file: { path: desk.path('b.xlsx'), name: 'b.xlsx' } })
  expect([await valueIn(path), await valueIn(desk.path('b.xlsx'))]).toEqual(['99', '4'])
  // Just one tab may show b.xlsx afterwards, the one that saved. The tab that had opened it before
  // is gone.
  expect(desk.shell.tabs().filter(({ title }) => title === 'b.xlsx')).toMatchObject([{ id: tab.id }])
})

test('"Save As" begins where the user looks for his workbook, and never among the program\'s own copies', async () => {
  const own = join(desk.runtime.program.folders.userData, 'copies')
  mkdirSync(own, { recursive: true })
  writeFileSync(join(own, 'c.xlsx'), await book())
  const starts: (string | undefined)[] = []
  // The first path lies in the program's own data folder, the second where the user keeps his
  // files.
  for (const path of [join(own, 'c.xlsx'), desk.file('a.xlsx', await book())]) {
    const { tab, file } = await open(path)
    // Cancelling is enough, as only the folder and name the dialog began with are compared.
    desk.runtime.answers.save.push(undefined)
    await tab.ask('save', edited(file, 2, { mode: 'save-as' }))
    starts.push(desk.runtime.shown.save.at(-1)!.startPath)
  }
  // For the program's copy the name c.xlsx is kept, but the folder becomes the default one. The
  // user's own file starts at its own path.
  expect(starts).toEqual([join(await desk.shell.defaultSaveDir(), 'c.xlsx'), desk.path('a.xlsx')])
})

// The four cells point at entries 0 to 3 of the list. Cut off in the third entry, it still gives
// "Ten" and leaves the fourth blank. With a hole, the broken second entry must stay as a blank, or
// "Tenant" would slide from D1 to C1. With one entry, the other three cells are blank.
test.each([
  ['that was cut off', '<si><t>Rent</t></si><si><t>Deposit</t></si><si><t>Ten', ['Rent', 'Deposit', 'Ten', '']],
  [
    'with a hole',
    '<si><t>Rent</t></si><si><t>Dep/si><si><t>Tenant</t></si><si><t>A &amp; B</t></si></sst>',
    ['Rent', '', 'Tenant', 'A & B'],
  ],
  ['that is too short', '<si><t>Rent</t></si></sst>', ['Rent', '', '', '']],
])('a workbook with a list of texts %s says so, and is saved with all that is left', async (_, items, left) => {
  const addresses = ['B1', 'C1', 'D1', 'E1']
  // A cell of type s holds no text but a position in the shared list, so B1 asks for entry 0 and
  // E1 for entry 3.
  const cells = addresses.map((address, at) => `<c r="${address}" t="s"><v>${at}</v></c>`)
  const parts = { 'xl/sharedStrings.xml': `<sst xmlns="${SHEET_NS}">${items}` }
  const path = desk.file('a.xlsx', await buildXlsx({ sheets: { Data: `<row r="1">${cells.join('')}</row>` }, sharedStrings: '', parts }))
  const { tab, file } = await open(path)
  expect(file.warnings).toEqual(['texts-lost'])
  expect(await tab.ask('save', edited(file, 2))).toMatchObject({ canceled: false })
  const saved = read(readFileSync(path))
  // A text that is lost may come back as an empty cell or as no cell at all; both count as blank.
  expect(addresses.map(address => saved.Sheets['Data']![address]?.v ?? '')).toEqual(left)
  // Reading the texts is not enough: the list itself must be well-formed XML again after the save.
  expect(xmlFault((await ZipArchive.open(readFileSync(path)).text('xl/sharedStrings.xml'))!)).toBe(undefined)
})

// A bare ampersand and a control character can be mended without loss. With a closing tag gone and
// one too many at the end, the reader cannot be sure of the content, so a second warning comes
// first in the list.
test.each([
  [
    'letters that may not stand there',
    '<row r="1"><c r="B1" t="str"><v>Smith & Sons\u0003</v></c><c r="C1"><v>3</v></c></row>',
    ['mended'],
  ],
  ['lost tags', '<row r="1"><c r="B1" t="str"><v>Smith &amp; Sons</v><c r="C1"><v>3</v></c></row></row>', ['content-lost', 'mended']],
])('a workbook with %s is saved so that other programs read it', async (_, rows, warnings) => {
  const path = desk.file('a.xlsx', await buildXlsx({ sheets: { Data: rows } }))
  const { tab, file } = await open(path)
  expect(file.warnings).toEqual(warnings)
  expect(await tab.ask('save', edited(file, 2))).toMatchObject({ canceled: false })
  // Read with another library than the one that wrote it. The control character is gone from B1,
  // the ampersand is kept, and C1 has survived the broken tag before it.
  const { A1, B1, C1 } = read(readFileSync(path)).Sheets['Data']!
  expect([A1?.v, B1?.v, C1?.v]).toEqual([2, 'Smith & Sons', 3])
  expect(xmlFault((await ZipArchive.open(readFileSync(path)).text(SHEET))!)).toBe(undefined)
})

test('a workbook with a damaged picture says so, and is saved with what is left of it', async () => {
  const bytes = await buildXlsx({ sheets: { Data: '' }, parts: { 'xl/media/image1.png': 'a picture' } })
  // The packed bytes are a view into the archive, so this alters bytes itself. The letter "a"
  // becomes 0 while the checksum stored beside it stays, which is how the damage is noticed.
  for (const { path, packed } of ZipArchive.open(bytes).entries()) if (path.endsWith('.png')) (packed as Uint8Array).set([0])
  const path = desk.file('a.xlsx', bytes)
  const { tab, file } = await open(path)
  expect(file.warnings).toEqual(['pictures-damaged'])
  expect(await tab.ask('save', edited(file, 2))).toMatchObject({ canceled: false })
  // The damaged byte is kept as it is, with the rest of the picture behind it.
  expect(await ZipArchive.open(readFileSync(path)).text('xl/media/image1.png')).toBe('\0 picture')
})

// The parts of one request depend on each other, so they succeed only if they are applied in the
// right order.
test('what is changed together is saved together: rows, sheets, tables, names and results', async () => {
  const rows = `<row r="1"><c r="A1" t="str"><v>Name</v></c></row><row r="2"><c r="A2"><v>1</v></c></row>`
  const path = desk.file('a.xlsx', await buildXlsx({ sheets: { Data: rows, Other: '<row r="1"><c r="A1"><f>Data!A2</f></c></row>' } }))
  const { tab, file } = await open(path)
  const [data, other] = file.sheets.map(({ id }) => id) as [string, string]
  const order = [other, 'new', data]
  // Two rows go in at the top, so "Name" moves from A1 to A3 and the 1 from A2 to A4. The table
  // area, the name and the formula below all count in that later state. The old sheet has to be
  // renamed before a new one can be called "Data".
  const request = saveOf(file, {
    structuralOps: [{ kind: 'insert-rows', sheetId: data, index: 0, count: 2 }],
    sheetOps: [
      { kind: 'rename-sheet', sheetId: data, newName: 'Old' },
      { kind: 'add-sheet', sheetId: 'new', name: 'Data' },
      { kind: 'set-sheet-hidden', sheetId: 'new', hidden: true },
      { kind: 'reorder-sheets' },
    ],
    sheetOrder: order,
    edits: [{ sheetId: 'new', row: 0, column: 0, writeValue: true, value: null, formula: 'Old!A4+1' }],
    tableAdditions: [
      {
        sheetId: data,
        area: { startRow: 2, endRow: 3, startColumn: 0, endColumn: 0 },
        name: 'Names',
        columnNames: ['Name'],
        bandedRows: true,
      },
    ],
    definedNamesState: { names: [{ name: 'first', formula: 'Old!$A$4' }], preserveNames: [] },
  })
  const saved = await tab.ask('save', request)
  // Narrows the type for the lines below, and names the cause should the save be cancelled.
  if (saved.canceled) throw new Error('nothing was saved')
  const { sheets, definedNames, sessionId } = saved.file
  // The sheets stand in the requested order. The table starts at index 2, which is row 3, where
  // the header has moved to.
  expect(sheets.map(({ name, hidden, tables }) => [name, hidden, tables.map(({ range }) => range.startRow)])).toEqual([
    ['Other', false, []],
    ['Data', true, []],
    ['Old', false, [2]],
  ])
  expect(definedNames).toEqual([{ name: 'first', formula: 'Old!$A$4' }])
  const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
  // Reads A1 of "Other" and of the new "Data", the two cells with formulas. The ids come from the
  // saved file, as the page's "new" was just a name within the request.
  const reads = sheets.slice(0, 2).map(({ id }) => ({ sheetId: id, range }))
  const { cells } = await tab.ask('recalculate', { sessionId, edits: [], reads })
  // "Other" still finds the 1 although its sheet was renamed and its cell moved; the new sheet
  // adds 1 to it and shows 2.
  expect(cells.map(({ formatted }) => formatted)).toEqual(['1', '2'])
})

test('a draft shows the results of what is not saved, and leaves the file alone', async () => {
  const rows = '<row r="1"><c r="A1"><v>5</v></c></row><row r="2"><c r="A2"><f>A1*2</f><v>10</v></c></row>'
  const { tab, file } = await open(desk.file('a.xlsx', await buildXlsx({ sheets: { Data: rows } })))
  const sheetId = file.sheets[0]!.id
  // With one row inserted on top, the 5 moves to A2 and its formula to A3, where it has to read
  // A2.
  const changes = { structuralOps: [{ kind: 'insert-rows' as const, sheetId, index: 0, count: 1 }] }
  const draft = await tab.ask('openDraft', saveOf(file, changes))
  if ('refused' in draft) throw new Error(draft.refused.code)
  const range = { startRow: 0, endRow: 2, startColumn: 0, endColumn: 0 }
  const edits = [{ sheetId, row: 1, column: 0, input: '7' }]
  const { cells } = await tab.ask('recalculate', { sessionId: draft.sessionId, edits, reads: [{ sheetId, range }] })
  // Typing 7 at index 1 replaces the 5, and the formula gives 14. Row 0 is empty and is not
  // reported.
  expect(cells.map(({ row, formatted }) => [row, formatted])).toEqual([
    [1, '7'],
    [2, '14'],
  ])
  // A draft is for calculating alone: its session takes no save, and after closing it takes no
  // reads either.
  await expect(tab.ask('save', saveOf(draft, changes))).rejects.toThrow('Unknown workbook session.')
  await tab.ask('closeWorkbook', draft.sessionId)
  await expect(tab.ask('readRange', { sessionId: draft.sessionId, sheetId, range })).rejects.toThrow('Unknown workbook session.')
  // The draft had a session of its own, so the one of the opened file still works after it.
  expect(await tab.ask('save', edited(file, 6))).toMatchObject({ canceled: false })
})

test('what the engine refuses reaches the page as a code, from a draft as from a save, and the file stays as it was', async () => {
  const path = desk.file('a.xlsx', await bookWithTable())
  const { tab, file } = await open(path)
  const before = readFileSync(path)
  const sheetId = file.sheets[0]!.id
  const lines = (
    kind: 'insert-cols' | 'remove-cols' | 'insert-rows' | 'remove-rows',
    index: number,
    count = 1,
  ): Partial<WorkbookSaveRequest> => ({
    structuralOps: [{ kind, sheetId, index, count }],
  })
  const area = { startRow: 1, endRow: 2, startColumn: 0, endColumn: 0 }
  const noSuchChart = { chartPath: 'xl/charts/chart9.xml', title: 'x' }
  // Index 0 is the table's header; index 1 with a count of 2 takes both its rows of data; index 4
  // is A5, which the last row's formula reads. Inserting at 6 pushes A1048576 over the edge. The
  // merged area lies within the table.
  const cases: [Partial<WorkbookSaveRequest>, WorkbookRefusal][] = [
    [lines('remove-rows', 0), { code: 'table-header', about: 'Tabela1' }],
    [lines('remove-rows', 1, 2), { code: 'table-emptied', about: 'Tabela1' }],
    [lines('remove-rows', 4), { code: 'cells-in-use', about: 'A5' }],
    [lines('insert-rows', 6), { code: 'off-sheet', about: 'A1048576' }],
    [{ structuralOps: [{ kind: 'merge-cells', sheetId, range: area }] }, { code: 'table-merge', about: 'Tabela1' }],
    // A fault of the page's or of ours.
    [{ chartEdits: [noSuchChart] }, { code: 'not-taken' }],
  ]
  // All twelve requests use the same session, so a refusal must not end it.
  for (const [changes, refused] of cases) {
    expect(await tab.ask('openDraft', saveOf(file, changes))).toEqual({ refused })
    expect(await tab.ask('save', saveOf(file, changes))).toEqual({ canceled: true, refused })
  }
  expect(readFileSync(path)).toEqual(before)
})

test('unsaved work comes back after a crash, and only a button that says so destroys it', async () => {
  const path = desk.file('a.xlsx', await book())
  const first = await open(path)
  // Lists the recovery copies, to show at the end that none is left.
  const kept = (): string[] => readdirSync(join(desk.runtime.program.folders.userData, 'sheets-autosave'))
  expect(await first.tab.ask('writeRecoveryCopy', edited(first.file, 2))).toBe(true)
  // The desk restarts without a save and without closing the tab, which stands for the crash.
  await desk.restart()

  // Here the page does not ask for the recovered work. Opening the file and closing the tab again
  // must leave the copy in place, as it is restored right after.
  const second = await open(path)
  expect(second.file.restoredFromRecovery).toBe(false)
  await desk.shell.closeTab(second.tab.id)
  const tab = await desk.openTab(path)
  // Has to be set before openWorkbook is asked, as that request decides what is read.
  tab.restore = 'restore'
  const restored = await tab.ask('openWorkbook')
  expect(restored).toMatchObject({ name: 'a.xlsx', path, restoredFromRecovery: true })
  // With later changes, which are not all that would go.
  desk.runtime.tell(tab.page, SHEETS.messages.reportPendingEdits, 3)
  // Buttons are answered by their index, so 2 is the third one.
  const cancel = 2
  desk.runtime.answers.message.push(cancel)
  await desk.shell.closeTab(tab.id)
  // No number is shown: 3 would count the later changes and leave out the restored work.
  expect(desk.runtime.shown.message.at(-1)!.message).toBe('This document has unsaved changes.')
  // The request has no edits of its own. The flag makes the restored content itself go into the
  // user's file, and only then is the copy removed.
  expect(await tab.ask('save', saveOf(restored, { restoreWriteBack: true }))).toMatchObject({ file: { restoredFromRecovery: false } })
  expect([await valueIn(path), kept()]).toEqual(['2', []])
})

test('unsaved work on an old workbook comes back as well, and is saved elsewhere', async () => {
  const sheets = { Data: utils.aoa_to_sheet([[1]]) }
  // The old binary format, which the program can read but does not write back.
  const old = write({ SheetNames: ['Data'], Sheets: sheets }, { type: 'buffer', bookType: 'biff8' }) as Buffer
  const path = desk.file('a.xls', old)
  const { tab, file } = await open(path)
  expect(await tab.ask('writeRecoveryCopy', edited(file, 2))).toBe(true)
  await desk.restart()

  const again = await desk.openTab(path)
  again.restore = 'restore'
  const restored = await again.ask('openWorkbook')
  expect(restored).toMatchObject({ path, needsSaveAs: true, restoredFromRecovery: true })
  const target = desk.path('a.xlsx')
  // The target is asked for even though the request does not say "save-as", because this file
  // cannot be saved in place.
  desk.runtime.answers.save.push(target)
  expect(await again.ask('save', saveOf(restored, { restoreWriteBack: true }))).toMatchObject({ file: { path: target } })
  // The restored 2 is in the new workbook, and the old file is the same byte for byte.
  expect([await valueIn(target), readFileSync(path).equals(old)]).toEqual(['2', true])
  expect(readdirSync(join(desk.runtime.program.folders.userData, 'sheets-autosave'))).toEqual([])
})

test('unsaved work on a text file comes back, and the rest of it stays as it was written', async () => {
  // Quotes, a leading zero, semicolons and CRLF would each change if the file were simply written
  // anew.
  const path = desk.file('a.csv', '"x";01\r\ny;2\r\n')
  const { tab, file } = await open(path)
  // A text file's request carries both the changed cell and the whole sheet as comma-separated
  // text, in which 01 is just the number 1.
  const change = (of: WorkbookFile, row: number, value: string, csvContent: string): WorkbookSaveRequest =>
    saveOf(of, { edits: [{ sheetId: of.sheets[0]!.id, row, column: 0, writeValue: true, value }], csvContent })
  expect(await tab.ask('writeRecoveryCopy', change(file, 1, 'z', 'x,1\nz,2\n'))).toBe(true)
  await desk.restart()

  const again = await desk.openTab(path)
  again.restore = 'restore'
  const restored = await again.ask('openWorkbook')
  expect(restored).toMatchObject({ csvPath: path, restoredFromRecovery: true })
  await again.ask('save', change(restored, 0, 'w', 'w,1\nz,2\n'))
  // Both changes are in, the "z" from before the crash and the "w" from after it, while 01, the
  // semicolons and the line ends stay.
  expect(readFileSync(path, 'utf8')).toBe('w;01\r\nz;2\r\n')
})

test('a tab with unsaved changes asks before it closes, and saves through its page', async () => {
  const path = desk.file('a.xlsx', await book())
  const { tab, file } = await open(path)
  const isOpen = (): boolean => desk.shell.tabs().some(({ id }) => id === tab.id)
  desk.runtime.tell(tab.page, SHEETS.messages.reportPendingEdits, 3)
  await tab.ask('writeRecoveryCopy', edited(file, 2))
  // Cancel, then Save twice. The first Save leads nowhere, as the page has no way to save yet, so
  // the tab stays open after both attempts.
  desk.runtime.answers.message.push(2, 0, 0)
  await desk.shell.closeTab(tab.id)
  await desk.shell.closeTab(tab.id)
  expect(isOpen()).toBe(true)
  expect(desk.runtime.shown.message[0]).toMatchObject({ message: '3 unsaved changes', buttons: ['Save', "Don't Save", 'Cancel'] })
  // The tab may close only when this gives true, so a cancelled save keeps it open.
  tab.saveToClose = async () => !(await tab.ask('save', edited(file, 2))).canceled
  await desk.shell.closeTab(tab.id)
  expect([isOpen(), await valueIn(path)]).toEqual([false, '2'])
  expect(readdirSync(join(desk.runtime.program.folders.userData, 'sheets-autosave'))).toEqual([])
  const sessions = join(desk.runtime.program.folders.temporary, 'dovetrail-sheets-sessions')
  // Waits for the session's private copy to go, as that may happen a little after the tab has
  // closed.
  await expect.poll(() => readdirSync(sessions)).toEqual([])
})

test('a new workbook takes its name from its first words, once, also after a crash', async () => {
  await desk.shell.documents.create('sheets')
  const path = join(await desk.shell.defaultSaveDir(), 'Untitled Spreadsheet.xlsx')
  const first = desk.tabOf(desk.runtime.windows.pages().at(-1)!)
  await first.ask('writeRecoveryCopy', edited(await first.ask('openWorkbook'), 2))
  await desk.restart()
  const tab = await desk.openTab(path)
  // Opened without restoring, so this is the blank workbook under its first name, and it can still
  // be named.
  const file = await tab.ask('openWorkbook')
  expect(file).toMatchObject({ path, needsSaveAs: false })
  // Nothing in this text can serve as a file name, so it is turned down and the one chance to name
  // the workbook is not used up.
  expect(await tab.ask('nameUntitled', ' ./ ')).toBe(false)
  // The colon is dropped, which gives "Fees 2026".
  expect(await tab.ask('nameUntitled', 'Fees: 2026')).toBe(true)
  const newPath = join(await desk.shell.defaultSaveDir(), 'Fees 2026.xlsx')
  expect(tab.page.pushed.at(-1)).toEqual({ channel: DOCUMENT.events.renamed, payload: { oldPath: path, newPath } })
  expect(desk.shell.tabs().at(-1)!.title).toBe('Fees 2026.xlsx')
  expect(await tab.ask('nameUntitled', 'Other')).toBe(false)
  // A blank workbook has no theme yet.
  const themeState = { fonts: { name: 'Own', major: 'Georgia', minor: 'Arial' } }
  // The request is made from the file as it was before the renaming. The session has followed to
  // the new path, and the old name is not written again.
  const saved = await tab.ask('save', edited(file, 7, { themeState }))
  expect(saved).toMatchObject({ file: { path: newPath, themeFonts: { major: 'Georgia', minor: 'Arial' } } })
  expect([existsSync(path), await valueIn(newPath)]).toEqual([false, '7'])
})

test('a file that is renamed while it is saved is there once', async () => {
  const path = desk.file('a.xlsx', await book())
  const { tab, file } = await open(path)
  // Not awaited: the file is renamed while the save is under way, and the save has to end at the
  // new name without bringing the old one back.
  const saving = tab.ask('save', edited(file, 2))
  const renamed = desk.path('b.xlsx')
  renameSync(path, renamed)
  desk.shell.documents.fileRenamed(path, renamed)
  expect(await saving).toMatchObject({ file: { path: renamed } })
  expect([existsSync(path), await valueIn(renamed)]).toEqual([false, '2'])
})

test('of a text file only the changed cell differs, whatever else it holds', async () => {
  // Latin-1 letters, a quoted number, an account number of 20 digits that no double holds exactly,
  // and an amount with a decimal comma: reading these as values and writing them back would spoil
  // them.
  const german = Buffer.from('Größe;Konto;Betrag\r\n"5";00123456789012345678;1.234,50\r\n', 'latin1')
  const path = desk.file('a.csv', german)
  const { tab, file } = await open(path)
  expect(file).toMatchObject({ name: 'a.csv', csvPath: path })
  const edits = [{ sheetId: file.sheets[0]!.id, row: 1, column: 0, writeValue: true, value: 'groß' }]
  const csvContent = 'Größe,Konto,Betrag\ngroß,00123456789012345678,"1.234,50"\n'
  const saved = await tab.ask('save', saveOf(file, { edits, csvContent }))
  // Replacing the quoted 5 in the original bytes gives the whole expected file, so encoding,
  // digits and amount are proved untouched at once.
  expect(readFileSync(path, 'latin1')).toBe(german.toString('latin1').replace('"5"', 'groß'))
  expect(saved).toMatchObject({ file: { csvPath: path } })
  writeFileSync(path, 'theirs')
  await expect(tab.ask('save', saveOf((saved as { file: WorkbookFile }).file, { edits, csvContent }))).rejects.toThrow(DISK_CHANGED)

  // The user wants a text file: the page writes it, there and once.
  const target = desk.path('b.csv')
  // The first answer is for the "Save As" below, the second for the second export.
  desk.runtime.answers.save.push(target, desk.path('c.csv'))
  const { sessionId } = (saved as { file: WorkbookFile }).file
  // For a text file, "Save As" writes nothing. It hands back the chosen path, and the page then
  // exports to it.
  expect(await tab.ask('save', saveOf({ sessionId }, { mode: 'save-as' }))).toEqual({ canceled: true, csvSaveAsPath: target })
  const request = { fileName: 'b.csv', content: 'é\n', hasFormulas: false, targetPath: target }
  // The chosen path is good for one export. The same request again asks the user once more and
  // lands in c.csv.
  expect([await tab.ask('exportCsv', request), await tab.ask('exportCsv', request)]).toEqual([
    { canceled: false, path: target },
    { canceled: false, path: desk.path('c.csv') },
  ])
  // An exported file begins with a byte order mark, so that its encoding can be recognized.
  expect(readFileSync(target, 'utf8')).toBe('\uFEFFé\n')
})

test('private copies lie where no other user of the machine can look', async () => {
  const { temporary } = desk.runtime.program.folders
  // What another user has made there first.
  const theirs = join(temporary, 'dovetrail-sheets-sessions')
  mkdirSync(theirs)
  // Sets the mode exactly, whatever the umask made of it: others may look into this folder.
  chmodSync(theirs, 0o755)
  await open(desk.file('a.xlsx', await book()))
  const folder = join(temporary, 'dovetrail-sheets-sessions-2')
  // The existing folder is passed over for one with the next name. Only its owner may enter that
  // one, and it holds the one open session.
  expect([statSync(folder).mode & 0o777, readdirSync(folder).length]).toEqual([0o700, 1])
})

test('a page may keep its session: each save begins with the file as it was opened, and so can take changes back', async () => {
  const path = desk.file('a.xlsx', await book())
  const { tab, file } = await open(path)
  const [{ id: sheetId }] = file.sheets as [WorkbookFile['sheets'][number]]
  const inserted = saveOf(file, { structuralOps: [{ kind: 'insert-rows', sheetId, index: 0, count: 1 }] })
  await tab.ask('save', inserted, true)
  // The inserted row has pushed the number down to A2, so A1 is empty.
  expect(await valueIn(path)).toBeUndefined()
  await tab.ask('save', edited(file, 5), true)
  // Had this save begun with the file on disk, the inserted row would still be there. It begins
  // with the opened one, so the row is gone.
  expect(await valueIn(path)).toBe('5')

  const text = desk.file('a.csv', '"x";01\r\ny;2\r\n')
  const csv = await open(text)
  const save = (csvContent: string, changes: Partial<WorkbookSaveRequest>): Promise<unknown> =>
    csv.tab.ask('save', saveOf(csv.file, { csvContent, ...changes }), true)
  const csvSheet = csv.file.sheets[0]!.id
  await save('\nx,1\ny,2\n', { structuralOps: [{ kind: 'insert-rows', sheetId: csvSheet, index: 0, count: 1 }] })
  await save('x,1\nz,2\n', { edits: [{ sheetId: csvSheet, row: 1, column: 0, writeValue: true, value: 'z' }] })
  // The blank row is taken back and the quotes around x are as they were, with just the second
  // save's change in the file.
  expect(readFileSync(text, 'utf8')).toBe('"x";01\r\nz;2\r\n')
})

test('a text file that was deleted meanwhile gets each change once', async () => {
  const path = desk.file('a.csv', '"x";01\r\n')
  const { tab, file } = await open(path)
  // A deleted file is no conflict, unlike a changed one: the save writes it again.
  rmSync(path)
  const changes = {
    structuralOps: [{ kind: 'insert-rows' as const, sheetId: file.sheets[0]!.id, index: 0, count: 1 }],
    csvContent: ',\nx,1\n',
  }
  for (let saves = 0; saves < 2; saves++) await tab.ask('save', saveOf(file, changes), true)
  // One blank row, not two, since the second save starts from the text as it was opened and not
  // from what the first one wrote. The row has a semicolon for its two columns.
  expect(readFileSync(path, 'utf8')).toBe(';\r\n"x";01\r\n')
})
