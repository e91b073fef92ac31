// Shows the user a file that the program has made.

import type { EditorShell } from '../../shell'

/** In a tab; where that fails, in the system's file manager. Never fails itself: the file is there. */
export async function openGeneratedFile(shell: EditorShell, path: string): Promise<void> {
  try {
    if (await shell.openGenerated(path)) return
  } catch (error) {
    console.error('[hosts] a generated file could not be opened:', error)
  }
  await shell.runtime.desktop.reveal(path).catch(error => console.error('[hosts] a generated file could not be shown:', error))
}
