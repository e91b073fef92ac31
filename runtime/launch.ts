// Starts the browser. The frame document of its first window is a file, which it loads while it starts, before anybody could serve it.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Browser, startBrowser } from './protocol'
import type { Size } from './types'

export interface LaunchOptions {
  /** The folder with pages and bridge scripts. */
  resources: string
  /** The browser's own. */
  profileFolder: string
  /** Without any window, for tests. */
  isHeadless: boolean
  isDark?: boolean
  /** Of the window that opens with the browser, which makes it smaller where the screen is. */
  firstWindowSize: Size
  /** More flags for the browser. */
  flags?: readonly string[]
}

/** Of the resources. */
export const FONTS_FOLDER = 'fonts'

const FLAGS = [
  '--site-per-process',
  // While its pages are steered, the browser notes where each error was made. React makes some as it loads, and finding their places
  // afterwards would mean to read the whole script again.
  '--js-flags=--no-enable-lazy-source-positions',
  // Nothing in the browser reaches the network by itself.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1',
  // Else it throws away what is pressed before the window's first picture, or takes it for a command of its own: Control+G opened a field
  // for a search in a page, which then got all that was typed.
  '--allow-pre-commit-input',
  // A process less, and the first page a tenth earlier: only traffic with the program itself passes there.
  // And pages keep nothing on the disk but a few words: one that was taken over could fill it, for longer than it lives.
  '--enable-features=NetworkServiceInProcess2,StorageQuotaSettings:PoolSizeBytes/20000000/PoolSizeRatio/0.00001',
]

export function launchBrowser({ resources, profileFolder, isHeadless, isDark, firstWindowSize: size, flags = [] }: LaunchOptions): Browser {
  return startBrowser({
    profileFolder,
    fonts: join(resources, FONTS_FOLDER),
    isHeadless,
    isDark,
    flags: [`--app=${frameAddress(resources)}`, `--window-size=${size.width},${size.height}`, ...FLAGS, ...flags],
  })
}

export function frameAddress(resources: string): string {
  return pathToFileURL(join(resources, 'pages/frame/index.html')).href
}
