// The printable report on a subject: its way from the service, and the copies that are kept for showing it in a tab.

import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { recordOf } from '../../../common'
import { kestroSafeFileName, readStateFile, writeFileAtomic, writeNewFile, writeStateFile } from '../../files'
import { readBytes, timeLimit } from '../../web'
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
  const bytes = await readBytes(body, MAX_BYTES, timeLimit(bodyMs, session))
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
  const copies = await unchangedCopies(folder, stateInTab)
  const replaceable = copies.filter(({ name, state }) => state !== 'unsaved' && isNamed(name, fileName))
  const again = replaceable.find(({ state }) => state === 'shown') ?? replaceable[0]
  const others = copies.filter(copy => copy !== again)
  await removeClosed(others)
  let path = again?.path
  if (path) await writeFileAtomic(path, bytes)
  else path = await writeNewFile(folder, fileName, bytes)
  const kept = others.filter(({ state }) => state !== 'closed').map(({ name, written }) => [name, written])
  writeStateFile(join(folder, NOTES), { ...Object.fromEntries(kept), [basename(path)]: await stampOf(path) })
  return path
}

/** Once the company has left the list. What the user has written into stays, and what a tab shows. */
export async function forgetReports(folder: string, stateInTab: StateInTab): Promise<void> {
  await removeClosed(await unchangedCopies(folder, stateInTab))
  await rm(join(folder, NOTES), { force: true })
  if ((await readdir(folder).catch(() => [])).length === 0) await rm(folder, { recursive: true, force: true })
}

interface UnchangedCopy {
  name: string
  path: string
  written: unknown
  state: Awaited<ReturnType<StateInTab>>
}

/** What the user has written into is his own from then on, and not among them. */
async function unchangedCopies(folder: string, stateInTab: StateInTab): Promise<UnchangedCopy[]> {
  const copies: UnchangedCopy[] = []
  for (const [name, written] of Object.entries(recordOf(readStateFile(join(folder, NOTES))))) {
    const path = join(folder, basename(name))
    if ((await stampOf(path)) === written) copies.push({ name, path, written, state: await stateInTab(path) })
  }
  return copies
}

async function removeClosed(copies: readonly UnchangedCopy[]): Promise<void> {
  for (const { path, state } of copies) if (state === 'closed') await rm(path, { force: true })
}

/** As the service names it, perhaps with the number that a new file gets beside another of its name. */
function isNamed(name: string, fileName: string): boolean {
  return name === fileName || name.replace(/-\d+(?=\.pdf$)/i, '') === fileName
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
