// The page turns its document into a Word file or into pages to print. Here they are written, opened and printed.

import { errorText } from '../../../common'
import { writeFileAtomic } from '../../files'
import { tm } from '../../shell'
import { openGeneratedFile, writeFailureText } from '../shared'
import type { ExportResult, MarkdownDocxExportRequest, PrintableDocument } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import { safeFileName } from './safe-file-name'
import { tMarkdown } from './texts'

const BAD_REQUEST: ExportResult = { ok: false, error: 'markdown: bad export request' }
const PDF_MARGIN_INCHES = 0.6

export async function exportDocx({ shell, conversions }: MarkdownContext, request: unknown): Promise<ExportResult> {
  const { bytes, suggestedName, mode } = (request ?? {}) as Partial<Record<keyof MarkdownDocxExportRequest, unknown>>
  if (!(bytes instanceof Uint8Array) || bytes.length === 0) return BAD_REQUEST
  const name = exportName(suggestedName)
  return reported(async () => {
    if (mode === 'openInDocs') {
      const path = await conversions.write(`${name}.docx`, bytes)
      await shell.openDocument(path)
      return path
    }
    const filters = [{ name: tm('filterWord'), extensions: ['docx'] }]
    const path = await shell.saveDialog({ startPath: `${name}.docx`, filters }, await shell.defaultSaveDir())
    if (path) await writeFileAtomic(path, bytes)
    return path
  })
}

export async function exportPdf({ shell }: MarkdownContext, document: unknown): Promise<ExportResult> {
  const { html, suggestedName } = (document ?? {}) as Partial<Record<keyof PrintableDocument, unknown>>
  if (typeof html !== 'string' || html === '') return BAD_REQUEST
  return reported(async () => {
    const startPath = `${exportName(suggestedName)}.pdf`
    const path = await shell.saveDialog({ startPath, filters: [{ name: 'PDF', extensions: ['pdf'] }] }, await shell.defaultSaveDir())
    if (!path) return undefined
    await writeFileAtomic(path, await shell.runtime.printing.toPdf(html, { margin: PDF_MARGIN_INCHES }))
    await openGeneratedFile(shell, path)
    return path
  })
}

/** On paper. The answer names no file. */
export async function printMarkdown({ shell }: MarkdownContext, view: MarkdownView, document: unknown): Promise<ExportResult> {
  const { html, suggestedName } = (document ?? {}) as Partial<Record<keyof PrintableDocument, unknown>>
  if (typeof html !== 'string' || html === '') return BAD_REQUEST
  const { printing } = shell.runtime
  return reported(async () => {
    const pdf = await printing.toPdf(html, { margin: PDF_MARGIN_INCHES })
    return (await printing.toPaper(view.page.window, pdf, exportName(suggestedName))) ? '' : undefined
  })
}

function exportName(suggested: unknown): string {
  return safeFileName(suggested) || tMarkdown('untitledFile')
}

/** Work without a path was cancelled by the user. */
async function reported(work: () => Promise<string | undefined>): Promise<ExportResult> {
  try {
    const path = await work()
    return path === undefined ? { ok: true, canceled: true } : { ok: true, path }
  } catch (error) {
    console.error('[markdown] an export failed:', errorText(error))
    return { ok: false, error: writeFailureText(error) }
  }
}
