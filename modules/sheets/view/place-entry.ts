// The field for entries over its cell. While nothing is typed it cannot be seen, but has the keys.

import { fontStack } from '../../../common'
import { textAlignment } from '../grid/paint-text'
import type { Layout } from '../grid/layout'
import { cellArea } from '../model/selection'
import type { Desk } from '../desk/desk'

/** What is told beneath the field is as wide at most. */
const HELP_WIDTH = 480

/**
 * An open entry keeps the field at the cell where it began, even when the selection moves on; a
 * closed one follows the active cell.
 */
export function placeEntry({ editor, entry }: Desk, field: HTMLElement, layout: Layout): void {
  const frame = field.parentElement!
  const { isOpen } = entry.snapshot
  const { sheetId, selection } = isOpen ? entry.home : editor.snapshot
  const { book } = editor
  const sheet = book.sheet(sheetId)
  const isHere = sheetId === editor.snapshot.sheetId
  const { x, y, width, height } = layout.boxOf(cellArea(selection.active, book.feature(sheet, 'merges')))
  // While another sheet is shown, an open entry goes on but its field is not marked as open.
  frame.toggleAttribute('data-open', isOpen && isHere)
  const { options, headingWidth, headingHeight } = layout
  // Keeps the field on the page when its cell is scrolled away: in a width of 1000, a cell at 1500
  // puts it at 980.
  const left = Math.min(Math.max(x, headingWidth), options.width - 20)
  const top = Math.min(Math.max(y, headingHeight), options.height - 20)
  frame.toggleAttribute('data-above', top > options.height / 2)
  // Turns leftwards only when the right side lacks room for the help and the left side has more.
  frame.toggleAttribute('data-leftwards', options.width - left < Math.min(HELP_WIDTH, left + width))
  frame.style.transform = `translate(${left - 1}px, ${top - 1}px)`
  field.style.minWidth = `${width + 1}px`
  field.style.minHeight = `${height + 1}px`
  field.style.maxWidth = `${Math.max(width + 1, options.width - left)}px`
  field.style.maxHeight = `${Math.max(height + 1, options.height - top)}px`
  // A closed field needs a place and a size, but no look.
  if (!isOpen) return
  const cell = book.cell(sheet, selection.active)
  const { style } = cell
  field.style.fontFamily = fontStack([style.fontFamily ?? 'Calibri'])!
  // Points become pixels: 11 points at a zoom of 1.5 are 22 pixels.
  field.style.fontSize = `${((style.fontSize ?? 11) * options.zoom * 96) / 72}px`
  field.style.setProperty('--entry-zoom', String(options.zoom))
  field.style.fontWeight = style.bold ? '700' : '400'
  field.style.fontStyle = style.italic ? 'italic' : 'normal'
  field.style.textAlign = entry.snapshot.text.startsWith('=') ? 'start' : textAlignment(cell)
  frame.toggleAttribute('data-wraps', style.wrapText)
  // Replaces the wider limit set above, so that lines break at the cell's width.
  if (style.wrapText) field.style.maxWidth = `${width + 1}px`
}
