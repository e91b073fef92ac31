// From a path to the bytes that the page gets: decrypted, with a copy of the original kept, or with the user's unsaved changes.

import { ToldError } from '../../../../common'
import { OfficeDecryptError, decryptOfficeFile, isEncryptedOfficeFile } from '../../../files/office-encryption'
import { failureText, tm } from '../../../shell'
import { askToRestore, soundPackage, tFiles } from '../../shared'
import type { OpenReply, PasswordOpenReply } from '../channels'
import type { DocsContext } from '../context'
import { fileAt, nameOfFile, type DocsView } from '../docs-view'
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
  const { files, originals, shell } = context
  const file = fileAt(view, path) ?? files.ofPage(view.page, { path })
  const name = nameOfFile(view, path)
  const found = await file.read().catch((cause: unknown) => {
    throw new DocsOpenError('unreadable', `${name}: ${tFiles('errUnreadable')}`, { cause })
  })
  if (!found) return null
  const { bytes, state } = found

  const encrypted = isEncryptedOfficeFile(bytes)
  const password = encrypted ? givenPassword || (file.password.ofFile ?? undefined) : undefined
  if (encrypted && !password) return { needsPassword: true, path, name }
  const plain = password ? await decryptUnlessDamaged(bytes, password) : bytes
  const isSound = plain !== undefined && isSoundDocx(plain)

  const { hash } = state
  // The page need not wait for the copy, but the next save does.
  void files.saves.take(path, () => originals.archiveOriginal(path, hash, bytes, password ? plain : undefined))
  const recovered = await file.recover(state, {
    isDamaged: !isSound,
    password,
    read: copy => plainBytesOf(copy, password),
    ask: isFileNewer => askToRestore(shell.runtime.dialogs, view.page.window, { document: name, isFileNewer }),
  })
  const data = recovered ?? (isSound ? plain : undefined)
  if (!data) throw unsoundError(name, bytes)

  view.stage = 'open'
  view.file = file
  view.files.add(file)
  view.opened = data
  file.password.opened(password ?? null)
  if (password) shell.documents.protectedBy(path, password)
  shell.documents.shown(view.page, path)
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

async function plainBytesOf(copy: Uint8Array, password: string | undefined): Promise<Uint8Array | undefined> {
  if (!isEncryptedOfficeFile(copy)) return soundPackage(copy)
  try {
    return await decryptOfficeFile(copy, password ?? '')
  } catch (error) {
    console.warn('[docs] a recovery copy could not be decrypted:', error)
    return undefined
  }
}

function unsoundError(name: string, bytes: Uint8Array): DocsOpenError {
  const isDocx = ZIP_SIGNATURE.equals(bytes.subarray(0, ZIP_SIGNATURE.length)) || isEncryptedOfficeFile(bytes)
  return isDocx
    ? new DocsOpenError('damaged', tFiles('errDamaged', { name }))
    : new DocsOpenError('not-a-docx', tDocs('errNotDocx', { name }))
}
