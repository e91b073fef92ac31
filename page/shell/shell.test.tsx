// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ToldError } from '../../common'
import type { PlaybookSummary } from '../../main/service/records/playbooks'
import type { RecentPage, RecentQuery } from '../../main/shell/channels'
import { drawForTests } from '../../test/fakes/react-page'
import { LocaleProvider } from '../strings'
import { AppFrame } from './AppFrame'
import { documentsChanged } from './cloud'
import { mockMain, showNotices, tellSignIn, unmockMain } from './mock'
import { BASE_STRINGS } from './strings/base'
import { SERVICE_STRINGS } from './strings/service'

beforeEach(() => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
})
afterEach(unmockMain)
drawForTests()

async function openShell(fileCount: number): Promise<void> {
  mockMain(fileCount)
  render(
    <LocaleProvider initial="en">
      <AppFrame />
    </LocaleProvider>,
  )
  await screen.findByRole('button', { name: /^Corporate/ })
}

const names = (): string[] =>
  screen
    .queryAllByRole('row')
    .slice(1)
    .map(row => row.querySelector('[title]')!.textContent)
const row = (name: string): HTMLElement => screen.getByTitle(name).closest<HTMLElement>('[role=row]')!

async function pickFromMenu(name: string, item: string): Promise<void> {
  fireEvent.click(within(row(name)).getByRole('button', { name: 'More actions' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: item }))
}

async function readMessage(text: string): Promise<void> {
  await screen.findByText(text)
  fireEvent.click(screen.getByRole('button', { name: 'OK' }))
}

test('the list of files tells of the new version as soon as a copy was sent', async () => {
  await openShell(1)
  const asked = vi.spyOn(ruVadaze, 'recents')
  act(documentsChanged)
  await waitFor(() => expect(asked).toHaveBeenCalled())
})

test('a file that could not go to the trash is named and stays on the list', async () => {
  await openShell(3)
  vi.spyOn(ruVadaze, 'deleteFiles').mockRejectedValue(new ToldError('Power of attorney.docx is still there.'))
  await pickFromMenu('Power of attorney.docx', 'Delete files')
  fireEvent.click(await screen.findByRole('button', { name: 'Delete' }))
  await readMessage('Power of attorney.docx is still there.')
  expect(names()).toContain('Power of attorney.docx')
})

test('behind a document the dialogs of the home screen leave the tabs alone, and come back as they were left', async () => {
  await openShell(1)
  fireEvent.click(screen.getByRole('button', { name: /Settings$/ }))
  fireEvent.click(within(await screen.findByRole('dialog')).getByRole('button', { name: 'Documents' }))
  fireEvent.change(await screen.findByLabelText('Font family'), { target: { value: 'Georgia' } })
  await act(() => ruVadazeTabs.showNewMenu(0, 0))
  expect(screen.queryByRole('dialog')).toBe(null)
  await act(() => ruVadazeTabs.activate('home'))
  await screen.findByRole('dialog')
  expect(screen.getByLabelText<HTMLInputElement>('Font family').value).toBe('Georgia')
})

test('a double click on a card begins one document', async () => {
  await openShell(1)
  const begun = vi.spyOn(ruVadaze, 'newMarkdown').mockImplementation(async () => undefined as never)
  const card = screen.getByRole('button', { name: /^Markdown.*\.md$/ })
  for (const detail of [1, 2]) fireEvent.click(card, { detail })
  expect(begun).toHaveBeenCalledOnce()
})

test('an empty list says why it is empty', async () => {
  await openShell(3)
  fireEvent.click(screen.getByRole('tab', { name: 'PDF' }))
  await screen.findByText('No files of this type.')
  cleanup()
  await openShell(0)
  fireEvent.click(screen.getByRole('tab', { name: 'PDF' }))
  await screen.findByText('No recent files — create or open a file to get started.')
  fireEvent.click(screen.getByRole('button', { name: /^Starred/ }))
  await screen.findByText('No starred files — hover a row and click the star.')
})

