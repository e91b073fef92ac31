// An empty page in a browser without windows, for code of pages that needs nothing of the program.

import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { startBrowser } from '../../runtime/protocol'
import { buildPageScript } from '../../tools/bundle'
import { ROOT } from '../../tools/prepare.mjs'
import { readPort, untilThere } from './steered-browser'

/** The page of the docs editor without the program around it. */
export function inDocsPage<Result>(use: (page: Page) => Promise<Result>): Promise<Result> {
  const [doctype] = readFileSync(join(ROOT, 'modules/docs/index.html'), 'utf8').split('\n')
  return inBrowserPage('test/fakes/docs-page.ts', use, doctype)
}

/** `script` is a source file, which runs in the page first, where one is needed. */
export async function inBrowserPage<Result>(
  script: string | undefined,
  use: (page: Page) => Promise<Result>,
  html = '<!doctype html>',
): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), 'browser-page-'))
  const browser = startBrowser({ profileFolder: folder, isHeadless: true, flags: ['--remote-debugging-port=0'] })
  try {
    const port = await untilThere(() => readPort(folder), 'the browser does not answer')
    const steered = await connected(`http://127.0.0.1:${port}`)
    const page = await steered.newPage()
    await page.setContent(html)
    if (script !== undefined) await page.addScriptTag({ path: await builtScript(script) })
    return await use(page)
  } finally {
    await browser.end()
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}

/** Built once for all pages of the process. */
const scripts = new Map<string, Promise<string>>()

function builtScript(source: string): Promise<string> {
  const build = async (): Promise<string> => {
    const folder = mkdtempSync(join(tmpdir(), 'page-script-'))
    process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
    await buildPageScript(source, folder)
    return join(folder, `${basename(source, '.ts')}.js`)
  }
  const built = scripts.get(source) ?? build()
  scripts.set(source, built)
  return built
}

/** Whoever connects while the browser's own first page is on its way waits for ever. */
async function connected(address: string): Promise<Browser> {
  for (let tries = 5; ; tries--) {
    try {
      return await chromium.connectOverCDP(address, { timeout: 6000 })
    } catch (error) {
      if (tries === 1) throw error
    }
  }
}
