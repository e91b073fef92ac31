// Windows and what may befall them: closing, full screen, pages that hang or die.

import { afterEach, beforeEach, expect, test } from 'vitest'
import { untilThere } from '../fakes/steered-browser'
import { type TestScreen, startScreen, testPage } from './harness'

let running: TestScreen
/** The pages that have told so, oldest first. */
let loaded: number[]

beforeEach(async () => {
  running = await startScreen({ signEveryMs: 200 })
  loaded = []
  running.screen.channels.listen({ 'test:loaded': from => void loaded.push(from.id) })
})

afterEach(() => running.end())

test('a window opens others, asks before it closes, and the last one tells', async () => {
  const { screen } = running
  const first = await running.open()
  const second = await running.open({ kind: 'other' })
  expect(await second.document.title()).toBe('Test')
  const events: string[] = []
  screen.allWindowsClosed.listen(() => events.push('all closed'))
  first.window.closed.listen(() => events.push('first closed'))
  let mayClose = false
  let asked = 0
  second.window.askBeforeClose(async () => {
    asked++
    return mayClose
  })
  // As the close button does it. Without a listener the test's client would answer the browser's question itself.
  second.document.on('dialog', () => undefined)
  await second.document.close({ runBeforeUnload: true })
  await expect.poll(() => asked).toBe(1)
  expect(second.window.isDestroyed).toBe(false)
  first.window.destroy()
  mayClose = true
  await second.window.close()
  expect([events, asked, second.window.page.isDestroyed, screen.windows.all()]).toEqual([['first closed', 'all closed'], 2, true, []])
  const third = await screen.windows.open({ title: 'Again', width: 600, height: 500, minWidth: 0, minHeight: 0, page: testPage() })
  expect(third.page.id).toBeGreaterThan(second.window.page.id)
})

test('a window that closes before it has loaded holds up nobody', async () => {
  const { screen } = running
  const opening = running.openWindow()
  const window = await untilThere(() => screen.windows.all()[0], 'no window')
  window.destroy()
  expect((await opening).isDestroyed).toBe(true)
  expect((await running.openWindow()).isDestroyed).toBe(false)
})

test('a window keeps its least size, and knows its states', async () => {
  const { window, document } = await running.open()
  const browser = await document.context().newCDPSession(document)
  const { windowId } = await browser.send('Browser.getWindowForTarget')
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { width: 300, height: 450 } })
  await expect.poll(() => window.contentSize).toEqual({ width: 500, height: 450 })
  window.setFullScreen(true)
  await expect.poll(async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState).toBe('fullscreen')
  expect(window.isFullScreen).toBe(true)
  window.setFullScreen(false)
  window.minimize()
  await expect.poll(async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState).toBe('minimized')
  expect([window.isFullScreen, window.isMinimized]).toEqual([false, true])
  window.reveal()
  await expect.poll(async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState).toBe('normal')
  window.setTitle('Contract <1>')
  await expect.poll(() => document.title()).toBe('Contract <1>')
})

test('a page can fill the screen', async () => {
  const { window, frame } = await running.open({ fillsScreen: true })
  const changes: boolean[] = []
  window.page.fullScreenChanged.listen(isFull => changes.push(isFull))
  await frame.locator('textarea').click()
  await frame.evaluate(() => document.body.requestFullscreen())
  await expect.poll(() => changes).toEqual([true])
  await frame.evaluate(() => document.exitFullscreen())
  await expect.poll(() => changes).toEqual([true, false])
})

test('pages follow the chosen colour scheme, in old windows and new ones', async () => {
  const schemes = new Map<number, unknown>()
  running.screen.channels.listen({ 'test:scheme': (from, scheme) => void schemes.set(from.id, scheme) })
  await running.openWindow()
  await expect.poll(() => [...schemes.values()]).toEqual(['light'])
  running.screen.setColorScheme('dark')
  await running.openWindow()
  await expect.poll(() => [...schemes.values()]).toEqual(['dark', 'dark'])
  running.screen.setColorScheme('system')
  await expect.poll(() => [...schemes.values()]).toEqual(['light', 'light'])
})

