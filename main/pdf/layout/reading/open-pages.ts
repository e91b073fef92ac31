// The pages of a document while PDFium has them open.

import type { Pdfium } from '../../pdfium'
import type { Rect } from '../measures'
import type { FontKind } from '../records'
import type { PageTurn } from '../text'
import { turnToDisplay } from './page-space'
import type { Ligatures } from './ligatures'
import { wholePage } from './renders'

/** Pages with more may take tens of megabytes each. */
const LIGHT_MAX_OBJECTS = 2000
const LIGHT_MAX_CHARS = 20_000
const MAX_KEPT = 128

/** By the family, as far as fonts say so or their names do. */
export type FontKinds = Map<string, FontKind>

export interface OpenPage {
  pdfium: Pdfium
  doc: number
  index: number
  page: number
  /** PDFium's handle of the text, 0 when it cannot read any. */
  textPage: number
  /** The page as shown, from its lower-left corner. */
  whole: Rect
  toDisplay: PageTurn
  /** The kinds of the whole document's fonts: reading the text adds to them. */
  fontKinds: FontKinds
  /** Not read yet when undefined: few documents need them. */
  ligatures: Ligatures | undefined
}

/** The document is to be read once more, with its ligatures. */
export class LigaturesMissing extends Error {}

/** To find the text of a page takes PDFium longer than all else, so pages that are read twice stay open in between if they are light. */
export class OpenPages {
  readonly #pdfium: Pdfium
  readonly #doc: number
  readonly fontKinds: FontKinds = new Map()
  readonly #ligatures: Ligatures | undefined
  readonly #kept = new Map<number, OpenPage>()

  constructor(pdfium: Pdfium, doc: number, ligatures?: Ligatures) {
    this.#pdfium = pdfium
    this.#doc = doc
    this.#ligatures = ligatures
  }

  use<Result>(index: number, work: (page: OpenPage) => Result, { comesAgain = false } = {}): Result {
    const open = this.#kept.get(index) ?? this.#open(index)
    this.#kept.delete(index)
    try {
      return work(open)
    } finally {
      if (comesAgain && this.#kept.size < MAX_KEPT && isLight(open)) this.#kept.set(index, open)
      else closePage(open)
    }
  }

  /** Closes what was kept for a second time. */
  close(): void {
    for (const open of this.#kept.values()) closePage(open)
    this.#kept.clear()
  }

  #open(index: number): OpenPage {
    const [pdfium, doc] = [this.#pdfium, this.#doc]
    const page = pdfium.FPDF_LoadPage(doc, index)
    if (page === 0) throw new Error(`could not load page ${index + 1}`)
    const textPage = pdfium.FPDFText_LoadPage(page)
    return {
      pdfium,
      doc,
      index,
      page,
      textPage,
      whole: wholePage(pdfium, page),
      toDisplay: turnToDisplay(pdfium, page),
      fontKinds: this.fontKinds,
      ligatures: this.#ligatures,
    }
  }
}

function isLight({ pdfium, page, textPage }: OpenPage): boolean {
  return (
    pdfium.FPDFPage_CountObjects(page) <= LIGHT_MAX_OBJECTS && (textPage === 0 || pdfium.FPDFText_CountChars(textPage) <= LIGHT_MAX_CHARS)
  )
}

function closePage({ pdfium, page, textPage }: OpenPage): void {
  if (textPage !== 0) pdfium.FPDFText_ClosePage(textPage)
  pdfium.FPDF_ClosePage(page)
}
