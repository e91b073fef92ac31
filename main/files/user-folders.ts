// Folders of the user that are not there yet.

import { mkdir, realpath, stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { errorCode } from '../../common'

const CONNECTED = /^\/(?:run\/user(?:\/\d+)?|run\/media|media|mnt|net|Volumes)(?=\/|$)/

/**
 * Makes a folder of the user, and those above it that are missing too. On a drive that is gone it fails: what is written into a folder
 * of that name would be hidden as soon as the drive is back, or lie in memory until the user logs out.
 *
 * The system's own way of making several at once never ends on shares that answer "no such file" for a new folder.
 */
export async function makeUserFolder(folder: string): Promise<void> {
  const missing: string[] = []
  let present = resolve(folder)
  while (!(await isFolder(present))) {
    missing.unshift(basename(present))
    present = dirname(present)
  }
  if (missing.length === 0) return
  present = await realpath(present)
  if (await isPlaceOfGoneDrive(present, join(present, ...missing))) {
    throw Object.assign(new Error(`The drive of ${folder} is not connected`), { code: 'ENOENT' })
  }
  for (const name of missing) {
    present = join(present, name)
    await mkdir(present).catch(async (error: unknown) => {
      // Another program may have been faster. A link that leads nowhere is there, too.
      if (errorCode(error) !== 'EEXIST' || !(await isFolder(present))) throw error
    })
  }
}

/** Where the system connects drives and shares, if the path leads there. What lies on the same disk as that is no drive, but the place of one that is gone. */
export function drivePlaceIn(path: string): string | undefined {
  return CONNECTED.exec(path)?.[0]
}

async function isPlaceOfGoneDrive(present: string, wanted: string): Promise<boolean> {
  const place = drivePlaceIn(wanted)
  if (place === undefined || place === wanted) return false
  if (!(await isFolder(place))) return true
  return (await stat(present)).dev === (await stat(place)).dev
}

async function isFolder(path: string): Promise<boolean> {
  try {
    const isDirectory = (await stat(path)).isDirectory()
    if (!isDirectory) throw Object.assign(new Error(`${path} is no folder`), { code: 'ENOTDIR' })
    return true
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return false
    throw error
  }
}
