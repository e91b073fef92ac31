// A save request on its way to another thread. Its cell edits go there as texts, which cross at once; a hundred thousand records would
// hold the program up.

import { setImmediate as nextTurn } from 'node:timers/promises'
import type { SaveEditsChunk, WorkbookCellEdit, WorkbookSaveRequest, WorkbookValueRow } from '../../../xlsx/contract'
import type { SheetsView } from '../context'

export interface PackedRequest extends Omit<WorkbookSaveRequest, 'edits' | 'editsTransferId'> {
  /** Each is the text of a `SaveEditsChunk`. */
  editTexts: readonly string[]
}

const SLICE_EDITS = 5_000

/** Takes the edits that came ahead of the request. */
export async function packRequest({ transfers }: SheetsView, asked: WorkbookSaveRequest): Promise<PackedRequest> {
  const { edits, editsTransferId, ...request } = asked
  if (editsTransferId !== undefined) {
    if (edits.length > 0) throw new Error('Save request mixes inline and transferred edits.')
    return { ...request, editTexts: transfers.take(editsTransferId, request.sessionId) }
  }
  const editTexts: string[] = []
  for (let at = 0; at < edits.length; at += SLICE_EDITS) {
    if (at > 0) await nextTurn()
    editTexts.push(JSON.stringify(edits.slice(at, at + SLICE_EDITS)))
  }
  return { ...request, editTexts }
}

export interface UnpackedEdits {
  edits: WorkbookCellEdit[]
  valueRows: WorkbookValueRow[]
}

export function unpackEdits(editTexts: readonly string[]): UnpackedEdits {
  const chunks = editTexts.map(text => JSON.parse(text) as SaveEditsChunk)
  return {
    edits: chunks.flatMap(chunk => (Array.isArray(chunk) ? chunk : [])),
    valueRows: chunks.flatMap(chunk => (Array.isArray(chunk) ? [] : chunk.valueRows)),
  }
}
