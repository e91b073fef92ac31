// A document at work: where it lies, whether its file has all of it, and what is done so that nothing of it gets lost.

import { failureText } from '../../page/strings'
import { applyTyped } from '../../page/ui'
import { hasDrafts, sendDrafts } from './comments/drafts'
import { whileAsking } from '../../runtime/page-keys'
import { Store } from './store'
import { RecoveryTimer } from './recovery-timer'

export interface WorkState {
  /** Null until the document has a file. */
  path: string | null
  isUnsaved: boolean
  isSaving: boolean
  /** The changes come from a recovery copy, and have not been saved since. */
  isRestored: boolean
  /** Why the last save failed: a sentence for the user. */
  failure: string | undefined
}

/**
 * `Version` tells one state of the document from another: its tree, its text, a count of edits, or, where the host has the document,
 * whether that is unsaved. `Content` is what a save sends.
 */
export interface WorkOptions<Version, Content> {
  api: WorkApi
  /** Nothing while no document is open. */
  read: () => Reading<Version, Content> | undefined | Promise<Reading<Version, Content> | undefined>
  save: (reading: Reading<Version, Content>, target: SaveTarget) => Promise<SaveReply<Version>>
  /** Brings what is being typed into the document, where it is not there with each key. False when it cannot be taken as it is. */
  finishTyping?: () => Promise<boolean> | boolean
  /** Makes a recovery copy; false when it has to be tried again. */
  keepSafe?: (content: Content, path: string | null) => Promise<boolean> | boolean
  /** Whether two versions say the same without being one object. */
  isEqual?: (one: Version, other: Version) => boolean
}

export interface Reading<Version, Content> {
  version: Version
  content: Content
}

export interface SaveTarget {
  path: string | null
  /** The user chooses another place. */
  isSaveAs: boolean
}

export type SaveReply<Version> =
  /**
   * `path` where the save gave the document another one. `version` where the file has something else than was read. `mustRepeat`: what
   * the user wants has changed meanwhile.
   */
  | { ok: true; path?: string; version?: Version; mustRepeat?: boolean }
  /** Without an error the user has decided not to save. */
  | { ok: false; error?: string }

/** What the bridge of every editor's page offers. */
export interface WorkApi {
  reportUnsaved(isUnsaved: boolean): void
  onRenamed(listener: (names: { oldPath: string; newPath: string }) => void): () => void
  onGivenUp(listener: () => void): () => void
  answerUnsavedWork(answer: () => Promise<boolean>): () => void
  answerSaveToClose(answer: () => Promise<boolean>): () => void
  answerEndOfSave(answer: () => Promise<boolean>): () => void
}

export class DocumentWork<Version, Content = Version> {
  readonly store = new Store<WorkState>({ path: null, isUnsaved: false, isSaving: false, isRestored: false, failure: undefined })
  readonly #options: WorkOptions<Version, Content>
  readonly #timer = new RecoveryTimer(() => void this.#keepSafe())
  readonly #endings: (() => void)[]
  /** Missing while no document is open. */
  #now: Version | undefined
  /** Missing while no file has the document. */
  #saved: Version | undefined
  /** Of which there is a recovery copy, or will be soon. */
  #kept: Version | undefined
  /** What the save that is under way writes, once it has read that. */
  #written: { version: Version } | undefined
  #saving: Promise<boolean> = Promise.resolve(true)

