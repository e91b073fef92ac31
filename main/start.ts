// The program's first lines.

import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { activeBrand } from '../common'
import { SETTINGS_FILE_NAME, readAppSettings } from './files/settings'
import { BrowserStartError, type RuntimeOptions, begin } from '../runtime/begin'

// Tried by the updater before a new version takes the place of the old one.
if (process.argv.includes('--self-test')) {
  await import('./suite')
  process.exit()
}

const { productName, userDataDirName } = activeBrand()
const options: RuntimeOptions = {
  resources: fileURLToPath(new URL('../resources', import.meta.url)),
  name: productName,
  windowSize: { width: 1360, height: 900 },
  userDataFolder: (appData, isPackaged) =>
    isPackaged ? join(appData, userDataDirName) : process.env.DOVETRAIL_USER_DATA || join(appData, `${userDataDirName} Dev`),
  isDark: userData => readAppSettings(join(userData, SETTINGS_FILE_NAME)).theme === 'dark',
}

try {
  const beginning = await begin(options)
  const { startSuite } = await import('./suite')
  await startSuite(beginning)
} catch (error) {
  // What is missing on the computer needs no list of the program's functions.
  console.error('The program cannot start:', error instanceof BrowserStartError ? error.message : error)
  const { tellFailedStart } = await import('./shell')
  // Without a browser or a display nothing can be shown.
  await tellFailedStart(options, error).catch(() => undefined)
  process.exit(1)
}
