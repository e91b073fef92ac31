/*
 * Passes each request about the open document on to the one OpenPdf method that answers it, with
 * the fields that method takes. Opening and both kinds of drawing are excluded by the type,
 * because carryOut in the worker handles them before it calls this. Nothing is kept or caught
 * here, so errors reach the worker's own handler.
 */
import type { Answers, PdfRequest } from './messages'
import type { OpenPdf } from './open-pdf'

/** What the document itself answers. */
export function readOpened(
  pdf: OpenPdf,
  request: Exclude<PdfRequest, { do: 'open' | 'draw' | 'drawScan' }>,
): Answers[(typeof request)['do']] {
  switch (request.do) {
    case 'readText':
      return pdf.readText(request.page, request.isOriginal)
    case 'keepChanged':
      return pdf.keepChanged(request.page, request.text)
    case 'readLinks':
      return pdf.readLinks(request.page)
    case 'readFields':
      return pdf.readFields(request.page)
    case 'readRules':
      return pdf.readRules(request.page)
    case 'readCells':
      return pdf.readCells(request.page)
    case 'readNotes':
      return pdf.readNotes(request.from, request.to)
    case 'findInk':
      return pdf.findInk(request.page, request.rect)
    case 'listScans':
      return pdf.listScans(request.from, request.to)
    case 'keepScan':
      return pdf.keepScan(request.page, request.scan)
    case 'find':
      return pdf.find(request.query, request.from, request.to)
  }
}
