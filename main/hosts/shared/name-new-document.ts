// A blank document whose file was made before it had a name takes one from its first words, and its tab and recovery copy with it.

import type { Page } from '../../../runtime/types'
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

interface NamedDocument {
  path?: string
  /** The user has let the document go. */
  isClosed?: boolean
}

/** `pages` show it. False when it keeps the name that it has. */
export async function nameNewDocument(
  documents: NewDocuments,
  document: NamedDocument,
  pages: Iterable<Page>,
  words: string,
): Promise<boolean> {
  const { shell, recovery, saves, untitled } = documents
  const { path: oldPath } = document
  if (oldPath === undefined || !untitled.has(oldPath)) return false
  return saves.take(oldPath, async () => {
    // A save that was under way, or the user, may have named it.
    const newPath = document.path === oldPath && !document.isClosed ? await rename(oldPath, words) : undefined
    if (newPath === undefined) return false
    untitled.delete(oldPath)
    document.path = newPath
    await recovery.move(oldPath, newPath)
    for (const page of pages) {
      page.push(DOCUMENT.events.renamed, { oldPath, newPath })
      shell.documents.renamed(page, oldPath, newPath)
    }
    return true
  })
}

async function rename(path: string, words: string): Promise<string | undefined> {
  return nameUntitled(path, words).catch(error => {
    console.warn('[hosts] a new document could not be named:', error)
    return undefined
  })
}
