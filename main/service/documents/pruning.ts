// What no document needs any more leaves the disk. Copies that a document needs, and those that may hold unsent work, stay.

import { existsSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isLegacyDocumentId } from '../../../common/service-input'
import type { CloudAccount } from './cloud-account'
import { foldersIn } from './known-copies'

/** Until then another run of the program may still be writing it. */
const PART_FRESH_MS = 60 * 60 * 1000

export async function prune(account: CloudAccount): Promise<void> {
  const { copies, folder } = account
  copies.forget(
    copies
      .all()
      .map(copy => copy.localPath)
      .filter(path => copies.isOwnCopy(path) && !existsSync(path)),
  )
  // Texts are kept under the new ids.
  const texts = join(folder, 'text')
  await Promise.all(
    foldersIn(texts)
      .filter(isLegacyDocumentId)
      .map(docId => rm(join(texts, docId), { recursive: true, force: true })),
  )
  for (const docId of foldersIn(copies.filesFolder)) {
    // Not while the document is being downloaded: its file is known a moment after it is there.
    await account.turns.take(docId, async () => {
      for (const version of foldersIn(join(copies.filesFolder, docId))) {
        const place = join(copies.filesFolder, docId, version)
        if (!(await isNeeded(account, place))) await rm(place, { recursive: true, force: true })
      }
    })
  }
}

async function isNeeded({ copies }: CloudAccount, folder: string): Promise<boolean> {
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (copies.find(path)) return true
    if (name.endsWith('.part') && (await stat(path)).mtimeMs > Date.now() - PART_FRESH_MS) return true
  }
  return false
}
