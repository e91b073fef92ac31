// HTML becomes PDF, and PDF goes to paper.

import { PaperPrinter, type PaperPrinterOptions } from './paper-printer'
import { PdfPrinter, type PdfPrinterOptions } from './pdf-printer'
import type { Printing } from './types'

export interface OwnPrinting extends Printing {
  /** Ends the browser that makes PDFs, if it runs. */
  end(): Promise<void>
}

export function createPrinting(options: PdfPrinterOptions & PaperPrinterOptions): OwnPrinting {
  const [pdfs, papers] = [new PdfPrinter(options), new PaperPrinter(options)]
  return {
    toPdf: (html, wanted) => pdfs.toPdf(html, wanted),
    hasPrinter: window => papers.hasPrinter(window),
    toPaper: (window, document) => papers.toPaper(window, document),
    end: () => pdfs.end(),
  }
}
