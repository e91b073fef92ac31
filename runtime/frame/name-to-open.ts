// The name field of a dialog that opens files. Enter opens what stands in it: the beginning of a name is completed there, and arrow keys lead
// from one file to the next.

import type { FileRow } from './file-row'
import type { FileRows } from './file-rows'

export interface NameToOpen {
  /** The user has picked these in the list. */
  show(rows: readonly FileRow[]): void
  /** Selects the row that is named, and completes a name that is being typed. */
  follow(isTyping: boolean): void
}

export function nameToOpen(field: HTMLInputElement, files: FileRows): NameToOpen {
  const show = (rows: readonly FileRow[]): void => {
    field.value = rows.length === 1 ? rows[0]!.name : ''
    // The next letter begins another name.
    field.setSelectionRange(0, field.value.length)
  }
  const follow = (isTyping: boolean): void => {
    const typed = field.value
    const row = typed === '' ? undefined : files.find(typed, isTyping)
    files.select(row?.name ?? '')
    if (!row || !isTyping) return
    field.value = typed + row.name.slice(typed.length)
    field.setSelectionRange(typed.length, field.value.length)
  }
  field.addEventListener('input', event => {
    const { inputType, isComposing } = event as InputEvent
    if (!isComposing) follow(inputType === 'insertText' && field.selectionEnd === field.value.length)
  })
  field.addEventListener('compositionend', () => follow(true))
  field.addEventListener('keydown', event => {
    if (/^(?:Arrow(?:Up|Down)|Page)/.test(event.key) && files.lead(event)) event.preventDefault()
  })
  return { show, follow }
}
