// Pictures, and what else is to keep its size, end in another cell once the rows and columns below them have got other sizes, have come in or
// are hidden.

import type { DrawingAnchor } from '../../../main/xlsx/contract'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { Grid } from '../grid/grid'
import type { Lines } from '../grid/lines'
import { withFeature } from '../model/edits/features'
import type { Drawing } from '../model/features/drawings'
import type { Workbook } from '../model/workbook'

const EMU_PX = 9525

/**
 * Starts from `after` and replaces only drawings whose end has to move, so `after` itself comes
 * back when none does. Sheets that are new, unchanged or had no such drawing before are passed
 * over.
 */
export function withKeptSizes(editor: SheetsEditor, grid: Grid, before: Workbook, after: Workbook): Workbook {
  return after.sheets.reduce((now, sheet) => {
    const old = before.sheets.find(({ id }) => id === sheet.id)
    if (!old || old === sheet || !editor.book.feature(old, 'drawings').some(keepsSize)) return now
    const was = inWorkbook(editor, before, () => ({ ...grid.linesOf(old), drawings: editor.book.feature(old, 'drawings') }))
    const is = inWorkbook(editor, after, () => ({ ...grid.linesOf(sheet), drawings: editor.book.feature(sheet, 'drawings') }))
    // Compared by identity. With the same lines a drawing can only have been changed itself, and
    // endOf would give it its old size back.
    if (was.rows === is.rows && was.columns === is.columns) return now
    const drawings = is.drawings.map(drawing => {
      const same = was.drawings.find(({ id }) => id === drawing.id)
      if (!same || !keepsSize(drawing)) return drawing
      const ends = {
        ...endOf('Row', same.anchor, drawing.anchor, was.rows, is.rows),
        ...endOf('Column', same.anchor, drawing.anchor, was.columns, is.columns),
      }
      // A drawing that still fits stays the same object, by which the check below tells whether
      // the sheet needs an edit.
      return Object.keys(ends).length > 0 ? { ...drawing, anchor: { ...drawing.anchor, ...ends } } : drawing
    })
    return drawings.some((drawing, at) => drawing !== is.drawings[at]) ? withFeature(now, sheet.id, 'drawings', drawings) : now
  }, after)
}

/**
 * A setting of its own decides, even when it is false; without one, only an added image keeps its
 * size.
 */
function keepsSize({ keepsSize: isKept, kind, added }: Drawing): boolean {
  return isKept ?? (kind === 'image' && added !== undefined)
}

/** Nothing where the end still fits. */
function endOf(axis: 'Row' | 'Column', was: DrawingAnchor, is: DrawingAnchor, before: Lines, after: Lines): Partial<DrawingAnchor> {
  const px = (anchor: DrawingAnchor, end: 'from' | 'to', lines: Lines): number => {
    const place = anchor[`${end}${axis}`]
    const offset = anchor[`${end}${axis}Offset`] / EMU_PX
    return lines.startOf(place) + (anchor.explicitTo ? Math.min(offset, lines.sizeOf(place)) : offset)
  }
  // With columns of 64 px, a picture from column 1 to the start of column 3 is 128 px wide. Once
  // column 1 has 210 px, the wanted end is 64 + 128 = 192, which lies in column 1 at an offset of
  // 128 px.
  const wanted = px(is, 'from', after) + px(was, 'to', before) - px(was, 'from', before)
  if (Math.abs(px(is, 'to', after) - wanted) < 1) return {}
  const place = after.at(wanted)
  return { [`to${axis}`]: place, [`to${axis}Offset`]: Math.round((wanted - after.startOf(place)) * EMU_PX) }
}

/** Features are told in the places of the book's workbook. */
function inWorkbook<Read>({ book }: SheetsEditor, workbook: Workbook, read: () => Read): Read {
  const { workbook: now } = book
  try {
    // `read` must finish before it returns: what it did after an await would see the other
    // workbook again.
    book.workbook = workbook
    return read()
  } finally {
    book.workbook = now
  }
}
