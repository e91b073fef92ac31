// A table that comes alone from another program or page.

import { trimSpans } from './pasted-spans'

/** More comes faster as plain text. */
const MOST_CELLS = 2_000_000
/** Rows that show what a column holds. */
const MOST_MEASURED_ROWS = 200
/** Longer than amounts and dates are addresses of web pages, for which nobody wants small letters. */
const MOST_UNBROKEN = 16

/** Undefined when there is more than one table, which would be lost, or none. Nothing of it is loaded or run: it belongs to no page. */
export function pastedTable(html: string): HTMLTableElement | undefined {
  if (!html.includes('<table')) return undefined
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const table = [...body.querySelectorAll('table')].find(one => one.rows.length > 0)
  return table && !hasTextBeside(body, table) ? ofUsualSize(table) : undefined
}

/**
 * Tables and the texts around them as one table, in which each line of a text is a row: in their plain text nobody can tell the end of a cell
 * from a line within it. Undefined where there is no table.
 */
export function pastedRows(html: string): HTMLTableElement | undefined {
  if (!html.includes('<table')) return undefined
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  trimSpans(body.ownerDocument)
  const all = body.ownerDocument.createElement('table')
  const rows = all.createTBody()
  if (!addRows(body, rows)) return undefined
  body.append(all)
  return ofUsualSize(all)
}

/** False where there are only texts. */
function addRows(parent: Element, rows: HTMLTableSectionElement): boolean {
  const text = rows.ownerDocument.createElement('div')
  const endText = (): void => {
    for (const line of textOfCell(text).split('\n')) if (line !== '') rows.insertRow().insertCell().append(line)
    text.replaceChildren()
  }
  let hasTable = false
  // They leave it one by one.
  const nodes = Array.from(parent.childNodes)
  for (const node of nodes) {
    const tables = node instanceof Element ? node.querySelectorAll('table') : []
    if (node instanceof HTMLTableElement && tables.length === 0 && node.querySelectorAll('td, th').length > 1) {
      endText()
      rows.append(...node.rows)
      hasTable = true
    } else if (tables.length > 0) {
      // Letters and pages are often laid out by tables, which hold the others.
      endText()
      if (addRows(node as Element, rows)) hasTable = true
    } else if (node.nodeName !== 'STYLE' && node.nodeType !== Node.COMMENT_NODE) text.append(node)
  }
  endText()
  return hasTable
}

function ofUsualSize(table: HTMLTableElement): HTMLTableElement | undefined {
  const starts = trimSpans(table.ownerDocument)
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
  for (const paragraph of copy.querySelectorAll('p, div, li, h1, h2, h3, h4, h5, h6, blockquote, pre')) paragraph.append('\u2028')
  return (copy.textContent ?? '')
    .replaceAll(/[ \t\r\n]+/g, ' ')
    .replaceAll(/ ?\u2028 ?/g, '\n')
    .trim()
}

/** What the columns of a table share, in any unit. */
export interface TableRoom {
  width: number
  /** The widths of a letter or figure, and of the margins of a cell. */
  letter: number
  margins: number
  /** How much of it the table had where it was copied; all of it otherwise. */
  own?: number | undefined
}

/** As wide as each other, unless the table tells; but with room for their words. */
export function columnWidths(table: HTMLTableElement, count: number, room: TableRoom): number[] {
  const columns = table.querySelectorAll<HTMLTableColElement>(':scope > colgroup > col')
  // Word processors tell it with the cells.
  const rows = Array.from(table.rows, ({ cells }) => cells).slice(0, MOST_MEASURED_ROWS)
  const told = [columns, ...rows].map(toldWidths).find(one => one?.length === count)
  const widths = told ?? Array.from({ length: count }, () => 1)
  const total = sumOf(widths)
  const wanted = roomForWords(table, count, room)
  const taken = Math.min(room.width, Math.max(room.own ?? Infinity, sumOf(wanted)))
  return withRoomForWords(
    widths.map(width => (taken * width) / total),
    wanted,
  )
}

/** The share of their usual size in which the longest words of all columns find room beside each other. At most 1. */
export function scaleForWords(table: HTMLTableElement, count: number, { width, letter, margins }: TableRoom): number {
  const letters = sumOf(roomForWords(table, count, { width, letter: 1, margins: 0 }).map(longest => Math.min(longest, MOST_UNBROKEN)))
  return letters === 0 ? 1 : Math.max(0, Math.min(1, (width - margins * count) / (letters * letter)))
}

/** Undefined unless all of them tell it, and in the same unit. */
function toldWidths(parts: Iterable<HTMLElement>): number[] | undefined {
  const told = Array.from(parts, part => /^([\d.]+)(.*)$/.exec(part.getAttribute('width') ?? part.style.width))
  const isTold = told.every(one => Number(one?.[1]) > 0 && one![2] === told[0]![2])
  return isTold ? told.map(one => Number(one![1])) : undefined
}

/** What the longest word of each column takes. */
function roomForWords(table: HTMLTableElement, count: number, { letter, margins }: TableRoom): number[] {
  const wanted = Array.from({ length: count }, () => 0)
  for (const row of cellsOf(table).slice(0, MOST_MEASURED_ROWS)) {
    for (const [column, cell] of row.entries()) {
      if (!cell || cell.colSpan > 1) continue
      const longest = Math.max(
        ...textOfCell(cell)
          .split(/\s+|(?<=\p{L}-)/u)
          .map(word => word.length),
      )
      // Rows that begin further in than others have narrow columns without a word there.
      if (longest > 0) wanted[column] = Math.max(wanted[column] ?? 0, longest * letter + margins)
    }
  }
  return wanted
}

/** Letters may be larger here than in a spreadsheet: columns that have more room than their longest word give some to those with less. */
function withRoomForWords(widths: readonly number[], wanted: readonly number[]): number[] {
  const missing = widths.map((width, at) => Math.max(0, wanted[at]! - width))
  const spare = widths.map((width, at) => Math.max(0, width - wanted[at]!))
  const given = Math.min(sumOf(missing), sumOf(spare))
  const share = (part: number, whole: readonly number[]): number => (given === 0 ? 0 : (part * given) / sumOf(whole))
  return widths.map((width, at) => width + share(missing[at]!, missing) - share(spare[at]!, spare))
}

function sumOf(lengths: readonly number[]): number {
  return lengths.reduce((sum, length) => sum + length, 0)
}

function hasTextBeside(parent: Node, table: Node): boolean {
  return [...parent.childNodes].some(node => {
    if (node === table || node.nodeName === 'STYLE' || node.nodeType === Node.COMMENT_NODE) return false
    return node.contains(table) ? hasTextBeside(node, table) : (node.textContent ?? '').trim() !== ''
  })
}
