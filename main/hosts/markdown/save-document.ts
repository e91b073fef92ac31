// Puts the page's text on disk, and keeps its pictures in step with it.

import { basename, dirname, resolve } from 'node:path'
import { nameFromTitle } from '../../files'
import { tm, writeFailureText } from '../../shell'
import { askToOverwrite, readBackText, type FileSave } from '../shared'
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
import { writeUnsavedText } from './unsaved-texts'

export async function saveMarkdown(
  context: MarkdownContext,
  view: MarkdownView,
  request: MarkdownSaveRequest,
): Promise<MarkdownSaveResult> {
  const { text, mode, suggestedName = '' } = request
  const { shell } = context
  const { file } = view
  try {
    const { path } = file
    // What is inserted from now on belongs to the next save.
    const pendingNames = path === undefined ? [] : await pendingOwnedAssetsForDocument(path)
    const saved: SavedDocument = { text, pendingNames, isSaveAs: mode === 'saveAs' }
    if (mode === 'save' && path !== undefined) return await write(context, view, saved, save => file.save(save))
    const name = nameFromTitle(suggestedName)
    if (mode === 'save' && name) {
      const place = { folder: await shell.defaultSaveDir(), name: `${name}.md`, secondNumber: 1 }
      return await write(context, view, saved, save => file.saveNew(place, save))
    }
    const startPath = basename(path ?? `${tMarkdown('untitledFile')}.md`)
    const filters = [{ name: tm('filterMarkdown'), extensions: ['md', 'markdown'] }]
    const target = await shell.fileDialogs.saveDocument({ title: tMarkdown('dlgSaveTitle'), startPath, filters }, view.page)
    if (!target) return { ok: true, canceled: true }
    const chosenPath = target === file.path ? undefined : target
    return await write(context, view, { ...saved, chosenPath }, save => file.save({ ...save, chosenPath }))
  } catch (error) {
    console.error('[markdown] a document could not be saved:', error)
    return { ok: false, error: writeFailureText(error) }
  }
}

interface SavedDocument {
  chosenPath?: string | undefined
  text: string
  pendingNames: readonly string[]
  isSaveAs: boolean
}

async function write(
  context: MarkdownContext,
  view: MarkdownView,
  saved: SavedDocument,
  save: (save: FileSave) => Promise<boolean>,
): Promise<MarkdownSaveResult> {
  const { chosenPath, pendingNames } = saved
  const { path: oldPath } = view
  const isMoving = oldPath !== undefined && chosenPath !== undefined && dirname(resolve(oldPath)) !== dirname(resolve(chosenPath))
  const plan = isMoving ? await prepareAssetsForSaveAs(oldPath, chosenPath, saved.text) : undefined
  const text = plan?.text ?? saved.text
  try {
    const isSaved = await save({
      makeBytes: async () => writeText(text, view.letters),
      readBack: bytes => readBackText(bytes, text, written => readText(written).text),
      whenChanged: () => askToOverwrite(context.shell.runtime.dialogs, view.page),
      copyOf: () => writeUnsavedText(text),
    })
    if (!isSaved) return { ok: true, canceled: true }
  } catch (error) {
    if (plan) await rollbackPreparedSaveAsAssets(plan).catch(() => undefined)
    throw error
  }
  // The file may have got another name as soon as it was written.
  const savedPath = view.path!

  if (plan) context.discarded.leaveBehind(oldPath!, savedPath, plan.unused)
  const isSameFile = oldPath !== undefined && (chosenPath === undefined || resolve(oldPath) === resolve(chosenPath))
  await settleImages(context, { path: savedPath, text, pendingNames: namesToSettle() })
  if (saved.isSaveAs && oldPath !== undefined && !isSameFile) {
    const settled = pendingNames.filter(name => !plan?.left.includes(name))
    const { errors } = await resolvePendingOwnedAssets(oldPath, context, settled)
    if (errors.length > 0) console.warn('[markdown] source asset reconciliation incomplete:', errors)
  }
  return { ok: true, path: view.path!, ...(plan && plan.rewrites.length > 0 && { imageRewrites: plan.rewrites }) }

  function namesToSettle(): readonly string[] {
    if (plan) return plan.created.map(({ name }) => name)
    return isSameFile ? pendingNames : []
  }
}

/** The document is saved, so what fails here is only told to the log. */
async function settleImages(
  context: MarkdownContext,
  { path, text, pendingNames }: { path: string; text: string; pendingNames: readonly string[] },
): Promise<void> {
  await context.discarded.restore(path, text).catch(error => console.warn('[markdown] a picture could not be brought back:', error))
  const { errors } = await reconcileOwnedAssets(path, { text, pendingNames }, context)
  if (errors.length > 0) console.warn('[markdown] asset reconciliation incomplete:', errors)
}
