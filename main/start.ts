// The program's first lines.

import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { activeBrand } from '../common'
import { begin } from '../runtime/begin'
import { SHELL_SIZE } from './shell/window-size'

try {
  const { productName, userDataDirName } = activeBrand()
  const beginning = await begin({
    resources: fileURLToPath(new URL('../resources', import.meta.url)),
    name: productName,
    windowSize: SHELL_SIZE,
    userDataFolder: (appData, isPackaged) =>
      isPackaged ? join(appData, userDataDirName) : process.env.DOVETRAIL_USER_DATA || join(appData, `${userDataDirName} Dev`),
  })
  const { startSuite } = await import('./suite')
  await startSuite(beginning)
} catch (error) {
  console.error('The program cannot start:', error)
  process.exit(1)
}
