// What a screen reader hears of the active cell: value, heading of its column, address, and what is special about it. A selected chart,
// picture or shape comes before it.

import { toA1Address } from '../../../main/xlsx/package'
import { formatValue } from '../../../main/xlsx/number-format'
import type { Texts } from '../../../page/strings'
import type { SheetsEditor } from '../editor/sheets-editor'
import { selectedDrawing } from '../features/drawings/add-drawing'
import { refusalOf } from '../editing/guard'
import { errorWords } from '../formula/error-words'
import type { Place } from '../model/steps'
import { areaOf, areaText, isOneCell, lastRange } from '../model/selection'
import type { SheetsKey } from '../strings'

const MOST_ROWS_UP = 200

export function cellLabel(editor: SheetsEditor, t: Texts<SheetsKey>): string {
  const { book, sheet, snapshot, format } = editor
  const { active } = snapshot.selection
  const drawing = selectedDrawing(editor)
  if (drawing) {
    const { kind, chart, text, name } = drawing
    return [t(kind === 'image' ? 'picture' : kind), chart?.title || text || name].filter(Boolean).join(', ')
  }
  const { value, formula, style } = book.cell(sheet, active)
  const error = errorWords(value)
  const shown = error ? t(error) : formatValue(value, style.numberFormat, format).trim()
  const hasNote = book.feature(sheet, 'notes').some(({ row, column }) => row === active.row && column === active.column)
  const isLocked = refusalOf(editor, [areaOf(active, active)]) === 'locked'
  const range = lastRange(snapshot.selection)
  return [
    shown || t('cell-empty'),
    headingOf(editor, active),
    toA1Address(active.row, active.column),
    formula && t('cell-formula'),
    hasNote && t('cell-note'),
    isLocked && t('cell-locked'),
    editor.calculation.keptIn(sheet)?.(active) && t('keptResult'),
    editor.calculation.isUnsure(sheet, active) && t('unsureResult'),
    !isOneCell(range) && areaText(range),
  ]
    .filter(Boolean)
    .join(', ')
}

/** The first text above a number; above a text the one at the top, as those between are its neighbours. Only what has been read counts. */
function headingOf({ book, sheet }: SheetsEditor, { row, column }: Place): string | undefined {
  const isText = typeof book.cell(sheet, { row, column }).value === 'string'
  let top: string | undefined
  for (let above = row - 1; above >= Math.max(0, row - MOST_ROWS_UP); above--) {
    const { value } = book.cell(sheet, { row: above, column })
    if (value === null) return top
    if (typeof value !== 'string') continue
    if (!isText) return value
    top = value
  }
  return row <= MOST_ROWS_UP ? top : undefined
}
