// Folders of the program in the system's temporary folder, which other users of the machine may share.

import { lstatSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { errorCode } from '../../common'

/** Only this user can look into it. A folder of that name that somebody else has made is left alone, and another name taken. */
export function ownTemporaryFolder(temporaryFolder: string, name: string): string {
  for (let number = 1; ; number++) {
    const path = join(temporaryFolder, number === 1 ? name : `${name}-${number}`)
    try {
      mkdirSync(path, { mode: 0o700 })
      return path
    } catch (error) {
      if (errorCode(error) !== 'EEXIST') throw error
    }
    if (isOwn(path)) return path
  }
}

function isOwn(path: string): boolean {
  const status = lstatSync(path, { throwIfNoEntry: false })
  if (!status?.isDirectory()) return false
  // Windows tells no owner, and gives every user a temporary folder of his own.
  return !process.getuid || (status.uid === process.getuid() && (status.mode & 0o077) === 0)
}
