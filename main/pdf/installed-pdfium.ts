// PDFium from the file that its package installed.

import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { startPdfium, type Pdfium } from './pdfium'

export async function startInstalledPdfium(): Promise<Pdfium> {
  return startPdfium(await readFile(createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm')))
}
