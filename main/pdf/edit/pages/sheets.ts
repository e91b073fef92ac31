// Several pages on one sheet, as for a handout.

import { PDFName, degrees, rgb, type PDFEmbeddedPage, type PDFPage } from '@pdfme/pdf-lib'
import { savePdfDocument, withPdfDocument, type Pdfium } from '../../pdfium'
import { angleOf } from '../annotations'
import { gridOf } from './grid'
import { openDocument } from '../open-document'
import { writeDocument } from '../write-document'
import { copyLayers, numberLayers } from './layers'
import { newPdf, type Counter } from './move-between-files'

/** PDFium's number. */
const AS_PRINTED = 1
const LINE = { thickness: 0.75, color: rgb(0.62, 0.62, 0.62) }

export interface SheetLayout {
  /** From 2 to 16. */
  perSheet: number
  /** The way in which pages follow each other: along a row, or down a column. */
  direction: 'horizontal' | 'vertical'
  separator: boolean
}

interface Shown {
  width: number
  height: number
  /** Clockwise, in degrees. */
  angle: number
}

export async function placeOnSheets(
  pdfium: Pdfium,
  bytes: Uint8Array,
  { perSheet, direction, separator }: SheetLayout,
  onPage?: Counter,
): Promise<Uint8Array> {
  const source = await openDocument(pdfium, withMarksDrawn(pdfium, bytes, onPage))
  onPage?.(0, 0)
  const pages = source.getPages()
  for (const { node } of pages) {
    // A page that nobody has written on has no content to copy.
    if (!node.Contents()) node.set(PDFName.of('Contents'), source.context.register(source.context.stream('')))
  }
  const result = await newPdf()
  numberLayers(source)
  const boxes = pages.map(page => page.getCropBox())
  const copies = await result.embedPages(
    pages,
    boxes.map(({ x, y, width, height }) => ({ left: x, bottom: y, right: x + width, top: y + height })),
  )
  copyLayers(source, result)
  const shown = pages.map(shownSize)
  const { columns, rows } = gridOf(perSheet)
  const [first] = shown
  // Two upright pages make a sheet that lies on its side.
  const [width, height] = perSheet === 2 ? [first!.height, first!.width] : [first!.width, first!.height]
  const [cellWidth, cellHeight] = [width / columns, height / rows]
  for (let start = 0; start < copies.length; start += perSheet) {
    const sheet = result.addPage([width, height])
    for (const [slot, copy] of copies.slice(start, start + perSheet).entries()) {
      const column = direction === 'vertical' ? Math.floor(slot / rows) : slot % columns
      const row = direction === 'vertical' ? slot % rows : Math.floor(slot / columns)
      drawInCell(sheet, copy, shown[start + slot]!, {
        x: column * cellWidth,
        y: height - (row + 1) * cellHeight,
        width: cellWidth,
        height: cellHeight,
      })
    }
    if (!separator) continue
    for (let column = 1; column < columns; column++) {
      sheet.drawLine({ ...LINE, start: { x: column * cellWidth, y: 0 }, end: { x: column * cellWidth, y: height } })
    }
    for (let row = 1; row < rows; row++) {
      sheet.drawLine({ ...LINE, start: { x: 0, y: row * cellHeight }, end: { x: width, y: row * cellHeight } })
    }
  }
  return writeDocument(result)
}

/** Only what pages themselves draw is copied, and nobody wants a sheet without the signature. */
function withMarksDrawn(pdfium: Pdfium, bytes: Uint8Array, onPage?: Counter): Uint8Array {
  return withPdfDocument(pdfium, bytes, doc => {
    const count = pdfium.FPDF_GetPageCount(doc)
    for (let index = 0; index < count; index++) {
      onPage?.(index, count)
      const page = pdfium.FPDF_LoadPage(doc, index)
      if (page === 0) continue
      pdfium.FPDFPage_Flatten(page, AS_PRINTED)
      pdfium.FPDF_ClosePage(page)
    }
    return savePdfDocument(pdfium, doc)
  })
}

function shownSize(page: PDFPage): Shown {
  const { width, height } = page.getCropBox()
  const angle = angleOf(page)
  return angle % 180 === 0 ? { width, height, angle } : { width: height, height: width, angle }
}

/** As large as it fits, in the middle, and turned as the page is shown. */
function drawInCell(
  sheet: PDFPage,
  copy: PDFEmbeddedPage,
  { width, height, angle }: Shown,
  cell: { x: number; y: number; width: number; height: number },
): void {
  const scale = Math.min(cell.width / width, cell.height / height)
  const [drawnWidth, drawnHeight] = [width * scale, height * scale]
  const left = cell.x + (cell.width - drawnWidth) / 2
  const bottom = cell.y + (cell.height - drawnHeight) / 2
  // The page turns around its own lower left corner.
  const x = angle >= 180 ? left + drawnWidth : left
  const y = angle === 90 || angle === 180 ? bottom + drawnHeight : bottom
  sheet.drawPage(copy, { x, y, xScale: scale, yScale: scale, rotate: degrees(-angle) })
}
