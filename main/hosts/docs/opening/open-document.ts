// From a path to the bytes that the page gets: decrypted, with a copy of the original kept, or with the user's unsaved changes.

import { ToldError } from '../../../../common'
import { readPlainFile, removeInterruptedWrites } from '../../../files'
import { OfficeDecryptError, decryptOfficeFile, isEncryptedOfficeFile } from '../../../files/office-encryption'
import { failureText, tm } from '../../../shell'
import { readFileStatus, stateOf, tFiles } from '../../shared'
import type { OpenReply, PasswordOpenReply } from '../channels'
import type { DocsContext } from '../context'
import { nameOfFile, type DocsView } from '../docs-view'
import { recoverDocBytes } from '../recovery'
import { isSoundDocx } from '../sound-docx'
import { tDocs } from '../texts'

class DocsOpenError extends ToldError {
  constructor(
    readonly reason: 'unreadable' | 'damaged' | 'not-a-docx',
    sentence: string,
    options?: ErrorOptions,
  ) {
    super(sentence, options)
  }
}

const ZIP_SIGNATURE = Buffer.from('PK\u0003\u0004')

/** The page may write the file from then on. Nothing when there is no such file, or it is no DOCX. */
export async function loadDocx(context: DocsContext, view: DocsView, path: string, givenPassword?: string): Promise<OpenReply> {
  if (!/\.docx$/i.test(path)) return null
  const status = await readFileStatus(path)
  if (!status) return null
  const name = nameOfFile(view, path)
  const bytes = await readPlainFile(path).catch((cause: unknown) => {
    throw new DocsOpenError('unreadable', `${name}: ${tFiles('errUnreadable')}`, { cause })
  })

  const encrypted = isEncryptedOfficeFile(bytes)
  const password = encrypted ? givenPassword || view.passwords.docPasswordFor(path) : undefined
  if (encrypted && !password) return { needsPassword: true, path, name }
  const plain = password ? await decryptUnlessDamaged(bytes, password) : bytes
  const isSound = plain !== undefined && isSoundDocx(plain)

  const diskState = await stateOf(path, status, bytes)
  const { hash } = diskState
  void removeInterruptedWrites(path)
  // The page need not wait for the copy, but the next save does.
  void context.saves.take(path, () => context.originals.archiveOriginal(path, hash, bytes, password ? plain : undefined))
  const recovered = await recoverDocBytes(context, view, { path, password, isSound, mtimeMs: status.mtimeMs })
  const data = recovered ?? (isSound ? plain : undefined)
  if (!data) throw unsoundError(name, bytes)

  view.stage = 'open'
  view.path = path
  view.opened = data
  view.passwords.rememberDocPassword(path, password ?? null)
  view.files.grant(path, { diskState })
  if (password) context.shell.documents.protectedBy(path, password)
  context.shell.documents.shown(view.page, path)
  return { path, name, hash, encrypted, data, ...(recovered && { recovered: true }) }
}

export async function openWithPassword(context: DocsContext, view: DocsView, path: string, password: string): Promise<PasswordOpenReply> {
  if (password === '') return { ok: false, reason: 'error', error: 'invalid arguments' }
  try {
    const result = await loadDocx(context, view, path, password)
    if (result && 'data' in result) return { ok: true, result }
    return { ok: false, reason: 'error', error: tm('errMissing') }
  } catch (error) {
    if (error instanceof OfficeDecryptError) return { ok: false, reason: 'wrong-password', error: tDocs('errWrongPassword') }
    return {
      ok: false,
      reason: error instanceof DocsOpenError && error.reason === 'damaged' ? 'damaged' : 'error',
      error: failureText(error),
    }
  }
}

async function decryptUnlessDamaged(bytes: Uint8Array, password: string): Promise<Uint8Array | undefined> {
  return decryptOfficeFile(bytes, password).catch((error: unknown) => {
    if (error instanceof OfficeDecryptError && error.code === 'damaged') return undefined
    throw error
  })
}

function unsoundError(name: string, bytes: Uint8Array): DocsOpenError {
  const isDocx = ZIP_SIGNATURE.equals(bytes.subarray(0, ZIP_SIGNATURE.length)) || isEncryptedOfficeFile(bytes)
  return isDocx
    ? new DocsOpenError('damaged', tFiles('errDamaged', { name }))
    : new DocsOpenError('not-a-docx', tDocs('errNotDocx', { name }))
}
