// A table that comes alone from another program or page.

import { trimSpans } from './pasted-spans'

/** More comes faster as plain text. */
const MOST_CELLS = 2_000_000

/** Undefined when there is more than one table, which would be lost, or none. Nothing of it is loaded or run: it belongs to no page. */
export function pastedTable(html: string): HTMLTableElement | undefined {
  if (!html.includes('<table')) return undefined
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const table = [...body.querySelectorAll('table')].find(one => one.rows.length > 0)
  if (!table || hasTextBeside(body, table)) return undefined
  const starts = trimSpans(body.ownerDocument)
  const count = [...table.rows].reduce((sum, { cells }) => sum + (starts.get([...cells].at(-1)!) ?? 0) + 1, 0)
  return count > MOST_CELLS ? undefined : table
}

/** By row and column. Where a merged cell goes on, there is none. */
export function cellsOf(table: HTMLTableElement): (HTMLTableCellElement | undefined)[][] {
  const starts = trimSpans(table.ownerDocument)
  return Array.from(table.rows, row => {
    const cells: (HTMLTableCellElement | undefined)[] = []
    for (const cell of row.cells) {
      while (cells.length < starts.get(cell)!) cells.push(undefined)
      cells.push(cell)
      for (let across = 1; across < cell.colSpan; across++) cells.push(undefined)
    }
    return cells
  })
}

/** With the ends of its lines and paragraphs, and without those of the HTML. */
export function textOfCell(cell: HTMLElement): string {
  const copy = cell.cloneNode(true) as HTMLElement
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\u2028')
  for (const paragraph of copy.querySelectorAll('p, div, li')) paragraph.append('\u2028')
  return (copy.textContent ?? '')
    .replaceAll(/[ \t\r\n]+/g, ' ')
    .replaceAll(/ ?\u2028 ?/g, '\n')
    .trim()
}

function hasTextBeside(parent: Node, table: Node): boolean {
  return [...parent.childNodes].some(node => {
    if (node === table || node.nodeName === 'STYLE' || node.nodeType === Node.COMMENT_NODE) return false
    return node.contains(table) ? hasTextBeside(node, table) : (node.textContent ?? '').trim() !== ''
  })
}
