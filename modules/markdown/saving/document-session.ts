// The document of the page between its file and its editor: what a save sends, and what it changes in the text.

import { ChangeSet, type Text } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import type { MarkdownApi } from '../../../bridge'
import { nameFromWords } from '../../../common'
import type { FileChange, ImageRewrite } from '../../../main/hosts/markdown/channels'
import { DocumentWork, type Reading, type SaveReply, type SaveTarget } from '../../editor'
import { changeForGood } from '../source/source-editor'
import { frontLinesIn } from '../front-lines'
import { lineEndsOf, writtenText } from './line-ends'

const NAME_LINES = 40
const NAME_MAX = 60

export class DocumentSession {
  readonly work: DocumentWork<Text, string>
  readonly #api: MarkdownApi
  readonly #view: EditorView
  /** The name of a text without words that needs a file. */
  #untitledName: string | undefined

  constructor(api: MarkdownApi, view: EditorView) {
    this.#api = api
    this.#view = view
    this.work = new DocumentWork({
      api,
      read: () => ({ version: view.state.doc, content: writtenText(view.state) }),
      save: (reading, target) => this.#save(reading, target),
      keepSafe: text => api.keepUnsaved(text),
      isEqual: (one, other) => one.eq(other),
    })
  }

  /** The editor shows the text by now. */
  opened(path: string | null, text: string): void {
    this.#view.dispatch({ effects: lineEndsOf(text) })
    this.work.setPath(path)
    this.work.opened(this.#view.state.doc)
  }

  /** Another program has written the file, and the user has changed nothing. Undo leads back. Of a file that is gone only the page has the text. */
  take(change: FileChange): void {
    if ('isGone' in change) return this.work.opened(this.#view.state.doc, { isUnsaved: true })
    const { text } = change
    const [old, now] = [this.#view.state.doc.toString(), text.replace(/\r\n?/g, '\n')]
    const shorter = Math.min(old.length, now.length)
    let from = 0
    while (from < shorter && old[from] === now[from]) from++
    let kept = 0
    while (kept < shorter - from && old.at(-1 - kept) === now.at(-1 - kept)) kept++
    this.#view.dispatch({ changes: { from, to: old.length - kept, insert: now.slice(from, now.length - kept) } })
    this.opened(this.work.state.path, text)
    this.#api.tookChanges()
  }

  /** Pictures lie beside the document, so it needs a file first. */
  async hasFile(untitledName: string): Promise<boolean> {
    if (this.work.state.path !== null) return true
    this.#untitledName = untitledName
    return this.work.save().finally(() => (this.#untitledName = undefined))
  }

  /** The title, else the first words; nothing for an empty text. */
  suggestedName(): string | undefined {
    const { doc } = this.#view.state
    const above = frontLinesIn(doc)
    for (let number = above + 1; number <= Math.min(doc.lines, above + NAME_LINES); number++) {
      const name = doc
        .line(number)
        .text.replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
        .replace(/^[\s#>*+-]+|[*_`~<>[\]]/g, '')
        .trim()
      if (/[\p{L}\p{N}]/u.test(name)) return nameFromWords(name, NAME_MAX)
    }
    return undefined
  }

  async #save({ version, content }: Reading<Text, string>, { path, isSaveAs }: SaveTarget): Promise<SaveReply<Text>> {
    if (path !== null && !isSaveAs && !this.work.state.isUnsaved) return { ok: true }
    const suggestedName = this.suggestedName() ?? this.#untitledName
    const reply = await this.#api.save({ text: content, mode: isSaveAs ? 'saveAs' : 'save', suggestedName })
    if (!reply.ok) return reply
    if (!('path' in reply)) return { ok: false }
    return { ok: true, path: reply.path, ...(reply.imageRewrites && { version: await this.#rewritten(version, reply.imageRewrites) }) }
  }

  /** The file has the new names of its pictures already; so has the text from now on. Answers what was saved. */
  async #rewritten(saved: Text, rewrites: readonly ImageRewrite[]): Promise<Text> {
    const { imageSourceChanges } = await import('../../../main/hosts/markdown/sources')
    const sources = new Map(rewrites.map(({ from, to }) => [from, to]))
    const changesOf = (doc: Text): ChangeSet => ChangeSet.of(imageSourceChanges(doc.toString(), sources), doc.length)
    const changes = changesOf(this.#view.state.doc)
    if (!changes.empty) changeForGood(this.#view, changes)
    return changesOf(saved).apply(saved)
  }
}
