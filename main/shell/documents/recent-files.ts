// The documents that were opened or saved last, and those that the user starred: two lists of paths in the user-data folder.

import { join } from 'node:path'
import { textsOf } from '../../../common'
import { readStateFile, writeStateFile, type KnownFiles } from '../../files'

/** The home screen lists no more. */
const RECENT_LIMIT = 100

/** Files that have gone stay in the lists, in case they come back with their disk; reading leaves them out. */
export class RecentFiles {
  readonly #unlisted = new Set<string>()
  readonly #recentPath: string
  readonly #starredPath: string

  constructor(
    userDataFolder: string,
    readonly known: KnownFiles,
    private readonly recentChanged: () => void = () => undefined,
    readonly versionOf: (path: string) => number | null = () => null,
  ) {
    this.#recentPath = join(userDataFolder, 'recent.json')
    this.#starredPath = join(userDataFolder, 'starred.json')
  }

  /** Never fails: a document that is open or saved is worth more than its place in the list. */
  recordRecentFile(path: string): void {
    const paths = readPaths(this.#recentPath)
    if (paths[0] === path || this.#unlisted.has(path)) return
    try {
      this.#writeRecent([path, ...paths.filter(other => other !== path)].slice(0, RECENT_LIMIT))
    } catch (error) {
      console.warn('[shell] the list of recent files could not be written:', error)
    }
  }

  /** For files that the user has not chosen, until he writes into them. */
  leaveOut(path: string): void {
    this.#unlisted.add(path)
  }

  recordSavedFile(path: string): void {
    this.#unlisted.delete(path)
    this.recordRecentFile(path)
  }

  /** Newest first, with those that have gone. Hidden files stay in the list and are not told. */
  recentPaths(): string[] {
    return readPaths(this.#recentPath).filter(path => !this.known.isHidden(path))
  }

  hide(isHidden: (path: string) => boolean): void {
    this.known.hide(isHidden)
    this.recentChanged()
  }

  async readRecentFiles(): Promise<string[]> {
    const paths = this.recentPaths()
    const known = await this.known.examine(paths)
    return paths.filter((_, index) => known[index])
  }

  removeRecentFiles(paths: readonly string[]): void {
    this.#writeRecent(readPaths(this.#recentPath).filter(path => !paths.includes(path)))
  }

  /** Follows a rename in both lists. */
  replaceRecentFile(oldPath: string, newPath: string): void {
    const renamed = (path: string) => (path === oldPath ? newPath : path)
    this.#writeRecent(unique(readPaths(this.#recentPath).map(renamed)))
    const starred = readPaths(this.#starredPath)
    if (starred.includes(oldPath)) writeStateFile(this.#starredPath, unique(starred.map(renamed)))
  }

  /** In the order in which they were starred, with those that have gone. */
  starredPaths(): string[] {
    return readPaths(this.#starredPath).filter(path => !this.known.isHidden(path))
  }

  toggleStarredFile(path: string): void {
    const paths = readPaths(this.#starredPath)
    writeStateFile(this.#starredPath, paths.includes(path) ? paths.filter(other => other !== path) : [...paths, path])
  }

  #writeRecent(paths: readonly string[]): void {
    writeStateFile(this.#recentPath, paths)
    this.recentChanged()
  }
}

function readPaths(file: string): string[] {
  return textsOf(readStateFile(file))
}

function unique(paths: readonly string[]): string[] {
  return [...new Set(paths)]
}
