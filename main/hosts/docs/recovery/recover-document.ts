// What an earlier session, or a crashed page, has left unsaved of a document that is being opened.

import { decryptOfficeFile, isEncryptedOfficeFile } from '../../../files/office-encryption'
import { askToRestore, offerCopy, soundPackage } from '../../shared'
import type { DocsContext } from '../context'
import { nameOfFile, type DocsView } from '../docs-view'

interface OpenedFile {
  path: string
  password?: string
  isSound: boolean
  mtimeMs: number
}

/** If the user wants it back. */
export async function recoverDocBytes(
  { recovery, shell, views }: DocsContext,
  view: DocsView,
  { path, password, isSound, mtimeMs }: OpenedFile,
): Promise<Uint8Array | undefined> {
  const { draftName, page } = view
  const owner = recovery.ownerOf(path)
  // The work of another page that is still open is not offered here.
  const isInUse = owner !== undefined && owner !== page.id && views.find(owner) !== undefined
  const document = isInUse || recovery.ownerOf(draftName) !== undefined ? draftName : path
  return offerCopy(recovery, {
    document,
    owner: page.id,
    fileTimeMs: isSound ? mtimeMs : undefined,
    read: copy => plainBytesOf(copy, password),
    ask: isFileNewer => askToRestore(shell.runtime.dialogs, page.window, { document: nameOfFile(view, path), isFileNewer }),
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
