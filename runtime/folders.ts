// The folders of the system and of its present user.

import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import type { Folders } from './types'

export function findFolders(resources: string, userData: string): Folders {
  const home = homedir()
  return {
    appData: appDataFolder(),
    userData,
    documents: userFolder(home, 'DOCUMENTS', 'Documents'),
    downloads: userFolder(home, 'DOWNLOAD', 'Downloads'),
    temporary: tmpdir(),
    home,
    resources,
  }
}

/** Where programs keep what belongs to their user. */
export function appDataFolder(): string {
  const home = homedir()
  if (process.platform === 'win32') return process.env.APPDATA ?? join(home, 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support')
  return configFolder(home)
}

function configFolder(home: string): string {
  const chosen = process.env.XDG_CONFIG_HOME
  return chosen && isAbsolute(chosen) ? chosen : join(home, '.config')
}

/** On Linux these folders bear names in the user's language, which a file of the desktop tells. */
function userFolder(home: string, key: string, usualName: string): string {
  const usual = join(home, usualName)
  if (process.platform !== 'linux') return usual
  let text = ''
  try {
    text = readFileSync(join(configFolder(home), 'user-dirs.dirs'), 'utf8')
  } catch {
    return usual
  }
  const value = new RegExp(`^\\s*XDG_${key}_DIR="(.*)"`, 'm').exec(text)?.[1]
  const path = value?.replace(/\\(.)/g, '$1').replace(/^\$HOME(?=\/|$)/, () => home)
  // A folder that the user has removed is written down as the home folder itself.
  return path && isAbsolute(path) && path.replace(/\/+$/, '') !== home ? path.replace(/\/+$/, '') : usual
}
