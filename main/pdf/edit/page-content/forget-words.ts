import { withText } from '../../pdfium'
import type { EditedPage } from './edited-pages'

/** What readers speak and copy in the place of what is drawn. */
const WORDS = ['ActualText', 'Alt', 'E']

/** Pieces of a page's drawing, by the numbers that the document's structure has for them. */
export interface ChangedPieces {
  pageIndex: number
  numbers: number[]
}

/** Before these objects change. */
export function forgetWords({ pdfium, pageIndex }: EditedPage, objects: readonly { obj: number }[]): ChangedPieces {
  for (const { obj } of objects) {
    for (let at = 0; at < pdfium.FPDFPageObj_CountMarks(obj); at++) {
      const mark = pdfium.FPDFPageObj_GetMark(obj, at)
      for (const name of WORDS) withText(pdfium, name, key => pdfium.FPDFPageObjMark_RemoveParam(obj, mark, key))
    }
  }
  return { pageIndex, numbers: objects.map(({ obj }) => pdfium.FPDFPageObj_GetMarkedContentID(obj)) }
}
