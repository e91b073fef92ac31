// Offers what an earlier session, or a crashed page, has left unsaved of a document that is being opened.

import type { DocsContext } from '../context'
import type { DocsView } from '../docs-view'
import { decryptDocx, isEncryptedDocx } from '../passwords'
import { askToRestore } from './restore-question'

/** Times of one moment differ by less after they have gone through the system's own numbers. */
const SAME_TIME_MS = 1

interface OpenedFile {
  path: string
  password?: string
  isSound: boolean
  mtimeMs: number
}

/** What was left unsaved, if the user wants it back. */
export async function recoverDocBytes(context: DocsContext, view: DocsView, file: OpenedFile): Promise<Uint8Array | undefined> {
  const { recovery, views } = context
  const owner = recovery.ownerOf(file.path)
  // The work of another page that is still open is not offered here.
  const isInUse = owner !== undefined && owner !== view.page.id && views.find(owner) !== undefined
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
