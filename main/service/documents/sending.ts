// Local files become documents of the service, or new versions of them.

import { basename, parse } from 'node:path'
import { recordOf } from '../../../common'
import { documentIdOf } from '../../../common/service-input'
import { KestroHttpError } from '../errors'
import type { CloudUploadResult } from '../records/cloud-documents'
import type { CloudAccount } from './cloud-account'
import { numberOf, readCurrentFile, versionIdOf } from './current-file'
import { isAsExchanged, type CloudFileMeta } from './known-copies'
import { holdsBytes, readFileToSend, send, type FileToSend, type SendOptions } from './transfer'

const TOO_LARGE = { status: 'error', code: 'too-large' } as const

/** Unless `isForced`, a version that somebody else has sent meanwhile is not covered. */
export async function sendVersion(
  account: CloudAccount,
  meta: CloudFileMeta,
  isForced: boolean,
  signal: AbortSignal,
): Promise<CloudUploadResult> {
  const file = await readFileToSend(meta.localPath, account.filesBeside)
  if (!file) return TOO_LARGE
  const isUnchanged = isAsExchanged(meta, file)
  if (!isForced || isUnchanged) {
    const current = await readCurrentFile(account, meta.docId)
    const isSame = current.versionId === null || current.versionId === meta.versionId
    // The user has asked twice.
    if (isSame && isUnchanged) return { status: 'uploaded', versionNumber: meta.versionNumber }
    if (!isSame && !isForced) {
      // The service has it, but its answer to an earlier sending was lost on the way.
      if (await holdsBytes(account, current.url, file.bytes)) return remember(account, meta, file, current)
      return { status: 'conflict', serverVersion: current.versionNumber, localVersion: meta.versionNumber }
    }
  }
  const { version } = recordOf(await send(account, `/api/documents/${meta.docId}/versions`, file, { signal }))
  const { id, versionNumber } = recordOf(version)
  return remember(account, meta, file, { versionId: versionIdOf(id), versionNumber: numberOf(versionNumber) })
}

export interface SentDocument {
  docId: string
  /** The service had a document with these bytes. */
  reused: boolean
  /** Whatever else the service has answered. */
  answer: Record<string, unknown>
}

/** The file stands for the new document from then on. Nothing when it is larger than the service takes. */
export async function sendDocument(account: CloudAccount, path: string, options: SendOptions = {}): Promise<SentDocument | undefined> {
  const file = await readFileToSend(path, account.filesBeside)
  if (!file) return undefined
  const known = account.copies.isOwnCopy(path) ? account.copies.find(path) : undefined
  const name = known ? nextName(known.name) : basename(path)
  const answer = recordOf(await send(account, '/api/office/documents', { ...file, name }, options))
  const docId = documentIdOf(answer)
  if (!docId) throw new KestroHttpError(200, 'no_document_id')
  const reused = answer.reused === true
  // The document that it had may have newer versions than this one.
  const current = reused ? undefined : await readCurrentFile(account, docId).catch(() => undefined)
  account.copies.remember({
    docId,
    versionId: current?.versionId ?? null,
    versionNumber: current?.versionNumber ?? 1,
    name,
    localPath: path,
    downloadedSize: file.size,
    downloadedMtimeMs: file.mtimeMs,
    ...(options.target && { projectUuid: options.target.projectUuid }),
  })
  return { docId, reused, answer }
}

/** "Lease.docx" becomes "Lease (2).docx": it stands beside the document of which it was a copy. */
function nextName(name: string): string {
  const { name: stem, ext } = parse(name)
  const [, base = stem, count = '1'] = /^(.*) \((\d{1,4})\)$/.exec(stem) ?? []
  return `${base} (${Number(count) + 1})${ext}`
}

function remember(
  account: CloudAccount,
  meta: CloudFileMeta,
  file: FileToSend,
  { versionId, versionNumber }: Pick<CloudFileMeta, 'versionId' | 'versionNumber'>,
): CloudUploadResult {
  account.copies.remember({
    ...meta,
    versionId: versionId ?? meta.versionId,
    versionNumber: versionNumber ?? meta.versionNumber,
    downloadedSize: file.size,
    downloadedMtimeMs: file.mtimeMs,
  })
  return { status: 'uploaded', versionNumber }
}
