// A font for an entry of a form whose letters the form's own font lacks, such as a Polish or a Chinese name.

import type { PDFDocument, PDFFont } from '@pdfme/pdf-lib'
import { embeddableFace, identityCffCharset } from '../../fonts/embedding'
import { labelOpenTypeFonts } from './open-type-fonts'
import { refuseShapedText, type PageFonts } from './page-texts'

/** Fails for text that no font can draw letter by letter. */
export async function embedEntryFont(doc: PDFDocument, fonts: PageFonts, text: string): Promise<PDFFont> {
  refuseShapedText(text)
  const installed = fonts.editFontFor(text, { font: 'arial' }) ?? fonts.fallbackFontFor(text)
  const bytes = installed && identityCffCharset(fonts.subset(installed, text))
  const face = bytes && embeddableFace(bytes, text)
  if (!face) throw new Error('no font has all letters of the entry')
  doc.registerFontkit({ create: () => face } as unknown as Parameters<PDFDocument['registerFontkit']>[0])
  const font = await doc.embedFont(bytes)
  await font.embed()
  if (face.cff) labelOpenTypeFonts(doc)
  return font
}
