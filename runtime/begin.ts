// The first moments of the program. Its browser needs longest to start, so that is done before the rest of the program is loaded.

import { once } from 'node:events'
import { join } from 'node:path'
import { appDataFolder } from './folders'
import { type Lock, createLock } from './lock'
import type { Browser } from './protocol'
import { type LaunchOptions, launchBrowser } from './launch'
import { BROWSER_FOLDER, findStatePlace } from './state-place'
import type { Size } from './types'

export { StillEndingError } from './lock'
export { BrowserStartError } from './protocol'

export interface RuntimeOptions {
  /** What is shipped beside the program. */
  resources: string
  /** As the user knows it: in the keyring, for one. */
  name: string
  /** Of the window that opens first, so that it does not change before the user's eyes. */
  windowSize: Size
  /** Where the program keeps what belongs to its user, in the system's folder for that or elsewhere. */
  userDataFolder: (appData: string, isPackaged: boolean) => string
  /** Whether the user has chosen dark windows, by what the program keeps in that folder. */
  isDark?: (userData: string) => boolean
}

/** What `createRuntime` goes on with. */
export interface Beginning {
  name: string
  isPackaged: boolean
  userData: string
  lock: Lock
  launch: LaunchOptions
  /** None when another copy of the program runs already. */
  browser?: Browser
  /** A test that has started the program says when it can steer the pages. */
  firstPageAfter?: Promise<unknown>
}

/**
 * "1" runs the program without a display, "window" with one. Both open a port by which tests steer the pages; it gives full
 * control to every program of the machine.
 */
const TEST_MODE = process.env.DOVETRAIL_TEST

const IS_PACKAGED = process.env.DOVETRAIL_DEVELOPMENT !== '1'

export async function begin(options: RuntimeOptions): Promise<Beginning> {
  const userData = userDataOf(options)
  const place = await findStatePlace(userData)
  const lock = createLock(place)
  const launch = { ...launchOptions(options, join(place, BROWSER_FOLDER)), isDark: options.isDark?.(userData) }
  const browser = (await lock.claim()) ? launchBrowser(launch) : undefined
  const firstPageAfter = TEST_MODE && process.connected ? once(process, 'message') : undefined
  return { name: options.name, isPackaged: IS_PACKAGED, userData, lock, launch, browser, firstPageAfter }
}

export function userDataOf({ userDataFolder }: RuntimeOptions): string {
  return userDataFolder(appDataFolder(), IS_PACKAGED)
}

export function launchOptions({ resources, name, windowSize }: RuntimeOptions, profileFolder: string): LaunchOptions {
  return {
    resources,
    profileFolder,
    isHeadless: TEST_MODE === '1',
    firstWindowSize: windowSize,
    flags: [
      // By this name the desktop knows whose windows they are.
      `--class=${name}`,
      ...(TEST_MODE ? ['--remote-debugging-port=0'] : []),
    ],
  }
}
