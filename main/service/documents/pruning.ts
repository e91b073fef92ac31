// What no document needs any more leaves the disk. Every whole file stays: it may hold unsent work, and one that is not known may be the
// user's own, since he saves and duplicates documents beside their copies.

import { existsSync } from 'node:fs'
import { readdir, rm, rmdir, stat } from 'node:fs/promises'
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
    // Not while the document is being downloaded.
    await account.turns.take(docId, async () => {
      for (const version of foldersIn(join(copies.filesFolder, docId))) await clear(join(copies.filesFolder, docId, version))
    })
  }
}

/** Removes downloads that were broken off, and with them the folder when nothing else is in it. */
async function clear(folder: string): Promise<void> {
  const names = await readdir(folder)
  const isLeft = async (name: string): Promise<boolean> =>
    name.endsWith('.part') && (await stat(join(folder, name))).mtimeMs < Date.now() - PART_FRESH_MS
  const left = await Promise.all(names.map(isLeft))
  await Promise.all(names.filter((_, index) => left[index]).map(name => rm(join(folder, name), { force: true })))
  if (left.every(Boolean)) await rmdir(folder)
}
