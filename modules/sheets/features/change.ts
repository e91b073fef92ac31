// What panels and dialogs do with a feature of the shown sheet.

import { useStore } from '../../editor'
import { hasNoCells, sheetRefusal } from '../editing/guard'
import { withFeature } from '../model/edits/features'
import type { FeatureName, FeatureValues } from '../model/features'
import type { Desk } from '../desk/desk'

/** The feature's value, told anew whenever it changes. */
export function useFeature<Name extends FeatureName>({ editor }: Desk, name: Name): FeatureValues[Name] {
  return useStore(editor, () => editor.book.feature(editor.sheet, name))
}

/** One step that can be undone. False while an entry cannot end, and on a protected sheet. */
export function changeFeature<Name extends FeatureName>(
  desk: Desk,
  name: Name,
  change: (now: FeatureValues[Name]) => FeatureValues[Name],
): boolean {
  // Whoever gets a protected sheet prints it on his own paper.
  const isOpen = name === 'page' && !hasNoCells(desk.editor)
  if (!(isOpen ? desk.entry.commit() : mayChange(desk))) return false
  const { editor } = desk
  const now = editor.book.feature(editor.sheet, name)
  const next = change(now)
  if (next !== now) editor.edit(workbook => withFeature(workbook, editor.snapshot.sheetId, name, next))
  return true
}

/** Ends the entry, and says why the sheet cannot be changed. */
export function mayChange(desk: Desk): boolean {
  if (!desk.entry.commit()) return false
  const refusal = sheetRefusal(desk.editor)
  if (refusal) desk.refuse(refusal)
  return refusal === undefined
}
