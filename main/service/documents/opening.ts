// A document of the service becomes a local file that the editors open.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isLegacyDocumentId } from '../../../common/service-input'
import { nameFromOutside } from '../../files'
import { timeLimit } from '../../web'
import type { CloudOpenResult, WantedVersion } from '../records/cloud-documents'
import type { CallOptions } from '../client'
import type { CloudAccount } from './cloud-account'
import { firstName, isEditable, readCurrentFile, readOwnName, type CurrentFile } from './current-file'
import { fileState, holdsUnsentWork, isSameState, type CloudFileMeta } from './known-copies'
import { KestroHttpError } from '../errors'
import { isOffline } from '../failures'
import { withArrived } from './sending'
import { download, type DownloadOptions } from './transfer'

/** For each whole answer, when the document can be opened without it. */
const PATIENCE_WITH_COPY_MS = 5_000

export interface OpenOptions extends DownloadOptions {
  /** The project that the user has found the document in. */
  projectUuid?: string | null
  /** The service names a colleague's document in the project's list only. */
  knownName?: string | null
  /** For when the user has unsent changes in an older version. He is asked where nothing is said. */
  wanted?: WantedVersion
}

export async function openDocument(account: CloudAccount, docId: string, options: OpenOptions): Promise<CloudOpenResult> {
  const unsent = options.wanted === 'own' ? unsentCopyOf(account, docId) : undefined
  if (unsent) return { status: 'opened', localPath: unsent.localPath }
  const lastCopy = lastCopyOf(account, docId)
  // A new version belongs where the one before does.
  const projectUuid = options.projectUuid ?? lastCopy?.projectUuid
  const project = projectUuid ? { projectUuid } : {}
  const call = (): CallOptions => ({ signal: lastCopy ? timeLimit(PATIENCE_WITH_COPY_MS, options.cancelled) : options.cancelled })
  let knownName: string
  let current: CurrentFile
  try {
    knownName = firstName(options.knownName) || (await readOwnName(account, docId, call()))
    if (knownName && !isEditable(nameFromOutside(knownName))) return { status: 'not-editable' }
    current = await readCurrentFile(account, docId, call())
  } catch (error) {
    if (!lastCopy || options.cancelled?.aborted || !isOutOfReach(error)) throw error
    account.copies.remember({ ...lastCopy, ...project })
    return { status: 'opened', localPath: lastCopy.localPath }
  }
  const name = nameFromOutside(firstName(knownName, current.name, `document-${docId}`))
  if (!isEditable(name)) return { status: 'not-editable' }

  // A second request for the document finds what the first has downloaded.
  return account.turns.take(current.docId, async () => {
    for (const copy of account.copies.all()) if (copy.docId === current.docId) await withArrived(account, copy, current)
    const copy = copyOf(account, current, name)
    const changed = unsentCopyOf(account, current.docId)
    if (changed && changed.localPath !== copy?.localPath && !isSameState(fileState(changed.localPath), changed.passedOver)) {
      if (!options.wanted) return { status: 'newer-version', serverVersion: current.versionNumber, localVersion: changed.versionNumber }
      account.copies.remember({ ...changed, passedOver: fileState(changed.localPath) })
    }
    if (copy) {
      account.copies.remember({ ...copy, versionNumber: current.versionNumber ?? copy.versionNumber, ...project })
      return { status: 'opened', localPath: copy.localPath }
    }
    const localPath = freePlace(account, current, name)
    await download(account, current.url, localPath, options)
    // It is whole without them.
    await account.filesBeside.putBeside(localPath).catch(error => console.warn('[kestro-documents] a document stays in one piece:', error))
    const { docId, versionId, versionNumber } = current
    const { size, mtimeMs } = fileState(localPath)!
    account.copies.remember({
      docId,
      versionId,
      versionNumber,
      name,
      localPath,
      downloadedSize: size,
      downloadedMtimeMs: mtimeMs,
      ...project,
    })
    return { status: 'opened', localPath }
  })
}

/** While the service is down, others answer in its place. */
function isOutOfReach(error: unknown): boolean {
  return isOffline(error) || (error instanceof KestroHttpError && error.status >= 500)
}

/**
 * The newest version that is on this computer. If the service has a newer one, it says so when the user's changes are sent, so nobody's
 * work is covered.
 */
export function lastCopyOf({ copies }: CloudAccount, docId: string): CloudFileMeta | undefined {
  const own = copies.all().filter(copy => copy.docId === docId && existsSync(copy.localPath))
  return own.toSorted((a, b) => (a.versionNumber ?? 0) - (b.versionNumber ?? 0)).at(-1)
}

/** Where the user has changed the document last, without sending it. */
function unsentCopyOf({ copies }: CloudAccount, docId: string): CloudFileMeta | undefined {
  const changed = copies.all().filter(copy => copy.docId === docId && holdsUnsentWork(copy))
  return changed.toSorted((a, b) => fileState(a.localPath)!.mtimeMs - fileState(b.localPath)!.mtimeMs).at(-1)
}

/** A local file of that very version, with whatever the user has changed in it since. */
function copyOf(account: CloudAccount, { docId, versionId }: CurrentFile, name: string): CloudFileMeta | undefined {
  if (versionId === null) {
    const copy = account.copies.find(join(account.copies.filesFolder, docId, 'active', name))
    return copy?.docId === docId && copy.versionId === null && existsSync(copy.localPath) ? copy : undefined
  }
  const copies = account.copies.all().filter(copy => copy.versionId === versionId && existsSync(copy.localPath))
  const own = copies.find(copy => copy.docId === docId)
  if (own) return own
  // Version ids are unique at the service: the same one under an id of the other form is the same document.
  const other = copies.find(copy => isLegacyDocumentId(copy.docId) !== isLegacyDocumentId(docId))
  return other && { ...other, docId: isLegacyDocumentId(docId) ? other.docId : docId }
}

/**
 * A file that lies there already is not of this version, though its folder says so: it has been sent as a newer one since, or nobody knows
 * its version. It may hold unsent work, so it stays.
 */
function freePlace(account: CloudAccount, { docId, versionId }: CurrentFile, name: string): string {
  const version = versionId ?? 'active'
  for (let number = 1; ; number++) {
    const place = join(account.copies.filesFolder, docId, number === 1 ? `${version}` : `${version}-${number}`, name)
    if (!existsSync(place)) return place
  }
}
