// One document from its opening to the end of its tab: what is shown of it, and how it gets into its file.

import type { Node } from 'prosemirror-model'
import { failureText } from '../../../page/strings'
import type { DocsApi } from '../../../bridge'
import { fileNameOf, nameFromWords, ToldError } from '../../../common'
import type { DocumentDefaults } from '../../../common/service-input'
import { DocumentWork, Store, tellEnding, type Reading, type SaveReply, type SaveTarget } from '../../editor'
import { goOnFrom } from '../editing/beginning'
import { untilComposed } from '../editing/input/composing'
import type { DocsEditor } from '../editing/editor'
import { fillDocument } from '../editing/written-text'
import type { Engine, OpenedDocument } from '../engine/engine'
import { documentText } from '../model/live-text'
import { withoutBoxes } from '../model/stories'

type OpenReply = Awaited<ReturnType<DocsApi['pendingOpen']>>
type WrittenContent = Extract<Awaited<ReturnType<DocsApi['aiContent']>>, { html: string }>
type OpenedFile = Extract<OpenReply, { data: Uint8Array }>

export type SessionStage =
  /** The first pages of a long document are there before the whole. */
  | { kind: 'opening'; beginning?: OpenedDocument }
  | { kind: 'password'; path: string; name: string; error?: string }
  | { kind: 'failed'; message: string }
  | { kind: 'open'; file: OpenedDocument }

export interface SessionOptions {
  api: DocsApi
  /** The title of a document without a file, when it has no words to be named after. */
  untitled: () => string
  /** Signs changes and comments while nobody is known. */
  someone: () => string
  /** What is said of a file that the engine refuses. */
  damaged: (name: string) => string
  engine: Engine
}

const MAX_NAME = 60
/** A report has less room between its paragraphs. */
const REPORT_SPACING = { spaceAfterTwips: 60 }

export class DocsSession {
  /** `hasPassword`: the file cannot be opened without one. */
  readonly store = new Store<{ stage: SessionStage; hasPassword: boolean }>({ stage: { kind: 'opening' }, hasPassword: false })
  readonly work: DocumentWork<Node, Uint8Array>
  readonly #options: SessionOptions
  readonly #engine: Engine
  #editor: DocsEditor | undefined
  #endFollowing: (() => void) | undefined
  /** While only the first pages are there: what is saved waits for the whole document. */
  #beginning: { editor: DocsEditor; whole: Promise<void>; end: () => void } | undefined
  /** The document was unsaved when it was opened: it comes from a recovery copy, or the assistant wrote it. */
  #isBornUnsaved = false
  /** What the assistant wrote goes into the blank document as soon as that can be edited. */
  #written: WrittenContent | undefined
  #givenTitle: string | undefined
  /** What the user calls the file that was opened. */
  #opened: { path: string; name: string } | undefined
  #author: string | null = null

  constructor(options: SessionOptions) {
    this.#options = options
    const { api } = options
    this.#engine = options.engine
    this.work = new DocumentWork({
      api,
      read: () => this.#read(),
      save: (reading, target) => this.#save(reading, target),
      keepSafe: async (bytes, path) => (await api.writeRecovery(path, bytes)).ok,
      isEqual: (one, other) => one.eq(other),
    })
  }

  readonly author = (): string => this.#author ?? this.#options.someone()

  /** He may sign in while the document is open. */
  async askAuthor(): Promise<void> {
    this.#author = await this.#options.api.author()
  }

