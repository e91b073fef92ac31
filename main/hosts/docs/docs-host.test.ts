import { writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setUiLang } from '../../../common'
import type { MenuItem } from '../../../runtime/types'
import { documentWith, openDocsDesk, type DocsDesk, type DocsTab } from '../../../test/fakes/docs-desk'
import { DOCS, type DocsCommand, type MenuState } from './channels'

let desk: DocsDesk
beforeEach(async () => void (desk = await openDocsDesk()))
afterEach(() => desk.dispose())

const soon = (check: () => void) => vi.waitFor(check, { interval: 1, timeout: 60_000 })
/** "File: New Document, -, Save" for each menu; a checked item has a star. */
const menuLines = (items = desk.runtime.applicationMenu): string[] =>
  items.map(({ label, items }) => `${label}: ${items?.map(item => `${item.label ?? '-'}${item.isChecked ? ' *' : ''}`).join(', ')}`)
const report = (tab: DocsTab, commands: DocsCommand[], state?: Partial<MenuState>): void =>
  desk.runtime.tell(tab.page, DOCS.messages.reportMenuState, { commands, aiSidebar: true, darkCanvas: false, ...state })
const pick = (...labels: string[]): void => {
  let items: readonly MenuItem[] = desk.runtime.applicationMenu
  let found: MenuItem | undefined
  for (const label of labels) items = (found = items.find(item => item.label === label))?.items ?? []
  found!.run!(desk.shell.window)
}

test('the menu bar offers what the page can do, and sends it there', async () => {
  const tab = await desk.openTab(desk.file('a.docx', await documentWith('text')))
  report(tab, ['save', 'undo', 'align-center', 'toggle-ai', 'toggle-dark'], { darkCanvas: true })
  await soon(() => expect(menuLines()[0]).toContain('Save'))
  expect(menuLines()).toEqual([
    'File: New Document, New Window, Open…, Open Recent, -, Back to Home, -, Close, Save',
    'Edit: Undo, -, Cut, Copy, Paste, Paste and Match Style, -, Select All',
    'View: AI Sidebar *, Dark Mode *, -, Enter Full Screen',
    'Format: Align',
    'Window: Minimize, -, Next Tab, Previous Tab, -, Close Window',
    'Help: Tarvon Office (beta) Docs Help, -, Check for Updates…, -, Terms and Conditions of Use, Third-Party Notices',
  ])
  pick('Format', 'Align', 'Center')
  expect(tab.page.pushed.at(-1)).toEqual({ channel: 'docs:command', payload: 'align-center' })
  pick('File', 'New Document')
  await soon(() => expect(desk.shell.tabs().at(-1)).toMatchObject({ title: 'Untitled Document', active: true }))
})

test('the ten documents used last are in the menu, and open in their tabs', async () => {
  const recentMenu = (): readonly MenuItem[] => desk.runtime.applicationMenu[0]!.items!.find(item => item.label === 'Open Recent')!.items!
  await desk.openTab()
  await soon(() => expect(recentMenu().map(({ label }) => label)).toEqual(['No Recent Documents']))
  const names = Array.from({ length: 11 }, (_, index) => `${index}.docx`)
  for (const name of names) {
    writeFileSync(desk.path(name), '')
    await desk.shell.documents.open(desk.path(name))
  }
  await soon(() => expect(recentMenu().map(({ label }) => label)).toEqual(names.slice(1).toReversed()))
  recentMenu()[3]!.run!(desk.shell.window)
  await soon(() => expect(desk.shell.tabs().find(({ active }) => active)!.title).toBe('7.docx'))
  expect(desk.shell.tabs()).toHaveLength(13)
})

test('pages see and reach the tabs of other documents, but bring nothing before the one in which the user writes', async () => {
  const path = desk.file('a.docx', await documentWith('text'))
  const tab = await desk.openTab(path)
  const focused = async () => (await tab.ask('listWindows')).map(window => [window.title, window.focused])
  await tab.ask('newWindow')
  await tab.ask('newWindow', path)
  const [own] = await tab.ask('listWindows')
  await tab.ask('focusWindow', own!.id)
  const behind = [
    ['a.docx', false],
    ['Untitled Document', true],
    ['a.docx', false],
  ]
  expect(await focused()).toEqual(behind)
  desk.shell.activateTab(own!.id)
  const [, other] = await tab.ask('listWindows')
  await tab.ask('focusWindow', other!.id)
  expect(await focused()).toEqual(behind)
})

test('menus are built in each language', async () => {
  await desk.openTab()
  for (const [lang, label] of [
    ['pt', 'Ajuda do Tarvon Office (beta) Documentos'],
    ['zh-TW', 'Tarvon Office (beta) Docs 說明'],
  ] as const) {
    setUiLang(lang)
    desk.shell.languageChanged()
    await soon(() => expect(menuLines().join()).toContain(label))
  }
})

test('the page learns who writes, and how new documents look', async () => {
  let author: string | null = null
  const known = await openDocsDesk({ author: () => author, documentDefaults: () => ({ font: 'Garamond' }) })
  try {
    const tab = await known.openTab()
    expect([await tab.ask('author'), await tab.ask('documentDefaults')]).toEqual([
      null,
      { font: 'Garamond', sizeHalfPoints: 24, lineTwips: 276, align: 'both' },
    ])
    author = 'Ana Sousa'
    expect(await tab.ask('author')).toBe('Ana Sousa')
  } finally {
    await known.dispose()
  }
})

test('a name of millions of letters ends where nobody would read on: what looks it up would be busy for seconds', async () => {
  const lookedUp: string[] = []
  await desk.dispose()
  desk = await openDocsDesk({ familyVerticalMetrics: family => (lookedUp.push(family), null) })
  const tab = await desk.openTab()
  await tab.ask('fontMetrics', 'Garamond')
  await tab.ask('fontMetrics', '<a '.repeat(5_000_000))
  expect(lookedUp.map(family => family.length)).toEqual(['Garamond'.length, 4_000])
})