  constructor(options: WorkOptions<Version, Content>) {
    this.#options = options
    const { api } = options
    this.#endings = [
      this.store.watch(
        ({ isUnsaved }) => isUnsaved,
        isUnsaved => api.reportUnsaved(isUnsaved),
      ),
      api.onRenamed(({ oldPath, newPath }) => oldPath === this.state.path && this.#renamed(newPath)),
      api.onGivenUp(() => this.#giveUp()),
      api.answerUnsavedWork(async () => !(await this.#finishTyping()) || this.state.isUnsaved || hasDrafts()),
      api.answerSaveToClose(async () => (await this.#finishTyping()) && (await sendDrafts()) && this.save()),
      api.answerEndOfSave(async () => {
        await this.#saving
        return !this.state.isUnsaved && !hasDrafts()
      }),
    ]
  }

  get state(): WorkState {
    return this.store.snapshot
  }

  /** Before the document is shown: opening takes a while, and the file may be renamed meanwhile. */
  setPath(path: string | null): void {
    this.store.change({ path })
  }

  /** `isUnsaved` when no file has the document as it is: it comes from a recovery copy, or the assistant wrote it. */
  opened(version: Version, { isUnsaved = false } = {}): void {
    this.#now = version
    this.#saved = isUnsaved ? undefined : version
    this.#kept = undefined
    this.#update()
  }

  restored(): void {
    this.store.change({ isRestored: true })
  }

  /** May be told of the same version again. */
  changed(version: Version): void {
    if (version === this.#now) return
    this.#now = version
    this.#update()
  }

  /** True when the document is on disk as it was at the call, or later. One save follows the other. */
  save(): Promise<boolean> {
    return this.#inTurn(false)
  }

  saveAs(): Promise<boolean> {
    return whileAsking(() => this.#inTurn(true))
  }

  close(): void {
    for (const end of this.#endings.splice(0)) end()
    this.#timer.stop()
  }

  /** Whoever closes the document has not left his field. */
  async #finishTyping(): Promise<boolean> {
    applyTyped()
    return (await this.#options.finishTyping?.()) ?? true
  }

  #update(): void {
    const [now, saved] = [this.#now, this.#saved]
    const isSaved = now === saved || (now !== undefined && saved !== undefined && this.#options.isEqual?.(now, saved) === true)
    this.store.change({ isUnsaved: !isSaved })
    if (isSaved) {
      this.#timer.stop()
      // The host drops the copy of what has been undone.
      this.#kept = undefined
    } else if (now !== this.#kept) this.#timer.changed()
  }

  #renamed(path: string): void {
    this.store.change({ path })
    // The copy belongs to the name.
    this.#kept = undefined
    this.#update()
  }

  /** The copy has gone. Who then keeps another document open stays with this one too, and it needs a new one. */
  #giveUp(): void {
    this.#kept = undefined
    this.#update()
  }

  #inTurn(isSaveAs: boolean): Promise<boolean> {
    const save = async (): Promise<boolean> => {
      this.store.change({ isSaving: true, failure: undefined })
      try {
        return await this.#write(isSaveAs)
      } catch (error) {
        this.store.change({ failure: failureText(error) })
        return false
      } finally {
        this.#written = undefined
        this.store.change({ isSaving: false })
        this.#update()
      }
    }
    this.#saving = this.#saving.then(save)
    return this.#saving
  }

  async #write(isSaveAs: boolean): Promise<boolean> {
    const reading = await this.#options.read()
    if (!reading) return false
    this.#written = reading
    // What has come since has a copy of its own.
    this.#update()
    const { path } = this.state
    const reply = await this.#options.save(reading, { path, isSaveAs })
    if (!reply.ok) {
      // The file was renamed on the way.
      if (!isSaveAs && this.state.path !== path) return this.#write(false)
      this.store.change({ failure: reply.error })
      return false
    }
    this.store.change({ isRestored: false, ...(reply.path !== undefined && { path: reply.path }) })
    this.#saved = reply.version ?? reading.version
    // The copy has gone with the save.
    this.#kept = undefined
    return reply.mustRepeat ? this.#write(false) : true
  }

  async #keepSafe(): Promise<void> {
    const { read, keepSafe } = this.#options
    // A drive that hangs may hold a save up for minutes, and the user goes on writing.
    const isBeingSaved = (version: Version | undefined): boolean =>
      this.state.isSaving && (!this.#written || version === this.#written.version)
    if (!keepSafe || isBeingSaved(this.#now)) return
    try {
      const reading = await read()
      if (!reading || isBeingSaved(reading.version) || !this.state.isUnsaved || this.#kept === reading.version) return
      this.#kept = reading.version
      if (await keepSafe(reading.content, this.state.path)) return
    } catch (error) {
      console.error('No copy of the unsaved work could be made.', error)
    }
    this.#kept = undefined
    if (this.state.isUnsaved) this.#timer.tryAgain()
  }
}