test('a new name is sent once, with the old extension, and not at all when nothing changed', async () => {
  await openShell(3)
  const renameFile = vi.spyOn(ruVadaze, 'renameFile')
  for (const [typed, key, sent] of [
    ['  report.pdf ', 'Enter', 'report.pdf.docx'],
    ['Report.DOCX', 'Enter', 'Report.docx'],
    ['Power of attorney.docx', 'Enter', undefined],
    ['', 'Enter', undefined],
    ['Power of attorney', 'Enter', undefined],
    ['Other', 'Escape', undefined],
  ] as const) {
    renameFile.mockClear().mockResolvedValue({ ok: true, path: '' })
    await pickFromMenu('Power of attorney.docx', 'Rename')
    const field = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Rename' })
    expect(field.value).toBe('Power of attorney')
    field.value = typed
    fireEvent.keyDown(field, { key })
    fireEvent.blur(field)
    expect(renameFile.mock.calls.map(call => call[1])).toEqual(sent ? [sent] : [])
    await screen.findByTitle('Power of attorney.docx')
  }
})

test('a refused name is there again for the next try, until that is given up', async () => {
  await openShell(3)
  vi.spyOn(ruVadaze, 'renameFile').mockResolvedValue({ ok: false, error: 'No colons' })
  const startRename = async (): Promise<HTMLInputElement> => {
    await pickFromMenu('Power of attorney.docx', 'Rename')
    return screen.findByRole<HTMLInputElement>('textbox', { name: 'Rename' })
  }
  const field = await startRename()
  field.value = 'Notes: 12'
  fireEvent.keyDown(field, { key: 'Enter' })
  await readMessage('No colons')
  const again = await startRename()
  expect(again.value).toBe('Notes: 12')
  fireEvent.keyDown(again, { key: 'Escape' })
  expect((await startRename()).value).toBe('Power of attorney')
})

test('the oldest files come first only once all are there', async () => {
  await openShell(120)
  await waitFor(() => expect(names()).toHaveLength(50))
  fireEvent.click(screen.getByRole('button', { name: 'Modified' }))
  fireEvent.click(await screen.findByRole('menuitemradio', { name: 'Oldest' }))
  await waitFor(() => expect(names()).toHaveLength(120))
  expect(names()[0]).toBe('Annex II to the framework agreement on the supply of medical equipment, as amended on 12 March 119.docx')
})

test('the next files come although the list was loaded again while they were on their way', async () => {
  const watched = new Set<() => void>()
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      report: () => void
      constructor(tell: (seen: { isIntersecting: boolean }[]) => void) {
        this.report = () => tell([{ isIntersecting: true }])
      }
      observe() {
        watched.add(this.report)
      }
      disconnect() {
        watched.delete(this.report)
      }
    },
  )
  await openShell(80)
  await waitFor(() => expect(names()).toHaveLength(50))
  const { recents } = ruVadaze
  let answerLate: () => void = () => undefined
  vi.spyOn(ruVadaze, 'recents').mockImplementationOnce(async query => {
    await new Promise<void>(resolve => (answerLate = resolve))
    return recents(query)
  })
  for (const report of watched) report()
  const before = [...watched]
  fireEvent.focus(window)
  await waitFor(() => expect([...watched]).not.toEqual(before))
  answerLate()
  for (const report of watched) report()
  await waitFor(() => expect(names()).toHaveLength(80))
})

test('a long list that is loaded again does not lose the user’s place', async () => {
  await openShell(120)
  const { recents } = ruVadaze
  // The main process answers so many at once.
  const ask = vi.fn((query?: RecentQuery) => recents({ ...query, limit: Math.min(50, query?.limit ?? 50) }))
  ruVadaze.recents = ask
  fireEvent.click(screen.getByRole('button', { name: 'Modified' }))
  fireEvent.click(await screen.findByRole('menuitemradio', { name: 'Oldest' }))
  await waitFor(() => expect(names()).toHaveLength(120))
  const lengths = new Set<number>()
  const observer = new MutationObserver(() => lengths.add(names().length))
  observer.observe(document.body, { childList: true, subtree: true })
  ask.mockClear()
  fireEvent.focus(window)
  await waitFor(() => expect(ask).toHaveBeenCalledTimes(3))
  await new Promise(resolve => setTimeout(resolve))
  observer.disconnect()
  expect([...lengths.add(names().length)]).toEqual([120])
})

