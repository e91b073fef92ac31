// Files on their way from the service and to it.

import { createHash } from 'node:crypto'
import { open, readFile, rm, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { CodedError } from '../../../common'
import { makeUserFolder, renamePatiently } from '../../files'
import { readPieces } from '../../web'
import { uploadTimeMs } from '../client'
import { KestroHttpError, KestroTimeoutError } from '../errors'
import type { CloudUploadTarget } from '../records/cloud-documents'
import type { CloudAccount, FilesBeside } from './cloud-account'
import type { FileState, SentFile } from './known-copies'

/** What the service takes. */
export const MAX_UPLOAD_BYTES = 50 * 1024 * 1024

/** The service may make a document larger than it takes one. Without a bound an answer would fill the disk, on which every save depends. */
const MAX_DOWNLOAD_BYTES = 4 * MAX_UPLOAD_BYTES

const DOWNLOAD_IDLE_MS = Number(process.env.KESTRO_DOWNLOAD_IDLE_MS) || 60_000

/** Another program may be writing the file just then. */
const MOST_READINGS = 5

export type TellProgress = (received: number, total: number) => void

/** The service has its own place and role for a document that says none. */
type SendTarget = Pick<CloudUploadTarget, 'projectUuid'> & Partial<CloudUploadTarget>

export interface SendOptions {
  target?: SendTarget
  /** The user does not want to wait. */
  signal?: AbortSignal
}

export interface FileToSend extends FileState {
  /** As the service will know it. */
  name: string
  bytes: Uint8Array<ArrayBuffer>
}

export interface DownloadOptions {
  tell?: TellProgress
  cancelled?: AbortSignal
}

/** What stands at the target is replaced when the download is complete, and left alone otherwise. */
export async function download(
  account: CloudAccount,
  url: string,
  target: string,
  { tell, cancelled }: DownloadOptions = {},
): Promise<void> {
  cancelled?.throwIfAborted()
  const { body, total } = await openBody(account, url)
  const part = `${target}.part`
  try {
    await makeUserFolder(dirname(target))
    const file = await open(part, 'w')
    let received = 0
    try {
      const isTooLong = await readWhileComing(
        body,
        async piece => {
          received += piece.length
          if (Math.max(received, total) > MAX_DOWNLOAD_BYTES) return true
          await file.appendFile(piece)
          tell?.(received, total)
          return false
        },
        cancelled,
      )
      if (isTooLong) throw new CodedError('too-large', `the document has more than ${MAX_DOWNLOAD_BYTES} bytes`)
      // A power cut must not leave the new name with nothing behind it.
      await file.sync()
    } finally {
      await file.close()
    }
    if (total && received !== total) throw new KestroHttpError(200, 'truncated_download')
    await renamePatiently(part, target)
  } finally {
    await rm(part, { force: true })
  }
}

/** Which of these files the service holds there. Reading ends when it can be none of them. */
export async function findHeld(account: CloudAccount, url: string, files: readonly SentFile[]): Promise<SentFile | undefined> {
  const { body, total } = await openBody(account, url)
  const hash = createHash('sha256')
  let received = 0
  const isOther = await readWhileComing(body, piece => {
    hash.update(piece)
    received += piece.length
    return files.every(({ length }) => (total ? total !== length : received > length))
  })
  const sha256 = isOther ? '' : hash.digest('hex')
  return files.find(file => file.length === received && file.sha256 === sha256)
}

export function sentFileOf({ bytes, size, mtimeMs }: FileToSend): SentFile {
  return { size, mtimeMs, length: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') }
}

/** Nothing when the file is larger than the service takes. Size and time belong to these bytes: the user may save again at once. */
export async function readFileToSend(path: string, { takeInside }: FilesBeside): Promise<FileToSend | undefined> {
  for (let attempt = 0; attempt < MOST_READINGS; attempt++) {
    const { size, mtimeMs } = await stat(path)
    if (size > MAX_UPLOAD_BYTES) return undefined
    const bytes = new Uint8Array(await readFile(path))
    const after = await stat(path)
    if (after.mtimeMs !== mtimeMs || after.size !== bytes.length) continue
    const whole = new Uint8Array(await takeInside(path, bytes))
    return whole.length > MAX_UPLOAD_BYTES ? undefined : { name: basename(path), bytes: whole, size, mtimeMs }
  }
  throw new CodedError('changing', `${path} is being written all the time`)
}

export async function send(account: CloudAccount, url: string, file: FileToSend, { target, signal }: SendOptions): Promise<unknown> {
  const form = new FormData()
  form.append('file', new Blob([file.bytes], { type: 'application/octet-stream' }), file.name)
  if (target) {
    form.append('projectUuid', target.projectUuid)
    if (target.folderId) form.append('folderId', String(target.folderId))
    if (target.role) form.append('role', target.role)
  }
  return account.json(url, { method: 'POST', body: form }, { timeoutMs: uploadTimeMs(file.bytes.length), signal })
}

async function openBody(account: CloudAccount, url: string): Promise<{ body: ReadableStream<Uint8Array>; total: number }> {
  // Put behind the service's address, anything else could lead to another host, and the token with it.
  if (!url.startsWith('/')) throw new CodedError('no-path', 'the service names no file to download')
  const { body, headers, status } = await account.success(url)
  if (!body) throw new KestroHttpError(status, 'no_body')
  // The length of a packed body says nothing about the file's.
  return { body, total: headers.has('content-encoding') ? 0 : Number(headers.get('content-length')) || 0 }
}

async function readWhileComing(
  body: ReadableStream<Uint8Array>,
  isEnough: (piece: Uint8Array) => boolean | Promise<boolean>,
  cancelled?: AbortSignal,
): Promise<boolean> {
  const silence = new AbortController()
  const timer = setTimeout(() => silence.abort(new KestroTimeoutError('download')), DOWNLOAD_IDLE_MS)
  try {
    return await readPieces(
      body,
      piece => {
        timer.refresh()
        return isEnough(piece)
      },
      cancelled ? AbortSignal.any([silence.signal, cancelled]) : silence.signal,
    )
  } finally {
    clearTimeout(timer)
  }
}