  start(): () => void {
    const { api } = this.#options
    void this.askAuthor()
    const endings = [api.onTeardown(() => this.work.close()), api.answerShownDocument(async () => (await this.#read())?.content ?? null)]
    void this.#openFirst()
    return () => {
      for (const end of endings) end()
      this.work.close()
    }
  }

  async #read() {
    await this.#beginning?.whole
    return this.#editor?.read()
  }

  /** The first pages of a long document take text at once. */
  setBeginning(editor: DocsEditor): void {
    let end = (): void => undefined
    const whole = new Promise<void>(resolve => (end = resolve))
    this.#beginning = { editor, whole, end }
    this.#follow(editor)
  }

  /** The editor of the open document; a document that needs one begins to be edited here. */
  setEditor(editor: DocsEditor | undefined): void {
    this.#endFollowing?.()
    this.#editor = editor
    if (!editor) return
    if (this.#written) {
      fillDocument(editor.view, this.#written.html)
      if (this.#written.revisions) editor.setRecording(true)
      this.#written = undefined
    }
    this.#follow(editor)
    if (!this.#beginning) return
    goOnFrom(this.#beginning.editor, editor)
    this.#beginning.end()
    this.#beginning = undefined
  }

  #follow(editor: DocsEditor): void {
    this.work.opened(withoutBoxes(editor.view.state.doc), { isUnsaved: this.#isBornUnsaved })
    this.#endFollowing = editor.subscribe(() => this.work.changed(withoutBoxes(editor.view.state.doc)))
  }

  async openWithPassword(password: string): Promise<void> {
    const { stage } = this.store.snapshot
    if (stage.kind !== 'password') return
    try {
      // The file may have another name by now.
      const reply = await this.#options.api.openWithPassword(this.work.state.path ?? stage.path, password)
      if (reply.ok) await this.#open(reply.result)
      else this.store.change({ stage: { ...stage, error: reply.error } })
    } catch (error) {
      this.#failed(error)
    }
  }

  /** Takes effect with the save that follows at once. Null takes the password away. */
  async setPassword(password: string | null): Promise<boolean> {
    const { ok } = await this.#options.api.setPassword(this.work.state.path, password)
    const isSaved = ok && (await this.work.save())
    if (isSaved) this.store.change({ hasPassword: password !== null })
    return isSaved
  }

  /** Another document, for whoever needs its pages. */
  openOther(bytes: Uint8Array): Promise<OpenedDocument> {
    return this.#engine.open(bytes)
  }

  /** For files made of the document: its name with no extension. */
  get title(): string {
    return this.#nameOf(this.work.state.path).replace(/\.docx$/i, '')
  }

  async #openFirst(): Promise<void> {
    const { api } = this.#options
    try {
      const reply = await api.pendingOpen()
      if (reply) {
        if ('needsPassword' in reply) {
          this.work.setPath(reply.path)
          this.store.change({ stage: { kind: 'password', path: reply.path, name: reply.name } })
        } else await this.#open(reply)
        return
      }
      await api.newBlank()
      const kept = await api.keptWork()
      if (kept) this.work.restored()
      const written = kept ?? (await api.aiContent())
      const model = written && 'document' in written ? written.document : undefined
      this.#written = written && 'html' in written ? written : undefined
      this.#givenTitle = written?.title
      if (written && 'remark' in written && written.remark) tellEnding(written.remark)
      // Without a title it is what every new document begins with.
      this.#isBornUnsaved = kept !== null || written?.title !== undefined
      this.store.change({
        stage: { kind: 'open', file: await (model ? this.#engine.open(model) : this.#engine.blank(await this.#look())) },
      })
    } catch (error) {
      this.#failed(error)
    }
  }

  async #look(): Promise<DocumentDefaults> {
    const look = await this.#options.api.documentDefaults()
    return this.#written?.layout === 'report' ? { ...look, ...REPORT_SPACING } : look
  }

  #failed(error: unknown): void {
    console.error('[docs] the document cannot be opened:', error)
    this.#beginning?.end()
    this.store.change({ stage: { kind: 'failed', message: failureText(error) } })
  }

  async #open({ path, name, data, recovered, encrypted }: OpenedFile): Promise<void> {
    this.#isBornUnsaved = recovered === true
    if (recovered) this.work.restored()
    this.#opened = { path, name }
    this.work.setPath(path)
    const showBeginning = (beginning: OpenedDocument): void => {
      if (this.store.snapshot.stage.kind === 'opening') this.store.change({ stage: { kind: 'opening', beginning } })
    }
    const opening = data.length > 0 ? this.#engine.open(data, showBeginning) : this.#engine.blank(await this.#look())
    const file = await opening.catch((cause: unknown) => {
      throw new ToldError(this.#options.damaged(name), { cause })
    })
    if (this.#beginning) await untilComposed(this.#beginning.editor.view)
    this.store.change({ stage: { kind: 'open', file }, hasPassword: encrypted })
  }

  async #save(reading: Reading<Node, Uint8Array>, { path, isSaveAs }: SaveTarget): Promise<SaveReply<Node>> {
    const { api } = this.#options
    const { content: bytes } = reading
    const missing = await this.#editor?.missingFrom(reading)
    if (path !== null && !isSaveAs) {
      const reply = await api.save(path, bytes, false, missing)
      return reply.ok ? { ok: true, mustRepeat: reply.passwordIntentPending } : reply
    }
    const reply = isSaveAs
      ? await api.saveAs(this.#nameOf(path), bytes, path, missing)
      : await api.saveAsNew(this.#suggestedName(), bytes, missing)
    return reply.ok ? { ok: true, path: reply.path, mustRepeat: reply.passwordIntentPending } : reply
  }

  #nameOf(path: string | null): string {
    if (path === null) return this.#suggestedName()
    return path === this.#opened?.path ? this.#opened.name : fileNameOf(path)
  }

  #suggestedName(): string {
    const text = this.#editor ? documentText(this.#editor.view.state.doc) : ''
    const title = this.#givenTitle ?? /\S.*/.exec(text)?.[0] ?? ''
    const name = nameFromWords(title.replace(/[\\/:*?"<>|\s]+/g, ' '), MAX_NAME)
    return `${name || this.#options.untitled()}.docx`
  }
}
