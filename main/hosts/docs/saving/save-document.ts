// Puts what the page has written on disk. The host trusts nothing that it tested before it had to wait: meanwhile the tab may have
// been closed, or the file renamed.

import { access, constants, rm } from 'node:fs/promises'
import { dirname, sep } from 'node:path'
import { UnsoundFileError } from '../../../../common'
import { withNewFile } from '../../../files'
import { decryptOfficeFile, encryptOfficeFile, isEncryptedOfficeFile } from '../../../files/office-encryption'
import { tm, writeFailureText } from '../../../shell'
import { askToOverwrite, readBackOfficeFile, replaceFile, tFiles, type KnownFile } from '../../shared'
import type { SaveAsReply, SaveReply } from '../channels'
import type { DocsContext } from '../context'
import type { DocPasswordSnapshot } from '../doc-passwords'
import { canDocWrite, isClosed, type DocsView } from '../docs-view'
import { isSoundDocx } from '../sound-docx'

const NOT_OPENED = 'save target is not an opened document'
const NO_DOCUMENT = 'the page sent no document'

/** As the page made it. */
interface WrittenDocument {
  bytes: Uint8Array
  /** Words on the page that the bytes lack. */
  missing?: string
}

/** In place. */
export async function saveDocument(
  context: DocsContext,
  view: DocsView,
  path: string,
  content: WrittenDocument,
  isAutosave: boolean,
): Promise<SaveReply> {
  if (!canDocWrite(view, path)) return failedSave(new Error(NOT_OPENED))
  if (!isSoundDocx(content.bytes)) return failedSave(new Error(NO_DOCUMENT))
  const askedAt = context.recovery.now()
  const save = async (): Promise<SaveReply> => {
    const file = view.files.find(path)
    if (!file) return failedSave(new Error(NOT_OPENED))
    const snapshot = await writeDocument(context, view, {
      path,
      file,
      ...content,
      sourcePath: path,
      askedAt,
      // A file that has been renamed must not come back under its old name.
      mayReplace: () => canDocWrite(view, path),
      whenChanged: async () => !isAutosave && (await askToOverwrite(context.shell.runtime.dialogs, view.page)),
    })
    if (!snapshot) return { ok: false, reason: 'external-modified' }
    return { ok: true, passwordIntentPending: await settle(context, view, { path, snapshot, askedAt }) }
  }
  return context.saves.take(path, save).catch(failedSave)
}

export async function saveDocumentAs(
  context: DocsContext,
  view: DocsView,
  suggestedName: string,
  content: WrittenDocument,
  sourcePath: string | null,
): Promise<SaveAsReply> {
  if (isClosed(view)) return { ok: false }
  if (!isSoundDocx(content.bytes)) return failedSave(new Error(NO_DOCUMENT))
  const askedAt = context.recovery.now()
  const filters = [{ name: tm('filterWord'), extensions: ['docx'] }]
  const path = await context.shell.fileDialogs.saveDocument({ title: tFiles('dlgSaveAs'), startPath: suggestedName, filters }, view.page)
  if (!path) return { ok: false }
  return writeAs(context, view, { path, ...content, sourcePath, askedAt }).catch(failedSave)
}

/** The first save of a document without a file. */
export async function saveDocumentAsNew(
  context: DocsContext,
  view: DocsView,
  suggestedName: string,
  content: WrittenDocument,
): Promise<SaveAsReply> {
  if (isClosed(view)) return { ok: false }
  if (!isSoundDocx(content.bytes)) return failedSave(new Error(NO_DOCUMENT))
  const askedAt = context.recovery.now()
  const save = async (): Promise<SaveAsReply> => {
    // However often a page asks, its document gets one file.
    const { path: known } = view
    if (known !== undefined) {
      const reply = await saveDocument(context, view, known, content, false)
      return reply.ok ? { ...reply, path: known } : reply
    }
    const folder = (await folderOfVersions(context, view)) ?? (await context.shell.defaultSaveDir())
    // Under another ending the system might run what a page has made.
    const name = /\.docx$/i.test(suggestedName) ? suggestedName : `${suggestedName}.docx`
    return await withNewFile(folder, name, async path => {
      const reply = await writeAs(context, view, { path, ...content, sourcePath: null, askedAt })
      // The user has given the document up while it was written.
      if (isClosed(view)) await rm(path, { force: true })
      return reply
    })
  }
  return context.saves.take(view.draftName, save).catch(failedSave)
}

