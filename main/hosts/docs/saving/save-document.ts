// Puts what the page has written on disk.

import { access, constants } from 'node:fs/promises'
import { dirname, sep } from 'node:path'
import { UnsoundFileError } from '../../../../common'
import { encryptOfficeFile } from '../../../files/office-encryption'
import { tm, writeFailureText } from '../../../shell'
import { askToOverwrite, readBackOfficeFile, tFiles, type FileSave, type OpenFile } from '../../shared'
import type { SaveAsReply, SaveReply } from '../channels'
import type { DocsContext } from '../context'
import { isClosed, writableFile, type DocsView } from '../docs-view'
import { isSoundDocx } from '../sound-docx'

const NOT_OPENED = 'save target is not an opened document'
const NO_DOCUMENT = 'the page sent no document'

/** As the page made it. */
interface WrittenDocument {
  bytes: Uint8Array
  /** Words on the page that the bytes lack. */
  missing?: string | undefined
}

/** In place. */
export async function saveDocument(
  context: DocsContext,
  view: DocsView,
  path: string,
  content: WrittenDocument,
  isAutosave: boolean,
): Promise<SaveReply> {
  const file = writableFile(view, path)
  if (!file) return failedSave(new Error(NOT_OPENED))
  if (!isSoundDocx(content.bytes)) return failedSave(new Error(NO_DOCUMENT))
  const whenChanged = async (): Promise<boolean> => !isAutosave && (await askToOverwrite(context.shell.runtime.dialogs, view.page))
  const save = { ...savingOf(view, file, content), whenChanged }
  const saving = withOriginalsHidden(context, file, () => file.save(save))
  const reply = (isSaved: boolean): SaveReply =>
    isSaved ? { ok: true, passwordIntentPending: file.password.isAwaited } : { ok: false, reason: 'external-modified' }
  return saving.then(reply, failedSave)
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
  const askedAt = view.file.now()
  const filters = [{ name: tm('filterWord'), extensions: ['docx'] }]
  const chosenPath = await context.shell.fileDialogs.saveDocument(
    { title: tFiles('dlgSaveAs'), startPath: suggestedName, filters },
    view.page,
  )
  if (!chosenPath) return { ok: false }
  const file = writableFile(view, sourcePath) ?? view.file
  const save = { ...savingOf(view, file, content), chosenPath, askedAt }
  return writeAs(context, file, () => file.save(save))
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
  const { file } = view
  const save = { ...savingOf(view, file, content), askedAt: file.now() }
  return writeAs(context, file, async () => {
    const folder = (await folderOfVersions(context, view)) ?? (await context.shell.defaultSaveDir())
    // Under another ending the system might run what a page has made.
    const name = /\.docx$/i.test(suggestedName) ? suggestedName : `${suggestedName}.docx`
    return file.saveNew({ folder, name }, save)
  })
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

function savingOf({ opened }: DocsView, file: OpenFile, { bytes, missing }: WrittenDocument): FileSave {
  return {
    whenChanged: async () => true,
    makeBytes: async password => (password === null ? bytes : encryptOfficeFile(bytes, password)),
    // As the page made it: with a password it is another kind of file.
    async readBack() {
      await readBackOfficeFile(bytes, { ...(file.path !== undefined && { source: file.path }), opened: () => opened })
      if (missing !== undefined) throw new UnsoundFileError('incomplete', `the file lacks "${missing}"`)
    },
  }
}

function writeAs(context: DocsContext, file: OpenFile, save: () => Promise<boolean>): Promise<SaveAsReply> {
  const reply = (isSaved: boolean): SaveAsReply =>
    isSaved ? { ok: true, path: file.path!, passwordIntentPending: file.password.isAwaited } : { ok: false }
  return withOriginalsHidden(context, file, save).then(reply, failedSave)
}

/** With a first password, the copies of the document as it was go: they could be read without it. */
async function withOriginalsHidden({ files, originals }: DocsContext, file: OpenFile, save: () => Promise<boolean>): Promise<boolean> {
  const { path: oldPath } = file
  const hadPassword = file.password.ofFile !== null
  const isSaved = await save()
  const { path } = file
  const isNewSecret = file.password.ofFile !== null && (!hadPassword || path !== oldPath)
  // Nobody waits for it but the next save.
  if (isNewSecret) void files.saves.take(path!, () => originals.forgetReadable(path!))
  return isSaved
}

function failedSave(error: unknown): { ok: false; error: string } {
  console.error('[docs] a document could not be saved:', error)
  return { ok: false, error: writeFailureText(error) }
}
