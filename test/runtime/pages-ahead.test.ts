// A page that was loaded ahead is like any other, only sooner there.

import type { Frame, Page as Steered } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { AppWindow, Page, PageOptions, View } from '../../runtime'
import { type TestScreen, startScreen, testPage } from './harness'

declare global {
  /** What the page was told when it asked for its document. */
  var given: unknown
}

let running: TestScreen
let window: AppWindow
let document: Steered
/**
 * What 'test:theme' answers. One test changes it and does not set it back, so other code compares
 * with the variable and not with 'light'.
 */
let theme = 'light'
const heard: { page: Page; value: unknown }[] = []
const created: Page[] = []

beforeAll(async () => {
  running = await startScreen({ pagesAhead: 2 })
  const { screen } = running
  screen.channels.answer({
    'test:theme': () => theme,
    'test:ask': (page, value) => {
      heard.push({ page, value })
      return 'the document'
    },
  })
  // Listens before the window is opened, so that the window's own page is the first in `created`.
  screen.windows.pageCreated.listen(page => created.push(page))
  ;({ window, document } = await running.open())
})

afterAll(() => running.end())

afterEach(() => {
  heard.length = 0
  // The window's own page stays.
  created.splice(1)
  // Goes over a copy, so that closing a view cannot disturb the loop.
  for (const view of window.views().slice()) view.close()
})

const bounds = { x: 0, y: 0, width: 800, height: 600 }
/**
 * 'test:theme' may be answered while the page still waits to be used. 'test:ask' is not in
 * `answeredAhead`, so its answer waits until the page is opened.
 */
const pageOf = (kind: string, options?: Partial<PageOptions>): PageOptions =>
  testPage({ kind, channels: ['test:theme', 'test:ask', 'test:loaded', 'test:scheme'], answeredAhead: ['test:theme'], ...options })

const open = (kind: string, options?: Partial<PageOptions>): View => {
  const view = window.addView(pageOf(kind, options))
  view.setBounds(bounds)
  view.show()
  return view
}

/** The page after the first one of its kind. It has asked for the theme, and waits for its document. */
async function loadAhead(kind: string): Promise<Frame> {
  // Opening one page makes the screen load another of its kind, which is then found as number 2.
  // Its 'test:ask' is sent but not awaited, since waiting for an answer before the page is opened
  // would never end.
  open(kind)
  await running.frameOf(kind)
  const next = await running.frameOf(kind, 2)
  expect(await next.evaluate(() => bridge.ask('test:theme'))).toBe(theme)
  await next.evaluate(() => void bridge.ask('test:ask', 'early').then(answer => (globalThis.given = answer)))
  return next
}

/**
 * The start time of the frame's document: the same as long as the document stays, greater after
 * another load. A frame that cannot be asked just now counts as 0, so polling for a greater time
 * goes on.
 */
const loadedAt = (frame: Frame): Promise<number> => frame.evaluate(() => performance.timeOrigin).catch(() => 0)

test('the first page is ready where the program expects it', async () => {
  await window.expectView(bounds, async () => pageOf('first'))
  const first = await running.frameOf('first')
  const before = await loadedAt(first)
  // Loaded and laid out 800 wide, as `bounds` says, but not yet a view of the window.
  expect([window.views().length, await first.evaluate(() => innerWidth)]).toEqual([0, 800])
  open('first')
  expect(await first.evaluate(() => bridge.ask('test:ask', 'now'))).toBe('the document')
  // The start time is unchanged, so opening took over the waiting document instead of loading one.
  expect(await loadedAt(first)).toBe(before)
  // Two are ready at most, and whoever has opened something tells by that what he needs next.
  await window.expectView(bounds, async () => pageOf('second'))
  await running.frameOf('second')
  await window.expectView(bounds, async () => pageOf('third'))
  expect(running.screen.allPages().some(({ kind }) => kind === 'third')).toBe(false)
})

test('the next page of a kind is ready in its size, and nobody knows of it before it is used', async () => {
  const next = await loadAhead('ready')
  // There is one view, from `loadAhead`. With the window's own page that makes two pages and two
  // creations; the waiting page counts nowhere, and its question has not been heard.
  expect([window.views().length, running.screen.windows.pages().length, created.length, heard]).toEqual([1, 2, 2, []])
  expect(await next.evaluate(() => [innerWidth, innerHeight])).toEqual([800, 600])
  const second = open('ready')
  expect([window.views().at(-1), created.at(-1), heard]).toEqual([second, second, []])
  await expect.poll(() => next.evaluate(() => globalThis.given)).toBe('the document')
  expect(heard).toEqual([{ page: second, value: 'early' }])
})

test('one that was told what is true no more loads again', async () => {
  const next = await loadAhead('told')
  const before = await loadedAt(next)
  // The waiting page was told the old theme, so it has to load again when it is opened.
  theme = 'dark'
  const second = open('told')
  await expect.poll(async () => loadedAt(await running.frameOf('told', 2))).toBeGreaterThan(before)
  const again = await running.frameOf('told', 2)
  expect(await again.evaluate(() => Promise.all([bridge.ask('test:theme'), bridge.ask('test:ask', 'again')]))).toEqual([
    'dark',
    'the document',
  ])
  // The 'early' question of the replaced document never reaches the program.
  expect(heard).toEqual([{ page: second, value: 'again' }])
})

test('one of another address is not used, nor one that has died', async () => {
  await loadAhead('other')
  // The query gives the same kind of page another address, so the waiting one does not fit.
  open('other', { query: { name: 'pt' } })
  await expect
    .poll(async () =>
      (await running.frameOf('other', 2))
        .locator('h1')
        .textContent()
        .catch(() => ''),
    )
    .toBe('pt')

  const next = await running.frameOf('other', 3)
  const before = await loadedAt(next)
  const browser = await document.context().newCDPSession(next)
  // A page that has crashed may never answer the command, so this waits half a second at most.
  await Promise.race([browser.send('Page.crash').catch(() => undefined), new Promise(resolve => setTimeout(resolve, 500))])
  open('other', { query: { name: 'pt' } })
  await expect.poll(async () => loadedAt(await running.frameOf('other', 3))).toBeGreaterThan(before)
})
