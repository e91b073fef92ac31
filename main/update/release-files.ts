// Which file of a release is for this system, and which of two versions is the newer one.

import type { Feed, Release, ReleaseFile } from './feed'

/** What the program replaces itself with. */
export function packageFor({ files }: Release, { platform, arch }: { platform: string; arch: string }): ReleaseFile | undefined {
  return files.find(({ url }) => url.endsWith(`-${platform}-${arch}.tar.gz`))
}

/** What a person downloads and installs by hand. */
export function manualDownloadUrlFor({ baseUrl }: Feed, release: Release, system: { platform: string; arch: string }): string | undefined {
  const names = release.files.map(({ url }) => nameOf(url)).filter(name => name !== '')
  const name = installerIn(names, system)
  return name && new URL(encodeURIComponent(name), baseUrl).href
}

export function isNewer(version: string, than: string): boolean {
  return compareVersions(version, than) > 0
}

function installerIn(names: readonly string[], { platform, arch }: { platform: string; arch: string }): string | undefined {
  const ending = (...ends: string[]) => ends.map(end => names.find(name => name.endsWith(end))).find(Boolean)
  if (platform === 'win32') return ending('.exe')
  if (platform !== 'darwin') return ending('.AppImage', `-${platform}-${arch}.tar.gz`)
  const forApple = ending('-arm64.dmg', '-universal.dmg')
  const forIntel = names.find(name => /(?<!-arm64|-universal)\.dmg$/.test(name))
  return arch === 'arm64' ? (forApple ?? forIntel) : (forIntel ?? forApple)
}

/** The last part of an address, relative or not; empty when it has none. */
function nameOf(url: string): string {
  try {
    return decodeURIComponent(new URL(url, 'https://feed.invalid/').pathname.split('/').at(-1)!)
  } catch {
    return ''
  }
}

/** A version with a suffix, such as 1.2.0-beta.1, comes before the one without. */
function compareVersions(one: string, other: string): number {
  const [[core, suffix], [otherCore, otherSuffix]] = [partsOf(one), partsOf(other)]
  const byCore = core.localeCompare(otherCore, 'en', { numeric: true })
  if (byCore !== 0 || suffix === otherSuffix) return byCore
  if (!suffix || !otherSuffix) return suffix ? -1 : 1
  return suffix.localeCompare(otherSuffix, 'en', { numeric: true })
}

function partsOf(version: string): [core: string, suffix: string] {
  const at = version.indexOf('-')
  return at < 0 ? [version, ''] : [version.slice(0, at), version.slice(at + 1)]
}
