// Where each system keeps its fonts.

import { join } from 'node:path'
import { PLATFORM, type Platform } from '../../common'

/** Folders in the order in which they are searched; the ones in the user's home are given below it. */
const FOLDERS: Record<Platform, { system: readonly string[]; own: readonly string[] }> = {
  mac: {
    system: ['/System/Library/Fonts', '/System/Library/Fonts/Supplemental', '/Library/Fonts'],
    own: ['Library/Fonts'],
  },
  windows: { system: ['C:\\Windows\\Fonts'], own: ['AppData/Local/Microsoft/Windows/Fonts'] },
  linux: { system: ['/usr/share/fonts', '/usr/local/share/fonts'], own: ['.fonts', '.local/share/fonts'] },
}

/** Fonts that macOS fetches when a program first asks for them; the CJK faces lie there. */
const FETCHED_BY_MAC = ['/System/Library/AssetsV2/com_apple_MobileAsset_Font7', '/System/Library/AssetsV2/com_apple_MobileAsset_Font6']

/** Folders whose fonts every program finds by name. */
export function fontDirs(home: string, platform = PLATFORM): string[] {
  const { system, own } = FOLDERS[platform]
  return [...system, ...own.map(folder => join(home, folder))]
}

/** Those, and the fonts that the system has in store. */
export function allFontDirs(home: string, platform = PLATFORM): string[] {
  return [...fontDirs(home, platform), ...(platform === 'mac' ? FETCHED_BY_MAC : [])]
}
