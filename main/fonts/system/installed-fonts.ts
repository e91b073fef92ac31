// The fonts that documents may use on this machine.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { PLATFORM } from '../../../common'
import { fontFolders } from './folders'
import { SystemFonts, type SystemFontsOptions } from './system-fonts'

/** What threads are told, to find the same fonts. */
export interface FontPlaces {
  /** The program's own. */
  resources: string
  /** Keeps what is known of the fonts from run to run. */
  cacheFolder?: string
}

/** The fonts that go with the program. */
export function shippedFonts(resources: string): string {
  return join(resources, 'fonts')
}

/**
 * The program's own fonts are among them on Linux, where the browser finds them by their names as well. They come first: of two versions of
 * a face the browser takes the newer one.
 */
export function installedFontPlaces({ resources, cacheFolder }: FontPlaces): SystemFontsOptions {
  const own = PLATFORM === 'linux' ? [shippedFonts(resources)] : []
  return { folders: [...own, ...fontFolders(homedir()).installed], cacheFolder }
}

export function installedFonts(places: FontPlaces): SystemFonts {
  return new SystemFonts(installedFontPlaces(places))
}
