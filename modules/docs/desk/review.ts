// What can be done with changes and comments: go from one to the next, and decide.

import { Selection, type EditorState } from 'prosemirror-state'
import type { Store } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { settleChanges } from '../editing/tracking/settle-changes'
import { allowPart } from '../layout/live-story'
import type { ViewState } from './view-state'
import { currentEntry, decided, entriesOf, neighbourEntry, withFindings, type ChangeEntry, type Entry } from '../editing/review/entries'

/** There is something to decide or to answer. Comments may stand on pages that are not read yet. */
export function isReviewed({ view, shown }: DocsEditor): boolean {
  return shown.comments.length > 0 || entriesOf(view.state.doc, []).length > 0
}

export class Review {
  readonly #editor: DocsEditor
  readonly #view: Store<ViewState>

  constructor(editor: DocsEditor, view: Store<ViewState>) {
    this.#editor = editor
    this.#view = view
  }

  get entries(): readonly Entry[] {
    const { doc } = this.#state
    return withFindings(entriesOf(doc, this.#editor.shown.comments), doc, this.#view.snapshot.reviewed)
  }

  get current(): Entry | undefined {
    return currentEntry(this.entries, this.#state, this.#view.snapshot.entry)
  }

  step(direction: 1 | -1): void {
    const next = neighbourEntry(this.entries, this.#state, this.current, direction)
    this.#view.change({ isReviewing: true })
    if (next) this.goTo(next)
  }

  goTo({ id, from }: Entry): void {
    const { tr, doc } = this.#state
    this.#view.change({ entry: id })
    this.#editor.view.dispatch(allowPart(tr.setSelection(Selection.near(doc.resolve(from)))).scrollIntoView())
  }

  /** A press on a change or a comment opens it, and the next key in the text closes it where it lies over that. Answers what ends it. */
  hearPresses(): () => void {
    const { dom } = this.#editor.view
    const open = ({ target }: MouseEvent): void => {
      const isReviewed = (target as Element).closest(this.#view.snapshot.isReviewing ? '.commented, .inserted, .deleted' : '.commented')
      this.#view.change({ entry: isReviewed ? this.current?.id : undefined })
    }
    const close = (): void => this.#view.change({ entry: undefined })
    dom.addEventListener('click', open)
    dom.addEventListener('keydown', close)
    return () => {
      dom.removeEventListener('click', open)
      dom.removeEventListener('keydown', close)
    }
  }

  /** Decides on what is selected, else on the current change. */
  decide(isAccepted: boolean): void {
    if (!this.#state.selection.empty) this.#editor.run(settleChanges(isAccepted))
    else this.decideCurrent(isAccepted)
  }

  /** All of it, and nothing else, also when a word of it or text around it is selected. The next one is then the current one. */
  decideCurrent(isAccepted: boolean): void {
    const { current } = this
    if (current && 'change' in current) this.#settle(current, isAccepted)
    // At a comment, or in text as it was: nobody decides on what he has not seen.
    else this.#goToChange(this.#state.selection.head)
  }

  #settle(entry: ChangeEntry, isAccepted: boolean): void {
    const tr = decided(this.#state, entry, isAccepted)
    if (!tr) return
    this.#editor.run((_, dispatch) => (dispatch?.(tr), true))
    this.#goToChange(tr.mapping.map(entry.from, -1))
  }

  /** The next one from there, or else the first. */
  #goToChange(place: number): void {
    const changes = this.entries.filter(entry => 'change' in entry)
    const next = changes.find(entry => entry.from >= place) ?? changes[0]
    if (next) this.goTo(next)
  }

  get #state(): EditorState {
    return this.#editor.view.state
  }
}
