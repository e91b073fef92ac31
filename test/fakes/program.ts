// Starts the built program as a user would, without a display, and steers its pages.

import { type ChildProcess, type StdioOptions, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame, Page } from 'playwright-core'
import { BUILD_BRAND } from '../../common'
import { SETTINGS_FILE_NAME, writeAppSettings } from '../../main/files'
import { ROOT } from '../../tools/prepare.mjs'
import { PORT_FILE, attach, pageOf, readPort, runningProfile, untilThere, windowsOf } from './steered-browser'
import { userOf, type User } from './user'

export interface ProgramOptions {
  /** Documents to open, and the like. */
  arguments?: readonly string[]
  /** An empty folder, or one that an earlier start has filled. It is the program's home folder too. */
  userData: string
  /** The program's first file, when it is not the suite itself. */
  main?: string
  /** Of a packaged program, which brings its own Node. */
  launcher?: string
  /** The program speaks English where this names no other language. */
  env?: Record<string, string>
  /** What the user has set earlier. */
  settings?: Record<string, unknown>
}

export interface StartedProgram extends User {
  readonly pid: number
  /** The document around the pages of the first window, for menus, dialogs and keys. */
  readonly window: Page
  /** The first page of this kind, or the one with this number, once it has loaded. */
  page(kind: string, number?: number): Promise<Frame>
  screenshot(path?: string): Promise<Buffer>
  /** Everything that the program has written to its console. */
  output(): string
  /** The files in this folder of the program's own data, but for those that are only half written. */
  keptFiles(folder: string): string[]
  /** Whoever steers pages slows them: from now on nobody does. */
  leaveAlone(): Promise<void>
  /** Resolves with the exit code. */
  readonly ended: Promise<number | null>
  /** Ends it at once, without its questions. */
  stop(): Promise<void>
}

/** The browser has no sandbox under root, so root starts the program as the user without rights, who may be kept out of root's folders. */
const NOBODY = 65_534
const IS_ROOT = process.getuid?.() === 0
const IS_NOBODY = IS_ROOT && mayNobodyRead(join(ROOT, 'build/main/start.js'))
export const HAS_SANDBOX = !IS_ROOT || IS_NOBODY

/** The program's input comes from the test, and closes with it, however that ends. */
const ENDS_WITH_TEST = `data:text/javascript,${encodeURIComponent(`
import { isMainThread } from 'node:worker_threads'
if (isMainThread) process.stdin.once('close', () => process.exit()).resume().unref()`)}`

export async function startProgram(options: ProgramOptions): Promise<StartedProgram> {
  const { userData } = options
  const config = join(userData, 'config')
  const ownData = ownDataFolder(options)
  // The introduction would cover the home screen.
  writeAppSettings(join(ownData, SETTINGS_FILE_NAME), { onboardingSeen: true, ...options.settings })
  // The port of an earlier start.
  for (const name of readdirSync(config)) rmSync(join(config, name, 'browser', PORT_FILE), { force: true })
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
  // Keys that are pressed while the browser still loads the window's document reach nobody.
  await untilThere(() => window.evaluate(() => 'askFrame' in globalThis || undefined), 'the window does not load')
  program.send('the first page may come')
  const page = (kind: string, number?: number): Promise<Frame> => pageOf(browser, kind, number)
  return {
    ...userOf(window, () => page('shell')),
    pid: program.pid!,
    window,
    page,
    screenshot: path => window.screenshot({ path }),
    output: () => output,
    keptFiles: name => {
      const folder = join(ownData, name)
      const names = existsSync(folder) ? readdirSync(folder) : []
      return names.filter(found => !found.endsWith('.tmp')).map(found => join(folder, found))
    },
    ended,
    leaveAlone: () => browser.close(),
    stop: async () => {
      await browser.close()
      program.kill('SIGKILL')
      await ended
      // The browser lives a little longer, and no other may use its folder before that.
      await untilThere(() => runningProfile(config) === undefined || undefined, 'the browser does not end')
    },
  }
}

function mayNobodyRead(path: string): boolean {
  const script = `require('node:fs').accessSync(${JSON.stringify(path)})`
  return spawnSync(process.execPath, ['-e', script], { cwd: '/', uid: NOBODY, gid: NOBODY, stdio: 'ignore' }).status === 0
}

function ownDataFolder({ userData, env }: ProgramOptions): string {
  const { userDataDirName } = BUILD_BRAND
  return join(userData, 'config', env?.DOVETRAIL_DEVELOPMENT ? `${userDataDirName} Dev` : userDataDirName)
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
    page: (kind, number) => pageOf(browser, kind, number),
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
  const [command, ...before] = launcher
    ? [launcher]
    : [process.execPath, '--import', ENDS_WITH_TEST, '--import', join(ROOT, 'test/fakes/held-up/probe.mjs'), '--enable-source-maps', main]
  // It passes over what the browser of an earlier start still removes.
  if (IS_NOBODY) spawnSync('chown', ['-hRf', `${NOBODY}:${NOBODY}`, userData])
  return spawn(command, [...before, ...words], {
    cwd: userData,
    stdio,
    env: {
      ...process.env,
      HOME: userData,
      XDG_CONFIG_HOME: join(userData, 'config'),
      DOVETRAIL_TEST: '1',
      DOVETRAIL_LANG: 'en',
      // A page that is on its way while a test connects would never come, and most tests open one document of a kind.
      DOVETRAIL_PAGES_AHEAD: process.env.DOVETRAIL_PAGES_AHEAD ?? '0',
      ...env,
    },
    ...(IS_NOBODY && { uid: NOBODY, gid: NOBODY }),
  })
}

/** For a user's data and documents. Root starts the program as a user without rights, who has to get into it. */
export function createFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'program-'))
  chmodSync(folder, 0o777)
  return folder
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

/** The environment of a program whose browser believes in a second screen, on the right. */
export function twoScreens(folder: string): Record<string, string> {
  const path = join(folder, 'browser-with-two-screens')
  const screens = "'--screen-info={0,0 1600x1200}{1600,0 1280x800}'"
  const browser = '$(command -v /usr/lib/chromium/chromium chromium google-chrome | head -1)'
  writeFileSync(path, `#!/bin/sh\nexec "${browser}" ${screens} "$@"\n`, { mode: 0o755 })
  return { DOVETRAIL_BROWSER: path }
}
