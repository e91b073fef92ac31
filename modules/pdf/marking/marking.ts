// The user's changes with their history. It goes on past saves, since each begins with the document that the page has read.

import { ownEntry } from '../../../common'
import type { PdfFormValue } from '../../../main/pdf/edit/channels'
import { Store } from '../../editor'
import type { SavedNote } from '../engine/messages'
import { NO_CHANGES, type Changes, type NoteChange } from './changes'
import type { Drawing, DrawingLook } from './drawings'
import type { Mark } from './marks'
import { Steps, typedStep } from './typed-step'

export interface MarkingState {
  changes: Changes
  past: readonly Changes[]
  future: readonly Changes[]
}

export class Marking {
  readonly store = new Store<MarkingState>({ changes: NO_CHANGES, past: [], future: [] })
  readonly #steps = new Steps()

  get changes(): Changes {
    return this.store.snapshot.changes
  }

  /** Changes of the same `step` that follow each other are undone together. */
  change(change: Partial<Changes>, step?: string): void {
    const { changes, past } = this.store.snapshot
    this.store.change({ changes: { ...changes, ...change }, past: this.#steps.goesOn(step) ? past : [...past, changes], future: [] })
  }

  addMarks(...marks: Mark[]): void {
    this.change({ marks: [...this.changes.marks, ...marks] })
  }

  changeMark(id: string, change: Partial<Mark>): void {
    this.change({ marks: this.changes.marks.map(mark => (mark.id === id ? { ...mark, ...change } : mark)) })
  }

  addDrawing(drawing: Drawing): void {
    // A new text and its letters are one step.
    this.change({ drawings: [...this.changes.drawings, drawing] }, `${typedStep('write', '', '')} ${drawing.id}`)
  }

  changeDrawing(id: string, change: Partial<Drawing> | Partial<DrawingLook>, step?: string): void {
    const drawings = this.changes.drawings.map(drawing => (drawing.id === id ? ({ ...drawing, ...change } as Drawing) : drawing))
    this.change({ drawings }, step && `${step} ${id}`)
  }

  /** A mark or a drawing. */
  remove(id: string): void {
    const { marks, drawings } = this.changes
    this.change({ marks: marks.filter(mark => mark.id !== id), drawings: drawings.filter(drawing => drawing.id !== id) })
  }

  fill(value: PdfFormValue): void {
    const { fields } = this.changes
    const before = ownEntry(fields, value.name)
    const textOf = (entry: PdfFormValue | undefined): string => (entry && entry.kind !== 'checkbox' && entry.value) || ''
    this.change({ fields: { ...fields, [value.name]: value } }, typedStep(`field ${value.name}`, textOf(before), textOf(value)))
  }

  /** One step with the field that it follows, unless the user has gone on meanwhile. */
  fillTotal(total: PdfFormValue, filled: string): void {
    this.change({ fields: { ...this.changes.fields, [total.name]: total } }, this.#steps.of(`field ${filled}`))
  }

  changeNote(note: SavedNote, change: Partial<NoteChange>): void {
    this.changeNotes([note], change)
  }

  changeNotes(changed: readonly SavedNote[], change: Partial<NoteChange>): void {
    const notes = { ...this.changes.notes }
    for (const note of changed) notes[note.key] = { replies: [], ...notes[note.key], ...change, note }
    this.change({ notes })
  }

  /** The notes leave the file with the next save. */
  deleteNotes(deleted: readonly SavedNote[]): void {
    this.changeNotes(deleted, { replies: [], isDeleted: true })
  }

  /** What follows is no part of the step before. Answers the state from which `joinSince` goes on. */
  beginStep(): Changes {
    this.#steps.end()
    return this.changes
  }

  /** Everything since that state is one step. */
  joinSince(state: Changes): void {
    const at = this.store.snapshot.past.indexOf(state)
    this.#steps.end()
    if (at >= 0) this.store.change({ past: this.store.snapshot.past.slice(0, at + 1) })
  }

  undo(): void {
    const { changes, past, future } = this.store.snapshot
    const before = past.at(-1)
    this.#steps.end()
    if (before) this.store.change({ changes: before, past: past.slice(0, -1), future: [...future, changes] })
  }

  redo(): void {
    const { changes, past, future } = this.store.snapshot
    const after = future.at(-1)
    this.#steps.end()
    if (after) this.store.change({ changes: after, past: [...past, changes], future: future.slice(0, -1) })
  }

  /** From a recovery copy: much of it may have been saved before, so the history begins there. */
  restore(changes: Partial<Changes>): void {
    this.store.change({ changes: { ...NO_CHANGES, ...changes }, past: [], future: [] })
  }

  /** The page has another document, which holds everything so far. */
  beginAnew(): void {
    this.#steps.end()
    this.store.change({ changes: NO_CHANGES, past: [], future: [] })
  }
}
