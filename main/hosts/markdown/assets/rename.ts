// A document of another name in the same folder keeps its pictures.

import { dirname, resolve } from 'node:path'
import { addNames, documentKey, readManifestUnlocked, withManifestLock, writeManifestUnlocked } from './manifest'

export async function renameOwnedAssetDocument(oldPath: string, newPath: string): Promise<void> {
  // Both paths must share a folder, because one lock and one manifest, reached through the new
  // path, serve for both names.
  if (dirname(resolve(oldPath)) !== dirname(resolve(newPath))) return
  await withManifestLock(newPath, async () => {
    const manifest = await readManifestUnlocked(newPath)
    const [oldKey, newKey] = [documentKey(oldPath), documentKey(newPath)]
    const lists = [manifest.documents, manifest.pending].filter(list => Object.hasOwn(list, oldKey))
    // With equal keys, the delete below would drop the very entry that was just added.
    if (lists.length === 0 || oldKey === newKey) return
    for (const list of lists) {
      addNames(list, newKey, list[oldKey]!)
      delete list[oldKey]
    }
    // Written once, after the saved and the pending names have both moved.
    await writeManifestUnlocked(newPath, manifest)
  })
}
