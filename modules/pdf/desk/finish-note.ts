// A note that is being written is finished when it is sent, and counts as it stands when the document is saved, printed or closed.

let isNow = false

/** At once, while a field that only loses the keyboard may get it back. */
export function finishField(field: HTMLTextAreaElement): void {
  isNow = true
  field.blur()
  isNow = false
}

/** Asked when the field is left. */
export function isFinishing(): boolean {
  return isNow
}

export function finishNote(): void {
  const field = document.activeElement
  if (field instanceof HTMLTextAreaElement && field.closest('.pdf-comments')) finishField(field)
}
