// PDFium from the file that its package installed, with the fonts of the program.

import { existsSync, readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { lendFonts, startPdfium, type Pdfium } from './pdfium'

/** Beside the packages: of the program's source, or of one that was built. */
const FONT_FOLDERS = ['resources/fonts', 'build/resources/fonts']

export async function startInstalledPdfium(): Promise<Pdfium> {
  const file = createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm')
  const program = file.slice(0, file.lastIndexOf('node_modules'))
  const folder = FONT_FOLDERS.map(name => join(program, name)).find(existsSync)
  return lendFonts(await startPdfium(await readFile(file)), name => (folder === undefined ? undefined : readFileSync(join(folder, name))))
}
