// Where a selected object is changed: in the panel beside the cells, by whoever presses it twice or begins to write.

import { flushSync } from 'react-dom'
import type { Desk } from '../../desk/desk'

/** With the cursor in the text, for objects that have one. `typed` was meant for it. */
export function editDrawing({ view }: Desk, typed = ''): void {
  flushSync(() => view.change({ panel: 'format' }))
  const field = document.querySelector<HTMLTextAreaElement>('.shape-text')
  if (!field) return
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
  // So that it can be undone as the next letters can.
  if (typed !== '') document.execCommand('insertText', false, typed)
}
