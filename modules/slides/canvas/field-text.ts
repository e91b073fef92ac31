// The field that has the keys of the canvas holds the text that is edited, with its cursor. Without a look of its own it serves nobody
// but screen readers and braille displays, which follow both there.

import { compare, inOrder, textOf, type TextPlace } from '../text/edited-text'
import type { OpenText, TextEditing } from '../text/text-editing'

interface Shown {
  text: string
  from: number
  to: number
  direction: 'forward' | 'backward'
}

const EMPTY: Shown = { text: '', from: 0, to: 0, direction: 'forward' }

/** The text field of one canvas. */
export class FieldText {
  readonly #editing: TextEditing
  #shown = EMPTY
  /** The letters of an input method are in the field. */
  #isComposing = false

  constructor(editing: TextEditing) {
    this.#editing = editing
  }

  /** Answers what ends it. */
  showIn(field: HTMLTextAreaElement): () => void {
    const { store } = this.#editing
    const ending = new AbortController()
    const { signal } = ending
    const endWatch = store.subscribe(() => {
      const { text } = store.snapshot
      this.#shown = text ? shownOf(text) : EMPTY
      this.#putBack(field)
    })
    field.addEventListener('compositionstart', () => void (this.#isComposing = true), { signal })
    // Keys that do nothing to the text may have moved the field's own cursor.
    field.addEventListener('keydown', () => this.#putBack(field), { signal })
    return () => {
      endWatch()
      ending.abort()
    }
  }

  /** What the user has written in the field, which has its own text again afterwards. */
  takeWritten(field: HTMLTextAreaElement): string {
    const { text, from, to } = this.#shown
    const written = field.value.slice(from, field.value.length - (text.length - to))
    this.#isComposing = false
    this.#putBack(field)
    return written
  }

  #putBack(field: HTMLTextAreaElement): void {
    if (this.#isComposing) return
    const { text, from, to, direction } = this.#shown
    if (field.value !== text) field.value = text
    if (field.selectionStart !== from || field.selectionEnd !== to) field.setSelectionRange(from, to, direction)
  }
}

function shownOf({ paragraphs, range }: Pick<OpenText, 'paragraphs' | 'range'>): Shown {
  const texts = paragraphs.map(textOf)
  const offsetOf = ({ para, offset }: TextPlace): number => texts.slice(0, para).join('\n').length + (para > 0 ? 1 : 0) + offset
  const [from, to] = inOrder(range).map(offsetOf) as [number, number]
  // Fields know no other ends of lines.
  const text = texts.join('\n').replaceAll(/[\v\r]/g, '\n')
  return { text, from, to, direction: compare(range.head, range.anchor) < 0 ? 'backward' : 'forward' }
}
