// Applies the page's changes to the document as the page read it, and puts the result on disk in one step.

import { basename } from 'node:path'
import { CodedError, ToldError, errorCode, forReading, type ReadonlyBytes } from '../../../common'
import { workerCaller, type WorkerCaller } from '../../files'
import { askToOverwrite, tFiles, type LongTask } from '../shared'
import type { AppliedRequest } from '../../pdf/edit'
import type { PdfSaveRequest } from '../../pdf/edit/channels'
import type { PdfSaveResult } from './channels'
import type { PdfContext, PdfView } from './context'
import type { PdfEditJobs } from './pdf-edit.worker'
import { finishedWork } from './recovery-copy'
import { tPdf } from './texts'
import { writeFailureText } from '../../shell'

/** For a task, its worker tells how far it is, and ends with it. */
export function editWorker(task?: LongTask): WorkerCaller<PdfEditJobs> {
  return workerCaller<PdfEditJobs>(import.meta.url, 'pdf-edit', {
    signal: task?.signal,
    onProgress: progress => task?.tell(...(progress as [number, number])),
  })
}

/** The very bytes of the file when nothing has changed: so protected documents can be copied. */
export async function applyChanges(
  { profileName, fonts }: PdfContext,
  { bytes, path }: PdfView,
  request: PdfSaveRequest,
  task?: LongTask,
): Promise<Omit<AppliedRequest, 'bytes'> & { bytes: ReadonlyBytes }> {
  if (!bytes || request.path !== path) throw new Error('pdf: path not granted to this view')
  const hasChanges = Object.values(request).some(value => (Array.isArray(value) ? value.length > 0 : typeof value === 'object'))
  if (!hasChanges) return { bytes }
  return editWorker(task)('apply', bytes, request, { author: await profileName(), nowMs: Date.now() }, fonts)
}

export async function makePrintable(context: PdfContext, view: PdfView, request: PdfSaveRequest, task: LongTask): Promise<Uint8Array> {
  const bytes = forReading((await applyChanges(context, view, request, task)).bytes)
  const mayBeProtected = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes('/Encrypt')
  if (!mayBeProtected) return bytes
  return editWorker(task)('printable', bytes, view.password).catch((error: unknown) => {
    throw errorCode(error) === 'printing-forbidden' ? new ToldError(tPdf('printingForbidden'), { cause: error }) : error
  })
}

export async function savePdfFile(context: PdfContext, view: PdfView, request: PdfSaveRequest): Promise<PdfSaveResult> {
  return view.file.inTurn(() => save(context, view, request, view.path))
}

export async function savePdfFileAs(context: PdfContext, view: PdfView, request: PdfSaveRequest): Promise<PdfSaveResult> {
  const filters = [{ name: 'PDF', extensions: ['pdf'] }]
  const path = await context.shell.fileDialogs.saveDocument(
    { title: tFiles('dlgSaveAs'), startPath: basename(view.path), filters },
    view.page,
  )
  if (path === undefined) return { ok: false }
  return view.file.inTurn(() => save(context, view, request, path), path)
}

async function save(context: PdfContext, view: PdfView, request: PdfSaveRequest, path: string): Promise<PdfSaveResult> {
  return answering(async () => {
    const { bytes, ...skips } = await applyChanges(context, view, request)
    if (!(await writePdf(context, view, bytes, path))) return { ok: false }
    view.hasSaved = bytes !== view.bytes
    return { ok: true, path: view.path, ...skips }
  })
}

/** In the turn of the file. The page's document is there from then on. False when another program's change stays. */
export function writePdf(
  { shell }: PdfContext,
  { page, path: oldPath, file }: PdfView,
  bytes: ReadonlyBytes,
  path = oldPath,
): Promise<boolean> {
  return file.write({
    chosenPath: path === oldPath ? undefined : path,
    makeBytes: async () => bytes,
    // The thread that made them has read them back.
    readBack: async () => undefined,
    whenChanged: () => askToOverwrite(shell.runtime.dialogs, page),
    copyOf: finishedWork,
  })
}

/** Failures of the document's file, or of another one that the user has chosen. */
const FILE_FAILURES = new Map<string, Parameters<typeof tPdf>[0]>([
  ['protected-file', 'protectedFile'],
  ['damaged-file', 'damagedFile'],
])
/** Codes of disks and folders. */
const SYSTEM_FAILURE = /^E[A-Z]+$/

/** Failures become a sentence for the user. */
export async function answering<Done>(work: () => Promise<Done>): Promise<Done | { ok: false; error?: string }> {
  try {
    return await work()
  } catch (error) {
    console.error('[pdf] a document could not be written:', error)
    return { ok: false, error: failureText(error) }
  }
}

/** Libraries have words of their own for what they cannot write; they are for the log. */
function failureText(error: unknown): string {
  const code = errorCode(error) ?? ''
  const text = FILE_FAILURES.get(code)
  const name = error instanceof CodedError ? error.about : undefined
  if (text) return name === undefined ? tPdf(text) : `${name}: ${tPdf(text)}`
  return SYSTEM_FAILURE.test(code) ? writeFailureText(error) : tFiles('errUnsound')
}
