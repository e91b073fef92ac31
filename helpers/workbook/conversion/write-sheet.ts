// A worksheet from the records of an old one.

import type { CellObject, WorkSheet } from '@e965/xlsx'
import { element } from '../../../main/office-graphics/markup'
import { R_NS, SHEET_NS, XML_DECLARATION } from '../../../main/office-graphics/package'
import { escapeXmlAttr, escapeXmlText } from '../../../main/office-graphics/xml'
import { escapeCellText, toA1Address, withFutureFunctionMarkers, withoutFutureFunctionMarkers } from '../../../main/xlsx/package'
import type { OldSheet } from './old-formats'
import type { RunWriter } from './write-styles'
import { withNewNames } from './old-names'
import { withQuotedSheets } from './other-workbooks'
import type { Note } from '../../../main/xlsx/features'
import { writeFitToPage, writePrint } from './write-print'

interface SheetParts {
  /**
   * May refer to rIdPictures and rIdBoxes, which the caller has to supply as relationships.
   */
  xml: string
  /** Targets of links outside, by relationship id. */
  links: string[]
  /**
   * By row, then by column. The caller writes them as parts of their own.
   */
  notes: Note[]
}

/** The order of the elements is that of the schema. */
export function writeSheet(
  sheet: WorkSheet,
  old: OldSheet | undefined,
  codes: readonly string[],
  hasPictures: boolean,
  writeRuns?: RunWriter,
): SheetParts {
  // These three lists fill up while the cells are written, so the elements made from them can only
  // be put together after the loop.
  const links: string[] = []
  const notes: Note[] = []
  const hyperlinks: string[] = []
  // A sheet that is one chart keeps the numbers that this showed last, which are no cells.
  const isChart = sheet['!type'] === 'chart'
  const cells = ((!isChart && (sheet as { '!data'?: (CellObject | undefined)[][] })['!data']) || []) as (CellObject | undefined)[][]
  const rows: string[] = []
  // Rows may exist only for their height or for the formats of empty cells, so all three sources
  // count. A sheet with nothing in it gives -1, and the loop does not run.
  const lastRow = [...(old?.rows.keys() ?? []), ...(old?.cells.keys() ?? [])].reduce((last, row) => Math.max(last, row), cells.length - 1)
  for (let row = 0; row <= lastRow; row++) {
    const formats = old?.cells.get(row)
    // Cells with a format but no content must be kept too. The sorting is by number, since cells
    // have to stand in order and column 10 would come before 2 as text.
    const columns = Array.from(new Set([...(formats?.keys() ?? []), ...Object.keys(cells[row] ?? []).map(Number)])).toSorted(
      (a, b) => a - b,
    )
    const texts = columns.map(column => {
      const cell = cells[row]?.[column]
      // A note can have several pieces. They become one text with line breaks, under the author of
      // the first.
      if (cell?.c?.length) notes.push({ row, column, author: cell.c[0]!.a ?? '', text: cell.c.map(({ t }) => t).join('\n') })
      if (cell?.l?.Target) hyperlinks.push(hyperlink(toA1Address(row, column), cell.l.Target, links))
      // The old record of the cell decides. Without one, the position of its code is its style,
      // and an unknown code gives -1, which becomes 0.
      const format = formats?.get(column) ?? Math.max(0, codes.indexOf(String(cell?.z ?? 'General')))
      const text = old?.texts.get(`${row},${column}`)
      // The old text's index leads to its pieces with fonts of their own. Only cells that hold
      // text can show them.
      const runs = text === undefined || cell?.t !== 's' ? undefined : writeRuns?.(text, String(cell.v))
      return writeCell(cell, toA1Address(row, column), format, runs)
    })
    const attributes = rowAttributes(old, row)
    // Rows count from 1 in the file. A row with neither cells nor attributes is left out.
    if (texts.join('') !== '' || attributes !== '') rows.push(`<row r="${row + 1}"${attributes}>${texts.join('')}</row>`)
  }
  const merges = (sheet['!merges'] ?? []).map(({ s, e }) => `<mergeCell ref="${toA1Address(s.r, s.c)}:${toA1Address(e.r, e.c)}"/>`)
  const filter = sheet['!autofilter']?.ref
  const xml = [
    `${XML_DECLARATION}\n<worksheet xmlns="${SHEET_NS}" xmlns:r="${R_NS}">`,
    old ? writeFitToPage(old.print) + writeView(old) + writeDefaults(old) + writeColumns(old) : '',
    `<sheetData>${rows.join('')}</sheetData>`,
    sheet['!protect'] ? element('sheetProtection', { password: old?.password, sheet: 1, objects: 1, scenarios: 1 }) : '',
    filter ? `<autoFilter ref="${escapeXmlAttr(filter)}"/>` : '',
    merges.length > 0 ? `<mergeCells count="${merges.length}">${merges.join('')}</mergeCells>` : '',
    hyperlinks.length > 0 ? `<hyperlinks>${hyperlinks.join('')}</hyperlinks>` : '',
    writePrint(old?.print ?? {}, sheet['!margins']),
    hasPictures ? '<drawing r:id="rIdPictures"/>' : '',
    notes.length > 0 ? '<legacyDrawing r:id="rIdBoxes"/>' : '',
    '</worksheet>',
  ].join('')
  return { xml, links, notes }
}

