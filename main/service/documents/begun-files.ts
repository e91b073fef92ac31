// New documents that the user has begun in a project, and that the service does not have yet.

import { isAbsolute, join } from 'node:path'
import { listOf, textOf } from '../../../common'
import { projectUuid } from '../../../common/service-input'
import { readStateFile, writeStateFile } from '../../files'
import { pathKey } from '../paths'

/** Names of documents that were given up without a file stay behind. */
const MOST_FILES = 500

interface BegunFile {
  /** Before the first save the name under which unsaved work is kept. */
  localPath: string
  projectUuid: string
  /** He has been asked, and does not want it there now. */
  isKeptHere: boolean
}

export class BegunFiles {
  readonly #path: string
  #files: Map<string, BegunFile> | undefined

  constructor(accountFolder: string) {
    this.#path = join(accountFolder, 'begun.json')
  }

  /** Those that he still has to be asked about. */
  unanswered(): string[] {
    return [...this.#known().values()].flatMap(({ localPath, isKeptHere }) => (isKeptHere || !isAbsolute(localPath) ? [] : [localPath]))
  }

  isUnanswered(localPath: string): boolean {
    return this.#known().get(pathKey(localPath))?.isKeptHere === false
  }

  projectOf(localPath: string): string | null {
    return this.#known().get(pathKey(localPath))?.projectUuid ?? null
  }

  add(localPath: string, project: string): void {
    this.#known().set(pathKey(localPath), { localPath, projectUuid: project, isKeptHere: false })
    this.#write()
  }

  keepHere(localPath: string): void {
    const file = this.#known().get(pathKey(localPath))
    if (!file) return
    file.isKeptHere = true
    this.#write()
  }

  /** True when he still has to be asked about it. */
  rename(oldPath: string, newPath: string): boolean {
    const file = this.#known().get(pathKey(oldPath))
    if (!file) return false
    this.#known().delete(pathKey(oldPath))
    this.#known().set(pathKey(newPath), { ...file, localPath: newPath })
    this.#write()
    return !file.isKeptHere
  }

  /** The service has it. */
  forget(localPath: string): void {
    if (this.#known().delete(pathKey(localPath))) this.#write()
  }

  #known(): Map<string, BegunFile> {
    this.#files ??= new Map(listOf(readStateFile(this.#path)).flatMap(readFile))
    return this.#files
  }

  #write(): void {
    try {
      writeStateFile(this.#path, [...this.#known().values()].slice(-MOST_FILES))
    } catch (error) {
      console.warn('[kestro-documents] a new document is asked about in this run only:', error)
    }
  }
}

/** A list with the record, or an empty one. */
function readFile({ localPath, projectUuid: project, isKeptHere }: Record<string, unknown>): [string, BegunFile][] {
  const [path, uuid] = [textOf(localPath), projectUuid(project)]
  return path && uuid ? [[pathKey(path), { localPath: path, projectUuid: uuid, isKeptHere: isKeptHere === true }]] : []
}
