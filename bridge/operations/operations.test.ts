import { Window as TestWindow } from 'happy-dom'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { PageLink } from '../../runtime/bridge'
import { homeOperations, openDroppedFiles, projectOperations, tabsOperations } from '.'

// Operations that ask the user for a place tell the page's window of it.
beforeAll(() => void vi.stubGlobal('window', new EventTarget()))
afterAll(() => void vi.unstubAllGlobals())

/** A main process that answers every request alike. */
function answering(answer?: unknown) {
  const sent: unknown[][] = []
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const link: PageLink = {
    ask: async (...request) => (sent.push(request), answer),
    tell: (...message) => void sent.push(message),
    listen: (channel, handler) => {
      const heard = listeners.get(channel) ?? new Set()
      listeners.set(channel, heard.add(handler))
      return () => void heard.delete(handler)
    },
    answer: () => () => undefined,
    pathOf: async file => `/home/ana/${file.name}`,
  }
  const push = (channel: string, payload?: unknown): void => listeners.get(channel)?.forEach(handler => handler(payload))
  return { link, sent, push }
}

test('wrong arguments are refused in words, and nothing is sent', async () => {
  const { link, sent } = answering()
  const home = homeOperations(link) as unknown as Record<string, (...args: unknown[]) => Promise<unknown>>
  const wrongPaths = ['openPath', 'toggleStar', 'revealPath', 'renameFile', 'duplicateFile'].flatMap(name =>
    ['', null, 7].map(path => [name, path, 'Invalid path.'] as const),
  )
  for (const [name, argument, refusal] of [
    ...wrongPaths,
    ['setTheme', 'blue', 'Invalid theme.'],
    ['setLanguage', 'xx', 'Invalid language.'],
  ] as const)
    await expect(home[name]!(argument), name).rejects.toThrow(refusal)
  expect(sent).toEqual([])
})

test('an answer of another form is replaced by its default', async () => {
  const emptyPage = { entries: [], total: 0, totalAll: 0 }
  const home = (answer: unknown) => homeOperations(answering(answer).link)
  const projects = (answer: unknown) => projectOperations(answering(answer).link)
  expect(await home(null).recents()).toEqual(emptyPage)
  expect(await home({ entries: 'all' }).starred()).toEqual(emptyPage)
  expect(await home({}).statPaths([])).toEqual([])
  expect(await home(null).renameFile('/a.docx', 'b.docx')).toEqual({ ok: false, error: 'Rename failed' })
  expect(await home({ ok: false, error: 'taken' }).renameFile('/a.docx', 'b.docx')).toEqual({ ok: false, error: 'taken' })
  expect(await home('xx').getLanguage()).toBe('zh')
  expect(await home(null).getTheme()).toBe('system')
  expect(await home('').pickDefaultSaveDir()).toBe(null)
  expect(await home('yes').onboardingSeen()).toBe(false)
  expect(await projects([4, '/a.docx']).listFiles('default')).toEqual(['/a.docx'])
  expect(await tabsOperations(answering(null).link).list()).toEqual([])
})

test('listeners get the payload alone, and end one by one', () => {
  const { link, push } = answering()
  const [themes, presses] = [vi.fn(), vi.fn()]
  const endFirst = homeOperations(link).onThemeChanged(themes)
  homeOperations(link).onThemeChanged(themes)
  tabsOperations(link).onChromePressed(presses)
  push('page:theme-changed', 'dark')
  push('page:theme-changed', 'blue')
  endFirst()
  endFirst()
  push('page:theme-changed', 'light')
  push('tabs:chrome-pressed')
  expect(themes.mock.calls).toEqual([['dark'], ['dark'], ['light']])
  expect(presses).toHaveBeenCalledOnce()
})

test('dropped documents are sent by their paths, and the page never gives way to a file', async () => {
  for (const [names, sentNames, isPrevented] of [
    [['a.PDF', 'b.txt', 'c.odt'], ['a.PDF', 'c.odt'], true],
    [['notes.txt'], undefined, true],
    [undefined, undefined, false],
  ] as const) {
    const { link, sent } = answering()
    const page = new TestWindow() as unknown as Window & typeof globalThis
    openDroppedFiles(page, link)
    const drop = new page.Event('drop', { cancelable: true })
    const dataTransfer = names ? { types: ['Files'], files: names.map(name => ({ name })) } : { types: ['text/plain'], files: [] }
    page.dispatchEvent(Object.assign(drop, { dataTransfer }))
    await new Promise(resolve => setTimeout(resolve))
    expect(drop.defaultPrevented).toBe(isPrevented)
    expect(sent).toEqual(sentNames ? [['page:drop-open', sentNames.map(name => `/home/ana/${name}`)]] : [])
  }
})
