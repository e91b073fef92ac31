// The page turns its document into a Word file or into pages to print. Here they are written, opened and printed.

import { readFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { bytes, nullable, record, shortText } from '../../../common'
import { nameFromTitle, writeFileAtomic } from '../../files'
import { printPdf, tellMade, writePdf, type LongTask } from '../shared'
import { IMAGE_SCHEME, MARKDOWN, type ExportResult, type PrintableDocument, type WordCopy } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import { answerImageAddress } from './pictures'
import { tMarkdown } from './texts'
import { tm, writeFailureText } from '../../shell'

const PDF_MARGIN_INCHES = 0.6
const PICTURE_ADDRESS = new RegExp(`${IMAGE_SCHEME}:[^"]+`, 'g')

export const wordCopy = record<WordCopy>({ bytes, suggestedName: shortText })

export async function exportDocx({ shell }: MarkdownContext, view: MarkdownView, document: WordCopy): Promise<ExportResult> {
  return reported(async () => {
    const startPath = `${exportName(document.suggestedName)}.docx`
    const path = await shell.fileDialogs.saveDocument({ startPath, filters: [{ name: 'Word', extensions: ['docx'] }] }, view.page)
    if (path === undefined) return undefined
    await writeFileAtomic(path, document.bytes)
    tellMade(view.page, [path])
    return path
  })
}

/** A command of the menu, and not of the page: what is typed after it waits for the new document. */
export async function openInDocs({ shell, conversions }: MarkdownContext, { page }: MarkdownView): Promise<void> {
  try {
    const document = await page.ask(MARKDOWN.questions.wordCopy, { check: nullable(wordCopy) })
    if (!document) return
    const name = exportName(document.suggestedName)
    // The file gets a place of the user's own with its first save.
    const source = await conversions.write(`${name}.docx`, document.bytes)
    await shell.documents.openTab('docs', { title: name, source })
  } catch (error) {
    shell.showError(tm('errNewTabFailed'), error)
  }
}

export async function exportPdf(context: MarkdownContext, view: MarkdownView, document: PrintableDocument): Promise<ExportResult> {
  const { html, suggestedName } = document
  const leftOut = new Set<string>()
  const make: MakePdf = task => pdfOf(context, view, html, task, leftOut)
  return reported(() => writePdf(context.shell, view.page, exportName(suggestedName), make), leftOut)
}

/** On paper. The answer names no file. */
export async function printMarkdown(
  context: MarkdownContext,
  view: MarkdownView,
  { html, suggestedName }: PrintableDocument,
): Promise<ExportResult> {
  const leftOut = new Set<string>()
  const make: MakePdf = task => pdfOf(context, view, html, task, leftOut)
  return reported(async () => {
    const isPrinted = await printPdf(context.shell, view.page, exportName(suggestedName), make)
    return isPrinted ? '' : undefined
  }, leftOut)
}

type MakePdf = (task: LongTask) => Promise<Uint8Array>

async function pdfOf(
  context: MarkdownContext,
  view: MarkdownView,
  html: string,
  { signal }: LongTask,
  leftOut: Set<string>,
): Promise<Uint8Array> {
  return context.shell.runtime.printing.toPdf(await withPictures(context, view, html, leftOut), { margin: PDF_MARGIN_INCHES, signal })
}

/** The printer has no way to the files, so their bytes take the places of their addresses. */
async function withPictures(context: MarkdownContext, view: MarkdownView, html: string, leftOut: Set<string>): Promise<string> {
  const bytes = new Map<string, string>()
  for (const [address] of html.matchAll(PICTURE_ADDRESS)) {
    if (bytes.has(address)) continue
    const { headers, body } = await answerImageAddress(context, new URL(address), view.page)
    const base64 = body && 'file' in body ? await readFile(body.file, 'base64') : ''
    if (base64 === '') leftOut.add(sourceOf(address, view.path))
    bytes.set(address, `data:${headers?.['Content-Type'] ?? ''};base64,${base64}`)
  }
  return html.replace(PICTURE_ADDRESS, address => bytes.get(address)!)
}

/** As the text names it. */
function sourceOf(address: string, documentPath = ''): string {
  const path = decodeURIComponent(new URL(address).pathname)
  const folder = `${dirname(documentPath).replaceAll('\\', '/')}/`
  return path.startsWith(folder) ? path.slice(folder.length) : basename(path)
}

function exportName(suggested: string): string {
  return nameFromTitle(suggested) || tMarkdown('untitledFile')
}

/** Work without a path was cancelled by the user. */
async function reported(work: () => Promise<string | undefined>, leftOut: ReadonlySet<string> = new Set()): Promise<ExportResult> {
  try {
    const path = await work()
    return path === undefined ? { ok: true, canceled: true } : { ok: true, path, ...(leftOut.size > 0 && { leftOut: [...leftOut] }) }
  } catch (error) {
    console.error('[markdown] an export failed:', error)
    return { ok: false, error: writeFailureText(error) }
  }
}
