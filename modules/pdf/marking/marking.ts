// Marks and form entries come and go, and every step can be undone until it is saved.

import type { WantedPage } from '../reading/page-places'
import type { PdfFormValue } from '../../../main/pdf/edit/channels'
import { Store } from '../../shared'
import { NO_CHANGES, hasChanges, type Changes, type Mark } from './marks'

export interface MarkingState {
  changes: Changes
  past: readonly Changes[]
  future: readonly Changes[]
}

export class Marking {
  readonly store = new Store<MarkingState>({ changes: NO_CHANGES, past: [], future: [] })
  /** In which the user is typing: its letters are one step. */
  #field: string | undefined

  get changes(): Changes {
    return this.store.snapshot.changes
  }

  get isChanged(): boolean {
    return hasChanges(this.changes)
  }

  add(...marks: Mark[]): void {
    this.#do({ marks: [...this.changes.marks, ...marks] })
  }

  remove(id: string): void {
    this.#do({ marks: this.changes.marks.filter(mark => mark.id !== id) })
  }

  setNote(id: string, note: string): void {
    this.#do({ marks: this.changes.marks.map(mark => (mark.id === id ? { ...mark, note } : mark)) })
  }

  fill(value: PdfFormValue): void {
    this.#do({ fields: { ...this.changes.fields, [value.name]: value } }, value.name)
  }

  arrange(pages: readonly WantedPage[]): void {
    this.#do({ pages })
  }

  restore(changes: Changes): void {
    this.#do(changes)
  }

  undo(): void {
    const { changes, past, future } = this.store.snapshot
    const before = past.at(-1)
    this.#field = undefined
    if (before) this.store.change({ changes: before, past: past.slice(0, -1), future: [...future, changes] })
  }

  redo(): void {
    const { changes, past, future } = this.store.snapshot
    const after = future.at(-1)
    this.#field = undefined
    if (after) this.store.change({ changes: after, past: [...past, changes], future: future.slice(0, -1) })
  }

  /** These are in the file now, and belong to its pages. What came while they were saved stays. */
  saved({ marks, fields, pages }: Changes): void {
    const left = Object.entries(this.changes.fields).filter(([name, value]) => fields[name] !== value)
    const later = this.changes.pages === pages ? undefined : this.changes.pages
    /** The file counts its pages anew. */
    const moved = <Item extends { page: number }>(items: readonly Item[]): Item[] =>
      items.flatMap(item => {
        const page = pages ? pages.findIndex(wanted => wanted.page === item.page) : item.page
        return page < 0 ? [] : { ...item, page }
      })
    const changes: Changes = {
      marks: moved(this.changes.marks.filter(mark => !marks.includes(mark))),
      fields: Object.fromEntries(left),
      ...(later && { pages: moved(later) }),
    }
    this.#field = undefined
    this.store.change({ changes: hasChanges(changes) ? changes : NO_CHANGES, past: [], future: [] })
  }

  #do(change: Partial<Changes>, field?: string): void {
    const { changes, past } = this.store.snapshot
    const isSameStep = field !== undefined && field === this.#field
    this.#field = field
    this.store.change({ changes: { ...changes, ...change }, past: isSameStep ? past : [...past, changes], future: [] })
  }
}
