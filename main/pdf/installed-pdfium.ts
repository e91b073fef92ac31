// PDFium from the file that its package installed, with the fonts of the program and of this computer.

import { existsSync, readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { EditFonts } from '../fonts/edit-fonts'
import { installedFonts, shippedFonts } from '../fonts/system'
import { lendFonts, startPdfium, type Pdfium } from './pdfium'

/** Beside the packages: of the program's source, or of one that was built. */
const RESOURCES = ['resources', 'build/resources']

export async function startInstalledPdfium(): Promise<Pdfium> {
  const file = createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm')
  const program = file.slice(0, file.lastIndexOf('node_modules'))
  const resources = RESOURCES.map(name => join(program, name)).find(folder => existsSync(shippedFonts(folder)))
  const pdfium = await startPdfium(await readFile(file))
  if (resources === undefined) return pdfium
  let fonts: EditFonts | undefined
  return lendFonts(pdfium, {
    own: name => readFileSync(join(shippedFonts(resources), name)),
    // Few documents need them, and finding them takes a moment.
    installed: (name, letters) =>
      (fonts ??= new EditFonts(installedFonts({ resources }), shippedFonts(resources))).fontInPlaceOf(name, letters),
  })
}
