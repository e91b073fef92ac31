// Moves files to the trash. On Linux that is a folder with a note beside each file that tells where it came from; every desktop
// finds it there (Trash specification 1.0 of freedesktop.org).

import { lstat, mkdir, open, realpath, rename, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, isAbsolute, join, relative } from 'node:path'
import { runProgram } from './run-program'

interface Trash {
  folder: string
  /** What the paths in the notes begin from; they are full paths in the home folder's trash. */
  top?: string
}

/** Where desktops connect shares: all of them look like one disk, at the top of which nothing can be made. */
const SHARES = /^\/run\/user\/\d+\/gvfs\//

/** Resolves only when the file lies in the trash. */
export async function moveToTrash(path: string): Promise<void> {
  // A missing file fails here with the system's own message.
  const { dev } = await lstat(path)
  if (process.platform === 'darwin') return trashByFinder(path)
  if (process.platform === 'win32') return trashByExplorer(path)
  // The folder may be reached by a link, the file itself may be one.
  const place = join(await realpath(dirname(path)), basename(path))
  // Only the desktop knows whether a share that it has connected has a trash.
  if (SHARES.test(place)) await runProgram('gio', ['trash', '--', place])
  else await moveInto(await trashFor(place, dev), place)
}

/** The folder whose files the user sees as the trash. Windows has none. */
export async function trashFolderToShow(): Promise<string> {
  if (process.platform === 'darwin') return join(homedir(), '.Trash')
  const files = join(homeTrash(), 'files')
  await mkdir(files, { recursive: true, mode: 0o700 })
  return files
}

/** A file stays on its disk: moving it home could take long, or fail half-way. */
async function trashFor(path: string, device: number): Promise<Trash> {
  const home = homeTrash()
  await mkdir(home, { recursive: true, mode: 0o700 })
  if ((await lstat(home)).dev === device) return { folder: home }

  let top = dirname(path)
  while (dirname(top) !== top && (await lstat(dirname(top))).dev === device) top = dirname(top)
  const uid = process.getuid!()
  const shared = await lstat(join(top, '.Trash')).catch(() => undefined)
  // Only a real folder with the sticky bit keeps others from taking files out of it.
  if (shared?.isDirectory() && (shared.mode & 0o1000) !== 0) {
    const folder = join(top, '.Trash', String(uid))
    if (
      await makeFolder(folder).then(
        () => true,
        () => false,
      )
    )
      return { folder, top }
  }
  const folder = join(top, `.Trash-${uid}`)
  await makeFolder(folder)
  const found = await lstat(folder)
  if (!found.isDirectory() || found.uid !== uid) throw new Error(`The trash of this disk cannot be used: ${folder}`)
  return { folder, top }
}

function homeTrash(): string {
  const data = process.env.XDG_DATA_HOME
  return join(data && isAbsolute(data) ? data : join(homedir(), '.local', 'share'), 'Trash')
}

async function moveInto({ folder, top }: Trash, path: string): Promise<void> {
  const files = join(folder, 'files')
  const notes = join(folder, 'info')
  await makeFolder(files)
  await makeFolder(notes)
  const origin = (top === undefined ? path : relative(top, path)).split('/').map(encodeURIComponent).join('/')
  const text = `[Trash Info]\nPath=${origin}\nDeletionDate=${localTime(new Date())}\n`
  const extension = extname(path)
  let base = basename(path, extension)
  for (let number = 1; ; number++) {
    const name = number === 1 ? `${base}${extension}` : `${base}.${number}${extension}`
    const note = join(notes, `${name}.trashinfo`)
    try {
      // Creating the note claims the name.
      await (await open(note, 'wx', 0o600)).close()
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException
      if (code === 'EEXIST') continue
      // The note's own ending does not fit behind the longest names. It tells the whole one.
      const shorter = base.replace(/.{1,5}$/su, '')
      if (code !== 'ENAMETOOLONG' || !shorter) throw error
      base = shorter
      number = 0
      continue
    }
    try {
      await writeFile(note, text)
      // Without a note, a file of this name is somebody's rest; renaming would overwrite it.
      if (!(await isThere(join(files, name)))) return await rename(path, join(files, name))
    } catch (error) {
      await rm(note, { force: true })
      throw error
    }
    await rm(note, { force: true })
  }
}

/** In one that is there. Making several at once would never end on disks that answer "no such file" for a new folder. */
async function makeFolder(path: string): Promise<void> {
  await mkdir(path, { mode: 0o700 }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EEXIST') throw error
  })
}

async function isThere(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}

function localTime(date: Date): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 19)
}

async function trashByFinder(path: string): Promise<void> {
  const script = ['on run argv', 'tell application "Finder" to delete (POSIX file (item 1 of argv) as alias)', 'end run']
  await runProgram('osascript', [...script.flatMap(line => ['-e', line]), path])
}

async function trashByExplorer(path: string): Promise<void> {
  const script = `
    Add-Type -AssemblyName Microsoft.VisualBasic
    $kind = if (Test-Path -LiteralPath $env:TRASHED -PathType Container) { 'DeleteDirectory' } else { 'DeleteFile' }
    [Microsoft.VisualBasic.FileIO.FileSystem]::$kind($env:TRASHED, 'OnlyErrorDialogs', 'SendToRecycleBin')`
  // The path comes by the environment, where nothing in it can act as a command.
  await runProgram('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', `$ErrorActionPreference = 'Stop'; ${script}`], {
    env: { TRASHED: path },
  })
}
