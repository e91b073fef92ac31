// The field that has the keys of the canvas holds the text that is edited, with its cursor. Without a look of its own it serves nobody
// but screen readers and braille displays, which follow both there.

import { compare, inOrder, textOf, type TextPlace } from '../text/edited-text'
import type { OpenText, TextEditing } from '../text/text-editing'

interface FieldText {
  text: string
  from: number
  to: number
  direction: 'forward' | 'backward'
}

const EMPTY: FieldText = { text: '', from: 0, to: 0, direction: 'forward' }

/** Of the page's one canvas. */
let shown = EMPTY
/** The letters of an input method are in the field. */
let isComposing = false

/** Answers what ends it. */
export function showTextIn(field: HTMLTextAreaElement, { store }: TextEditing): () => void {
  const show = (): void => {
    const { text } = store.snapshot
    shown = text ? fieldText(text) : EMPTY
    putBack(field)
  }
  const onStart = (): void => void (isComposing = true)
  // Keys that do nothing to the text may have moved the field's own cursor.
  const onKeyDown = (): void => putBack(field)
  const endWatch = store.subscribe(show)
  field.addEventListener('compositionstart', onStart)
  field.addEventListener('keydown', onKeyDown)
  return () => {
    endWatch()
    field.removeEventListener('compositionstart', onStart)
    field.removeEventListener('keydown', onKeyDown)
    shown = EMPTY
    isComposing = false
  }
}

/** What the user has written in the field, which has its own text again afterwards. */
export function takeWritten(field: HTMLTextAreaElement): string {
  const { text, from, to } = shown
  const written = field.value.slice(from, field.value.length - (text.length - to))
  isComposing = false
  putBack(field)
  return written
}

function putBack(field: HTMLTextAreaElement): void {
  if (isComposing) return
  const { text, from, to, direction } = shown
  if (field.value !== text) field.value = text
  if (field.selectionStart !== from || field.selectionEnd !== to) field.setSelectionRange(from, to, direction)
}

function fieldText({ paragraphs, range }: Pick<OpenText, 'paragraphs' | 'range'>): FieldText {
  const texts = paragraphs.map(textOf)
  const offsetOf = ({ para, offset }: TextPlace): number => texts.slice(0, para).join('\n').length + (para > 0 ? 1 : 0) + offset
  const [from, to] = inOrder(range).map(offsetOf) as [number, number]
  // Fields know no other ends of lines.
  const text = texts.join('\n').replaceAll(/[\v\r]/g, '\n')
  return { text, from, to, direction: compare(range.head, range.anchor) < 0 ? 'backward' : 'forward' }
}
