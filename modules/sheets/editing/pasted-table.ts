// A table from another program's HTML, with the formats that cells can have.

import type { StyleEditBorder, WorkbookStyleEdit } from '../../../main/xlsx/contract'
import type { CarriedCell } from './carried-cell'
import { exactValueOf } from './exact-values'
import { cellsOf, pastedLook, pastedRows, pastedTable, textOfCell, writeOutCellLooks, type PastedLook } from '../../clipboard'

export interface PastedCell {
  text: string
  style: WorkbookStyleEdit | undefined
  /** From a workbook of this program. */
  carried?: string | undefined
  /** From another spreadsheet. */
  exact?: CarriedCell | undefined
  /** Of a merged cell: so many rows and columns. */
  span?: readonly [down: number, across: number]
}

const SIDES = ['Top', 'Bottom', 'Left', 'Right'] as const
const OWN_LOOKS = [
  'white-space',
  'vertical-align',
  ...SIDES.flatMap(side => ['style', 'width', 'color'].map(part => `border-${side.toLowerCase()}-${part}`)),
]
const PX_PER_PT = 4 / 3

/** With the lines of texts beside it. Undefined where there is no table. */
export function readHtmlTable(html: string): PastedCell[][] | undefined {
  const table = pastedTable(html) ?? pastedRows(html)
  if (!table) return undefined
  writeOutCellLooks(table.ownerDocument, OWN_LOOKS)
  const rows = cellsOf(table).map(row =>
    row.map((cell): PastedCell => {
      const [text, exact] = [cell ? textOfCell(cell) : '', cell && exactValueOf(cell)]
      const isMerged = cell && cell.rowSpan * cell.colSpan > 1
      return {
        text,
        style: cell && styleOf(cell),
        carried: cell?.dataset.cell,
        exact,
        ...(isMerged && { span: [cell.rowSpan, cell.colSpan] }),
      }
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
  const whole = wholeOf(cell)
  const { bold, italic, underline } = whole.reduce<PastedLook>((look, element) => ({ ...look, ...pastedLook(element) }), {})
  const told = whole.map(element => element.style.textAlign || element.getAttribute('align'))
  // Paragraphs of letters begin at the left, whatever they hold; amounts don't here.
  const align = (['left', 'center', 'right'] as const).find(one => one === (told[0] || told.find(inner => inner && inner !== 'left')))
  const [fontColor, fillColor] = [hexOf(read('color')), hexOf(read('background-color') || (cell.getAttribute('bgcolor') ?? ''))]
  const style: WorkbookStyleEdit = {
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline }),
    ...(fontColor && fontColor !== '#000000' && { fontColor }),
    ...(fillColor && fillColor !== '#ffffff' && { fillColor }),
    ...(align && { horizontalAlignment: align }),
    ...(/^(?:normal|pre-wrap)$/.test(read('white-space')) && { wrapText: true }),
    ...(/^(?:top|middle)$/.test(read('vertical-align')) && { verticalAlignment: read('vertical-align') === 'top' ? 'top' : 'center' }),
    ...Object.fromEntries(SIDES.flatMap(side => edgeOf(side, read))),
  }
  return Object.keys(style).length > 0 ? style : undefined
}

/** The cell and the elements in it that hold all of its text, from the outermost. */
function wholeOf(cell: HTMLElement): HTMLElement[] {
  const all = [cell]
  const text = cell.textContent?.trim()
  for (let inner: Element | undefined = cell; inner;) {
    inner = text ? [...inner.children].find(child => child.textContent?.trim() === text) : undefined
    if (inner instanceof HTMLElement) all.push(inner)
  }
  return all
}

function edgeOf(side: (typeof SIDES)[number], read: (name: string) => string): [string, StyleEditBorder][] {
  const told = (part: string): string => read(`border-${side.toLowerCase()}-${part}`)
  const [line, width, color] = [told('style'), told('width'), hexOf(told('color'))]
  const widthPx = Number.parseFloat(width) * (width.endsWith('pt') ? PX_PER_PT : 1)
  if (!/^(?:solid|double|dashed|dotted)$/.test(line) || widthPx === 0) return []
  const style = line !== 'solid' ? (line as 'double' | 'dashed' | 'dotted') : widthPx >= 3 ? 'thick' : widthPx >= 2 ? 'medium' : 'thin'
  return [[`border${side}`, { style, ...(color && { color }) }]]
}

/** Named colours, hexadecimal ones and `rgb()`; nothing for none, or for what lets the ground through. */
function hexOf(color: string): string | undefined {
  if (!color || /transparent|none|windowtext|initial|inherit/i.test(color)) return undefined
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.fillStyle = '#010203'
  context.fillStyle = color
  return /^#[0-9a-f]{6}$/.test(context.fillStyle) && context.fillStyle !== '#010203' ? context.fillStyle : undefined
}
