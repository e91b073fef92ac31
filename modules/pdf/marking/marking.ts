// Marks come and go, and every step can be undone until it is saved.

import { Store } from '../../shared'
import type { Mark } from './marks'

export interface MarkingState {
  marks: readonly Mark[]
  past: readonly (readonly Mark[])[]
  future: readonly (readonly Mark[])[]
}

export class Marking {
  readonly store = new Store<MarkingState>({ marks: [], past: [], future: [] })

  get marks(): readonly Mark[] {
    return this.store.snapshot.marks
  }

  change(marks: readonly Mark[]): void {
    this.store.change({ marks, past: [...this.store.snapshot.past, this.marks], future: [] })
  }

  add(...marks: Mark[]): void {
    this.change([...this.marks, ...marks])
  }

  remove(id: string): void {
    this.change(this.marks.filter(mark => mark.id !== id))
  }

  setNote(id: string, note: string): void {
    this.change(this.marks.map(mark => (mark.id === id ? { ...mark, note } : mark)))
  }

  undo(): void {
    const { past, future } = this.store.snapshot
    const marks = past.at(-1)
    if (marks) this.store.change({ marks, past: past.slice(0, -1), future: [...future, this.marks] })
  }

  redo(): void {
    const { past, future } = this.store.snapshot
    const marks = future.at(-1)
    if (marks) this.store.change({ marks, past: [...past, this.marks], future: future.slice(0, -1) })
  }

  /** These are in the file now, and belong to its pages. What came while they were saved stays. */
  saved(marks: readonly Mark[]): void {
    this.store.change({ marks: this.marks.filter(mark => !marks.includes(mark)), past: [], future: [] })
  }
}
