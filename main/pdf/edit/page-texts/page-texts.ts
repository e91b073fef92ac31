// What edits need to know of a page's texts, read once for all of them.

import type { EditedPage } from '../page-content'
import { readPageLetters, type PageLetters } from './page-letters'
import { collectTextObjects, type PageTextObject } from './text-objects'

export interface PageTexts {
  readonly page: EditedPage
  /** PDFium's handle. */
  readonly textPage: number
  readonly objects: readonly PageTextObject[]
  readonly letters: PageLetters
}

/** They are there while `use` runs. */
export function withPageTexts<Result>(page: EditedPage, use: (texts: PageTexts) => Result): Result {
  const { pdfium } = page
  const textPage = pdfium.FPDFText_LoadPage(page.page)
  try {
    const objects = collectTextObjects(page, textPage)
    return use({ page, textPage, objects, letters: readPageLetters(page, textPage, objects) })
  } finally {
    if (textPage !== 0) pdfium.FPDFText_ClosePage(textPage)
  }
}
