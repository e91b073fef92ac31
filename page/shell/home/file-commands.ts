// Everything that the user does to files from the home screen. What changes files ends with a refresh, which shows the outcome.

import { ToldError } from '../../../common'
import { failureText } from '../../strings'
import type { CloudUploadResult } from '../../../main/service/records/cloud-documents'
import type { RecentEntry } from '../../../main/shell/channels'
import type { Texts } from '../../strings'
import type { ShellKey } from '../strings'
import { showMessage } from '../../ui'
import { MAX_UPLOAD_MB, UPLOAD_ERROR_KEYS } from '../cloud'
import { showToast } from '../patterns'
import { outcomeOf } from '../requests'
import { baseName, withoutExtension } from './file-texts'

export interface FileCommands {
  open: (path: string) => void
  reveal: (path: string) => void
  copyPath: (path: string) => void
  toggleStar: (path: string) => void
  /** Two versions of a Word document, or one: then the user is asked for the other. */
  compare: (paths: readonly string[]) => void
  /** As a new document of the user's account; a copy of a document as its next version. */
  sendToService: (entry: RecentEntry) => void
  duplicate: (path: string) => void
  /** The extension stays, whether it was typed or not. False when the name was refused. */
  rename: (entry: RecentEntry, typed: string) => Promise<boolean>
  removeFromList: (paths: readonly string[]) => void
  moveToTrash: (paths: readonly string[]) => void
  /** One after the other; the first failure ends it. */
  move: (paths: readonly string[], projectId: string) => void
}

export function fileCommands(refresh: () => void, t: Texts<ShellKey>): FileCommands {
  const run = async (work: Promise<unknown>): Promise<boolean> => {
    const isDone = await tellFailure(work)
    refresh()
    return isDone
  }
  return {
    open: path => void tellFailure(ruVadaze.openPath(path)),
    reveal: path => void tellFailure(ruVadaze.revealPath(path)),
    copyPath: path => void tellFailure(navigator.clipboard.writeText(path)),
    compare: paths => void tellFailure(ruVadaze.compareFiles([...paths])),
    toggleStar: path => void run(ruVadaze.toggleStar(path)),
    sendToService: entry => void sendToService(entry, t),
    duplicate: path => void run(ruVadaze.duplicateFile(path)),
    rename: async (entry, typed) => {
      const base = withoutExtension(typed, entry.ext)
      return base === '' || base === baseName(entry) || run(rename(entry, base, t('renameFailed')))
    },
    removeFromList: paths => void run(ruVadaze.removeRecent([...paths])),
    moveToTrash: paths => void run(ruVadaze.deleteFiles([...paths])),
    move: (paths, projectId) => void run(moveFiles(paths, projectId)),
  }
}

async function tellFailure(work: Promise<unknown>): Promise<boolean> {
  try {
    await work
    return true
  } catch (error) {
    showMessage(failureText(error))
    return false
  }
}

/** What is done sooner needs no words. */
const SOON_MS = 500

async function sendToService({ path, name }: RecentEntry, t: Texts<ShellKey>): Promise<void> {
  const send = async (): Promise<CloudUploadResult> =>
    (await outcomeOf(kestroDocs.uploadCopy(path))) ?? (await outcomeOf(kestroDocs.uploadNew(path)))
  const sending = send()
  const cancel = { label: t('cancel'), run: () => void kestroDocs.cancelUpload(path) }
  const telling = setTimeout(
    () => showToast({ tone: 'info', text: t('ktUploadingFile', { name }), action: cancel, until: sending }),
    SOON_MS,
  )
  const answer = await sending
  clearTimeout(telling)
  // The user is asked what to do, or has given it up.
  if (answer.status === 'conflict' || answer.status === 'canceled') return
  if (answer.status === 'uploaded') showToast({ tone: 'success', text: t('ktDocsSavedToCloud', { name }) })
  else
    showToast({ tone: 'error', text: t(UPLOAD_ERROR_KEYS[answer.status === 'error' ? answer.code : 'failed'], { limit: MAX_UPLOAD_MB }) })
}

async function rename({ path, ext }: RecentEntry, base: string, failure: string): Promise<void> {
  const result = await ruVadaze.renameFile(path, ext ? `${base}.${ext}` : base)
  if (!result.ok) throw new ToldError(result.error || failure)
}

async function moveFiles(paths: readonly string[], projectId: string): Promise<void> {
  for (const path of paths) await ruVadazeProject.moveFile(path, projectId)
}
