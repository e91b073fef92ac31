/*
 * Runs a TabManager on a fake window of 1000 by 700 and checks which tab is in front, where its
 * view lies, and when an editor is asked or let go. `beforeEach` makes a new runtime, window and
 * manager for each test, while the two fake editors last for the whole run. The tests act through
 * the manager's public methods and the fakes' emitters, then read the result from `titles`,
 * `bounds` and what the editors have recorded.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AppWindow } from '../../runtime/types'
import { fakeEditor } from '../../test/fakes/editor'
import { fakeRuntime, type Emitter, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import type { EditorTab } from './tabs'
import { TabManager } from './tab-manager'

let runtime: FakeRuntime
let window: AppWindow
let tabs: TabManager
let changes: number
const docs = fakeEditor('docs')
const sheets = fakeEditor('sheets')

beforeEach(async () => {
  runtime = fakeRuntime()
  window = await runtime.openWindow({ width: 1000, height: 700 })
  changes = 0
  const unheard = (): void => undefined
  // Only `listChanged` counts, so a test can tell whether the bar was notified by comparing
  // `changes` before and after a call.
  tabs = new TabManager(window, { opened: unheard, listChanged: () => (changes += 1), activeChanged: unheard, closed: unheard })
  for (const editor of [docs, sheets]) {
    // Both editors are shared by all tests, so documents marked unsaved and questions noted in one
    // test would otherwise count in the next.
    editor.unsaved.clear()
    editor.asked.length = 0
  }
})
afterEach(() => runtime.dispose())

const open = (path: string, editor = docs) => tabs.openTab(editor, { path }, '')
/**
 * The active tab stands in brackets. The home tab comes first, so tests skip it with `slice(1)` or
 * start at index 1.
 */
const titles = () => tabs.list().map(tab => (tab.active ? `[${tab.title}]` : tab.title))
const bounds = (tab: EditorTab) => (tab.view as FakePage).bounds

test('a moved tab lands between the home tab and the end, and only a real move is told', () => {
  const [a] = ['a.docx', 'b.docx', 'c.docx'].map(path => open(path))
  // Each row starts from the order the row before has left. Positions count the home tab as 0 and
  // are cut to whole numbers between 1 and 3: 99 becomes 3, the end; 0 becomes 1, the first place
  // after home; 2.7 becomes 2. The home tab and the unknown `t9` are not found among the editors'
  // tabs, so nothing moves.
  for (const [id, index, order, isMove] of [
    [a!.id, 2, 'bac', true],
    [a!.id, 2, 'bac', false],
    [a!.id, 99, 'bca', true],
    [a!.id, 0, 'abc', true],
    [a!.id, 2.7, 'bac', true],
    ['home', 2, 'bac', false],
    ['t9', 1, 'bac', false],
  ] as const) {
    const before = changes
    tabs.reorderTab(id, index)
    // Brackets, dots and the extension are dropped, so `b.docx`, `[a.docx]`, `c.docx` reads `bac`.
    expect([
      titles()
        .slice(1)
        .join('')
        .replaceAll(/\W|docx/g, ''),
      changes > before,
    ]).toEqual([order, isMove])
  }
})

test('the view of the active tab alone is shown, below the tab bar', () => {
  const [a, b] = [open('a.docx'), open('b.docx')]
  expect([a, b].map(tab => (tab.view as FakePage).isVisible)).toEqual([false, true])
  tabs.activateTab('home')
  expect([a, b].map(tab => (tab.view as FakePage).isVisible)).toEqual([false, false])
  tabs.activateTab(a.id)
  // The bar takes 40 of the 700 pixels and leaves 660; at zoom 2 it takes 80 and leaves 620.
  expect(bounds(a)).toEqual({ x: 0, y: 40, width: 1000, height: 660 })
  // Who needs larger letters has a higher tab bar, too.
  Object.assign(window.page, { zoom: 2 })
  ;(window.page.zoomChanged as Emitter<void>).emit()
  expect(bounds(a)).toEqual({ x: 0, y: 80, width: 1000, height: 620 })
})

test('a tab that opens behind has its room, and leaves the screen and the keyboard to the active one', () => {
  const a = open('a.docx')
  const behind = tabs.openTab(docs, { path: 'b.docx' }, '', { isBehind: true })
  expect([titles().slice(1), (behind.view as FakePage).isVisible, bounds(behind)]).toEqual([['[a.docx]', 'b.docx'], false, bounds(a)])
})

