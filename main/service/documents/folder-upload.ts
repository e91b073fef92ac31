// All files of a folder go into a project, one after the other.

import { basename } from 'node:path'
import type { UploadManyItem, UploadManyProgress } from '../records/cloud-documents'
import type { CloudDocuments } from './cloud-documents'
import { fileState, isAsExchanged } from './known-copies'

/** Whatever fails once for one of these reasons fails for every file. */
const FOR_ALL: readonly UploadManyItem['code'][] = ['signed-out', 'reauthorize']

/** An outcome for each path, in their order. */
export async function uploadFolderToProject(
  documents: CloudDocuments,
  projectUuid: string,
  paths: readonly string[],
  onProgress: (progress: UploadManyProgress) => void,
  signal?: AbortSignal,
): Promise<UploadManyItem[]> {
  const items: UploadManyItem[] = []
  const total = paths.length
  let hopeless: UploadManyItem['code'] = null
  for (const [done, path] of paths.entries()) {
    const name = basename(path)
    if (!hopeless && !signal?.aborted) onProgress({ projectUuid, done, total, current: name })
    const outcome: Outcome = hopeless || signal?.aborted ? failed(hopeless) : await sendOne(documents, projectUuid, path, signal)
    if (FOR_ALL.includes(outcome.code)) hopeless = outcome.code
    items.push({ path, name, ...outcome })
  }
  onProgress({ projectUuid, done: total, total, current: null })
  return items
}

type Outcome = Pick<UploadManyItem, 'status' | 'documentId' | 'code'>

async function sendOne(documents: CloudDocuments, projectUuid: string, path: string, signal?: AbortSignal): Promise<Outcome> {
  // Whoever has stopped it needs no reason.
  if (!(await documents.saveOpen(path))) return failed(null)
  const state = fileState(path)
  if (!state) return failed('not-found')
  const known = documents.cloudMetaFor(path)
  const isInProject = known?.projectUuid === projectUuid
  if (isInProject && isAsExchanged(known, state)) return { status: 'already', documentId: known.docId, code: null }
  signal?.addEventListener('abort', () => documents.cancelTransfer(path))
  const next = isInProject ? await documents.uploadCopy(path) : null
  if (next?.status === 'uploaded') return { status: 'uploaded', documentId: known!.docId, code: null }
  // Beside a newer version of somebody else it becomes a document of its own.
  const isOwn = next === null || next.status === 'conflict'
  const result = isOwn ? await documents.uploadNew(path, { projectUuid, folderId: null, role: 'subject' }) : next
  if (result.status === 'canceled') return failed(null)
  if (result.status !== 'uploaded') return failed(result.status === 'error' ? result.code : 'failed')
  return { status: result.reused ? 'already' : 'uploaded', documentId: result.documentId ?? null, code: null }
}

function failed(code: UploadManyItem['code']): Outcome {
  return { status: 'failed', documentId: null, code }
}
