// Applies the page's changes to the file as the page has it, and puts the result on disk in one step.

import { workerCaller } from '../../files'
import { askToOverwrite, replaceFile, writeFailureText } from '../../hosts/shared'
import { tm } from '../../shell'
import type { AppliedRequest } from '../edit'
import type { PdfSaveRequest } from '../edit/channels'
import type { PdfSaveResult } from './channels'
import type { PdfContext, PdfView } from './context'
import type { PdfEditJobs } from './pdf-edit.worker'

/** The very bytes of the file when nothing has changed: so protected documents can be copied and printed. */
export async function applyChanges({ bytes, path }: PdfView, request: PdfSaveRequest): Promise<AppliedRequest> {
  if (!bytes || request.path !== path) throw new Error('pdf: path not granted to this view')
  const hasChanges = Object.values(request).some(value => Array.isArray(value) && value.length > 0)
  if (!hasChanges) return { bytes }
  return workerCaller<PdfEditJobs>(import.meta.url, 'pdf-edit')('apply', bytes, request)
}

export async function savePdfFile(context: PdfContext, view: PdfView, request: PdfSaveRequest): Promise<PdfSaveResult> {
  return context.saves.take(String(view.page.id), () => write(context, view, request, view.path))
}

export async function savePdfFileAs(context: PdfContext, view: PdfView, request: PdfSaveRequest): Promise<PdfSaveResult> {
  const path = await context.shell.saveDialog({
    title: tm('saveAs'),
    startPath: view.path,
    filters: [{ name: 'PDF', extensions: ['pdf'] }],
  })
  if (path === undefined) return { ok: false }
  return context.saves.take(String(view.page.id), () => write(context, view, request, path))
}

async function write(context: PdfContext, view: PdfView, request: PdfSaveRequest, path: string): Promise<PdfSaveResult> {
  const { shell, recovery } = context
  const { page, path: oldPath } = view
  const save = { by: page.id, askedAt: recovery.now() }
  try {
    const { bytes, ...skips } = await applyChanges(view, request)
    // Elsewhere the user has chosen what goes.
    const file = path === oldPath ? view.file : {}
    const isReplaced = await replaceFile(path, file, {
      makeBytes: async () => bytes,
      whenChanged: () => askToOverwrite(shell.runtime.dialogs, page),
      async beforeReplace(mtimeMs) {
        if (path === oldPath && view.path !== path) throw new FileRenamed()
        await recovery.dateLikeFile(path, mtimeMs, save)
      },
    })
    if (!isReplaced) return { ok: false }
    view.bytes = bytes
    view.file = file
    if (path !== oldPath) view.path = path
    for (const name of new Set([oldPath, path])) await recovery.clearRecoveryCopy(name, save)
    shell.documentSaved(page, path)
    return { ok: true, path: view.path, ...skips }
  } catch (error) {
    // The page has heard of the new name, and saves once more.
    if (error instanceof FileRenamed) return { ok: false }
    console.error('[pdf] a document could not be saved:', error)
    return { ok: false, error: writeFailureText(error) }
  }
}

/** While the changes were on their way: a second file of the old name must not appear. */
class FileRenamed extends Error {}
