// Local files become documents of the service, or new versions of them.

import { basename, parse } from 'node:path'
import { recordOf } from '../../../common'
import { documentIdOf } from '../../../common/service-input'
import { KestroHttpError } from '../errors'
import type { CloudUploadResult } from '../records/cloud-documents'
import type { CloudAccount } from './cloud-account'
import { numberOf, readCurrentFile, versionIdOf, type CurrentFile } from './current-file'
import { isAsExchanged, type CloudFileMeta, type FileState, type SentFile } from './known-copies'
import { findHeld, readFileToSend, send, sentFileOf, type SendOptions } from './transfer'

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
  const sent = sentFileOf(file)
  const current = await readCurrentFile(account, meta.docId)
  const known = await withArrived(account, meta, current, [sent])
  const isCurrent = current.versionId === null || current.versionId === known.versionId
  // The user has asked twice.
  if (isCurrent && isAsExchanged(known, file)) return { status: 'uploaded', versionNumber: known.versionNumber }
  if (!isCurrent && !isForced) return { status: 'conflict', serverVersion: current.versionNumber, localVersion: known.versionNumber }
  account.copies.remember({ ...known, sent })
  const { version } = recordOf(await send(account, `/api/documents/${known.docId}/versions`, file, { signal }))
  const { id, versionNumber } = recordOf(version)
  remember(account, known, sent, { versionId: versionIdOf(id), versionNumber: numberOf(versionNumber) })
  return { status: 'uploaded', versionNumber: numberOf(versionNumber) }
}

/**
 * What is known of a copy. The current version may be what has gone out from here, with `others` or without: then the service has it, and
 * only its answer was lost on the way.
 */
export async function withArrived(
  account: CloudAccount,
  meta: CloudFileMeta,
  current: CurrentFile,
  others: readonly SentFile[] = [],
): Promise<CloudFileMeta> {
  const files = meta.sent ? [meta.sent, ...others] : others
  if (files.length === 0 || current.versionId === null || current.versionId === meta.versionId) return meta
  const arrived = await findHeld(account, current.url, files)
  return arrived ? remember(account, meta, arrived, current) : meta
}

export interface SentDocument {
  docId: string
  /** As the service knows it. */
  name: string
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
  return { docId, name, reused, answer }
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
  { size, mtimeMs }: FileState,
  { versionId, versionNumber }: Pick<CloudFileMeta, 'versionId' | 'versionNumber'>,
): CloudFileMeta {
  const known = {
    ...meta,
    versionId: versionId ?? meta.versionId,
    versionNumber: versionNumber ?? meta.versionNumber,
    downloadedSize: size,
    downloadedMtimeMs: mtimeMs,
    sent: undefined,
    isAsked: undefined,
  }
  account.copies.remember(known)
  return known
}