test('an answer that a later choice has overtaken is dropped', async () => {
  await openShell(12)
  const late: ((page: RecentPage) => void)[] = []
  const { recents } = ruVadaze
  vi.spyOn(ruVadaze, 'recents').mockImplementation(query =>
    query?.ext === 'pdf' ? new Promise(resolve => late.push(resolve)) : recents(query),
  )
  fireEvent.click(screen.getByRole('tab', { name: 'PDF' }))
  fireEvent.click(screen.getByRole('tab', { name: 'Markdown' }))
  await waitFor(() => expect(names()).toEqual(['Hearing notes.md']))
  for (const answer of late) answer({ entries: [], total: 0, totalAll: 12 })
  await new Promise(resolve => setTimeout(resolve))
  expect(names()).toEqual(['Hearing notes.md'])
})

test('moving several files ends with the first that cannot be moved, and the list shows what became of them', async () => {
  await openShell(12)
  fireEvent.click(screen.getByRole('button', { name: /^Corporate/ }))
  await screen.findByRole('heading', { name: /^Folder files/ })
  await waitFor(() => expect(names()).toHaveLength(4))
  const [first, second, third, fourth] = names()
  const { moveFile } = ruVadazeProject
  vi.spyOn(ruVadazeProject, 'moveFile').mockImplementation((path, id) =>
    path.endsWith(second!) ? Promise.reject(new ToldError('The folder is gone.')) : moveFile(path, id),
  )
  for (const name of [first, second, third]) fireEvent.click(screen.getByRole('checkbox', { name: `Select ${name}` }))
  fireEvent.click(screen.getByRole('button', { name: 'Move to folder' }))
  expect(await screen.findAllByRole('menuitem')).toHaveLength(2)
  fireEvent.click(screen.getByRole('menuitem', { name: 'Default folder' }))
  await readMessage('The folder is gone.')
  await waitFor(() => expect(names()).toEqual([second, third, fourth]))
})

