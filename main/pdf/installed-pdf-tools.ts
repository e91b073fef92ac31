// What edits inside of pages work with: PDFium, the installed fonts, and what cuts these down.

import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import { EditFonts } from '../fonts/edit-fonts'
import { startFontSubsetter } from '../fonts/embedding'
import { SystemFonts, fontFolders } from '../fonts/system'
import type { PdfTools } from './edit'
import { startInstalledPdfium } from './installed-pdfium'

export async function startPdfTools(fonts = installedEditFonts()): Promise<PdfTools> {
  const subsetter = createRequire(import.meta.url).resolve('harfbuzzjs/dist/harfbuzz-subset.wasm')
  const [pdfium, subset] = await Promise.all([startInstalledPdfium(), readFile(subsetter).then(startFontSubsetter)])
  return {
    pdfium,
    fonts: {
      editFontFor: (text, face) => fonts.editFontFor(text, face),
      findSystemFont: (psName, family) => fonts.findSystemFont(psName, family),
      fallbackFontFor: text => fonts.fallbackFontFor(text),
      subset,
    },
  }
}

/** `fontCache` is the folder that keeps the list of fonts from run to run. */
export function installedEditFonts(fontCache?: string): EditFonts {
  return new EditFonts(new SystemFonts({ folders: fontFolders(homedir()).installed, cacheFolder: fontCache }))
}
