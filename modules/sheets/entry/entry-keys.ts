// The keys while something is typed.

import type { SheetsEditor } from '../editor/sheets-editor'
import type { SelectionKeys } from '../selection/keys'
import type { Place } from '../model/steps'
import { freeCorner } from '../selection/moves'
import type { Selection } from '../model/selection'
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
    // With Shift the formula stands once, and its results take the cells that they need.
    if (isControl) entry.commit(undefined, { isForAll: !shiftKey })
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
  if (!key.startsWith('Arrow') || altKey) return false
  if (!isControl) return pressArrow(entry, editor, keys, event)
  if (!entry.snapshot.isTyped || !entry.canPoint) return false
  keys.turns.take(() => pointAtEdge(entry, editor, keys, event))
  return true
}

/** In an entry that was begun by typing the arrows point at cells, or end it. */
function pressArrow(entry: CellEntry, editor: SheetsEditor, keys: SelectionKeys, { key, shiftKey }: KeyboardEvent): boolean {
  const { isTyped, pointing } = entry.snapshot
  if (!isTyped) return false
  if (entry.canPoint) {
    const pointed = pointedCells(entry)
    const to = keys.arrowFrom(shiftKey && pointing ? freeCorner(pointed, keys.ground) : pointed.active, key)!
    pointTo(entry, editor, to, shiftKey)
    return true
  }
  if (shiftKey) return false
  entry.commit(selection => keys.afterArrow(selection, key) ?? selection)
  return true
}

/** As the same keys move and extend the selection. */
async function pointAtEdge(entry: CellEntry, editor: SheetsEditor, keys: SelectionKeys, { key, shiftKey }: KeyboardEvent): Promise<void> {
  const { pointing, text } = entry.snapshot
  const to = await keys.edgeFrom(pointedCells(entry), key, shiftKey && pointing !== undefined)
  if (entry.snapshot.text === text && entry.canPoint) pointTo(entry, editor, to, shiftKey)
}

function pointedCells({ snapshot: { pointing }, home }: CellEntry): Selection {
  return pointing ? { active: pointing.anchor, ranges: [pointing.area] } : home.selection
}

function pointTo(entry: CellEntry, editor: SheetsEditor, to: Place, isExtending: boolean): void {
  if (isExtending && entry.snapshot.pointing) entry.extendPointed(to)
  else entry.point(to)
  editor.reveal(to)
}
