// What a name that somebody types to save under leads to.

import { hasForeignSigns } from '../name-signs'
import type { FileFilter } from '../types'
import { hasExtensionOf, isMatch } from './file-extensions'
import type { FolderVisits } from './folder-visits'
import { ownTexts } from './language'
import { showMessage } from './message-box'

/** Nothing when a file is there and the user keeps it. */
export type SavePlace = { path: string } | { folder: string } | { complaint: 'nameTaken' | 'noSuchFolder' | 'signsInName' } | undefined

export async function savePlace(
  visits: FolderVisits,
  typed: string,
  filters: readonly FileFilter[],
  chosen: FileFilter | undefined,
): Promise<SavePlace> {
  const folder = await visits.find(typed)
  if (folder.kind === 'folder') return { folder: folder.path }
  const full = isMatch(typed, chosen) || hasExtensionOf(typed, filters) ? typed : `${typed}.${chosen!.extensions[0]}`
  const found = await visits.find(full)
  if (found.kind === 'folder') return { complaint: 'nameTaken' }
  // "Case 1873/26" is meant as a name, though it reads as a folder with a file.
  if (!found.isFolderThere) return { complaint: /^([/~]|\w:)/.test(typed) ? 'noSuchFolder' : 'signsInName' }
  // A file that is there has its name already.
  if (found.kind === 'nothing' && hasForeignSigns(found.name)) return { complaint: 'signsInName' }
  return found.kind === 'nothing' || (await mayReplace(found.name)) ? { path: found.path } : undefined
}

async function mayReplace(file: string): Promise<boolean> {
  const { replaceQuestion, replaceWarning, replace, cancel } = ownTexts()
  const answer = await showMessage({
    type: 'warning',
    // Marks around the name keep its own direction of writing.
    message: replaceQuestion.replace('{name}', () => `\u2068${file}\u2069`),
    detail: replaceWarning,
    buttons: [replace, cancel],
    defaultButton: 1,
    cancelButton: 1,
  })
  return answer === 0
}
