// An empty page in a browser without windows, for code of pages that needs nothing of the program.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { startBrowser } from '../../runtime/protocol'
import { buildPageScript } from '../../tools/bundle'
import { readPort, untilThere } from './program'

/** `script` is a source file, which runs in the page first, where one is needed. */
export async function inBrowserPage<Result>(script: string | undefined, use: (page: Page) => Promise<Result>): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), 'browser-page-'))
  const browser = startBrowser({ profileFolder: folder, isHeadless: true, flags: ['--remote-debugging-port=0'] })
  try {
    const port = await untilThere(() => readPort(folder), 'the browser does not answer')
    const steered = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const page = await steered.newPage()
    if (script !== undefined) {
      await buildPageScript(script, join(folder, 'script'))
      await page.addScriptTag({ path: join(folder, 'script', script.replace(/^.*\/|\.ts$/g, '') + '.js') })
    }
    return await use(page)
  } finally {
    await browser.end()
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}
