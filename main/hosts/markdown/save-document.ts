// Puts the page's text on disk, and keeps its pictures in step with it.

import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { createFirstFree } from '../../files'
import { tm } from '../../shell'
import { askToOverwrite, diskChangedExternally, readFileStatus, writeFailureText, writtenState } from '../shared'
import {
  pendingOwnedAssetsForDocument,
  prepareAssetsForSaveAs,
  reconcileOwnedAssets,
  resolvePendingOwnedAssets,
  rollbackPreparedSaveAsAssets,
} from './assets'
import type { MarkdownSaveRequest, MarkdownSaveResult } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import { safeFileName } from './safe-file-name'
import { extractMarkdownImageSources } from './sources'
import { tMarkdown } from './texts'

export async function saveMarkdown(
  context: MarkdownContext,
  view: MarkdownView,
  request: MarkdownSaveRequest,
): Promise<MarkdownSaveResult> {
  const { text, imageSources = [], mode, suggestedName } = request
  try {
    // What is inserted from now on belongs to the next save.
    const pendingNames = view.path === undefined ? [] : await pendingOwnedAssetsForDocument(view.path)
    const target = await resolveSaveTarget(context, view, mode === 'saveAs', suggestedName)
    if (!target) return { ok: true, canceled: true }
    const sources = [...new Set([...imageSources, ...extractMarkdownImageSources(text)])]
    try {
      return await writeTo(context, view, { path: target.path, text, sources, pendingNames, isSaveAs: mode === 'saveAs' })
    } catch (error) {
      if (target.isReserved) await removeIfEmpty(target.path)
      throw error
    }
  } catch (error) {
    if (error instanceof FileRenamed) return saveMarkdown(context, view, request)
    console.error('[markdown] a document could not be saved:', error)
    return { ok: false, error: writeFailureText(error) }
  }
}

/** While the text was on its way: a second file of the old name must not appear. */
class FileRenamed extends Error {}

interface SaveTarget {
  path: string
  /** An empty file was created there for this document alone. */
  isReserved?: true
}

/** Nothing when the user cancelled. */
async function resolveSaveTarget(
  context: MarkdownContext,
  view: MarkdownView,
  isSaveAs: boolean,
  suggestedName = '',
): Promise<SaveTarget | undefined> {
  const { shell } = context
  if (!isSaveAs) {
    if (view.path !== undefined) return (await mayReplace(context, view)) ? { path: view.path } : undefined
    const name = safeFileName(suggestedName)
    if (name) return { path: await reservePath(await shell.defaultSaveDir(), name), isReserved: true }
  }
  const path = await shell.saveDialog({
    title: tMarkdown('dlgSaveTitle'),
    startPath: view.path ?? `${tMarkdown('untitledFile')}.md`,
    filters: [{ name: tm('filterMarkdown'), extensions: ['md', 'markdown'] }],
  })
  return path ? { path } : undefined
}

async function mayReplace({ shell }: MarkdownContext, { page, path, diskState }: MarkdownView): Promise<boolean> {
  // A file that the page has never read holds the work of others.
  const isKnown = diskState !== undefined || !existsSync(path!)
  if (isKnown && !(await diskChangedExternally(path!, diskState))) return true
  return askToOverwrite(shell.runtime.dialogs, page)
}

/** Two documents of one name never meet: the place is taken by an empty file. */
async function reservePath(folder: string, name: string): Promise<string> {
  const path = await createFirstFree(async number => {
    const candidate = join(folder, `${name}${number === 0 ? '' : `-${number}`}.md`)
    await writeFile(candidate, '', { flag: 'wx' })
    return candidate
  })
  if (path === undefined) throw new Error('markdown: no save target')
  return path
}

async function removeIfEmpty(path: string): Promise<void> {
  if ((await readFileStatus(path))?.size === 0) await rm(path, { force: true }).catch(() => undefined)
}

interface SavedDocument {
  path: string
  text: string
  sources: readonly string[]
  pendingNames: readonly string[]
  isSaveAs: boolean
}

async function writeTo(context: MarkdownContext, view: MarkdownView, saved: SavedDocument): Promise<MarkdownSaveResult> {
  const { path, sources, pendingNames } = saved
  const oldPath = view.path
  const isMoving = oldPath !== undefined && dirname(resolve(oldPath)) !== dirname(resolve(path))
  const plan = isMoving ? await prepareAssetsForSaveAs(oldPath, path, saved.text, sources) : undefined
  const text = plan?.text ?? saved.text
  const checkName = (): void => {
    if (path === oldPath && view.path !== path) throw new FileRenamed()
  }
  try {
    await context.unsaved.writeFile(path, text, checkName)
  } catch (error) {
    if (plan) await rollbackPreparedSaveAsAssets(plan).catch(() => undefined)
    throw error
  }
  if (path !== oldPath) view.path = path
  for (const name of new Set([path, view.keptAs])) await context.unsaved.forget(name)
  // The file may have got another name as soon as it was written.
  const savedPath = view.path ?? path
  view.keptAs = savedPath
  view.diskState = await writtenState(savedPath, Buffer.from(text))

  const isSameFile = oldPath !== undefined && resolve(oldPath) === resolve(path)
  await settleImages(context, { path: savedPath, text, sources: plan?.imageSources ?? sources, pendingNames: namesToSettle() })
  if (saved.isSaveAs && oldPath !== undefined && !isSameFile) {
    const { errors } = await resolvePendingOwnedAssets(oldPath, context.discarded, pendingNames)
    if (errors.length > 0) console.warn('[markdown] source asset reconciliation incomplete:', errors)
  }
  context.shell.documentOpened(view.page, path)
  return { ok: true, path: view.path ?? path, ...(plan && plan.rewrites.length > 0 && { imageRewrites: plan.rewrites }) }

  function namesToSettle(): readonly string[] {
    if (plan) return plan.created.map(({ name }) => name)
    return isSameFile ? pendingNames : []
  }
}

/** The document is saved, so what fails here is only told to the log. */
async function settleImages(
  { discarded }: MarkdownContext,
  { path, text, sources, pendingNames }: Omit<SavedDocument, 'isSaveAs'>,
): Promise<void> {
  await discarded.restore(path, sources).catch(error => console.warn('[markdown] a picture could not be brought back:', error))
  const { errors } = await reconcileOwnedAssets(path, { text, imageSources: sources, pendingNames }, discarded)
  if (errors.length > 0) console.warn('[markdown] asset reconciliation incomplete:', errors)
}
