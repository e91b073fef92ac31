// What edits need to know of a page's texts, read once for all of them.

import { readPlacedText, type PlacedText } from '../../pdfium'
import { visitPages, type EditedPage, type OpenDocument } from '../page-content'
import { readPageLetters, type PageLetters } from './page-letters'
import { collectTextObjects, type PageTextObject } from './text-objects'

export interface PageTexts {
  readonly page: EditedPage
  /** PDFium's handle. */
  readonly textPage: number
  readonly objects: readonly PageTextObject[]
  readonly letters: PageLetters
}

/** The texts are there while `use` runs. */
export function withPageTexts<Result>(page: EditedPage, use: (texts: PageTexts) => Result): Result {
  return withTextPage(page, textPage => {
    const objects = collectTextObjects(page, textPage)
    // The objects come first, since readPageLetters finds a letter's font through them and passes
    // over the letters of objects that are not among them.
    return use({ page, textPage, objects, letters: readPageLetters(page, textPage, objects) })
  })
}

export function readPageText(document: OpenDocument, pageIndex: number): PlacedText {
  // This stays the answer when the visit never runs: an empty text without boxes.
  let text: PlacedText = { text: '', boxes: [] }
  visitPages(document, [{ pageIndex }], {
    visit: page => withTextPage(page, textPage => void (text = readPlacedText(page.pdfium, textPage))),
  })
  return text
}

function withTextPage<Result>({ pdfium, page }: EditedPage, use: (textPage: number) => Result): Result {
  const textPage = pdfium.FPDFText_LoadPage(page)
  try {
    return use(textPage)
  } finally {
    // `use` may throw, and the handle is given back even then. PDFium answers 0 when it cannot
    // load a page's text, and then there is nothing to close.
    if (textPage !== 0) pdfium.FPDFText_ClosePage(textPage)
  }
}
