// Files that are opened at once, by a drop or from the command line.

import { MAX_DROPPED_FILES } from '../channels'
import type { Shell } from '../shell'
import { tm } from '../texts'

/** One message tells of those that stay closed. Answers whether any is open. */
export async function openFiles(shell: Shell, paths: readonly string[], unsupportedExts: readonly string[] = []): Promise<boolean> {
  const opened = paths.slice(0, MAX_DROPPED_FILES)
  let isAnyOpen = false
  for (const path of opened) isAnyOpen = (await shell.documents.open(path)) || isAnyOpen
  if (isAnyOpen) await shell.revealShellWindow()
  const [message, detail] = [
    ...(opened.length < paths.length ? [tm('errTooManyFiles', { count: opened.length, total: paths.length })] : []),
    ...(unsupportedExts.length > 0 ? [tm('errUnsupportedExt', { ext: unsupportedExts.join(', ') })] : []),
  ]
  if (message) shell.messages.showAppWarning(message, detail)
  return isAnyOpen
}
