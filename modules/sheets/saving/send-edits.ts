// Many cell edits go ahead of their request as texts, which are far cheaper to pass between processes than lists. Values side by side
// are told as rows: a sorted list consists of them.

import type { SheetsApi } from '../../../bridge'
import type { SaveEditsChunk, WorkbookCellEdit, WorkbookSaveRequest, WorkbookValueRow } from '../../../main/xlsx/contract'

const MOST_INLINE = 5_000
/** In cells. */
const CHUNK = 10_000
const ROWS_CHUNK = 40_000

export async function withEditsSent(api: SheetsApi, request: WorkbookSaveRequest): Promise<WorkbookSaveRequest> {
  const { sessionId, edits } = request
  if (edits.length <= MOST_INLINE) return request
  const { others, valueRows } = inRows(edits)
  const transferId = crypto.randomUUID()
  await api.beginSaveEdits({ sessionId, transferId, total: others.length + valueRows.length })
  try {
    let seq = 0
    const send = async (chunk: SaveEditsChunk): Promise<void> =>
      api.addSaveEdits({ sessionId, transferId, seq: seq++ }, new TextEncoder().encode(JSON.stringify(chunk)))
    for (const chunk of inChunks(others, CHUNK, () => 1)) await send(chunk)
    for (const chunk of inChunks(valueRows, ROWS_CHUNK, ({ values }) => values.length)) await send({ valueRows: chunk })
  } catch (error) {
    await api.abortSaveEdits({ sessionId, transferId })
    throw error
  }
  return { ...request, edits: [], editsTransferId: transferId }
}

function inRows(edits: readonly WorkbookCellEdit[]): { others: WorkbookCellEdit[]; valueRows: WorkbookValueRow[] } {
  const others: WorkbookCellEdit[] = []
  const valueRows: WorkbookValueRow[] = []
  for (const edit of edits) {
    const { sheetId, row, column, writeValue, value, formula, rich, style, styleReset } = edit
    if (!writeValue || formula !== undefined || rich || style || styleReset) {
      others.push(edit)
      continue
    }
    const last = valueRows.at(-1)
    if (last?.row === row && last.column + last.values.length === column && last.sheetId === sheetId) last.values.push(value)
    else valueRows.push({ sheetId, row, column, values: [value] })
  }
  return { others, valueRows }
}

function* inChunks<T>(items: readonly T[], most: number, sizeOf: (item: T) => number): Generator<T[]> {
  let chunk: T[] = []
  let size = 0
  for (const item of items) {
    chunk.push(item)
    size += sizeOf(item)
    if (size < most) continue
    yield chunk
    chunk = []
    size = 0
  }
  if (chunk.length > 0) yield chunk
}
