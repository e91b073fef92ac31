// Where the lock and the browser's state lie: in the program's own folder, or in a temporary one while that is full, read-only or in
// disorder.

import { createHash } from 'node:crypto'
import { accessSync, constants, lstatSync, mkdirSync, statfsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { LOCK_NAME, isHeld } from './lock'

export const BROWSER_FOLDER = 'browser'

/** Without them it complains in words of its own. They are another user's when he has started the program here, as with "sudo". */
const KEPT_BY_BROWSER = ['Local State', 'Default', 'Default/Preferences']

/** What the browser writes into a new folder, and some more. */
const LEAST_ROOM_BYTES = 40_000_000

export async function findStatePlace(ownFolder: string): Promise<string> {
  const uid = process.getuid?.()
  const name = `state-${uid ?? 'own'}-${createHash('sha256').update(ownFolder).digest('hex').slice(0, 16)}`
  // The second is in memory: the temporary folder may lie on the same full disk.
  const spares = [tmpdir(), ...(process.platform === 'linux' ? ['/dev/shm'] : [])].map(folder => join(folder, name))
  const places = [ownFolder, ...spares]
  // The running program may have begun when things were different.
  for (const place of places) if (await isHeld(place)) return place
  if (!isUsable(ownFolder)) return spares.find(place => isUsable(place) && isPrivate(place, uid)) ?? ownFolder
  // Of a time when it was not usable. What is somebody else's stays.
  for (const spare of spares) void rm(spare, { recursive: true, force: true }).catch(() => undefined)
  return ownFolder
}

function isUsable(folder: string): boolean {
  const browser = join(folder, BROWSER_FOLDER)
  try {
    mkdirSync(browser, { recursive: true, mode: 0o700 })
    const kept = KEPT_BY_BROWSER.map(name => join(browser, name)).filter(path => lstatSync(path, { throwIfNoEntry: false }))
    for (const path of [folder, browser, ...kept]) accessSync(path, constants.R_OK | constants.W_OK)
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize >= LEAST_ROOM_BYTES && !lstatSync(join(folder, LOCK_NAME), { throwIfNoEntry: false })?.isDirectory()
  } catch {
    return false
  }
}

/** Everybody may write where it lies. */
function isPrivate(folder: string, uid: number | undefined): boolean {
  const found = lstatSync(folder)
  return process.platform === 'win32' || (found.isDirectory() && found.uid === uid && (found.mode & 0o077) === 0)
}
