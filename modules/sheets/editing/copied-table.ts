// Copied cells as a table for mails and documents.

import { escapeXmlText } from '../../../main/office-graphics/xml'
import type { BorderEdge, CellArea, CellScalar, CellStyle } from '../../../main/xlsx/contract'
import type { Place } from '../model/steps'
import { contains } from '../model/selection'
import type { CarriedCell } from './carried-cell'

export interface ShownCell {
  value?: CellScalar
  /** With what tables and the like add to it. */
  style: CellStyle | undefined
  text: string
  carried?: CarriedCell | undefined
}

/** Where the cells stand on their sheet: some rows and columns between them may be left out. */
interface Places {
  rows: readonly number[]
  columns: readonly number[]
}

export function writeHtmlTable(
  rows: readonly (readonly ShownCell[])[],
  widthsPx: readonly number[],
  places: Places,
  merges: readonly CellArea[],
): string {
  const columns = widthsPx.map(width => `<col width="${Math.round(width)}">`).join('')
  const lines = rows.map((cells, down) => {
    const written = cells.map((cell, across) =>
      cellHtml(cell, { row: places.rows[down]!, column: places.columns[across]! }, places, merges),
    )
    return `<tr>${written.join('')}</tr>`
  })
  return `<table style="border-collapse:collapse"><colgroup>${columns}</colgroup>${lines.join('')}</table>`
}

function cellHtml(
  { value, style, text, carried }: ShownCell,
  place: Place,
  { rows, columns }: Places,
  merges: readonly CellArea[],
): string {
  const merged = merges.find(area => contains(area, place))
  const [ofRow, ofColumn] = [
    merged ? rows.filter(row => row >= merged.startRow && row <= merged.endRow) : [place.row],
    merged ? columns.filter(column => column >= merged.startColumn && column <= merged.endColumn) : [place.column],
  ]
  if (ofRow[0] !== place.row || ofColumn[0] !== place.column) return ''
  const [down, across] = [ofRow.length, ofColumn.length]
  const css = style ? cssOf(value, style) : ''
  const attributes = [
    down > 1 && ` rowspan="${down}"`,
    across > 1 && ` colspan="${across}"`,
    css && ` style="${css}"`,
    carried && ` data-cell="${escaped(JSON.stringify(carried)).replaceAll('"', '&quot;')}"`,
  ]
  return `<td${attributes.filter(Boolean).join('')}>${escaped(text)}</td>`
}

/** Cells stand at the bottom where nothing is said. */
const VERTICAL: Partial<Record<string, string>> = { top: 'vertical-align:top', center: 'vertical-align:middle' }

function cssOf(value: CellScalar | undefined, style: CellStyle): string {
  const { bold, italic, underline, fontColor, fillColor, borderTop, borderBottom, borderLeft, borderRight } = style
  // Documents would show amounts at the left.
  const horizontalAlignment = style.horizontalAlignment ?? (typeof value === 'number' ? 'right' : undefined)
  return [
    bold && 'font-weight:700',
    italic && 'font-style:italic',
    underline && 'text-decoration:underline',
    fontColor && `color:${fontColor}`,
    fillColor && `background:${fillColor}`,
    horizontalAlignment && `text-align:${horizontalAlignment}`,
    style.wrapText && 'white-space:normal',
    style.verticalAlignment && VERTICAL[style.verticalAlignment],
    ...Object.entries({ top: borderTop, bottom: borderBottom, left: borderLeft, right: borderRight }).map(
      ([side, edge]) => edge && `border-${side}:${lineOf(edge)}`,
    ),
  ]
    .filter(Boolean)
    .join(';')
}

function lineOf({ style, color = '#000000' }: BorderEdge): string {
  const width = style === 'double' || style === 'thick' ? 3 : style.startsWith('medium') ? 2 : 1
  const look = style === 'double' ? 'double' : /dash/i.test(style) ? 'dashed' : /dot|hair/.test(style) ? 'dotted' : 'solid'
  return `${width}px ${look} ${color}`
}

function escaped(text: string): string {
  return escapeXmlText(text).replaceAll('\n', '<br>')
}
