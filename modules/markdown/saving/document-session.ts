// The document of the page between its file and its editor: opened, changed, saved.

import { ChangeSet, type Text } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import type { MarkdownApi } from '../../../bridge'
import { errorText } from '../../../common'
import type { ImageRewrite } from '../../../main/hosts/markdown/channels'
import { imageSourceChanges } from '../../../main/hosts/markdown/sources'
import { WorkKeeper } from '../../shared'
import { NOT_UNDONE } from '../source/source-editor'

export interface SessionEvents {
  /** The document has its first file, another name, or has moved. */
  pathChanged(path: string): void
  dirtyChanged(isDirty: boolean): void
  saveFailed(error: string): void
}

const NAME_LINES = 40
const NAME_MAX = 60

export class DocumentSession {
  path: string | undefined
  private saved: Text
  private isDirty = false
  private lineBreak = '\n'
  private saving: Promise<unknown> = Promise.resolve()
  private readonly keeper = new WorkKeeper(() => this.api.reportUnsavedText(this.textOf(this.view.state.doc)))

  constructor(
    private readonly api: MarkdownApi,
    private readonly view: EditorView,
    private readonly events: SessionEvents,
  ) {
    this.saved = view.state.doc
  }

  /** The editor shows the text by now. */
  opened(path: string | undefined, text: string): void {
    this.path = path
    this.saved = this.view.state.doc
    this.lineBreak = /\r\n?|\n/.exec(text)?.[0] ?? '\n'
    this.textChanged()
  }

  renamed(path: string): void {
    this.path = path
    this.keepSoon()
    this.events.pathChanged(path)
  }

  textChanged(): void {
    const isDirty = !this.saved.eq(this.view.state.doc)
    if (isDirty !== this.isDirty) {
      this.api.reportDirtyState(isDirty)
      this.events.dirtyChanged(isDirty)
    }
    this.isDirty = isDirty
    this.keepSoon()
  }

  /** Keeps nothing more unless the user writes on. */
  close(): void {
    this.keeper.stop()
  }

  /** True when the document is on disk as it is now. One save follows the other. */
  save(mode: 'save' | 'saveAs', untitledName?: string): Promise<boolean> {
    const saving = this.saving.then(() => this.saveNow(mode, untitledName))
    this.saving = saving
    return saving
  }

  /** Pictures lie beside the document, so it needs a file first. */
  async hasFile(untitledName: string): Promise<boolean> {
    return this.path !== undefined || this.save('save', untitledName)
  }

  /** The title, else the first words; nothing for an empty text. */
  suggestedName(): string | undefined {
    const { doc } = this.view.state
    for (let number = 1; number <= Math.min(doc.lines, NAME_LINES); number++) {
      const name = doc
        .line(number)
        .text.replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
        .replace(/^[\s#>*+-]+|[*_`~<>[\]]/g, '')
        .trim()
      if (/[\p{L}\p{N}]/u.test(name)) return name.slice(0, NAME_MAX).trim()
    }
    return undefined
  }

  private keepSoon(): void {
    if (this.isDirty) this.keeper.changed()
    else this.keeper.stop()
  }

  /** With the line ends of the file. */
  private textOf(doc: Text): string {
    return doc.sliceString(0, doc.length, this.lineBreak)
  }

  private async saveNow(mode: 'save' | 'saveAs', untitledName: string | undefined): Promise<boolean> {
    if (mode === 'save' && this.path !== undefined && !this.isDirty) return true
    const { doc } = this.view.state
    const reply = await this.api
      .save({ text: this.textOf(doc), mode, suggestedName: this.suggestedName() ?? untitledName })
      .catch((error: unknown) => ({ ok: false as const, error: errorText(error) }))
    if (!reply.ok) this.events.saveFailed(reply.error)
    if (reply.ok && 'path' in reply) this.savedAs(doc, reply.path, reply.imageRewrites ?? [])
    return reply.ok && 'path' in reply
  }

  private savedAs(written: Text, path: string, rewrites: readonly ImageRewrite[]): void {
    const sources = new Map(rewrites.map(({ from, to }) => [from, to]))
    const changesOf = (doc: Text): ChangeSet => ChangeSet.of(imageSourceChanges(doc.toString(), sources), doc.length)
    if (sources.size > 0) {
      // The file has the new names already.
      this.saved = changesOf(written).apply(written)
      this.view.dispatch({ changes: changesOf(this.view.state.doc), annotations: NOT_UNDONE })
    } else this.saved = written
    const isMoved = path !== this.path
    this.path = path
    this.textChanged()
    if (isMoved) this.events.pathChanged(path)
  }
}
