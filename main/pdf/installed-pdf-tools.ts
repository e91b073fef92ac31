// What edits inside of pages work with: PDFium, the installed fonts, and what cuts these down.

import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { EditFonts } from '../fonts/edit-fonts'
import { startFontSubsetter } from '../fonts/embedding'
import { installedFonts, shippedFonts, type FontPlaces } from '../fonts/system'
import type { PdfTools } from './edit'
import { startInstalledPdfium } from './installed-pdfium'

export type { FontPlaces }

export async function startPdfTools(fonts: EditFonts): Promise<PdfTools> {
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

export function installedEditFonts(places: FontPlaces): EditFonts {
  return new EditFonts(installedFonts(places), shippedFonts(places.resources))
}