function writeCell(cell: CellObject | undefined, address: string, format: number, runs?: string): string {
  // Style 0 applies anyway when none is named.
  const style = format > 0 ? ` s="${format}"` : ''
  // An empty cell is written only for its style. Without one the result is empty, which lets the
  // caller leave out rows that hold nothing.
  if (!cell || (cell.v === undefined && !cell.f)) return style && `<c r="${address}"${style}/>`
  const formula = cell.f ? writeFormula(cell) : ''
  if (cell.t === 'b') return `<c r="${address}"${style} t="b">${formula}<v>${cell.v ? 1 : 0}</v></c>`
  if (cell.t === 'e') return `<c r="${address}"${style} t="e">${formula}<v>${escapeXmlText(errorName(cell))}</v></c>`
  if (cell.t === 'n') {
    const number = Number(cell.v)
    // Infinity and NaN cannot stand as numbers in the file, so they become the error #NUM! below.
    if (Number.isFinite(number)) return `<c r="${address}"${style}>${formula}<v>${number}</v></c>`
    return `<c r="${address}"${style} t="e">${formula}<v>#NUM!</v></c>`
  }
  // Whatever is no boolean, error or number ends up here as text.
  const text = escapeCellText(String(cell.v ?? ''))
  // A formula's text is marked as its result. If the formula could not be read it is empty, and
  // the text is written as ordinary content instead.
  if (formula) return `<c r="${address}"${style} t="str">${formula}<v>${text}</v></c>`
  // The text stands in the cell itself, so the workbook needs no shared list of texts.
  return `<c r="${address}"${style} t="inlineStr"><is>${runs ?? `<t xml:space="preserve">${text}</t>`}</is></c>`
}

function writeFormula({ f = '', F: range }: CellObject): string {
  // Formulas that could not be read leave their result.
  if (/undefined|\bNaN\b/.test(f)) return ''
  // From the inside out: sheets and names are put right, then the markers of newer functions are
  // removed and set again, so that none is doubled. Escaping comes last, because the other steps
  // work on the formula and not on XML.
  const text = escapeXmlText(withFutureFunctionMarkers(withoutFutureFunctionMarkers(withNewNames(withQuotedSheets(f)))))
  // With a range the formula is an array formula, which fills that range as a whole.
  return range ? `<f t="array" ref="${escapeXmlAttr(range)}">${text}</f>` : `<f>${text}</f>`
}

/**
 * The numbers by which old workbooks store errors.
 */
const ERROR_NAMES = new Map([
  [0, '#NULL!'],
  [7, '#DIV/0!'],
  [15, '#VALUE!'],
  [23, '#REF!'],
  [29, '#NAME?'],
  [36, '#NUM!'],
  [42, '#N/A'],
])

