// Sheets as the bytes of a workbook.

import { ZipArchive } from '../../files/zip'
import { element, filledElement } from '../../office-graphics/markup'
import { escapeXmlText } from '../../office-graphics/xml'
import { DEFAULT_STYLESHEET_XML, StylesheetEditor, escapeCellText, newWorkbookParts, toA1Address } from '../../xlsx/package'
import type { HeaderFooter, Paper } from './header-footer'
import type { Sheet, SheetCell } from './sheet-layout'

export interface PrintedSheet extends Sheet {
  print?: HeaderFooter & Paper & { firstPageNumber?: number }
}

/** Control characters, which a font of the PDF may stand for, and what XML forbids. */
// oxlint-disable-next-line no-control-regex
const UNREADABLE = /[\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFE\uFFFF]/g

export function writeWorkbook(sheets: readonly PrintedSheet[]): Promise<Uint8Array> {
  const styles = new StylesheetEditor(DEFAULT_STYLESHEET_XML)
  // All sheets share one style editor, and their cells hold style numbers from it. They must be
  // built before serialize is called, so that the stylesheet matches those numbers.
  const contents = sheets.map(sheet => ({ name: sheet.name, content: sheetContent(sheet, styles) }))
  const zip = new ZipArchive()
  for (const [path, text] of newWorkbookParts(contents, styles.serialize())) zip.set(path, text)
  return zip.write()
}

function sheetContent({ rows, merges, rowHeightsPt, colWidthsPt, print }: PrintedSheet, styles: StylesheetEditor): string {
  // Relies on rows being inserted from above and cells being sorted by column. Each row in the map
  // needs at least one cell, while a sheet without rows falls back to 0 and 0.
  const lastRow = [...rows.keys()].at(-1) ?? 0
  const lastColumn = [...rows.values()].reduce((last, cells) => Math.max(last, cells.at(-1)!.column), 0)
  const rowXml = ([row, cells]: [number, readonly SheetCell[]]): string => {
    const height = rowHeightsPt.get(row)
    const content = cells.map(cell => cellXml(toA1Address(row, cell.column), cell, styles.resolveStyle(0, cell.style)))
    return element('row', { r: row + 1, ht: height && rounded(height), customHeight: height && 1 }, content.join(''))
  }
  const columns = colWidthsPt.map((width, column) =>
    element('col', { min: column + 1, max: column + 1, width: rounded(charactersIn(width)), customWidth: 1 }),
  )
  const merged = merges.map(ref => element('mergeCell', { ref }))
  // The worksheet schema fixes this order of elements. Empty cols and mergeCells are left out
  // because the schema wants at least one child in them, and fitToPage is what makes the
  // fitToHeight of the page setup count.
  return [
    print ? element('sheetPr', {}, element('pageSetUpPr', { fitToPage: 1 })) : '',
    element('dimension', { ref: `A1:${toA1Address(lastRow, lastColumn)}` }),
    columns.length > 0 ? element('cols', {}, columns.join('')) : '',
    `<sheetData>${[...rows].map(rowXml).join('')}</sheetData>`,
    merged.length > 0 ? element('mergeCells', { count: merged.length }, merged.join('')) : '',
    print ? printXml(print) : '',
  ].join('')
}

function cellXml(address: string, { value }: SheetCell, style: number): string {
  // Style 0 is the default of a cell, so it needs no attribute.
  const place = { r: address, s: style || undefined }
  if (!value) return element('c', place)
  // Tests for the key and not the number, so that 0 is written as well.
  if ('number' in value) return element('c', place, `<v>${value.number}</v>`)
  const text = escapeCellText(value.text.replaceAll(UNREADABLE, ''))
  // Inline text needs no table of shared strings. Without the space attribute, blanks at either
  // end could be lost.
  return element('c', { ...place, t: 'inlineStr' }, `<is><t xml:space="preserve">${text}</t></is>`)
}

function printXml({ oddHeader, oddFooter, paperSize, orientation, firstPageNumber }: NonNullable<PrintedSheet['print']>): string {
  // As wide as the paper, and as long as it needs.
  const setup = { paperSize, firstPageNumber, fitToHeight: 0, orientation, useFirstPageNumber: firstPageNumber && 1 }
  // The schema wants the header before the footer, and Object.entries keeps the order written
  // here.
  const texts = { oddHeader, oddFooter }
  const lines = Object.entries(texts).map(([name, text]) => (text ? element(name, {}, escapeXmlText(text)) : ''))
  return element('pageSetup', setup) + filledElement('headerFooter', lines.join(''))
}

/** Columns are measured in digits, of 7 pixels in the workbook's font, their margins included. */
function charactersIn(widthPt: number): number {
  // A point is 4/3 pixels at 96 per inch: 105 pt are 140 pixels and so 20 characters. A column of
  // 6 pt would get about 1.14 and is raised to 2.
  return Math.max(2, (widthPt * 4) / 3 / 7)
}

function rounded(length: number): number {
  return Math.round(length * 100) / 100
}
