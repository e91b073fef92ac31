// What the analysis of a small PDF finds, written so that a test can state it in a line.

import { extractIrDocument, type ExtractDocumentOptions, type IrBlock, type IrDocument, type IrLine } from '../../main/pdf/layout'
import { pdfBytes, type PdfPage } from './pdf'
import { testPdfium } from './pdfium'

type Options = Omit<ExtractDocumentOptions, 'pdfium'> & Parameters<typeof pdfBytes>[1]

export async function analysed(pages: readonly (string | PdfPage)[], options: Options = {}): Promise<IrDocument> {
  return extractIrDocument(pdfBytes(pages, options), { ...options, pdfium: await testPdfium() })
}

/** The blocks of a document with a single page. */
export async function shownPage(content: string | PdfPage, options?: Options): Promise<string[]> {
  return (await analysed([content], options)).irPages[0]!.blocks.map(shown)
}

/**
 * Lines are parted by "/", lines with a break of their own by "⏎". Before them stands what the block is: "center", "•0" for a bullet of the
 * outermost level, "1.0" for a number, "toc 1 p7" for an entry of a table of contents.
 */
export function shown(block: IrBlock): string {
  if (block.kind === 'image') return `picture ${block.float?.wrap ?? 'in the text'}`
  if (block.kind === 'table') {
    const rows = block.rows.map(row => row.map(cell => (cell.vMerge === 'continue' ? '^' : cell.blocks.map(shown).join(' ¶ '))).join(' | '))
    return `table: ${rows.join('; ')}`
  }
  const { lines, list, tocEntry, border, align } = block
  const marks = [
    ...(align === 'left' ? [] : [align]),
    ...(list ? [`${list.marker.trim()}${list.level}`] : []),
    ...(tocEntry ? [`toc ${tocEntry.level} p${tocEntry.pageNumber}`] : []),
    ...(border ? [`border ${border.side}`] : []),
  ]
  const text = lines.map((line, index) => (index === 0 ? '' : line.hardBreakBefore ? ' ⏎ ' : ' / ') + textOf(line)).join('')
  return marks.length > 0 ? `${marks.join(', ')}: ${text}` : text
}

function textOf({ spans }: IrLine): string {
  return spans.map(span => (span.noteRef === undefined ? span.text : `[${span.noteRef}]`)).join('')
}
