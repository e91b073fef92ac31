// Hands addresses and files to the system's other programs.

import { spawn } from 'node:child_process'
import { closeSync, openSync, readFileSync, rmSync } from 'node:fs'
import { access } from 'node:fs/promises'
import { randomUUID } from 'node:crypto'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runProgram } from './run-program'
import type { Screen } from './screen'
import { readSystemProxy } from './system-proxy'
import { moveToTrash, trashFolderToShow } from './trash'
import type { Desktop } from './types'

/** Some openers stay until the opened program ends. One that has said nothing for this long has done its work. */
const OPENED_AFTER_MS = 4_000

/** `tellUnopened` gives the user an address or a path that no program of the system takes, to open it by himself. */
export function createDesktop(screen: Screen, tellUnopened: (place: string) => Promise<void>): Desktop {
  return {
    openUrl(url) {
      const { href } = new URL(url)
      return open(href).catch(() => tellUnopened(href))
    },
    async openPath(path) {
      await access(path)
      await open(path)
    },
    async reveal(path, isAsked = true) {
      await access(path)
      if (process.platform === 'darwin') await runProgram('open', ['-R', path])
      // The file manager of Windows answers 1 when all went well.
      else if (process.platform === 'win32') startExplorer(`/select,"${path}"`)
      else {
        const shown = showInFileManager(path).catch(() => open(dirname(path)))
        await (isAsked ? shown.catch(() => tellUnopened(path)) : shown)
      }
    },
    trash: moveToTrash,
    async openTrash() {
      if (process.platform === 'win32') startExplorer('shell:RecycleBinFolder')
      else await open(await trashFolderToShow())
    },
    readProxy: readSystemProxy,
    setColorScheme: scheme => screen.setColorScheme(scheme),
    // Asked late: it takes 20 ms, which the start of the program can do without.
    get locale() {
      return new Intl.DateTimeFormat().resolvedOptions().locale
    },
  }
}

function startExplorer(argument: string): void {
  spawn('explorer.exe', [argument], { windowsVerbatimArguments: true, detached: true }).unref()
}

function open(target: string): Promise<void> {
  if (process.platform === 'darwin') return startOpener('open', [target])
  // `start` would need a shell, which reads signs in addresses as its own.
  if (process.platform === 'win32') return startOpener('rundll32.exe', ['url.dll,FileProtocolHandler', target])
  return startOpener('xdg-open', [target])
}

/** The opened program lives on by itself, so what it says goes to a file: a pipe would break and end it when this program ends. */
function startOpener(name: string, args: readonly string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const log = join(tmpdir(), `open-${randomUUID()}.log`)
    const said = openSync(log, 'wx', 0o600)
    const child = spawn(name, args, { detached: true, stdio: ['ignore', 'ignore', said], windowsHide: true })
    const timer = setTimeout(() => finish(), OPENED_AFTER_MS)
    const finish = (failure?: string): void => {
      clearTimeout(timer)
      const message = failure === undefined ? '' : readFileSync(log, 'utf8').trim() || failure
      rmSync(log, { force: true })
      child.unref()
      if (failure === undefined) resolve()
      else reject(new Error(message))
    }
    closeSync(said)
    child.once('error', error => finish(error.message))
    child.once('exit', code => finish(code === 0 ? undefined : `${name} has failed (${code})`))
  })
}

async function showInFileManager(path: string): Promise<void> {
  // This program parts several addresses by commas.
  const address = pathToFileURL(path).href.replaceAll(',', '%2C')
  await runProgram(
    'dbus-send',
    [
      '--session',
      '--print-reply',
      '--dest=org.freedesktop.FileManager1',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      `array:string:${address}`,
      'string:',
    ],
    { timeoutMs: 10_000 },
  )
}
