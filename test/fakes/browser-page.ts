// An empty page in a browser without windows, for code of pages that needs nothing of the program.

import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { startBrowser } from '../../runtime/protocol'
import { buildPageScript } from '../../tools/bundle'
import { ROOT } from '../../tools/prepare.mjs'
import { PATIENCE_MS, connected, readPort, untilThere } from './steered-browser'

type UsePage<Result> = (page: Page) => Promise<Result>

/** A browser for many pages, one after the other or at once; it starts with the first. */
export interface PageBrowser {
  /** `script` is a source file, which runs in the page first, where one is needed. */
  readonly inPage: <Result>(script: string | undefined, use: UsePage<Result>, html?: string) => Promise<Result>
  /** The page of the docs editor without the program around it. */
  readonly inDocsPage: <Result>(use: UsePage<Result>, script?: string) => Promise<Result>
  readonly end: () => Promise<void>
}

/** `scale`: dots of the screen for each pixel of a page. Without it pages are given one, and a size, by who steers them. */
export function pageBrowser(scale?: number): PageBrowser {
  let started: ReturnType<typeof startSteered> | undefined
  const inPage: PageBrowser['inPage'] = async (script, use, html = '<!doctype html>') => {
    const { steered } = await (started ??= startSteered(scale))
    const page = await steered.newPage(scale === undefined ? {} : { viewport: null })
    page.setDefaultTimeout(PATIENCE_MS)
    try {
      await page.setContent(html)
      if (script !== undefined) await page.addScriptTag({ path: await builtScript(script) })
      return await use(page)
    } finally {
      await page.close()
    }
  }
  return {
    inPage,
    inDocsPage: (use, script = 'test/fakes/docs-page.ts') => {
      const [doctype] = readFileSync(join(ROOT, 'modules/docs/index.html'), 'utf8').split('\n')
      return inPage(script, use, doctype)
    },
    end: async () => (await started)?.end(),
  }
}

/** In a browser for this page alone. */
export function inBrowserPage<Result>(script: string | undefined, use: UsePage<Result>): Promise<Result> {
  const browser = pageBrowser()
  return browser.inPage(script, use).finally(browser.end)
}

export function inDocsPage<Result>(use: UsePage<Result>): Promise<Result> {
  const browser = pageBrowser()
  return browser.inDocsPage(use).finally(browser.end)
}

async function startSteered(scale = 1): Promise<{ steered: Browser; end: () => Promise<void> }> {
  const folder = mkdtempSync(join(tmpdir(), 'browser-page-'))
  const fonts = join(ROOT, 'resources/fonts')
  const flags = ['--remote-debugging-port=0', `--force-device-scale-factor=${scale}`]
  const browser = startBrowser({ profileFolder: folder, fonts, isHeadless: true, flags })
  const end = async (): Promise<void> => {
    await browser.end()
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  }
  try {
    const port = await untilThere(() => readPort(folder), 'the browser does not answer')
    return { steered: await connected(port), end }
  } catch (error) {
    await end()
    throw error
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
