// A table from another program's HTML, with the formats that cells can have.

import type { WorkbookStyleEdit } from '../../../main/xlsx/contract'
import { writeOutCellLooks } from '../../shared'

export interface PastedCell {
  text: string
  style: WorkbookStyleEdit | undefined
  /** From a workbook of this program. */
  carried?: string | undefined
}

const MOST_ROWS = 100_000

/** Undefined when there is more than a table, which would be lost, or none. Nothing of it is loaded or run: the document belongs to no page. */
export function readHtmlTable(html: string): PastedCell[][] | undefined {
  const document = new DOMParser().parseFromString(html, 'text/html')
  const tables = [...document.querySelectorAll('table')]
  const table = tables.find(one => one.rows.length > 0)
  if (!table || hasTextBeside(table)) return undefined
  const taken = new Set<string>()
  writeOutCellLooks(document)
  return [...table.rows].slice(0, MOST_ROWS).map((row, rowIndex) => {
    const cells: PastedCell[] = []
    for (const cell of row.cells) {
      while (taken.has(`${rowIndex},${cells.length}`)) cells.push({ text: '', style: undefined })
      const column = cells.length
      for (let down = 0; down < Math.min(cell.rowSpan, MOST_ROWS); down++) {
        for (let across = 0; across < cell.colSpan; across++) taken.add(`${rowIndex + down},${column + across}`)
      }
      cells.push({ text: textOf(cell), style: styleOf(cell), carried: cell.dataset.cell })
      for (let across = 1; across < cell.colSpan; across++) cells.push({ text: '', style: undefined })
    }
    return cells
  })
}

function hasTextBeside(table: HTMLTableElement): boolean {
  const isBeside = (node: Node): boolean => {
    if (node === table || node.nodeName === 'STYLE') return false
    return node.contains(table) ? [...node.childNodes].some(isBeside) : (node.textContent ?? '').trim() !== ''
  }
  return isBeside(table.ownerDocument.body)
}

function textOf(cell: HTMLElement): string {
  for (const lineBreak of cell.querySelectorAll('br')) lineBreak.replaceWith('\u2028')
  return (cell.textContent ?? '')
    .replaceAll(/[ \t\r\n]+/g, ' ')
    .trim()
    .replaceAll(/ ?\u2028 ?/g, '\n')
}

function styleOf(cell: HTMLElement): WorkbookStyleEdit | undefined {
  const read = (name: string): string => cell.style.getPropertyValue(name)
  const isWithin = (selector: string): boolean =>
    cell.querySelector(selector) !== null && cell.querySelector(selector)!.textContent === cell.textContent
  const align = (['left', 'center', 'right'] as const).find(one => one === (read('text-align') || cell.getAttribute('align')))
  const [fontColor, fillColor] = [hexOf(read('color')), hexOf(read('background-color') || (cell.getAttribute('bgcolor') ?? ''))]
  const style: WorkbookStyleEdit = {
    ...((/bold|[6-9]00/.test(read('font-weight')) || cell.tagName === 'TH' || isWithin('b, strong')) && { bold: true }),
    ...((/italic/.test(read('font-style')) || isWithin('i, em')) && { italic: true }),
    ...((/underline/.test(read('text-decoration')) || isWithin('u')) && { underline: true }),
    ...(fontColor && fontColor !== '#000000' && { fontColor }),
    ...(fillColor && fillColor !== '#ffffff' && { fillColor }),
    ...(align && { horizontalAlignment: align }),
  }
  return Object.keys(style).length > 0 ? style : undefined
}

/** Named colours, hexadecimal ones and `rgb()`; nothing for none, or for what lets the ground through. */
function hexOf(color: string): string | undefined {
  if (!color || /transparent|none|windowtext|initial|inherit/i.test(color)) return undefined
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.fillStyle = '#010203'
  context.fillStyle = color
  return /^#[0-9a-f]{6}$/.test(context.fillStyle) && context.fillStyle !== '#010203' ? context.fillStyle : undefined
}
