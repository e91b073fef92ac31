// A document of 300 pages beside one of a single page, in the real program: how soon its tab shows the first page, and typing in it, from
// a key to the frame that shows it. Both have tracked changes and comments, which stand beside the pages. Then the longest pause of
// the page while something happens everywhere in the long one, and while Page Down is held.

import { chmodSync, copyFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { createFolder, removeFolder, startProgram, type StartedProgram } from '../test/fakes/program'
import { measureKeys, median, row } from '../tools/measure'
import { longDocument } from './docx'

const PAGES = 300
const OPENINGS = 3
const TYPINGS = 2
const SCREENS = 20
/** The pages are laid out anew by then as far as anybody sees. */
const AFTERWARDS_MS = 500

interface Measured {
  path: string
  firstPage: number[]
  key: number[]
}

export async function bench(): Promise<void> {
  const folder = createFolder()
  const short = await written(join(folder, 'Short.docx'), 1)
  const long = await written(join(folder, 'Long.docx'), PAGES)
  const program = await startProgram({ userData: join(folder, 'user') })
  // They take turns, so that whatever else the machine does slows both. The first time only warms up.
  for (let turn = 0; turn <= OPENINGS; turn++) {
    for (const { path, firstPage } of [short, long]) {
      // A document that is open already would only come into sight.
      const copy = path.replace('.docx', `-${turn}.docx`)
      copyFileSync(path, copy)
      const page = await program.open(copy)
      const ms = await firstPageOf(page)
      if (turn > 0) firstPage.push(ms)
      await untilWhole(page)
    }
  }
  for (let turn = 0; turn < TYPINGS; turn++) {
    for (const { path, key } of [short, long]) key.push(await typeIn(program, path))
  }
  const page = await program.open(long.path)
  await untilWhole(page)
  const pageDown = await longestPause(page, async () => {
    for (let count = 0; count < SCREENS; count++) await program.press('PageDown')
  })
  const decision = await longestPause(page, async () => {
    await page.getByRole('toolbar', { name: 'Review' }).getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Accept all' }).click()
  })
  await program.stop()
  await removeFolder(folder)
  row('the first page of a document of one page', median(short.firstPage))
  row(`the first page of a document of ${PAGES} pages`, median(long.firstPage), median(short.firstPage), 1.5)
  row('a key in a document of one page', median(short.key))
  row(`a key in a document of ${PAGES} pages`, median(long.key), median(short.key), 2)
  row(`Page Down ${SCREENS} times, the longest pause`, pageDown)
  row(`${PAGES * 6} changes accepted, the longest pause`, decision)
}

async function written(path: string, pages: number): Promise<Measured> {
  writeFileSync(path, await longDocument(pages))
  chmodSync(path, 0o666)
  return { path, firstPage: [], key: [] }
}

/** From the start of its page to the frame that shows text of the document. */
function firstPageOf(page: Frame): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>(resolve =>
        new PerformanceObserver(list => {
          const shown = list.getEntries().find(entry => (entry as LargestContentfulPaint).element?.closest('.text'))
          if (shown) resolve(shown.startTime)
        }).observe({ type: 'largest-contentful-paint', buffered: true }),
      ),
  )
}

declare global {
  var longestPauseMs: number
}

async function longestPause(page: Frame, work: () => Promise<void>): Promise<number> {
  await page.evaluate(() => {
    let last = performance.now()
    globalThis.longestPauseMs = 0
    setInterval(() => {
      const now = performance.now()
      globalThis.longestPauseMs = Math.max(globalThis.longestPauseMs, now - last)
      last = now
    }, 1)
  })
  await work()
  await page.waitForTimeout(AFTERWARDS_MS)
  return page.evaluate(() => globalThis.longestPauseMs)
}

async function untilWhole(page: Frame): Promise<void> {
  await page.locator('.editor-status', { hasText: / of \d/ }).waitFor()
}

async function typeIn(program: StartedProgram, path: string): Promise<number> {
  const page = await program.open(path)
  await untilWhole(page)
  const canvas = page.locator('.docs-canvas')
  // In the middle, where blocks lie on both sides.
  await canvas.evaluate(element => element.scrollTo(0, element.scrollHeight / 2 - element.clientHeight))
  await page.waitForTimeout(200)
  await canvas.click()
  return measureKeys(program.window, page)
}
