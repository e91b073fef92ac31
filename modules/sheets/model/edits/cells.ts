// Changes of single cells: what they hold, how they look, where they link to.

import type { WorkbookStyleEdit } from '../../../../main/xlsx/contract'
import type { PlacedValue } from '../cell-map'
import { sheetOf, withSheet, type CellChange, type CellContent, type Workbook } from '../workbook'

/**
 * Lays edits of single cells over what the user changed there before, and answers a new workbook.
 * Edits come by present place, but changes are kept by id, so each place is translated through the
 * axes first. What an edit leaves out is taken from the older change.
 */
export interface CellEdit {
  row: number
  column: number
  content?: CellContent
  /** What is absent stays as it is. */
  style?: WorkbookStyleEdit
  /** Back to the default format before `style` applies. */
  isStyleReset?: boolean
  /**
   * Null takes the link away, and is kept as null; absent leaves it as it was.
   */
  link?: string | null
}

export function editCells(workbook: Workbook, sheetId: string, edits: Iterable<CellEdit>): Workbook {
  const { cells, rows, columns } = sheetOf(workbook, sheetId)
  const merged = changeMerger(workbook.steps.length)
  const changes = function* (): Generator<PlacedValue<CellChange>> {
    for (const edit of edits) {
      const [row, column] = [rows.idAt(edit.row), columns.idAt(edit.column)]
      yield { row, column, value: merged(cells.get(row, column), edit) }
    }
  }
  return withSheet(workbook, sheetId, { cells: cells.with(changes()) })
}

/** Thousands of cells that get the same format share one record. */
function changeMerger(steps: number): (old: CellChange | undefined, edit: CellEdit) => CellChange {
  // Found by the identity of the two records, not by what is in them: cells share a result only if
  // they had the same old record and get the same new one.
  const styles = new Map<WorkbookStyleEdit | undefined, Map<WorkbookStyleEdit, WorkbookStyleEdit>>()
  const mergedStyle = (old: WorkbookStyleEdit | undefined, style: WorkbookStyleEdit): WorkbookStyleEdit => {
    const known = styles.get(old) ?? new Map<WorkbookStyleEdit, WorkbookStyleEdit>()
    styles.set(old, known)
    const merged = known.get(style) ?? { ...old, ...style }
    known.set(style, merged)
    return merged
  }
  return (old = {}, { content = old.content, style, isStyleReset, link }) => {
    // A reset drops only the style the user gave before. The flag set below stays through later
    // edits, so that the file's format does not come back.
    const before = isStyleReset ? undefined : old.style
    const after = style ? mergedStyle(before, style) : before
    const change: CellChange = {}
    if (content) change.content = content
    if (isStyleReset || old.isStyleReset) change.isStyleReset = true
    if (after) change.style = after
    // A new link notes how many steps there were when it was set; an old one keeps its own number.
    const linked = link ? { target: link, steps } : link === null ? null : old.link
    if (linked !== undefined) change.link = linked
    return change
  }
}
