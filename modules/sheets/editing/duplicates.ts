// A list without the rows that are there twice.

import type { SheetsEditor } from '../editor/sheets-editor'
import { placeRows, readList, selectedRows } from './list-rows'

/** The first of several rows with the same values stays, and the others close up. Answers how many rows are left, and how many went; nothing when they cannot move. */
export async function removeDuplicates(editor: SheetsEditor): Promise<{ left: number; removed: number } | undefined> {
  const { rows } = await selectedRows(editor)
  const list = await readList(editor, rows)
  const seen = new Set<string>()
  const kept = list.rows.filter(({ cells }) => {
    const filled = cells.flatMap((cell, column) => {
      const value = cell?.value ?? ''
      return value === '' ? [] : [column, typeof value === 'string' ? value.toLowerCase() : value]
    })
    const key = JSON.stringify(filled)
    return !seen.has(key) && seen.add(key)
  })
  if (!placeRows(editor, list, kept)) return undefined
  return { left: kept.length, removed: list.rows.length - kept.length }
}
