// Notices when the user saves a copy of one of his documents, whichever program he does it with, and what he was not asked about before the
// program ended.

import { watch, type FSWatcher } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { CloudSaveEvent } from '../records/cloud-documents'
import type { CloudAccount } from './cloud-account'
import { fileState, holdsUnsentWork, isAsExchanged, isSameState, type FileState } from './known-copies'

/** Programs write a file in several steps. */
const SAVE_DEBOUNCE_MS = 1200

export class SaveWatch {
  /**
   * By folder, one for each copy. One for the whole tree would do less work, but on Linux Node then loses sight of a file that is replaced
   * by a new one, as our own editors save.
   */
  readonly #watchers = new Map<string, FSWatcher>()
  readonly #timers = new Map<string, NodeJS.Timeout>()
  /** The states of files that were told. */
  readonly #told = new Map<string, FileState>()

  #isClosed = false

  constructor(
    private readonly account: CloudAccount,
    private readonly tell: (event: CloudSaveEvent) => void,
  ) {
    const { copies, begun } = account
    for (const copy of copies.all()) {
      this.follow(copy.localPath)
      if (copies.isOwnCopy(copy.localPath) && holdsUnsentWork(copy)) this.#touched(copy.localPath)
    }
    const asked = copies.all().flatMap(copy => (copy.isAsked ? [copy.localPath] : []))
    void this.#lookAt([...begun.unanswered(), ...asked])
  }

  /** The user's own files lie on any drive. One by one, so that a drive that hangs holds up nothing else. */
  async #lookAt(paths: readonly string[]): Promise<void> {
    for (const path of paths) {
      const isThere = await stat(path).then(
        () => true,
        () => false,
      )
      if (this.#isClosed) return
      if (isThere) this.#touched(path)
    }
  }

  /** Files outside the program's own folder are the user's business. */
  follow(localPath: string): void {
    const folder = dirname(localPath)
    if (this.#watchers.has(folder) || !this.account.copies.isOwnCopy(localPath) || !fileState(localPath)) return
    try {
      const watcher = watch(folder, (_, name) => name && this.#touched(join(folder, name)))
      watcher.on('error', () => this.#lose(folder))
      this.#watchers.set(folder, watcher)
    } catch (error) {
      console.warn('[kestro-documents] saved copies go unnoticed:', error)
    }
  }

  /** What the user has saved while an older state was on its way: his answer was about that one. */
  wasSent(localPath: string): void {
    const { copies } = this.account
    const meta = copies.find(localPath)
    const state = fileState(localPath)
    if (!meta || !state || isAsExchanged(meta, state)) return
    if (!copies.isOwnCopy(localPath)) {
      if (!meta.projectUuid) return
      copies.remember({ ...meta, isAsked: true })
    }
    this.#told.delete(localPath)
    this.#touched(localPath)
  }

  close(): void {
    this.#isClosed = true
    for (const folder of this.#watchers.keys()) this.#lose(folder)
    for (const timer of this.#timers.values()) clearTimeout(timer)
  }

  #lose(folder: string): void {
    this.#watchers.get(folder)?.close()
    this.#watchers.delete(folder)
  }

  #touched(path: string): void {
    clearTimeout(this.#timers.get(path))
    const examine = (): void => {
      this.#timers.delete(path)
      this.#examine(path)
    }
    this.#timers.set(path, setTimeout(examine, SAVE_DEBOUNCE_MS))
  }

  #examine(path: string): void {
    const meta = this.account.copies.find(path)
    const state = fileState(path)
    if (state && this.account.begun.isUnanswered(path)) this.tell({ docId: '', name: basename(path), localPath: path })
    if (!meta || !state || isAsExchanged(meta, state) || isSameState(state, meta.keptHere) || isSameState(state, this.#told.get(path)))
      return
    this.#told.set(path, state)
    this.tell({ docId: meta.docId, name: meta.name, localPath: meta.localPath })
  }
}
