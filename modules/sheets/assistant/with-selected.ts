// Commands that go by the selection, for a model: the user's keys wait meanwhile, and then go on where he was.

import type { RunningAnswer } from '../../assistant'
import { sheetRefusal } from '../editing/guard'
import { REFUSAL_WORDS } from '../features/protection/refusal-words'
import { selectionOf, type SheetCells } from '../formula/cell-ranges'
import type { Desk } from '../desk/desk'
import { untilEntered } from './change-cells'

/** All ranges are on one sheet. */
export async function withSelected<Result>(
  desk: Desk,
  ranges: readonly SheetCells[],
  running: RunningAnswer,
  work: () => Promise<Result>,
): Promise<Result> {
  const { editor, entry, t, turns } = desk
  const { sheetId } = ranges[0]!
  const { source } = editor.book.sheet(sheetId)
  if (source !== undefined) await editor.file.load(source)
  await untilEntered(desk, running)
  return new Promise((resolve, reject) => {
    turns.take(async () => {
      const place = entry.hasKeys ? editor.snapshot : undefined
      try {
        if (sheetId !== editor.snapshot.sheetId) editor.showSheet(sheetId)
        editor.select(selectionOf(ranges.map(({ area }) => area)), { isRevealed: !place })
        const refusal = sheetRefusal(editor)
        if (refusal) throw new Error(t(REFUSAL_WORDS[refusal]))
        resolve(await work())
      } catch (error) {
        reject(error as Error)
      } finally {
        if (place) editor.showSheet(place.sheetId, place.selection)
      }
    })
  })
}