test('a page that hangs leaves the others alone and can be brought back', async () => {
  const { window, frame } = await running.open()
  const view = window.addView(testPage())
  view.show()
  const states: boolean[] = []
  view.hungChanged.listen(isHung => states.push(isHung))
  const hanging = await running.frameOf('own', 2)
  hanging
    .evaluate(() => {
      for (;;);
    })
    .catch(() => undefined)
  // A busy machine may have made it late before.
  await expect.poll(() => states.at(-1)).toBe(true)
  expect(await frame.evaluate(() => 1 + 1)).toBe(2)
  const { processes } = await running.screen.diagnose()
  expect(processes).toContainEqual(expect.objectContaining({ type: 'renderer' }))
  await view.restart()
  await expect.poll(() => states.at(-1)).toBe(false)
  await expect.poll(() => loaded).toEqual([window.page.id, view.id, view.id])
})

test('a page that asks the user something stands still, and does not count as hung', async () => {
  const { window, frame } = await running.open()
  const seen: unknown[] = []
  running.screen.askUser = async (page, message, mayRefuse) => {
    seen.push([page.id, message, mayRefuse])
    // Before and after, a busy machine may make it late.
    const stop = window.page.hungChanged.listen(isHung => isHung && seen.push('hung'))
    await new Promise(resolve => setTimeout(resolve, 500))
    stop()
    return message === 'Delete "§ 1"?'
  }
  expect(await frame.evaluate(() => [confirm('Delete "§ 1"?'), confirm('More?'), alert('Done')])).toEqual([true, false, undefined])
  const { id } = window.page
  expect(seen).toEqual([
    [id, 'Delete "§ 1"?', true],
    [id, 'More?', true],
    [id, 'Done', false],
  ])
})

test('a page whose process dies comes back with its bridge', async () => {
  const { window, document } = await running.open()
  const view = window.addView(testPage({ kind: 'killed' }))
  const browser = await document.context().newCDPSession(await running.frameOf('killed'))
  const crashed = new Promise<void>(resolve => view.crashed.listen(resolve))
  browser.send('Page.crash').catch(() => undefined)
  await crashed
  await view.restart()
  await expect.poll(() => loaded).toEqual([window.page.id, view.id, view.id])
})

test('when the document around the pages dies, all of them come back', async () => {
  const { window, document } = await running.open()
  const view = window.addView(testPage({ kind: 'second' }))
  view.setBounds({ x: 10, y: 20, width: 300, height: 200 })
  view.show()
  await expect.poll(() => loaded).toEqual([window.page.id, view.id])
  const browser = await document.context().newCDPSession(document)
  browser.send('Page.crash').catch(() => undefined)
  await expect.poll(() => loaded.slice(2).toSorted((a, b) => a - b)).toEqual([window.page.id, view.id])
  expect([view.isDestroyed, window.isDestroyed]).toEqual([false, false])
})

test('a window without a menu bar fills another screen', async () => {
  const flags = ['--remote-debugging-port=0', '--screen-info={0,0 1600x1200}{1600,0 1280x800}']
  const desk = await startScreen({ flags })
  try {
    const [other] = await (await desk.open()).window.otherScreens()
    expect(other).toEqual({ x: 1600, y: 0, width: 1280, height: 800 })
    const options = { title: 'Show', width: 600, height: 500, minWidth: 0, minHeight: 0, hasNoMenuBar: true }
    const window = await desk.screen.windows.open({ ...options, page: testPage({ kind: 'show' }) })
    window.setBounds(other!)
    window.setFullScreen(true)
    const frame = await desk.frameOf('show')
    await expect.poll(() => frame.evaluate(() => [screenX, innerWidth, innerHeight])).toEqual([1600, 1280, 800])
  } finally {
    await desk.end()
  }
})