function errorName({ v }: CellObject): string {
  return ERROR_NAMES.get(Number(v)) ?? '#N/A'
}

/** A place in the workbook begins with "#". */
function hyperlink(address: string, target: string, links: string[]): string {
  // "#Sheet2!A1" becomes the location Sheet2!A1 and needs no relationship.
  if (target.startsWith('#')) return `<hyperlink ref="${address}" location="${escapeXmlAttr(target.slice(1))}"/>`
  // Added before the id is made, so the new length is its number: the first link is rId1.
  links.push(target)
  return `<hyperlink ref="${address}" r:id="rId${links.length}"/>`
}

function rowAttributes(old: OldSheet | undefined, row: number): string {
  const found = old?.rows.get(row)
  if (!found) return ''
  const { height, isCustomHeight, hidden, level, collapsed, format } = found
  // Format 0 is written too, as only undefined means none. A height is left out if it is 0, or if
  // it equals the sheet's default and was not set by hand. With a default of 12.75, a row of 15
  // gets ht="15".
  return [
    format !== undefined && ` s="${format}" customFormat="1"`,
    height > 0 && (isCustomHeight || height !== old?.defaultRowHeight) && ` ht="${height}"${isCustomHeight ? ' customHeight="1"' : ''}`,
    hidden && ' hidden="1"',
    level > 0 && ` outlineLevel="${level}"`,
    collapsed && ' collapsed="1"',
  ]
    .filter(Boolean)
    .join('')
}

function writeView({ view }: OldSheet): string {
  const { gridLines, headings, rightToLeft, frozen } = view
  const look = `${gridLines ? '' : ' showGridLines="0"'}${headings ? '' : ' showRowColHeaders="0"'}${rightToLeft ? ' rightToLeft="1"' : ''}`
  // Nothing frozen in either direction means no pane at all.
  if (!frozen || frozen.columns + frozen.rows === 0) return `<sheetViews><sheetView${look} workbookViewId="0"/></sheetViews>`
  const { columns, rows } = frozen
  // The active pane is the one that still scrolls. One frozen row and no column give bottomLeft,
  // with A2 as its first cell; one row and two columns give bottomRight, with C2.
  const pane = columns === 0 ? 'bottomLeft' : rows === 0 ? 'topRight' : 'bottomRight'
  const split = `${columns ? ` xSplit="${columns}"` : ''}${rows ? ` ySplit="${rows}"` : ''}`
  const corner = toA1Address(rows, columns)
  return `<sheetViews><sheetView${look} workbookViewId="0"><pane${split} topLeftCell="${corner}" activePane="${pane}" state="frozen"/></sheetView></sheetViews>`
}

function writeDefaults({ defaultRowHeight, defaultColumnWidth }: OldSheet): string {
  const width = defaultColumnWidth === undefined ? '' : ` baseColWidth="${defaultColumnWidth}"`
  // The element must state a row height, so without one it is left out altogether.
  return defaultRowHeight ? `<sheetFormatPr${width} defaultRowHeight="${defaultRowHeight}"/>` : ''
}

function writeColumns({ columns }: OldSheet): string {
  // Ranges have to stand in ascending order. The sorting makes a copy and leaves the old sheet as
  // it is.
  const texts = columns
    .toSorted((a, b) => a.first - b.first)
    .map(({ first, last, width, hidden, level, collapsed, format }) => {
      const look = `${hidden ? ' hidden="1"' : ''}${level > 0 ? ` outlineLevel="${level}"` : ''}${collapsed ? ' collapsed="1"' : ''}`
      // Old ranges count from 0 and include their end, new ones count from 1. Old sheets have 256
      // columns, so an end beyond 255 is cut: 2 to 256 becomes 3 to 256.
      return `<col min="${first + 1}" max="${Math.min(last, 255) + 1}" width="${width}" customWidth="1"${format > 0 ? ` style="${format}"` : ''}${look}/>`
    })
  return texts.length > 0 ? `<cols>${texts.join('')}</cols>` : ''
}
