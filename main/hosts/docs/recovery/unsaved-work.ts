// What a page has not saved yet is kept in the program's own folder, until it is saved or given up.

import { encryptOfficeFile } from '../../../files/office-encryption'
import type { Ok } from '../channels'
import type { DocsContext } from '../context'
import type { DocPasswords } from '../doc-passwords'
import { canDocWrite, isClosed, type DocsView } from '../docs-view'
import { isSoundDocx } from '../sound-docx'

/** Without a path: of the document that has no file yet. */
export async function writeRecoveryCopy(context: DocsContext, view: DocsView, path: string | null, bytes: Uint8Array): Promise<Ok> {
  const mayKeep = (): boolean => (path === null ? !isClosed(view) && !view.path : canDocWrite(view, path))
  if (!mayKeep() || !isSoundDocx(bytes)) return { ok: false }
  const name = copyNameOf(context, view, path)
  // Apart from its file nobody could be asked for the password.
  if (path !== null && name !== path && view.passwords.docPasswordFor(path)) return { ok: false }
  const makeBytes = async (): Promise<Uint8Array | undefined> => (mayKeep() ? prepareRecoveryDocx(view.passwords, path, bytes) : undefined)
  try {
    return { ok: await context.recovery.write(name, makeBytes, view.page.id) }
  } catch (error) {
    console.warn('[docs] unsaved work could not be kept:', error)
    return { ok: false }
  }
}

export async function forgetUnsavedWork({ recovery }: DocsContext, view: DocsView): Promise<void> {
  const documents = [view.draftName, ...view.files.paths()]
  const all = { by: view.page.id, askedAt: Infinity }
  await Promise.all(documents.map(document => recovery.clearRecoveryCopy(document, all)))
}

/** Where another page keeps its work on the same file already, this one keeps its own like that of a new document. */
function copyNameOf({ recovery }: DocsContext, { page, draftName }: DocsView, path: string | null): string {
  if (path === null || recovery.ownerOf(draftName) !== undefined) return draftName
  return (recovery.ownerOf(path) ?? page.id) === page.id ? path : draftName
}

/**
 * What may be kept of unsaved work: never in the clear when the file has a password, which opens the copy too. Nothing while the
 * first password waits for its save, since nobody could be asked for it when the copy is opened.
 */
async function prepareRecoveryDocx(passwords: DocPasswords, path: string | null, bytes: Uint8Array): Promise<Uint8Array | undefined> {
  const password = path === null ? undefined : passwords.docPasswordFor(path)
  if (password) return encryptOfficeFile(bytes, password)
  return passwords.awaitsFirstPassword(path) ? undefined : bytes
}
