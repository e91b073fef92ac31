// Which local file stands for which document of the service: copies in the program's own folder, and files of the user that he has sent.
// All of it is in "registry.json", which is read once and written whole after every change.

import { readdirSync, statSync } from 'node:fs'
import { basename, join, sep } from 'node:path'
import { errorCode, recordOf, textOf } from '../../../common'
import { documentId, projectUuid } from '../../../common/service-input'
import { readStateFile, writeStateFile } from '../../files'
import { canonicalKestroPath, pathKey } from '../paths'

export interface CloudFileMeta {
  docId: string
  /** The version that this copy was made from or last sent as. Nothing when it is not known: then any version is another one. */
  versionId: number | null
  versionNumber: number | null
  name: string
  localPath: string
  /** The size of the file when it was last the same here and at the service. */
  downloadedSize: number
  downloadedMtimeMs: number
  /** The project that the file was opened from or sent into. */
  projectUuid?: string
  /** The user is being asked whether this file of his own is to be sent. */
  isAsked?: boolean
  /** As the file was when the user did not want it to be sent. */
  keptHere?: FileState
  /** As it was when he did not want to open it, but a newer version of somebody else. */
  passedOver?: FileState
  /** What went out last, until the service says that it has it. */
  sent?: SentFile
}

export interface FileState {
  size: number
  mtimeMs: number
}

export interface SentFile extends FileState {
  /** Of what the service gets, which may hold more than the file. */
  length: number
  sha256: string
}

export class KnownCopies {
  /** Downloaded copies, each at "<document>/<version>/<name>". */
  readonly filesFolder: string
  readonly #path: string
  #files: Map<string, CloudFileMeta> | undefined

  constructor(accountFolder: string) {
    this.filesFolder = join(accountFolder, 'files')
    this.#path = join(accountFolder, 'registry.json')
  }

  all(): CloudFileMeta[] {
    return [...this.#known().values()]
  }

  /** However the path is written. */
  find(localPath: string): CloudFileMeta | undefined {
    return this.#known().get(pathKey(localPath)) ?? this.#known().get(pathKey(canonicalKestroPath(localPath) ?? ''))
  }

  remember(meta: CloudFileMeta): void {
    this.#known().set(pathKey(meta.localPath), meta)
    this.#write()
  }

  rename(oldPath: string, newPath: string): void {
    const copy = this.find(oldPath)
    if (!copy) return
    this.#known().delete(pathKey(copy.localPath))
    this.remember({ ...copy, name: basename(newPath), localPath: newPath })
  }

  forget(paths: readonly string[]): void {
    if (paths.length === 0) return
    for (const path of paths) this.#known().delete(pathKey(path))
    this.#write()
  }

  /** A copy that the program has made, no file of the user's own. */
  isOwnCopy(localPath: string): boolean {
    return pathKey(localPath).startsWith(pathKey(this.filesFolder) + sep)
  }

  #known(): Map<string, CloudFileMeta> {
    if (!this.#files) {
      const { files } = recordOf(readStateFile(this.#path))
      const stored = typeof files === 'object' && files !== null ? Object.values(files).flatMap(readMeta) : this.#found()
      this.#files = new Map(stored.map(meta => [pathKey(meta.localPath), meta]))
    }
    return this.#files
  }

  /** What was sent or fetched is so, whatever the disk says: the next change writes it with its own. */
  #write(): void {
    try {
      writeStateFile(this.#path, { files: Object.fromEntries(this.#known()) })
    } catch (error) {
      console.warn('[kestro-documents] the list of copies could not be written:', error)
    }
  }

  /**
   * The registry is lost, but the copies may hold work that was never sent. Where they lie tells their documents. Which version they hold
   * is not certain, so they are never taken for the current one.
   */
  #found(): CloudFileMeta[] {
    return foldersIn(this.filesFolder).flatMap(docId =>
      foldersIn(join(this.filesFolder, docId)).flatMap(version =>
        readdirSync(join(this.filesFolder, docId, version))
          .filter(name => documentId(docId) && !name.endsWith('.part'))
          .map(name => ({
            docId,
            versionId: null,
            versionNumber: null,
            name,
            localPath: join(this.filesFolder, docId, version, name),
            downloadedSize: 0,
            downloadedMtimeMs: 0,
          })),
      ),
    )
  }
}

/** Nothing when there is no such file. */
export function fileState(path: string): FileState | undefined {
  const status = statSync(path, { throwIfNoEntry: false })
  return status?.isFile() ? { size: status.size, mtimeMs: status.mtimeMs } : undefined
}

export function isAsExchanged(meta: CloudFileMeta, state: FileState | undefined): boolean {
  return isSameState(state, { size: meta.downloadedSize, mtimeMs: meta.downloadedMtimeMs })
}

/** When the registry was lost, nobody knows which copies were changed: all would count. */
export function holdsUnsentWork(meta: CloudFileMeta): boolean {
  const state = fileState(meta.localPath)
  return state !== undefined && meta.downloadedMtimeMs > 0 && !isAsExchanged(meta, state)
}

export function isSameState(one: FileState | undefined, other: FileState | undefined): boolean {
  return one !== undefined && one.size === other?.size && one.mtimeMs === other.mtimeMs
}

export function foldersIn(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true }).flatMap(entry => (entry.isDirectory() ? [entry.name] : []))
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    return []
  }
}

/** A list with the record, or an empty one. */
function readMeta(stored: unknown): CloudFileMeta[] {
  const { projectId: _, projectUuid: project, ...meta } = recordOf(stored)
  const docId = documentId(meta.docId)
  const uuid = projectUuid(project)
  return docId && textOf(meta.localPath) ? [{ ...(meta as unknown as CloudFileMeta), docId, ...(uuid && { projectUuid: uuid }) }] : []
}
