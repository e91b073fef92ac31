// Documents as PDF files and on paper. Both are made of the same pages, which takes a while.

import type { Page } from '../../../runtime/types'
import { workerCaller, writeFileAtomic } from '../../files'
import { tellWriteFailure, type EditorShell } from '../../shell'
import { DOCUMENT } from './channels'
import { tFiles } from './file-texts'
import { openMade } from './generated-file'
import { longTask, tellMade, type LongTask } from './long-task'
import type { MergeJobs } from './merge-pdfs.worker'
import type { SplitJobs } from './split-pdf.worker'

/** Nothing when the user cancelled. */
export function choosePdfPlace(shell: EditorShell, page: Page, name: string): Promise<string | undefined> {
  const filters = [{ name: 'PDF', extensions: ['pdf'] }]
  return shell.fileDialogs.saveMade({ title: tFiles('dlgExportPdf'), startPath: `${name}.pdf`, filters }, page)
}

type MakePdf = (task: LongTask) => Promise<Uint8Array>

/**
 * Asks for a place, unless the user has chosen one before. `makePdf` is called when there is one. Answers the path; nothing when the user
 * cancelled.
 */
export async function writePdf(
  shell: EditorShell,
  page: Page,
  name: string,
  makePdf: MakePdf,
  chosenPath?: string,
): Promise<string | undefined> {
  const path = chosenPath || (await choosePdfPlace(shell, page, name))
  const pdf = path && (await longTask(page, makePdf))
  if (!path || !pdf) return undefined
  await writeFileAtomic(path, pdf).catch(tellWriteFailure)
  tellMade(page, [path])
  return path
}

/** The same, and shows the PDF. */
export async function savePdf(...file: Parameters<typeof writePdf>): Promise<string | undefined> {
  const path = await writePdf(...file)
  if (path) await openMade(file[0], file[1], path)
  return path
}

/** The pages of all, in their order. */
export function mergePdfs(pdfs: readonly Uint8Array[], title: string, signal: AbortSignal): Promise<Uint8Array> {
  return workerCaller<MergeJobs>(import.meta.url, 'merge-pdfs', { signal })('merge', pdfs, title)
}

/** Asks for a printer. False when the user cancelled. */
export async function printPdf({ runtime }: EditorShell, page: Page, title: string, makePdf: MakePdf): Promise<boolean> {
  const pdf = await longTask(page, makePdf)
  if (!pdf) return false
  // A damaged file is for the printer to judge.
  const pages = await workerCaller<MergeJobs>(import.meta.url, 'merge-pdfs')('measure', pdf).catch(() => undefined)
  const split = workerCaller<SplitJobs>(import.meta.url, 'split-pdf')
  const isPrinted = await runtime.printing.toPaper(page.window, { title, pdf, pages, split: parts => split('split', pdf, parts) })
  // There the program that shows PDF files has it now, and asks further.
  if (isPrinted && process.platform !== 'win32') page.push(DOCUMENT.events.printed)
  return isPrinted
}
