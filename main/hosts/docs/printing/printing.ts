// The page lays its document out and hands the pages over as HTML. Here they become a PDF, or go to a printer.

import { normalize } from 'node:path'
import type { Printing } from '../../../../runtime/types'
import { writeFailureText } from '../../../shell'
import { choosePdfPlace, longTask, mergePdfs, printPdf, savePdf, type LongTask } from '../../shared'
import type { FileReply, PrintablePages } from '../channels'
import type { DocsContext } from '../context'
import type { DocsView } from '../docs-view'

const TWIPS_PER_INCH = 1440

export async function printOnPaper(
  { shell }: DocsContext,
  view: DocsView,
  pages: PrintablePages,
  title: string,
): Promise<{ ok: boolean; error?: string }> {
  try {
    return { ok: await printPdf(shell, view.page, title, task => pdfOf(shell.runtime.printing, pages, task)) }
  } catch (error) {
    return failed(error)
  }
}

export async function printToPdf(
  { shell }: DocsContext,
  { page }: DocsView,
  pages: PrintablePages,
): Promise<{ ok: true; pdf: Uint8Array } | { ok: false; error?: string }> {
  try {
    const pdf = await longTask(page, task => pdfOf(shell.runtime.printing, pages, task))
    return pdf ? { ok: true, pdf } : { ok: false }
  } catch (error) {
    return failed(error)
  }
}

export async function chooseExport({ shell }: DocsContext, view: DocsView, name: string): Promise<string | null> {
  const path = await choosePdfPlace(shell, view.page, name)
  if (path !== undefined) view.exports.add(path)
  return path ?? null
}

export function exportPdf(context: DocsContext, view: DocsView, name: string, pages: PrintablePages, path?: string): Promise<FileReply> {
  return writePdf(context, view, { name, path, makePdf: task => pdfOf(context.shell.runtime.printing, pages, task) })
}

export function saveMergedPdf(
  context: DocsContext,
  view: DocsView,
  name: string,
  pdfs: readonly Uint8Array[],
  path?: string,
): Promise<FileReply> {
  return writePdf(context, view, { name, path, makePdf: ({ signal }) => mergePdfs(pdfs, name, signal) })
}

interface PdfTarget {
  name: string
  /** Chosen by the user in an earlier export. */
  path?: string
  makePdf: (task: LongTask) => Promise<Uint8Array>
}

async function writePdf(context: DocsContext, view: DocsView, { name, path, makePdf }: PdfTarget): Promise<FileReply> {
  if (path && !canPdfWrite(view, path)) return failed(new Error('export target is not an authorized path'))
  try {
    const saved = await savePdf(context.shell, view.page, name.replace(/\.docx$/i, ''), makePdf, path)
    if (!saved) return { ok: false }
    view.exports.add(saved)
    return { ok: true, path: saved }
  } catch (error) {
    return failed(error)
  }
}

/** Automated runs name a folder into which every page may export without a dialog. */
function canPdfWrite(view: DocsView, path: string): boolean {
  const testFolder = process.env.DOVETRAIL_TEST_EXPORT_DIR
  return view.exports.has(path) || Boolean(testFolder && normalize(path).startsWith(`${testFolder}/`))
}

async function pdfOf(printing: Printing, { html, widthTwips, heightTwips }: PrintablePages, { signal }: LongTask): Promise<Uint8Array> {
  const hasSize = widthTwips !== undefined && heightTwips !== undefined
  return printing.toPdf(html, {
    signal,
    ...(hasSize && { paper: { width: widthTwips / TWIPS_PER_INCH, height: heightTwips / TWIPS_PER_INCH } }),
  })
}

function failed(error: unknown): { ok: false; error: string } {
  console.error('[docs] printing failed:', error)
  return { ok: false, error: writeFailureText(error) }
}
