// A change of the assistant, beside a user who goes on working in the sheet.

import { getUiLang } from '../../../common'
import type { CellArea } from '../../../main/xlsx/contract'
import { toA1Address } from '../../../main/xlsx/package'
import type { RunningAnswer } from '../../assistant'
import { refusalOf, type Refusal } from '../editing/guard'
import { REFUSAL_WORDS } from '../features/protection/refusal-words'
import type { CellEntry } from '../entry/cell-entry'
import { selectionOf } from '../formula/cell-ranges'
import { followerOf } from '../model/steps'
import type { Workbook } from '../model/workbook'
import { refusalText } from '../saving/refusal-text'
import { contains } from '../model/selection'
import type { Desk } from '../desk/desk'

const LOOK_AGAIN_MS = 300

/**
 * The cells are selected, so that the user sees where something happens, and undoing leads him back there. Whoever works in the sheet
 * meanwhile ends his entry first and keeps his place, or his next letters would go into the changed cells.
 */
export async function changeCells(
  { editor, entry, t }: Desk,
  { sheetId, area }: { sheetId: string; area: CellArea },
  running: RunningAnswer,
  change: () => Promise<Refusal | undefined | void>,
  refusalFor = refusalOf,
): Promise<void> {
  const { source, cells: before } = editor.book.sheet(sheetId)
  if (source !== undefined) await editor.file.load(source)
  await untilEntered({ entry }, running)
  const sheet = editor.book.sheet(sheetId)
  const written = [...sheet.cells.changesSince(before)].flatMap(({ row, column }) => {
    const place = { row: sheet.rows.placeOf(row) ?? -1, column: sheet.columns.placeOf(column) ?? -1 }
    return contains(area, place) ? toA1Address(place.row, place.column) : []
  })
  if (written.length > 0) {
    throw new Error(
      `The user has just written into ${written.join(', ')} himself, so nothing was changed. Read these cells, and leave out his`,
    )
  }
  const place = entry.hasKeys ? editor.snapshot : undefined
  if (sheetId !== editor.snapshot.sheetId) editor.showSheet(sheetId)
  editor.select(selectionOf([area]), { isRevealed: !place })
  const refused = refusalFor(editor, [area])
  const { steps } = editor.book.workbook
  const changed = refused ? undefined : change()
  if (place) {
    // New rows above him have moved his cells.
    const { place: now, areas } = followerOf(editor.book.workbook.steps.slice(steps.length), place.sheetId)
    const { active, ranges } = place.selection
    editor.showSheet(place.sheetId, { active: now(active) ?? active, ranges: areas(ranges) })
  }
  const refusal = refused ?? (await changed)
  if (refusal) throw new Error(t(REFUSAL_WORDS[refusal]))
}

/** Whoever is typing into a cell ends that first. */
export async function untilEntered({ entry }: Pick<Desk, 'entry'>, { stopped, waitForUser }: RunningAnswer): Promise<void> {
  const isTyping = (): boolean => entry.snapshot.isOpen && entry.hasKeys && !stopped.aborted
  const untilHeIsDone = async (): Promise<void> => {
    while (isTyping()) await nextChange(entry)
  }
  if (isTyping()) await waitForUser(untilHeIsDone())
  if (stopped.aborted) throw new Error('The user has stopped the answer')
  if (!entry.commit()) throw new Error('The user is typing something that the cell does not take')
}

/** The keys may go elsewhere without a change of the entry. */
function nextChange(entry: CellEntry): Promise<void> {
  return new Promise(resolve => {
    const end = (): void => {
      clearTimeout(timer)
      unsubscribe()
      resolve()
    }
    const timer = setTimeout(end, LOOK_AGAIN_MS)
    const unsubscribe = entry.subscribe(end)
  })
}

/** Tables keep their columns and headers, for example. The user's own change would be taken back a moment later, and he would be told. */
export async function refuseUnwritable({ editor }: Desk, change: (workbook: Workbook) => Workbook): Promise<void> {
  const refusal = await editor.calculation.refusalOf(change(editor.book.workbook))
  if (refusal) throw new Error(`${refusalText(refusal, getUiLang())} Nothing was changed`)
}
