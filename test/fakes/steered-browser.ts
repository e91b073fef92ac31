// Finds the browser of a running program, and the pages in its windows.

import { existsSync, lstatSync, readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, type Frame, type Page, chromium } from 'playwright-core'

/** In its profile the browser tells here by which port it is steered. */
export const PORT_FILE = 'DevToolsActivePort'

/** For what never comes: a busy machine takes its time. */
export const PATIENCE_MS = 120_000

/** The profile of the running browser; it lies in a folder of any name. */
export function runningProfile(folder: string): string | undefined {
  if (!existsSync(folder)) return undefined
  const profiles = readdirSync(folder).map(name => join(folder, name, 'browser'))
  return profiles.find(profile => lstatSync(join(profile, 'SingletonLock'), { throwIfNoEntry: false }))
}

export function readPort(profile: string): number | undefined {
  const file = join(profile, PORT_FILE)
  return existsSync(file) ? Number(readFileSync(file, 'utf8').split('\n')[0]) || undefined : undefined
}

/** No page may be on its way just then: it would never come. */
export async function attach(port: number): Promise<Browser> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true, timeout: PATIENCE_MS })
  for (const context of browser.contexts()) context.setDefaultTimeout(PATIENCE_MS)
  return browser
}

/** Whoever connects while the browser's own first page is on its way waits for ever, so he tries again. */
export async function connected(port: number): Promise<Browser> {
  for (let timeout = 5_000; ; timeout *= 2) {
    try {
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout })
    } catch (error) {
      if (timeout > PATIENCE_MS) throw error
    }
  }
}

export function windowsOf(browser: Browser): Page[] {
  return browser.contexts().flatMap(context => context.pages().filter(page => page.url().startsWith('file:')))
}

/** The first page of this kind, or the one with this number, once it has loaded. */
export function pageOf(browser: Browser, kind: string, number = 1): Promise<Frame> {
  return pageAt(() => windowsOf(browser), `https://${kind}-${number}.test/`)
}

/** The document that the window shows, once it has loaded. */
export async function pageInSight(window: Page): Promise<Frame> {
  const find = (): string | undefined => {
    const frames = [...document.querySelectorAll('iframe')]
    return frames.find(({ src, style }) => style.visibility === 'visible' && /^https:(?!\/\/shell-)/.test(src))?.src
  }
  const address = await untilThere(() => window.evaluate(find), 'no document is in sight')
  return pageAt(() => [window], new URL('/', address).href)
}

async function pageAt(windows: () => Page[], address: string): Promise<Frame> {
  const find = (): Frame | undefined =>
    windows()
      .flatMap(window => window.frames())
      .find(frame => frame.url().startsWith(address))
  const frame = await untilThere(find, `there is no page ${address}`)
  await frame.waitForLoadState('load')
  return frame
}

export async function untilThere<Found>(
  find: () => Found | undefined | Promise<Found | undefined>,
  failure: string,
  patienceMs = PATIENCE_MS,
): Promise<Found> {
  const end = Date.now() + patienceMs
  for (;;) {
    const found = await find()
    if (found !== undefined) return found
    if (Date.now() > end) throw new Error(failure)
    await new Promise(resolve => setTimeout(resolve, 20))
  }
}
