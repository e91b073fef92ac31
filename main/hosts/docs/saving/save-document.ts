// Puts what the page has written on disk. The host trusts nothing that it tested before it had to wait: meanwhile the tab may have
// been closed, or the file renamed.

import { rm } from 'node:fs/promises'
import { uniquePathIn, writeFileAtomic } from '../../../files'
import { tm } from '../../../shell'
import { askToOverwrite, diskChangedExternally, readFileStatus, writeFailureText, writtenState } from '../../shared'
import type { SaveAsReply, SaveReply } from '../channels'
import type { DocsContext } from '../context'
import { canDocWrite, isClosed, type DocsView, type WritableFile } from '../docs-view'
import { encryptDocx, type DocPasswordSnapshot } from '../passwords'
import { isSoundDocx } from '../sound-docx'

const REFUSED = { ok: false, error: 'save target is not an opened document' } as const
const NO_DOCUMENT = { ok: false, error: 'the page sent no document' } as const

/** In place. */
export async function saveDocument(
  context: DocsContext,
  view: DocsView,
  path: string,
  bytes: Uint8Array,
  isAutosave: boolean,
): Promise<SaveReply> {
  if (!canDocWrite(view, path)) return REFUSED
  if (!isSoundDocx(bytes)) return NO_DOCUMENT
  const askedAt = context.recovery.now()
  const save = async (): Promise<SaveReply> => {
    const file = view.docWritablePaths.get(path)
    if (!file) return REFUSED
    if (await diskChangedExternally(path, file.diskState)) {
      if (isAutosave || !(await askToOverwrite(context.shell.runtime.dialogs, view.page))) return { ok: false, reason: 'external-modified' }
    }
    const snapshot = view.passwords.snapshotDocPassword(path)
    const data = await withPassword(bytes, snapshot)
    const mayReplace = (): boolean => canDocWrite(view, path)
    if (!mayReplace()) return REFUSED
    await writeDocument(context, view, { path, data, askedAt, mayReplace })
    if (isClosed(view)) return REFUSED
    const passwordIntentPending = await settle(context, view, { path, file, data, snapshot, askedAt })
    return { ok: true, passwordIntentPending }
  }
  return context.saves.take(path, save).catch(failedSave)
}

export async function saveDocumentAs(
  context: DocsContext,
  view: DocsView,
  suggestedName: string,
  bytes: Uint8Array,
  sourcePath: string | null,
): Promise<SaveAsReply> {
  if (isClosed(view)) return { ok: false }
  if (!isSoundDocx(bytes)) return NO_DOCUMENT
  const askedAt = context.recovery.now()
  const path = await context.shell.saveDialog({
    title: tm('saveAs'),
    startPath: suggestedName,
    filters: [{ name: tm('filterWord'), extensions: ['docx'] }],
  })
  if (!path) return { ok: false }
  return writeAs(context, view, { path, bytes, sourcePath: sourcePath || null, askedAt })
}

/** The first save of a document without a file. */
export async function saveDocumentAsNew(
  context: DocsContext,
  view: DocsView,
  suggestedName: string,
  bytes: Uint8Array,
): Promise<SaveAsReply> {
  if (isClosed(view)) return { ok: false }
  if (!isSoundDocx(bytes)) return NO_DOCUMENT
  const askedAt = context.recovery.now()
  try {
    const path = uniquePathIn(await context.shell.defaultSaveDir(), suggestedName)
    const reply = await writeAs(context, view, { path, bytes, sourcePath: null, askedAt })
    if (reply.ok) return reply
    // The name was taken for this document alone.
    const isUnused = (await readFileStatus(path))?.size === 0
    if (isUnused || isClosed(view)) await rm(path, { force: true }).catch(() => undefined)
    return reply
  } catch (error) {
    return failedSave(error)
  }
}

interface NewFile {
  path: string
  bytes: Uint8Array
  /** What the document was called before; nothing for one without a file. */
  sourcePath: string | null
  askedAt: number
}

async function writeAs(context: DocsContext, view: DocsView, { path, bytes, sourcePath, askedAt }: NewFile): Promise<SaveAsReply> {
  const save = async (): Promise<SaveAsReply> => {
    if (isClosed(view)) return { ok: false }
    const snapshot = view.passwords.snapshotDocPassword(sourcePath)
    const data = await withPassword(bytes, snapshot)
    await writeDocument(context, view, { path, data, askedAt })
    if (isClosed(view)) return { ok: false }
    const file: WritableFile = {}
    view.docWritablePaths.set(path, file)
    // From here on it follows a rename.
    view.path = path
    const passwordIntentPending = await settle(context, view, { path, file, data, snapshot, askedAt })
    await context.recovery.move(view.draftName, view.path)
    return { ok: true, path: view.path, passwordIntentPending }
  }
  return context.saves.take(path, save).catch(failedSave)
}

interface Writing {
  path: string
  data: Uint8Array
  askedAt: number
  /** Asked last: a file that has been renamed must not come back under its old name. */
  mayReplace?: () => boolean
}

function writeDocument({ recovery }: DocsContext, { page }: DocsView, { path, data, askedAt, mayReplace }: Writing): Promise<void> {
  return writeFileAtomic(path, data, {
    async beforeReplace(mtimeMs) {
      await recovery.dateLikeFile(path, mtimeMs, { by: page.id, askedAt })
      if (mayReplace?.() === false) throw new Error(REFUSED.error)
    },
    keepSafe: () => recovery.write(path, async () => data, page.id, askedAt),
  })
}

interface SavedFile {
  path: string
  file: WritableFile
  data: Uint8Array
  snapshot: DocPasswordSnapshot
  askedAt: number
}

/** The file is written; all that is known of it follows. True when another password waits for the next save. */
async function settle({ recovery, shell }: DocsContext, view: DocsView, saved: SavedFile): Promise<boolean> {
  const { path, file, data, snapshot, askedAt } = saved
  const isPasswordPending = view.passwords.commitDocPasswordSave(snapshot, path)
  file.diskState = await writtenState(path, data)
  for (const name of [path, view.draftName]) await recovery.clearRecoveryCopy(name, { by: view.page.id, askedAt })
  if (canDocWrite(view, path)) shell.documentOpened(view.page, path)
  return isPasswordPending
}

async function withPassword(bytes: Uint8Array, { password }: DocPasswordSnapshot): Promise<Uint8Array> {
  return password === null ? bytes : encryptDocx(bytes, password)
}

function failedSave(error: unknown): { ok: false; error: string } {
  console.error('[docs] a document could not be saved:', error)
  return { ok: false, error: writeFailureText(error) }
}
