// Whole rows and columns that a model inserts and deletes.

import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import type { AssistantTool } from '../../assistant'
import { filteredOut, shownRowsFrom } from '../book/filters-now'
import { sheetRefusal } from '../editing/guard'
import { deletionOf, insertSelected, takeIntoLists } from '../editing/rows-columns'
import { insertLines } from '../model/edits/lines'
import type { Desk } from '../desk/desk'
import type { SheetCells } from '../formula/cell-ranges'
import { isWholeColumns } from '../model/selection'
import { changeCells, refuseUnwritable } from './change-cells'
import { findCells, reference } from './find-cells'
import { otherResults, resultsOf } from './harmed-results'
import { hiddenRows, readCells } from './told-sheet'
import type { ToolContext } from './tool-context'

/** A column has the same formula in each row. */
const MOST_ORPHANS = 5

const LINES = { type: 'string', description: 'Such as "8:8" for a row, "C:D" for two columns, or "Costs!8:8" on another sheet' }

/**
 * The checks for moved lines and for what cannot be written come before changeCells, so a refusal
 * by them leaves the workbook as it was.
 */
export function insertLinesTool(context: ToolContext): AssistantTool {
  const { desk, places, asPart } = context
  const { editor, t } = desk
  return {
    name: 'insert_lines',
    label: t('changingCells'),
    description:
      'Inserts empty rows or columns before those that are named, as many as these. What stands there moves on, and formulas follow. New rows ' +
      'look like the one above, and have the formulas of their table. Use it where something is to come between others, such as a row above ' +
      'a total, and at the end of a list, and write into the new cells then. Sums of the list take them in.',
    inputSchema: {
      type: 'object',
      properties: { lines: LINES },
      required: ['lines'],
    },
    async run({ lines }, running) {
      const { place, kind, from, to } = findLines(context, lines)
      const { sheetId, area } = place
      // refuseMoved reads the turn that begin has set, so begin has to come before this. With true
      // it also refuses lines that an earlier call of the same turn has moved, unless they lie
      // within lines inserted in that turn.
      places.refuseMoved(place, true)
      const before = await resultsOf(editor)
      // Both ends count, so "8:9" comes as 7 and 8 and makes 8 - 7 + 1 = 2 new rows before row 8.
      await refuseUnwritable(desk, workbook => insertLines(workbook, sheetId, kind, from, to - from + 1))
      await changeCells(desk, place, running, () => asPart(async () => insertSelected(editor), place), sheetRefusal)
      // Noted once the insertion has gone through: a later call of this turn may then name lines
      // within the new ones, though rows have moved since the turn began.
      places.noteInserted(place)
      await asPart(() => takeIntoLists(editor, place))
      // One line more on each side, kept within the sheet: for "8:8" rows 7 to 9 are read, for
      // "1:1" rows 1 and 2.
      const around =
        kind === 'columns'
          ? { ...area, startColumn: Math.max(0, area.startColumn - 1), endColumn: Math.min(LAST_COLUMN, area.endColumn + 1) }
          : { ...area, startRow: Math.max(0, area.startRow - 1), endRow: Math.min(LAST_ROW, area.endRow + 1) }
      const told = await readCells(desk, { sheetId, area: around })
      // New rows may have formulas already.
      const others = await otherResults(editor, before, id => kind === 'rows' && id === sheetId)
      return [`${reference(editor.book, place)} is empty now, or has formulas. With its neighbours: ${told}`, ...others].join('\n')
    },
  }
}

export function deleteLinesTool(context: ToolContext): AssistantTool {
  const { desk, places, asPart } = context
  const { editor, t } = desk
  return {
    name: 'delete_lines',
    label: t('changingCells'),
    description:
      'Deletes whole rows or columns with all that they hold. What stands behind them moves up, and formulas follow. Of several at once ' +
      'give the last ones first.',
    inputSchema: { type: 'object', properties: { lines: LINES }, required: ['lines'] },
    async run({ lines }, running) {
      const { place, kind, from, to } = findLines(context, lines)
      // Deleting "3:3" and then "8:8" in one turn is refused, because row 8 has become row 7 by
      // then. The other way round both pass, as row 3 stays where it is.
      places.refuseMoved(place, true)
      // Read before anything goes, since the answer tells the model what the lines held.
      const told = await readCells(desk, place)
      const sheet = editor.book.sheet(place.sheetId)
      const isHidden = kind === 'rows' ? filteredOut(editor.book, sheet) : undefined
      // With isHidden handed over, rows that the user hid by hand do not count here; hiddenRows
      // would otherwise take them in.
      const hidden = isHidden ? hiddenRows(editor.book, sheet, place.area, isHidden) : []
      // Whoever names nothing but hidden rows means them.
      const isMeant = !!isHidden && shownRowsFrom(from, isHidden)(0) > to
      // With rows 5 and 6 hidden, naming "5:6" finds row 7 as the first shown one, behind the end,
      // so the hidden rows are meant. Naming "5:7" finds row 7 within, and they are not.
      const { remove, orphans } = await deletionOf(editor, place.sheetId, kind, [[from, to]], isMeant)
      await refuseOrphans(desk, orphans)
      const before = await resultsOf(editor)
      await refuseUnwritable(desk, remove)
      await changeCells(desk, place, running, () => asPart(async () => editor.edit(remove), place), sheetRefusal)
      const left =
        hidden.length > 0 && !isMeant ? `, but for the hidden rows ${hidden.join(', ')}, which are deleted when they are named alone` : ''
      // Sums by client are to follow when his rows go.
      const others = kind === 'columns' ? await otherResults(editor, before, id => id === place.sheetId) : []
      return [`${reference(editor.book, place)} is deleted${left}. It held ${told}`, ...others].join('\n')
    },
  }
}

/** The user would see "#REF!" in place of his amounts. */
async function refuseOrphans(desk: Desk, orphans: readonly SheetCells[]): Promise<void> {
  const [first] = orphans
  if (!first) return
  const names = orphans.slice(0, MOST_ORPHANS).map(cells => reference(desk.editor.book, cells))
  throw new Error(
    `Nothing was deleted: ${orphans.length} formulas count on what stands there, such as ${names.join(', ')}, where the first is ` +
      `${await readCells(desk, first)}. First write them anew without it, or as what they show`,
  )
}

/**
 * from and to count from 0 along kind, both included: "8:8" gives 7 and 7, "C:D" gives 2 and 3.
 * place covers the same lines over their whole length.
 */
interface NamedLines {
  place: SheetCells
  kind: 'rows' | 'columns'
  from: number
  to: number
}

/**
 * The replacement makes "Costs!8" into "Costs!8:8" and "c" into "c:c", and leaves "B2" alone. What
 * is not whole columns counts as rows, so "B2:C4" means rows 2 to 4, widened to all columns.
 */
function findLines(context: ToolContext, lines: unknown): NamedLines {
  // Models write "8" for the row "8:8".
  const { sheetId, area } = findCells(context, String(lines).replace(/(^|!)(\d+|[a-z]{1,3})$/i, '$1$2:$2'))
  if (isWholeColumns(area)) return { place: { sheetId, area }, kind: 'columns', from: area.startColumn, to: area.endColumn }
  return {
    place: { sheetId, area: { ...area, startColumn: 0, endColumn: LAST_COLUMN } },
    kind: 'rows',
    from: area.startRow,
    to: area.endRow,
  }
}
