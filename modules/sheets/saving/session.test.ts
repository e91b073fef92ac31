import { readFileSync } from 'node:fs'
import { read } from '@e965/xlsx'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { editorOperations } from '../../../bridge/operations'
import { SHEETS } from '../../../main/hosts/sheets/channels'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { editCells } from '../model/edits/cells'
import { SheetsSession } from './session'

let desk: SheetsDesk
beforeAll(async () => {
  vi.stubGlobal('window', new EventTarget())
  desk = await openSheetsDesk()
})
afterAll(async () => {
  await desk.dispose()
  vi.unstubAllGlobals()
})

async function open(path: string) {
  const tab = await desk.openTab(path)
  tab.restore = 'restore'
  const link: Parameters<typeof editorOperations>[0] = {
    ask: (channel, ...args) => desk.runtime.ask(tab.page, channel, ...args),
    tell: (channel, ...args) => desk.runtime.tell(tab.page, channel, ...args),
    listen: () => () => undefined,
    answer: () => () => undefined,
    pathOf: async () => '',
  }
  const showError = vi.fn()
  const api = editorOperations(link, SHEETS)
  const session = new SheetsSession({ api, format: () => ({}), showError, refusalText: ({ code }) => code })
  const end = session.start()
  await expect.poll(() => session.editor).toBeDefined()
  const editor = session.editor!
  const enter = (value: number): void =>
    editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 0, column: 0, content: { value } }]))
  return { session, editor, enter, showError, end }
}

test('a text file has the results of the last change, also those that nobody has looked at', async () => {
  const rows = '<row r="1"><c r="A1"><v>1</v></c></row><row r="3"><c r="B3"><f>A1*2</f><v>2</v></c></row>'
  const { session, enter, showError, end } = await open(desk.file('fees.xlsx', await buildXlsx({ sheets: { Fees: rows } })))
  enter(21)
  // The formula does not go along.
  const isMeant = 1
  desk.runtime.answers.message.push(isMeant)
  desk.runtime.answers.save.push(desk.path('fees.csv'))
  await session.exportText()
  expect(showError).not.toHaveBeenCalled()
  expect(readFileSync(desk.path('fees.csv'), 'utf8').replace('\ufeff', '')).toBe('21\n\n,42\n')
  end()
})

test('what was undone after a save is undone after a crash, too', async () => {
  const path = desk.file('sum.xlsx', await buildXlsx({ sheets: { Sum: '<row r="1"><c r="A1"><v>1</v></c></row>' } }))
  const before = await open(path)
  before.enter(21)
  expect(await before.session.work.save()).toBe(true)
  before.editor.undo()
  await expect.poll(() => desk.kept('sheets-autosave').filter(name => !name.endsWith('.tmp'))).toHaveLength(1)
  before.end()
  await desk.restart()
  const { session, editor, end } = await open(path)
  expect(session.work.state).toMatchObject({ isRestored: true, isUnsaved: true })
  // What is typed before the sheet can be seen goes where nothing stands.
  expect(editor.snapshot.selection.active).toEqual({ row: 1, column: 0 })
  expect(await session.work.save()).toBe(true)
  expect(read(readFileSync(path)).Sheets['Sum']!['A1'].v).toBe(1)
  end()
})

test('what is being typed into a cell is kept as well, and stays unsaved until it is entered or taken back', async () => {
  const path = desk.file('typed.xlsx', await buildXlsx({ sheets: { Sum: '<row r="1"><c r="A1"><v>1</v></c></row>' } }))
  const { session, editor, end } = await open(path)
  const kept = (): string[] => desk.kept('sheets-autosave').filter(name => !name.endsWith('.tmp'))
  const others = kept().length
  const { workbook } = editor.snapshot
  session.withEntry = () => editor.preview(now => editCells(now, editor.sheet.id, [{ row: 0, column: 0, content: { value: 'typed' } }]))
  session.typed(true)
  await expect.poll(kept).toHaveLength(others + 1)
  expect(await session.work.save()).toBe(true)
  expect([read(readFileSync(path)).Sheets['Sum']!['A1'].v, session.work.state.isUnsaved]).toEqual([1, true])
  await expect.poll(kept).toHaveLength(others + 1)
  session.typed(false)
  await expect.poll(kept).toHaveLength(others)
  expect([session.work.state.isUnsaved, editor.snapshot.workbook, editor.snapshot.canUndo]).toEqual([false, workbook, false])
  end()
})
