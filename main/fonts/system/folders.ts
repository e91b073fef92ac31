// Where each system keeps its fonts.

import { delimiter, join } from 'node:path'
import { PLATFORM, type Platform } from '../../../common'

export interface FontFolders {
  /** Fonts that are installed for every program, in the order in which they are searched. */
  installed: readonly string[]
  /** Fonts that pages do not find by name: the system's reserve, and what an office suite keeps to itself. */
  hidden: readonly string[]
  /** Folders whose subfolders each have a folder "CloudFonts", with one for each family that such a suite has fetched. */
  cloudCaches: readonly string[]
}

/** The CJK faces of macOS lie here. They count as installed, since programs may use them. */
const MAC_ASSETS = ['/System/Library/AssetsV2/com_apple_MobileAsset_Font7', '/System/Library/AssetsV2/com_apple_MobileAsset_Font6']
const MAC_SUBSETS = '/System/Library/PrivateFrameworks/FontServices.framework/Versions/A/Resources/Fonts/Subsets'
const MAC_OFFICE = ['Microsoft PowerPoint', 'Microsoft Word', 'Microsoft Excel'].map(
  program => `/Applications/${program}.app/Contents/Resources/DFonts`,
)

/** Paths that do not begin at the root lie in the user's home. */
const FOLDERS: Record<Platform, FontFolders> = {
  mac: {
    installed: ['/System/Library/Fonts', '/System/Library/Fonts/Supplemental', '/Library/Fonts', 'Library/Fonts', ...MAC_ASSETS],
    hidden: [...MAC_OFFICE, ...MAC_ASSETS, MAC_SUBSETS],
    cloudCaches: ['Library/Group Containers/UBF8T346G9.Office/FontCache'],
  },
  windows: {
    installed: ['C:\\Windows\\Fonts', 'AppData/Local/Microsoft/Windows/Fonts'],
    hidden: [],
    cloudCaches: ['AppData/Local/Microsoft/FontCache'],
  },
  linux: { installed: ['/usr/share/fonts', '/usr/local/share/fonts', '.fonts', '.local/share/fonts'], hidden: [], cloudCaches: [] },
}

/** The environment may name others, as tests do, which have to find the same fonts everywhere. */
export function fontFolders(home: string): FontFolders {
  const named = process.env.DOVETRAIL_FONTS
  if (named) return { installed: named.split(delimiter), hidden: [], cloudCaches: [] }
  const inHome = (path: string): string => (/^(?:\/|[A-Z]:)/.test(path) ? path : join(home, path))
  const { installed, hidden, cloudCaches } = FOLDERS[PLATFORM]
  return { installed: installed.map(inHome), hidden: hidden.map(inHome), cloudCaches: cloudCaches.map(inHome) }
}
