// The page lays its document out and hands the pages over as HTML. Here they become a PDF, or go to a printer.

import { normalize } from 'node:path'
import { errorText } from '../../../../common'
import type { Printing } from '../../../../runtime/types'
import { workerCaller, writeFileAtomic } from '../../../files'
import { openGeneratedFile } from '../../shared'
import type { DocsRequests, FileReply, PrintablePages } from '../channels'
import type { DocsContext } from '../context'
import type { DocsView } from '../docs-view'
import type { MergeJobs } from './merge-pdfs.worker'
import { tDocs } from '../texts'

type Reply<Channel extends keyof DocsRequests> = Promise<ReturnType<DocsRequests[Channel]>>

const TWIPS_PER_INCH = 1440

const inMergeWorker = workerCaller<MergeJobs>(import.meta.url, 'merge-pdfs')

export async function printOnPaper({ shell }: DocsContext, view: DocsView, pages: unknown, title: unknown): Reply<'docs:print'> {
  const { printing } = shell.runtime
  try {
    const pdf = await pdfOf(printing, pages)
    return { ok: await printing.toPaper(view.page.window, pdf, typeof title === 'string' ? title : '') }
  } catch (error) {
    return failed(error)
  }
}

export async function printToPdf({ shell }: DocsContext, pages: unknown): Reply<'docs:print-to-pdf'> {
  try {
    return { ok: true, pdf: await pdfOf(shell.runtime.printing, pages) }
  } catch (error) {
    return failed(error)
  }
}

export function exportPdf(context: DocsContext, view: DocsView, name: unknown, pages: unknown, path: unknown): Promise<FileReply> {
  return writePdf(context, view, { name, path, makePdf: () => pdfOf(context.shell.runtime.printing, pages) })
}

export function saveMergedPdf(context: DocsContext, view: DocsView, name: unknown, pdfs: unknown, path: unknown): Promise<FileReply> {
  const makePdf = (): Promise<Uint8Array> => {
    if (!Array.isArray(pdfs) || !pdfs.every(pdf => pdf instanceof Uint8Array)) throw new Error('invalid arguments')
    return inMergeWorker('merge', pdfs)
  }
  return writePdf(context, view, { name, path, makePdf })
}

interface PdfTarget {
  name: unknown
  /** Chosen by the user in an earlier export. */
  path: unknown
  makePdf: () => Promise<Uint8Array>
}

async function writePdf(context: DocsContext, view: DocsView, { name, path, makePdf }: PdfTarget): Promise<FileReply> {
  if (path && !canPdfWrite(view, path)) return { ok: false, error: 'export target is not an authorized path' }
  try {
    const target = path ? (path as string) : await choosePdfPath(context, name)
    if (!target) return { ok: false }
    view.pdfWritablePaths.add(target)
    await writeFileAtomic(target, await makePdf())
    await openGeneratedFile(context.shell, target)
    return { ok: true, path: target }
  } catch (error) {
    return failed(error)
  }
}

function choosePdfPath({ shell }: DocsContext, name: unknown): Promise<string | undefined> {
  if (typeof name !== 'string') throw new Error('invalid arguments')
  return shell.saveDialog({
    title: tDocs('dlgExportPdf'),
    startPath: `${name.replace(/\.docx$/i, '')}.pdf`,
    filters: [{ name: 'PDF', extensions: ['pdf'] }],
  })
}

/** Automated runs name a folder into which every page may export without a dialog. */
function canPdfWrite(view: DocsView, path: unknown): boolean {
  if (typeof path !== 'string') return false
  const testFolder = process.env.DOVETRAIL_TEST_EXPORT_DIR
  return view.pdfWritablePaths.has(path) || Boolean(testFolder && normalize(path).startsWith(`${testFolder}/`))
}

async function pdfOf(printing: Printing, pages: unknown): Promise<Uint8Array> {
  const { html, widthTwips, heightTwips } = (pages ?? {}) as Partial<Record<keyof PrintablePages, unknown>>
  if (typeof html !== 'string') throw new Error('invalid arguments')
  const hasSize = typeof widthTwips === 'number' && typeof heightTwips === 'number'
  return printing.toPdf(html, hasSize ? { paper: { width: widthTwips / TWIPS_PER_INCH, height: heightTwips / TWIPS_PER_INCH } } : {})
}

function failed(error: unknown): { ok: false; error: string } {
  console.error('[docs] printing failed:', error)
  return { ok: false, error: errorText(error) }
}
