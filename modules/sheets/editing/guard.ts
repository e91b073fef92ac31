// What must not be changed: locked cells of a protected sheet, what a pivot table has computed, and parts of what an array formula fills. And what cells cannot take.

import { LAST_COLUMN, LAST_ROW, LONGEST_TEXT, type CellArea, type CellScalar } from '../../../main/xlsx/contract'
import { overlaps, parseA1Area, partsOutside } from '../../../main/xlsx/package'
import type { SheetsEditor } from '../editor/sheets-editor'
import { cellCount, contains, containsArea } from '../model/selection'
import { followerOf } from '../model/steps'

type SheetAtHand = Pick<SheetsEditor, 'book' | 'sheet'>

export type Refusal = 'locked' | 'pivot' | 'array' | 'sheet-protected' | 'no-room' | 'too-long' | 'too-much'

/** Why the contents of these areas cannot be changed. Undefined when they can. `isClearing`: whole pivot tables can be deleted. */
export function refusalOf(editor: SheetAtHand, areas: readonly CellArea[], isClearing = false): Refusal | undefined {
  const { book, sheet } = editor
  if (hasNoCells(editor)) return 'sheet-protected'
  if (areas.some(({ endRow, endColumn }) => endRow > LAST_ROW || endColumn > LAST_COLUMN)) return 'no-room'
  const pivots = book.feature(sheet, 'pivotTables').flatMap(({ record }) => parseA1Area(record.outputRef) ?? [])
  const isWhole = (pivot: CellArea): boolean => isClearing && areas.some(area => containsArea(area, pivot))
  if (pivots.some(pivot => areas.some(area => overlaps(area, pivot)) && !isWhole(pivot))) return 'pivot'
  if (tearsArray(editor, areas)) return 'array'
  if (!book.feature(sheet, 'isProtected')) return undefined
  const editable = book.feature(sheet, 'editableRanges').flatMap(({ sqref }) => sqref.split(' ').flatMap(one => parseA1Area(one) ?? []))
  return areas.every(area => isOpen(editor, area, editable)) ? undefined : 'locked'
}

/** The file fills all cells of such a formula again, whatever somebody has put into one of them. */
function tearsArray({ book, sheet }: SheetAtHand, areas: readonly CellArea[]): boolean {
  const arrays = book.fileSheet(sheet)?.arrays?.filter(({ isFixed }) => isFixed) ?? []
  if (arrays.length === 0) return false
  const follower = followerOf(book.workbook.steps, sheet.id)
  return arrays.some(array => {
    const isGone = sheet.cells.get(array.startRow, array.startColumn)?.content !== undefined
    const area = isGone ? undefined : follower.area(array)
    const left = area && areas.reduce((parts, one) => parts.flatMap(part => partsOutside(part, one)), [area])
    return left !== undefined && left.length > 0 && left[0] !== area
  })
}

/** Whether a cell can hold it. */
export function isTooLong(value: CellScalar | undefined): boolean {
  return typeof value === 'string' && value.length > LONGEST_TEXT
}

/** Rows, columns, formats and the like belong to the sheet as a whole. */
export function sheetRefusal(editor: SheetAtHand): Refusal | undefined {
  return editor.book.feature(editor.sheet, 'isProtected') || hasNoCells(editor) ? 'sheet-protected' : undefined
}

/** What is written on the sheet of a chart would keep the whole workbook from being saved. */
export function hasNoCells({ book, sheet }: SheetAtHand): boolean {
  return book.fileSheet(sheet)?.record.hasNoCells ?? false
}

const MOST_LOOKED_AT = 10_000

function isOpen({ book, sheet }: SheetAtHand, area: CellArea, editable: readonly CellArea[]): boolean {
  const { startRow, endRow, startColumn, endColumn } = area
  if (editable.some(one => containsArea(one, area))) return true
  if (cellCount(area) > MOST_LOOKED_AT) return false
  for (let row = startRow; row <= endRow; row++) {
    for (let column = startColumn; column <= endColumn; column++) {
      const isEditable = editable.some(one => contains(one, { row, column })) || book.cell(sheet, { row, column }).style.unlocked
      if (!isEditable) return false
    }
  }
  return true
}