test('when a document does not come, the one that was on its way before is in front again', async () => {
  let come = (): void => undefined
  const isLoaded = new Promise<void>(resolve => (come = resolve))
  // `place` carries the id given out by `begin`, so `openTab` fills the tab that already stands in
  // the bar.
  const first = tabs.begin('docs', 'a.docx', async place => isLoaded.then(() => tabs.openTab(docs, { path: 'a.docx' }, '', place)))
  // This later call takes the front while the first is still loading. Its failure gives the front
  // back to the first, which counts although it has no view yet.
  await expect(tabs.begin('pdf', 'b.pdf', () => Promise.reject(new Error('damaged')))).rejects.toThrow('damaged')
  expect(titles().slice(1)).toEqual(['[a.docx]'])
  come()
  expect(((await first).view as FakePage).isVisible).toBe(true)
})

test('a page in full screen or in a slide show covers the tab bar while it is active', () => {
  const [a, b] = [open('a.docx'), open('b.docx')]
  const fullScreen = b.view.fullScreenChanged as Emitter<boolean>
  fullScreen.emit(true)
  expect(bounds(b)).toEqual({ x: 0, y: 0, width: 1000, height: 700 })
  // Full screen is remembered by tab id, so the other tab keeps its bar and `b` covers it again on
  // return.
  tabs.activateTab(a.id)
  expect(bounds(a)?.y).toBe(40)
  tabs.activateTab(b.id)
  expect(bounds(b)?.y).toBe(0)
  fullScreen.emit(false)
  expect(bounds(b)?.y).toBe(40)
  tabs.setContentBleed(b.view, true)
  expect(bounds(b)?.y).toBe(0)
})

test('closing the active tab shows its left neighbour and ends the page once the editor has let it go', async () => {
  open('a.docx')
  const b = open('b.docx')
  await tabs.closeTab('home')
  await tabs.closeTab(b.id)
  expect(titles()[1]).toBe('[a.docx]')
  expect([docs.gone.includes(b.view), b.view.isDestroyed]).toEqual([true, true])
})

test('a refused question keeps the tab and shows it; a second click meanwhile asks nothing', async () => {
  const a = open('a.docx')
  open('b.docx')
  docs.unsaved.add(a.view)
  let answer: (mayClose: boolean) => void = () => undefined
  docs.answers.push(new Promise(resolve => void (answer = resolve)))
  const closing = tabs.closeTab(a.id)
  // The first call has registered its question by the time this one looks, so this one returns
  // without asking.
  await tabs.closeTab(a.id)
  answer(false)
  await closing
  expect(docs.asked).toEqual([a.view])
  expect(titles().slice(1)).toEqual(['[a.docx]', 'b.docx'])
  await tabs.closeTab(a.id)
  expect(titles().slice(1)).toEqual(['b.docx'])
})

test('what was typed for a document that was still opening reaches it in sight before it closes, and is asked about', async () => {
  const a = open('a.docx')
  open('b.docx')
  const view = a.view as FakePage
  // Marks the document unsaved only if its view is visible, so the question comes only when the
  // tab was activated before the wait.
  const untilWritten = async (): Promise<void> => {
    if (view.isVisible) docs.unsaved.add(view)
  }
  Object.assign(view, { hasWaitingKeys: true, untilWritten })
  docs.answers.push(false)
  await tabs.closeTab(a.id)
  expect([docs.asked, titles().slice(1)]).toEqual([[a.view], ['[a.docx]', 'b.docx']])
})

test('before all tabs close, workbooks are asked for first and one refusal ends the questions', async () => {
  const letter = open('letter.docx')
  const table = open('table.xlsx', sheets)
  docs.unsaved.add(letter.view)
  sheets.unsaved.add(table.view)
  sheets.answers.push(false)
  // The spreadsheet is asked first although the letter was opened first. The refusal returns
  // before any editor is let go.
  expect(await tabs.askBeforeClosingAll()).toBe(false)
  expect([sheets.asked.length, docs.asked.length]).toEqual([1, 0])
  expect([titles().at(-1), docs.gone.includes(letter.view)]).toEqual(['[table.xlsx]', false])
  expect(await tabs.askBeforeClosingAll()).toBe(true)
  expect([sheets.asked.length, docs.asked.length]).toEqual([2, 1])
  expect([sheets.gone.includes(table.view), docs.gone.includes(letter.view)]).toEqual([true, true])
})

test('a renamed file takes its tabs and their editors along', () => {
  const a = open('/x/a.docx')
  const before = changes
  // Paths are compared letter by letter, so the capital `A` matches no tab and nothing is told.
  tabs.renameTabFile('/x/A.docx', '/x/b.docx')
  expect(changes).toBe(before)
  tabs.renameTabFile('/x/a.docx', '/x/b.docx')
  expect(titles()[1]).toBe('[b.docx]')
  expect(tabs.findTabByPath('docs', '/x/b.docx')).toBe(a)
  expect(docs.renamed).toEqual([{ view: a.view, oldPath: '/x/a.docx', newPath: '/x/b.docx' }])
})
