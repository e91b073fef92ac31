// Where a file lies by now that somebody has renamed, or whose folder, while the program did not run.

import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { drivePlaceIn, readPlainFile } from '../../../files'
import { readFileStatus, sha256Hex, type DiskState } from '../saving'

/** A folder on a slow drive may have thousands, and the user waits for the question. */
const MOST_LOOKED_AT = 1_000

/** Nothing when no file beside the old place is one of these versions. */
export async function findMovedFile(path: string, versions: readonly DiskState[]): Promise<string | undefined> {
  // The folder that is left, and the way from its missing entry to the file.
  let folder = dirname(path)
  let way = ''
  for (let missing = basename(path); !(await readFileStatus(folder)); folder = dirname(folder)) {
    if (dirname(folder) === folder) return undefined
    way = join(missing, way)
    missing = basename(folder)
  }
  const names = (await readdir(folder).catch(() => [])).slice(0, MOST_LOOKED_AT)
  const places = way === '' ? names.filter(name => extname(name) === extname(path)) : names.map(name => join(name, way))
  for (const place of places) if (await isAnyOf(join(folder, place), versions)) return join(folder, place)
  return undefined
}

async function isAnyOf(path: string, versions: readonly DiskState[]): Promise<boolean> {
  const status = await readFileStatus(path)
  if (!versions.some(({ size }) => size === status?.size)) return false
  const hash = await readPlainFile(path).then(sha256Hex, () => undefined)
  return versions.some(version => version.hash === hash)
}

/** A file on a drive that is not there just now is asked about when it is opened, or at the next start. */
export async function isDriveAway({ path, versions }: { path: string; versions: readonly DiskState[] }): Promise<boolean> {
  let folder = dirname(path)
  while (dirname(folder) !== folder && !(await readFileStatus(folder))) folder = dirname(folder)
  const place = await stat(folder).catch(() => undefined)
  // Windows knows drives by letters and by the names of computers.
  if (!place) return true
  const drive = versions.at(-1)?.drive
  if (drive === undefined || place.dev === drive) return false
  // Numbers of drives may change with every start of the system; a place where one was connected is empty, or the system's own.
  return drivePlaceIn(folder) !== undefined || (await readdir(folder).catch(() => [])).length === 0
}
