// Starts the built program as a user would, without a display, and steers its pages.

import { type ChildProcess, type StdioOptions, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, lstatSync, mkdirSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, type Frame, type Page, chromium } from 'playwright-core'
import { BUILD_BRAND } from '../../common'
import { SETTINGS_FILE_NAME, writeAppSetting } from '../../main/files'
import { ROOT } from '../../tools/prepare.mjs'

export interface ProgramOptions {
  /** Documents to open, and the like. */
  arguments?: readonly string[]
  /** An empty folder, or one that an earlier start has filled. It is the program's home folder too. */
  userData: string
  /** The program's first file, when it is not the suite itself. */
  main?: string
  /** Of a packaged program, which brings its own Node. */
  launcher?: string
  env?: Record<string, string>
  /** Greeted by the introduction, which covers the home screen. */
  isNewUser?: boolean
}

export interface StartedProgram {
  readonly pid: number
  /** The document around the pages of the first window, for menus, dialogs and keys. */
  readonly window: Page
  /** The first page of this kind, or the one with this number, once it has loaded. */
  page(kind: string, number?: number): Promise<Frame>
  screenshot(path?: string): Promise<Buffer>
  /** Everything that the program has written to its console. */
  output(): string
  /** Resolves with the exit code. */
  readonly ended: Promise<number | null>
  /** Ends it at once, without its questions. */
  stop(): Promise<void>
}

/** In its profile the browser tells here by which port it is steered. */
const PORT_FILE = 'DevToolsActivePort'

/** The browser has no sandbox under root, so root starts the program as the user without rights. */
const NOBODY = 65_534
const IS_ROOT = process.getuid?.() === 0

const START_TIMEOUT_MS = 60_000

/** The program's input comes from the test, and closes with it, however that ends. */
const ENDS_WITH_TEST = `data:text/javascript,${encodeURIComponent(`
import { isMainThread } from 'node:worker_threads'
if (isMainThread) process.stdin.once('close', () => process.exit()).resume().unref()`)}`

export async function startProgram(options: ProgramOptions): Promise<StartedProgram> {
  const { userData } = options
  const config = join(userData, 'config')
  mkdirSync(config, { recursive: true })
  // The port of an earlier start.
  for (const name of readdirSync(config)) rmSync(join(config, name, 'browser', PORT_FILE), { force: true })
  if (!options.isNewUser) passIntroduction(options)
  const program = spawnProgram(options, ['pipe', 'pipe', 'pipe', 'ipc'])
  let output = ''
  for (const stream of [program.stdout!, program.stderr!]) stream.on('data', (text: Buffer) => (output += text.toString()))
  const ended = new Promise<number | null>(resolve => void program.once('exit', resolve))

  const port = await untilThere(() => {
    if (program.exitCode !== null) throw new Error(`the program has ended:\n${output}`)
    const profile = runningProfile(config)
    return profile === undefined ? undefined : readPort(profile)
  }, 'the browser does not answer')
  const browser = await attach(port)
  const window = await untilThere(() => windowsOf(browser)[0], 'no window opens')
  program.send('the first page may come')
  return {
    pid: program.pid!,
    window,
    page: (kind, number = 1) => pageOf(browser, kind, number),
    screenshot: path => window.screenshot({ path }),
    output: () => output,
    ended,
    stop: async () => {
      await browser.close()
      program.kill('SIGKILL')
      await ended
      // The browser lives a little longer, and no other may use its folder before that.
      await untilThere(() => runningProfile(config) === undefined || undefined, 'the browser does not end')
    },
  }
}

function passIntroduction({ userData, env }: ProgramOptions): void {
  const { userDataDirName } = BUILD_BRAND
  const settings = join(userData, 'config', env?.DOVETRAIL_DEVELOPMENT ? `${userDataDirName} Dev` : userDataDirName, SETTINGS_FILE_NAME)
  writeAppSetting(settings, 'onboardingSeen', true)
}

/** A program that has started itself. */
export async function attachAgain(userData: string): Promise<Pick<StartedProgram, 'page' | 'stop'>> {
  const config = join(userData, 'config')
  const browser = await untilThere(async () => {
    const profile = runningProfile(config)
    const port = profile === undefined ? undefined : readPort(profile)
    // The file may still name the port of the start before.
    return port === undefined ? undefined : attach(port).catch(() => undefined)
  }, 'the browser does not answer')
  return {
    page: (kind, number = 1) => pageOf(browser, kind, number),
    stop: async () => {
      const session = await browser.newBrowserCDPSession()
      await session.send('Browser.close').catch(() => undefined)
      await untilThere(() => runningProfile(config) === undefined || undefined, 'the browser does not end')
    },
  }
}

/** A start that finds the program running, and ends. Answers its exit code. */
export async function startAgain(options: ProgramOptions): Promise<number | null> {
  const [code] = (await once(spawnProgram(options, 'pipe'), 'exit')) as [number | null]
  return code
}

function spawnProgram(options: ProgramOptions, stdio: StdioOptions): ChildProcess {
  const { userData, main = join(ROOT, 'build/main/start.js'), launcher, env, arguments: words = [] } = options
  const [command, ...before] = launcher ? [launcher] : [process.execPath, '--import', ENDS_WITH_TEST, '--enable-source-maps', main]
  // It passes over what the browser of an earlier start still removes.
  if (IS_ROOT) spawnSync('chown', ['-hRf', `${NOBODY}:${NOBODY}`, userData])
  return spawn(command, [...before, ...words], {
    cwd: userData,
    stdio,
    env: { ...process.env, HOME: userData, XDG_CONFIG_HOME: join(userData, 'config'), DOVETRAIL_TEST: '1', ...env },
    ...(IS_ROOT && { uid: NOBODY, gid: NOBODY }),
  })
}

/** No page may be on its way just then: it would never come. */
export function attach(port: number): Promise<Browser> {
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true })
}

export function windowsOf(browser: Browser): Page[] {
  return browser.contexts().flatMap(context => context.pages().filter(page => page.url().startsWith('file:')))
}

export async function pageOf(browser: Browser, kind: string, number = 1): Promise<Frame> {
  const start = `https://${kind}-${number}.test/`
  const frame = await untilThere(
    () =>
      windowsOf(browser)
        .flatMap(window => window.frames())
        .find(found => found.url().startsWith(start)),
    `there is no page of the kind "${kind}"`,
  )
  await frame.waitForLoadState('load')
  return frame
}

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

export async function untilThere<Found>(find: () => Found | undefined | Promise<Found | undefined>, failure: string): Promise<Found> {
  const end = Date.now() + START_TIMEOUT_MS
  for (;;) {
    const found = await find()
    if (found !== undefined) return found
    if (Date.now() > end) throw new Error(failure)
    await new Promise(resolve => setTimeout(resolve, 20))
  }
}

/** The browser's last processes may still write for a moment. */
export async function removeFolder(folder: string): Promise<void> {
  const remove = (): true | undefined => {
    try {
      rmSync(folder, { recursive: true, force: true })
      return true
    } catch {
      return undefined
    }
  }
  await untilThere(remove, `${folder} cannot be removed`)
}
