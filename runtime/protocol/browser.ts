// Finds the installed Chromium, starts it and ends it.

import { spawn } from 'node:child_process'
import {
  accessSync,
  constants,
  lstatSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  statfsSync,
  writeFileSync,
} from 'node:fs'
import { hostname } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { type Session, connect } from './client'
import { ownFonts } from './own-fonts'

export interface BrowserOptions {
  /** Where the browser keeps its state; one browser at a time for each folder. */
  profileFolder: string
  /** A folder with fonts that its pages find beside those of the system. */
  fonts?: string
  /** Without any window: for printing and for tests. */
  isHeadless: boolean
  /** The window is dark before its page has been painted. */
  isDark?: boolean
  flags?: readonly string[]
}

export interface BrowserEnd {
  /** A line about the reason; nothing when it was asked to end or its last window was closed. */
  failure?: string
  /** Another browser has its profile folder. */
  isFolderInUse: boolean
}

export interface Browser {
  readonly session: Session
  readonly ended: Promise<BrowserEnd>
  /** Ends it without asking any page. */
  end(): Promise<void>
}

export class BrowserStartError extends Error {
  override readonly name = 'BrowserStartError'
}

const PLACES: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  // The package's own program comes first: the `chromium` on the path is a shell script that takes its time.
  linux: ['/usr/lib/chromium/chromium', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'],
  darwin: ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(name => `/Applications/${name}.app/Contents/MacOS/${name}`),
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LocalAppData'].flatMap(name => {
    const folder = process.env[name]
    const programs = ['Chromium/Application/chrome.exe', 'Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe']
    return folder ? programs.map(program => join(folder, program)) : []
  }),
}

const FLAGS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  // Sandboxed frames stay in the process of their page: in one of their own, scripts now and then ran before they had lost their calls.
  '--disable-features=Translate,MediaRouter,OptimizationHints,DialMediaRouteProvider,IsolateSandboxedIframes',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  // One window may start what another plays, such as a film for an audience.
  '--autoplay-policy=no-user-gesture-required',
  // No bubble about unusual flags.
  '--test-type',
]

/** On Linux the toolkit's theme rules the colour of an empty window, and no flag does. This one is part of the toolkit. */
const DARK = { GTK_THEME: 'Adwaita:dark' }

/** What the browser needs in shared memory; containers often have 64 MB. */
const SHARED_MEMORY_BYTES = 1 << 30

const END_TIMEOUT_MS = 3_000

/** As much of the browser's own words as its last complaint needs. */
const SAID_LENGTH = 10_000

/** A process that outlives the browser may keep its output open. */
const LAST_WORDS_MS = 500

/**
 * Where it notes which pages are open, with all that stands in their text fields, to open them again after a restart. Nobody does that
 * here, and the words of documents would stay readable there.
 */
const SESSIONS = ['Sessions', 'Sessions_Encrypted']

/** The browser's exit code for this. */
const FOLDER_IN_USE = 21

/** Resolves at once: calls wait in the pipe until the browser reads them. */
export function startBrowser({ profileFolder, fonts, isHeadless, isDark = false, flags = [] }: BrowserOptions): Browser {
  if (!isHeadless && !hasDisplay())
    throw new BrowserStartError(
      'There is no display to open a window on. Start it in a desktop session, or give it a display with "xvfb-run".',
    )
  keepNoSessions(profileFolder)
  const child = spawn(findBrowser(), [...FLAGS, ...machineFlags(isHeadless), `--user-data-dir=${profileFolder}`, ...flags], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env: { ...environment(), ...(isDark && DARK), ...(fonts !== undefined && ownFonts(fonts, profileFolder)) },
  })
  const session = connect(child.stdio[4] as Readable, child.stdio[3] as Writable)
  // The browser hangs up when it is sent too much at once. Then nobody can end it any more, and it would outlive the program.
  child.stdio[4]!.once('close', () => setTimeout(() => child.kill('SIGKILL'), END_TIMEOUT_MS).unref())
  let said = ''
  child.stderr!.setEncoding('utf8').on('data', (text: string) => (said = (said + text).slice(-SAID_LENGTH)))
  const isSilent = new Promise(resolve => child.stderr!.once('close', resolve))
  let isAsked = false
  const ended = new Promise<BrowserEnd>(resolve => {
    child.once('error', error => resolve({ failure: error.message, isFolderInUse: false }))
    child.once('exit', async (code, signal) => {
      const isFolderInUse = code === FOLDER_IN_USE
      if (isAsked || code === 0) return resolve({ isFolderInUse })
      await Promise.race([isSilent, wait(LAST_WORDS_MS)])
      resolve({ failure: `the browser has ended unexpectedly (${signal ?? `code ${code}`})${lastComplaint(said)}`, isFolderInUse })
    })
  })
  return {
    session,
    ended,
    end: async () => {
      isAsked = true
      session.send('Browser.close').catch(() => undefined)
      const timer = setTimeout(() => child.kill('SIGKILL'), END_TIMEOUT_MS)
      await ended
      clearTimeout(timer)
    },
  }
}

