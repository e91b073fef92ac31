// One document from its opening to the end of its tab: where it lies, whether it is saved, and what the program asks about it.

import type { Node } from 'prosemirror-model'
import type { DocsApi } from '../../../bridge'
import { errorText, fileNameOf } from '../../../common'
import { Store, WorkKeeper } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { fillDocument } from '../editing/written-text'
import { startEngine, type Engine, type OpenedDocument } from '../engine/engine'
import { withFontHeights } from '../look/font-heights'

type OpenReply = Awaited<ReturnType<DocsApi['pendingOpen']>>
type WrittenContent = NonNullable<Awaited<ReturnType<DocsApi['aiContent']>>>
type OpenedFile = Extract<OpenReply, { data: Uint8Array }>

export type SessionStage =
  | { kind: 'opening' }
  | { kind: 'password'; path: string; name: string; error?: string }
  | { kind: 'failed'; message: string }
  | { kind: 'open'; file: OpenedDocument }

export interface SessionState {
  stage: SessionStage
  path: string | null
  isSaving: boolean
  isUnsaved: boolean
}

export interface SessionOptions {
  api: DocsApi
  /** Of a document without a file, when it has no words to be named after. */
  untitled: () => string
  showError: (message: string) => void
  engine?: Engine
}

const MAX_NAME = 60

export class DocsSession {
  readonly store = new Store<SessionState>({ stage: { kind: 'opening' }, path: null, isSaving: false, isUnsaved: false })
  readonly #options: SessionOptions
  readonly #engine: Engine
  readonly #endings: (() => void)[] = []
  readonly #keeper = new WorkKeeper(() => void this.#writeRecovery())
  #editor: DocsEditor | undefined
  #saving: Promise<boolean> = Promise.resolve(true)
  /** The document was unsaved when it was opened: it comes from a recovery copy, or the assistant wrote it. */
  #isBornUnsaved = false
  /** The document as it was last kept safe, or given up. */
  #kept: unknown
  /** As it was when the keeper last heard of it. */
  #seen: unknown
  /** What the assistant wrote goes into the blank document as soon as that can be edited. */
  #written: WrittenContent | undefined
  #givenTitle: string | undefined

  constructor(options: SessionOptions) {
    this.#options = options
    this.#engine = options.engine ?? withFontHeights(startEngine(), options.api.fontMetrics)
  }

  get state(): SessionState {
    return this.store.snapshot
  }

