// A blank document whose file was made before it had a name takes one from its first words.

import type { View } from '../../../runtime/types'
import { nameUntitled, type Turns } from '../../files'
import type { EditorShell } from '../../shell'
import { DOCUMENT } from './channels'
import type { RecoveryCopies } from './recovery'

interface NewDocuments {
  shell: EditorShell
  recovery: RecoveryCopies
  /** Saves of one file follow each other. */
  saves: Turns
  /** Files that this run has made and nobody has named yet. */
  untitled: Set<string>
}

interface NamedView {
  page: View
  path?: string
  /** The user has let the document go. */
  isClosed?: boolean
}

/** False when it keeps the name that it has. */
export async function nameNewDocument(documents: NewDocuments, view: NamedView, words: string): Promise<boolean> {
  const { shell, recovery, saves, untitled } = documents
  const { path: oldPath, page } = view
  if (oldPath === undefined || !untitled.has(oldPath)) return false
  return saves.take(oldPath, async () => {
    // A save that was under way, or the user, may have named it.
    const newPath = view.path === oldPath && !view.isClosed ? await rename(oldPath, words) : undefined
    if (newPath === undefined) return false
    untitled.delete(oldPath)
    view.path = newPath
    await recovery.move(oldPath, newPath)
    page.push(DOCUMENT.events.renamed, { oldPath, newPath })
    shell.documentRenamed(page, oldPath, newPath)
    return true
  })
}

async function rename(path: string, words: string): Promise<string | undefined> {
  return nameUntitled(path, words).catch(error => {
    console.warn('[hosts] a new document could not be named:', error)
    return undefined
  })
}
