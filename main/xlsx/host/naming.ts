import { nameUntitled } from '../../files'
import { DOCUMENT } from '../../hosts/shared/channels'
import type { SheetsContext, SheetsView } from './context'

/** A blank workbook takes its name from its first words. False when it keeps the one that it has. */
export async function nameWorkbook({ shell, recovery, saves, untitled }: SheetsContext, view: SheetsView, words: string): Promise<boolean> {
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
    console.warn('[sheets] a new workbook could not be named:', error)
    return undefined
  })
}
