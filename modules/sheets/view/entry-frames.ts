// Frames around the cells that the entry names, on the sheet that is shown.

import type { Frame } from '../grid/paint-overlays'
import { namedCells } from '../formula/references'
import type { Desk } from '../desk/desk'

/**
 * The index counts the names of the whole text, before those on other sheets drop out, so it does
 * not shift when some are skipped.
 */
export function entryFrames({ editor, entry }: Desk): Frame[] {
  const { isOpen, text, pointing } = entry.snapshot
  if (!isOpen) return []
  const { sheetId } = editor.snapshot
  const { name } = editor.sheet
  return namedCells(text).flatMap(({ sheetName, area, color, from }, index) => {
    // A name without a sheet means the sheet where the entry began, not the one shown.
    const isHere = sheetName === undefined ? entry.home.sheetId === sheetId : sheetName.toLowerCase() === name.toLowerCase()
    const isPointed = pointing !== undefined && from >= pointing.from && from < pointing.to
    return isHere ? { area, color, index, isFilled: true, hasHandles: true, isDashed: isPointed } : []
  })
}
