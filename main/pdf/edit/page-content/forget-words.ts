import { withText } from '../../pdfium'
import type { EditedPage } from './edited-pages'

/** What readers speak and copy in the place of what is drawn. */
export const WORDS = ['ActualText', 'Alt', 'E']

/** Before the object gets others. */
export function forgetWords({ pdfium, changed }: EditedPage, object: number): void {
  changed?.reword(object)
  for (let at = 0; at < pdfium.FPDFPageObj_CountMarks(object); at++) {
    const mark = pdfium.FPDFPageObj_GetMark(object, at)
    for (const name of WORDS) withText(pdfium, name, key => pdfium.FPDFPageObjMark_RemoveParam(object, mark, key))
  }
}
