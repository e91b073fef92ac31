// A table from another program's HTML, with the formats that cells can have.

import type { WorkbookStyleEdit } from '../../../main/xlsx/contract'
import type { CarriedCell } from './carried-cell'
import { exactValueOf } from './exact-values'
import { cellsOf, pastedTable, textOfCell, writeOutCellLooks } from '../../clipboard'

export interface PastedCell {
  text: string
  style: WorkbookStyleEdit | undefined
  /** From a workbook of this program. */
  carried?: string | undefined
  /** From another spreadsheet. */
  exact?: CarriedCell | undefined
}

/** Undefined when there is more than a table, or none. */
export function readHtmlTable(html: string): PastedCell[][] | undefined {
  const table = pastedTable(html)
  if (!table) return undefined
  writeOutCellLooks(table.ownerDocument)
  const rows = cellsOf(table).map(row =>
    row.map((cell): PastedCell => {
      const [text, exact] = [cell ? textOfCell(cell) : '', cell && exactValueOf(cell)]
      return { text, style: cell && styleOf(cell), carried: cell?.dataset.cell, exact }
    }),
  )
  // Who tells the numbers has texts in all other cells, "0012" too.
  if (rows.some(row => row.some(({ exact }) => exact))) {
    for (const cell of rows.flat()) if (cell.text !== '') cell.exact ??= { value: cell.text }
  }
  return rows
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
