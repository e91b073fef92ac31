// Rows of an area in the order of one or more of their columns.

import type { CellArea, CellScalar } from '../../../main/xlsx/contract'
import { getUiLang } from '../../../common'
import type { SheetsEditor } from '../editor/sheets-editor'
import { placeRows, readList, selectedRows } from './list-rows'

export interface SortKey {
  column: number
  isDescending: boolean
}

/** By the active cell's column. One cell stands for all that belong to it. */
export async function sortSelection(editor: SheetsEditor, isDescending: boolean): Promise<void> {
  const { active } = editor.snapshot.selection
  const { list, rows } = await selectedRows(editor)
  await sortArea(editor, rows, [{ column: active.column, isDescending }], list)
}

/** `list` gets selected: the area with its header, say. */
export async function sortArea(editor: SheetsEditor, area: CellArea, keys: readonly SortKey[], list = area): Promise<void> {
  if (area.startRow >= area.endRow) return
  const read = await readList(editor, area)
  const order = sortOrder(getUiLang())
  const sorted = read.rows.toSorted((a, b) => {
    for (const { column, isDescending } of keys) {
      const compared = order(a.cells[column]?.value ?? null, b.cells[column]?.value ?? null, isDescending)
      if (compared !== 0) return compared
    }
    return 0
  })
  placeRows(editor, read, sorted, list)
}

/** Numbers, texts, truth values; empty cells come last in both directions. */
function sortOrder(locale: string): (a: CellScalar, b: CellScalar, isDescending: boolean) => number {
  const { compare } = new Intl.Collator(locale, { numeric: true, sensitivity: 'base' })
  const rank = (value: CellScalar): number => (typeof value === 'number' ? 0 : typeof value === 'string' ? 1 : 2)
  return (a, b, isDescending) => {
    const [isEmptyA, isEmptyB] = [a === null || a === '', b === null || b === '']
    if (isEmptyA || isEmptyB) return Number(isEmptyA) - Number(isEmptyB)
    const order = rank(a) - rank(b) || (typeof a === 'string' ? compare(a, b as string) : Number(a) - Number(b))
    return isDescending ? -order : order
  }
}
