// Which programs made the document.

import { readUtf16, withText, type Pdfium } from '../../pdfium'
import type { DocMetadata } from '../page-kinds'

export function readDocMetadata(pdfium: Pdfium, doc: number): DocMetadata {
  const read = (tag: string) =>
    withText(pdfium, tag, name => readUtf16(pdfium, (buffer, size) => pdfium.FPDF_GetMetaText(doc, name, buffer, size))).trim()
  const [producer, creator] = [read('Producer'), read('Creator')]
  return { ...(producer && { producer }), ...(creator && { creator }) }
}
