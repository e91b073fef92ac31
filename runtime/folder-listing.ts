// What the file dialogs ask about the disk. A share on the network may take its time, so nothing here waits for more than it
// needs: names come first, sizes and dates later and in portions.

import { mkdir, readFile, readdir, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, resolve, sep } from 'node:path'
import { hasForeignSigns } from './name-signs'

export interface FolderEntry {
  name: string
  isFolder: boolean
}

export type FolderFailure = 'noSuchFolder' | 'noAccess' | 'unreadableFolder'

export interface FolderListing {
  path: string
  separator: string
  /** Missing at the top of a disk. */
  parent?: string
  entries: readonly FolderEntry[]
  failure?: FolderFailure
}

export interface FileDetails {
  size: number
  /** Milliseconds since 1970. */
  modified: number
}

export interface FoundPath {
  path: string
  kind: 'file' | 'folder' | 'nothing'
  /** The last part of the path, and the folder that holds it or would hold it. */
  name: string
  folder: string
  isFolderThere: boolean
}

export type CreatedFolder = { path: string } | { failure: 'nameTaken' | 'signsInName' | 'folderNotCreated' }

export interface Place {
  path: string
  /** The usual folders have their names from the dialog's texts. */
  kind: 'home' | 'documents' | 'downloads' | 'computer' | 'volume'
  name: string
}

const FAILURES: Record<string, FolderFailure> = {
  ENOENT: 'noSuchFolder',
  ENOTDIR: 'noSuchFolder',
  EACCES: 'noAccess',
  EPERM: 'noAccess',
}

/** Where Linux puts what a user plugs in. */
const VOLUME = /^\/(?:mnt\/[^/]+|(?:run\/)?media\/[^/]+(?:\/[^/]+)?)$/

/** Below it lie the shares that a user has connected to, with names such as "smb-share:server=office,share=cases". */
const SHARES = /^\/run\/user\/\d+\/gvfs$/

/** Hidden files are left out, and so are links that lead nowhere. */
export async function listFolder(path: string): Promise<FolderListing> {
  const parent = dirname(path)
  const listing = { path, separator: sep, parent: parent === path ? undefined : parent }
  try {
    const found = (await readdir(path, { withFileTypes: true })).filter(({ name }) => !name.startsWith('.'))
    const entries = await Promise.all(
      found.map(async (entry): Promise<FolderEntry | undefined> => {
        if (!entry.isSymbolicLink()) return { name: entry.name, isFolder: entry.isDirectory() }
        const target = await stat(join(path, entry.name)).catch(() => undefined)
        return target && { name: entry.name, isFolder: target.isDirectory() }
      }),
    )
    return { ...listing, entries: entries.filter(entry => entry !== undefined) }
  } catch (error) {
    return { ...listing, entries: [], failure: FAILURES[(error as NodeJS.ErrnoException).code ?? ''] ?? 'unreadableFolder' }
  }
}

/** In the order of the names; nothing for a file that has gone or may not be looked at. */
export function readDetails(folder: string, names: readonly string[]): Promise<(FileDetails | null)[]> {
  return Promise.all(
    names.map(name =>
      stat(join(folder, name)).then(
        ({ size, mtimeMs }) => ({ size, modified: mtimeMs }),
        () => null,
      ),
    ),
  )
}

/** What a typed text means, seen from a folder: "~", a full path, or one that begins here. */
export async function lookUp(from: string, typed: string, home: string): Promise<FoundPath> {
  const path = resolve(
    from,
    typed.replace(/^~(?=$|[\\/])/, () => home),
  )
  const kind = await stat(path).then(
    found => (found.isDirectory() ? 'folder' : 'file'),
    () => 'nothing' as const,
  )
  const folder = dirname(path)
  return { path, kind, name: basename(path), folder, isFolderThere: await isFolder(folder) }
}

export async function createFolder(parent: string, name: string): Promise<CreatedFolder> {
  const path = join(parent, name)
  if (hasForeignSigns(name) || dirname(path) !== resolve(parent)) return { failure: 'signsInName' }
  try {
    await mkdir(path)
    return { path }
  } catch (error) {
    return { failure: (error as NodeJS.ErrnoException).code === 'EEXIST' ? 'nameTaken' : 'folderNotCreated' }
  }
}

/** The folder to begin with and the name in it; a folder that is not there gives way to the nearest one above it. */
export async function startOf(startPath: string | undefined, usual: string): Promise<{ folder: string; name: string }> {
  if (!startPath || !isAbsolute(startPath)) return { folder: await nearestFolder(usual), name: basename(startPath ?? '') }
  const folder = await nearestFolder(startPath)
  return { folder, name: folder === startPath ? '' : basename(startPath) }
}

async function nearestFolder(path: string): Promise<string> {
  return (await isFolder(path)) || dirname(path) === path ? path : nearestFolder(dirname(path))
}

export async function listPlaces(folders: { home: string; documents: string; downloads: string }): Promise<Place[]> {
  const usual = (['home', 'documents', 'downloads'] as const).map(kind => ({ kind, path: folders[kind], name: '' }))
  const isThere = await Promise.all(usual.map(({ path }) => isFolder(path)))
  const top: Place[] = process.platform === 'win32' ? [] : [{ kind: 'computer', path: '/', name: '' }]
  return [...usual.filter((_, index) => isThere[index]), ...top, ...(await listVolumes())]
}

async function listVolumes(): Promise<Place[]> {
  if (process.platform === 'darwin') return volumesIn('/Volumes')
  if (process.platform === 'win32') {
    const drives = Array.from({ length: 26 }, (_, index) => `${String.fromCharCode(65 + index)}:\\`)
    const isThere = await Promise.all(drives.map(isFolder))
    return drives.filter((_, index) => isThere[index]).map(path => ({ kind: 'volume', path, name: path.slice(0, 2) }))
  }
  const mounts = await readFile('/proc/self/mounts', 'utf8').catch(() => '')
  const paths = mounts
    .split('\n')
    // Blanks in names are written as octal numbers.
    .map(line => (line.split(' ')[1] ?? '').replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(parseInt(code, 8))))
  const volumes = [...new Set(paths.filter(path => VOLUME.test(path)))]
  const shares = await Promise.all(paths.filter(path => SHARES.test(path)).map(volumesIn))
  return [...volumes.map((path): Place => ({ kind: 'volume', path, name: basename(path) })), ...shares.flat()]
}

async function volumesIn(folder: string): Promise<Place[]> {
  const names = await readdir(folder).catch(() => [])
  return names.map(name => ({ kind: 'volume', path: join(folder, name), name: /\bshare=([^,]+)/.exec(name)?.[1] ?? name }))
}

async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    found => found.isDirectory(),
    () => false,
  )
}
