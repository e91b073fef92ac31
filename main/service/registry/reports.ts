// The printable report on a subject: its way from the service, and the copies that are kept for showing it in a tab.

import { mkdir, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { recordOf } from '../../../common'
import { kestroSafeFileName, readStateFile, writeFileAtomic, writeNewFile, writeStateFile } from '../../files'
import { readBytes } from '../../web'
import type { KestroClient } from '../client'
import { TooLargeError } from './failures'
import { requestRegistryPdf } from './registry-client'

export interface RegistryDownload {
  bytes: Uint8Array
  /** Ends in ".pdf". */
  fileName: string
}

/** Whether a tab shows a file, perhaps with changes that are not saved. */
export type StateInTab = (path: string) => Promise<'closed' | 'shown' | 'unsaved'>

/** The service makes the report when it is asked for it. */
const ANSWER_MS = 90_000
const BODY_MS = 120_000
const MAX_BYTES = 100 * 1024 * 1024

/** Tells size and time of the copies as they were written. */
const NOTES = 'copies.json'

export async function downloadRegistryPdf(
  client: KestroClient,
  uuid: string,
  session: AbortSignal,
  bodyMs = BODY_MS,
): Promise<RegistryDownload> {
  const { headers, body } = await requestRegistryPdf(client, uuid, session, ANSWER_MS)
  if (Number(headers.get('content-length')) > MAX_BYTES) {
    await body?.cancel()
    throw new TooLargeError('too-large')
  }
  const bytes = await readBytes(body, MAX_BYTES, AbortSignal.any([session, AbortSignal.timeout(bodyMs)]))
  if (bytes.length > MAX_BYTES) throw new TooLargeError('too-large')
  return { bytes, fileName: registryPdfFileName(headers.get('content-disposition') ?? '') }
}

/** From a Content-Disposition header, whose extended parameter counts first. */
export function registryPdfFileName(header: string): string {
  const extended = /filename\*\s*=\s*"?utf-8'[^']*'([^;"]*)/i.exec(header)?.[1] ?? ''
  const [, quoted, bare] = /filename\s*=\s*(?:"([^"]*)"|([^;]*))/i.exec(header) ?? []
  const name = (decoded(extended.trim()) || (quoted ?? bare ?? '')).trim().replace(/\.pdf$/i, '')
  return kestroSafeFileName(`${/[^\s.<>:"/\\|?*\u0000-\u001F]/.test(name) ? name : 'report'}.pdf`)
}

/**
 * Answers the path of the copy. Earlier copies go, but for those that the user has written into, or is writing into: then the new one
 * gets a name of its own.
 */
export async function keepReport(folder: string, { bytes, fileName }: RegistryDownload, stateInTab: StateInTab): Promise<string> {
  await mkdir(folder, { recursive: true })
  const notesPath = join(folder, NOTES)
  const kept: Record<string, unknown> = {}
  let path: string | undefined
  for (const [name, written] of Object.entries(recordOf(readStateFile(notesPath)))) {
    const copy = join(folder, basename(name))
    // What the user has written into is his own from then on.
    if ((await stampOf(copy)) !== written) continue
    const state = await stateInTab(copy)
    if (name === fileName && state !== 'unsaved') path = copy
    else if (state === 'closed') await rm(copy, { force: true })
    else kept[name] = written
  }
  if (path) await writeFileAtomic(path, bytes)
  else path = await writeNewFile(folder, fileName, bytes)
  writeStateFile(notesPath, { ...kept, [basename(path)]: await stampOf(path) })
  return path
}

async function stampOf(path: string): Promise<string | undefined> {
  const found = await stat(path).catch(() => undefined)
  return found && `${found.size} ${found.mtimeMs}`
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return ''
  }
}
