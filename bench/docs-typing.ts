// Typing in a document of 300 pages beside typing in one of a single page, in the real program: from a key to the frame that shows
// it. And how soon after its page has begun a document shows its first page.

import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { removeFolder, startProgram } from '../test/fakes/program'
import { measureKeys, row } from '../tools/measure'
import { longDocument } from './docx'

const PAGES = 300

interface Times {
  firstPage: number
  key: number
  pages: number
}

export async function bench(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-typing-'))
  // Root starts the program as a user without rights.
  chmodSync(folder, 0o777)
  const short = await typeIn(folder, 'Short.docx', 1)
  const long = await typeIn(folder, 'Long.docx', PAGES)
  await removeFolder(folder)
  row('a key in a document of one page', short.key)
  row(`a key in a document of ${long.pages} pages`, long.key, short.key, 2)
  row('the first page of the short document', short.firstPage)
  row('the first page of the long document', long.firstPage)
}

async function typeIn(folder: string, name: string, pages: number): Promise<Times> {
  const file = join(folder, name)
  writeFileSync(file, await longDocument(pages))
  chmodSync(file, 0o666)
  const program = await startProgram({ userData: join(folder, `user-${pages}`), arguments: [file] })
  const page = await program.page('docs')
  await page.locator('.text p').first().waitFor()
  const firstPage = await page.evaluate(() => performance.now())
  await page.locator('.editor-status', { hasText: / of \d/ }).waitFor()
  const canvas = page.locator('.docs-canvas')
  // In the middle, where blocks lie on both sides.
  await canvas.evaluate(element => element.scrollTo(0, element.scrollHeight / 2 - element.clientHeight))
  await page.waitForTimeout(200)
  await canvas.click()
  const key = await measureKeys(program.window, page)
  const count = await pageCount(page)
  await program.stop()
  return { firstPage, key, pages: count }
}

async function pageCount(page: Frame): Promise<number> {
  return Number(/of (\d+)/.exec(await page.locator('.editor-status').innerText())?.[1])
}