test('files selected in the recent list move to a folder together', async () => {
  await openShell(12)
  const moved = names().slice(0, 2)
  const move = vi.spyOn(ruVadazeProject, 'moveFile')
  for (const name of moved) fireEvent.click(screen.getByRole('checkbox', { name: `Select ${name}` }))
  fireEvent.click(screen.getByRole('button', { name: 'Move to folder' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Default folder' }))
  await waitFor(() => expect(move.mock.calls.map(([path]) => path.split('/').at(-1))).toEqual(moved))
})

test('the Delete key means the selected files, or the one in front of the keyboard when there are none', async () => {
  await openShell(12)
  const [first, second, third] = names() as [string, string, string]
  const asked = async (): Promise<string> => {
    fireEvent.keyDown(row(third), { key: 'Delete' })
    const dialog = await screen.findByRole('dialog')
    fireEvent.click(within(dialog).getByRole('button', { name: 'Cancel' }))
    await waitFor(() => expect(screen.queryByRole('dialog')).toBe(null))
    return dialog.textContent
  }
  expect(await asked()).toContain(`Move "${third}" to the Trash?`)
  for (const name of [first, second]) fireEvent.click(screen.getByRole('checkbox', { name: `Select ${name}` }))
  expect(await asked()).toContain(`Move these 2 files to the Trash?${first}${second}`)
})

test('deleting the shown project leads back to the list, whose question is still the same', async () => {
  const random = vi.spyOn(Math, 'random').mockReturnValue(0)
  await openShell(3)
  const greeting = screen.getByRole('heading', { level: 1 }).textContent
  random.mockReturnValue(0.99)
  fireEvent.click(screen.getByRole('button', { name: /^Corporate/ }))
  await screen.findByRole('heading', { name: /^Folder files/ })
  fireEvent.click(screen.getByRole('button', { name: 'More actions for Corporate' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Delete folder…' }))
  const dialog = await screen.findByRole('dialog', { name: 'Delete this folder?' })
  fireEvent.click(within(dialog).getByRole('button', { name: 'Delete' }))
  await screen.findByRole('heading', { name: /^Recent/ })
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Corporate/ })).toBe(null))
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe(greeting)
})

test('a screen that cannot be drawn leaves the rest of the page, and is there again when the service is', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  await openShell(3)
  act(() => tellSignIn({ phase: 'success', user: { id: 7 } }))
  let items: unknown[] = [null]
  kestroPlaybook.list = async () => ({ ok: true, value: items as PlaybookSummary[] })
  fireEvent.click(screen.getByRole('button', { name: 'Playbooks' }))
  await screen.findByText('This page could not be shown.')
  items = []
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByRole('heading', { name: 'Playbooks' })
  fireEvent.click(screen.getByRole('button', { name: /^Recent/ }))
  expect(names()).toHaveLength(3)
})

test('another language holds at once, everywhere', async () => {
  await openShell(1)
  fireEvent.click(screen.getByRole('button', { name: /, Settings$/ }))
  fireEvent.click(await screen.findByRole('button', { name: 'General' }))
  fireEvent.click(await screen.findByRole('combobox', { name: 'Language' }))
  fireEvent.click(screen.getByRole('option', { name: 'Português' }))
  await screen.findByRole('dialog', { name: 'Definições' })
  expect(screen.getByText('Documento')).toBeTruthy()
  expect(document.documentElement.lang).toBe('pt-BR')
})

test('only what tells of the service is English where that speaks no other language', async () => {
  mockMain(3)
  ruVadaze.getLanguage = async () => 'de'
  render(
    <LocaleProvider initial="de">
      <AppFrame />
    </LocaleProvider>,
  )
  const english = new Set<unknown>(Object.values(SERVICE_STRINGS.en))
  for (const text of Object.values(BASE_STRINGS.de)) english.delete(text)
  const shown = (): string[] => {
    const inSight = [...document.querySelectorAll('*')].filter(element => !element.closest('[style*="display: none"]'))
    const texts = inSight.flatMap(element => [
      element.getAttribute('aria-label'),
      element.getAttribute('placeholder'),
      ...[...element.childNodes].filter(node => node.nodeType === Node.TEXT_NODE).map(node => node.textContent),
    ])
    return [...new Set(texts)].filter(text => text !== null && english.has(text)) as string[]
  }
  await screen.findByText('Lokale Ordner')
  const ofService = ['Documents', 'Projects', 'Counterparties', 'Playbooks', 'Library']
  expect(shown()).toEqual(ofService)
  fireEvent.click(screen.getByRole('button', { name: /, Einstellungen$/ }))
  for (const pane of ['Dokumente', 'Allgemein', 'Info']) {
    fireEvent.click(within(await screen.findByRole('dialog')).getByRole('button', { name: pane }))
    expect(shown()).toEqual(ofService)
  }
})

test('the introduction is left also where that cannot be stored, and the notices wait for its end', async () => {
  mockMain(3)
  const store = vi.fn().mockRejectedValue(new Error('read-only'))
  ruVadaze.setOnboardingSeen = store
  render(
    <LocaleProvider initial="en">
      <AppFrame isNewUser />
    </LocaleProvider>,
  )
  await screen.findByRole('dialog', { name: /^Welcome to / })
  act(showNotices)
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowLeft', 'Enter', 'ArrowRight']) fireEvent.keyDown(document.activeElement!, { key })
  expect(store).not.toHaveBeenCalled()
  fireEvent.click(screen.getByRole('button', { name: 'Get started' }))
  const notices = await screen.findByRole('dialog', { name: 'Third-Party Notices' })
  await within(notices).findByText('92 · 81 %')
  expect(within(notices).queryByText('PDFium')).toBeNull()
  expect(store).toHaveBeenCalledTimes(1)
})
