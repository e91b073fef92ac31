// The keys while something is typed.

import type { SheetsEditor } from '../editor/sheets-editor'
import type { SelectionKeys } from '../selection/keys'
import { freeCorner } from '../selection/moves'
import type { CellEntry } from './cell-entry'

/** True when the key was not meant for the text. */
export function pressEntryKey(entry: CellEntry, editor: SheetsEditor, keys: SelectionKeys, event: KeyboardEvent): boolean {
  const { key, shiftKey, altKey } = event
  const isControl = event.ctrlKey || event.metaKey
  if (key === 'Escape') {
    entry.cancel()
    return true
  }
  if (key === 'Enter' && !altKey) {
    if (isControl) entry.commit(undefined, { isForAll: true })
    else entry.commit(selection => keys.afterEnter(selection, shiftKey))
    return true
  }
  if (key === 'Tab') {
    entry.commit(selection => keys.afterTab(selection, shiftKey))
    return true
  }
  if (key === 'F4') {
    entry.cycleMarks()
    return true
  }
  if (key === 'F2') {
    entry.store.change({ isTyped: !entry.snapshot.isTyped })
    return true
  }
  if (!key.startsWith('Arrow') || isControl || altKey) return false
  return pressArrow(entry, editor, keys, event)
}

/** In an entry that was begun by typing the arrows point at cells, or end it. */
function pressArrow(entry: CellEntry, editor: SheetsEditor, keys: SelectionKeys, { key, shiftKey }: KeyboardEvent): boolean {
  const { isTyped, pointing } = entry.snapshot
  if (!isTyped) return false
  if (entry.canPoint) {
    const from = pointing
      ? shiftKey
        ? freeCorner({ active: pointing.anchor, ranges: [pointing.area] }, keys.ground)
        : pointing.anchor
      : entry.home.selection.active
    const to = keys.arrowFrom(from, key)!
    if (shiftKey && pointing) entry.extendPointed(to)
    else entry.point(to)
    editor.reveal(to)
    return true
  }
  if (shiftKey) return false
  entry.commit(selection => keys.afterArrow(selection, key) ?? selection)
  return true
}
