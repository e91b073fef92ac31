// From a path to the bytes that the page gets: decrypted, with a copy of the original kept, and with the user's unsaved changes from
// an earlier session when there are some.

import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { CodedError, errorText } from '../../../common'
import { removeInterruptedWrites } from '../../files'
import { ZipArchive } from '../../files/zip'
import { tm } from '../../shell'
import { readFileStatus, sha256Hex, tFiles } from '../shared'
import type { OpenReply, PasswordOpenReply } from './channels'
import type { DocsContext } from './context'
import type { DocsView } from './docs-view'
import { DocxDecryptError, decryptDocx, isEncryptedDocx } from './encryption'
import { askToRestore } from './restore-question'
import { tDocs } from './texts'

/** The message is a sentence for the user. */
class DocsOpenError extends CodedError<'unreadable' | 'damaged' | 'not-a-docx'> {}

const ZIP_SIGNATURE = Buffer.from('PK\u0003\u0004')
/** Times of one moment differ by less after they have gone through the system's own numbers. */
const SAME_TIME_MS = 1

/** Nothing when there is no such file, or it is no DOCX. */
export async function loadDocx(context: DocsContext, view: DocsView, path: unknown, givenPassword?: string): Promise<OpenReply> {
  if (typeof path !== 'string' || !/\.docx$/i.test(path)) return null
  // Looked at before it is read: a change that comes in between is noticed at the next save.
  const status = await readFileStatus(path)
  if (!status) return null
  const bytes = await readFile(path).catch((cause: unknown) => {
    throw new DocsOpenError('unreadable', `${basename(path)}: ${tFiles('errUnreadable')}`, { cause })
  })

  const encrypted = isEncryptedDocx(bytes)
  const password = encrypted ? givenPassword || view.passwords.docPasswordFor(path) : undefined
  if (encrypted && !password) return { needsPassword: true, path, name: basename(path) }
  const plain = password ? await decryptUnlessDamaged(bytes, password) : bytes
  const isSound = plain !== undefined && isSoundDocx(plain)

  void removeInterruptedWrites(path)

  const hash = await sha256Hex(bytes)
  // The page need not wait for the copy, but the next save does.
  void context.saves.take(path, () => context.originals.archiveOriginal(hash, bytes))
  const recovered = await recoverDocBytes(context, view, { path, password, isSound, mtimeMs: status.mtimeMs })
  const data = recovered ?? (isSound ? plain : undefined)
  if (!data) throw unsoundError(path, bytes)

  view.path = path
  view.hasDocument = true
  view.passwords.rememberDocPassword(path, password ?? null)
  view.docWritablePaths.set(path, { diskState: { ...status, hash } })
  context.shell.documentOpened(view.page, path)
  return { path, name: basename(path), data, hash, encrypted, ...(recovered && { recovered: true }) }
}

export async function openWithPassword(context: DocsContext, view: DocsView, path: unknown, password: unknown): Promise<PasswordOpenReply> {
  if (typeof path !== 'string' || typeof password !== 'string' || password === '') {
    return { ok: false, reason: 'error', error: 'invalid arguments' }
  }
  try {
    const result = await loadDocx(context, view, path, password)
    if (result && 'data' in result) return { ok: true, result }
    return { ok: false, reason: 'error', error: tm('errMissing') }
  } catch (error) {
    if (error instanceof DocxDecryptError) return { ok: false, reason: 'wrong-password', error: tDocs('errWrongPassword') }
    return { ok: false, reason: error instanceof DocsOpenError && error.code === 'damaged' ? 'damaged' : 'error', error: errorText(error) }
  }
}

/** Whether the bytes hold a whole archive; its directory stands at the end. */
export function isSoundDocx(bytes: Uint8Array): boolean {
  try {
    return ZipArchive.open(bytes).entries().length > 0
  } catch {
    return false
  }
}

interface OpenedFile {
  path: string
  password?: string
  isSound: boolean
  mtimeMs: number
}

/** What was left unsaved, if the user wants it back. */
async function recoverDocBytes(context: DocsContext, view: DocsView, file: OpenedFile): Promise<Uint8Array | undefined> {
  const { recovery, views } = context
  const owner = recovery.ownerOf(file.path)
  // The work of another page that is still open is not offered here.
  const isInUse = owner !== undefined && owner !== view.page.id && views.has(owner)
  for (const name of isInUse ? [view.draftName] : [view.draftName, file.path]) {
    const copy = await recovery.read(name)
    if (!copy) continue
    recovery.handTo(view.page.id, name)
    return offerCopy(context, view, { ...file, ...copy, name, fileTimeMs: file.mtimeMs })
  }
  return undefined
}

interface OfferedCopy extends OpenedFile {
  /** Of the copy. */
  name: string
  bytes: Uint8Array
  fileTimeMs: number
}

async function offerCopy({ recovery, shell }: DocsContext, view: DocsView, copy: OfferedCopy): Promise<Uint8Array | undefined> {
  const ageMs = copy.fileTimeMs - copy.mtimeMs
  if (copy.isSound && Math.abs(ageMs) < SAME_TIME_MS) {
    await recovery.clearRecoveryCopy(copy.name)
    return undefined
  }
  const bytes = await plainBytesOf(copy.bytes, copy.password)
  if (!bytes) return undefined
  const detail = copy.isSound && ageMs > 0 ? 'autosaveOlderBody' : 'autosaveFoundBody'
  if (await askToRestore(shell.runtime.dialogs, view.page.window, detail)) return bytes
  await recovery.clearRecoveryCopy(copy.name)
  return undefined
}

/** Nothing for a copy that cannot be read any more; it stays on disk. */
async function plainBytesOf(copy: Uint8Array, password: string | undefined): Promise<Uint8Array | undefined> {
  if (!isEncryptedDocx(copy)) return copy
  try {
    return await decryptDocx(copy, password ?? '')
  } catch (error) {
    console.warn('[docs] a recovery copy could not be decrypted:', error)
    return undefined
  }
}

async function decryptUnlessDamaged(bytes: Uint8Array, password: string): Promise<Uint8Array | undefined> {
  return decryptDocx(bytes, password).catch((error: unknown) => {
    if (error instanceof DocxDecryptError && error.code === 'damaged') return undefined
    throw error
  })
}

function unsoundError(path: string, bytes: Uint8Array): DocsOpenError {
  const isDocx = ZIP_SIGNATURE.equals(bytes.subarray(0, ZIP_SIGNATURE.length)) || isEncryptedDocx(bytes)
  return isDocx
    ? new DocsOpenError('damaged', tDocs('errDamaged', { name: basename(path) }))
    : new DocsOpenError('not-a-docx', tDocs('errNotDocx', { name: basename(path) }))
}
