// From a path to the bytes that the page gets: decrypted, with a copy of the original kept, or with the user's unsaved changes.

import { ToldError } from '../../../../common'
import { OfficeDecryptError, decryptOfficeFile, isEncryptedOfficeFile, knownPassword } from '../../../files/office-encryption'
import { failureText, tm } from '../../../shell'
import { askToRestore, soundPackage, tFiles, type OpenFile } from '../../shared'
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
  if (!found) return loadLeftWork(context, view, file, givenPassword)
  const { bytes, state } = found

  const encrypted = isEncryptedOfficeFile(bytes)
  const password = encrypted ? givenPassword || (file.password.ofFile ?? (await knownPassword(bytes))) : undefined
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
  // Desktops make a new document as a file without a byte, which the page takes for a blank one.
  const data = recovered ?? (isSound || bytes.length === 0 ? plain : undefined)
  if (!data) throw unsoundError(name, bytes)
  showDocument(context, view, file, data, password)
  return { path, name, hash, encrypted, data, ...(recovered && { recovered: true }) }
}

/** The file has been deleted, and unsaved work with a password is all there is of the document: with the next save it lies there again. */
async function loadLeftWork(context: DocsContext, view: DocsView, file: OpenFile, password?: string): Promise<OpenReply> {
  const path = file.path!
  const name = nameOfFile(view, path)
  const isUnlocked = await file.unlocksWork(password)
  if (isUnlocked === undefined) return null
  if (!isUnlocked) {
    if (password === undefined) return { needsPassword: true, path, name }
    throw new OfficeDecryptError('wrong-password', 'the password does not open what is kept of the document')
  }
  const data = await file.recover(undefined, {
    password,
    read: copy => plainBytesOf(copy, password),
    ask: () => askToRestore(context.shell.runtime.dialogs, view.page.window, { document: name }),
  })
  if (!data) return null
  showDocument(context, view, file, data, password)
  return { path, name, hash: '', encrypted: password !== undefined, data, recovered: true }
}

function showDocument({ shell }: DocsContext, view: DocsView, file: OpenFile, data: Uint8Array, password?: string): void {
  const path = file.path!
  view.stage = 'open'
  view.file = file
  view.files.add(file)
  view.opened = data
  file.password.opened(password ?? null)
  if (password) shell.documents.protectedBy(path, password)
  shell.documents.shown(view.page, path)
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
