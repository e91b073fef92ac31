// Puts the page's text on disk, and keeps its pictures in step with it.

import { basename, dirname, resolve } from 'node:path'
import { nameFromTitle, withNewFile } from '../../files'
import { tm, writeFailureText } from '../../shell'
import { NO_FILE, askToOverwrite, readBackText, replaceFile, type KnownFile } from '../shared'
import {
  pendingOwnedAssetsForDocument,
  prepareAssetsForSaveAs,
  reconcileOwnedAssets,
  resolvePendingOwnedAssets,
  rollbackPreparedSaveAsAssets,
} from './assets'
import type { MarkdownSaveRequest, MarkdownSaveResult } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import { readText, writeText } from './letters'
import { tMarkdown } from './texts'

export async function saveMarkdown(
  context: MarkdownContext,
  view: MarkdownView,
  request: MarkdownSaveRequest,
): Promise<MarkdownSaveResult> {
  const { text, mode, suggestedName = '' } = request
  const { shell } = context
  try {
    // What is inserted from now on belongs to the next save.
    const pendingNames = view.path === undefined ? [] : await pendingOwnedAssetsForDocument(view.path)
    const writeAt = (path: string) => writeTo(context, view, { path, text, pendingNames, isSaveAs: mode === 'saveAs' })
    if (mode === 'save') {
      if (view.path !== undefined) return await writeAt(view.path)
      const name = nameFromTitle(suggestedName)
      const writeNew = async (): Promise<MarkdownSaveResult> =>
        view.path === undefined ? withNewFile(await shell.defaultSaveDir(), `${name}.md`, writeAt, 1) : writeAt(view.path)
      if (name) return await context.firstSaves.take(`page ${view.page.id}`, writeNew)
    }
    const startPath = basename(view.path ?? `${tMarkdown('untitledFile')}.md`)
    const filters = [{ name: tm('filterMarkdown'), extensions: ['md', 'markdown'] }]
    const path = await shell.fileDialogs.saveDocument({ title: tMarkdown('dlgSaveTitle'), startPath, filters }, view.page)
    return path ? await writeAt(path) : { ok: true, canceled: true }
  } catch (error) {
    if (error instanceof FileRenamed) return saveMarkdown(context, view, request)
    console.error('[markdown] a document could not be saved:', error)
    return { ok: false, error: writeFailureText(error) }
  }
}

/** While the text was on its way: a second file of the old name must not appear. */
class FileRenamed extends Error {}

interface SavedDocument {
  path: string
  text: string
  pendingNames: readonly string[]
  isSaveAs: boolean
}

async function writeTo(context: MarkdownContext, view: MarkdownView, saved: SavedDocument): Promise<MarkdownSaveResult> {
  const { path, pendingNames } = saved
  const oldPath = view.path
  const isMoving = oldPath !== undefined && dirname(resolve(oldPath)) !== dirname(resolve(path))
  const plan = isMoving ? await prepareAssetsForSaveAs(oldPath, path, saved.text) : undefined
  const text = plan?.text ?? saved.text
  // In place, a file that the page has never read holds the work of others. Elsewhere the user has chosen what goes.
  const file: KnownFile = path === oldPath ? { diskState: view.diskState ?? NO_FILE } : {}
  try {
    const isReplaced = await replaceFile(path, file, {
      makeBytes: async () => writeText(text, view.letters),
      readBack: bytes => readBackText(bytes, text, written => readText(written).text),
      whenChanged: () => askToOverwrite(context.shell.runtime.dialogs, view.page),
      async beforeReplace() {
        if (path === oldPath && view.path !== path) throw new FileRenamed()
        // Should the program end before the copy is gone, the next start finds that it is not needed.
        if (oldPath === undefined) await context.unsaved.keep(view.keptAs, { text, savedAs: path }).catch(() => undefined)
      },
      keepSafe: () => context.unsaved.keep(path, { text }),
    })
    if (!isReplaced) return { ok: true, canceled: true }
  } catch (error) {
    if (plan) await rollbackPreparedSaveAsAssets(plan).catch(() => undefined)
    throw error
  }
  if (path !== oldPath) view.path = path
  for (const name of new Set([path, view.keptAs])) await context.unsaved.forget(name)
  // The file may have got another name as soon as it was written.
  const savedPath = view.path ?? path
  view.keptAs = savedPath
  view.diskState = file.diskState

  if (plan) context.discarded.leaveBehind(oldPath!, savedPath, plan.unused)
  const isSameFile = oldPath !== undefined && resolve(oldPath) === resolve(path)
  await settleImages(context, { path: savedPath, text, pendingNames: namesToSettle() })
  if (saved.isSaveAs && oldPath !== undefined && !isSameFile) {
    const settled = pendingNames.filter(name => !plan?.left.includes(name))
    const { errors } = await resolvePendingOwnedAssets(oldPath, context, settled)
    if (errors.length > 0) console.warn('[markdown] source asset reconciliation incomplete:', errors)
  }
  context.shell.documents.saved(view.page, path)
  return { ok: true, path: view.path ?? path, ...(plan && plan.rewrites.length > 0 && { imageRewrites: plan.rewrites }) }

  function namesToSettle(): readonly string[] {
    if (plan) return plan.created.map(({ name }) => name)
    return isSameFile ? pendingNames : []
  }
}

/** The document is saved, so what fails here is only told to the log. */
async function settleImages(context: MarkdownContext, { path, text, pendingNames }: Omit<SavedDocument, 'isSaveAs'>): Promise<void> {
  await context.discarded.restore(path, text).catch(error => console.warn('[markdown] a picture could not be brought back:', error))
  const { errors } = await reconcileOwnedAssets(path, { text, pendingNames }, context)
  if (errors.length > 0) console.warn('[markdown] asset reconciliation incomplete:', errors)
}