/**
 * Ends the browser that has the folder, on Linux. One that had hung up when its program was killed stays for ever, and no other could
 * start. Whoever calls this knows that the folder is his.
 */
export function endForgotten(profileFolder: string): void {
  try {
    const [, host, id] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profileFolder, 'SingletonLock'))) ?? []
    // By now the number may be that of another program.
    const isBrowser = readFileSync(`/proc/${id}/cmdline`, 'utf8').split('\0').includes(`--user-data-dir=${profileFolder}`)
    if (host === hostname() && isBrowser) process.kill(Number(id), 'SIGKILL')
  } catch {
    // The browser has gone meanwhile.
  }
}

/** Where a file stands in place of a folder, nothing can be put. */
function keepNoSessions(profileFolder: string): void {
  try {
    const folder = join(profileFolder, 'Default')
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    for (const path of SESSIONS.map(name => join(folder, name))) {
      if (lstatSync(path, { throwIfNoEntry: false })?.isFile()) continue
      rmSync(path, { recursive: true, force: true })
      writeFileSync(path, '')
    }
  } catch (error) {
    // The browser itself says what is wrong with its folder.
    console.warn('the browser may keep what is typed:', error)
  }
}

/**
 * What made it end, such as a missing sandbox, stands in its last line of the worst kind. Where a session has no message bus it complains
 * of that all the time.
 */
function lastComplaint(said: string): string {
  const last = (kind: string): string | undefined => [...said.matchAll(new RegExp(`:${kind}:(?!dbus)[^\\]\\n]*\\] (.+)`, 'g'))].at(-1)?.[1]
  const complaint = last('FATAL') ?? last('ERROR')
  return complaint ? `: ${complaint}` : ''
}

function machineFlags(isHeadless: boolean): string[] {
  const flags = isHeadless ? ['--headless=new'] : []
  if (process.platform !== 'linux') return flags
  // The sandbox cannot be set up by root; for everybody else it stays on.
  if (process.getuid?.() === 0) flags.push('--no-sandbox')
  if (!hasSharedMemory()) flags.push('--disable-dev-shm-usage')
  return flags
}

/** Under a locale without UTF-8 the browser cannot open files whose names have letters beyond ASCII. */
function environment(): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG } = process.env
  const isUnicode = process.platform !== 'linux' || /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')
  return isUnicode ? process.env : { ...process.env, LC_ALL: 'C.UTF-8' }
}

function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

function hasSharedMemory(): boolean {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm')
    return bavail * bsize >= SHARED_MEMORY_BYTES
  } catch {
    return false
  }
}

function findBrowser(): string {
  const chosen = process.env.DOVETRAIL_BROWSER
  const folders = (process.env.PATH ?? '').split(delimiter)
  const found = [...(chosen ? [chosen] : []), ...(PLACES[process.platform] ?? [])]
    .flatMap(name => (/[\\/]/.test(name) ? [name] : folders.map(folder => join(folder, name))))
    .find(isProgram)
  if (chosen && !found?.endsWith(chosen)) console.warn(`DOVETRAIL_BROWSER names no program: ${chosen}`)
  if (!found) throw new BrowserStartError('No Chromium-based browser is installed; on Debian, install the package "chromium".')
  return found
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