/** What has changed between two versions is looked for beside them. Nothing where the program keeps them itself, or nobody can write. */
async function folderOfVersions({ shell }: DocsContext, { versions }: DocsView): Promise<string | undefined> {
  const path = versions?.now.path ?? versions?.old.path
  if (path === undefined || path.startsWith(shell.runtime.program.folders.userData + sep)) return undefined
  const folder = dirname(path)
  return access(folder, constants.W_OK).then(
    () => folder,
    () => undefined,
  )
}

interface NewFile extends WrittenDocument {
  path: string
  /** What the document was called before; nothing for one without a file. */
  sourcePath: string | null
  askedAt: number
}

function writeAs(context: DocsContext, view: DocsView, newFile: NewFile): Promise<SaveAsReply> {
  const { path, askedAt } = newFile
  return context.saves.take(path, async () => {
    const file: KnownFile = {}
    const mayReplace = (): boolean => !isClosed(view)
    const snapshot = await writeDocument(context, view, { ...newFile, file, mayReplace, whenChanged: async () => true })
    view.files.grant(path, file)
    const oldPath = view.path
    // From here on it follows a rename.
    view.path = path
    const passwordIntentPending = await settle(context, view, { path, oldPath, snapshot: snapshot!, askedAt })
    await context.recovery.move(view.draftName, view.path)
    return { ok: true, path: view.path, passwordIntentPending }
  })
}

interface Writing extends NewFile {
  file: KnownFile
  /** Asked last. */
  mayReplace: () => boolean
  whenChanged: () => Promise<boolean>
}

/** Answers the password that was applied; nothing when another program's change stays. */
async function writeDocument(
  { recovery }: DocsContext,
  { page, passwords, draftName, opened }: DocsView,
  { path, file, bytes, missing, sourcePath, askedAt, mayReplace, whenChanged }: Writing,
): Promise<DocPasswordSnapshot | undefined> {
  let snapshot: DocPasswordSnapshot | undefined
  let data = bytes
  const isReplaced = await replaceFile(path, file, {
    whenChanged,
    async makeBytes() {
      snapshot = passwords.snapshotDocPassword(sourcePath)
      data = snapshot.password === null ? bytes : await encryptOfficeFile(bytes, snapshot.password)
      return data
    },
    // As the page made it: with a password it is another kind of file.
    async readBack() {
      await readBackOfficeFile(bytes, { source: sourcePath ?? undefined, opened: () => opened })
      if (missing !== undefined) throw new UnsoundFileError('incomplete', `the file lacks "${missing}"`)
    },
    async beforeReplace(mtimeMs) {
      const save = { by: page.id, askedAt }
      await recovery.dateLikeFile(path, mtimeMs, save)
      if (sourcePath === null) await recovery.dateLikeFirstFile(draftName, path, mtimeMs, save)
      if (!mayReplace()) throw new Error(NOT_OPENED)
    },
    keepSafe: () => recovery.keepSafe(path, async () => data, page.id, askedAt),
  })
  return isReplaced ? snapshot : undefined
}

interface SavedFile {
  path: string
  /** Of the file that the document has left as it was: what was kept for that one is in the new one. */
  oldPath?: string
  snapshot: DocPasswordSnapshot
  askedAt: number
}

/** The file is written; all that is known of it follows. True when another password waits for the next save. */
async function settle(
  { recovery, originals, saves, shell }: DocsContext,
  view: DocsView,
  { path, oldPath = path, snapshot, askedAt }: SavedFile,
): Promise<boolean> {
  const oldPassword = view.passwords.docPasswordFor(path) ?? null
  const isPasswordPending = view.passwords.commitDocPasswordSave(snapshot, path)
  for (const name of new Set([oldPath, path, view.draftName])) await recovery.clearRecoveryCopy(name, { by: view.page.id, askedAt })
  if (snapshot.password !== oldPassword) {
    shell.documents.protectedBy(path, snapshot.password)
    await recovery.rewrite(path, copy => withOtherPassword(copy, oldPassword, snapshot.password))
  }
  // Nobody waits for it but the next save.
  if (snapshot.password !== null && oldPassword === null) void saves.take(path, () => originals.forgetReadable(path))
  if (canDocWrite(view, path)) shell.documents.saved(view.page, path)
  return isPasswordPending
}

/** Of unsaved work that is kept on: it is opened with the password of the file. */
async function withOtherPassword(copy: Uint8Array, old: string | null, password: string | null): Promise<Uint8Array> {
  const plain = isEncryptedOfficeFile(copy) ? await decryptOfficeFile(copy, old ?? '') : copy
  return password === null ? plain : encryptOfficeFile(plain, password)
}

function failedSave(error: unknown): { ok: false; error: string } {
  console.error('[docs] a document could not be saved:', error)
  return { ok: false, error: writeFailureText(error) }
}
