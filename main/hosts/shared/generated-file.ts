// Files that the program makes for the user.

import { extname, join } from 'node:path'
import { errorCode } from '../../../common'
import type { Page } from '../../../runtime/types'
import { writeFileAtomic, writeNewFile } from '../../files'
import type { EditorShell, TabPlace } from '../../shell'
import { tellMade } from './long-task'

/** Under a name that nobody has yet, where documents without a place of their own go. Answers the path. */
export async function writeGeneratedFile(
  shell: EditorShell,
  name: string,
  content: Uint8Array | string,
  place?: TabPlace,
): Promise<string> {
  const path = await writeNew(shell, await shell.defaultSaveDir(), name, content)
  await openGeneratedFile(shell, path, place)
  return path
}

async function writeNew({ documents }: EditorShell, folder: string, name: string, content: Uint8Array | string): Promise<string> {
  const path = await writeNewFile(folder, name, content)
  documents.fileCreated(path)
  return path
}

const REFUSED = new Set<unknown>(['EACCES', 'EPERM', 'EROFS'])

/**
 * Likewise beside the document that the page shows. Where that folder takes no files the user chooses another; nothing when he does
 * not.
 */
export async function writeBeside(shell: EditorShell, page: Page, name: string, content: Uint8Array): Promise<string | undefined> {
  const path = await writeNew(shell, await shell.fileDialogs.folderFor(page), name, content).catch(async (error: unknown) => {
    if (!REFUSED.has(errorCode(error))) throw error
    const extension = extname(name).slice(1)
    const filters = [{ name: extension.toUpperCase(), extensions: [extension] }]
    const chosen = await shell.fileDialogs.saveMade({ startPath: join(await shell.defaultSaveDir(), name), filters }, page)
    if (chosen !== undefined) await writeFileAtomic(chosen, content)
    return chosen
  })
  if (path === undefined) return undefined
  tellMade(page, [path])
  await openMade(shell, page, path)
  return path
}

/** What the user has asked for on this page. */
export function openMade(shell: EditorShell, page: Page, path: string): Promise<void> {
  return openGeneratedFile(shell, path, shell.placeAfter(page))
}

/** In a tab; where that fails, in the system's file manager. Never fails itself: the file is there. */
async function openGeneratedFile(shell: EditorShell, path: string, place?: TabPlace): Promise<void> {
  try {
    if (await shell.documents.open(path, place)) return
  } catch (error) {
    console.error('[hosts] a generated file could not be opened:', error)
  }
  await revealGeneratedFile(shell, path)
}

/** In the system's file manager. Never fails, since the file is there. */
export async function revealGeneratedFile({ runtime }: EditorShell, path: string): Promise<void> {
  await runtime.desktop.reveal(path, false).catch(error => console.error('[hosts] a generated file could not be shown:', error))
}
