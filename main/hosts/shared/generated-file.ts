// Files that the program makes for the user.

import { writeNewFile } from '../../files'
import type { EditorShell, TabPlace } from '../../shell'

/** Under a name that nobody has yet, where documents without a place of their own go. Answers the path. */
export async function writeGeneratedFile(
  shell: EditorShell,
  name: string,
  content: Uint8Array | string,
  place?: TabPlace,
): Promise<string> {
  const path = await writeNewFile(await shell.defaultSaveDir(), name, content)
  await openGeneratedFile(shell, path, place)
  return path
}

/** In a tab; where that fails, in the system's file manager. Never fails itself: the file is there. */
export async function openGeneratedFile(shell: EditorShell, path: string, place?: TabPlace): Promise<void> {
  try {
    if (await shell.openGenerated(path, place)) return
  } catch (error) {
    console.error('[hosts] a generated file could not be opened:', error)
  }
  await revealGeneratedFile(shell, path)
}

/** In the system's file manager. Never fails, since the file is there. */
export async function revealGeneratedFile({ runtime }: EditorShell, path: string): Promise<void> {
  await runtime.desktop.reveal(path).catch(error => console.error('[hosts] a generated file could not be shown:', error))
}
