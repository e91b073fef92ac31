// Which system this runs on, asked the same way in the main process and in a page.

export type Platform = 'mac' | 'windows' | 'linux'

export const PLATFORM: Platform = platformOf(globalThis.process?.platform ?? globalThis.navigator?.platform ?? '')

function platformOf(name: string): Platform {
  if (/^(darwin|mac)/i.test(name)) return 'mac'
  return /^win/i.test(name) ? 'windows' : 'linux'
}
