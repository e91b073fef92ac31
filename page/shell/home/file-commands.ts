// Everything that the user does to files from the home screen. What changes files ends with a refresh, which shows the outcome.

import { errorText } from '../../../common'
import type { RecentEntry } from '../../../main/shell/channels'
import type { ShellKey, Texts } from '../../strings'
import { showMessage } from '../../ui'
import { baseName } from './file-texts'

export interface FileCommands {
  open: (path: string) => void
  reveal: (path: string) => void
  copyPath: (path: string) => void
  toggleStar: (path: string) => void
  duplicate: (path: string) => void
  /** `base` is the name without its extension, which stays. */
  rename: (entry: RecentEntry, base: string) => void
  removeFromList: (paths: readonly string[]) => void
  moveToTrash: (paths: readonly string[]) => void
  /** One after the other; the first failure ends it. */
  move: (paths: readonly string[], projectId: string) => void
}

export function fileCommands(refresh: () => void, t: Texts<ShellKey>): FileCommands {
  const run = async (work: Promise<unknown>): Promise<void> => {
    await tellFailure(work)
    refresh()
  }
  return {
    open: path => void tellFailure(ruVadaze.openPath(path)),
    reveal: path => void tellFailure(ruVadaze.revealPath(path)),
    copyPath: path => void tellFailure(navigator.clipboard.writeText(path)),
    toggleStar: path => void run(ruVadaze.toggleStar(path)),
    duplicate: path => void run(ruVadaze.duplicateFile(path)),
    rename: (entry, base) => {
      if (base !== '' && base !== baseName(entry)) void run(rename(entry, base, t('renameFailed')))
    },
    removeFromList: paths => void run(ruVadaze.removeRecent([...paths])),
    moveToTrash: paths => void run(ruVadaze.deleteFiles([...paths])),
    move: (paths, projectId) => void run(moveFiles(paths, projectId)),
  }
}

async function tellFailure(work: Promise<unknown>): Promise<void> {
  try {
    await work
  } catch (error) {
    showMessage(errorText(error))
  }
}

async function rename({ path, ext }: RecentEntry, base: string, failure: string): Promise<void> {
  const result = await ruVadaze.renameFile(path, ext ? `${base}.${ext}` : base)
  if (!result.ok) throw new Error(result.error || failure)
}

async function moveFiles(paths: readonly string[], projectId: string): Promise<void> {
  for (const path of paths) await ruVadazeProject.moveFile(path, projectId)
}