  start(): () => void {
    const { api } = this.#options
    this.#endings.push(
      api.onRenamed(({ oldPath, newPath }) => {
        if (this.state.path === oldPath) this.store.change({ path: newPath })
      }),
      api.answerCloseState(() => ({ dirty: this.isUnsaved, autoSave: false })),
      api.answerSaveToClose(() => this.save()),
      api.onGivenUp(() => (this.#kept = this.#editor?.view.state.doc)),
      api.onTeardown(() => this.end()),
      () => this.#keeper.stop(),
    )
    void this.#openFirst()
    return () => this.end()
  }

  end(): void {
    for (const end of this.#endings.splice(0)) end()
  }

  /** The editor of the open document; a document that needs one begins to be edited here. */
  setEditor(editor: DocsEditor | undefined): void {
    this.#editor = editor
    this.#kept = undefined
    if (editor && this.#written) {
      fillDocument(editor.view, this.#written.html)
      if (this.#written.revisions) editor.setRecording(true)
      this.#written = undefined
    }
    const follow = editor?.subscribe(() => this.#changed())
    if (follow) this.#endings.push(follow)
    this.#changed()
  }

  get isUnsaved(): boolean {
    return this.#editor !== undefined && (this.#isBornUnsaved || this.#editor.isUnsaved)
  }

  async openWithPassword(password: string): Promise<void> {
    const { stage } = this.state
    if (stage.kind !== 'password') return
    try {
      // The file may have another name by now.
      const reply = await this.#options.api.openWithPassword(this.state.path ?? stage.path, password)
      if (reply.ok) await this.#open(reply.result)
      else this.store.change({ stage: { ...stage, error: reply.error } })
    } catch (error) {
      this.#failed(error)
    }
  }

  /** One save after the other; true when the document is on disk as it was at the call. */
  save(): Promise<boolean> {
    return this.#queue(editor => this.#saveInPlace(editor))
  }

  saveAs(): Promise<boolean> {
    return this.#queue(async editor => {
      const { bytes, doc } = await editor.bytes()
      const { path } = this.state
      const reply = await this.#options.api.saveAs(path === null ? this.#suggestedName() : fileNameOf(path), bytes, path)
      if (reply.ok) return this.#saved(doc, reply)
      // Without an error the user has decided not to save.
      if (reply.error) this.#options.showError(reply.error)
      return false
    })
  }

  /** For files made of the document: its name with no extension. */
  get title(): string {
    const { path } = this.state
    return (path === null ? this.#suggestedName() : fileNameOf(path)).replace(/\.docx$/i, '')
  }

  async #openFirst(): Promise<void> {
    const { api } = this.#options
    try {
      const reply = await api.pendingOpen()
      if (reply) {
        if ('needsPassword' in reply)
          this.store.change({ stage: { kind: 'password', path: reply.path, name: reply.name }, path: reply.path })
        else await this.#open(reply)
        return
      }
      await api.newBlank()
      const kept = await api.keptWork()
      const written = kept ? null : await api.aiContent()
      this.#written = written ?? undefined
      this.#givenTitle = written?.title
      this.#isBornUnsaved = kept !== null || written !== null
      this.store.change({ stage: { kind: 'open', file: await (kept ? this.#engine.open(kept) : this.#engine.blank(written?.layout)) } })
    } catch (error) {
      this.#failed(error)
    }
  }

  #failed(error: unknown): void {
    this.store.change({ stage: { kind: 'failed', message: errorText(error) } })
  }

  async #open({ path, data, recovered }: OpenedFile): Promise<void> {
    this.#isBornUnsaved = recovered === true
    this.store.change({ stage: { kind: 'open', file: await this.#engine.open(data) }, path })
  }

  #queue(write: (editor: DocsEditor) => Promise<boolean | 'again'>): Promise<boolean> {
    const run = async (): Promise<boolean> => {
      const editor = this.#editor
      if (!editor) return false
      this.store.change({ isSaving: true })
      try {
        let result = await write(editor)
        while (result === 'again') result = await this.#saveInPlace(editor)
        return result
      } catch (error) {
        this.#options.showError(errorText(error))
        return false
      } finally {
        this.store.change({ isSaving: false })
        // What was typed meanwhile had to wait.
        this.#seen = undefined
        this.#changed()
      }
    }
    this.#saving = this.#saving.then(run)
    return this.#saving
  }

  async #saveInPlace(editor: DocsEditor): Promise<boolean | 'again'> {
    const { api, showError } = this.#options
    const { bytes, doc } = await editor.bytes()
    const { path } = this.state
    const reply = path === null ? await api.saveAsNew(this.#suggestedName(), bytes) : await api.save(path, bytes)
    if (reply.ok) return this.#saved(doc, reply)
    // The file was renamed on the way.
    if (this.state.path !== path) return 'again'
    if (reply.error) showError(reply.error)
    return false
  }

  /** "again" when the password changed while the document was written. */
  #saved(doc: Node, { path, passwordIntentPending }: { path?: string; passwordIntentPending: boolean }): true | 'again' {
    this.#isBornUnsaved = false
    // A save in place tells no path: the file may have got another one meanwhile.
    if (path !== undefined) this.store.change({ path })
    this.#editor?.markSaved(doc)
    return passwordIntentPending ? 'again' : true
  }

  /** The editor also tells of what is no change to the document. */
  #changed(): void {
    const { isUnsaved } = this
    this.store.change({ isUnsaved })
    const doc = isUnsaved ? this.#editor!.view.state.doc : undefined
    if (doc === this.#seen) return
    this.#seen = doc
    if (doc) this.#keeper.changed()
    else this.#keeper.stop()
  }

  async #writeRecovery(): Promise<void> {
    const { path, isSaving } = this.state
    const editor = this.#editor
    if (!editor || isSaving || !this.isUnsaved || this.#kept === editor.view.state.doc) return
    const { bytes, doc } = await editor.bytes()
    // A save that came meanwhile has more, and what the user has given up is not wanted.
    if (!this.isUnsaved || this.#kept === doc) return
    if ((await this.#options.api.writeRecovery(path, bytes)).ok) this.#kept = doc
    else this.#keeper.changed()
  }

  #suggestedName(): string {
    const doc = this.#editor?.view.state.doc
    const first = doc?.children.find(block => block.textContent.trim() !== '')
    const name = (this.#givenTitle ?? first?.textContent ?? '')
      .trim()
      .slice(0, MAX_NAME)
      .replace(/[\\/:*?"<>|\s]+/g, ' ')
      .trim()
    return `${name || this.#options.untitled()}.docx`
  }
}
