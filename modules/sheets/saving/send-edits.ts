// Many cell edits go ahead of their request as texts, which are far cheaper to pass between processes than lists.

import type { SheetsApi } from '../../../bridge'
import type { WorkbookSaveRequest } from '../../../main/xlsx/contract'

const MOST_INLINE = 5_000
const CHUNK = 10_000

export async function withEditsSent(api: SheetsApi, request: WorkbookSaveRequest): Promise<WorkbookSaveRequest> {
  const { sessionId, edits } = request
  if (edits.length <= MOST_INLINE) return request
  const transferId = crypto.randomUUID()
  await api.beginSaveEdits({ sessionId, transferId, total: edits.length })
  try {
    for (let from = 0, seq = 0; from < edits.length; from += CHUNK, seq++) {
      const text = JSON.stringify(edits.slice(from, from + CHUNK))
      await api.addSaveEdits({ sessionId, transferId, seq }, new TextEncoder().encode(text))
    }
  } catch (error) {
    await api.abortSaveEdits({ sessionId, transferId })
    throw error
  }
  return { ...request, edits: [], editsTransferId: transferId }
}
