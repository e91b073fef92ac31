// A list without the rows that are there twice.

import type { SheetsEditor } from '../editor/sheets-editor'
import { placeRows, readList, selectedRows } from './list-rows'

/** The first of several rows with the same values stays, and the others close up. Answers how many rows are left, and how many went. */
export async function removeDuplicates(editor: SheetsEditor): Promise<{ left: number; removed: number }> {
  const area = await selectedRows(editor)
  const list = await readList(editor, area)
  const seen = new Set<string>()
  const kept = list.rows.filter(({ cells }) => {
    const filled = cells.flatMap((cell, column) => {
      const value = cell?.value ?? ''
      return value === '' ? [] : [column, typeof value === 'string' ? value.toLowerCase() : value]
    })
    const key = JSON.stringify(filled)
    return !seen.has(key) && seen.add(key)
  })
  placeRows(editor, list, kept)
  return { left: kept.length, removed: list.rows.length - kept.length }
}
