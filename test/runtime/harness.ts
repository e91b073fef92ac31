// The runtime in the test's own process, without a display, with a tiny page whose bridge offers the whole link.

import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame, Page } from 'playwright-core'
import { LiveScreen, type ScreenOptions } from '../../runtime/screen'
import type { AppWindow, PageOptions } from '../../runtime'
import type { PageLink } from '../../runtime/bridge'
import { buildBridge, buildForNode, buildFrame, buildPageFolder } from '../../tools/bundle'
import { removeFolder } from '../fakes/program'
import { attach, pageOf, readPort, untilThere, windowsOf } from '../fakes/steered-browser'

declare global {
  /** What the test page's bridge publishes. */
  var bridge: PageLink
}

export interface TestScreen {
  readonly screen: LiveScreen
  /** Where the browser can be steered. */
  readonly port: Promise<number>
  /** A window with the test page as its own. */
  openWindow(page?: Partial<PageOptions>): Promise<AppWindow>
  /** The same, with what steers its page and its frame document from outside. */
  open(page?: Partial<PageOptions>): Promise<{ window: AppWindow; frame: Frame; document: Page }>
  frameOf(kind: string, number?: number): Promise<Frame>
  /** Whoever steers a page slows it: from now on nobody does. */
  leaveAlone(): Promise<void>
  end(): Promise<void>
}

const SIZE = { width: 900, height: 700 }

/** Built once for all tests of the process. */
let resources: Promise<string> | undefined

export async function startScreen(options: Partial<ScreenOptions> = {}): Promise<TestScreen> {
  const profile = mkdtempSync(join(tmpdir(), 'runtime-test-'))
  const built = await (resources ??= buildTestPages())
  const port = untilThere(() => readPort(profile), 'the browser does not answer')
  const client = port.then(attach)
  const screen = new LiveScreen({
    resources: built,
    firstWindowSize: SIZE,
    profileFolder: profile,
    isHeadless: true,
    flags: ['--remote-debugging-port=0'],
    firstPageAfter: client.then(browser => untilThere(() => windowsOf(browser)[0], 'no window opens')),
    ...options,
  })
  screen.start()
  const openWindow = (page?: Partial<PageOptions>): Promise<AppWindow> =>
    screen.windows.open({ title: 'Test', ...SIZE, minWidth: 500, minHeight: 400, page: testPage(page) })
  return {
    screen,
    port,
    openWindow,
    open: async page => {
      const window = await openWindow(page)
      const frame = await pageOf(await client, page?.kind ?? 'own')
      return { window, document: frame.page(), frame }
    },
    frameOf: async (kind, number) => pageOf(await client, kind, number),
    leaveAlone: async () => (await client).close(),
    end: async () => {
      await (await client).close()
      await screen.end()
      await removeFolder(profile)
    },
  }
}

export function testPage(page: Partial<PageOptions> = {}): PageOptions {
  return {
    kind: 'own',
    folder: 'pages/test',
    bridge: 'bridge/bridge.js',
    channels: ['test:ask', 'test:tell', 'test:loaded', 'test:scheme'],
    ...page,
  }
}

/** A program of its own, as `tools/build.ts` makes one; answers its folder. */
export async function buildTestProgram(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'runtime-program-'))
  chmodSync(folder, 0o755)
  writeFileSync(join(folder, 'package.json'), '{ "type": "module", "version": "1.0.0" }')
  await Promise.all([
    buildForNode({ start: 'test/runtime/program/main.ts' }, join(folder, 'build/main')),
    buildTestPages(join(folder, 'build/resources')),
  ])
  return folder
}

async function buildTestPages(folder = mkdtempSync(join(tmpdir(), 'runtime-pages-'))): Promise<string> {
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  await Promise.all([
    buildBridge('test/runtime/program/bridge.ts', join(folder, 'bridge')),
    buildPageFolder('test/runtime/program/page', join(folder, 'pages/test')),
    buildFrame(join(folder, 'pages/frame')),
  ])
  writeFileSync(join(folder, 'pages/test/large.txt'), 'x'.repeat(1_000_000))
  mkdirSync(join(folder, 'fonts'))
  writeFileSync(join(folder, 'fonts/own.ttf'), 'font')
  writeFileSync(join(folder, 'pages/test/nested.js'), `parent.postMessage(typeof RTCPeerConnection, '*')`)
  return folder
}
