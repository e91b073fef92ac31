// Superscript and subscript: of the selected part of a text while it is edited, else of the whole text.

import type { RichRun } from '../../../../main/xlsx/contract'
import { formatOfText } from '../../book/styles'
import type { PartFormat } from '../../entry/partial-formats'
import { editCells } from '../../model/edits/cells'
import type { Desk } from '../../desk/desk'
import { mayChange } from '../change'

/**
 * Toggles superscript or subscript, first on the part selected in an open entry and otherwise on
 * the whole text of the active cell, which is then written back in one edit.
 */
export type Raised = NonNullable<RichRun['vertAlign']>

/** Numbers and results of formulas cannot be raised. */
export function raisedRuns({ editor }: Desk): RichRun[] | undefined {
  // Read only after mayChange has ended the entry, since the runs come from the book.
  const { value, formula, rich, style } = editor.book.cell(editor.sheet, editor.snapshot.selection.active)
  if (formula || typeof value !== 'string') return undefined
  return rich ? [...rich] : [{ ...formatOfText(style), text: value }]
}

export function raiseText(desk: Desk, place: Raised): void {
  const { editor, entry } = desk
  const toggled = ({ vertAlign }: PartFormat): PartFormat => ({ vertAlign: vertAlign === place ? undefined : place })
  if (entry.formatPart(toggled)) return entry.focus()
  if (!mayChange(desk)) return
  const runs = raisedRuns(desk)
  if (!runs) return
  // Taken off only when each run already has it: with one of two runs raised, both end up raised.
  const vertAlign = runs.every(run => run.vertAlign === place) ? undefined : place
  const rich = runs.map(run => ({ ...run, vertAlign }))
  // The plain value is the runs' texts joined, so the two cannot differ.
  const content = { value: rich.map(({ text }) => text).join(''), rich }
  editor.edit(workbook => editCells(workbook, editor.snapshot.sheetId, [{ ...editor.snapshot.selection.active, content }]))
}
