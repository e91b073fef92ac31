// Cells of workbooks, and tables of documents and web pages, as a table of the note.

import { cellsOf, pastedTable, textOfCell } from '../../shared'

/** Undefined for what is no table alone, and for a single column, which reads well as lines. */
export function tableSource(html: string): string | undefined {
  const table = pastedTable(html)
  if (!table) return undefined
  const rows = cellsOf(table)
  const width = Math.max(...rows.map(({ length }) => length))
  if (width < 2) return undefined
  const [first, ...others] = rows.map(row => {
    const texts = Array.from({ length: width }, (_, at) => (row[at] ? sourceOf(textOfCell(row[at])) : ''))
    return `| ${texts.join(' | ')} |`
  })
  const lines = Array.from({ length: width }, (_, at) => (rows.at(-1)![at]?.style.textAlign === 'right' ? '---:' : '---'))
  return [first, `| ${lines.join(' | ')} |`, ...others].join('\n')
}

/** A cell has one line, and ends at the next bar. */
function sourceOf(text: string): string {
  return text.replaceAll(/[\\|*_`<[\]]/g, sign => `\\${sign}`).replaceAll('\n', '<br>')
}
